#include "game/story/StoryActions.h"

#include "engine/base/Clock.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/map/Animatables.h"
#include "game/map/ChooseProp.h"
#include "game/map/Figures.h"
#include "game/map/Lighting.h"
#include "game/map/Pictures.h"

namespace story {

using map::MapMoveable;
using map::MapProp;

namespace {

map::Location At(Vec2 ground, float angle) { return {{ground.x, 0, ground.y}, angle}; }

}  // namespace

Routine<> StoryActions::Wait(const MapActionWait* action) { co_await foundation::Wait{action->Delay}; }

Routine<> StoryActions::Fade(const MapActionFade* action) {
    using enum FadeType;
    const bool toBlack = IsDark(action->fadeBehaviour);
    const bool isInstant = action->fadeBehaviour == InstantBlack || action->fadeBehaviour == RemoveBlack;
    OnExit done{[&] {
        screen.SetFrontFill(toBlack);
        fades.FadeCompleted.Raise(action->fadeBehaviour);
    }};
    if (!isInstant)
        co_await screen.FadeCameraFrontFill(toBlack, action->fadeDuration > 0 ? action->fadeDuration : 0.5f);
}

Routine<> StoryActions::Message(const MapActionMessage* action, TaskRunContext* run) {
    constexpr float fading = 0.5f;
    co_await dialogs.CloseDialog();
    Handle<StoryMessageView> view = &Create<StoryMessageView>("Story/StoryMessageView");
    OnExit done{[&] {
        if (view && !view->IsClosing()) view->Close();
        screen.SetFrontFill(0);
    }};
    view->label->SetText(L::Get(action->message, ChapterContext({run->Info.StorylineId, run->Info.Chapter})));
    screen.SetFrontFill(1);
    screen.ShowViewInstance(*view);
    co_await screen.FadeCameraFrontFill(0, fading);
    co_await foundation::Wait{action->duration};
    co_await screen.FadeCameraFrontFill(1, fading);
    if (view && !view->IsClosing()) view->Close();
    co_await Frame{};
    co_await screen.FadeCameraFrontFill(0, fading);
}

// ---- The hour ----

Routine<> StoryActions::DayNight(const MapActionDayNight* action) {
    const float from = map::MapLighting::Darkness(), to = *action->Darkness();
    OnExit done{[to] { map::MapLighting::SetDarkness(to); }};
    if (action->Duration > 0)
        co_await FiberAnimation::Animate(action->Duration,
                                         [=](float t) { map::MapLighting::SetDarkness(from + (to - from) * t); });
}
Routine<> StoryActions::LightingTheme(const MapActionLightingTheme* action) {
    map::MapLightingSetup::Get().SetTheme(action->themeID);
    co_return;
}

// ---- The camera ----

Routine<> StoryActions::Zoom(const MapActionZoom* action, map::IMapController& map) {
    constexpr float leastWidth = 560;  // of what is framed: a small thing stays among its neighbours
    auto& camera = map.GetMap().Camera;
    if (action->Direction == MapActionZoom::ZoomDirection::ZoomIn)
        co_return co_await camera.ZoomIn(action->duration, action->teleport);
    if (action->Direction == MapActionZoom::ZoomDirection::ZoomOut)
        co_return co_await camera.ZoomOut(action->duration, action->teleport);
    Rect target = action->zoomTarget;
    if (!action->objectId.empty()) {
        auto* object = areas.GetMapComponent<map::MapObjectID>(action->objectId);
        if (!object) co_return;
        const Vec3 foot = map::ClientGameSetup::Get().FromWorld(object->GetTransform().Position());
        const Rect seen = map::SeenAt(object->GetObject());
        const float size = std::max(leastWidth, 1.6f * std::max(seen.width, seen.height));
        target = {foot.x - size / 2, foot.y - size * 0.4f, size, size};
    }
    co_await camera.ZoomAndPanCustom(action->duration, target, action->teleport, !action->noTranslation);
}

// ---- People ----

Routine<> StoryActions::Move(const MapActionMove* action) {
    auto* who = areas.GetMapComponent<MapMoveable>(action->moveableId);
    if (!who) co_return;
    who->MovementSpeedMultiplier = action->speedMultiplier;
    const auto target = At(action->target, action->angle);
    co_await who->MoveToPos(target.Position, target.Direction());
}

Routine<> StoryActions::Place(const MapActionPlace* action) {
    auto* hidden = areas.GetMapComponent<map::MapDisablable>(action->moveableId);
    if (hidden && hidden->enableOnPlace) hidden->Enable();
    auto* who = areas.GetMapComponent<MapMoveable>(action->moveableId);
    if (!who) co_return;
    who->StopMoving();
    who->StopFollow();
    const auto target = At(action->target, action->angle);
    who->SetPosition(target.Position);
    who->SetDirection(target.Direction());
}

Routine<> StoryActions::Follow(const MapActionFollow* action) {
    constexpr float catchingUp = 1;  // seconds
    auto* who = areas.GetMapComponent<MapMoveable>(action->moveableId);
    auto* whom = areas.GetMapComponent<MapMoveable>(action->followId);
    if (who && whom) who->Follow(whom, catchingUp, {}, action->followBehaviour);
    co_return;
}
Routine<> StoryActions::StopFollow(const MapActionStopFollow* action) {
    if (auto* who = areas.GetMapComponent<MapMoveable>(action->moveableId)) who->StopFollow();
    co_return;
}
Routine<> StoryActions::WaitForStop(const MapActionWaitTillNotMoving* action) {
    Handle<MapMoveable> who = areas.GetMapComponent<MapMoveable>(action->moveableId);
    while (who && who->IsMoving()) co_await Frame{};
}
Routine<> StoryActions::StopAnimation(const MapActionStopAnimation* action) {
    if (auto* who = areas.GetMapComponent<map::MapAnimatable>(action->mapAnimatableID)) who->StopAnimation();
    co_return;
}

Routine<> StoryActions::Animate(const MapActionPlayAnimation* action) {
    auto* who = areas.GetMapComponent<map::MapAnimatable>(action->map3dModelId);
    if (who) co_await who->PlayAnimation(action->animation, {.Loops = action->loops});
}

// ---- Things ----

Routine<> StoryActions::Enable(const MapActionEnable* action) {
    if (auto* what = areas.GetMapComponent<map::MapDisablable>(action->objectId)) what->Enable();
    co_return;
}
Routine<> StoryActions::Disable(const MapActionDisable* action) {
    if (auto* what = areas.GetMapComponent<map::MapDisablable>(action->objectId)) what->Disable(false);
    co_return;
}

Routine<> StoryActions::ChangeProp(const MapActionChangeProp* action, TaskRunContext* run) {
    Handle<MapProp> prop = areas.GetMapComponent<MapProp>(action->decorationObjectId);
    auto change = [&] {
        props.SetPropSkin(action->decorationObjectId, action->decorationID);
        if (prop) prop->SetCurrentVariation(action->decorationID);
    };
    if (!prop) co_return change();  // it looks like that whenever its area is there
    {
        OnTerminate cut{change};
        if (prop->PreloadVariationAtlases(action->decorationID) && !run->IsSkipping) co_await Frame{};
        while (prop && prop->IsPlayingBuildAnimation() && !run->IsSkipping) co_await Frame{};
        if (prop) co_await prop->PlayTeardownAnimation();
    }
    change();
    if (prop && action->waitForAnimation && !run->IsSkipping) co_await prop->WaitForBuildAnimation();
}

Routine<> StoryActions::Choose(const MapActionChoose* action, TaskRunContext* run) {
    constexpr float patience = 10;  // seconds for its area to load
    Handle<MapProp> prop;
    for (float waited = 0; waited < patience; waited += engine::Clock::FrameTime()) {
        prop = areas.GetMapComponent<MapProp>(action->mapDecorationId);
        if (prop) break;
        co_await Frame{};
    }
    co_await dialogs.CloseDialog();
    if (auto* choosing = run->Map.GetChoosePropController())
        co_await choosing->ChooseProp({.prop = prop,
                                       .propId = action->mapDecorationId,
                                       .isForced = true,
                                       .contextId = run->Info.ID,
                                       .waitForAnimation = false});
}

Routine<> StoryActions::Say(const MapActionDialog* action, TaskRunContext* run) {
    std::string text = L::Get(action->text, ChapterContext({run->Info.StorylineId, run->Info.Chapter}));
    co_await dialogs.Say(action->speaker, action->pose, std::move(text));
}

}  // namespace story
