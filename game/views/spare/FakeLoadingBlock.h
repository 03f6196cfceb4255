#pragma once

// For who tries a loading screen that has to wait for something:
//
//     screen->AddLoadingBlock(FakeLoadingBlock());

#include "engine/base/Clock.h"

namespace views {

struct FakeLoadingBlock {
    double startTime = engine::Clock::RealTime();
    bool operator()() const { return engine::Clock::RealTime() - startTime > 1.5; }
};

}  // namespace views
