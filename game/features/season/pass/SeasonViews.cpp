#include "game/features/season/pass/SeasonViews.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"

namespace features::season {

using foundation::L;

void SeasonPassMainView::ShowStage(const RewardTrack::Way& way) {
    stageNumber->SetText(std::to_string(way.Step + 1));
    progressBar->SetValue(static_cast<float>(way.From), way.Length);
    if (way.From >= way.Length) progressBar->progressLabel->SetText(L::Get("Completed"));
}

Routine<> SeasonPassMainView::CelebrateStage() const {
    const Handle<Object> badge = stageNumber->GetObject().Parent();
    OnExit rests{[badge] {
        if (badge) badge->transform.SetLocalScale(1);
    }};
    co_await foundation::FiberAnimation::Animate(0.35f, [badge](float part) {
        if (badge) badge->transform.SetLocalScale(1 + 0.35f * std::sin(part * std::numbers::pi_v<float>));
    });
}

void SeasonPassMainView::Explain(const SeasonPassCardVisual& card,
                                 const std::function<void(views::RewardTooltip&)>& fill) {
    Object& place = bubble->GetObject();
    const Vec3 top = card.GetTransform().Position() + Vec3(0, ui::GetElementSize(card.GetObject()).y / 2, 0);
    place.transform.SetPosition({top.x, top.y, place.transform.Position().z});
    fill(*bubble);
    // The card may stand at the edge of the screen; the arrow still points to it.
    const float room = (ui::GetElementSize(GetObject()).x - bubble->boxSprite->Size().x) / 2;
    const float x = place.transform.LocalPosition().x, shift = std::clamp(x, -room, room) - x;
    Object& box = bubble->boxSprite->GetObject();
    const auto move = [](Object& moved, float to) {
        const Vec3 at = moved.transform.LocalPosition();
        moved.transform.SetLocalPosition({to, at.y, at.z});
    };
    move(box, shift);
    if (auto* arrow = box.FindChild("arrow")) move(*arrow, -shift);
    bubble->Show();
}

void SeasonPassTickets::ShowAlone() {
    extraStagesButton->GetObject().SetActive(false);
    auto& buy = buyButton->GetTransform();
    buy.SetLocalPosition({0, buy.LocalPosition().y, buy.LocalPosition().z});
}

void SeasonPassGameBoardWidget::Show(const std::string& before, int usual, int multiplier) {
    points->SetText(before + std::to_string(usual));
    doubleTokensTag->SetActive(false);
    doubleTokensLabel->SetText(fmt::format("x{}", multiplier));
    if (multiplier > 1) multiplying.Start(Multiply(before + std::to_string(usual * multiplier)));
}

Routine<> SeasonPassGameBoardWidget::Multiply(std::string text) {
    constexpr float readingTime = 1, growingTime = 0.3f;
    const Handle<SeasonPassGameBoardWidget> widget = this;
    co_await foundation::Wait{readingTime};
    if (!widget) co_return;
    doubleTokensTag->SetActive(true);
    points->SetText(text);
    co_await foundation::FiberAnimation::Animate(growingTime, [widget](float part) {
        if (widget) widget->icon->transform.SetLocalScale(Vec3(1 + 0.25f * std::sin(part * std::numbers::pi_v<float>)));
    });
}

}  // namespace features::season
