#include "game/views/ViewManager.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/PictureFile.h"
#include "engine/input/Input.h"
#include "engine/render/CameraPicture.h"
#include "engine/scene/Application.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Settings.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UICamera.h"
#include "game/views/ActionRecord.h"
#include "game/views/BackFill.h"
#include "game/views/FadedToBlack.h"
#include "game/views/ListWidget.h"
#include "game/views/ViewAnimators.h"

namespace views {

using engine::Camera;

namespace {
constexpr int firstLayer = 20, lastLayer = 30;
UIViewManager* instance = nullptr;

bool IsPinned(const UIView& view) {
    auto* pinned = view.GetObject().Get<ManualSortingViewComponent>();
    return pinned && pinned->IsManuallySorted;
}
bool CanViewBeTopLayer(const UIView& view) { return !view.UseBottomViewZone && !IsPinned(view); }
}  // namespace

Routine<> UIViewState::WaitForClose() {
    while (!ClosingResult.has_value()) co_await Frame{};
}

Routine<> UIViewState::Close() {
    if (!ClosingResult.has_value() && View && !View->IsClosing()) View->Close();
    return WaitForClose();
}

// ---- Layers ----

UIViewLayer::UIViewLayer(UIViewManager& manager, UIView& view, int layer)
    : View(&view), CameraLayer(layer), manager(manager) {
    object = Object::Create(fmt::format("ViewLayer {}", layer), manager.root.Get());
    object->SetActive(false);
    Object& camera = Object::Create("ViewCamera", object.Get());
    ViewCamera = &camera.Add<Camera>();
    const bool isClear = view.BackgroundColor == Color{0, 0, 0, 0};
    ViewCamera->clear = isClear ? engine::Clear::DepthOnly : engine::Clear::Color;
    ViewCamera->background = view.BackgroundColor;
    ViewCamera->cullingMask = 1 << layer;
    ViewCamera->depth = static_cast<float>(layer);
    auto& input = camera.Add<UICamera>();
    input.BlockOtherCameras = view.BlockOtherViews;
    if (view.ShowBackfillQuad()) backfill = std::make_unique<BackFill>(*object, manager.TakeFadingBackFills(layer));
    view.GetObject().SetParent(object.Get(), Keep::Local);
    view.GetTransform().SetLocalPosition({0, 0, 0});
    object->SetLayerBelow(layer);
    object->SetActive(true);
    view.GetObject().SetActive(true);
    AdjustViewAndCamSize();
    UICamera::SortCamerasByDepth();
    closed = On(view.OnClosed, [this] { HandleCloseView(); });
    closedImmediately = On(view.OnClosedImmediately, [this] { CloseInstantly(); });
    screenChanged = On(manager.OnScreenChanged, [this] {
        picture.reset();  // it has the old size
        Show(opacity);
        AdjustViewAndCamSize();
        if (View) View->GetObject().Send("ScreenSizeChanged");
    });
}

UIViewLayer::~UIViewLayer() {
    if (!state->ClosingResult.has_value()) state->ClosingResult = 0;  // the view went without being closed
    fiber.Terminate();
    if (object) object->Destroy();
}

void UIViewLayer::AdjustViewAndCamSize() {
    if (!View || !ViewCamera) return;
    const Vec2 screen = engine::Device::ScreenSize();
    const Rect safe = SafeArea::GetSafeArea();
    const float zone = manager.BottomViewZoneHeight() > 0 ? manager.BottomViewZoneHeight() + safe.y : 0;
    const bool below = View->UseBottomViewZone;
    const float safeY = below ? safe.y : std::max(safe.y, zone),
                safeHeight = below ? zone - safe.y : safe.Top() - safeY;
    const float baseY = below ? 0 : zone, cameraHeight = below ? zone : screen.y - zone;

    const Rect place =
        View->IgnoreSafeArea ? Rect{0, baseY, screen.x, cameraHeight} : Rect{safe.x, safeY, safe.width, safeHeight};
    const float seenFrom = View->IgnoreVerticalSafeArea ? baseY : place.y;
    const float seen = View->IgnoreVerticalSafeArea ? place.Top() - baseY : place.height;
    if (seen <= 0 || cameraHeight <= 0) return;
    const Vec2 size = View->CalculateViewSizeForScreen({place.width, seen});
    const float unitsPerPixel = size.y / seen;

    ViewCamera->viewport = below ? Rect{0, 0, 1, zone / screen.y} : Rect{0, zone / screen.y, 1, 1 - zone / screen.y};
    if (backfill) backfill->LieBelow(*ViewCamera);
    ViewCamera->orthographicSize = (size.y + (cameraHeight - seen) * unitsPerPixel) / 2;
    ViewCamera->GetTransform().SetLocalPosition({(screen.x / 2 - place.Center().x) * unitsPerPixel,
                                                 ((baseY + cameraHeight / 2) - (seenFrom + seen / 2)) * unitsPerPixel,
                                                 0});
    for (auto* element : View->GetObject().FindAllBelow<UISafeAreaElement>())
        element->SetScreenAndSafeAreaRects({0, baseY, screen.x, cameraHeight}, {safe.x, safeY, safe.width, safeHeight});
    if (auto* element = GetElement(View->GetObject())) element->SetSizeAndDoLayout(size);
}

void UIViewLayer::ChangeLayer(int layer) {
    CameraLayer = layer;
    if (!object) return;
    object->name = fmt::format("ViewLayer {}", layer);
    object->SetLayerBelow(layer);
    if (ViewCamera->cullingMask != 0) ViewCamera->cullingMask = 1 << layer;  // else its pictures are still to come
    ViewCamera->depth = static_cast<float>(layer);
    if (backfill) backfill->LieBelow(*ViewCamera);
    ViewCamera->GetObject().Get<UICamera>()->eventReceiverMask = 1 << layer;
    UICamera::SortCamerasByDepth();
}

void UIViewLayer::ToggleBackFill(bool show) {
    if (!backfill) return;
    if (show) backfill->alpha = 1 - (1 - backfill->alpha) * (1 - manager.TakeFadingBackFills(CameraLayer));
    backfill->FadeTo(show ? manager.BackQuadAlpha : 0);
}

Routine<> UIViewLayer::FadeBackfill(float target) {
    if (backfill) backfill->FadeTo(target);
    while (backfill && backfill->IsFading()) co_await Frame{};
}

void UIViewLayer::Show(float part) {
    opacity = part;
    if (opacity >= 1 || !ViewCamera) return picture.reset();
    if (!picture) {
        picture = std::make_unique<engine::CameraPicture>(*ViewCamera);
        if (View) ViewCamera->background = View->BackgroundColor;
    }
    picture->material.floats["_Alpha"] = opacity;
}

void UIViewLayer::SetOpacity(float value) {
    fading.Terminate();
    Show(value);
}

void UIViewLayer::FadeTo(float value) {
    constexpr float seconds = 0.1f;
    if (ViewAnimatorFade::ShouldSkipFadeAnimators && ViewAnimatorFade::ShouldSkipFadeAnimators())
        return SetOpacity(value);
    fading.Start(FiberAnimation::Animate(
        seconds, [this, from = opacity, value](float part) { Show(from + (value - from) * part); }));
}

void UIViewLayer::ShowView() { fiber.Start(FiberHelper::RunParallel(Appear(), FadeBackfill(manager.BackQuadAlpha))); }

static std::vector<Handle<engine::Texture>> PicturesOf(const UIView& view) {
    std::vector<Handle<engine::Texture>> pictures;
    std::vector<engine::Submesh> parts;
    for (auto* renderer : view.GetObject().FindAllBelow<engine::Renderer>()) {
        if (auto* widget = dynamic_cast<UIWidget*>(renderer))
            pictures.push_back(widget->MainTexture());
        else
            renderer->Collect(parts);
    }
    for (auto& part : parts)
        if (part.material) pictures.push_back(part.material->texture);
    return pictures;
}

// Large ones come to the device in some frames: at first, and from their files once nobody has seen them for a while.
// Without them the view would have holes, such as buttons without their signs.
static Routine<> WaitForPictures(UIViewLayer& layer) {
    constexpr float longest = 0.3f;
    const auto pictures = PicturesOf(*layer.View);
    const auto isOnItsWay = [](auto& picture) {
        return picture && !picture->comesAtOnce && !engine::IsPictureThere(*picture);
    };
    for (float waited = 0; waited < longest && std::ranges::count_if(pictures, isOnItsWay) > 0;
         waited += engine::Clock::FrameTime()) {
        layer.ViewCamera->cullingMask = 0;
        co_await Frame{};
        if (!layer.ViewCamera) co_return;
    }
    layer.ViewCamera->cullingMask = 1 << layer.CameraLayer;  // one that is closed before that is never seen
}

Routine<> UIViewLayer::Appear() {
    animationState = AnimationState::AnimatingIn;
    View->GetObject().Broadcast("ViewWillAppear");
    if (View) manager.ViewWillAppear.Raise(*View);
    if (View) co_await WaitForPictures(*this);
    if (!View) co_return;
    const auto isComing = [this] { return animationState == AnimationState::AnimatingIn; };  // or it has to make room
    if (isComing()) {
        auto animation = View->GetViewLayerAnimation();
        co_await FiberHelper::RunParallel(animation ? animation->AnimateIn(View) : Routine<>(),
                                          FiberHelper::RunWhile(View->AnimateIn(), isComing));
    }
    if (View) View->GetObject().Broadcast("ViewDidAppear");
    animationState = AnimationState::None;
}

void UIViewLayer::HandleCloseView() {
    closed.End();
    closedImmediately.End();
    if (ViewCamera) ViewCamera->GetObject().Get<UICamera>()->IsDeaf = true;  // one answer is enough
    if (backfill) {                                                          // another view may take it over
        backfill->FadeTo(0);
        backfill->object->SetParent(manager.root.Get(), Keep::Local);
        manager.fadingBackFills.push_back(std::move(backfill));
    }
    fiber.Start(Disappear());
}

Routine<> UIViewLayer::Disappear() {
    animationState = AnimationState::AnimatingOut;
    if (View) manager.ViewWillDisappear.Raise(*View);
    if (View) {
        auto animation = View->GetViewLayerAnimation();
        co_await FiberHelper::RunParallel(View->AnimateOut(), animation ? animation->AnimateOut(View) : Routine<>());
    }
    Release();
}

void UIViewLayer::CloseInstantly() {
    closed.End();
    closedImmediately.End();
    const bool wasDisappearing = animationState == AnimationState::AnimatingOut;
    fiber.Terminate();
    if (!wasDisappearing && View) manager.ViewWillDisappear.Raise(*View);
    Release();
}

void UIViewLayer::Release() {
    if (std::exchange(isReleased, true)) return;  // who hears of it may close all views again
    if (View) View->GetObject().Broadcast("ViewDidDisappear");
    if (View) manager.ViewDidDisappear.Raise(*View);
    if (View) manager.ReleaseView(*View);
    animationState = AnimationState::None;
    manager.ReleaseLayer(*this);
}

// ---- Pools ----

struct UIViewManager::Pool {
    Handle<engine::Template> source;
    Handle<Object> root;
    std::deque<Handle<UIView>> available;
    std::vector<Handle<UIView>> used;
    bool deleteOnUsedOnce = false;

