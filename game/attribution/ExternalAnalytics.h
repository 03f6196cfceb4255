#pragma once

// A few milestones interest services outside as well, such as the one that tells which advertisement a player came from.
// They are told by name, and each service takes what it wants:
//
//     outside.Track("ad_revenue", AdRevenueDTO{.Revenue = 0.02});
//     On told{outside.Tracked, [](const std::string& name, const ExternalAnalytics::Value& value) { … }};
//
// Most of them are events that the game tells anyway; ExternalAnalyticsSystem passes those on.

#include "game/analytics/Analytics.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/persistence/Saved.h"
#include "game/platform/Install.h"
#include "game/story/StoryEvents.h"

namespace attribution {

struct AdRevenueDTO {
    std::string AdPlatform, CurrencyCode = "USD";
    double Revenue = 0;
    std::string AdUnitId, AdUnitName, ImpressionId, NetworkName, AdPlacementName, AdType;
};

// For a service that wants all of it: JsonSerializer::ToJson.
struct InAppPurchaseDTO {
    KEY("Identifier") std::string Identifier;
    KEY("Title") std::string Title;
    KEY("CurrencyCode") std::string CurrencyCode;
    KEY("LocalPrice") double LocalPrice = 0;
    KEY("TransactionId") std::string TransactionId;
    KEY("TransactionReceipt") std::string TransactionReceipt;
    KEY("TransactionSignature") std::string TransactionSignature;
};

class ExternalAnalytics {
public:
    using Value = std::variant<std::monostate, bool, int64_t, double, std::string, AdRevenueDTO, InAppPurchaseDTO>;
    Event<const std::string&, const Value&> Tracked;
    void Track(const std::string& name, const Value& value = {}) const { Tracked.Raise(name, value); }
};

// Which levels and chapters have an event of their own.
struct TrackedValues {
    DESCRIPTION("Human number values.")
    KEY("values") std::vector<int> Values;
    DESCRIPTION("Completed in the first 24 hours after install.")
    KEY("inFirst24Hours") TITLE("Completed In First 24 Hours") std::vector<int> InFirst24Hours;
};
struct CONFIG("ExternalAnalyticsProgressionEventsConfig") ExternalAnalyticsProgressionEventsConfig {
    KEY("enabled") bool Enabled = false;  // Kill switch
    DESCRIPTION("Completed levels.")
    KEY("completedLevels") TITLE("Tracked Levels") TrackedValues TrackedLevels;
    DESCRIPTION("Completed chapters.")
    KEY("completedChapters") TITLE("Tracked Chapters") TrackedValues TrackedChapters;
};

struct RECORD("externalAnalytics") ExternalAnalyticsState {
    KEY("b") bool HasBought = false;
    void MergeFromOther(const ExternalAnalyticsState& newest, const ExternalAnalyticsState*) {
        HasBought |= newest.HasBought;
    }
};

struct ExternalAnalyticsSystem : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        story::StoryEvents& story;
        platform::InstallTime& installed;
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
    } needs;
    PROVIDES ExternalAnalytics outside;
    const ConfigGetter<ExternalAnalyticsProgressionEventsConfig> config =
        needs.configuration.GetConfiguration<ExternalAnalyticsProgressionEventsConfig>();
    const persistence::Saved<ExternalAnalyticsState> state{needs.settings};
    On told{needs.analytics.EventLogged, [this](const analytics::LoggedEvent& event) { PassOn(event); }};
    On chapter{needs.story.ChapterCompleted, [this](const std::string& storyline, int number) {
                   if (storyline == "Main") TellProgress("chapter", number, config->TrackedChapters);
               }};

    void TellAdvertisement(const Json& shown) const;
    void PassOn(const analytics::LoggedEvent& event) const;
    void TellPurchase(const Json& transaction) const;
    void TellProgress(const std::string& what, int number, const TrackedValues& tracked) const;
};

}  // namespace attribution
