#pragma once

// What is told of a season.

#include "game/analytics/Events.h"
#include "game/features/season/pass/Season.h"

namespace features::season {

struct EVENT() SeasonPassBasicEvent : analytics::BasicEvent {
    std::string FeatureInstanceId;     // The feature instance id of the active Season Pass scheduled feature.
    bool PurchasedSeasonPass = false;  // Has the user bought the season pass?
};
// The Season Pass Receive Points event is sent every time a user gets season pass points upon completion of a level.
struct EVENT("seasonPassReceivePoints", "SeasonPass") SeasonPassReceivePointsEvent : SeasonPassBasicEvent {
    int Points = 0;  // The points obtained on completing a level.
    DESCRIPTION("The total points earned by the feature instance, including those earned by completion of this level.")
    int TotalPoints = 0;
    int Level = 0;  // The level that was just completed.
};
// The Season Pass Stage Achieved event is sent every time a user completes a stage upon collecting enough progression
// points.
struct EVENT("seasonPassStageAchieved", "SeasonPass") SeasonPassStageAchievedEvent : SeasonPassBasicEvent {
    int Stage = 0;                    // The number of the stage. The first one is 0 here.
    int Points = 0;                   // Total number of points the user has accumulated.
    bool IsTimeLimitedStage = false;  // True if the stage contains a time limited card.
};
// The Season Pass Claim Reward event is sent every time a user claims either a free reward or a premium reward.
struct EVENT("seasonPassClaimReward", "SeasonPass") SeasonPassClaimRewardEvent : SeasonPassBasicEvent {
    int Stage = 0;         // The stage claimed by the user.
    std::string Category;  // The reward category claimed by the user - Free or Premium.
};
// The Season Pass Purchased event is sent whenever the user has purchased the premium season pass. Should only happen
// once for each season
struct EVENT("seasonPassPurchased", "SeasonPass") SeasonPassPurchasedEvent : analytics::BasicEvent {
    int SeasonPassStage = 0;  // Stage of the season pass the user is in. The first one is 0 here.
    std::string Origin;       // From where the user came before they bought the Season Pass
};
// Season pass time limited cards unlocked and claimed events.
struct EVENT("timeLimitedRewardCards", "SeasonPass") TimeLimitedRewardCardsEvent : analytics::BasicEvent {
    int Stage = 0;         // The stage where the card is
    std::string Category;  // The reward category the card is in - Free or Premium.
    DESCRIPTION("The type of the limited reward card - Double-Up or Limited.")
    std::string Type;  // "Double-Up" or "Last Call"
    DESCRIPTION(
        "The duration for which the limited reward will be available (in seconds) when State=TimerStarted or Expired, "
        "and the time it took to unlock it when State=Reached")
    int Duration = 0;
    std::string State;  // What is happening to the card - TimerStarted, Reached or Expired
};

class SeasonReports {
public:
    SeasonReports(SeasonPass& season, analytics::IAnalytics& analytics);
    void PointsWon(int points, int level) const;
    void TicketBought(const std::string& origin) const;
    // Of a gift, beside its card. Those of its side that have something to tell are counted; `kindOf` is empty for the others.
    using KindOf = std::function<std::string(const SeasonPassRewardsGroupConfig&)>;
    void WordsShown(Side side, int stage, const KindOf& kindOf) const;

private:
    template <class E> void Log(E event) const;  // with what all have in common
    void CountdownIs(const SeasonPass::Countdown& countdown) const;

    SeasonPass& season;
    analytics::IAnalytics& analytics;
    On reached, claimed, countdown;
};

}  // namespace features::season
