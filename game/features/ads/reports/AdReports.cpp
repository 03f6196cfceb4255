/*
 * Turns offers, network events and rule changes into analytics events. TellOffer opens a
 * transaction under the film's place, About and TellStart copy from it, and TellEnd takes it out,
 * so that offer, start and end can be joined by one id. Tell sorts the network's events.
 * `startedAt`, `isSeen` and `isGivenUp` carry the state of a film or interstitial from its start
 * to its end; opening or closing a banner leaves them alone.
 */
#include "game/features/ads/reports/AdReports.h"

#include "engine/base/Digest.h"
#include "game/foundation/JsonSerializer.h"

namespace features::ads {

// Whatever is neither film nor banner is called Interstitial; a format added later would be too.
static const char* NameOf(AdFormat format) {
    return format == AdFormat::RewardedVideo ? "RewardedVideo" : format == AdFormat::Banner ? "Banner" : "Interstitial";
}

// Who offers a film is told by the place; an interstitial is one wherever it comes.
static std::string LocationOf(const AdInfo& ad) {
    return ad.Format == AdFormat::Interstitial ? NameOf(ad.Format) : ad.Placement;
}

static std::optional<std::string> IfAny(const std::string& text) {
    return text.empty() ? std::nullopt : std::optional(text);
}

void AdReports::TellOffer(const FilmOffer& film) {
    // An offer elsewhere does not take the mark away; that happens when a start view comes or when
    // running out of moves is reported.
    isOfferedMoves |= film.Place == "OutOfMoves";
    Json::Array rewards;
    for (auto& [item, amount] : film.Gifts) rewards.push_back(Json::Object{{"Type", item}, {"Amount", amount}});
    AdPlacementDisplayedEvent event;
    event.Location = film.Place;
    event.Rewards = Json(rewards).Write();
    event.TransactionId = engine::NewUuid();
    event.AdsContext = IfAny(film.Context);
    event.UniqueIdentifier = IfAny(needs.network.CreativeOf(AdFormat::RewardedVideo));
    // The offer is reported even if no film is ready; the missing provider tells so.
    if (needs.network.IsReady(AdFormat::RewardedVideo)) event.AdProvider = mediationName;
    needs.network.TrackOpportunity(AdFormat::RewardedVideo, film.Place);
    // A new offer at the same place replaces the old transaction, so a film is booked under the
    // latest one.
    transactions[film.Place] = {event.TransactionId, event.Rewards, event.AdsContext};
    needs.analytics.LogEvent(event);
}

// Some events declare NetworkName as a string, others as an optional. The overload follows the
// field: the first keeps an empty name, the second leaves it out.
static void Fill(std::string& required, const std::string& text) { required = text; }
static void Fill(std::optional<std::string>& optional, const std::string& text) { optional = IfAny(text); }

template <class E> E AdReports::About(const AdInfo& ad) const {
    E event;
    event.AdFormat = NameOf(ad.Format);
    event.MediationName = mediationName;
    Fill(event.NetworkName, ad.NetworkName);
    event.UniqueIdentifier = IfAny(ad.CreativeId);
    event.InstanceId = IfAny(ad.InstanceId);
    event.InstanceName = IfAny(ad.InstanceName);
    event.Placement = IfAny(ad.Placement);
    // AdLoadSucceededEvent has no Location or TransactionId, so this part must be dropped at
    // compile time. The lookup uses `find` because [] would add an entry, which a const method
    // can't do.
    if constexpr (std::is_base_of_v<AdImpressionEvent, E>) {
        event.Location = LocationOf(ad);
        event.Revenue = ad.Revenue;
        if (auto known = transactions.find(ad.Placement); known != transactions.end())
            event.TransactionId = known->second.id;
    }
    return event;
}

void AdReports::Tell(AdEvent what, const AdInfo& ad) {
    const bool isBanner = ad.Format == AdFormat::Banner;
    if (isBanner && (what == AdEvent::Loaded || what == AdEvent::LoadError)) return;  // it is fetched anew all the time
    if (isBanner && what == AdEvent::Opened && !needs.network.hasBanner) return;      // it was hidden before it came
    auto& analytics = needs.analytics;
    const auto failure = [&] {
        return AdFailureEvent{NameOf(ad.Format), mediationName, ad.ErrorCode, IfAny(ad.ErrorMessage)};
    };
    switch (what) {
        case AdEvent::Requested:
            return analytics.LogEvent(AdRequestEvent{NameOf(ad.Format), mediationName, ad.AdUnitIdentifier});
        case AdEvent::Loaded: {
            auto event = About<AdLoadSucceededEvent>(ad);
            event.Revenue = ad.Revenue;
            event.LoadTimeMs = ad.LoadTimeMs;
            event.Ecpm = ad.Ecpm;
            event.LifecycleId = IfAny(ad.LifecycleId);
            event.Instances = IfAny(ad.Instances);
            return analytics.LogEvent(event);
        }
        case AdEvent::LoadError:
            return analytics.LogEvent(AdLoadFailedEvent{failure(), ad.NetworkErrorCode, IfAny(ad.NetworkErrorMessage)});
        case AdEvent::OpenError:
            return analytics.LogEvent(AdFailedToShowEvent{failure(), IfAny(ad.NetworkName), IfAny(ad.CreativeId)});
        case AdEvent::Clicked:
            return analytics.LogEvent(About<AdClickedEvent>(ad));
        case AdEvent::Opened:
            return TellStart(ad);
        case AdEvent::Rewarded:
            // Nothing is logged yet: TellEnd reads the mark when the film closes.
            isSeen = true;
            return;
        case AdEvent::ImpressionRevenue:
            // Ecpm is the revenue of a thousand such showings: 0.012 dollars for this one make 12.
            return analytics.LogEvent(AdImpressionRevenueEvent{.Revenue = ad.Revenue,
                                                               .Ecpm = ad.Revenue * 1000,
                                                               .AdUnitId = ad.AdUnitIdentifier,
                                                               .Mediation = mediationName,
                                                               .AdNetwork = ad.NetworkName,
                                                               .NetworkName = ad.SubNetworkName,
                                                               .CreativeID = ad.CreativeId,
                                                               .Placement = ad.Placement,
                                                               .Format = NameOf(ad.Format)});
        case AdEvent::GivenUp:
            // Marked as unseen, so that TellEnd gives a reason for the early end; `isGivenUp`
            // keeps a later Closed from reporting that end again.
            isSeen = false;
            isGivenUp = true;
            return TellEnd(ad);
        case AdEvent::Closed:
            // For a banner the exchange is not reached, so its closing does not use up the mark
            // that a given-up film has left.
            if (isBanner || !std::exchange(isGivenUp, false)) TellEnd(ad);
            return;
    }
}

void AdReports::TellStart(const AdInfo& ad) {
    const bool isFilm = ad.Format == AdFormat::RewardedVideo;
    if (ad.Format != AdFormat::Banner) {  // that one stays while others come and go
        startedAt = engine::Clock::RealTime();
        isGivenUp = false;
        // A film has to earn this through Rewarded; an interstitial counts as seen from its start.
        isSeen = !isFilm;
    }
    // A film that was not offered anew bears an empty id. What nobody offers has one for each time that it is shown.
    Transaction& offer = transactions[ad.Placement];
    // Must come before About, which copies the id out of the map.
    if (!isFilm && !offer.rewards) offer.id = engine::NewUuid();
    auto event = About<AdImpressionStartedEvent>(ad);
    event.RevenuePrecision = IfAny(ad.RevenuePrecision);
    event.Country = IfAny(ad.Country);
    event.Rewards = offer.rewards;
    event.AdsContext = offer.context;
    needs.analytics.LogEvent(event);
}

void AdReports::TellEnd(const AdInfo& ad) {
    AdImpressionCompletedEvent event;
    event.AdFormat = NameOf(ad.Format);
    event.AdProvider = mediationName;
    event.Location = LocationOf(ad);
    event.NetworkName = IfAny(ad.NetworkName);
    event.AdUnitId = IfAny(ad.AdUnitIdentifier);
    event.CreativeId = event.UniqueIdentifier = IfAny(ad.CreativeId);
    const bool isBanner = ad.Format == AdFormat::Banner;
    // Opened at second 100 and closed at 130 gives 30. `startedAt` belongs to films and
    // interstitials, so a banner reports 0.
    event.WatchDurationSeconds = isBanner ? 0 : engine::Clock::RealTime() - startedAt;
    if (!isBanner && !isSeen) event.ForceCloseReason = "ForceClose";
    // Taking the entry out ends the transaction: the next film here has an id again once it is
    // offered anew. Without an entry the three fields stay unset.
    if (const auto offer = transactions.extract(ad.Placement)) {
        event.TransactionId = offer.mapped().id;
        event.Rewards = offer.mapped().rewards;
        event.AdsContext = offer.mapped().context;
    }
    needs.analytics.LogEvent(event);
}

void AdReports::TellRules() const {
    using Rules = AdConfigurationProvider::ActiveConfigurationData;
    const persistence::DeviceRecord<Rules> told{needs.storage, "Ads", "ActiveAdConfiguration"};
    const Rules now = needs.rules.GetActive();
    // The signal may come without a real change, and then nothing is logged. Saving the rules
    // makes the next call with the same ones quiet too.
    if (told.Load() == now) return;
    told.Save(now);
    ActiveAdConfigurationChangedEvent event;
    event.ConfigName = IfAny(now.ConfigName);
    event.RewardedVideoLevelBucketName = IfAny(now.RewardedVideosRuleId);
    event.InterstitialLevelBucketName = IfAny(now.InterstitialsRuleId);
    event.BannerLevelBucketName = IfAny(now.BannersRuleId);
    needs.analytics.LogEvent(event);
}

}  // namespace features::ads
