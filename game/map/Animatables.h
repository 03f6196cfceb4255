#pragma once

// What can be told to play an animation by its name: people, pets, a swing, a fountain.
//
//     co_await swing.PlayAnimation("Swing");                               // as long as it plays

#include "engine/scene/Clip.h"
#include "game/foundation/Routine.h"
#include "game/map/Components.h"

namespace map {

struct MapAnimatableParameters {
    Vec2 Direction{0, 0};
    std::string TransitionAnimation;   // comes after it, once it has run
    int Loops = 1;                     // so often before that; -1: for ever
    bool SuppressTransitions = false;  // at once, without blending
    bool AllowObjectInstantiation = false;
};

class MapAnimatable : public MapComponent {
public:
    virtual std::string DefaultIdleAnimation() const = 0;
    virtual Routine<> PlayAnimation(std::string animation, MapAnimatableParameters parameters = {}) = 0;
    virtual void StopAnimation() = 0;
    virtual std::vector<std::string> GetAvailableAnimations() const = 0;  // to choose from; or why there are none
    virtual bool SupportsTransitionAnimations(const std::string& /*animation*/) const { return true; }
};

// Plays the clips of the ClipPlayer beside it.
class COMPONENT() REQUIRES(engine::ClipPlayer) MapAnimationPlayer : public MapAnimatable {
public:
    std::string DefaultIdleAnimation() const override { return current; }
    Routine<> PlayAnimation(std::string animation, MapAnimatableParameters parameters = {}) override;
    void StopAnimation() override;
    std::vector<std::string> GetAvailableAnimations() const override;
    const std::string& GetCurrentPlayingAnimationId() const { return current; }

protected:
    void Enabled() override;

private:
    engine::ClipPlayer& Player() const { return *GetObject().Get<engine::ClipPlayer>(); }
    std::string current;
};

}  // namespace map
