#include "game/features/ads/films/CoolDowns.h"

namespace features::ads {

constexpr auto timeFormat = "yyyy-MM-dd HH:mm:ss";

persistence::DeviceRecord<RewardedVideoPersistedData> RewardedVideoCoolDowns::RecordOf(const std::string& place) const {
    return {storage, "RewardedVideoStore", "WatchVideoCooldown_" + place};
}

RewardedVideoCoolDowns::Latest RewardedVideoCoolDowns::Load(const std::string& place) const {
    const auto record = RecordOf(place).Load();
    const auto at = DateTime::Parse(record.LastPlayedDate, timeFormat);
    return {at, at && at->Date() == day.Now().Date() ? record.TotalPlayedToday : 0};
}

void RewardedVideoCoolDowns::VideoWasCompleted(const std::string& place) {
    RecordOf(place).Save({day.Now().Format(timeFormat), WatchedToday(place) + 1});
}

int RewardedVideoCoolDowns::SecondsLeft(const std::string& place) const {
    const auto* config = rules.GetRewardedVideoPlacementConfig(place);
    const Latest latest = Load(place);
    if (!config || !latest.at) return 0;
    if (latest.watchedToday >= std::max(config->DailyLimit, 1)) return day.SecondsLeft();
    const double sinceThen = std::max(day.Now() - *latest.at, 0.0);  // a clock may have been set back
    return std::max(config->CoolDownInSeconds - static_cast<int>(sinceThen), 0);
}

}  // namespace features::ads
