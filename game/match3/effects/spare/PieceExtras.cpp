#include "game/match3/effects/spare/PieceExtras.h"

#include "game/foundation/FiberAnimation.h"

namespace match3 {

void VisualRocketFillWithAnimation::OnCreated(Gatherer& gatherer) {
    const auto part = [&gatherer] {
        return std::clamp(static_cast<float>(gatherer.Amount()) / static_cast<float>(std::max(gatherer.Goal(), 1)),
                          0.0f, 1.0f);
    };
    Fill(part());
    React(gatherer.OnHitted, [this, part] {
        rising.Start(FiberAnimation::Animate(duration, [this, from = bar->fillAmount, to = part()](float done) {
            const float risen = std::clamp(FiberAnimation::Interpolate(done, fillCurve), 0.0f, 1.0f);
            Fill(glm::mix(from, to, risen));
        }));
    });
}

void VisualRocketFillWithAnimation::Fill(float part) {
    bar->SetFillAmount(part);
    if (surface) surface->transform.SetLocalPosition({0, (part - 0.5f) * bar->Size().y, 0});
}

void VisualScalerInBox::OnCreated(CellElement& element) {
    const auto fit = [this, &element] {
        const bool isCovered = element.Cell() && std::ranges::any_of(element.Cell()->Elements(), [](auto* other) {
                                   return other->entity->Id() == "Box";
                               });
        scalePivot->transform.SetLocalScale(isCovered ? scaleInBox : 1);
    };
    const auto again = [this, fit] { Run(fit); };
    const auto listen = [this, &element, again] {  // to the cell that it is in now
        auto* cell = element.Cell();
        added = cell ? On(cell->ElementAdded, again) : On();
        removed = cell ? On(cell->ElementRemoved, again) : On();
    };
    fit();
    listen();
    Follow(element.CellChanged, fit);
    React(element.CellChanged, listen);
}

void VisualBookStack::Create(Entity&) {
    hasLanded = false;
    Bounces = 0;
    auto* landable = visualEntity->GetComponent<GravityLandable>();
    if (!landable) return;
    React(landable->Landed, [this] {
        if (!std::exchange(hasLanded, true)) return;
        ++Bounces;
        bouncing.Start(FiberAnimation::Animate(
            0, bounce, [this](float height) { pivot->transform.SetLocalScale({1, 1 + height, 1}); }));
    });
}

void VisualCarpet::OnCreated(Carpet&) {
    growing.Start(FiberAnimation::ScaleTransform(animationPivot, Vec3(0), Vec3(1), spawnScaleCurve, 0));
}

void VisualColorable::OnCreated(Colorable& colorable) {
    const auto show = [this, &colorable] { ShowInColor(*pivot, colorable.Color()); };
    show();
    Follow(colorable.ColorChanged, show);
    React(colorable.ColorChangedInstant, show);
}

}  // namespace match3
