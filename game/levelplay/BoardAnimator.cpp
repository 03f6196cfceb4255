#include "game/levelplay/BoardAnimator.h"

#include "game/foundation/FiberAnimation.h"
#include "game/views/View.h"

namespace levelplay {

Vec3 GameBoardAnimatorPivot::SetHidden(bool hides) {
    const float way = static_cast<float>(hides) - static_cast<float>(std::exchange(isHidden, hides));
    return GetTransform().LocalPosition() + Vec3(hiddenOffset * way, 0);
}

void GameBoardAnimatorPivot::Hide() { GetTransform().SetLocalPosition(SetHidden(true)); }

Routine<> GameBoardAnimatorPivot::Move(bool out) {
    const Vec3 from = GetTransform().LocalPosition();
    return FiberAnimation::MoveLocalTransform(&GetObject(), from, SetHidden(out), movementCurve, 0);
}

void GameBoardAnimator::Initialize() {
    auto* view = GetObject().FindAbove<views::UIView>();
    for (auto* pivot :
         (view ? view->GetObject() : GetObject()).FindAllBelow<GameBoardAnimatorPivot>(engine::Inactive::Include)) {
        pivot->Hide();
        pivots.push_back(pivot);
    }
    scaleTransform->transform.SetLocalScale(disabledScale);
}

Routine<> GameBoardAnimator::Enable() {
    if (std::exchange(isEnabled, true)) co_return;
    isAnimating = true;
    OnExit done([this] { isAnimating = false; });
    std::vector<Routine<>> movements;
    for (auto& pivot : pivots) movements.push_back(pivot->AnimateIn());
    movements.push_back(ScaleTo(enabledScale));
    co_await FiberHelper::RunParallel(std::move(movements));
}

Routine<> GameBoardAnimator::MovePivotsOut(bool afterSimulationCompleted) {
    if (!isEnabled) co_return;
    isAnimating = true;
    OnExit done([this] { isAnimating = false; });
    std::vector<Routine<>> movements;
    for (auto& pivot : pivots)
        if (pivot->animateAfterSimulationCompleted == afterSimulationCompleted)
            movements.push_back(pivot->AnimateOut());
    co_await FiberHelper::RunParallel(std::move(movements));
}

Routine<> GameBoardAnimator::DisableAfterSimulationCompleted() {
    if (!isEnabled) co_return;
    co_await FiberHelper::RunParallel(MovePivotsOut(true), ScaleTo(disabledScale));
    isEnabled = false;
}

// A curve that goes beyond its end would show what has shrunk away once more, upside down.
Routine<> GameBoardAnimator::ScaleTo(float scale) {
    return FiberAnimation::Animate(
        0, scaleCurve, [this, scale, from = scaleTransform->transform.LocalScale().x](float part) {
            scaleTransform->transform.SetLocalScale(std::max(0.0f, from + (scale - from) * part));
        });
}

}  // namespace levelplay
