#pragma once

// A chain of offers, as the player sees it. Each template of the view has as many panels as its chain has offers.

#include "game/features/offers/special-offers/OfferViews.h"
#include "game/views/Buttons.h"
#include "game/views/Tooltips.h"

namespace features::offers {

enum class OfferStatus { Locked, Active, Purchased };

class COMPONENT() OfferUI : public engine::Component {
public:
    FIELD(0) Handle<RewardGrid> rewards;
    FIELD() Handle<ui::UILabel> price;
    FIELD() Handle<engine::Object> buyButton;
    FIELD(0) Handle<engine::Object> grayOverlay;   // over what is locked
    FIELD(0) Handle<engine::Object> greenOverlay;  // over what was bought
    FIELD(0) Handle<engine::Object> discountSticker;
    FIELD(0) Handle<ui::UILabel> discountLabel;
    FIELD(0) Handle<ui::UILabel> title;
    FIELD(0) Handle<ui::UILabel> purchasedLabel;
    FIELD(0) Handle<views::HideableTooltip> lockedHint;
    FIELD(0) Handle<ui::UILabel> lockedHintLabel;
    FIELD() bool buysAll = false;  // once it is locked, nothing opens it: so it names no price

    struct Content {
        std::vector<ItemAmount> rewards;
        std::string title, purchased, reduction;  // the last one without %
        bool hasTick = true;                      // once it was bought
    };
    void Fill(const InventoryService& inventory, const Content& content);
    void Show(OfferStatus status);
    void Explain(const std::string& whyLocked) const;

private:
    bool hasDiscount = false, hasTick = true;
};

class COMPONENT() ConsecutiveOfferView : public views::UIView {
public:
    FIELD() std::vector<Handle<OfferUI>> offers;
    FIELD() std::vector<Handle<engine::Object>> links;  // two between each offer and the next
    FIELD() Handle<views::TimerWithLabel> timer;
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UITextureQuad> texture;       // the chain's own
    FIELD(0) Handle<engine::Object> withoutTexture;  // stands in its place
    FIELD(0) Handle<engine::Object> prizePresenterPivot;
    FIELD(0) Handle<ui::UILabel> prizeDescription;
    BUTTON(DismissClicked) Event<> Dismissed;
    Event<int> Accepted;  // the offer's position
    HANDLER void BuyButtonClicked(ui::UIEvent event) { Accepted.Raise(event.id); }

    // What was locked before the player's latest purchase springs open before his eyes.
    void Show(const std::vector<OfferStatus>& statuses, const std::vector<OfferStatus>& before);

private:
    std::span<const Handle<engine::Object>> LinksTo(int offer) const;
    Routine<> Unlock(std::vector<int> offers);
    Fiber unlocking{FiberBucket::Update};
};

}  // namespace features::offers
