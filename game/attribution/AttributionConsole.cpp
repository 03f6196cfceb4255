/*
 * Console commands that play the attribution service in both directions: some send made-up events
 * to the plugin, others hand made-up messages to the game. Most messages go as JSON text to the
 * handlers of AttributionSdkComponent, so the reading of them is tried too. TriggerInvite passes
 * that by and raises the invitation event itself. The commands that deliver a message return an
 * empty text once it is handed over, or a reason if there is nobody to take it.
 */
#include "game/attribution/AttributionConsole.h"

#include "engine/base/Digest.h"
#include "engine/scene/Scene.h"
#include "game/attribution/Attribution.h"
#include "game/foundation/Constants.h"
#include "game/foundation/Texts.h"

namespace attribution {

// Goes straight to the plugin and not through ExternalAnalytics, so listeners of Tracked hear
// nothing of these events.
static void Send(const std::string& event, const Json& values) {
    engine::Plugin::Find("Attribution")->Call("logEvent", event, values);
}

std::string LogConfiguration() {
    // Asked of the build and not of the running Attribution, so it needs neither the service to
    // have begun nor the player's consent.
    const AttributionSdkConfig config = AttributionSystem::ConfigOfThisBuild();
    if (config.DevKey.empty()) return "The configuration is not available";
    // No more than the first two characters of the key are printed, enough to tell one key from
    // another.
    return fmt::format("Attribution\nDevKey: {}…\nAppId: {}\nLinkTemplateId: {}\nUriScheme: {}\nIsDebug: {}",
                       config.DevKey.substr(0, 2), config.AppId, config.LinkTemplateId, config.UriScheme,
                       TrueOrFalse(config.IsDebug));
}

void SendEvent() { Send("test_event", Json::Object{}); }
void SendEventWithProperty() { Send("test_event", Json::Object{{"dummy", "value"}}); }

// The price travels as text, "1.00" and not 1. Both ids are new on each call, so two tries do not
// look like one purchase told twice.
static void Emulate(const char* price) {
    Send("af_purchase", Json::Object{{"productId", "org.corvane.skyloft.pack1"},
                                     {"title", "Test Pack"},
                                     {"transactionId", engine::NewUuid()},
                                     {"af_currency", "USD"},
                                     {"af_revenue", price},
                                     {"af_receipt_id", engine::NewUuid()}});
}
void EmulatePurchase() { Emulate("1.00"); }
void EmulatePurchase2() { Emulate("10.00"); }

void EmulateAdRevenue() {
    engine::Plugin::Find("Attribution")
        ->Call("logAdRevenue", "DummyNetwork", "Test", "USD", 0.04,
               Json(Json::Object{
                   {"ad_unit", engine::NewUuid()}, {"ad_type", "Interstitial"}, {"placement", "TestPlacement"}}));
}

// ---- What the service tells ----

static std::string Tell(void (AttributionSdkComponent::*message)(std::string), const Json& data,
                        const char* withoutListener) {
    // Looked up anew on each call, as the component may not be in the scene.
    auto* listener = engine::Scene::FindFirst<AttributionSdkComponent>();
    if (!listener) return withoutListener;
    (listener->*message)(data.Write());
    // Empty says that the handler was called, not that the game could use the data: the handlers
    // return nothing.
    return {};
}

std::string TestDeeplinkCallback() { return TestUserInviteDeeplink("00000000-0000-4000-8000-000000000001"); }

std::string TestUserInviteDeeplink(const std::string& profileId) {
    const std::string scheme = Constants::GAME_URL_SCHEME;
    const std::string opened = fmt::format(
        "{0}://?af_deeplink=true&af_dp={0}%3A%2F%2F&af_qr=true&af_reengagement_window=30d&af_sub1={1}&af_xp=referral&"
        "campaign=friends&deep_link_sub1={1}&deep_link_value=invite&is_retargeting=true&media_source=User_invite&"
        "shortlink=bemyfriendagain&source_caller=ui",
        scheme, profileId);
    const Json link = Json::Object{{"af_dp", scheme + "://"},
                                   {"media_source", "User_invite"},
                                   {"scheme", scheme},
                                   {"link", opened},
                                   {"deep_link_sub1", profileId},
                                   {"deep_link_value", "invite"},
                                   {"af_sub1", profileId},
                                   {"path", ""},
                                   {"af_xp", "referral"},
                                   {"host", ""},
                                   {"campaign", "friends"},
                                   {"source_caller", "ui"},
                                   {"af_qr", "true"},
                                   {"is_deferred", false}};
    // The link is put in as written text, not as an object, so FlattenDeepLink has to parse a
    // second time.
    return Tell(&AttributionSdkComponent::onDeepLinking,
                Json::Object{{"deepLink", link.Write()}, {"status", "FOUND"}, {"is_deferred", false}},
                "Could not access onDeepLinkReceived event handler");
}

// The inviter stands in af_sub1 here, whereas the deep link above names him in deep_link_sub1 as
// well.
static Json Conversion(const std::string& profileId) {
    return Json::Object{{"campaign", "test_campaign"}, {"af_sub1", profileId}, {"af_status", "Non-organic"}};
}
std::string TriggerConversion(const std::string& profileId) {
    return Tell(&AttributionSdkComponent::onConversionDataSuccess, Conversion(profileId),
                "Unable to trigger conversion callback: listener not available");
}
std::string TriggerAppOpen(const std::string& profileId) {
    return Tell(&AttributionSdkComponent::onAppOpenAttribution, Conversion(profileId),
                "Unable to trigger open attribution callback: listener not available");
}

std::string TriggerInvite(Attribution& attribution, const std::string& profileId) {
    // Raising an event that has no handlers would pass unnoticed, so that case is reported first.
    if (!attribution.UserInvited.HasHandlers()) return "Unable to trigger invite received: listener not available";
    attribution.UserInvited.Raise(profileId);
    return {};
}

}  // namespace attribution
