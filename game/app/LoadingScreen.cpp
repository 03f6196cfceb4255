/*
 * Builds a container, puts a background and a foreground into it, shows both together, asks the
 * loading blocks one after another until none is left, then lets both parts go and destroys the
 * container. A part hands its movement to the extension beside it and merely fades its widgets if
 * there is none. The extension's calls come in a fixed order: set up, initial visuals, middle
 * loop, end of the loop, end visuals. Parts can disappear during a wait, so some steps hold a
 * handle and test it before they go on.
 */
#include "game/app/LoadingScreen.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Element.h"
#include "game/ui/Label.h"
#include "game/ui/UIMath.h"
#include "game/ui/Widget.h"

namespace app {

namespace {

constexpr float secondsIn = 0.2f, secondsOut = 0.25f;  // often all that it is seen

// Returns the length in seconds, so that a caller can wait for the end. A missing figure, an empty
// name or a failed start gives 0, which leaves nothing to wait for.
float PlayOnce(const Handle<engine::SkeletalAnimation>& figure, const std::string& animation) {
    if (!figure || animation.empty()) return 0;
    auto entry = figure->GetTracks().Set(0, animation, false);
    figure->Step(0);
    return entry ? entry->Duration() : 0;
}

}  // namespace

// ---- Parts ----

void LoadingScreenElement::Initialize(bool isSlowDevice, Object& parent) {
    GetObject().SetParent(&parent, engine::Keep::Local);
    // The two parts differ in depth, -1 for the background and -2 for the foreground, so they
    // don't lie in one plane.
    GetTransform().SetLocalPosition({0, 0, Depth()});
    GetTransform().SetLocalScale({1, 1, 1});
    GetObject().SetLayerBelow(parent.layer);
    if (auto* element = ui::GetElement(GetObject())) {
        // Takes the parent's present size first; the flexible sizing then lets the part follow
        // when FillScreen changes the parent.
        element->SetSizeAndDoLayout(ui::GetElementSize(parent));
        element->autoSizing = ui::UIAutoSizing::FlexibleWidth | ui::UIAutoSizing::FlexibleHeight;
    }
    if (auto* extension = Extension()) extension->Initialize(isSlowDevice);
}

Routine<> LoadingScreenElement::ShowInitialVisuals() {
    auto* extension = Extension();
    if (!extension) co_return co_await Fade(0, 1);
    const Handle self(*this);  // another change of the screen may take it away meanwhile
    co_await extension->ShowInitialVisuals();
    // The extension sits beside this element, so the handle to the element also tells whether the
    // plain pointer still holds.
    if (self) extension->StartVisualMiddleLoop();
}

Routine<> LoadingScreenElement::ShowEndVisuals() {
    auto* extension = Extension();
    if (!extension) co_return co_await Fade(1, 0);
    // The loop has to stop before the end visuals start: for a single figure, stopping clears the
    // tracks and would wipe out an end animation already set.
    extension->StopVisualMiddleLoop();
    co_await extension->ShowEndVisuals();
}

// The direction picks the duration: 0 to 1 takes 0.2 seconds, 1 to 0 takes 0.25.
Routine<> LoadingScreenElement::Fade(float from, float to) {
    const auto widgets = GetObject().FindAllBelow<ui::UIWidget>();
    co_await FiberAnimation::Animate(to > from ? secondsIn : secondsOut, [&](float part) {
        for (auto* widget : widgets) widget->SetAlpha(std::lerp(from, to, part));
    });
}

LoadingScreenElement& LoadingScreenForegrounds::Get() const {
    const auto fetched = Fetched();
    // The upper bound is exclusive. With two fetched foregrounds the draw is 0, 1 or 2: 0 stands
    // for the built-in one, 1 and 2 for indexes 0 and 1. With none fetched it can only be 0, and a
    // maker that returns null also ends at the built-in one.
    const int drawn = engine::GlobalRandom::Int(0, static_cast<int>(fetched.size()) + 1);
    if (drawn > 0)
        if (auto* made = fetched[static_cast<size_t>(drawn) - 1]()) return *made;
    return Create<LoadingScreenForeground>(IsSlowDevice ? "VistelLoadingScreens/ClientLoadingForegroundLow"
                                                        : "VistelLoadingScreens/ClientLoadingForeground");
}

// ---- The screen ----

void LoadingScreenContentContainer::FillScreen() {
    filled = engine::Device::ScreenSize();
    // Starts from the design size each time, so repeated changes of the display don't add up. The
    // camera's orthographic size is half the visible height: a corrected height of 1000 gives 500.
    const Vec2 size = ui::UIUtility::CorrectSizeToAspect(designSize, filled.x / filled.y, ui::AspectCorrection::Fill);
    parentElement->SetSizeAndDoLayout(size);
    loadingScreenCamera->orthographicSize = size.y / 2;
}

void LoadingScreenContentContainer::Update() {
    // A zero size means that Initialize hasn't run yet, so there is no design size to work from.
    if (filled != Vec2(0) && filled != engine::Device::ScreenSize()) FillScreen();
}

void LoadingScreenContentContainer::Initialize() {
    // Must be read before FillScreen, which overwrites the element's size.
    designSize = parentElement->Size();
    FillScreen();
    // The mask has just the bit of layer 30, so this camera draws nothing until
    // InitializeLoadingScreen has moved the container there.
    loadingScreenCamera->cullingMask = 1 << TOP_LAYER;
    loadingScreenCamera->depth = TOP_LAYER;
    if (auto* extension = Extension()) extension->Initialize();
}

void LoadingScreenContentContainer::DestroyContainer() {
    if (auto* extension = Extension()) extension->Close();
    GetObject().DestroyNow();
}

LoadingScreen::~LoadingScreen() {
    if (container) container->GetObject().Destroy();
}

Routine<> LoadingScreen::InitializeLoadingScreen() {
    container = &Create<LoadingScreenContentContainer>("LoadingScreens/LoadingScreenContentContainer");
    // Comes before the parts are made, because they copy the size of the parent element.
    container->Initialize();
    Object& parent = container->parentElement->GetObject();
    background = &Create<LoadingScreenBackground>("VistelLoadingScreens/ClientLoadingBackground");
    background->Initialize(foregrounds.IsSlowDevice, parent);
    foreground = &foregrounds.Get();
    foreground->Initialize(foregrounds.IsSlowDevice, parent);
    // Done after both parts are attached, since each took over the parent's earlier layer and has
    // to move along.
    container->GetObject().SetLayerBelow(LoadingScreenContentContainer::TOP_LAYER);
    co_await FiberHelper::RunParallel(background->ShowInitialVisuals(), foreground->ShowInitialVisuals());
}

Routine<> LoadingScreen::RunLoadingScreen() {
    if (!container) co_await InitializeLoadingScreen();
    while (!loadingBlocks.empty()) {
        // Only the front block is asked, and once true it is dropped and not asked again. Blocks
        // that are already done go in the same frame; a frame passes only when one says no. Since
        // emptiness is tested each time round, blocks added meanwhile count too.
        if (loadingBlocks.front()()) {
            loadingBlocks.pop_front();
        } else {
            co_await Frame{};
        }
    }
    co_await FiberHelper::RunParallel(background->ShowEndVisuals(), foreground->ShowEndVisuals());
    container->DestroyContainer();
}

// ---- The built-in background ----

void LoadingScreenBackgroundSkeletal::Play(const std::string& animation) { PlayOnce(skeletonAnimation, animation); }

void LoadingScreenBackgroundSkeletal::GoOn() {
    // Queued behind the current animation, not set in its place: the fade takes 0.2 seconds, and
    // the initial animation may still be playing.
    if (skeletonAnimation && !loopingAnimation.empty()) skeletonAnimation->GetTracks().Add(0, loopingAnimation, true);
}

void LoadingScreenBackgroundSkeletal::SetFirstFrameAnimation() {
    if (!skeletonAnimation || firstFrameAnimation.empty()) return;
    if (auto entry = skeletonAnimation->GetTracks().Set(0, firstFrameAnimation, false))
        entry->SetTime(entry->Duration());
    skeletonAnimation->Step(0);
}

void BasicLoadingScreenBackgroundExtension::Initialize(bool isSlowDevice) {
    dots = 1;
    SetLoadingText();
    // Must be read before SetTextAlpha(0) changes the mask. With a base of 0.6, a text alpha of
    // 0.5 gives the mask 0.3.
    maskBaseAlpha = backgroundMask ? backgroundMask->Alpha() : 1;
    SetTextAlpha(0);
    if (figures) {
        figures->SetActive(!isSlowDevice);
        skeletons = figures->FindAllBelow<LoadingScreenBackgroundSkeletal>();
    }
    // The list has to be filled by now, as this loop and SetBackgroundImagesAlpha both go through
    // it.
    for (auto* figure : skeletons) figure->SetFirstFrameAnimation();
    SetBackgroundImagesAlpha(0);
}

void BasicLoadingScreenBackgroundExtension::SetLoadingText() {
    // The fourth dot wraps to one, so the text runs through one, two and three.
    if (dots > 3) dots = 1;
    loadingLabel->SetText(L::Get("Loading") + " " + std::string(static_cast<size_t>(dots), '.'));
}

void BasicLoadingScreenBackgroundExtension::Update() {
    loadingTimer += engine::Clock::FrameTime();
    if (loadingTimer <= 1) return;
    loadingTimer = 0;
    ++dots;
    SetLoadingText();
}

// The tint makes it easy to read. Where nothing has to be waited for, all stays light.
void BasicLoadingScreenBackgroundExtension::SetTextAlpha(float alpha) {
    loadingLabel->SetAlpha(alpha);
    if (backgroundMask) backgroundMask->SetAlpha(alpha * maskBaseAlpha);
}

void BasicLoadingScreenBackgroundExtension::SetBackgroundImagesAlpha(float alpha) {
    if (backgroundImage) backgroundImage->SetAlpha(alpha);
    for (auto* figure : skeletons)
        if (figure->skeletonAnimation) figure->skeletonAnimation->GetSkeleton().color.a = alpha;
}

void BasicLoadingScreenBackgroundExtension::PlayFigures(
    std::string LoadingScreenBackgroundSkeletal::* animation) const {
    // The member pointer names the field, and each figure supplies its own animation from it.
    for (auto* figure : skeletons) figure->Play(figure->*animation);
}

Routine<> BasicLoadingScreenBackgroundExtension::ShowLoadingText() {
    constexpr float patience = 0.7f;
    // ShowEndVisuals ends this fiber, so a screen that closes within 0.7 seconds shows no text.
    co_await Wait{patience};
    co_await FiberAnimation::Animate(secondsIn, [this](float part) { SetTextAlpha(part); });
}

Routine<> BasicLoadingScreenBackgroundExtension::ShowInitialVisuals() {
    PlayFigures(&LoadingScreenBackgroundSkeletal::initialAnimation);
    // Runs in a fiber of its own, so the initial visuals count as finished after the fade without
    // waiting for the text.
    text.Start(ShowLoadingText());
    return FiberAnimation::Animate(secondsIn, [screen = Handle(*this)](float part) {
        if (screen) screen->SetBackgroundImagesAlpha(part);  // it may have gone meanwhile
    });
}
void BasicLoadingScreenBackgroundExtension::StartVisualMiddleLoop() {
    for (auto* figure : skeletons) figure->GoOn();
}
Routine<> BasicLoadingScreenBackgroundExtension::ShowEndVisuals() {
    PlayFigures(&LoadingScreenBackgroundSkeletal::endAnimation);
    // Stopped before the label's alpha is read, or the text could go on brightening during the
    // fade. A text caught at 0.5 fades from 0.5, and one not yet seen stays at 0.
    text.Terminate();
    return FiberAnimation::Animate(secondsOut, [screen = Handle(*this), readable = loadingLabel->Alpha()](float part) {
        if (!screen) return;
        screen->SetBackgroundImagesAlpha(1 - part);
        screen->SetTextAlpha(readable * (1 - part));
    });
}

// ---- A figure ----

Routine<> LoadingScreenSkeletalAnimator::ShowInitialVisuals() {
    co_await Wait{PlayOnce(skeletonAnimation, initialAnimationName)};
    co_await Frame{};
}
Routine<> LoadingScreenSkeletalAnimator::ShowEndVisuals() {
    co_await Frame{};
    co_await Wait{PlayOnce(skeletonAnimation, endAnimationName)};
}
void LoadingScreenSkeletalAnimator::StartVisualMiddleLoop() {
    // Replaces the track outright, since ShowInitialVisuals has already waited for the whole
    // initial animation.
    if (!loopingAnimation.empty()) skeletonAnimation->GetTracks().Set(0, loopingAnimation, true);
}
void LoadingScreenSkeletalAnimator::StopVisualMiddleLoop() {
    if (!loopingAnimation.empty()) skeletonAnimation->GetTracks().ClearAll();
}

}  // namespace app
