#pragma once

// The kinds of actions that a task may hold. What they do stands in StoryActions.cpp; how a writer names them, in
// TaskText.h. Objects are named by their ids on the map, and an action whose object is not there does nothing.

#include "engine/scene/Curve.h"
#include "game/audio/MusicPlayer.h"
#include "game/map/Moveables.h"
#include "game/story/StoryEvents.h"
#include "game/story/Tasks.h"
#include "game/views/View.h"

namespace engine {
class ParticleSystem;
}

namespace story {

class MapActionAlways : public MapAction {  // skipping jumps to its end
public:
    bool IsAllowedWhenSkipping() const override { return true; }
};

class MapActionLasting : public MapActionAlways {  // and still holds after a restart
public:
    bool IsRestored() const override { return true; }
};

class COMPONENT() MapActionWait : public MapAction {
public:
    FIELD("seconds") float Delay = 1;
};
class COMPONENT() MapActionFade : public MapActionAlways {
public:
    FIELD("to") FadeType fadeBehaviour = FadeType::FadeToBlack;
    FIELD("duration") float fadeDuration = 0.5f;
};

// A line of text on black, such as the title of a new day.
class COMPONENT() MapActionMessage : public MapAction {
public:
    FIELD() std::string message;  // in English
    FIELD("seconds") float duration = 2;
    std::vector<std::string> Texts() const override { return {message}; }
};
class COMPONENT() StoryMessageView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> label;
};

// ---- The hour ----

class COMPONENT() MapActionDayNight : public MapActionAlways {
public:
    enum class DayNightAction { FadeToDay, FadeToNight, FadeCustom };
    FIELD("to") MapActionDayNight::DayNightAction Action = DayNightAction::FadeToDay;
    FIELD("darkness") float FadeTarget = 0;  // for FadeCustom
    FIELD("duration") float Duration = 1;
    std::optional<float> Darkness() const override {
        return Action == DayNightAction::FadeToNight ? 1 : Action == DayNightAction::FadeCustom ? FadeTarget : 0;
    }
};
class COMPONENT() MapActionLightingTheme : public MapActionAlways {
public:
    FIELD("theme") std::string themeID;  // empty: the usual colours
    std::optional<std::string> Theme() const override { return themeID; }
};

// ---- The camera ----

class COMPONENT() MapActionZoom : public MapActionAlways {
public:
    enum class ZoomDirection { ZoomIn, ZoomOut, Custom };
    FIELD() MapActionZoom::ZoomDirection Direction = ZoomDirection::Custom;
    FIELD("at") std::string objectId;  // frames what is seen of it
    FIELD("rect") Rect zoomTarget;     // or a part of the map's pictures
    FIELD() float duration = 0.8f;
    FIELD() bool teleport = false;
    FIELD() bool noTranslation = false;
    std::vector<std::string> Names() const override {
        return objectId.empty() ? std::vector<std::string>() : std::vector{objectId};
    }
};

// How the camera trembles, in parts of moveRadius over the seconds; both begin again at their end.
struct CameraShakeConfig {
    FIELD() engine::Curve xAxis = engine::Curve::Smooth({{0, 0}, {0.2f, 1}, {0.5f, -1}, {0.8f, 0}});
    FIELD() engine::Curve yAxis = engine::Curve::Smooth({{0, 0}, {0.2f, 1}, {0.5f, -1}, {0.8f, 0}});
    FIELD() float moveRadius = 250;
    FIELD() float settleTime = 0.2f;  // it fades in the last seconds
};
class ASSET("MapActionCameraShakeSettings") MapActionCameraShakeSettings : public engine::DataAsset {
public:
    FIELD("CameraShakeConfig") CameraShakeConfig shake;
};
class COMPONENT() MapActionCameraShake : public MapAction {  // something heavy
public:
    FIELD() float duration = 1;
};
class COMPONENT() MapActionPfCameraShake : public MapAction {  // a rattle: jolts that grow weaker
public:
    enum class CameraShakeFrequencySetting { Slow, Medium, Fast };
    FIELD() float duration = 1;
    FIELD() float magnitude = 10;  // for each 1000 units that are seen
    FIELD("speed") MapActionPfCameraShake::CameraShakeFrequencySetting frequencySetting =
        CameraShakeFrequencySetting::Medium;
};

