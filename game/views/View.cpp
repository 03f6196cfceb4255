#include "game/views/View.h"

#include "engine/base/Log.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Settings.h"
#include "game/ui/UIMath.h"
#include "game/views/Backdrop.h"
#include "game/views/LayerAnimations.h"
#include "game/views/ViewManager.h"

namespace views {

namespace {

UIViewLayer* LayerOf(const UIView& view) {
    auto* views = UIViewManager::Instance();
    return views ? views->GetViewLayerWithView(view) : nullptr;
}

Routine<> Scale(const UIView& view, Vec3 from, Vec3 to) {
    constexpr float seconds = 0.1f;
    return FiberAnimation::ScaleTransform(&view.GetObject(), from, to, engine::Curve::EaseInOut(), seconds);
}

}  // namespace

Routine<> ViewLayerScaleAnimation::AnimateIn(Handle<UIView> view) {
    if (!view) return {};
    if (auto* layer = LayerOf(*view)) {
        layer->SetOpacity(0);
        layer->FadeTo(1);
    }
    return Scale(*view, {1.1f, 1.1f, 0.987f}, {1, 1, 1});
}
Routine<> ViewLayerScaleAnimation::AnimateOut(Handle<UIView> view) {
    if (!view) return {};
    if (auto* layer = LayerOf(*view)) layer->FadeTo(0);
    // What covers the screen grows: else what lies behind it would be seen at its edges.
    const Vec3 away = view->GetObject().FindBelow<Backdrop>() ? Vec3{1.1f, 1.1f, 0.987f} : Vec3{0.9f, 0.9f, 0.987f};
    const Vec3 size = view->GetTransform().LocalScale();  // if it is closed while it comes
    return Scale(*view, size, size * away);
}

Vec3 ViewLayerSlideInAnimation::Away() const {
    constexpr float far = 1000;
    static constexpr Vec3 ways[] = {{0, far, 0}, {0, -far, 0}, {-far, 0, 0}, {far, 0, 0}};
    return ways[static_cast<int>(mode)];
}
Routine<> ViewLayerSlideInAnimation::AnimateIn(Handle<UIView> view) {
    if (view) co_await FiberAnimation::MoveLocalTransform(&view->GetObject(), Away(), orgLocalPos, curveIn, 0);
}
Routine<> ViewLayerSlideInAnimation::AnimateOut(Handle<UIView> view) {
    if (!view) co_return;
    const Vec3 place = view->GetTransform().LocalPosition();  // if it is closed while it comes
    co_await FiberAnimation::MoveLocalTransform(&view->GetObject(), place, Away(), curveOut, 0);
}

void UIView::Created() { OriginalSize = GetElementSize(GetObject()); }

void UIView::LoadedFromPool() {
    ClosingResult.reset();
    ViewLoad();
}

void UIView::Close(std::any result) {
    if (IsClosing()) return engine::LogError("You cannot close a view twice. ({})", GetObject().Path());
    ClosingResult = std::move(result);
    OnClosed.Raise();
}

void UIView::CloseImmediately() {
    ClosingResult = 0;
    OnClosedImmediately.Raise();
}

Handle<UIViewLayerAnimation> UIView::GetViewLayerAnimation() const {
    if (!UseDefaultViewAnimator) return OverrideLayerAnimation;
    const auto settings = UIProjectSettings::Get();
    if (auto* chosen = settings ? dynamic_cast<UIViewLayerAnimation*>(settings->defaultLayerAnimation.Get()) : nullptr)
        return chosen;
    static ViewLayerScaleAnimation* standard = new ViewLayerScaleAnimation();
    return static_cast<UIViewLayerAnimation*>(standard);
}

Vec2 UIView::CalculateViewSizeForScreen(Vec2 screen) const {
    const auto [width, height] = std::pair(OriginalSize.x, OriginalSize.y);
    const float aspect = Aspect(screen), own = Aspect(OriginalSize);
    if (aspect <= 0) return OriginalSize;
    if (fillToAspect) return aspect > own ? Vec2(width, width / aspect) : Vec2(height * aspect, height);
    if (useFixedWidth || aspect <= own) return {width, width / aspect};
    if (maxAjustedWidth > 0 && maxAjustedWidth < height * aspect) return {maxAjustedWidth, maxAjustedWidth / aspect};
    return {height * aspect, height};
}

Routine<> UIView::Animate(bool in) {
    std::vector<Routine<>> routines;
    std::set<const engine::Type*> seen;
    for (auto* animator : GetObject().FindAllBelow<UIViewAnimator>()) {
        const engine::Type& type = engine::Type::Of(*animator);
        if (!seen.insert(&type).second && !animator->SupportsMultiplePerView()) {
            engine::LogWarning("{} contains multiple {}, suppressing all but the first", GetObject().name, type.Name());
            continue;
        }
        routines.push_back(in ? animator->AnimateIn() : animator->AnimateOut());
    }
    if (!routines.empty()) co_await FiberHelper::RunParallel(std::move(routines));
}

}  // namespace views
