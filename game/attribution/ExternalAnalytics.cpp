#include "game/attribution/ExternalAnalytics.h"

#include "engine/device/Plugin.h"

namespace attribution {

On ExternalAnalyticsSystem::OnAdvertisement(std::function<void(const Json&)> shown) {
    engine::Plugin* ads = engine::Plugin::Find("AdMediation");
    if (!ads) return {};
    return On(ads->Told, [shown = std::move(shown)](const std::string& what, const Json& ad) {
        if (what == "impression") shown(ad);
    });
}

void ExternalAnalyticsSystem::TellAdvertisement(const Json& shown) const {
    outside.Track("ad_revenue", AdRevenueDTO{.AdPlatform = "AdMediation",
                                             .Revenue = shown["revenue"].Number(),
                                             .AdUnitId = shown["id"].Text(),
                                             .AdUnitName = shown["id"].Text(),
                                             .ImpressionId = shown["creative"].Text(),
                                             .NetworkName = shown["network"].Text(),
                                             .AdPlacementName = shown["space"].Text(),
                                             .AdType = shown["format"].Text()});
}

void ExternalAnalyticsSystem::PassOn(const analytics::LoggedEvent& event) const {
    const Json& facts = event.Parameters;
    if (event.Name == "coinsUsed") outside.Track("coins_used", -static_cast<int>(facts["AmountUsed"].Int()));
    if (event.Name == "levelStarted") outside.Track("mission_started");
    if (event.Name == "levelCompleted" && facts["LevelCollection"].Text() == "Main")
        TellProgress("level", static_cast<int>(facts["LevelNumber"].Int()), config->TrackedLevels);
    if (event.Name == "externalUserRegistered") outside.Track("user_registered", facts["AccountType"].Text());
    // What was bought on the web is none of the phone's store, and has no bundle.
    if (event.Name == "unvalidatedTransaction" && !facts["BundleIdentifier"].Text().empty()) TellPurchase(facts);
}

void ExternalAnalyticsSystem::TellPurchase(const Json& transaction) const {
    const double price = static_cast<double>(transaction["Price"].Int()) / 100;
    const InAppPurchaseDTO purchase{.Identifier = transaction["ProductId"].Text(),
                                    .Title = transaction["TransactionName"].Text(),
                                    .CurrencyCode = transaction["LocalCurrencyCode"].Text("USD"),
                                    .LocalPrice = transaction["LocalPrice"].Number(price),
                                    .TransactionId = transaction["TransactionId"].Text(),
                                    .TransactionReceipt = transaction["TransactionReceipt"].Text(),
                                    .TransactionSignature = transaction["TransactionSignature"].Text()};
    outside.Track("in_app_purchase", purchase);
    if (std::exchange(state->HasBought, true)) return;
    state.Save();
    outside.Track("first_purchase", purchase);
}

void ExternalAnalyticsSystem::TellProgress(const std::string& what, int number, const TrackedValues& tracked) const {
    constexpr int day = 86400;
    if (!config->Enabled) return;
    outside.Track(what + "_completed", number);
    auto has = [number](const std::vector<int>& numbers) { return std::ranges::count(numbers, number) > 0; };
    if (has(tracked.Values)) outside.Track(fmt::format("{}_completed_{}", what, number));
    if (needs.installed.GetSecondsSinceFirstInstall() < day && has(tracked.InFirst24Hours))
        outside.Track(fmt::format("{}_completed_24h_{}", what, number));
}

}  // namespace attribution