// ---- People ----

// Whoever is told to go somewhere, or to follow somebody, may also be the camera. It looks at a thing in place of standing beside
// it, follows nobody once the task is over, and is where the player has left it after a restart.
constexpr auto theCamera = "Camera";

// Somewhere on the map: a point of the ground, or beside a thing, so much to the right of it as we see it.
class MapActionWithPlace : public MapActionLasting {
public:
    FIELD("who") std::string moveableId;
    FIELD("at") Vec2 target{0, 0};  // x and z
    FIELD("by") std::string thing;  // its id
    FIELD() float aside = -110;
    FIELD("looks") float angle = 0;
    bool IsRestored() const override { return moveableId != theCamera; }
    std::string MoveableId() const override { return moveableId; }
    std::vector<std::string> Names() const override { return {moveableId, thing}; }
};
class COMPONENT() MapActionMove : public MapActionWithPlace {
public:
    FIELD("speed") float speedMultiplier = 1;
};
class COMPONENT() MapActionPlace : public MapActionWithPlace {};

class MapActionWithMoveable : public MapActionAlways {
public:
    FIELD("who") std::string moveableId;
    std::string MoveableId() const override { return moveableId; }
    std::vector<std::string> Names() const override { return {moveableId}; }
};
// How he joins whom he follows.
class ASSET("MapActionFollowSettings") MapActionFollowSettings : public engine::DataAsset {
public:
    FIELD() engine::Curve followCurve;  // none: as fast all the way
    FIELD() float followDuration = 1;   // seconds
};
class COMPONENT() MapActionFollow : public MapActionWithMoveable {  // until he is told otherwise
public:
    bool IsAllowedWhenSkipping() const override { return false; }
    bool IsSetUp() const override { return true; }
    FIELD("whom") std::string followId;
    FIELD("how") map::MapMoveable::FollowBehaviour followBehaviour = map::MapMoveable::FollowBehaviour::LerpThenLock;
    std::vector<std::string> Names() const override { return {moveableId, followId}; }
};
class COMPONENT() MapActionStopFollow : public MapActionWithMoveable {};
class COMPONENT() MapActionWaitTillNotMoving : public MapActionWithMoveable {
public:
    bool IsAllowedWhenSkipping() const override { return false; }
};
class COMPONENT() MapActionStopAnimation : public MapActionWithMoveable {
public:
    bool IsRestored() const override { return true; }
};
// When the screen turns black, only those stay whom the task names. Whoever is marked so is as he was before.
class COMPONENT() MapActionStay : public MapActionWithMoveable {
public:
    bool IsAllowedWhenSkipping() const override { return false; }
};
class COMPONENT() MapActionStayAll : public MapAction {};

// One carries the other from now on, or puts him down if it names nobody.
class COMPONENT() MapActionParent : public MapActionLasting {
public:
    FIELD("who") std::string objectId;
    FIELD("on") std::string targetParentObjectId;
    std::vector<std::string> Names() const override { return {objectId, targetParentObjectId}; }
};
class COMPONENT() MapActionPlayAnimation : public MapActionLasting {
public:
    FIELD("who") std::string map3dModelId;
    FIELD("plays") std::string animation;
    FIELD("then") std::string transitionAnimation;
    FIELD() Vec2 direction{0, 0};
    FIELD() bool suppressTransitions = false;
    FIELD() int loops = 1;
    std::string MoveableId() const override { return map3dModelId; }
    std::vector<std::string> Names() const override { return {map3dModelId}; }
};

// ---- Things ----

