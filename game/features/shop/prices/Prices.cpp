#include "game/features/shop/prices/Prices.h"

#include "game/features/offers/consecutive-offers/ConsecutiveOffers.h"
#include "game/features/offers/endless-offer/EndlessOffer.h"
#include "game/features/offers/piggy-bank/PiggyBank.h"
#include "game/features/offers/special-offers/SpecialOffers.h"
#include "game/features/season/pass/SeasonData.h"
#include "game/features/shop/screen/ShopSlots.h"
#include "game/features/shop/store/Products.h"
#include "service/Schedule.h"
#include "service/Service.h"

namespace features::prices {

using namespace economy;

namespace {

// Gathers what costs money; all else is passed over.
class PriceList {
public:
    PriceList() {
        for (auto& product : Module<store::IAPConfig>("IAPConfig").InAppProducts)
            prices[product.Identifier] = product.Price;
    }
    template <class T> T Module(const char* name) const { return JsonSerializer::FromJson<T>(configuration[name]); }

    void Add(Sold one, const std::string& product) {
        if (!product.empty()) Add(std::move(one), offers::OfferPrice{.product = product});
    }
    void Add(Sold one) {
        one.worth = values.Of(one.goods);
        sold.push_back(std::move(one));
    }
    void Add(Sold one, const Purchase& purchase) {
        for (auto& reward : purchase.Rewards) one.goods.push_back({reward.ItemId, reward.Amount});
        if (auto* money = dynamic_cast<const IAPPurchase*>(&purchase)) Add(std::move(one), money->IAPIdentifier);
    }
    void Add(Sold one, const offers::OfferPrice& price, const offers::OfferPrice& before = {}) {
        using enum offers::SpecialOfferTypeEnum;
        if (price.type != IAP && price.type != Coins) return;
        one.inCoins = price.type == Coins;
        one.price = AmountOf(price);
        if (before.type == price.type) one.before = AmountOf(before);
        if (one.price <= 0)
            throw std::invalid_argument(
                fmt::format("{} {} needs a price: a product of the store, or coins in digits", one.where, one.what));
        Add(std::move(one));
    }
    std::vector<Sold> sold;

private:
    double AmountOf(const offers::OfferPrice& price) const {  // 0: it says none
        if (price.type != offers::SpecialOfferTypeEnum::IAP) {
            const auto coins = std::dynamic_pointer_cast<CoinPurchase>(price.ToPurchase());
            return coins ? coins->CoinPrice : 0;
        }
        if (price.product.empty()) return 0;
        const auto found = prices.find(price.product);
        if (found == prices.end()) throw std::invalid_argument(fmt::format("There is no product '{}'", price.product));
        return found->second;
    }

    const Json configuration = service::PackagedFiles("Configuration/configuration");
    const ItemValues values = Module<ItemValues>("ItemValues");
    std::map<std::string, double> prices;
};

// As its label shows it.
int Percent(const std::string& offer, const std::string& text) {
    if (text.find_first_not_of("0123456789") != text.npos)
        throw std::invalid_argument(
            fmt::format("{}: a discount has only digits, such as 50, but not '{}'", offer, text));
    return std::atoi(text.c_str());
}

void AddScheduled(PriceList& list, const std::string& name, const service::ScheduledFeature& feature) {
    if (feature.Type == "special-offer") {
        const auto offer = JsonSerializer::FromJson<offers::SpecialOfferMetaData>(feature.Meta);
        list.Add({.where = "Special offer",
                  .what = name,
                  .goods = offer.Rewards.Reward,
                  .discount = Percent(name, offer.Discount.PriceReduction)},
                 offer.PriceNow(), offer.PriceBefore());
    } else if (feature.Type == "consecutive-offer") {
        for (auto& offer : JsonSerializer::FromJson<offers::ConsecutiveOfferMetaData>(feature.Meta).Offers)
            list.Add({.where = "Chain of offers",
                      .what = fmt::format("{}, {}", name, offer.AnalyticsId),
                      .goods = offer.Reward,
                      .discount = Percent(name, offer.PriceReduction)},
                     offer.Price());
    } else if (feature.Type == "endless-offer") {
        const auto path = JsonSerializer::FromJson<offers::EndlessOfferMetaData>(feature.Meta);
        for (int i = 0; i < std::ssize(path.Tiers) + std::ssize(path.LoopingTiers); ++i)
            list.Add({.where = "Endless offer",
                      .what = fmt::format("{}, {}", name, i + 1),
                      .goods = path.TierAt(i)->Rewards},
                     path.TierAt(i)->Price());
    } else if (feature.Type == "season-pass") {
        const auto season = JsonSerializer::FromJson<season::SeasonPassMetadata>(feature.Meta);
        std::vector<ItemAmount> golden;
        for (auto& stage : season.Rewards) std::ranges::copy(stage.PremiumRewards.Items(), std::back_inserter(golden));
        list.Add({.where = "Season", .what = name, .goods = ItemAmount::GetMergedItems(golden)},
                 season.Ticket.IAPIdentifier);
    }
}

}  // namespace

std::vector<Sold> AllThatIsSold() {
    PriceList list;
    const auto slots = list.Module<shop::ShopViewConfig>("ShopViewConfig").ShopSlots;
    for (auto& pack : slots.SmallSlots.CoinPackSlots) list.Add({.where = "Shop", .what = pack.Id}, *pack.Purchase);
    for (auto& bundle : slots.BigSlots.BundleSlots.Bundles)
        list.Add({.where = "Shop", .what = bundle.Id}, *bundle.Purchase);
    for (auto& item : list.Module<ShopCatalogConfig>("ShopCatalogConfig").CatalogItems)
        list.Add({.where = "Elsewhere", .what = item.Identifier}, *item.Purchase);
    const auto pig = list.Module<piggy_bank::PiggyBankConfig>("PiggyBankConfig");
    list.Add({.where = "Piggy bank",
              .what = "with the least that it opens for",
              .goods = {{InventoryItem::Coin, pig.MinCoinsRequiredForPaidOpening}}},
             pig.InAppPurchaseIdentifier);
    for (auto& [name, feature] : service::PackagedFiles("Schedule/schedule").Entries())
        AddScheduled(list, name, JsonSerializer::FromJson<service::ScheduledFeature>(feature));
    std::ranges::stable_sort(list.sold, {}, [](auto& one) { return std::pair(one.inCoins, one.price); });
    return std::move(list.sold);
}

double CoinsForOneInShop(const std::vector<Sold>& all, const Sold& other) {
    if (other.inCoins) return 1;
    double best = 0;
    for (auto& one : all)
        if (one.where == "Shop" && one.IsCoinsOnly() && one.price <= other.price)
            best = std::max(best, one.CoinsForOne());
    return best;
}

std::string PricePage(const std::vector<Sold>& all) {
    std::string page =
        "| price | where | what | coins | worth | coins for one | saved |\n| --: | --- | --- | --: | --: | --: | --: "
        "|\n";
    for (auto& one : all) {
        const double usual = CoinsForOneInShop(all, one);
        page += fmt::format("| {} | {} | {} | {} | {:.0f} | {} | {} |\n",
                            one.inCoins ? fmt::format("{:.0f} coins", one.price) : fmt::format("{:.2f}", one.price),
                            one.where, one.what, ItemAmount::GetAmount(one.goods, InventoryItem::Coin), one.worth,
                            one.inCoins ? "" : fmt::format("{:.0f}", one.CoinsForOne()),
                            one.IsCoinsOnly() ? "" : fmt::format("{:.0f}%", 100 - 100 * usual / one.CoinsForOne()));
    }
    return page;
}

}  // namespace features::prices
