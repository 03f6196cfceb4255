#include "game/story/StoryActions.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/graphics/Device.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/audio/Music.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/map/Animatables.h"
#include "game/map/ChooseProp.h"
#include "game/map/Figures.h"
#include "game/map/Lighting.h"
#include "game/map/MapCamera.h"
#include "game/map/Moveables.h"
#include "game/map/Pictures.h"
#include "game/map/Profiles.h"
#include "game/story/Actions.h"
#include "game/story/DayContent.h"
#include "game/story/StartChapter.h"
#include "game/story/StoryProps.h"
#include "game/story/StoryScreens.h"
#include "game/ui/Label.h"
#include "game/ui/UIMath.h"
#include "game/views/LoadingView.h"
#include "game/views/ViewManager.h"

namespace story {

using foundation::Wait;
using map::MapMoveable;
using map::MapProp;

StoryActions::StoryActions(const Services& services) : on(services) {
    AddLight();
    AddCamera();
    AddPeople();
    AddThings();
    AddSounds();
    auto& logics = on.logics;
    logics.Add<MapActionWait>([](this auto, auto& action) -> Routine<> { co_await Wait{action.Delay}; });
    logics.Add<MapActionFade>([this](auto& action) { return Fade(&action); });
    logics.Add<MapActionMessage>([this](auto& action, auto& run) { return Message(&action, &run); });
    logics.Add<MapActionCloseDialog>([this](auto&) { return on.dialogs.CloseDialog(); });
    logics.Add<MapActionDialog>([this](auto& action, auto& run) {
        return on.dialogs.Say(&run, action.speaker, action.pose, action.text, !action.noSpeakerArrow,
                              {action.listener, action.listenerPose}, action.dialogOverlayViewTemplate);
    });
}

Routine<> StoryActions::Fade(const MapActionFade* action) const {
    using enum FadeType;
    const bool toBlack = IsDark(action->fadeBehaviour);
    const bool isInstant = action->fadeBehaviour == InstantBlack || action->fadeBehaviour == RemoveBlack;
    OnExit done{[&] {
        on.screen.SetFrontFill(toBlack);
        on.fades.FadeCompleted.Raise(action->fadeBehaviour);
    }};
    if (!isInstant)
        co_await on.screen.FadeCameraFrontFill(toBlack, action->fadeDuration > 0 ? action->fadeDuration : 0.5f);
}

Routine<> StoryActions::Message(const MapActionMessage* action, TaskRunContext* run) const {
    constexpr float fading = 0.5f;
    co_await on.dialogs.CloseDialog();
    OnExit clear{[this] { on.screen.SetFrontFill(0); }};
    const std::string text = on.start.WithoutDay(action->message, L::Get(action->message, run->Task.TextContext()));
    if (!text.empty()) {
        auto& view = Create<StoryMessageView>("Story/StoryMessageView");
        views::ScopedView open{&view};
        view.label->SetText(text);
        on.screen.SetFrontFill(1);
        on.screen.ShowViewInstance(view);
        co_await on.screen.FadeCameraFrontFill(0, fading);
        co_await Wait{action->duration};
        co_await on.screen.FadeCameraFrontFill(1, fading);
    }
    co_await Frame{};
    co_await on.screen.FadeCameraFrontFill(0, fading);
}

// ---- The hour ----

void StoryActions::AddLight() {
    on.logics.Add<MapActionDayNight>(
        [](auto& action) { return map::FadeDarkness(*action.Darkness(), action.Duration); });
    on.logics.Add<MapActionLightingTheme>([](auto& action) { map::MapLightingSetup::Get().SetTheme(action.themeID); });
    on.logics.Add<MapActionPostProcessingProfile>([this](auto& action) {
        if (action.removePreviousProfile) return EndProfile();
        profiles.push_back(engine::Resources::Load<map::MapPostProcessingProfile>("VistelMap/Profiles/" +
                                                                                  action.postProcessingProfileName));
        on.profiles.Push(profiles.back());
    });
}

// A map that came meanwhile has a look of its own, which stays.
void StoryActions::EndProfile() {
    if (profiles.empty()) return;
    if (on.profiles.PostProcessingProfile() == profiles.back()) on.profiles.Pop();
    profiles.pop_back();
}

void StoryActions::End() {
    if (const auto people = on.assets.LoadAsset<DialogCharacterDatabase>())
        for (auto& one : people->characters) one.skeleton = nullptr;  // who speaks next time is read again
    StopMusic();
    while (!profiles.empty()) EndProfile();
    With<MapMoveable>(theCamera, [](auto& camera) { camera.StopFollow(); });
}

// ---- The camera ----

static Routine<> Shake(map::MapCamera* camera, float duration) {
    const CameraShakeConfig& how = SingletonAsset<MapActionCameraShakeSettings>::Instance().shake;
    OnExit still{[=] { camera->Trembling = {0, 0}; }};
    float x = 0, y = 0;
    for (float left = duration; left > 0; co_await Frame{}) {
        left = std::max(left - engine::Clock::FrameTime(), 0.f);
        const float strength = left < how.settleTime ? left / how.settleTime : 1;
        auto follow = [&](float& time, const engine::Curve& way) {
            time += engine::Clock::FrameTime() * strength;
            if (time > way.Length()) time -= way.Length();
            return way.Evaluate(time) * strength * how.moveRadius;
        };
        camera->Trembling = {follow(x, how.xAxis), follow(y, how.yAxis)};
    }
}

static Routine<> Rattle(map::MapCamera* camera, const MapActionPfCameraShake* action) {
    using enum MapActionPfCameraShake::CameraShakeFrequencySetting;
    const float interval = action->frequencySetting == Slow     ? 0.05f
                           : action->frequencySetting == Medium ? 0.033f
                                                                : 0.025f;
    const float size = camera->View().width / 1000 * action->magnitude;
    OnExit still{[=] { camera->Trembling = {0, 0}; }};
    const long count = std::lrint(action->duration / interval);
    for (long i = 0; i < count; ++i) {
        const float part = interval * static_cast<float>(i) / action->duration, now = size * (1 - part * part * part);
        camera->Trembling = {engine::GlobalRandom::Float(-1, 1) * now, engine::GlobalRandom::Float(-1, 1) * now};
        co_await Wait{interval};
    }
}

void StoryActions::AddCamera() {
    on.logics.Add<MapActionZoom>([this](auto& action, auto& run) { return Zoom(&action, &run); });
    on.logics.Add<MapActionCameraShake>(
        [](auto& action, auto& run) { return Shake(&run.Map.GetMap().Camera, action.duration); });
    on.logics.Add<MapActionPfCameraShake>(
        [](auto& action, auto& run) { return Rattle(&run.Map.GetMap().Camera, &action); });
}

// Scenes are laid out for 9:16. A longer screen shows as much to the sides, and more above and below.
static Rect ForLongPhones(Rect frame) {
    const float longer = std::max(ui::Aspect({9, 16}) / ui::Aspect(engine::Device::ScreenSize()), 1.f);
    frame.y -= frame.height * (longer - 1) / 2;
    frame.height *= longer;
    return frame;
}

// What somebody has been sent to: the thing beside which he stands, or what the camera looks at next.
static std::string SubjectOf(const MapActionWithPlace& sent, const MapTask& task) {
    if (!sent.thing.empty()) return sent.thing;
    for (auto* zoom : task.GetActionsOfType<MapActionZoom>())
        if (zoom->line > sent.line) return zoom->objectId;
    return {};
}

// With room for those whom the task has sent there, at its sides and above the large ones who talk, but for who waits
// farther away until he is called.
Rect StoryActions::FrameWithPeople(const MapActionZoom& action, const Rect& thing, const TaskRunContext& run) const {
    constexpr float half = 44, face = 45;       // of a person: to his sides, and from his feet
    constexpr float widest = 1.4f, top = 0.9f;  // parts of the frame; under a title
    const Rect frame = FrameOf(thing);
    float left = frame.x, right = frame.Right(), lowest = thing.Top();
    for (auto* sent : run.Task.GetActionsOfType<MapActionWithPlace>()) {
        if (sent->moveableId == theCamera || sent->line > action.line || SubjectOf(*sent, run.Task) != action.objectId)
            continue;
        const Vec2 feet(map::ClientGameSetup::Get().FromWorld(PlaceOf(*sent, run).Position));
        const float farLeft = std::min(left, feet.x - half), farRight = std::max(right, feet.x + half);
        if (farRight - farLeft > widest * frame.width) continue;
        left = farLeft;
        right = farRight;
        lowest = std::min(lowest, feet.y + face);
    }
    const float height = frame.height * (right - left) / frame.width;
    const float usual = frame.y - (height - frame.height) * belowMiddle;
    const float lower = std::max(lowest - portraits * height, thing.Top() - top * height);
    return {left, std::min(usual, lower), right - left, height};
}

Routine<> StoryActions::Zoom(const MapActionZoom* action, const TaskRunContext* run) const {
    auto& camera = run->Map.GetMap().Camera;
    if (action->Direction == MapActionZoom::ZoomDirection::ZoomIn)
        co_return co_await camera.ZoomIn(action->duration, action->teleport);
    if (action->Direction == MapActionZoom::ZoomDirection::ZoomOut)
        co_return co_await camera.ZoomOut(action->duration, action->teleport);
    Rect target = action->zoomTarget;
    if (!action->objectId.empty()) {
        const auto spot = Find(action->objectId);
        if (!spot) co_return;
        target = FrameWithPeople(*action, spot->seenAt, *run);
    }
    if (!action->noTranslation) With<MapMoveable>(theCamera, [](auto& who) { who.StopFollow(); });
    co_await camera.ZoomAndPanCustom(action->duration, ForLongPhones(target), action->teleport, !action->noTranslation);
}

// ---- People ----

// What has still to be built will need more room than its ruin.
std::optional<StoryActions::Spot> StoryActions::Find(const std::string& id) const {
    if (id.empty()) return std::nullopt;
    const auto database = on.assets.LoadAsset<map::PropsDatabase>();
    auto* known = database ? database->GetProp(id) : nullptr;
    auto* there = on.areas.GetMapComponent<map::MapObjectID>(id);
    auto* prop = there ? there->GetObject().Get<MapProp>() : nullptr;
    if (there && !(known && prop && !prop->IsBuilt()))
        return Spot{there->GetTransform().Position(), map::SeenAt(there->GetObject())};
    return known ? std::optional(Spot{known->position, known->seenAt}) : std::nullopt;
}

// Where the build has found that he is seen. He shows us his face.
map::Location StoryActions::PlaceOf(const MapActionWithPlace& action, const TaskRunContext& run) const {
    constexpr float towardsUs = 45;
    const auto thing = Find(action.thing);
    if (!thing) return {{action.target.x, 0, action.target.y}, action.angle};
    if (action.moveableId == theCamera) return {map::ClientGameSetup::Get().OnGround(thing->seenAt.Center()), 0};
    Vec3 place = PlaceBeside(thing->position, action.aside);
    const auto database = on.assets.LoadAsset<TaskPropInfoDatabase>();
    if (auto* task = database ? database->Find(run.Info.ID) : nullptr)
        for (auto& [line, at] : task->places)
            if (line == action.line) place = {at.x, 0, at.y};
    return {run.Map.GetMap().Navigation.FindClosestPosition(place).value_or(place),
            towardsUs + std::copysign(30.f, action.aside) + action.angle};
}

// So far from its end a way is at this point.
static Vec3 BeforeEnd(const map::MapNavigationMesh::Path& way, float distance) {
    for (size_t i = way.size() - 1; i > 0; --i) {
        const float part = glm::distance(way[i], way[i - 1]);
        if (part > distance) return glm::mix(way[i], way[i - 1], distance / part);
        distance -= part;
    }
    return way.front();
}

// Nobody waits for a long way: as soon as he is out of sight he has covered most of it. True if he was moved.
static bool ComeNearer(MapMoveable& who, const Vec3& target) {
    constexpr std::array distances{160.f, 200.f, 260.f, 340.f, 420.f, 560.f, 700.f};  // the first that we don't see
    constexpr float worthIt = 100;
    auto& map = *who.OwnerMap;
    const auto isSeen = [&](const Vec3& place) {
        const Vec3 foot = map::ClientGameSetup::Get().FromWorld(place);
        return map.Camera.Sees({foot.x - 50, foot.y, 100, 140});
    };
    if (isSeen(who.Position())) return false;
    const auto way = map.Navigation.GetPath(who.Position(), target).value_or(std::vector{who.Position(), target});
    for (float distance : distances) {
        const Vec3 place = BeforeEnd(way, distance);
        if (glm::distance(place, who.Position()) < worthIt) return false;
        if (isSeen(place)) continue;
        who.SetPosition(place);
        return true;
    }
    return false;
}

// Nobody waits for who is hidden, alone or with the whole map.
static bool CanWalk(const MapMoveable& who) { return who.GetObject().IsActiveInHierarchy(); }

Routine<> StoryActions::Move(const MapActionMove* action, const TaskRunContext* run) const {
    const Handle<MapMoveable> who = on.areas.GetMapComponent<MapMoveable>(action->moveableId);
    if (!who) co_return;
    who->MovementSpeedMultiplier = action->speedMultiplier;
    const auto target = PlaceOf(*action, *run);
    // Until he is there, or has been sent elsewhere.
    const auto isOnHisWay = [=] { return who && who->IsMoving() && who->TargetPosition() == target.Position; };
    OnExit there{[=] {
        if (isOnHisWay()) who->StopMoving();
    }};
    ComeNearer(*who, target.Position);
    do {
        who->SetOut(target.Position, target.Direction());
        while (isOnHisWay() && CanWalk(*who) && !ComeNearer(*who, target.Position)) co_await Frame{};
    } while (isOnHisWay() && CanWalk(*who));
}

void StoryActions::Place(const MapActionPlace& action, const TaskRunContext& run) const {
    With<map::MapDisablable>(action.moveableId, [&](auto& hidden) {
        if (hidden.enableOnPlace) run.Map.GetMap().Switch(action.moveableId, true);
    });
    With<MapMoveable>(action.moveableId, [&](MapMoveable& who) {
        who.StopMoving();
        who.StopFollow();
        const auto target = PlaceOf(action, run);
        who.SetPosition(target.Position);
        who.SetDirection(target.Direction());
        if (who.GetObject().Get<map::Map3DModel>()) map::UpdateDirection(who.GetTransform(), who.Direction());
    });
}

// As it is now, so it is again once the screen has turned black; see StoryMaps. Whoever is named is so at
// the end in any case.
Routine<> StoryActions::Stay(std::string id) const {
    std::vector<std::pair<Handle<engine::Object>, bool>> seen;
    for (auto* who : on.areas.IterateComponents<MapMoveable>())
        if (id.empty() || map::IdOf(*who) == id) seen.emplace_back(who->GetObject(), who->GetObject().IsActive());
    const auto restore = [&] {
        for (auto& [who, isActive] : seen)
            if (who) who->SetActive(isActive);
    };
    OnTerminate cut{[&] {
        if (!id.empty()) restore();
    }};
    while (on.screen.FrontFill() < 1) co_await Frame{};
    restore();
}

// For areas to load; some never do.
static Routine<> Await(std::function<bool()> isThere) {
    constexpr float patience = 10;  // seconds
    for (float waited = 0; waited < patience && !isThere(); co_await Frame{}) waited += engine::Clock::FrameTime();
}

// The place of a thing may still be on its way.
Routine<> StoryActions::Animate(const MapActionPlayAnimation* action, const TaskRunContext* run) const {
    const auto find = [=, this] { return on.areas.GetMapComponent<map::MapAnimatable>(action->map3dModelId); };
    const auto& areas = run->Map.GetMap().AreaSceneController;
    int frames = 0;  // places begin to come a moment after the camera
    if (!find() && !run->IsSkipping) co_await Await([&] { return find() || (++frames > 3 && !areas.IsStreaming()); });
    if (auto* who = find())
        co_await who->PlayAnimation(action->animation, {.Direction = action->direction,
                                                        .TransitionAnimation = action->transitionAnimation,
                                                        .Loops = action->loops,
                                                        .SuppressTransitions = action->suppressTransitions});
}

void StoryActions::AddPeople() {
    auto& logics = on.logics;
    logics.Add<MapActionMove>([this](auto& action, auto& run) { return Move(&action, &run); });
    logics.Add<MapActionPlace>([this](auto& action, auto& run) { Place(action, run); });
    logics.Add<MapActionFollow>([this](auto& action) {
        const auto& how = SingletonAsset<MapActionFollowSettings>::Instance();
        auto* whom = on.areas.GetMapComponent<MapMoveable>(action.followId);
        With<MapMoveable>(action.moveableId, [&](MapMoveable& who) {
            if (whom) who.Follow(whom, how.followDuration, how.followCurve, action.followBehaviour);
        });
    });
    logics.Add<MapActionStopFollow>(
        [this](auto& action) { With<MapMoveable>(action.moveableId, [](auto& who) { who.StopFollow(); }); });
    logics.Add<MapActionWaitTillNotMoving>([this](this auto, auto& action) -> Routine<> {
        const Handle<MapMoveable> who = on.areas.GetMapComponent<MapMoveable>(action.moveableId);
        while (who && who->IsMoving() && CanWalk(*who)) co_await Frame{};
    });
    logics.Add<MapActionStay>([this](auto& action) { return Stay(action.moveableId); });
    logics.Add<MapActionStayAll>([this](auto&) { return Stay({}); });
    logics.Add<MapActionParent>([this](auto& action) {
        auto* bearer = on.areas.GetMapComponent<map::MapObjectID>(action.targetParentObjectId);
        With<MapMoveable>(action.objectId, [&](MapMoveable& who) {
            who.StopMoving();
            Object* parent = bearer ? &bearer->GetObject() : &who.GetObject();
            while (!bearer && parent->Parent()) parent = parent->Parent();
            if (parent != &who.GetObject()) who.GetObject().SetParent(parent, engine::Keep::World);
            who.GetTransform().SetLocalScale(Vec3(1));
            who.SetDirection({0, 0, 0});  // he looks where he did, and turns with his bearer
        });
    });
    logics.Add<MapActionPlayAnimation>([this](auto& action, auto& run) { return Animate(&action, &run); });
    logics.Add<MapActionStopAnimation>(
        [this](auto& action) { With<map::MapAnimatable>(action.moveableId, [](auto& who) { who.StopAnimation(); }); });
}

// ---- Things ----

Routine<> StoryActions::ChangeProp(const MapActionChangeProp* action, TaskRunContext* run) const {
    Handle<MapProp> prop = on.areas.GetMapComponent<MapProp>(action->decorationObjectId);
    auto change = [&] {
        on.props.SetPropSkin(action->decorationObjectId, action->decorationID);
        if (prop) prop->SetCurrentVariation(action->decorationID);
    };
    if (!prop) co_return change();  // it looks like that whenever its area is there
    {
        OnTerminate cut{change};
        while (prop && prop->IsPlayingBuildAnimation() && !run->IsSkipping) co_await Frame{};
        if (prop) co_await prop->PlayTeardownAnimation();
    }
    change();
    if (prop && action->waitForAnimation && !run->IsSkipping) co_await prop->WaitForBuildAnimation();
}

// For who begins the task further down. The player's own choice stays as it is.
void StoryActions::ChooseAutomatically(const std::string& propId) const {
    With<MapProp>(propId, [](auto& prop) {
        if (auto* first = prop.FirstPickableVariation()) prop.SetCurrentVariation(first);
    });
}

Routine<> StoryActions::Choose(const MapActionChoose* action, TaskRunContext* run) const {
    if (run->IsSkipping) co_return ChooseAutomatically(action->mapDecorationId);
    Handle<MapProp> prop;
    co_await Await([&] {
        prop = on.areas.GetMapComponent<MapProp>(action->mapDecorationId);
        return static_cast<bool>(prop);
    });
    if (prop) co_await on.screens.EndTalk(run, map::SproutworkSetup::Get().choosePropHidesBars);
    if (auto* choosing = run->Map.GetChoosePropController())
        co_await choosing->ChooseProp({.prop = prop,
                                       .propId = action->mapDecorationId,
                                       .isForced = true,
                                       .contextId = run->Info.ID,
                                       .waitForAnimation = false});
}

Routine<> StoryActions::UpgradeProp(const MapActionUpgradeProp* action, TaskRunContext* run) const {
    if (run->IsSkipping) co_return ChooseAutomatically(action->mapDecorationId);
    const Handle<MapProp> prop = on.areas.GetMapComponent<MapProp>(action->mapDecorationId);
    const auto database = on.assets.LoadAsset<map::PropsDatabase>();
    auto* known = database ? database->GetProp(action->mapDecorationId) : nullptr;
    if (!prop) co_return;
    co_await on.screens.EndTalk(run, map::SproutworkSetup::Get().choosePropHidesBars);
    std::vector<int> unlocked;
    if (known)
        for (auto& one : known->variations)
            if (one.theme == action->themeToUnlock) {
                on.props.UnlockVariation(known->id, one.id);
                unlocked.push_back(one.id);
            }
    auto isThere = [&](int id) { return !prop || prop->ContainsVariationId(id); };
    co_await Await([&] { return std::ranges::all_of(unlocked, isThere); });
    if (auto* choosing = run->Map.GetChoosePropController())
        co_await choosing->ChooseProp({.prop = prop, .isForced = true, .contextId = run->Info.ID});
}

void StoryActions::SyncProps(const MapActionSyncPropVariations& action, const TaskRunContext& run) const {
    const auto database = on.assets.LoadAsset<map::PropsDatabase>();
    auto* source = database ? database->GetProp(action.sourceMapPropId) : nullptr;
    auto* destination = database ? database->GetProp(action.destinationMapPropId) : nullptr;
    if (!source || !destination) return;
    const auto* shown = source->GetVariation(on.props.GetPropSkin(source->id));
    if (!shown) {
        if (auto* first = FirstPickableOfAll(*destination)) on.props.SetPropSkinNoSave(destination->id, first->id);
        return;
    }
    auto* same = LookCalled(*destination, shown->name);
    if (!same) return;
    on.props.SetPropSkin(destination->id, same->id);
    With<MapProp>(destination->id, [&](auto& prop) {
        prop.SetCurrentVariation(same->id);
        if (!run.IsSkipping) foundation::FiberCtrl::Pool.Run(prop.PlaySelectionAnimation(), true);
    });
}

Routine<> StoryActions::WaitForAreas(map::IMapController* map) const {
    constexpr float unnoticed = 0.5f, patience = 10;  // seconds
    auto& shown = map->GetMap();
    co_await shown.WaitForAreas(unnoticed);
    float progress = 0;
    if (!shown.IsLoading(progress)) co_return;
    Handle<views::LoadingView> view =
        static_cast<views::LoadingView*>(on.screen.ShowView<views::LoadingView>()->View.Get());
    view->SetLoadingText(L::Get("Tidying up rooms"));
    const float darkness = on.screen.FrontFill();
    OnExit gone{[=, this] {
        on.screen.SetFrontFill(darkness);
        if (view && !view->IsClosing()) view->Close();
    }};
    on.screen.SetFrontFill(0);
    co_await shown.WaitForAreas(patience, [=](float part) {
        if (view) view->SetProgress(part);
    });
}

void StoryActions::AddThings() {
    auto& logics = on.logics;
    logics.Add<MapActionChangeProp>([this](auto& action, auto& run) { return ChangeProp(&action, &run); });
    logics.Add<MapActionChoose>([this](auto& action, auto& run) { return Choose(&action, &run); });
    logics.Add<MapActionUpgradeProp>([this](auto& action, auto& run) { return UpgradeProp(&action, &run); });
    logics.Add<MapActionSyncPropVariations>([this](auto& action, auto& run) { SyncProps(action, run); });
    logics.Add<MapActionWaitForAreasLoad>([this](auto&, auto& run) { return WaitForAreas(&run.Map); });
    logics.Add<MapActionEnable>([](auto& action, auto& run) { run.Map.GetMap().Switch(action.objectId, true); });
    logics.Add<MapActionDisable>([](auto& action, auto& run) { run.Map.GetMap().Switch(action.objectId, false); });
}

// ---- What is heard, and flies about ----

std::vector<engine::ParticleSystem*> PlayableParticleEffectMapComponent::Systems() const {
    return GetObject().FindAllBelow<engine::ParticleSystem>();
}
bool PlayableParticleEffectMapComponent::IsPlaying() const {
    return std::ranges::any_of(Systems(), [](auto* one) { return one->IsPlaying(); });
}
void PlayableParticleEffectMapComponent::Play() {
    for (auto* one : Systems()) one->Play();
}
void PlayableParticleEffectMapComponent::Stop() {
    for (auto* one : Systems()) one->Stop();
}

Routine<> PlayEffect(Handle<PlayableParticleEffectMapComponent> effect, bool waits) {
    if (!effect) co_return;
    effect->Play();
    OnTerminate cut{[=] {
        if (effect) effect->Stop();
    }};
    while (waits && effect && effect->IsPlaying()) co_await Frame{};
}

// The day may have brought it along.
void StoryActions::PlaySound(const MapActionSound& action, const TaskRunContext& run) const {
    using audio::Sounds;
    const StorylineChapter day{run.Info.StorylineId, run.Info.Chapter};
    const std::string file = "Audio/" + action.soundEffectAsset;
    if (const auto effect = on.days.LoadOwn<audio::SoundEffectAsset>(day, file)) return Sounds::Play(effect);
    if (const auto sound = on.days.LoadOwn<engine::Sound>(day, file))
        return Sounds::Play(fmt::format("{} {}/{}", day.StorylineId, day.Chapter, file), sound);
    Sounds::Play(action.soundEffectAsset);
}

// The music of the garden waits below, and goes on.
void StoryActions::StopMusic() {
    for (auto& track : std::exchange(tracks, {}))
        if (track) track->Exit();
}

void StoryActions::AddSounds() {
    auto& logics = on.logics;
    logics.Add<MapActionSound>([this](auto& action, auto& run) { PlaySound(action, run); });
    logics.Add<MapActionMusic>([this](auto& action) {
        tracks.push_back(on.music.Push({.music = action.musicCollectionAsset, .loop = action.loop}));
    });
    logics.Add<MapActionStopMusic>([this](auto&) { StopMusic(); });
    logics.Add<MapActionToggleParticleEmission>([this](auto& action) {
        With<engine::ParticleSystem>(action.particleObjectId,
                                     [&](auto& system) { system.SetEmission(action.enableEmission); });
    });
    logics.Add<MapActionPlayVisualEffect>([this](auto& action) {
        return PlayEffect(on.areas.GetMapComponent<PlayableParticleEffectMapComponent>(action.visualEffectId),
                          action.waitForEffectDone);
    });
}

}  // namespace story
