#pragma once

// What the actions of Actions.h and Dialogs.h do.

#include "game/map/Areas.h"
#include "game/map/PropsModel.h"
#include "game/story/Actions.h"
#include "game/story/Dialogs.h"
#include "game/views/ViewManager.h"

namespace story {

struct StoryActions {
    MapActionLogicRegistry& logics;
    map::MapAreasService& areas;
    map::PropsModel& props;
    views::UIViewManager& screen;
    DialogPlayer& dialogs;
    StoryFadeEvents& fades;

    ActionLogic<MapActionWait> wait{logics, [this](auto& action, auto&) { return Wait(&action); }};
    ActionLogic<MapActionFade> fade{logics, [this](auto& action, auto&) { return Fade(&action); }};
    ActionLogic<MapActionMessage> message{logics, [this](auto& action, auto& run) { return Message(&action, &run); }};
    ActionLogic<MapActionDayNight> dayNight{logics, [this](auto& action, auto&) { return DayNight(&action); }};
    ActionLogic<MapActionLightingTheme> theme{logics, [this](auto& action, auto&) { return LightingTheme(&action); }};
    ActionLogic<MapActionFollow> follow{logics, [this](auto& action, auto&) { return Follow(&action); }};
    ActionLogic<MapActionStopFollow> stopFollow{logics, [this](auto& action, auto&) { return StopFollow(&action); }};
    ActionLogic<MapActionWaitTillNotMoving> stands{logics,
                                                   [this](auto& action, auto&) { return WaitForStop(&action); }};
    ActionLogic<MapActionStopAnimation> still{logics, [this](auto& action, auto&) { return StopAnimation(&action); }};
    ActionLogic<MapActionZoom> zoom{logics, [this](auto& action, auto& run) { return Zoom(&action, run.Map); }};
    ActionLogic<MapActionMove> move{logics, [this](auto& action, auto&) { return Move(&action); }};
    ActionLogic<MapActionPlace> place{logics, [this](auto& action, auto&) { return Place(&action); }};
    ActionLogic<MapActionPlayAnimation> animate{logics, [this](auto& action, auto&) { return Animate(&action); }};
    ActionLogic<MapActionEnable> enable{logics, [this](auto& action, auto&) { return Enable(&action); }};
    ActionLogic<MapActionDisable> disable{logics, [this](auto& action, auto&) { return Disable(&action); }};
    ActionLogic<MapActionChangeProp> changeProp{logics,
                                                [this](auto& action, auto& run) { return ChangeProp(&action, &run); }};
    ActionLogic<MapActionChoose> choose{logics, [this](auto& action, auto& run) { return Choose(&action, &run); }};
    ActionLogic<MapActionDialog> say{logics, [this](auto& action, auto& run) { return Say(&action, &run); }};
    ActionLogic<MapActionCloseDialog> close{logics, [this](auto&, auto&) { return dialogs.CloseDialog(); }};

private:
    Routine<> Wait(const MapActionWait* action);
    Routine<> Fade(const MapActionFade* action);
    Routine<> Message(const MapActionMessage* action, TaskRunContext* run);
    Routine<> DayNight(const MapActionDayNight* action);
    Routine<> LightingTheme(const MapActionLightingTheme* action);
    Routine<> Follow(const MapActionFollow* action);
    Routine<> StopFollow(const MapActionStopFollow* action);
    Routine<> WaitForStop(const MapActionWaitTillNotMoving* action);
    Routine<> StopAnimation(const MapActionStopAnimation* action);
    Routine<> Zoom(const MapActionZoom* action, map::IMapController& map);
    Routine<> Move(const MapActionMove* action);
    Routine<> Place(const MapActionPlace* action);
    Routine<> Animate(const MapActionPlayAnimation* action);
    Routine<> Enable(const MapActionEnable* action);
    Routine<> Disable(const MapActionDisable* action);
    Routine<> ChangeProp(const MapActionChangeProp* action, TaskRunContext* run);
    Routine<> Choose(const MapActionChoose* action, TaskRunContext* run);
    Routine<> Say(const MapActionDialog* action, TaskRunContext* run);
};

}  // namespace story
