#include "game/features/shop/store/Products.h"

#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace features::store {

std::string GetIdentifierPrefix(const std::string& bundleIdentifier, const std::string& store) {
    const bool namesStore = !store.empty() && bundleIdentifier.ends_with(store);
    return (namesStore ? bundleIdentifier.substr(0, bundleIdentifier.rfind('.')) : bundleIdentifier) + ".iap.";
}

std::string InAppProductCorvaneInfo::FullIdentifier(const std::string& identifier) {
    if (identifier.empty()) return {};
    return GetIdentifierPrefix(platform::SystemInfo::GetPackageName(), platform::SystemInfo::GetStore()) + identifier;
}

void Products::UpdateFromConfig(const IAPConfig& config) {
    if (config.InAppProducts.empty()) return;
    std::vector<InAppProduct> updated;
    for (auto& info : config.InAppProducts) {
        const std::string id = info.FullIdentifier();
        const auto known = std::ranges::find(products, id, &InAppProduct::Identifier);
        const auto twice = std::ranges::find(updated, id, &InAppProduct::Identifier);
        InAppProduct product{info, known == products.end() ? std::nullopt : known->StoreInfo};
        if (twice == updated.end()) {
            updated.push_back(std::move(product));
        } else {
            *twice = std::move(product);
        }
    }
    products = std::move(updated);
    isUpToDate = isUpToDate && std::ranges::all_of(products, [](auto& one) { return one.StoreInfo.has_value(); });
}

void Products::UpdateFromStoreInfo(const std::vector<ProductStoreInfo>& infos) {
    const auto find = [&](const InAppProduct& product) {
        return std::ranges::find(infos, product.Identifier(), &ProductStoreInfo::ProductIdentifier);
    };
    // A store that knows none of them is not in order: what it has told before holds.
    if (std::ranges::all_of(products, [&](auto& product) { return find(product) == infos.end(); })) return;
    isUpToDate = true;
    for (auto& product : products) {
        const auto found = find(product);
        const bool isKnown = found != infos.end(), isForSale = isKnown && !found->FormattedPrice.empty();
        product.StoreInfo = isForSale ? std::optional(*found) : std::nullopt;
        if (!isKnown) Log::Warning("IAP", "The store doesn't sell {}", product.Identifier());
        isUpToDate &= isForSale || !isKnown;  // its price may still come
    }
    StoreProductsUpdated.Raise();
}

const InAppProduct* Products::GetProductFromIdentifier(const std::string& full) const {
    const auto found = std::ranges::find(products, full, &InAppProduct::Identifier);
    return found == products.end() || !found->StoreInfo ? nullptr : &*found;
}

std::string Products::GetFormattedPrice(const std::string& full) const {
    const auto found = std::ranges::find(products, full, &InAppProduct::Identifier);
    if (found == products.end()) return "-";
    if (found->StoreInfo) return found->StoreInfo->FormattedPrice;
    return found->CorvaneInfo.FormattedPrice.empty() ? "-" : found->CorvaneInfo.FormattedPrice;
}

}  // namespace features::store
