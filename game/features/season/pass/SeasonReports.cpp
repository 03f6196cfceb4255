/*
 * Turns what happens in a season pass into analytics events. The constructor subscribes to the
 * season's signals for stages reached, rewards claimed and countdown changes, while points,
 * purchases and tooltips are reported by direct calls. No tallies are kept here: figures not
 * passed in are read from the season when an event is sent.
 */
#include "game/features/season/pass/SeasonReports.h"

#include "game/analytics/Analytics.h"
#include "game/analytics/TooltipEvent.h"
#include "game/liveops/FeatureReports.h"

namespace features::season {

static const char* NameOf(Side side) { return side == Side::Free ? "Free" : "Premium"; }

// The handlers capture this, so the object must stay at the same address for as long as they can
// be called.
SeasonReports::SeasonReports(SeasonPass& season, analytics::IAnalytics& analytics)
    : season(season),
      analytics(analytics),
      reached(season.StageReached,
              [this](int stage) {
                  // This event counts stages from 0, so reaching stage 1 is sent as 0. The group
                  // lookup and the milestone below use the unshifted number.
                  Log(SeasonPassStageAchievedEvent{
                      .Stage = stage - 1,
                      .Points = this->season.Points(),
                      .IsTimeLimitedStage = this->season.Group(Side::Free, stage).IsTimeLimited()});
                  this->analytics.LogEvent(liveops::FeatureMilestoneReachedEvent{
                      .FeatureInstanceId = this->season.feature.Id(),
                      .MilestoneType = "Stage",
                      .Milestone = stage,
                      .Completed = stage >= static_cast<int>(this->season.AllStages().size())});
              }),
      claimed(season.Claimed,
              [this](Side side, int stage) {
                  Log(SeasonPassClaimRewardEvent{.Stage = stage, .Category = NameOf(side)});
                  this->analytics.LogEvent(liveops::FeatureInteractedEvent{this->season.feature.Id()});
              }),
      countdown(season.CountdownChanged, [this](auto& countdown) { CountdownIs(countdown); }) {}

// Takes the event by value to fill in the shared fields, so E needs those of SeasonPassBasicEvent.
// Events derived directly from BasicEvent lack them and go straight to analytics.
template <class E> void SeasonReports::Log(E event) const {
    event.FeatureInstanceId = season.feature.Id();
    event.PurchasedSeasonPass = season.HasTicket();
    analytics.LogEvent(event);
}

void SeasonReports::PointsWon(int points, int level) const {
    Log(SeasonPassReceivePointsEvent{.Points = points, .TotalPoints = season.Points(), .Level = level});
}

void SeasonReports::TicketBought(const std::string& origin) const {
    analytics.LogEvent(SeasonPassPurchasedEvent{.SeasonPassStage = season.LatestIndex(), .Origin = origin});
}

void SeasonReports::WordsShown(Side side, int stage, const KindOf& kindOf) const {
    // If stages 2, 5 and 9 have words on this side and 5 is shown, before is 1 and all is 3, so
    // the card is sent as number 2 of 3.
    int before = 0, all = 0;
    for (auto& one : season.AllStages()) {
        const bool hasWords = !kindOf(one.Of(side)).empty();
        all += hasWords;
        before += hasWords && one.Stage < stage;
    }
    analytics.LogEvent(analytics::TooltipEvent{.FeatureInstanceID = season.feature.Id(),
                                               .FeatureType = "season-pass",
                                               .SubFeatureName = NameOf(side),
                                               .RewardID = before + 1,
                                               .RewardQuantity = all,
                                               .RewardContext = kindOf(season.Group(side, stage))});
}

void SeasonReports::CountdownIs(const SeasonPass::Countdown& countdown) const {
    // Indexed by countdown.now, so the order must match its values, which have to stay within 0 to
    // 2.
    static constexpr const char* states[] = {"TimerStarted", "Reached", "Expired"};
    const bool isDouble = season.Group(countdown.side, countdown.stage).IsDoubleUp();
    analytics.LogEvent(TimeLimitedRewardCardsEvent{.Stage = countdown.stage,
                                                   .Category = NameOf(countdown.side),
                                                   .Type = isDouble ? "Double-Up" : "Last Call",
                                                   .Duration = countdown.seconds,
                                                   .State = states[countdown.now]});
}

}  // namespace features::season
