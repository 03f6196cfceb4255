#pragma once

// The kinds of actions that a task may hold. What they do stands in StoryActions.cpp; how a writer names them, in
// TaskText.h. Objects are named by their ids on the map, and an action whose object is not there does nothing.

#include "game/map/Definitions.h"
#include "game/map/Moveables.h"
#include "game/story/StoryEvents.h"
#include "game/ui/Label.h"
#include "game/views/View.h"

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
    std::string Theme() const override { return themeID; }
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
};

// ---- People ----

class COMPONENT() MapActionMove : public MapActionLasting {
public:
    FIELD("who") std::string moveableId;
    FIELD("to") Vec2 target{0, 0};  // x and z
    FIELD("looks") float angle = 0;
    FIELD("speed") float speedMultiplier = 1;
};
class COMPONENT() MapActionPlace : public MapActionLasting {
public:
    FIELD("who") std::string moveableId;
    FIELD("at") Vec2 target{0, 0};
    FIELD("looks") float angle = 0;
};
class COMPONENT() MapActionFollow : public MapAction {  // until he is told otherwise
public:
    FIELD("who") std::string moveableId;
    FIELD("whom") std::string followId;
    FIELD("how") map::MapMoveable::FollowBehaviour followBehaviour = map::MapMoveable::FollowBehaviour::LerpThenLock;
};
class COMPONENT() MapActionStopFollow : public MapActionAlways {
public:
    FIELD("who") std::string moveableId;
};
class COMPONENT() MapActionWaitTillNotMoving : public MapAction {
public:
    FIELD("who") std::string moveableId;
};
class COMPONENT() MapActionStopAnimation : public MapActionLasting {
public:
    FIELD("who") std::string mapAnimatableID;
};
class COMPONENT() MapActionPlayAnimation : public MapActionLasting {
public:
    FIELD("who") std::string map3dModelId;
    FIELD("plays") std::string animation;
    FIELD() int loops = 1;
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
};
class COMPONENT() MapActionChoose : public MapActionAlways {
public:
    FIELD("prop") std::string mapDecorationId;
    bool ResetsSkipping() const override { return true; }
    std::optional<TaskPropChange> PropChange() const override {
        return TaskPropChange{.propID = mapDecorationId, .wasChoice = true};
    }
};
class COMPONENT() MapActionEnable : public MapActionLasting {
public:
    FIELD("what") std::string objectId;
};
class COMPONENT() MapActionDisable : public MapActionLasting {
public:
    FIELD("what") std::string objectId;
};

}  // namespace story
