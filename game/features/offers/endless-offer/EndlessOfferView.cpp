#include "game/features/offers/endless-offer/EndlessOfferView.h"

#include "game/audio/Sounds.h"
#include "game/features/offers/special-offers/OfferViews.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features::offers {

void EndlessOfferTierWidget::Show(const InventoryService& inventory, const Content& content) {
    position = content.position;
    const bool hasChest = !content.chest.empty();
    rewards->GetObject().SetActive(!hasChest);
    chest->GetObject().SetActive(hasChest);
    if (hasChest) {
        chest->SetSprite(content.chest);
        inChest->Initialize(TooltipItems(inventory, content.rewards));
    } else {
        rewards->Clear();
        auto& grid = *rewards->itemArea;
        grid.numColums = static_cast<int>(std::clamp<size_t>(content.rewards.size(), 1, 3));
        if (!usualSize) usualSize = grid.maxElementSize;
        const float size = grid.numColums == 1 ? largeSize : grid.numColums == 2 ? mediumSize : smallSize;
        grid.maxElementSize = size > 0 ? Vec2(size) : *usualSize;
        rewards->Promise(inventory, content.rewards);
        NameCoinsPlainly(*rewards);
    }
    free->SetActive(content.isFree);
    button->Get<ui::UIButton>()->mustBeRead = !content.isFree;
    ShowPrice(content.price);
}

void EndlessOfferTierWidget::ShowPrice(const std::string& text) {
    price->SetText(text);
    priceDisabled->SetText(text);
}

Routine<> EndlessOfferTierWidget::Tick() {
    const Handle<EndlessOfferTierWidget> self = this;
    co_await FiberAnimation::ScaleTransform(button, Vec3(0), Vec3(1), btnScaleCurve, 0);
    if (!self) co_return;
    button->SetActive(false);
    button->transform.SetLocalScale(1);  // for what it sells next
    taken->SetActive(true);
    audio::Sounds::Play("Gathered");
    co_await FiberAnimation::ScaleTransform(taken, Vec3(0), Vec3(1), checkMarkScaleCurve, 0);
}

Routine<> EndlessOfferTierWidget::Unlock() {
    const Handle<engine::Object> flying = lock;
    const Vec3 from = flying->transform.LocalPosition();
    const auto place = [flying, from](Vec2 way, float angle, float size) {
        if (!flying) return;
        flying->transform.SetLocalPosition(from + Vec3(way, 0));
        flying->transform.SetLocalAngles({0, 0, angle});
        flying->transform.SetLocalScale(size);
    };
    OnExit back{[place] { place({0, 0}, 0, 1); }};  // for the next time that it is far behind
    audio::Sounds::Play("Key");
    co_await FiberAnimation::Animate(
        0.25f, [place](float part) { place({0, 0}, 14 * std::sin(4 * glm::pi<float>() * part), 1 + 0.3f * part); });
    co_await FiberAnimation::Animate(0.35f, [place](float part) {
        place({-70 * part, 90 * part - 210 * part * part}, 140 * part, 1.3f - 1.1f * part * part);
    });
}

void EndlessOfferTierWidget::SetInFront(bool isInFront) {
    taken->SetActive(false);
    for (auto& object : inFront) object->SetActive(isInFront);
    for (auto& object : waiting) object->SetActive(!isInFront);
}

void EndlessOfferView::Show(const InventoryService& inventory, const std::vector<Content>& tiers) {
    for (size_t i = 0; i < tierWidgets.size(); ++i) {
        auto& tier = *tierWidgets[i];
        const auto& transform = tier.GetTransform();
        steps.push_back({transform.LocalPosition(), transform.LocalScale().x});
        tier.GetObject().SetActive(i < tiers.size());
        if (i < tiers.size()) tier.Show(inventory, tiers[i]);
        tier.SetInFront(i == 0);
    }
}

Routine<> EndlessOfferView::Move(Handle<engine::Object> tier, Step from, Step to, float delay) const {
    auto movement = FiberAnimation::Animate(duration, animationCurve, [=](float part) {
        if (!tier) return;
        tier->transform.SetLocalPosition(glm::mix(from.place, to.place, part));
        tier->transform.SetLocalScale(Vec3(glm::mix(from.size, to.size, part)));
    });
    co_await Wait{delay};
    co_await std::move(movement);
}

Routine<> EndlessOfferView::Advance(InventoryService& inventory, Content last) {
    constexpr float secondsToVanish = 0.25f, secondsToAppear = 0.3f;
    const Handle<EndlessOfferView> self = this;
    const Handle<EndlessOfferTierWidget> taken = tierWidgets.front();
    const Handle<engine::Object> object = &taken->GetObject();
    co_await FiberAnimation::ScaleTransform(object, Vec3(steps.front().size), Vec3(0), {}, secondsToVanish);
    if (!self) co_return;
    std::vector<Routine<>> moves;
    for (size_t i = 1; i < tierWidgets.size(); ++i)
        moves.push_back(Move(&tierWidgets[i]->GetObject(), steps[i], steps[i - 1],
                             delayBetweenMovements * static_cast<float>(i - 1)));
    co_await FiberHelper::RunParallel(std::move(moves));
    if (!self) co_return;
    std::ranges::rotate(tierWidgets, tierWidgets.begin() + 1);
    taken->SetInFront(false);
    object->SetActive(!last.rewards.empty());
    taken->Show(inventory, last);
    object->transform.SetLocalPosition(steps.back().place);
    std::vector<Routine<>> both;
    both.push_back(FiberAnimation::ScaleTransform(object, Vec3(0), Vec3(steps.back().size), {}, secondsToAppear));
    if (tierWidgets.front()->GetObject().IsActive()) both.push_back(tierWidgets.front()->Unlock());
    co_await FiberHelper::RunParallel(std::move(both));
    if (!self) co_return;
    tierWidgets.front()->SetInFront(true);  // at the very end: it can be taken at once
    audio::Sounds::Play("Land");
}

}  // namespace features::offers
