#pragma once

// Up to four offers side by side. One opens the next, unless all can be had from the start; the last may be a button that buys
// all at once. Whoever has them all may get a great prize: of several, one that he was promised least often, and doesn't have
// yet.
//
//     {"type": "consecutive-offer", "start": "17d", "end": "20d", "meta": {
//         "overview": {"ConsecutiveOfferTemplate": "ThreeOffersPlusPrize", …},
//         "template": {"prize": {"finalPrizes": [{"identifier": "Fox"}]}}, "offers": [{"analyticsId": "first", …}, …]}}

#include "game/feature/Prizes.h"
#include "game/features/offers/consecutive-offers/ChainViews.h"
#include "game/features/offers/special-offers/Offers.h"

namespace features::offers {

// ---- What the service says ----

struct OverviewConfig : OfferOverviewBase {
    TITLE("Consecutive Offer Template")
    KEY("ConsecutiveOfferTemplate") REQUIRED STRINGENUM("OneOfferPlusPrize", "TwoOffers", "TwoOffersPlusPrize",
                                                        "ThreeOffers", "ThreeOffersPlusPrize", "FourOffers",
                                                        "ThreeOffersPlusBuyAll") std::string ConsecutiveOfferTemplate;
    DESCRIPTION("Should all offers be avaialble from the start?")
    KEY("allAvailableFromStart") REQUIRED TITLE("All Offers Available From Start") bool AllAvailableFromStart = false;
};
struct NoPrizeConfig {
    KEY("textureURL") TITLE("Creative Image URL") FORMAT(imageUrl) std::string TemplateTextureURL;
    KEY("buttonTextureURL") TITLE("Side map button URL") FORMAT(imageUrl) std::string ButtonTextureURL;
};
struct FinalPrize {
    KEY("identifier") TITLE("Prize Identifier") std::string Identifier;
    DESCRIPTION("Use this to override the value set in the No Prize section.")
    KEY("templateTextureURL") TITLE("Creative Image URL") FORMAT(imageUrl) std::string TemplateTextureURL;
    DESCRIPTION("Use this to override the value set in the No Prize section.")
    KEY("buttonTextureURL") TITLE("Side map button URL") FORMAT(imageUrl) std::string ButtonTextureURL;
};
struct PrizeConfig {
    DESCRIPTION("Setup multiple to loop them.")
    KEY("finalPrizes") TITLE("Final Prizes") std::vector<FinalPrize> FinalPrizes;
};
struct TemplateConfig {
    DESCRIPTION("Values for creatives. Use this when no final prize is set")
    KEY("noPrize") TITLE("NO PRIZE") offers::NoPrizeConfig NoPrizeConfig;
    DESCRIPTION("Prizes as final rewards when offer is completed")
    KEY("prize") TITLE("PRIZE") PrizeConfig Prize;
};
struct OfferConfig {
    KEY("title") TITLE("Title") std::string Title;
    DESCRIPTION("Unique Id within this feature Offers")
    KEY("analyticsId") REQUIRED TITLE("Analytics Id") std::string AnalyticsId;
    DESCRIPTION("Make this offer available from start regardless of the Consetive Offer purchasing flow.")
    KEY("availableFromStart") REQUIRED TITLE("Available From Start") bool AvailableFromStart = false;
    TITLE("Type of Special Offer")
    KEY("specialOfferType") REQUIRED SpecialOfferTypeEnum SpecialOfferType = SpecialOfferTypeEnum::IAP;
    KEY("priceReduction") REQUIRED TITLE("Discount percentage (without %)") std::string PriceReduction;
    TITLE("[IAP type only] The IAP identifier for the Sale Price")
    KEY("iapIdentifier") REQUIRED std::string IapIdentifier;
    TITLE("[Coin/Star type only] The Sale Price in Coins/Stars")
    KEY("coinOrStarPrice") REQUIRED std::string CoinOrStarPrice;
    TITLE("Do you want rewards to be automatically setup at runtime?")
    KEY("automaticRewardLayout") REQUIRED bool AutomaticRewardLayout = true;  // else the picture shows them
    TITLE("Toggle overlay once the offer is purchased?")
    KEY("useClaimedOverlay") REQUIRED bool UseClaimedOverlay = true;
    KEY("reward") REQUIRED TITLE("Rewards") ARRAYFORMAT(table) std::vector<ItemAmount> Reward;
    OfferPrice Price() const { return {SpecialOfferType, IapIdentifier, CoinOrStarPrice}; }
};
struct SCHEDULED("consecutive-offer") TITLE("🦊Tiered Offer")
    DESCRIPTION("Added Buy-All tiered offer") ConsecutiveOfferMetaData : FeatureMetaData {
    KEY("overview") REQUIRED TITLE("OVERVIEW") OverviewConfig Overview;
    KEY("template") REQUIRED TITLE("TEMPLATE") TemplateConfig Template;
    KEY("offers") REQUIRED TITLE("OFFERS") std::vector<OfferConfig> Offers;
};
struct CONFIG("ConsecutiveOffersConfig") ConsecutiveOffersConfig {
    DESCRIPTION(
        "This value is used when a scheduled feature uses multiple prizes, to avoid showing the same prize over and "
        "over.")
    KEY("MaxPrizeShownCount") REQUIRED TITLE("Max Prize Shown Count") int MaxPrizeShownCount = 0;
};

// ---- What the player has done ----

// What he has bought on either phone is bought.
struct ConsecutiveOffersInstanceCustomData : SpecialOfferInstanceCustomDataBase {
    KEY("purchasedOffers") std::vector<std::string> PurchasedOffers;  // in the order in which he bought them
    KEY("finalPrize") std::string FinalPrize;
    KEY("coins") bool IsPrizeInCoins = false;  // he has won it elsewhere meanwhile, and there is no other
    void MergeFromOther(const ConsecutiveOffersInstanceCustomData& newest, const ConsecutiveOffersInstanceCustomData*);
};
struct ConsecutiveOffersCustomData : SpecialOfferCustomData {
    KEY("ps") std::map<std::string, int> PrizesShown;  // how often each was promised
    KEY("nps") std::vector<std::string> NewPrizes;     // that he has yet to be shown on this phone
    void MergeFromOther(const ConsecutiveOffersCustomData& newest, const ConsecutiveOffersCustomData* last);
};
using ConsecutiveOffer =
    LiveFeature<ConsecutiveOfferMetaData, ConsecutiveOffersInstanceCustomData, ConsecutiveOffersCustomData>;
std::optional<Json> UpgradedChain(Json meta, int fromVersion);

// ---- The rules ----

struct ChainTemplate {
    const char* name;  // of its view too
    int offers;        // with the one that buys all
    bool hasFinalPrize, hasBuyAll;
    static const ChainTemplate* Find(const std::string& name);
};

// What can be had now.
std::vector<OfferStatus> StatusesOf(const ConsecutiveOfferMetaData& chain, const std::vector<std::string>& purchased);
bool HasMoreOffers(const ConsecutiveOfferMetaData& chain, const std::vector<std::string>& purchased);

// ---- In the game ----

struct EVENT("consecutiveOfferPrizeInfo", "SpecialOffers") DESCRIPTION(
    "This event is sent when the consecutive offer is activated. This include the information related to "
    "the final prize in the offer") ConsecutiveOfferPrizeInfoEvent : SpecialOfferBasicEvent {
    std::optional<std::string> PrizeId;  // Prize id used when using multiple final prizes.
    std::optional<int> PrizePosition;    // Prize id position in the prizes list when using multiple final prizes.
};

class ConsecutiveOffers final : public Offers {
public:
    ConsecutiveOffers(OfferServices& services, ConsecutiveOffer& live, Prizes& prizes)
        : Offers(services, live, "ConsecutiveOffers", "ConsecutiveOffers"), live(live), prizes(prizes) {}

