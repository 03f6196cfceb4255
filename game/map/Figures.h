#pragma once

// People and animals of the map. A scene gives each a place; the figure comes when it is needed:
//
//     person Pemmet 1180,0,-560                       # the figure "Figures/Pemmet"
//
//     co_await pemmet.PlayAnimation("Wave", {.TransitionAnimation = "Idle"});      // ends as soon as he waves
//
// Whoever walks looks where he goes, and his legs move. He stands on the map once something makes his object active.

#include "engine/figure/FigureRenderer.h"
#include "game/content/StreamingAsset.h"
#include "game/map/Animatables.h"
#include "game/map/Moveables.h"

namespace map {

// Turns it about the vertical axis; by a part of the way, or at once.
void UpdateDirection(engine::Transform& transform, const Vec3& direction, float part = 1);

// What a person plays: walking while he walks, else what he was told. Without a figure it remembers.
class MoveableAnimationController {
public:
    struct Content {
        const std::string& WalkAnim;
        const std::string& IdleAnim;
        const float& WalkAnimationSpeed;
    };
    explicit MoveableAnimationController(Content content) : content(content) {}

    void InitializeMapMoveable(MapMoveable& moveable);
    void InitializeAnimation(engine::ClipPlayer* player);  // none: the figure has gone
    void PlayAnimation(const std::string& animation, const std::string& transition = {}, bool isSudden = false,
                       int rounds = 1);
    void StopAnimation();
    const std::string& CurrentAnimation() const { return previousAnimation; }

private:
    static constexpr float blendDuration = 0.2f;
    Routine<> WaitAndTransition();

    const Content content;
    Handle<engine::ClipPlayer> player;
    std::string previousAnimation, previousTransition;
    int rounds = 1;  // before the transition, if it goes on and on; -1: for ever
    bool isPlayingWalk = false;
    Fiber transitionFiber;
    On started, stopped, moved;
};

class COMPONENT() REQUIRES(map::MapObjectID) Map3DModel : public MapAnimatable {
public:
    FIELD() content::StreamingAsset TemplateCharacter;  // empty: "Figures/" and its object's name
    FIELD() std::string walkAnim = "Walk";
    FIELD() std::string idleAnim = "Idle";
    FIELD() float walkAnimationSpeed = 1;

    // It fades while either holds: it stands before what is being chosen, or has no part in what the story plays.
    bool isInTheWay = false, isOffstage = false;

    std::string DefaultIdleAnimation() const override { return idleAnim; }
    Routine<> PlayAnimation(std::string animation, MapAnimatableParameters parameters = {}) override;
    void StopAnimation() override { controller.StopAnimation(); }
    std::vector<std::string> GetAvailableAnimations() const override;
    bool SupportsTransitionAnimations(const std::string& animation) const override;
    const std::string& CurrentAnimation() const { return controller.CurrentAnimation(); }
    engine::FigureRenderer* Figure() const;  // none while it is not there
    std::string CharacterId() const {        // of TemplateCharacter, also in a template
        return TemplateCharacter.source.IsValid() ? TemplateCharacter.source.guid : "Figures/" + GetObject().name;
    }

protected:
    void Initialized() override;
    void Enabled() override;
    void LateUpdate() override;
    void Disabled() override;

private:
    void CreateInstance();
    void DestroyInstance();
    engine::ClipPlayer* Player() const;

    MoveableAnimationController controller{{walkAnim, idleAnim, walkAnimationSpeed}};
    Handle<Object> instance;
    Handle<MapMoveable> moveable;
};

// Above the head of a figure.
class COMPONENT() MapFigureSpeaker : public IMapSpeakerPositionable {
public:
    Vec3 GetWorldPosition() const override;
};

}  // namespace map
