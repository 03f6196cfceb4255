#pragma once

// A player sets his phone's clock ahead, and only that, and comes back to the game. The service knows better, and says so
// three seconds later:
//
//     SetClockAhead(game, 20 * oneDay);

#include "engine/base/Clock.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/composition/LifeCycle.h"
#include "game/feature/testing/TestGame.h"

namespace features {

inline void SetClockAhead(TestGame& game, int64_t seconds) {
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + seconds * 1000);
    auto& answer = game.backend.answers[backend::FeaturesGet.path];
    answer = [=, before = answer](const Json& parameters) {
        Json told = before(parameters);
        told["time"] = told["time"].Int() - seconds;
        return told;
    };
    game.backend.secondsToAnswer = 3;
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
}

}  // namespace features
