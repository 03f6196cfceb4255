#pragma once

// What is told of a season.

#include "game/analytics/Events.h"
#include "game/features/season/pass/Season.h"

namespace features::season {

struct EVENT() SeasonPassBasicEvent : analytics::BasicEvent {
    std::string FeatureInstanceId;
    bool PurchasedSeasonPass = false;
};
// The Season Pass Receive Points event is sent every time a user gets season pass points upon completion of a level.
struct EVENT("seasonPassReceivePoints", "SeasonPass") SeasonPassReceivePointsEvent : SeasonPassBasicEvent {
    int Points = 0, TotalPoints = 0, Level = 0;
};
// The Season Pass Stage Achieved event is sent every time a user completes a stage upon collecting enough progression
// points.
struct EVENT("seasonPassStageAchieved", "SeasonPass") SeasonPassStageAchievedEvent : SeasonPassBasicEvent {
    int Stage = 0, Points = 0;  // the first stage is 0 here
    bool IsTimeLimitedStage = false;
};
// The Season Pass Claim Reward event is sent every time a user claims either a free reward or a premium reward.
struct EVENT("seasonPassClaimReward", "SeasonPass") SeasonPassClaimRewardEvent : SeasonPassBasicEvent {
    int Stage = 0;
    std::string Category;
};
// The Season Pass Purchased event is sent whenever the user has purchased the premium season pass. Should only happen
// once for each season
struct EVENT("seasonPassPurchased", "SeasonPass") SeasonPassPurchasedEvent : analytics::BasicEvent {
    int SeasonPassStage = 0;  // and here
    std::string Origin;       // where it was offered
};
// Season pass time limited cards unlocked and claimed events.
struct EVENT("timeLimitedRewardCards", "SeasonPass") TimeLimitedRewardCardsEvent : analytics::BasicEvent {
    int Stage = 0;
    std::string Category, Type;
    int Duration = 0;
    std::string State;
};

class SeasonReports {
public:
    SeasonReports(SeasonPass& season, analytics::IAnalytics& analytics);
    void PointsWon(int points, int level) const;
    void TicketBought(const std::string& origin) const;
    void GiftLookedAt(Side side, int stage, const char* kind) const;  // by a tap on its card

private:
    template <class E> void Log(E event) const;  // with what all have in common
    void CountdownIs(const SeasonPass::Countdown& countdown) const;

    SeasonPass& season;
    analytics::IAnalytics& analytics;
    On reached, claimed, countdown;
};

}  // namespace features::season
