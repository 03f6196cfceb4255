#include "game/features/ads/films/CoolDowns.h"

namespace features::ads {

constexpr auto timeFormat = "yyyy-MM-dd HH:mm:ss";

persistence::PlayersRecord<RewardedVideoPersistedData> RewardedVideoCoolDowns::RecordOf(
    const std::string& place) const {
    return {settings, storage, "RewardedVideoStore", "WatchVideoCooldown_" + place};
}

int RewardedVideoCoolDowns::WatchedToday(const std::string& place) const {
    const auto latest = RecordOf(place).Load();
    const auto at = DateTime::Parse(latest.LastPlayedDate, timeFormat);
    return at && at->Date() == day.Now().Date() ? latest.TotalPlayedToday : 0;
}

void RewardedVideoCoolDowns::VideoWasCompleted(const std::string& place) {
    RecordOf(place).Save({day.Now().Format(timeFormat), day.Utc(), WatchedToday(place) + 1});
}

persistence::PlayersRecord<PlacementDisplayedCount> RewardedVideoCoolDowns::OffersOf(const std::string& place) const {
    return {settings, storage, "Ads", "Storage_CorvaneModules.AdsPlacementHelpers.PlacementDisplayedCount_" + place};
}

int RewardedVideoCoolDowns::OfferedToday(const std::string& place) const {
    const auto offers = OffersOf(place).Load();
    return offers.Date == day.Utc().Date() ? offers.Count : 0;
}

void RewardedVideoCoolDowns::WasOffered(const std::string& place) const {
    OffersOf(place).Save({day.Utc().Date(), OfferedToday(place) + 1});
}

int RewardedVideoCoolDowns::SecondsLeft(const std::string& place) const {
    const auto* config = rules.GetRewardedVideoPlacementConfig(place);
    if (!config) return 0;
    if (WatchedToday(place) >= std::max(config->DailyLimit, 1)) return day.SecondsLeft();
    const auto latest = RecordOf(place).Load();
    const auto at = DateTime::Parse(latest.LastPlayedDate, timeFormat);
    const double passed = day.SecondsSince(latest.LastPlayedUtc, at.value_or(DateTime()));
    return static_cast<int>(std::max(0., config->CoolDownInSeconds - passed));
}

}  // namespace features::ads
