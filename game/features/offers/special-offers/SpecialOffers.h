#pragma once

// A pack of things for some days, clearly cheaper than in the shop: for money, coins or stars, or for nothing. What is on lies
// in the service's schedule, with its picture:
//
//     {"type": "special-offer", "start": "3d", "end": "5d", "every": "28d", "meta": {
//         "Overview": {"analyticsId": "EveningGold", "textureURL": "/pictures/EveningGold.png", …}, "NewPrice": …}}

#include "game/features/offers/special-offers/OfferViews.h"
#include "game/features/offers/special-offers/Offers.h"
#include "game/foundation/Proposed.h"

namespace features::offers {

// ---- What the service says ----

enum class SpecialOfferTemplate { PricePositionToTheRight, PricePositionOnBuyButton };

struct SpecialOfferOverview : OfferOverviewBase {
    TITLE("Type of Special Offer")
    KEY("SpecialOfferType") REQUIRED GRIDCOLUMNS(3) SpecialOfferTypeEnum SpecialOfferType = SpecialOfferTypeEnum::IAP;
    TITLE("Special Offer Template")
    KEY("SpecialOfferTemplate") REQUIRED GRIDCOLUMNS(3) offers::SpecialOfferTemplate SpecialOfferTemplate =
        offers::SpecialOfferTemplate::PricePositionToTheRight;
    KEY("ShowDismissButton") REQUIRED TITLE("Show Dismiss Button (X)?") GRIDCOLUMNS(2) bool ShowDismissButton = true;
    KEY("textureURL") REQUIRED TITLE("Creative Image URL") FORMAT(imageUrl) std::string TextureURL;
    KEY("buttonTextureURL") REQUIRED TITLE("Side map button") FORMAT(imageUrl)
        GRIDCOLUMNS(6) std::string ButtonTextureURL;
};
struct SpecialOfferNewPrice : LabelConfig {
    TITLE("[IAP type only] The IAP identifier for the Sale Price")
    KEY("IapPriceNow") REQUIRED std::string IapPriceNow;  // products are named without the game's own prefix
    TITLE("[Coin/Star type only] The Sale Price in Coins/Stars")
    KEY("CoinOrStarPriceNow") REQUIRED std::string CoinOrStarPriceNow;
};
struct SpecialOfferOldPrice : LabelConfig {
    TITLE("[IAP type only] The IAP identifier for the Old Price")
    KEY("IapPriceBefore") std::string IapPriceBefore;
    TITLE("[Coin/Star type only] The Old Price in Coins/Stars")
    KEY("CoinPriceBefore") std::string CoinOrStarPriceBefore;
    TITLE("[Coin/Star type only] The coin/star price before in real currency (IAP)")
    KEY("CoinPriceBeforeAsIAP") std::string CoinOrStarPriceBeforeAsIAP;
};
struct SpecialOfferDiscount : LabelConfig {
    KEY("PriceReduction") REQUIRED TITLE("Discount percentage (without %)") std::string PriceReduction;
};
struct SpecialOfferTimer : LabelConfig {
    KEY("ShowLabel") REQUIRED TITLE("Show Timer?") PROPOSED(true) bool ShowLabel = false;
};
struct SpecialOfferBuyNow : LabelConfig {
    KEY("ShowLabel") REQUIRED TITLE("Show Buy Now Button?") PROPOSED(true) bool ShowLabel = false;
};
struct SpecialOfferPurchaseCount : LabelConfig {
    DESCRIPTION("How many times players can buy this offer before we end it.")
    KEY("Amount") REQUIRED TITLE("Purchase count amount") int Amount = 0;  // 0: once, without a word of it
};
struct SpecialOfferRewards {
    TITLE("Do you want rewards to be automatically setup at runtime?")
    KEY("automaticRewardLayout") bool AutomaticRewardLayout = true;  // else the picture shows them
    TITLE("The contents of the offer")
    KEY("reward") REQUIRED ARRAYFORMAT(table) std::vector<ItemAmount> Reward;
};
struct SCHEDULED("special-offer") TITLE("💰 Special Offer") DESCRIPTION("Adds Purchase Count") SpecialOfferMetaData
    : FeatureMetaData {
    KEY("Overview") TITLE("OVERVIEW") SpecialOfferOverview Overview;
    KEY("NewPrice") TITLE("SALE PRICE") GRIDCOLUMNS(6) SpecialOfferNewPrice NewPrice;
    KEY("OldPrice") TITLE("OLD PRICE") GRIDCOLUMNS(6) SpecialOfferOldPrice OldPrice;
    KEY("Discount") TITLE("DISCOUNT") GRIDCOLUMNS(6) SpecialOfferDiscount Discount;
    KEY("Timer") TITLE("TIMER") GRIDCOLUMNS(6) SpecialOfferTimer Timer;
    KEY("BuyNow") TITLE("BUY NOW BUTTON") SpecialOfferBuyNow BuyNow;
    KEY("PurchaseCount") TITLE("PURCHASE COUNT") SpecialOfferPurchaseCount PurchaseCount;
    KEY("Rewards") TITLE("REWARDS") SpecialOfferRewards Rewards;
    // Older games look for the picture here.
    DESCRIPTION(
        "This should not be modified. This is to prevent a corner case crash that would happen when syncing to an "
        "older client with this version of special offers.")
    TITLE("Please ignore this field")
    KEY("TextureURL") std::string BackwardsCompatibility = "https://nowhere.invalid/picture.png";

    OfferPrice PriceNow() const {
        return {Overview.SpecialOfferType, NewPrice.IapPriceNow, NewPrice.CoinOrStarPriceNow};
    }
    OfferPrice PriceBefore() const;
};

struct SpecialOfferInstanceCustomData : SpecialOfferInstanceCustomDataBase {
    KEY("pl") int PurchasesLeft = 1;
    void MergeFromOther(const SpecialOfferInstanceCustomData& newest, const SpecialOfferInstanceCustomData*) {
        MergeShown(newest);
        PurchasesLeft = std::min(PurchasesLeft, newest.PurchasesLeft);
    }
};
using SpecialOffer = LiveFeature<SpecialOfferMetaData, SpecialOfferInstanceCustomData, SpecialOfferCustomData>;
std::optional<Json> UpgradedSpecialOffer(Json meta, int fromVersion);

// ---- In the game ----

class SpecialOffers final : public Offers {
public:
    SpecialOffers(OfferServices& services, SpecialOffer& live)
        : Offers(services, live, "AvailableSpecialOffers"), live(live) {}

private:
    std::optional<OfferOverviewBase> OverviewOf(const std::string& id) const override;
    Pictures PicturesOf(const std::string& id) const override;
    std::string ProblemOf(const std::string& id) const override;
    std::optional<Sale> SaleOf(const std::string& id, const std::string& part) const override;
    SpecialOfferInstanceCustomDataBase* DataOf(const std::string& id) const override { return live.Data(id); }
    SpecialOfferCustomData& Type() const override { return live.Always(); }
    void Begun(const std::string& id) override;
    bool CountSale(const std::string& id, const std::string& part) override;
    Routine<bool> Show(std::string id, views::IViewPresentation& views) override;
    SpecialOfferView& CreateView(const std::string& id) const;
    void ShowPrices(SpecialOfferView& view, const SpecialOfferMetaData& offer) const;

    SpecialOffer& live;
};

struct SpecialOffersSystemComposer : composition::SystemComposer {
    struct Needs {
        OfferServices& services;
    } needs;
    SpecialOffer live{needs.services.needs.features,
                      SeveralOffers<SpecialOffer>("special-offer", 10, needs.services.config, UpgradedSpecialOffer)};
    PROVIDES SpecialOffers offers{needs.services, live};
};

}  // namespace features::offers