    void UnlockNext();  // for who helps a player: the first offer that he could have counts as bought, in each chain

private:
    std::optional<OfferOverviewBase> OverviewOf(const std::string& id) const override;
    Pictures PicturesOf(const std::string& id) const override;
    std::string ProblemOf(const std::string& id) const override;
    std::optional<Sale> SaleOf(const std::string& id, const std::string& part) const override;
    SpecialOfferInstanceCustomDataBase* DataOf(const std::string& id) const override { return live.Data(id); }
    SpecialOfferCustomData& Type() const override { return live.Always(); }
    void Begun(const std::string& id) override { PromisePrize(id); }
    bool IsForSale(const Sale& sale) const override;
    bool CountSale(const std::string& id, const std::string& part) override;
    Routine<> ShowNews() override;
    Routine<bool> Show(std::string id, views::IViewPresentation& views) override;

    std::string PrizeOf(const std::string& id) const;  // empty: none
    std::string ChoosePrize(const ConsecutiveOfferMetaData& chain) const;
    std::vector<std::string> ProblemsOfOffers(const ConsecutiveOfferMetaData& chain) const;
    std::string ProblemOfPrize(const std::string& id, const ConsecutiveOfferMetaData& chain) const;
    void PromisePrize(const std::string& id);  // if there is one
    void RenewPromise(const std::string& id);
    void GivePrize(const std::string& id);
    void EndIfAllIsBought(const std::string& id);
    Routine<> ShowBought(Sale sale) const;
    ConsecutiveOfferView& CreateView(const std::string& id) const;
    void ShowPrizeOf(const std::string& id, const ConsecutiveOfferView& view, engine::Object& pivot) const;
    void ShowPrices(const ConsecutiveOfferView& view, const ConsecutiveOfferMetaData& chain) const;

    ConsecutiveOffer& live;
    Prizes& prizes;
    On merged{live.Changed, [this] {  // the last one may have been bought on his other phone
                  for (auto& id : live.IdsOn()) EndIfAllIsBought(id);
              }};
};

struct ConsecutiveOffersSystemBuilder : composition::SystemComposer {
    struct Needs {
        OfferServices& services;
        Prizes& prizes;
    } needs;
    ConsecutiveOffer live{
        needs.services.needs.features,
        SeveralOffers<ConsecutiveOffer>("consecutive-offer", 9, needs.services.config, UpgradedChain)};
    PROVIDES ConsecutiveOffers offers{needs.services, live, needs.prizes};
};

}  // namespace features::offers
