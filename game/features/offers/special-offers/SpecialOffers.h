#pragma once

// A pack of things for some days, clearly cheaper than in the shop: for money, coins or stars, or for nothing. What is on lies
// in the service's schedule, with its picture:
//
//     {"type": "special-offer", "start": "3d", "end": "5d", "every": "28d", "meta": {
//         "Overview": {"analyticsId": "EveningGold", "textureURL": "/pictures/EveningGold.png", …}, "NewPrice": …}}

#include "game/features/offers/special-offers/OfferViews.h"
#include "game/features/offers/special-offers/Offers.h"

namespace features::offers {

// ---- What the service says ----

enum class SpecialOfferTemplate { PricePositionToTheRight, PricePositionOnBuyButton };

struct SpecialOfferOverview : OfferOverviewBase {
    KEY("SpecialOfferType") REQUIRED SpecialOfferTypeEnum SpecialOfferType = SpecialOfferTypeEnum::IAP;
    KEY("SpecialOfferTemplate") REQUIRED offers::SpecialOfferTemplate SpecialOfferTemplate =
        offers::SpecialOfferTemplate::PricePositionToTheRight;
    KEY("ShowDismissButton") REQUIRED bool ShowDismissButton = true;
    KEY("textureURL") REQUIRED TITLE("Creative Image URL") std::string TextureURL;
    KEY("buttonTextureURL") REQUIRED TITLE("Side map button") std::string ButtonTextureURL;
};
struct SpecialOfferNewPrice : LabelConfig {
    KEY("IapPriceNow") REQUIRED std::string IapPriceNow;  // products are named without the game's own prefix
    KEY("CoinOrStarPriceNow") REQUIRED std::string CoinOrStarPriceNow;
};
struct SpecialOfferOldPrice : LabelConfig {
    KEY("IapPriceBefore") std::string IapPriceBefore;
    KEY("CoinPriceBefore") std::string CoinOrStarPriceBefore;
    KEY("CoinPriceBeforeAsIAP") std::string CoinOrStarPriceBeforeAsIAP;  // what so many coins would cost
};
struct SpecialOfferDiscount : LabelConfig {
    KEY("PriceReduction") REQUIRED TITLE("Discount percentage (without %)") std::string PriceReduction;
};
struct SpecialOfferTimer : LabelConfig {
    KEY("ShowLabel") REQUIRED TITLE("Show Timer?") bool ShowLabel = true;
};
struct SpecialOfferBuyNow : LabelConfig {
    KEY("ShowLabel") REQUIRED TITLE("Show Buy Now Button?") bool ShowLabel = true;
};
struct SpecialOfferPurchaseCount : LabelConfig {
    KEY("Amount") REQUIRED DESCRIPTION("How many times players can buy this offer before we end it.") int Amount = 0;
};
struct SpecialOfferRewards {
    KEY("automaticRewardLayout") bool AutomaticRewardLayout = true;  // else the picture shows them
    KEY("reward") REQUIRED DESCRIPTION("The contents of the offer") ARRAYFORMAT(table) std::vector<ItemAmount> Reward;
};
struct SCHEDULED("special-offer") SpecialOfferMetaData : FeatureMetaData {
    KEY("Overview") SpecialOfferOverview Overview;
    KEY("NewPrice") SpecialOfferNewPrice NewPrice;
    KEY("OldPrice") SpecialOfferOldPrice OldPrice;
    KEY("Discount") SpecialOfferDiscount Discount;
    KEY("Timer") SpecialOfferTimer Timer;
    KEY("BuyNow") SpecialOfferBuyNow BuyNow;
    KEY("PurchaseCount") SpecialOfferPurchaseCount PurchaseCount;
    KEY("Rewards") SpecialOfferRewards Rewards;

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
