/*
 * Finds out how the player came to the game and reports events, revenue and consent to the
 * attribution service. The service's answers reach AttributionSdkComponent as strings, become JSON
 * there and are raised as events; Attribution hears these, keeps the origin, collects invitations
 * and raises events of its own. In the other direction, its methods call the plugin in `sdk`,
 * which is null until Start has run, and Start waits for the consent to be known.
 * AttributionSystem passes the results on to targeting and analytics.
 */
#include "game/attribution/Attribution.h"

#include "engine/base/Files.h"
#include "engine/device/Plugin.h"
#include "engine/scene/Object.h"
#include "game/attribution/ShareLink.h"
#include "game/backend/Backend.h"
#include "game/foundation/Constants.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace attribution {

using engine::Plugin;
using platform::SystemInfo;

static const Category category = "Attribution";

// ---- What the service tells ----

static std::optional<std::string> TextOf(const Json& value) {
    // Null stays "not told", which differs from an empty text. What is no text is written as JSON,
    // so true becomes "true".
    if (value.IsNull()) return std::nullopt;
    return value.IsText() ? value.Text() : value.Write();
}

PersistableAttribution PersistableAttribution::Read(const Json& data) {
    return {.Network = TextOf(data["network"]),
            .Adgroup = TextOf(data["adgroup"]),
            .Campaign = TextOf(data["campaign"]),
            .AfChannel = TextOf(data["af_channel"]),
            .AfSub1 = TextOf(data["af_sub1"]),
            .AfContent = TextOf(data["af_content"]),
            .AfCampaign = TextOf(data["af_campaign"]),
            .AfMedium = TextOf(data["af_medium"]),
            .MediaSource = TextOf(data["media_source"]),
            .DeepLinkValue = TextOf(data["deep_link_value"]),
            .IsFirstLaunch = TextOf(data["is_first_launch"]),
            .DeepLinkSub1 = TextOf(data["deep_link_sub1"])};
}

// What of it says how the player came stands in the log.
static PersistableAttribution ReadOrigin(const Json& data) {
    // Pointers to the fields let one loop log them; one that wasn't told is logged as empty.
    PersistableAttribution told = PersistableAttribution::Read(data);
    for (auto [name, value] : {std::pair("Network", &told.Network),
                               {"Campaign", &told.Campaign},
                               {"AfSub1", &told.AfSub1},
                               {"DeepLinkValue", &told.DeepLinkValue},
                               {"IsFirstLaunch", &told.IsFirstLaunch},
                               {"DeepLinkSub1", &told.DeepLinkSub1}})
        Log::Debug(category, "{}: {}", name, value->value_or(""));
    return told;
}

// A link may come as an object or as the text of one. Text that holds no JSON object, such as a
// plain address, gives null.
static Json Unpack(const Json& value) {
    if (!value.IsText()) return value;
    const auto unpacked = JsonSerializer::ParseText(value.Text());
    return unpacked && unpacked->IsObject() ? *unpacked : Json();
}

// Brings up to three layers onto one level. Where a key stands in several, the later take wins:
// the outermost layer beats the innermost, and that beats the middle one. From {"a": 1,
// "deepLink": "{\"a\": 2, \"b\": 3}"} comes {"a": 1, "b": 3}.
Json FlattenDeepLink(const Json& told) {
    constexpr auto wrapped = "deepLink";
    Json flat = Json::Object{};
    auto take = [&](const Json& from) {
        for (auto& [key, value] : from.Entries())
            if (key != wrapped) flat[key] = value;
    };
    const Json& link = told[wrapped];
    const Json unpacked = Unpack(link);
    // Text that isn't an object is kept as it came. A warning is due just where it looks like
    // JSON, for a plain address is nothing unusual here.
    if (link.IsText() && unpacked.IsNull()) {
        flat["raw_deeplink"] = link;
        if (Trim(link.Text()).starts_with('{')) Log::Warning(category, "What a link brings is no valid JSON");
    }
    take(unpacked);
    take(Unpack(unpacked[wrapped]));
    take(told);
    return flat;
}