    ~Pool() {
        for (auto& view : available)
            if (view) view->GetObject().Destroy();
    }
    void CreateAvailable() {
        Object& made = source->Create(root.Get());
        made.name = source->Root().name;
        made.SetActive(false);
        available.push_back(made.Get<UIView>());
    }
    UIView& Obtain() {
        std::erase_if(available, [](auto& view) { return !view; });
        if (available.empty()) CreateAvailable();
        auto view = available.front();
        available.pop_front();
        used.push_back(view);
        view->GetObject().SetActive(true);
        return *view;
    }
    bool Release(UIView& view) {
        if (std::erase(used, Handle<UIView>(&view)) == 0) return false;
        view.ViewUnload();
        view.Parameters.clear();
        view.GetObject().SetActive(false);
        view.GetObject().SetParent(root.Get(), Keep::Local);
        if (source && source->Root().Get<UIView>()->PoolingAmount > 0) {
            available.push_back(&view);
        } else {
            view.GetObject().Destroy();
        }
        return true;
    }
};

// ---- Manager ----

// What a feature has open closes when the feature has failed.
static const On switchedOff{FeatureGuard::SwitchedOff, [](auto& feature) {
                                if (!instance) return;
                                std::vector<Handle<UIView>> open;
                                for (auto& layer : instance->Layers()) open.push_back(layer->View);
                                for (auto& view : open)
                                    if (view && !view->IsClosing() && Type::Of(*view).Module() == feature.folder)
                                        view->Close();
                            }};

UIViewManager::UIViewManager(float backQuadAlpha) : BackQuadAlpha(backQuadAlpha) {
    if (instance) engine::LogError("Viewmanager already initialized");
    instance = this;
    root = Object::Create("_ViewManager");
    poolRoot = Object::Create("_ViewPool", root.Get());
    fadeObject = Object::Create("FadeObject", root.Get());
    auto& camera = fadeObject->Add<Camera>();
    camera.orthographicSize = 1;
    camera.clear = engine::Clear::DepthOnly;
    fadeMaterial = std::make_unique<Material>();
    fadeQuad = Object::Create("quad", fadeObject.Get());
    fadeQuad->Add<engine::MeshRenderer>().material = fadeMaterial.get();
    fadeObject->SetActive(false);
    screen = PresentScreen();
    frame = On(engine::Application::FrameBegan, [this] { Update(); });

    UIButton::IsEscapeForMe = [](const UIButton& button) {
        if (!instance || !instance->IsEscapeKeyDownAndAvailable(button.GetObject().layer)) return false;
        const auto* view = button.GetObject().FindAbove<UIView>();
        return !view || !view->GetObject().FindBelow<PopupWidget>();  // which goes first
    };
    UILabel::Localize = [](const std::string& text) { return L::Get(text); };
    UISafeAreaElement::ViewSizeForScreen = [](const Object& object, Vec2 size) -> std::optional<Vec2> {
        auto* view = object.FindAbove<UIView>();
        return view ? std::optional(view->CalculateViewSizeForScreen(size)) : std::nullopt;
    };
}

UIViewManager::~UIViewManager() {
    layerStack.clear();
    if (root) root->Destroy();
    if (instance == this) instance = nullptr;
}

UIViewManager* UIViewManager::Instance() { return instance; }

UIViewManager::Screen UIViewManager::PresentScreen() const {
    return {engine::Device::ScreenSize(), SafeArea::GetSafeArea(), bottomViewZoneHeight};
}

// A view that follows another one goes on with its darkness: what lies below neither flashes up nor darkens twice.
float UIViewManager::TakeFadingBackFills(int layer) {
    float light = 1;
    std::erase_if(fadingBackFills, [&](auto& fading) {
        if (fading->camera->depth < BackFill::DepthBelow(static_cast<float>(layer))) return false;
        light *= 1 - fading->alpha;
        return true;
    });
    return 1 - light;
}

void UIViewManager::Update() {
    gone.clear();
    std::erase_if(fadingBackFills, [](auto& fading) { return fading->alpha <= 0; });
    // A view that was destroyed rather than closed must not leave its layer behind, which takes all taps.
    auto isLost = [](auto& layer) { return !layer->View; };
    for (auto lost = layerStack.begin(); (lost = std::ranges::find_if(layerStack, isLost)) != layerStack.end();)
        ReleaseLayer(**lost);
    const Screen now = PresentScreen();
    if (now == screen) return;
    screen = now;
    SetFrontFill(frontFill);
    OnScreenChanged.Raise();
}

std::shared_ptr<UIViewState> UIViewManager::ShowViewInstance(UIView& view) {
    view.LoadedFromPool();
    auto state = Show(view);
    if (state->View) OnViewWillAppear.Raise(view);
    return state;
}

std::shared_ptr<UIViewState> UIViewManager::ShowViewFromTemplate(const engine::Template& viewTemplate) {
    return ShowViewInstance(viewTemplate.Create<UIView>());
}

UIView& UIViewManager::TakeFromPool(const engine::Type& type) {
    auto& pool = pools[&type];
    if (!pool) {
        auto settings = UIProjectSettings::Get();
        auto* info = settings ? settings->FindInfoWithType(type.FullName()) : nullptr;
        auto source = info ? engine::Resources::Load<engine::Template>(info->AssetPath) : nullptr;
        if (info && !source) engine::LogError("no template found at '{}'", info->AssetPath);
        auto* view = source ? source->Root().Get<UIView>() : nullptr;
        if (source && !view) engine::LogError("template at {} does not contain a UIView", info->AssetPath);
        if (!view || !Type::Of(*view).Is(type))
            throw std::logic_error(fmt::format("No template for the view {}", type.FullName()));
        pool = std::make_unique<Pool>(source, poolRoot);
        for (int i = 0; i < view->PoolingAmount; ++i) pool->CreateAvailable();
    }
    UIView& view = pool->Obtain();
    view.LoadedFromPool();
    return view;
}

std::shared_ptr<UIViewState> UIViewManager::ShowView(const engine::Type& type) {
    UIView& view = TakeFromPool(type);
    OnViewWillAppear.Raise(view);
    return Show(view);
}

void UIViewManager::RemoveViewFromPooling(const engine::Type& type) {
    const auto found = pools.find(&type);
    if (found == pools.end() || !found->second) return;
    std::erase_if(found->second->used, [](auto& view) { return !view; });
    if (found->second->used.empty())
        pools.erase(found);
    else
        found->second->deleteOnUsedOnce = true;
}

std::shared_ptr<UIViewState> UIViewManager::Show(UIView& view) {
    UIViewLayer& layer = ObtainLayer(view);
    auto state = layer.state;
    state->View = &view;
    layer.ShowView();
    if (state->View) OnViewStackPush.Raise(view);
    return state;
}

UIViewLayer& UIViewManager::ObtainLayer(UIView& view) {
    ActionRecord::Changing.Raise("Obtain:" + view.GetObject().name);
    int number = firstLayer;
    if (IsPinned(view)) {
        number = view.GetObject().Get<ManualSortingViewComponent>()->ManualSortingLayer;
    } else if (view.UseBottomViewZone) {
        number = lastLayer;
    } else if (auto* top = TopLayer()) {
        if (top->CameraLayer + 1 > lastLayer) SortAndUpdateCurrentLayers();
        number = std::min(TopLayer()->CameraLayer + 1, lastLayer);
    }
    layerStack.push_back(std::make_unique<UIViewLayer>(*this, view, number));
    ShiftFadeCameraLayer(number + 1);
    return *layerStack.back();
}

void UIViewManager::ReleaseView(UIView& view) {
    Handle<UIView> handle = &view;
    OnViewWillRelease.Raise(view);
    if (auto* layer = handle ? GetViewLayerWithView(view) : nullptr)
        layer->state->ClosingResult = view.IsClosing() ? view.ClosingResult : std::any(0);
    if (handle) view.OnReleased.Raise();
    if (!handle) return;
    for (auto& [type, pool] : pools)
        if (pool && pool->Release(view)) {
            if (pool->deleteOnUsedOnce) RemoveViewFromPooling(*type);
            return;
        }
}

void UIViewManager::ReleaseLayer(UIViewLayer& layer) {
    auto place = std::ranges::find_if(layerStack, [&](auto& one) { return one.get() == &layer; });
    if (place == layerStack.end()) return;
    if (layer.View) ActionRecord::Changing.Raise("Release:" + layer.View->GetObject().name);
    gone.push_back(std::move(*place));
    layerStack.erase(place);
    Handle<UIView> view = layer.View;
    if (view) OnViewStackPop.Raise(*view);
    if (view && view->GetObject().IsBelow(*layer.object)) view->GetObject().SetActive(false);
    if (layer.object) layer.object->SetActive(false);
}

void UIViewManager::SortAndUpdateCurrentLayers() {
    std::ranges::stable_sort(layerStack, {}, [](auto& layer) { return layer->CameraLayer; });
    for (int number = firstLayer; auto& layer : layerStack)
        if (!layer->View || !IsPinned(*layer->View)) layer->ChangeLayer(std::min(number++, lastLayer));
}

void UIViewManager::ShiftFadeCameraLayer(int layer) {
    for (auto& one : layerStack) layer = std::max(layer, one->CameraLayer + 1);  // some are pinned above the latest
    layer = std::min(layer, 31);
    fadeObject->SetLayerBelow(layer);
    auto* camera = fadeObject->Get<Camera>();
    camera->cullingMask = 1 << layer;
    camera->depth = static_cast<float>(layer) + 0.5f;
}

bool UIViewManager::AnyViewsAnimating() const {
    return std::ranges::any_of(layerStack,
                               [](auto& layer) { return layer->animationState != UIViewLayer::AnimationState::None; });
}

UIViewLayer* UIViewManager::TopLayer() const {
    for (auto layer = layerStack.rbegin(); layer != layerStack.rend(); ++layer)
        if ((*layer)->View && CanViewBeTopLayer(*(*layer)->View)) return layer->get();
    return nullptr;
}
UIView* UIViewManager::GetTopLayerView() const { return TopLayer() ? TopLayer()->View.Get() : nullptr; }

UIViewLayer* UIViewManager::GetViewLayerWithView(const UIView& view) const {
    for (auto& layer : layerStack)
        if (layer->View == &view) return layer.get();
    return nullptr;
}

UICamera* UIViewManager::FindCameraFromObjectLayer(int number) const {
    for (auto& layer : layerStack)
        if (layer->CameraLayer == number) return layer->ViewCamera->GetObject().Get<UICamera>();
    return nullptr;
}
UICamera* UIViewManager::FindTopMostCameraWithViews() const {
    for (auto& layer : layerStack | std::views::reverse)
        if (!layer->View || !IsPinned(*layer->View)) return layer->ViewCamera->GetObject().Get<UICamera>();
    return nullptr;
}

bool UIViewManager::IsEscapeKeyDownAndAvailable(int layer) const {
    auto* top = FindTopMostCameraWithViews();
    return !UICamera::InputDisabled() && engine::Input::KeyWentDown(Key::Escape) && top && !top->IsDeaf &&
           UICamera::FindCameraForLayer(layer) == top;
}

void UIViewManager::MoveViewToTop(UIView& view) {
    ActionRecord::Changing.Raise("MoveToTop:" + view.GetObject().name);
    auto* layer = GetViewLayerWithView(view);
    auto* top = TopLayer();
    if (!layer || layer == top) return;
    layer->ChangeLayer(top ? std::min(top->CameraLayer + 1, 31) : firstLayer);
    SortAndUpdateCurrentLayers();
    ShiftFadeCameraLayer(layer->CameraLayer + 1);
}

void UIViewManager::MoveViewBelowOtherView(UIView& view, UIView& other) {
    if (!GetViewLayerWithView(view) || !GetViewLayerWithView(other))
        throw std::logic_error("Provided view was not found in layer stack.");
    if (&view == &other) return;
    const auto placeOf = [this](const UIView& one) {
        return std::ranges::find_if(layerStack, [&](auto& layer) { return layer->View == &one; });
    };
    ActionRecord::Changing.Raise(fmt::format("Shift Layers, from index {}.", placeOf(other) - layerStack.begin()));
    const auto from = placeOf(view);
    auto taken = std::move(*from);
    layerStack.erase(from);
    const auto to = placeOf(other);
    taken->CameraLayer = (*to)->CameraLayer;
    layerStack.insert(to, std::move(taken));
    SortAndUpdateCurrentLayers();
    if (TopLayer()) ShiftFadeCameraLayer(TopLayer()->CameraLayer + 1);
}

void UIViewManager::CloseAll(const std::vector<UIView*>& exceptions) {
    if (!layerStack.empty()) ActionRecord::Changing.Raise("CloseAll");
    std::vector<Handle<UIView>> open;
    for (auto layer = layerStack.rbegin(); layer != layerStack.rend(); ++layer) open.push_back((*layer)->View);
    for (auto& view : open) {  // handlers may close and show others meanwhile
        if (!view || std::ranges::find(exceptions, view.Get()) != exceptions.end() || !CanViewBeTopLayer(*view))
            continue;
        if (auto* layer = GetViewLayerWithView(*view)) layer->CloseInstantly();
    }
}

std::vector<std::string> UIViewManager::GetViewNameStack() const {
    std::vector<std::string> names;
    for (auto& layer : layerStack) names.push_back(layer->View ? layer->View->GetObject().name : "null");
    return names;
}

// ---- Front fill ----

void UIViewManager::SetFrontFill(float alpha) {
    frontFill = alpha;
    if (!fadeObject) return;
    auto& mesh = fadeQuad->Get<engine::MeshRenderer>()->mesh;
    mesh.Clear();
    const float height = screen.size.y - screen.bottomZone;  // the zone stays as it is
    const float wide = height > 0 ? screen.size.x / height : 1, part = height > 0 ? height / screen.size.y : 1;
    fadeObject->Get<Camera>()->viewport = {0, 1 - part, 1, part};
    mesh.AddQuad({-wide, -1, 2 * wide, 2}, {0, 0, 1, 1},
                 engine::Premultiplied({fadeColor.r, fadeColor.g, fadeColor.b, alpha}));
    fadeObject->SetActive(alpha > 0);
}

void UIViewManager::SetFrontFillColor(const Color& color) {
    fadeColor = color;
    SetFrontFill(frontFill);
}

foundation::HookList<>& FadedToBlack() {
    static foundation::HookList<> hooks;
    return hooks;
}

Routine<> UIViewManager::FadeCameraFrontFill(float target, float duration, int pauseFrames) {
    constexpr float usual = 0.3f, longestFrame = 0.033f;
    for (int i = 0; i < pauseFrames; ++i) co_await Frame{};
    if (duration <= 0) duration = usual;
    InputLock lock;
    OnExit unlock{[&] { lock.Release(); }};
    const float from = frontFill;
    for (float time = 0; time < duration; time += std::min(engine::Clock::FrameTime(), longestFrame)) {
        SetFrontFill(from + (target - from) * Clamp01(time / duration));
        co_await Frame{};
    }
    SetFrontFill(target);
    if (target >= 1) co_await FadedToBlack().InvokeAll();
}

}  // namespace views
