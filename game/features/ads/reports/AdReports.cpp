#include "game/features/ads/reports/AdReports.h"

#include "engine/base/Digest.h"
#include "game/foundation/JsonSerializer.h"

namespace features::ads {

static const char* NameOf(AdFormat format) {
    return format == AdFormat::RewardedVideo ? "RewardedVideo" : "Interstitial";
}

void AdReports::TellOffer(const FilmOffer& film) {
    isOfferedMoves |= film.Place == "OutOfMoves";
    Json::Array rewards;
    for (auto& [item, amount] : film.Gifts) rewards.push_back(Json::Object{{"Type", item}, {"Amount", amount}});
    AdPlacementDisplayedEvent event;
    event.AdFormat = NameOf(AdFormat::RewardedVideo);
    event.Location = film.Place;
    event.Rewards = Json(rewards).Write();
    event.TransactionId = transactions[film.Place] = engine::NewUuid();
    needs.analytics.LogEvent(event);
}

template <class E> E AdReports::About(const AdInfo& ad) const {
    E event;
    event.AdFormat = NameOf(ad.Format);
    event.MediationName = "AdMediation";
    event.AdUnitId = ad.AdUnitIdentifier;
    event.NetworkName = ad.NetworkName;
    if constexpr (std::is_base_of_v<AdFailureEvent, E>) {
        event.ErrorCode = ad.ErrorCode;
        event.ErrorMessage = ad.ErrorMessage;
    }
    if constexpr (std::is_base_of_v<AdImpressionEvent, E>) {
        event.Location = ad.Placement;
        event.UniqueIdentifier = ad.CreativeId;
        if (auto known = transactions.find(ad.Placement); known != transactions.end())
            event.TransactionId = known->second;
    }
    return event;
}

void AdReports::Tell(AdEvent what, const AdInfo& ad) {
    auto& analytics = needs.analytics;
    switch (what) {
        case AdEvent::Requested:
            return analytics.LogEvent(About<AdRequestEvent>(ad));
        case AdEvent::Loaded: {
            auto event = About<AdLoadSucceededEvent>(ad);
            event.Revenue = ad.Revenue;
            event.LoadTimeMs = ad.LoadTimeMs;
            return analytics.LogEvent(event);
        }
        case AdEvent::LoadError:
            return analytics.LogEvent(About<AdLoadFailedEvent>(ad));
        case AdEvent::OpenError:
            return analytics.LogEvent(About<AdFailedToShowEvent>(ad));
        case AdEvent::Clicked:
            return analytics.LogEvent(About<AdClickedEvent>(ad));
        case AdEvent::Opened:
            startedAt = engine::Clock::RealTime();
            isSeen = ad.Format == AdFormat::Interstitial;
            return analytics.LogEvent(About<AdImpressionStartedEvent>(ad));
        case AdEvent::Rewarded:
            isSeen = true;
            return;
        case AdEvent::ImpressionRevenue: {
            auto event = About<AdImpressionRevenueEvent>(ad);
            event.Revenue = ad.Revenue;
            return analytics.LogEvent(event);
        }
        case AdEvent::Closed: {
            auto event = About<AdImpressionCompletedEvent>(ad);
            event.WatchDurationSeconds = engine::Clock::RealTime() - startedAt;
            if (!isSeen) event.ForceCloseReason = "ForceClose";
            analytics.LogEvent(event);
            transactions.erase(ad.Placement);
        }
    }
}

void AdReports::TellRules() const {
    using Rules = AdConfigurationProvider::ActiveConfigurationData;
    const persistence::DeviceRecord<Rules> told{needs.storage, "Ads", "ActiveAdConfiguration"};
    const Rules now = needs.rules.GetActive();
    if (told.Load() == now) return;
    told.Save(now);
    ActiveAdConfigurationChangedEvent event;
    event.ConfigName = now.ConfigName;
    event.RewardedVideoLevelBucketName = now.RewardedVideosRuleId;
    event.InterstitialLevelBucketName = now.InterstitialsRuleId;
    event.BannerLevelBucketName = now.BannersRuleId;
    needs.analytics.LogEvent(event);
}

}  // namespace features::ads
