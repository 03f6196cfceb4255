#pragma once

// For the result of a level in the dress of a season, of which there is none yet: what sparkles round the star begins when the
// season likes, and is gone at once with the tap.

#include "engine/particles/ParticleSystem.h"
#include "game/foundation/FiberHelper.h"
#include "game/levelplay/LevelCompleted.h"

namespace levelplay {

class COMPONENT() SeasonalResult : public engine::Component {
public:
    FIELD() Handle<LevelCompletedView> view;
    FIELD() float pulsateParticlesDelay = 0;  // from when the view comes

protected:
    void Started() override {
        if (!view) return;
        beginning.Start(Begin());
        clicked = On(view->Clicked, [this] {
            beginning.Terminate();
            view->pulsateParticles->StopAndClear();
        });
    }

private:
    Routine<> Begin() {
        co_await Wait{pulsateParticlesDelay};
        view->pulsateParticles->Play();
    }
    Fiber beginning;
    On clicked;
};

}  // namespace levelplay
