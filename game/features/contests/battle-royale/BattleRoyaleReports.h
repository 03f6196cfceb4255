#pragma once

// What is told of the races: how each begins, goes on and ends, what it gives, and whether another one was bought.

#include "game/analytics/Events.h"
#include "game/features/contests/battle-royale/BattleRoyale.h"
#include "game/levelplay/MainLevels.h"

namespace features::battle_royale {

struct EVENT() BattleRoyaleBasicEvent : analytics::BasicEvent {
    std::string FeatureInstanceId;
    std::string EventType;  // its skin
};
// The Skerrow Rush pop up result is sent every time a user close intro pop up.
struct EVENT("skerrowRushIntroResult", "SkerrowRush") BattleRoyaleIntroResultEvent : BattleRoyaleBasicEvent {
    bool PlayClicked = false;
    int MainProgression = 0;  // levels that he has won
    int RunSequenceNumber = 0;
};
// The Skerrow Rush ended event is sent every time sprint ends for any reason
struct EVENT("skerrowRushEnded", "SkerrowRush") BattleRoyaleEndedEvent : BattleRoyaleBasicEvent {
    std::string LevelSessionId;
    int FinalRank = 0;  // how far he has come
    int PlayersRemaining = 0;
    int CoinsReceived = 0;
    int RunSequenceNumber = 0;
    std::string ReasonEnded;  // "Completed", "Failed", "TimeOut"
    int MainProgression = 0;
};
// Event for tracking if the player paid coins to use any of the 'Continue Purchases', i.e. Replay Sprint or Cancel
// Cooldown
struct EVENT("skerrowRushContinuePurchaseResult", "SkerrowRush") BattleRoyaleContinuePurchaseResultEvent
    : BattleRoyaleBasicEvent {
    int RunSequenceNumber = 0;
    std::string PurchaseType;
    bool DidBuy = false;
    int CoinAmountToContinue = 0;
    int TotalCoinAmount = 0;  // that he has now
};
// The Skerrow Rush tier reached event is sent when player starts the event or reaches a new tier
struct EVENT("skerrowRushProgressed", "SkerrowRush") BattleRoyaleProgressedEvent : BattleRoyaleBasicEvent {
    std::string LevelSessionId;
    int TierReached = 0;
    int PlayersRemaining = 0;
    int RequiredProgressForCompletion = 0;
    int RunSequenceNumber = 0;
    int MainProgression = 0;
};
// Sent for every item that is part of a reward for reaching a certain tier.
struct EVENT("skerrowRushRewardClaimed", "SkerrowRush") BattleRoyaleRewardClaimedEvent : BattleRoyaleBasicEvent {
    int TierReached = 0;
    int RunSequenceNumber = 0;
    std::string ItemType;
    int ItemAmount = 0;
};

class BattleRoyaleReports {
public:
    BattleRoyaleReports(BattleRoyale& race, const levelplay::MainLevelsManager& levels,
                        const economy::InventoryService& inventory, analytics::IAnalytics& analytics);

    void SendIntroResult(bool playClicked) const;
    void SendContinuePurchaseResult(const std::string& purchaseType, bool didBuy, int price) const;
    void SendTimeOut(const BattleRoyaleEvent::Ended& over) const;

private:
    // With what all have in common.
    template <class E> void Log(E event) const;
    template <class E> void Log(E event, const std::string& id, const std::string& skin, int sprint) const;
    void SendProgressed() const;
    void SendEnded(const char* reason, int coins) const;
    void SendRewardClaimed(const GameItemsPackage& reward) const;
    void SendSucceeded() const;

    const BattleRoyale& race;
    const levelplay::MainLevelsManager& levels;
    const economy::InventoryService& inventory;
    analytics::IAnalytics& analytics;
    On started, failed, progressed, succeeded, stageFinished;
};

}  // namespace features::battle_royale