class COMPONENT() MapActionChangeProp : public MapActionAlways {
public:
    FIELD("prop") std::string decorationObjectId;
    FIELD("look") int decorationID = 0;
    FIELD() bool waitForAnimation = true;
    std::optional<TaskPropChange> PropChange() const override {
        return TaskPropChange{.propID = decorationObjectId, .variation = decorationID};
    }
    std::vector<std::string> Names() const override { return {decorationObjectId}; }
};
class COMPONENT() MapActionChoose : public MapActionAlways {
public:
    FIELD("prop") std::string mapDecorationId;
    bool ResetsSkipping() const override { return true; }
    std::optional<TaskPropChange> PropChange() const override {
        return TaskPropChange{.propID = mapDecorationId, .wasChoice = true};
    }
    std::vector<std::string> Names() const override { return {mapDecorationId}; }
};
// Further looks of a thing, which the player may choose from now on, and now.
class COMPONENT() MapActionUpgradeProp : public MapActionAlways {
public:
    FIELD("prop") std::string mapDecorationId;
    FIELD("theme") std::string themeToUnlock;
    bool ResetsSkipping() const override { return true; }
    std::optional<TaskPropChange> PropChange() const override {
        return TaskPropChange{.propID = mapDecorationId, .wasChoice = true, .themeToUnlock = themeToUnlock};
    }
    std::vector<std::string> Names() const override { return {mapDecorationId}; }
};
// One thing takes the look that is called like the other one's.
class COMPONENT() MapActionSyncPropVariations : public MapActionAlways {
public:
    FIELD("prop") std::string destinationMapPropId;
    FIELD("like") std::string sourceMapPropId;
    std::optional<TaskPropChange> PropChange() const override {
        return TaskPropChange{.propID = destinationMapPropId, .sourcePropID = sourceMapPropId, .wasChoice = true};
    }
    std::vector<std::string> Names() const override { return {destinationMapPropId, sourceMapPropId}; }
};
class COMPONENT() MapActionEnable : public MapActionLasting {
public:
    FIELD("what") std::string objectId;
    std::vector<std::string> Names() const override { return {objectId}; }
};
class COMPONENT() MapActionDisable : public MapActionLasting {
public:
    FIELD("what") std::string objectId;
    std::vector<std::string> Names() const override { return {objectId}; }
};
class COMPONENT() MapActionWaitForAreasLoad : public MapActionAlways {  // of all that the camera sees
public:
    bool ResetsSkipping() const override { return true; }
};

// ---- What is heard, and flies about ----

class COMPONENT() MapActionSound : public MapAction {
public:
    FIELD("sound") std::string soundEffectAsset;
};
class COMPONENT() MapActionMusic : public MapActionAlways {
public:
    FIELD("music") Handle<audio::MusicCollectionAsset> musicCollectionAsset;
    FIELD() bool loop = true;
};
class COMPONENT() MapActionStopMusic : public MapActionAlways {};

class COMPONENT() MapActionToggleParticleEmission : public MapActionHeld {
public:
    FIELD("what") std::string particleObjectId;
    FIELD("on") bool enableEmission = true;
    std::vector<std::string> Names() const override { return {particleObjectId}; }
};
class COMPONENT() MapActionPlayVisualEffect : public MapAction {
public:
    FIELD("effect") std::string visualEffectId;
    FIELD() bool waitForEffectDone = false;
    std::vector<std::string> Names() const override { return {visualEffectId}; }
};
// What the map has for it, by its id.
class COMPONENT() REQUIRES(map::MapObjectID) PlayableParticleEffectMapComponent : public map::MapComponent {
public:
    bool IsPlaying() const;
    void Play();
    void Stop();

private:
    std::vector<engine::ParticleSystem*> Systems() const;
};
// A look of the whole map, see map/Profiles.h.
class COMPONENT() MapActionPostProcessingProfile : public MapActionAlways {
public:
    FIELD("profile") std::string postProcessingProfileName;
    FIELD("ends") bool removePreviousProfile = false;
};

}  // namespace story