// Unreadable data and JSON that is no object both give null, so the callers need one test. An
// empty object is not null and goes through.
static Json ReadObject(const std::string& data) {
    const auto told = JsonSerializer::ParseText(data);
    return told && told->IsObject() ? *told : Json();
}

// `what` serves the log alone. Listeners don't hear of data that can't be read.
void AttributionSdkComponent::TellOrigin(const char* what, const Event<const Json&>& event, const std::string& data) {
    Log::Debug(category, "{} {}", what, data);
    const Json told = ReadObject(data);
    if (told.IsNull()) return Log::Warning(category, "Attribution Callback Success: Conversion data is null");
    for (auto& [key, value] : told.Entries())
        Log::Debug(category, "Attribution Callback Success: Key: {} Value: {}", key, TextOf(value).value_or(""));
    event.Raise(told);
}

void AttributionSdkComponent::onDeepLinking(std::string data) {
    const Json told = ReadObject(data);
    if (told.IsNull()) return Log::Warning(category, "OnDeepLinkReceived: DeepLinkEventsArgs is null");
    // Data without a status count as a link that was found.
    const std::string status = told["status"].Text("FOUND");
    if (status == "FOUND") return Linked.Raise(told);
    Log::Warning(category, "OnDeepLinkReceived - Deep link {}: {}", status == "NOT_FOUND" ? "not found error" : "error",
                 told["error"].Text());
}

// An empty link is raised too, so the listener has to expect one.
void AttributionSdkComponent::onInviteLinkGenerated(std::string link) {
    Log::Debug(category, "onInviteLinkGenerated {}", link);
    InviteLinkGenerated.Raise(link);
}

void AttributionSdkComponent::onOpenStoreLinkGenerated(std::string link) {
    Log::Debug(category, "onOpenStoreLinkGenerated {}", link);
}

void AttributionSdkComponent::Fail(const char* what, const std::string& error) {
    Log::Error(category, "{} {}", what, error);
}

void AttributionSdkComponent::onPurchaseInfo(std::string info) {
    Log::Debug(category, "Purchase connector: info (length): {}", info.size());  // it may hold the receipt
}

void AttributionSdkComponent::onPurchaseError(std::string error) {
    Log::Debug(category, "Purchase connector: {}", error);
}

// ---- The service ----

Attribution::Attribution(const AttributionSdkConfig& config, ILocalStorage& storage, ExternalAnalytics& outside,
                         platform::UserMessagingPlatform& consent)
    : consent(consent),
      mediation(config.MediationNetwork),
      scheme(config.UriScheme + "://invite"),
      shortLinkDomain(config.ShortLinkDomain),
      stored(storage, "MobileMeasurementPartner", "Attribution"),
      known(stored.Load()) {
    // An empty key switches the service off: nothing is subscribed and `sdk` stays null, yet the
    // attribution stored earlier can still be read. A key of mere blanks is taken for a mistake
    // and throws.
    if (config.DevKey.empty()) return;
    if (Trim(config.DevKey).empty()) throw std::invalid_argument("DevKey is missing");
    if (!Trim(config.AppId).starts_with("id")) throw std::invalid_argument("AppId missing or missing prefix id");
    if (consent.IsInitialized()) Start(config);
    // The first change starts the service if that hasn't happened above; later ones just tell the
    // new consent. The lambda holds a copy of config, since it may run long after the
    // constructor's argument is gone.
    consentChanged = On(consent.Changed, [this, config] { sdk ? TellConsent() : Start(config); });
    tracked = On(outside.Tracked,
                 [this](const std::string& name, const ExternalAnalytics::Value& value) { Forward(name, value); });
}

