#include "game/story/StoryScreens.h"

#include "engine/assets/Resources.h"
#include "engine/audio/Audio.h"
#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Texts.h"
#include "game/map/Map.h"
#include "game/map/Moveables.h"
#include "game/persistence/PlayersRecord.h"
#include "game/story/Actions.h"
#include "game/story/DayContent.h"
#include "game/ui/Label.h"
#include "game/video/Video.h"
#include "game/views/Fading.h"

namespace story {

using foundation::Wait;
using views::UIView;

static constexpr float fading = 0.5f;
static constexpr float patience = 5;  // seconds until what comes next is there

template <class T> static void Close(Handle<T> view) {
    if (view && !view->IsClosing()) view->Close();
}

StoryScreens::StoryScreens(const Services& services)
    : on(services),
      started(on.runs.TaskRunStarted,
              [this](auto& run) {
                  OfferToSkip();
                  for (auto* shown : run.Task.template GetActionsOfType<MapActionShowImage>())
                      shown->image.StartDownload();
              }),
      skippability(on.skipping.SkippabilityChanged, [this] {
          if (skip) skip->buttons->SetActive(on.skipping.CanSkip());
      }) {
    auto& logics = on.logics;
    logics.Add<MapActionShowBars>([this](auto&) { return ShowBars(); });
    logics.Add<MapActionHideBars>([this](auto&) { return HideBars(); });
    logics.Add<MapActionShowSkip>([this](auto&) { on.skipping.SetIsHidden(false); });
    logics.Add<MapActionHideSkip>([this](auto&) { on.skipping.SetIsHidden(true); });
    logics.Add<MapActionInterruptSkip>([this](auto&) { return on.dialogs.CloseDialog(); });

    logics.Add<MapActionShowImage>([this](auto& action, auto& run) { return ShowImage(&action, &run); });
    logics.Add<MapActionHideImage>([this](auto& action) { return Uncover(action.doFade); });
    logics.Add<MapActionHideImageWithoutFading>([this](auto&) { return Uncover(false); });
    logics.Add<MapActionShowTemplate>([this](auto& action, auto& run) { return ShowTemplate(&action, &run); });
    logics.Add<MapActionHideTemplate>([this](auto& action, auto& run) { return HideTemplate(&action, &run); });

    logics.Add<MapActionPlayVideo>([this](auto& action, auto& run) { return PlayVideo(&action, &run); });

    logics.Add<MapActionImageReveal>([this](auto& action, auto& run) { return Reveal(&action, &run); });
    logics.Add<MapActionImageRevealSetProgress>([this](auto& action) {
        auto* view = on.screen.FindView<ImageRevealView>();
        if (!view || view->prompt->IsActive()) return Routine<>();  // the player's tap moves that one
        return view->Wipe(action.percentage / 100, action.animationDuration);
    });
    logics.Add<MapActionHideImageReveal>([this](auto& action) { return Uncover(action.doFade); });

    logics.Add<MapActionSplit>([this](auto& action, auto& run) { return Split(&action, &run); });
    logics.Add<MapActionCloseSplit>([this](auto&) {
        auto* view = on.screen.FindView<SplitView>();
        return view ? view->Slide(false) : Routine<>();
    });
}

void StoryScreens::End() {
    Close(std::exchange(skip, nullptr));
    Clear();
}

void StoryScreens::Clear() {
    Close(bars);
    Close(Handle<SplitView>(on.screen.FindView<SplitView>()));
    RemoveCover();
    on.skipping.SetIsHidden(false);
}

// ---- Bars, and the button to skip ----

// A task within a task has the one that is there.
void StoryScreens::OfferToSkip() {
    if (skip) return;
    skip = &Create<SkipView>("Story/SkipView");
    skipped = On(skip->SkipClicked, [this] { on.runs.SkipClicked.Raise(); });
    skip->buttons->SetActive(on.skipping.CanSkip());
    on.screen.ShowViewInstance(*skip);
}

void BarsView::Snap(float part) {
    shown = part;
    const float height = GetObject().Get<ui::UIElement>()->Size().y;
    for (auto& [bar, side] : {std::pair(topBarWidget, 1.f), std::pair(bottomBarWidget, -1.f)})
        bar->SetLocalPosition({0, side * (height / 2 + bar->Size().y * (0.5f - part))});
}

Routine<> BarsView::Slide(bool in) {
    if (std::exchange(isIn, in) == in) co_return;
    const float from = shown, to = in ? 1 : 0;
    const auto place = [=, self = Handle(this)](float part) {
        if (self && self->isIn == in) self->Snap(from + (to - from) * part);  // else they have turned back
    };
    OnExit there{[=] { place(1); }};
    co_await FiberAnimation::Animate(in ? showDuration : hideDuration, place);
}

Routine<> StoryScreens::ShowBars() {
    if (!bars || bars->IsClosing()) {
        bars = &Create<BarsView>("Story/BarsView");
        on.screen.ShowViewInstance(*bars);
        bars->Snap(0);
    }
    co_await bars->Slide(true);
}
Routine<> StoryScreens::HideBars() {
    if (bars && !bars->IsClosing()) co_await bars->Slide(false);
}
Routine<> StoryScreens::EndTalk(const TaskRunContext* run, bool hidesBars) {
    if (auto* camera = run->Map.GetMap().AreasService.GetMapComponent<map::MapMoveable>(theCamera)) {
        camera->StopFollow();
        camera->Halt();
    }
    while (on.dialogs.IsDialogRunning()) co_await Frame{};  // a line that the task did not wait for
    if (hidesBars) co_await HideBars();
    co_await on.dialogs.CloseDialog();
}
void StoryScreens::RefreshBars() {
    if (bars && !bars->IsClosing()) on.screen.MoveViewToTop(*bars);
}

bool StoryScreens::HasBarsAbove(const UIView& view) const {
    const auto *lower = on.screen.GetViewLayerWithView(view),
               *upper = bars ? on.screen.GetViewLayerWithView(*bars) : nullptr;
    return lower && upper && upper->CameraLayer > lower->CameraLayer;
}

// ---- In place of the map ----

template <class T> Handle<T> StoryScreens::Find(const content::StreamingAsset& shown, const TaskRunContext& run) const {
    return on.days.Load<T>({run.Info.StorylineId, run.Info.Chapter}, shown.source.guid);
}

void StoryPicture::SetPicture(Handle<engine::Texture> picture) {
    color = picture ? Color(1, 1, 1, 1) : Color(0, 0, 0, 1);
    SetTexture(picture);
}

void StoryPicture::Show(const content::StreamingAsset& picture, Handle<engine::Texture> found) {
    asset = picture;
    SetPicture(found);
    if (found) return;
    asset.AssetChanged = [this] { SetPicture(asset.GetAsset<engine::Texture>()); };
    asset.Load();
}

StoryPicture& StoryImageView::Select(const std::string& shaderName) {
    const auto found =
        std::ranges::find_if(shadedMeshes, [&](auto& one) { return one->GetObject().name == shaderName; });
    auto& chosen = found == shadedMeshes.end() ? *image : **found;
    for (auto& one : shadedMeshes) one->GetObject().SetActive(&*one == &chosen);
    image->GetObject().SetActive(&*image == &chosen);
    return chosen;
}

// The next one comes over the one before.
Routine<> StoryScreens::Cover(Handle<UIView> view, map::IMapController* map, bool fades, bool keepsBars) {
    if (!cover && fades) on.screen.SetFrontFill(1);
    covered = map;
    map->GetMap().SetVisible(false);
    on.screen.ShowViewInstance(*view);
    if (keepsBars) RefreshBars();
    Close(std::exchange(cover, view));
    if (!fades || on.screen.FrontFill() == 0) co_return;
    OnExit clear{[this] { on.screen.SetFrontFill(0); }};
    co_await on.screen.FadeCameraFrontFill(0, fading);
}

void StoryScreens::RemoveCover() {
    Close(std::exchange(cover, nullptr));
    shownTemplate.Unload();
    if (auto* map = std::exchange(covered, nullptr)) map->GetMap().SetVisible(true);
}

Routine<> StoryScreens::Uncover(bool fades) {
    const auto hidden = cover;
    OnExit clear{[=, this] {
        if (cover == hidden) RemoveCover();
        if (fades) on.screen.SetFrontFill(0);
    }};
    if (!hidden || !fades) co_return;
    co_await on.screen.FadeCameraFrontFill(1, fading);
    if (!cover || cover != hidden) co_return;  // the task did not wait, and shows the next one
    Close(cover);
    auto& map = covered->GetMap();
    map.SetVisible(true);
    co_await Frame{};
    co_await map.WaitForAreas(patience);  // a phone forgets pictures that a long film has hidden
    co_await on.screen.FadeCameraFrontFill(0, fading);
}

Routine<> StoryScreens::ShowImage(const MapActionShowImage* action, TaskRunContext* run) {
    if (run->IsSkipping) {  // it would have ended the black before it
        if (action->doInitialFade) on.screen.SetFrontFill(0);
        co_return;
    }
    co_await on.dialogs.CloseDialog();
    auto& view = Create<StoryImageView>("Story/StoryImageView");
    auto& surface = view.Select(action->useShadedMesh ? action->shaderName : "");
    surface.Show(action->image, Find<engine::Texture>(action->image, *run));
    const bool isNext = cover && cover->GetObject().Get<StoryImageView>();  // then only the picture changes
    co_await Cover(&view, &run->Map, action->doInitialFade,
                   action->preserveBlackBars || (isNext && HasBarsAbove(*cover)));
}

// Another view may bring it in and out, with animators of its own; without one of that name it comes by itself.
static UIView& WithAnimator(UIView& view, const std::string& name) {
    const bool isUsual = foundation::Trim(name).empty();
    const auto around =
        engine::Resources::Load<engine::Template>("ViewAnimatorTemplates/" + (isUsual ? "Default" : name));
    if (!around) return view;
    auto& animated = around->Create<UIView>();
    view.GetObject().SetParent(&animated.GetObject(), engine::Keep::Local);
    auto& element = *ui::GetElement(view.GetObject());
    element.SetSize(ui::GetElementSize(animated.GetObject()));
    element.autoSizing = ui::UIAutoSizing::FlexibleWidth | ui::UIAutoSizing::FlexibleHeight;
    return animated;
}

Routine<> StoryScreens::ShowTemplate(const MapActionShowTemplate* action, TaskRunContext* run) {
    co_await on.dialogs.CloseDialog();
    co_await Wait{action->delay};
    auto made = Find<engine::Template>(action->shown, *run);
    shownTemplate = action->shown;
    if (!made) shownTemplate.Load();
    for (float waited = 0; waited < patience && !made; co_await Frame{}) {
        waited += engine::Clock::FrameTime();
        made = shownTemplate.GetAsset<engine::Template>();
    }
    if (!made) co_return;
    co_await Cover(&WithAnimator(made->Create<UIView>(), action->animatorTemplateName), &run->Map, true,
                   action->preserveBlackBars);
}

Routine<> StoryScreens::HideTemplate(const MapActionHideTemplate* action, const TaskRunContext* run) {
    OnTerminate cut{[this] { RemoveCover(); }};  // who skips may have to find something on the map next
    const auto shown = cover;
    auto* view = shown ? shown->GetObject().FindBelow<MapActionTemplateView>() : nullptr;
    const bool hasEnd = view || action->autoContinueAfter > 0;  // else nothing would ever go on
    if (action->tapToContinue && hasEnd && !run->IsSkipping) {
        bool isDismissed = false;
        On dismissed;
        if (view) dismissed = On(view->DismissClicked, [&] { isDismissed = true; });
        if (view && view->tapToContinue) view->tapToContinue->SetActive(true);
        for (float waited = 0; !isDismissed && cover && cover == shown; co_await Frame{}) {
            waited += engine::Clock::FrameTime();
            if (action->autoContinueAfter > 0 && waited >= action->autoContinueAfter) break;
        }
    }
    if (cover == shown) co_await Uncover(true);  // else something else has come in its place, and goes by itself
}

Routine<> StoryScreens::PlayVideo(const MapActionPlayVideo* action, TaskRunContext* run) {
    if (action->video.empty()) co_return;
    if (run->IsSkipping) co_return on.screen.SetFrontFill(0);  // the task begins behind it
    co_await on.dialogs.CloseDialog();
    OnTerminate cut{[this] {
        Clear();
        on.screen.SetFrontFill(0);
    }};
    // From here on, so that the map's tune doesn't begin anew just before the film's.
    const engine::AudioSource nobody;
    engine::Audio::SetSolo(&nobody);
    const OnExit heard{[] { engine::Audio::SetSolo(nullptr); }};
    if (on.screen.FrontFill() < 1) co_await on.screen.FadeCameraFrontFill(1, fading);
    Handle<video::PlayVideoView> view = &Create<video::PlayVideoView>("VideoForVistel/PlayVideoView");
    co_await Cover(view, &run->Map, true);
    const auto isShown = [&] { return view && !view->IsClosing(); };  // else something else covers the map
    if (isShown()) co_await on.videos.Play(action->video, view);
    if (isShown()) co_await Uncover(true);
}

// ---- One picture comes off another ----

void UISlantModifier::SetPlace(float to) {
    place = to;
    MarkAsChanged();
}

// Quads are upper right, lower right, lower left, upper left.
void UISlantModifier::Modify(ui::MeshData& mesh) {
    for (size_t i = 0; i + 3 < mesh.verts.size(); i += 4)
        for (auto [left, right, part] :
             {std::tuple(i + 3, i, place + lean / 2), std::tuple(i + 2, i + 1, place - lean / 2)}) {
            const size_t moved = keepsRight ? left : right;
            const float at = std::clamp(part, 0.f, 1.f);
            const Vec3 place = glm::mix(mesh.verts[left], mesh.verts[right], at);
            const Vec2 uv = glm::mix(mesh.uvs[left], mesh.uvs[right], at);
            mesh.verts[moved] = place;
            mesh.uvs[moved] = uv;
        }
}

Routine<> ImageRevealView::Wipe(float targetNormalizedProgress, float duration) {
    const float from = progress, to = targetNormalizedProgress;
    if (to < 0 || to > 1)
        throw std::out_of_range(fmt::format("targetNormalizedProgress is {}: Value must be between 0 and 1.", to));
    const auto set = [self = Handle(this)](float part) {
        if (!self) return;  // the task did not wait, and has hidden it
        const auto& edge = self->edge;
        self->progress = part;
        edge->SetPlace(edge->Start() + (edge->End() - edge->Start()) * part);
    };
    OnExit there{[=] { set(to); }};
    if (duration > 0) co_await FiberAnimation::Animate(duration, [=](float part) { set(from + (to - from) * part); });
}

Routine<> StoryScreens::Reveal(const MapActionImageReveal* action, TaskRunContext* run) {
    co_await EndTalk(run);
    OnTerminate cut{[this] {
        Clear();
        on.screen.SetFrontFill(0);
    }};
    if (action->doInitialFade && !cover && on.screen.FrontFill() < 1) co_await on.screen.FadeCameraFrontFill(1, fading);
    Handle<ImageRevealView> view = &Create<ImageRevealView>("Story/ImageRevealView");
    const bool waitsForTap = action->mode == MapActionImageReveal::ImageRevealMode::TapToReveal;
    view->beforeQuad->Show(action->imageBefore, Find<engine::Texture>(action->imageBefore, *run));
    view->afterQuad->Show(action->imageAfter, Find<engine::Texture>(action->imageAfter, *run));
    view->edge->SetPlace(view->edge->Start());
    view->promptLabel->SetText(L::Get(action->prompt, run->Task.TextContext()));
    view->prompt->SetActive(waitsForTap);
    view->tapAnimationParent->SetActive(waitsForTap && CountReveal() < view->seenCountToDisableTutorial);
    co_await Cover(view, &run->Map, action->doInitialFade);
    if (waitsForTap) co_await AwaitTap(view, action->speedSetting);
}

static float DurationOf(ImageRevealSpeedSetting speed) {
    return speed == ImageRevealSpeedSetting::Standard ? 1 : speed == ImageRevealSpeedSetting::Explosive ? 0.5f : 0;
}

// How many he has seen before this one.
int StoryScreens::CountReveal() const {
    auto text = on.storage.Signed("ImageReveal", "NumberOfTimesSeen" + PlayerHere(on.settings));
    const int seen = atoi(text->Load().c_str());
    text->Save(std::to_string(seen + 1));
    return seen;
}

Routine<> StoryScreens::AwaitTap(Handle<ImageRevealView> view, ImageRevealSpeedSetting speed) {
    if (!view) co_return;  // something else covers the map already
    bool isTapped = false;
    On tapped{view->Tapped, [&] { isTapped = true; }};
    while (!isTapped && view) co_await Frame{};
    if (!view) co_return;
    view->tapAnimationParent->SetActive(false);
    const float seconds = DurationOf(speed) / 2;
    Fiber words(views::Fade(view->prompt, 1, 0, seconds > 0 ? seconds : 0.5f));
    co_await view->Wipe(1, seconds);
    while (view && !words.IsTerminated()) co_await Frame{};
}

// ---- A picture beside the map ----

void SplitView::Initialize(const MapActionSplit& action, Handle<engine::Texture> picture) {
    imageQuad->MirrorX = action.flipImageHorizontally;
    imageQuad->Show(action.image, picture);
    edge->keepsRight = action.imagePosition == MapActionSplit::SplitImagePosition::ImageOnTheRight;
    target = action.percentage / 100;
    duration = DurationOf(action.speedSetting);
    resized = On(ui::GetElement(GetObject())->SizeHasChanged, [this] { Place(line); });
    Place(line);  // in an open one, the next picture has another middle
}

// The picture covers the screen and keeps its shape. Its part beside the map has the same middle on all screens.
void SplitView::Place(float to) {
    line = to;
    const Vec2 screen = ui::GetElementSize(GetObject());
    auto& picture = *ui::GetElement(imageQuad->GetObject());
    const Vec2 shape = picture.Size(), size = shape * std::max(screen.x / shape.x, screen.y / shape.y);
    const float middle = (edge->keepsRight ? 1 + target : target) / 2, beyond = middle * (size.x - screen.x);
    picture.SetSize(size);
    picture.SetLocalPosition({(size.x - screen.x) / 2 - beyond, 0});
    edge->SetPlace((line * screen.x + beyond) / size.x);
    splittingQuad->SetLocalPosition({(line - 0.5f) * screen.x, 0});
    const float angle = std::atan2(edge->lean * size.x, size.y) * 180 / std::numbers::pi_v<float>;
    splittingQuad->GetTransform().SetLocalAngles({0, 0, -angle});
}

float SplitView::Hidden() const {
    const float lean = edge->lean * ui::GetElementSize(imageQuad->GetObject()).x / ui::GetElementSize(GetObject()).x;
    return edge->keepsRight ? 1 + lean / 2 : -lean / 2;
}

Routine<> SplitView::Slide(bool opens) {
    const auto place = [=, self = Handle(this)](float part) {  // of its way
        if (self) self->Place(glm::mix(self->Hidden(), self->target, opens ? part : 1 - part));
    };
    OnExit done{[=, self = Handle(this)] {
        place(1);
        if (self && !opens && !self->IsClosing()) self->Close();
    }};
    if (duration > 0) co_await FiberAnimation::Animate(duration, place);
}

Routine<> StoryScreens::Split(const MapActionSplit* action, TaskRunContext* run) {
    auto* open = on.screen.FindView<SplitView>();  // then the next picture takes the place of the one before
    if (open && open->IsClosing()) open = nullptr;
    auto& view = open ? *open : Create<SplitView>("Story/SplitView");
    view.Initialize(*action, Find<engine::Texture>(action->image, *run));
    if (!open) on.screen.ShowViewInstance(view);
    if (action->moveBlackBarsOnTop) RefreshBars();
    if (!open) co_await view.Slide(true);
}

}  // namespace story
