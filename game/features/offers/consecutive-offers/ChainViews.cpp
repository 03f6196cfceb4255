#include "game/features/offers/consecutive-offers/ChainViews.h"

#include "game/audio/Sounds.h"
#include "game/economy/RewardGrid.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::offers {

static void Switch(Handle<engine::Object> object, bool isOn) {
    if (object) object->SetActive(isOn);
}

void OfferUI::Fill(const InventoryService& inventory, const Content& content) {
    if (title) title->SetText(content.title);
    if (purchasedLabel) purchasedLabel->SetText(content.purchased);
    if (discountLabel) discountLabel->SetText(L::Format("{0}%\nOFF", content.reduction));
    hasDiscount = !content.reduction.empty();
    hasTick = content.hasTick;
    if (!rewards) return;
    ShowInOneRow(*rewards, inventory, content.rewards, 3);
    if (content.title.empty()) return;
    auto& row = rewards->GetTransform();  // below the title
    row.SetLocalScale(row.LocalScale() * 0.84f);
    row.SetLocalPosition(row.LocalPosition() - Vec3(0, 12, 0));
}

void OfferUI::Show(OfferStatus status) {
    const bool isOffered = status == OfferStatus::Active || (status == OfferStatus::Locked && !buysAll);
    Switch(buyButton, isOffered);
    if (auto* button = buyButton->Get<views::AnimatedButton>())
        button->SetConstantWobble(status == OfferStatus::Active);  // what is locked does not call to him
    if (purchasedLabel) purchasedLabel->GetObject().SetActive(status == OfferStatus::Purchased);
    Switch(greenOverlay, hasTick && status == OfferStatus::Purchased);
    Switch(grayOverlay, status == OfferStatus::Locked);
    Switch(discountSticker, hasDiscount && isOffered);
}

void OfferUI::Explain(const std::string& whyLocked) const {
    if (!lockedHint || whyLocked.empty()) return;
    lockedHintLabel->SetText(whyLocked);
    lockedHint->OnClicked({});
}

void ConsecutiveOfferView::Show(const std::vector<OfferStatus>& statuses, const std::vector<OfferStatus>& before) {
    std::vector<int> unlocked;
    for (int i = 0; i < std::ssize(offers); ++i) {
        const bool isNew = statuses[i] == OfferStatus::Active && before[i] == OfferStatus::Locked;
        offers[i]->Show(isNew ? OfferStatus::Locked : statuses[i]);
        if (isNew) unlocked.push_back(i);
        for (auto& link : LinksTo(i)) link->SetActive(isNew || statuses[i] == OfferStatus::Locked);
    }
    if (!unlocked.empty()) unlocking.Start(Unlock(std::move(unlocked)));
}

std::span<const Handle<engine::Object>> ConsecutiveOfferView::LinksTo(int offer) const {
    const size_t first = 2 * static_cast<size_t>(std::max(offer - 1, 0));
    return offer > 0 && first + 1 < links.size() ? std::span(links).subspan(first, 2) : std::span(links).first(0);
}

Routine<> ConsecutiveOfferView::Unlock(std::vector<int> unlocked) {
    constexpr float untilItIsSeen = 0.5f, secondsOfFall = 0.45f;
    const Handle<ConsecutiveOfferView> self = this;
    co_await Wait{untilItIsSeen};
    for (int offer : unlocked) {
        if (!self) co_return;
        audio::Sounds::Play("Key");
        std::vector<std::pair<Handle<engine::Object>, Vec3>> falling;
        for (auto& link : LinksTo(offer)) falling.emplace_back(link, link->transform.LocalPosition());
        co_await FiberAnimation::Animate(secondsOfFall, [=](float part) {
            for (size_t i = 0; i < falling.size(); ++i) {
                if (!falling[i].first) continue;
                const float side = i % 2 == 0 ? -1.f : 1.f;
                const Vec3 way(side * 60 * part, 50 * part - 190 * part * part, -1);
                falling[i].first->transform.SetLocalPosition(falling[i].second + way);
                falling[i].first->transform.SetLocalRotation(engine::FromAngles({0, 0, -side * 110 * part}));
                falling[i].first->transform.SetLocalScale(Vec3(1 - part * part));
            }
        });
        if (self) self->offers[offer]->Show(OfferStatus::Active);
    }
}

}  // namespace features::offers