void Attribution::Start(const AttributionSdkConfig& config) {
    constexpr int longestWait = 300;  // seconds
    Log::Debug(category, "InitializeSDK");
    // From here on the methods that test `sdk` do their work.
    sdk = Plugin::Find("Attribution");
    // The listeners are in place before "init" hands the object's name to the plugin, so an early
    // answer isn't lost.
    Hear(engine::Object::Create(AttributionSdkComponent::objectName).Add<AttributionSdkComponent>());
    sdk->Call("setDebug", config.IsDebug);
    sdk->Call("setSandbox", config.UseUninstallSandbox);
    sdk->Call("init", config.DevKey, std::string(Trim(config.AppId)), std::string(AttributionSdkComponent::objectName));
    sdk->Call("waitForTrackingAnswer", longestWait);
    // The consent has to be told before "start", so that the service doesn't begin without it.
    TellConsent();
    sdk->Call("observePurchases", "GooglePlay", config.IsDebug);
    sdk->Call("setInviteTemplate", config.LinkTemplateId);
    if (!config.BrandedDomains.empty())
        sdk->Call("setDomains", fmt::format("{}", fmt::join(config.BrandedDomains, ",")));
    sdk->Call("start");
}

// Needs `sdk` to be set. If the player withdraws his consent to the use of data, the next call
// sends an empty customer id in place of the device's.
void Attribution::TellConsent() const {
    const platform::UserConsent allowed = consent.GetUserConsent();
    sdk->Call("setConsent", allowed.MayUseData(), allowed.MayPersonalizeAds());
    sdk->Call("collectId", allowed.MayUseData());
    sdk->Call("setCustomerId", allowed.MayUseData() ? SystemInfo::GetDeviceId() : "");
}

void Attribution::Hear(AttributionSdkComponent& component) {
    heard.emplace_back(component.Converted, [this](const Json& data) {
        // Kept and saved before anything is raised, so a listener who then asks for the
        // attribution gets the new one.
        known = ReadOrigin(data);
        Log::Debug(category, "Received attribution, verify user invite info and forwarding to listeners.");
        stored.Save(known);
        AddInviteOf(known);
        AttributionChanged.Raise();
    });
    heard.emplace_back(component.Opened, [this](const Json& data) {
        // Opening the game by a link can bring an invitation, but leaves the known origin and the
        // stored one alone.
        const PersistableAttribution told = ReadOrigin(data);
        Log::Debug(category, "Received AppOpenAttribution, verifying user invite info.");
        AddInviteOf(told);
    });
    heard.emplace_back(component.Linked, [this](const Json& data) {
        // The values may lie in an inner layer, so they are looked up after flattening. Since the
        // case is ignored, "Invite" is an invitation too.
        const Json link = FlattenDeepLink(data);
        Log::Debug(category, "OnDeepLinkReceived: This is a {} deep link",
                   link["is_deferred"].Bool() ? "deferred" : "direct");
        Log::Debug(category, "Received deeplink, forwarding to listeners.");
        if (engine::ToLower(link["deep_link_value"].Text()) == "invite")
            AddInvite(TextOf(link["deep_link_sub1"]).value_or(""));
        DeepLinkReceived.Raise(link);
    });
    heard.emplace_back(component.InviteLinkGenerated, [this](const std::string& link) {
        if (!link.empty()) Log::Debug(category, "Generated user invite link: {}", link);
        // The texts come from `sharing`, which GenerateUserInviteLink has filled when it asked for
        // the link.
        ShareLink(link, sharing.ReferralLinkMessageTitle, sharing.ReferralLinkMessage);
    });
}

// AfSub1 carries the profile id of the one who invites; GenerateUserInviteLink puts it there.
void Attribution::AddInviteOf(const PersistableAttribution& origin) {
    const std::string by = origin.AfSub1.value_or("");
    Log::Debug(category, "HasUserInvite (check for PersistableAttribution): {}", by.empty() ? "False" : "True");
    if (!by.empty()) Log::Debug(category, "Attribution contains user invite info.");
    AddInvite(by);
}

