#pragma once

// What is offered in a free place of a view only while one kind of level is played:
//
//     areas.Offer("LevelStartView", {.id = "Timer", .look = "…", .isThere = InPlay<MainLevelPlayFlowContext>(playing)});

#include "game/levelplay/PlayFlow.h"

namespace levelplay {

template <class Context> std::function<bool()> InPlay(const PlayFlowContextGetter& playing) {
    return [&playing] { return dynamic_cast<const Context*>(playing.GetContext()) != nullptr; };
}

}  // namespace levelplay
