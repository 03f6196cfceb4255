/*
 * Turns the game's own analytics events into milestones for outside services. PassOn receives each
 * logged event, takes the facts it needs from the JSON and tracks them under an outside name;
 * events it does not know are ignored. Finished chapters of the main story come to TellProgress
 * directly, by the same path as levels. The one thing remembered is whether the player has ever
 * bought, which both kinds of purchase set and which keeps first_purchase from being told again.
 */
#include "game/attribution/ExternalAnalytics.h"

#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "game/analytics/TransactionIds.h"

namespace attribution {

void ExternalAnalyticsSystem::TellAdvertisement(const Json& shown) const {
    // No currency is set, so the default "USD" of AdRevenueDTO holds for the revenue.
    outside.Track("ad_revenue", AdRevenueDTO{.AdPlatform = shown["Mediation"].Text(),
                                             .Revenue = shown["Revenue"].Number(),
                                             .AdUnitId = shown["AdUnitId"].Text(),
                                             .AdUnitName = shown["AdUnitId"].Text(),
                                             .ImpressionId = shown["CreativeID"].Text(),
                                             .NetworkName = shown["AdNetwork"].Text(),
                                             .AdPlacementName = shown["Placement"].Text(),
                                             .AdType = shown["Format"].Text()});
}

void ExternalAnalyticsSystem::PassOn(const analytics::LoggedEvent& event) const {
    const Json& facts = event.Parameters;
    // Spending is told as a negative number: 50 coins used become -50.
    if (event.Name == "coinsUsed") outside.Track("coins_used", -static_cast<int>(facts["AmountUsed"].Int()));
    if (event.Name == "levelStarted") outside.Track("mission_started");
    // Each attempt that has ended counts, whatever the names say.
    const bool isLevelOver =
        event.Name == "levelCompleted" || event.Name == "levelFailed" || event.Name == "levelAbandoned";
    if (isLevelOver && facts["LevelCollection"].Text() == "Mainleveldatabase")
        TellProgress("level", static_cast<int>(facts["LevelNumber"].Int()), config->TrackedLevels);
    if (event.Name == "externalUserRegistered") outside.Track("user_registered", facts["AccountType"].Text());
    if (event.Name == "adImpressionRevenue") TellAdvertisement(facts);
    const bool isOfTheStore = facts["IAPProvider"].Text() == analytics::phonesStore;
    if (event.Name != "unvalidatedTransaction") return;
    if (isOfTheStore) {
        TellPurchase(facts);
    } else if (facts["Price"].Int() > 0) {  // on the web: his next purchase is not his first
        // Nothing is told outside about a web purchase; only the flag is set. A price of zero, or
        // none, leaves it alone.
        state->HasBought = true;
        state.Save();
    }
}

void ExternalAnalyticsSystem::TellPurchase(const Json& transaction) const {
    // The price is in hundredths: 499 becomes 4.99. It serves as LocalPrice if the transaction has
    // none.
    const double price = static_cast<double>(transaction["Price"].Int()) / 100;
    const std::string& name = transaction["TransactionName"].Text();
    constexpr std::string_view kind = "IAP - ";
    const InAppPurchaseDTO purchase{.Identifier = transaction["ProductId"].Text(),
                                    .Title = name.starts_with(kind) ? name.substr(kind.size()) : name,
                                    .CurrencyCode = transaction["LocalCurrencyCode"].Text("USD"),
                                    .LocalPrice = transaction["LocalPrice"].Number(price),
                                    .TransactionId = transaction["TransactionId"].Text(),
                                    .TransactionReceipt = transaction["TransactionReceipt"].Text(),
                                    .TransactionSignature = transaction["TransactionSignature"].Text()};
    outside.Track("in_app_purchase", purchase);
    // Sets the flag and reads its old value in one step, so a returning buyer leaves here. It is
    // saved before first_purchase is told: should the game end in between, the event is lost
    // rather than told twice.
    if (std::exchange(state->HasBought, true)) return;
    state.Save();
    outside.Track("first_purchase", purchase);
}

void ExternalAnalyticsSystem::TellProgress(const std::string& what, int number, const TrackedValues& tracked) const {
    // Silences the general event too, for levels and chapters alike, but not the other milestones.
    if (!config->Enabled) return;
    outside.Track(what + "_completed", number);
    auto has = [number](const std::vector<int>& numbers) { return Contains(numbers, number); };
    if (has(tracked.Values)) outside.Track(fmt::format("{}_completed_{}", what, number));
    // The two lists are independent: a number found only in this one gets the first-day event
    // without the plain numbered one. At exactly one day it is too late.
    if (needs.installed.GetSecondsSinceFirstInstall() < oneDay && has(tracked.InFirst24Hours))
        outside.Track(fmt::format("{}_completed_24h_{}", what, number));
}

}  // namespace attribution