// Stored first and then raised, so that HearInvites can hand it to those who come later. Ids
// aren't compared: one that arrives with the conversion data and again with a deep link is told
// twice.
void Attribution::AddInvite(const std::string& by) {
    if (by.empty()) return;
    Log::Debug(category, "Adding pending user invite for user profile ID: {}", by);
    invites.push_back(by);
    UserInvited.Raise(by);
}

On Attribution::HearInvites(const std::function<void(const std::string& by)>& hear) {
    // Copied before subscribing: an invitation that arrives while the earlier ones are told
    // reaches `hear` through the event, once, and can't disturb the loop by making `invites` grow.
    const std::vector<std::string> earlier = invites;
    On later(UserInvited, hear);
    for (auto& by : earlier) hear(by);
    return later;
}

// Empty as long as the service hasn't started; AttributionSystem::Tell relies on that to leave the
// id out.
std::string Attribution::UserId() const { return sdk ? sdk->Call<std::string>("ownId") : ""; }

void Attribution::GenerateUserInviteLink(const DeepLinkParams& params) {
    if (!sdk) return;
    // The link comes back later through InviteLinkGenerated, which needs the title and message
    // from here.
    sharing = params;
    // The profile id goes in twice, since there are two ways back: AddInviteOf reads af_sub1, and
    // the handler of deep links reads deep_link_sub1.
    const Json asked = Json::Object{{"af_sub1", params.ProfileId},
                                    {"af_dp", scheme},
                                    {"deep_link_value", "invite"},
                                    {"deep_link_sub1", params.ProfileId}};
    std::vector<std::string> pairs;
    for (auto& [key, value] : asked.Entries()) pairs.push_back(fmt::format("[{}, {}]", key, value.Text()));
    Log::Debug(category, "Generating user invite link with parameters: {}", fmt::join(pairs, ", "));
    Log::Debug(category, "Using User Referral Link: {}", params.UserReferralLink);
    // The & belongs to `form` alone; `domain` is a string of its own. With the short domain "sl",
    // "team.sl/Ab1" has ".sl/" at 4, so the id begins at 8: "Ab1". The search ignores the case,
    // but the id is cut from the original and keeps its own.
    const std::string &form = params.UserReferralLink, domain = "." + engine::ToLower(shortLinkDomain) + "/";
    const size_t at = shortLinkDomain.empty() ? form.npos : engine::ToLower(form).find(domain);
    // With nothing behind the slash there is no id, and the template set before stays.
    if (at != form.npos && at + domain.size() < form.size()) {
        const std::string id = form.substr(at + domain.size());
        Log::Debug(category, "The invitation takes the form '{}'", id);
        sdk->Call("setInviteTemplate", id);
    } else {
        Log::Debug(category, "It names no form of its own: the present one stays");
    }
    sdk->Call("makeInviteLink", asked);
}

// `method` is the name of the plugin's method, passed on as it is.
void Attribution::Promote(const char* method, const std::string& game) const {
    if (sdk) sdk->Call(method, game, "cross-promotion");
}

