/*
 * Hands advertising revenue and the player's consent to a plugin of the platform. Revenue arrives
 * through the event that the constructor subscribes to and leaves by LogEvent under another name;
 * consent comes in through SetConsent, which GetConsentFromCmp translates into named grants.
 * Without the plugin, both are still logged but go nowhere.
 */
#include "game/attribution/AnalyticsSdk.h"

#include "engine/types/Tables.h"
#include "game/foundation/Logging.h"

namespace attribution {

static const Category category = "AnalyticsSdk";

AnalyticsSdk::AnalyticsSdk(ExternalAnalytics& outside)
    : plugin(engine::Plugin::Find("org.corvane.analyticssdk.AnalyticsSdkPlugin")),
      tracked(outside.Tracked, [this](const std::string& name, const ExternalAnalytics::Value& value) {
          // Both must fit, the name and the kind of value; get_if gives null for another kind.
          const auto* ad = std::get_if<AdRevenueDTO>(&value);
          if (name != "ad_revenue" || !ad) return;
          LogEvent("ad_impression", Json::Object{{"ad_platform", ad->AdPlatform},
                                                 {"ad_source", ad->NetworkName},
                                                 {"ad_unit_name", ad->AdUnitName},
                                                 {"ad_format", ad->AdType},
                                                 {"value", ad->Revenue},
                                                 {"currency", ad->CurrencyCode}});
      }) {}

// Of {"value": 0.5, "count": 3, "unit": ""} just "value" is sent. The other two are logged as
// ignored, and the event still goes out.
void AnalyticsSdk::LogEvent(const std::string& name, const Json& parameters) const {
    Log::Info(category, "Sending {}", name);
    Json taken = Json::Object{};
    for (auto& [key, value] : parameters.Entries()) {
        const bool isText = !value.Text().empty();
        if (isText || (value.IsNumber() && !value.IsInt())) {
            Log::Info(category, "Setting parameter {} of type {} to {}", key, isText ? "STRING" : "DOUBLE",
                      isText ? value.Text() : value.Write());
            taken[key] = value;
        } else {
            Log::Info(category, "Ignoring parameter {} due to unhandled type", key);
        }
    }
    if (plugin) plugin->Call("logEvent", name, taken);
}

void AnalyticsSdk::SetConsent(const platform::UserConsent& consent) const {
    Json told = Json::Object{};
    std::string text;
    for (auto& [type, granted] : GetConsentFromCmp(consent)) {
        // The enumerator's own name becomes the key that the plugin gets, so renaming one changes
        // what is sent.
        const auto name = TypeOf<ConsentType>.NameOf(static_cast<int64_t>(type));
        told[name] = granted;
        text += fmt::format("{}: {}, ", name, granted ? "Granted" : "Denied");
    }
    Log::Info(category, "GoogleUserMessagingPlatformOnOnUserConsent -> User consent received {}", text);
    if (plugin) plugin->Call("setConsent", told);
}

// Storage for analytics is granted whatever the player has answered; the other three follow his
// consent.
std::map<ConsentType, bool> GetConsentFromCmp(const platform::UserConsent& consent) {
    return {{ConsentType::ANALYTICS_STORAGE, true},
            {ConsentType::AD_STORAGE, consent.IsGranted(1)},
            {ConsentType::AD_USER_DATA, consent.MayUseData()},
            {ConsentType::AD_PERSONALIZATION, consent.MayPersonalizeAds()}};
}

}  // namespace attribution
