#include "game/features/season/pass/SeasonMoments.h"

namespace features::season {

bool SeasonMoments::IsSeasonDue(int seenPoints, bool hasNewTicket) const {
    if (!season.IsOn()) return false;
    auto& data = *season.Data();
    const auto track = data.Track(Side::Free, season.AllStages());
    const int before = track.CountReachedWith(seenPoints);
    if (hasNewTicket || !data.MainViewShownForCurrentFeatureInstance || HasNewChest(before)) return true;
    if (data.ShownOnDay == day.Today() && day.Today() > data.FirstDay + 1) return false;
    if (track.CountReached() > before) return true;
    const auto& rules = season.feature.Meta()->MainViewContext;
    const bool isWaiting = std::ranges::any_of(bothSides, [this](auto side) { return !season.Waiting(side).empty(); });
    return !wasShownInThisRun && ((rules.ShowMainViewOnAppLaunchUnclaimedRewards && isWaiting) ||
                                  (rules.ShowMainViewOnAppLaunchNonPurchaser && !season.HasTicket()));
}

bool SeasonMoments::HasNewChest(int reachedBefore) const {
    for (int stage = reachedBefore + 1; stage <= season.CountReached(); ++stage)
        for (auto side : bothSides)
            if (season.CanClaim(side, stage) && season.Group(side, stage).RewardItems.size() > 1) return true;
    return false;
}

void SeasonMoments::SeasonWasShown() {
    wasShownInThisRun = true;
    if (!season.IsOn()) return;
    season.Data()->ShownOnDay = day.Today();
    season.Data()->MainViewShownForCurrentFeatureInstance = season.Data()->HasSeenIntroView = true;
    season.feature.Save();
}

bool SeasonMoments::TakeReminder() {
    if (!season.IsOn() || season.HasTicket()) return false;
    const auto meta = season.feature.Meta();
    const bool isDue = season.IsAboutToEnd() ? TakeLastReminder(meta->AboutToEnd)
                                             : TakeStageReminder(meta->TargetedStages.TargetStagesToShowReminder);
    if (isDue) season.feature.Save();
    return isDue;
}

bool SeasonMoments::TakeLastReminder(const SeasonPassAboutToEndReminderConfig& rule) {
    auto& data = *season.Data();
    const bool isTooSoon = data.NumberOfTimesAboutToEndReminderShown > 0 &&
                           season.Now() - data.AboutToEndViewShownTimestamp < rule.MinimumHoursGapBetweenViews * 3600.0;
    if (isTooSoon || data.NumberOfTimesAboutToEndReminderShown >= rule.MaximumTimes ||
        season.LatestIndex() < rule.MinimumStage)
        return false;
    ++data.NumberOfTimesAboutToEndReminderShown;
    data.AboutToEndViewShownTimestamp = season.Now();
    return true;
}

// Once at each of these stages, or at the first one after it.
bool SeasonMoments::TakeStageReminder(const std::vector<int>& stages) {
    auto& shownFor = season.Data()->HighestStageReminderShownFor;
    const int reached = season.LatestIndex() + 1;  // who has yet to reach the first one is on his way there
    if (std::ranges::none_of(stages, [&](int stage) { return stage <= reached && stage > shownFor; })) return false;
    shownFor = reached;
    return true;
}

}  // namespace features::season