// Purchases it finds by itself.
void Attribution::Forward(const std::string& name, const ExternalAnalytics::Value& value) const {
    // What is tracked before the service has started is dropped, not kept for later.
    if (!sdk || name.empty() || name == "in_app_purchase") return;
    const auto* ad = std::get_if<AdRevenueDTO>(&value);
    const auto* purchase = std::get_if<InAppPurchaseDTO>(&value);
    // Revenue has its own call to the plugin, so this name doesn't reach "logEvent", even with a
    // value of the wrong kind.
    if (name == "ad_revenue") {
        if (ad) ForwardRevenue(*ad);
        return;
    }
    Json values = Json::Object{};
    // Of a first purchase just the product is told; without purchase data nothing is sent.
    if (name == "first_purchase") {
        if (!purchase) return;
        values["product_id"] = purchase->Identifier;
    } else if (ad || purchase) {
        // The event still goes out after this warning, but with no values.
        Log::Warning(category, "[Client Error]: Event object for event {} is not primitive", name);
    }
    // A variant holds one kind at a time, so at most one of these four applies. The value is sent
    // as text: the whole number 5 becomes "5".
    if (auto* isTrue = std::get_if<bool>(&value)) values["value"] = TrueOrFalse(*isTrue);
    if (auto* whole = std::get_if<int64_t>(&value)) values["value"] = std::to_string(*whole);
    if (auto* number = std::get_if<double>(&value)) values["value"] = fmt::format("{}", *number);
    if (auto* text = std::get_if<std::string>(&value)) values["value"] = *text;
    sdk->Call("logEvent", name, values);
}

// Forward has tested `sdk` before it calls this; there is no test here.
void Attribution::ForwardRevenue(const AdRevenueDTO& ad) const {
    Log::Info(category, "Log ad revenue: AD_UNIT: {}, AD_TYPE: {}, PLACEMENT: {}, REVENUE: {}, CURRENCY: {}",
              ad.AdUnitId, ad.AdType, ad.AdPlacementName, ad.Revenue, ad.CurrencyCode);
    sdk->Call("logAdRevenue", ad.NetworkName, mediation, ad.CurrencyCode, ad.Revenue,
              Json(Json::Object{{"ad_unit", ad.AdUnitId}, {"ad_type", ad.AdType}, {"placement", ad.AdPlacementName}}));
}

// ---- The system ----

AttributionSdkConfig AttributionSystem::ConfigOfThisBuild() {
    // Fields not named here keep the defaults of AttributionSdkConfig.
    AttributionSdkConfig config{.DevKey = Constants::ATTRIBUTION_DEV_KEY,
                                .AppId = Constants::ATTRIBUTION_APP_ID,
                                .ShortLinkDomain = Constants::ATTRIBUTION_SHORT_LINK_DOMAIN};
    // An empty constant leaves the list empty, and Start then sends no "setDomains".
    if (const std::string& branded = Constants::ATTRIBUTION_BRANDED_DOMAIN; !branded.empty())
        config.BrandedDomains = {branded};
    return config;
}

void AttributionSystem::Tell() {
    // Asked when the parameters are needed, not now, since the attribution may arrive much later.
    // A player without a campaign counts as "Organic".
    needs.targeting.RegisterTargetingParametersProvider([this]() -> Json {
        return Json::Object{{"userAcquisitionChannel", attribution.GetAttribution().Campaign.value_or("Organic")}};
    });
    needs.analytics.RegisterDecorator<analytics::TransactionIds>([this](analytics::TransactionIds& event) {
        // An id that is empty leaves the event's field untouched. The advertising id below also
        // needs the player's permission for tracking.
        if (const std::string id = attribution.UserId(); !id.empty()) event.MobileMeasurementPartnerId = id;
        if (const std::string id = SystemInfo::GetAdvertisingId(); !id.empty() && SystemInfo::GetAdTrackingEnabled())
            event.AdvertisingId = id;
    });
}

// Gives a text for reading, one line a field; what isn't known stays empty behind its name.
std::string ShowAttribution(const Attribution& attribution) {
    const PersistableAttribution& known = attribution.GetAttribution();
    std::string text;
    for (auto [name, value] : {std::pair("AdGroup", &known.Adgroup),
                               {"Campaign", &known.Campaign},
                               {"ClickLabel", &known.ClickLabel},
                               {"Creative", &known.Creative},
                               {"Network", &known.Network}})
        text += fmt::format("Attribution {}: {}\n", name, value->value_or(""));
    return text + JsonSerializer::Encode(known);  // all else that is kept
}

}  // namespace attribution
