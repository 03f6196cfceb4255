#pragma once

// Where players come from: an outside service knows which advertisement or invitation has led to this installation. The
// game tells it of milestones (ExternalAnalytics.h), hears of links by which players come, and makes such links.
//
//     On invited = attribution.HearInvites([](const std::string& by) { … });
//
// It runs only in builds that have an account there (ATTRIBUTION_DEV_KEY). It begins once it is known whether the player must
// agree to that, and collects nothing about him before he has.

#include "engine/device/Plugin.h"
#include "engine/scene/Component.h"
#include "game/analytics/TransactionIds.h"
#include "game/attribution/ExternalAnalytics.h"
#include "game/backend/Endpoint.h"
#include "game/platform/UserMessagingPlatform.h"

namespace attribution {

// As the service tells it: texts that are missing were not told.
struct PersistableAttribution {
    using Text = std::optional<std::string>;
    KEY("network") Text Network;
    KEY("adgroup") Text Adgroup;
    KEY("campaign") Text Campaign;
    KEY("creative") Text Creative;
    KEY("clickLabel") Text ClickLabel;
    KEY("af_channel") Text AfChannel;
    KEY("af_sub1") Text AfSub1;  // who has invited the player
    KEY("af_content") Text AfContent;
    KEY("af_campaign") Text AfCampaign;
    KEY("af_medium") Text AfMedium;
    KEY("af_media_source") Text MediaSource;
    KEY("af_deep_link_value") Text DeepLinkValue;
    KEY("is_first_launch") Text IsFirstLaunch;
    KEY("deep_link_sub1") Text DeepLinkSub1;

    static PersistableAttribution Read(const Json& conversionData);
};

// All that is known of a link, however deep the service has wrapped it. What stands outside holds.
Json FlattenDeepLink(const Json& told);

struct DeepLinkParams {
    std::string ProfileId;         // whose invitation it is
    std::string UserReferralLink;  // names the form of the link; or nothing
    std::string ReferralLinkMessageTitle = "Join me!", ReferralLinkMessage = "Join me in the game!";
};

// Hears the service's messages on a scene object of its own name.
class COMPONENT() AttributionSdkComponent : public engine::Component {
public:
    static constexpr auto objectName = "AttributionConversionListener";
    Event<const Json&> Converted, Opened, Linked;
    Event<const std::string&> InviteLinkGenerated;

    HANDLER void onConversionDataSuccess(std::string data) { TellOrigin("onConversionDataSuccess", Converted, data); }
    HANDLER void onAppOpenAttribution(std::string data) { TellOrigin("onAppOpenAttribution", Opened, data); }
    HANDLER void onDeepLinking(std::string data);
    HANDLER void onInviteLinkGenerated(std::string link);
    HANDLER void onOpenStoreLinkGenerated(std::string link);
    HANDLER void onConversionDataFail(std::string error) { Fail("onConversionDataFail", error); }
    HANDLER void onAppOpenAttributionFailure(std::string error) { Fail("onAppOpenAttributionFailure", error); }
    HANDLER void onInviteLinkGeneratedFailure(std::string error) { Fail("onInviteLinkGeneratedFailure", error); }
    // What the service has found out about a purchase that it has seen by itself.
    HANDLER void onPurchaseInfo(std::string info);
    HANDLER void onPurchaseError(std::string error);

private:
    static void TellOrigin(const char* what, const Event<const Json&>& event, const std::string& data);
    static void Fail(const char* what, const std::string& error);
};

struct AttributionSdkConfig {
    std::string DevKey;  // none: the service is not used
    std::string AppId;
    std::string MediationNetwork = "AdMediation";
    std::string LinkTemplateId, UriScheme;
    std::string ShortLinkDomain;  // behind it stands the form of a link
    std::vector<std::string> BrandedDomains;
    bool IsDebug = false;  // it writes more into the phone's log, and takes purchases for tries
    bool UseUninstallSandbox = false;
};

class Attribution {
public:
    Attribution(const AttributionSdkConfig& config, ILocalStorage& storage, ExternalAnalytics& outside,
                platform::UserMessagingPlatform& consent);

    Event<> AttributionChanged;
    const PersistableAttribution& GetAttribution() const { return known; }
    std::string UserId() const;  // the service's own; empty if it does not run

    Event<const Json&> DeepLinkReceived;    // see FlattenDeepLink
    Event<const std::string&> UserInvited;  // by whom
    // The same, and at once for those that came earlier in this run.
    On HearInvites(const std::function<void(const std::string& by)>& hear);

    void GenerateUserInviteLink(const DeepLinkParams& params);  // and offers to send it

    // Another game of ours, by its id there.
    void PromotionShown(const std::string& game) const { Promote("logCrossPromotionImpression", game); }
    void PromotionClicked(const std::string& game) const { Promote("openCrossPromotion", game); }

private:
    void Start(const AttributionSdkConfig& config);
    void TellConsent() const;
    void Promote(const char* method, const std::string& game) const;
    void Hear(AttributionSdkComponent& component);
    void AddInvite(const std::string& by);
    void AddInviteOf(const PersistableAttribution& origin);
    void Forward(const std::string& name, const ExternalAnalytics::Value& value) const;
    void ForwardRevenue(const AdRevenueDTO& ad) const;

    engine::Plugin* sdk = nullptr;  // once it runs
    const platform::UserMessagingPlatform& consent;
    const std::string mediation, scheme, shortLinkDomain;
    const persistence::DeviceRecord<PersistableAttribution> stored;
    PersistableAttribution known;
    std::vector<std::string> invites;
    DeepLinkParams sharing;
    On tracked, consentChanged;
    std::vector<On> heard;
};

struct AttributionSystem : composition::SystemComposer {
    struct Needs {
        ExternalAnalytics& outside;
        ILocalStorage& storage;
        backend::TargetingParameters& targeting;
        analytics::IAnalytics& analytics;
        platform::UserMessagingPlatform& consent;
    } needs;
    PROVIDES Attribution attribution{ConfigOfThisBuild(), needs.storage, needs.outside, needs.consent};
    composition::Step tells{[this] { Tell(); }};

    static AttributionSdkConfig ConfigOfThisBuild();
    void Tell();
};

COMMAND("ShowPersistableAttributionCache",
        "Prints internal data: which advertisement or invitation the player came by") std::string
ShowAttribution(const Attribution& attribution);

}  // namespace attribution
