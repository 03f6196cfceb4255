/*
 * Offers commands to look at and try out advertisements by hand. They work on the network, the
 * rules or the plugin handed over or looked up at the call, and keep no state of their own. Those
 * that have something to answer return it as text and mostly log the same text, as an error if the
 * wish could not be met. Requests and showings just get going here; how they went is asked for
 * with another command, such as the one for readiness or for the latest one shown.
 */
#include "game/features/ads/reports/AdsConsole.h"

#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace features::ads {

static const Category category = "Ads Mediation";

// The log has it too, for who looks at what happened on somebody's phone.
static std::string Say(std::string text) {
    // Passes the text through, so that one expression can both log and answer.
    Log::Debug(category, "{}", text);
    return text;
}
static std::string Complain(std::string text) {
    Log::Error(category, "{}", text);
    return text;
}

// Sums up the rules that hold now. A format without a rule shows "---", so that a gap is seen as
// such. Both parts are logged one by one and returned as one text.
std::string ShowConfiguration(AdConfigurationProvider& rules) {
    const auto active = rules.GetActive();
    const auto orNone = [](const std::string& rule) { return rule.empty() ? "---" : rule; };
    const std::string name = "Configuration name: " + active.ConfigName;
    const std::string details = fmt::format(
        "Configuration details: \nRewarded Video RuleId: {} ({} placements)\nInterstitial RuleId: {}\n"
        "Banner RuleId: {}",
        orNone(active.RewardedVideosRuleId), rules.NumberOfActivePlaces(), orNone(active.InterstitialsRuleId),
        orNone(active.BannersRuleId));
    for (auto& text : {name, details}) Log::Info("Ads", "{}", text);
    return name + "\n" + details;
}

void InitializeAdMediations(AdNetwork& network) { network.Start(); }

// Does nothing, and says nothing, until the mediation is initialized. The plugin itself has to
// exist, as the result of Find is used unchecked.
static void OpenDebugger(const char* which) {
    auto& ads = *engine::Plugin::Find("AdMediation");
    if (ads.Call<bool>("isInitialized")) ads.Call("openDebugger", which);
}
void LaunchMediationDebugger() { OpenDebugger("mediation"); }
void ValidateAdVerification() {
    // It is the mediation that must be initialized, though the call goes to another plugin.
    if (!engine::Plugin::Find("AdMediation")->Call<bool>("isInitialized")) return;
    try {
        engine::Plugin::Find("AdVerification")->Call("validate");
    } catch (const std::runtime_error& error) {  // of the service itself
        // A failed check ends in the log and not with the caller; exceptions of other kinds still
        // pass through.
        Log::Error("AdVerification", "AdVerification Android validation failed: {}", error.what());
    }
}
void LaunchCreativeDebugger() { OpenDebugger("creative"); }

static const char* NameOf(AdFormat format) {
    return format == AdFormat::Interstitial ? "interstitial" : "rewarded video";
}

// Starts a showing and returns at once: an empty text means that it was started, not that it was
// seen to the end. If nothing is ready, the complaint is returned and no fiber is begun.
static std::string Show(AdNetwork& network, AdFormat format, std::string place) {
    if (!network.IsReady(format))
        return Complain(format == AdFormat::Interstitial ? "Interstitial is not ready to be shown."
                                                         : "Rewarded video is not ready to be shown.");
    // The fiber lives on after this function, so the place is moved into its own parameter and
    // nothing is captured. The network goes in by reference and has to outlive the showing.
    FiberCtrl::Pool.Run(
        [](this auto, AdNetwork& ads, AdFormat which, std::string where) -> Routine<> {
            co_await ads.Show(which, std::move(where));
        }(network, format, std::move(place)),
        false);
    return {};
}

static std::string AboutLatest(AdNetwork& network, AdFormat format) {
    // Empty until something of this format was shown, which gets a text of its own.
    const auto latest = network.Latest(format);
    return latest ? fmt::format("Network: {}\nAuctionId: {}", latest->NetworkName, latest->CreativeId)
                  : fmt::format("No {} shown this session!", NameOf(format));
}
// The same text either way; what differs is whether it is logged as an answer or as an error.
static std::string TellOfLatest(AdNetwork& network, AdFormat format) {
    return network.Latest(format) ? Say(AboutLatest(network, format)) : Complain(AboutLatest(network, format));
}
static std::string IsReady(AdNetwork& network, AdFormat format, const char* name) {
    return Say(fmt::format("{} Ready? {}", name, TrueOrFalse(network.IsReady(format))));
}

// Returns nothing, as loading takes its time; IsInterstitialReady tells later whether it has
// worked.
void RequestInterstitial(AdNetwork& network) { network.Request(AdFormat::Interstitial); }
std::string IsInterstitialReady(AdNetwork& network) { return IsReady(network, AdFormat::Interstitial, "Interstitial"); }
// "Debug" is the place that such a showing goes under, which keeps it apart from places in the
// game.
std::string ShowInterstitial(AdNetwork& network) { return Show(network, AdFormat::Interstitial, "Debug"); }
std::string ShowLastShownInterstitialInfo(AdNetwork& network) { return TellOfLatest(network, AdFormat::Interstitial); }

void RequestRewardedVideo(AdNetwork& network) { network.Request(AdFormat::RewardedVideo); }
std::string IsRewardedVideoReady(AdNetwork& network) {
    return IsReady(network, AdFormat::RewardedVideo, "Rewarded Video");
}
std::string ShowRewardedVideo(AdNetwork& network) { return Show(network, AdFormat::RewardedVideo, "Debug"); }
// Takes the place as it is typed, without checking that it is configured.
std::string ShowRewardedVideoWithPlacement(AdNetwork& network, const std::string& placementName) {
    return Show(network, AdFormat::RewardedVideo, placementName);
}
std::string ShowLastShownRewardedVideoInfo(AdNetwork& network) {
    return TellOfLatest(network, AdFormat::RewardedVideo);
}

void ToggleHasConsentedBefore(platform::UserMessagingPlatform& platform) {
    // Each call turns it over, so a second one restores what was there.
    platform.IsTakenAsAsked = !platform.IsTakenAsAsked;
}

}  // namespace features::ads
