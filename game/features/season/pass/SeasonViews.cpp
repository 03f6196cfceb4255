#include "game/features/season/pass/SeasonViews.h"

namespace features::season {

void SeasonPassMainView::ShowStage(const RewardTrack::Way& way) {
    stageNumber->SetText(std::to_string(way.Step + 1));
    progressBar->SetValue(static_cast<float>(way.From), way.Length);
}

void SeasonPassMainView::Explain(const SeasonPassCardVisual& card,
                                 const std::function<void(views::RewardTooltip&)>& fill) {
    Object& place = bubble->GetObject();
    const Vec3 top = card.GetTransform().Position() + Vec3(0, ui::GetElementSize(card.GetObject()).y / 2, 0);
    place.transform.SetPosition({top.x, top.y, place.transform.Position().z});
    fill(*bubble);
    if (!bubble->boxSprite) return;
    // The card may stand at the edge of the screen.
    const float room = (ui::GetElementSize(GetObject()).x - bubble->boxSprite->Size().x) / 2,
                x = place.transform.LocalPosition().x;
    Object& box = bubble->boxSprite->GetObject();
    const Vec3 at = box.transform.LocalPosition();
    box.transform.SetLocalPosition({std::clamp(x, -room, room) - x, at.y, at.z});
    bubble->Show();
}

void SeasonPassTickets::ShowAlone() {
    extraStagesButton->GetObject().SetActive(false);
    auto& buy = buyButton->GetTransform();
    buy.SetLocalPosition({0, buy.LocalPosition().y, buy.LocalPosition().z});
}

}  // namespace features::season
