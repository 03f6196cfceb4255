/*
 * Keeps the list of products for sale, joined from two sources: the configuration says which there
 * are, the store gives title and price. Either may be updated at any time, and what is known from
 * the other is carried over. Products that leave the configuration stay findable until the store
 * next gives a usable answer. Listeners are told only when something a player can see has changed.
 */
#include "game/features/shop/store/Products.h"

#include "engine/base/Collections.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace features::store {

std::string GetIdentifierPrefix(const std::string& bundleIdentifier, const std::string& store) {
    // A store's name at the end of the bundle identifier is cut off with its dot: "a.b.play" with
    // the store "play" gives "a.b.iap.", but "a.b.play.iap." with another.
    const bool namesStore = !store.empty() && bundleIdentifier.ends_with(store);
    return (namesStore ? bundleIdentifier.substr(0, bundleIdentifier.rfind('.')) : bundleIdentifier) + ".iap.";
}

std::string InAppProductCorvaneInfo::FullIdentifier(const std::string& identifier) {
    // Empty stays empty, else the bare prefix would pass for an identifier.
    if (identifier.empty()) return {};
    return GetIdentifierPrefix(platform::SystemInfo::GetPackageName(), platform::SystemInfo::GetStore()) + identifier;
}

void Products::UpdateFromConfig(const IAPConfig& config) {
    if (config.InAppProducts.empty()) return;
    std::vector<InAppProduct> before = std::exchange(products, {});
    // The dropped ones join the search, so a product that returns to the configuration has its
    // store details again at once.
    std::ranges::move(std::exchange(dropped, {}), std::back_inserter(before));
    for (auto& info : config.InAppProducts) {
        const std::string id = info.FullIdentifier();
        const auto known = std::ranges::find(before, id, &InAppProduct::Identifier);
        const auto twice = std::ranges::find(products, id, &InAppProduct::Identifier);
        InAppProduct product{info, known == before.end() ? std::nullopt : known->StoreInfo};
        // Of two entries with one identifier the later wins, but in the earlier one's place.
        if (twice == products.end()) {
            products.push_back(std::move(product));
        } else {
            *twice = std::move(product);
        }
    }
    for (auto& product : before)
        if (product.StoreInfo && !Contains(products, product.Identifier(), &InAppProduct::Identifier))
            dropped.push_back(std::move(product));
    // This can only take the mark away: a new product without store details makes the list out of
    // date.
    isUpToDate = isUpToDate && std::ranges::all_of(products, [](auto& one) { return one.StoreInfo.has_value(); });
}

static auto WhatIsShown(const std::optional<ProductStoreInfo>& info) {
    static const ProductStoreInfo none;
    const ProductStoreInfo& shown = info ? *info : none;
    return std::tie(shown.Title, shown.CurrencyCode, shown.FormattedPrice, shown.Price);
}

void Products::UpdateFromStoreInfo(const std::vector<ProductStoreInfo>& infos) {
    const auto latest = std::views::reverse(infos);  // if it tells of one twice
    const auto find = [&](const InAppProduct& product) {
        return std::ranges::find(latest, product.Identifier(), &ProductStoreInfo::ProductIdentifier);
    };
    // A store that knows none of them is not in order: what it has told before holds.
    if (std::ranges::all_of(products, [&](auto& product) { return find(product) == latest.end(); })) return;
    isUpToDate = true;
    // Letting go of dropped products is news as well, since their prices can no longer be found.
    bool isNews = !std::exchange(dropped, {}).empty();
    for (auto& product : products) {
        const auto found = find(product);
        const bool isKnown = found != latest.end(), isForSale = isKnown && !found->FormattedPrice.empty();
        // An entry without a price counts as not for sale, and earlier details are removed too.
        const auto before = std::exchange(product.StoreInfo, isForSale ? std::optional(*found) : std::nullopt);
        isNews |= WhatIsShown(before) != WhatIsShown(product.StoreInfo);
        if (!isKnown) Log::Warning("IAP", "The store doesn't sell {}", product.Identifier());
        // A product unknown to the store doesn't hold the list back; one listed without a price
        // does.
        isUpToDate &= isForSale || !isKnown;  // its price may still come
    }
    if (isNews) StoreProductsUpdated.Raise();  // while a price is missing the store is asked again and again
}

const InAppProduct* Products::Find(const std::string& full) const {
    // Current products come before dropped ones. The pointer leads into these lists, so it must
    // not be kept across an update.
    for (auto* list : {&products, &dropped})
        if (const auto found = std::ranges::find(*list, full, &InAppProduct::Identifier); found != list->end())
            return &*found;
    return nullptr;
}

const InAppProduct* Products::GetProductFromIdentifier(const std::string& full) const {
    auto* product = Find(full);
    return product && product->StoreInfo ? product : nullptr;
}

std::string Products::GetFormattedPrice(const std::string& full) const {
    auto* product = Find(full);
    if (!product) return "-";
    // The store's price goes first, then the configured one, and "-" if there is neither.
    if (product->StoreInfo) return product->StoreInfo->FormattedPrice;
    return product->CorvaneInfo.FormattedPrice.empty() ? "-" : product->CorvaneInfo.FormattedPrice;
}

}  // namespace features::store
