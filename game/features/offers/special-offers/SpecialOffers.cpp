#include "game/features/offers/special-offers/SpecialOffers.h"

#include "engine/assets/Resources.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/SharedViews.h"
#include "game/views/TimerLabel.h"

namespace features::offers {

// ---- What the service says ----

OfferPrice SpecialOfferMetaData::PriceBefore() const {
    const bool isMoney = Overview.SpecialOfferType == SpecialOfferTypeEnum::IAP;
    const std::string& product = isMoney ? OldPrice.IapPriceBefore : OldPrice.CoinOrStarPriceBeforeAsIAP;
    if (isMoney || !product.empty()) return {SpecialOfferTypeEnum::IAP, product, ""};
    return {Overview.SpecialOfferType, "", OldPrice.CoinOrStarPriceBefore};
}

std::optional<Json> UpgradedSpecialOffer(Json metaData, int from) {
    if (from < 0 || from == 3) return std::nullopt;  // what was older can't be shown any more
    if (from == 6)
        for (auto [part, now, before] : {std::tuple("Overview", "analyticsId", "AnalyticsId"),
                                         {"Overview", "notificationDisplayName", "NotificationDisplayName"},
                                         {"Overview", "textureURL", "TextureURL"},
                                         {"Overview", "buttonTextureURL", "SideMapButtonTextureURL"},
                                         {"Rewards", "automaticRewardLayout", "AutomaticRewardLayout"},
                                         {"Rewards", "reward", "OfferEntryRewardConfig"}})
            CopyRenamed(metaData, part, now, before);
    if (from == 9) metaData["PurchaseCount"]["Amount"] = 1;
    return metaData;
}

// ---- In the game ----

std::optional<OfferOverviewBase> SpecialOffers::OverviewOf(const std::string& id) const {
    const auto meta = live.Meta(id);
    return meta ? std::optional<OfferOverviewBase>(meta->Overview) : std::nullopt;
}

Offers::Pictures SpecialOffers::PicturesOf(const std::string& id) const {
    const auto& overview = live.Meta(id)->Overview;
    return {overview.TextureURL, overview.ButtonTextureURL};
}

std::optional<Offers::Sale> SpecialOffers::SaleOf(const std::string& id, const std::string&) const {
    const auto meta = live.Meta(id);
    if (!meta) return std::nullopt;
    return Sale{.offer = id,
                .price = meta->PriceNow(),
                .rewards = meta->Rewards.Reward,
                .tag = "SpecialOffer_" + meta->Overview.AnalyticsId};
}

std::string SpecialOffers::ProblemOf(const std::string& id) const {
    const auto meta = live.Meta(id);
    const auto before = meta->PriceBefore();
    const bool isMoney = meta->Overview.SpecialOfferType == SpecialOfferTypeEnum::IAP;  // else it is only left out
    const bool isOldPriceWrong = isMoney && !before.product.empty() && !services.ProblemOf(before).empty();
    return Joined({services.ProblemOf(meta->Rewards.Reward), services.ProblemOf(meta->PriceNow()),
                   isOldPriceWrong ? "Invalid iapIdentifier for old price" : ""});
}

void SpecialOffers::Begun(const std::string& id) {
    live.Data(id)->PurchasesLeft = std::max(live.Meta(id)->PurchaseCount.Amount, 1);
    live.Save();
}

bool SpecialOffers::CountSale(const std::string& id, const std::string&) { return --live.Data(id)->PurchasesLeft < 1; }

static std::string PurchasesLeft(int count) { return L::Format("{0} left", count); }

SpecialOfferView& SpecialOffers::CreateView(const std::string& id) const {
    const auto meta = live.Meta(id);
    const bool isOnButton = meta->Overview.SpecialOfferTemplate == SpecialOfferTemplate::PricePositionOnBuyButton;
    auto& view = engine::Create<SpecialOfferView>(isOnButton ? "SpecialOffers/SpecialOfferPricePositionOnBuyButtonView"
                                                             : "SpecialOffers/SpecialOfferPricePositionToTheRightView");
    const bool isFree = meta->Overview.SpecialOfferType == SpecialOfferTypeEnum::Free;
    const auto& discount = meta->Discount.PriceReduction;
    const int left = live.Data(id)->PurchasesLeft;
    view.GetObject().name = "SpecialOfferView_" + meta->Overview.AnalyticsId;
    view.Parameters = {id};
    const auto picture = services.Picture(meta->Overview.TextureURL);
    if (picture) view.texture->SetTexture(picture);  // what can't be read leaves the usual one
    view.title->SetText(L::Get(meta->Overview.NotificationDisplayName));
    view.dismissButton->SetActive(meta->Overview.ShowDismissButton);
    const std::string buy = isFree ? L::Get("FREE") : L::Get("Buy Now");
    if (view.buyNow) meta->BuyNow.Show(*view.buyNow, meta->BuyNow.ShowLabel ? buy : "");
    ShowPrices(view, *meta);
    view.priceReduction->SetActive(!discount.empty());
    meta->Discount.Show(*view.priceReductionLabel, discount.empty() ? "" : "-" + L::Format("{0}%", discount));
    view.timeLeft->GetObject().SetActive(meta->Timer.ShowLabel);
    meta->Timer.Colour(*view.timeLeft->timeLeftLabel);
    view.timeLeft->Setup(static_cast<float>(live.SecondsLeft(id)), {.TimeFormatOptions = DetailedDaysFormatting});
    view.purchaseCounter->SetActive(meta->PurchaseCount.Amount > 0);
    meta->PurchaseCount.Show(*view.purchasesLeft, PurchasesLeft(left));
    if (isFree && view.sale)
        view.sale->transform.SetLocalPosition(view.sale->transform.LocalPosition() * Vec3(0, 1, 1));
    if (meta->Rewards.AutomaticRewardLayout || !picture)
        RewardLayout::Create(services.needs.inventory, meta->Rewards.Reward, *view.rewardLayoutPivot);
    return view;
}

void SpecialOffers::ShowPrices(SpecialOfferView& view, const SpecialOfferMetaData& offer) const {
    const bool isFree = offer.Overview.SpecialOfferType == SpecialOfferTypeEnum::Free;
    offer.NewPrice.Show(*view.priceNew, isFree && view.buyNow ? "" : services.TextOf(offer.PriceNow()));
    const auto before = offer.PriceBefore();
    const bool isThereOne = !before.product.empty() || !before.coinsOrStars.empty();
    const bool wasDearer = !isFree && isThereOne && services.ProblemOf(before).empty();
    offer.OldPrice.Show(*view.priceOld, wasDearer ? services.TextOf(before) : "");
}

Routine<bool> SpecialOffers::Show(std::string id, views::IViewPresentation& views) {
    const Sale sale = *SaleOf(id, "");
    auto& made = CreateView(id);
    Handle<SpecialOfferView> view = &made;
    const bool hasWayOut = live.Meta(id)->Overview.ShowDismissButton;
    const std::string name = made.title->text, words = AlsoBrings ? AlsoBrings(AnalyticsIdOf(id)) : "";
    std::optional<Sale> bought;
    bool hasTried = false;
    std::shared_ptr<void> counters;  // wait for what he has bought
    const auto close = [&] {
        if (view && !view->IsClosing()) view->Close();
    };
    On accepted{made.Accepted, [&] {
                    hasTried = true;
                    IsOn(id) ? Sell(sale) : close();
                }};
    On dismissed{made.Dismissed, close};
    On priced{services.PricesTold(), [&, offer = live.Meta(id)] {
                  if (view) ShowPrices(*view, *offer);
              }};
    On sold{Sold, [&](const Sale& latest) {
                if (latest.offer != id) return;
                bought = latest;
                counters = std::move(notShownYet);
                close();
            }};
    On changed{live.Changed, [&] {  // his other phone has bought it, or he can't pay and has no other way out
                   if (!IsSelling() && (!IsOn(id) || (hasTried && !hasWayOut))) close();
                   if (IsOn(id) && view) view->purchasesLeft->SetText(PurchasesLeft(live.Data(id)->PurchasesLeft));
               }};
    co_await views.ShowViewAndWait(made);
    if (bought && !bought->isLate) {
        co_await services.needs.bought.Show(bought->rewards);
        if (!words.empty()) co_await views::Tell(views, name, words);
    }
    co_return bought.has_value();
}

}  // namespace features::offers
