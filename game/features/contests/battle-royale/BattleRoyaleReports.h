#pragma once

// What is told of the races: how each begins, goes on and ends, what it gives, and whether another one was bought.

#include "game/analytics/Events.h"
#include "game/features/contests/battle-royale/BattleRoyale.h"
#include "game/levelplay/MainLevels.h"

namespace features::battle_royale {

struct EVENT() BattleRoyaleBasicEvent {
    std::string FeatureInstanceId;  // The scheduled feature instance
    std::string EventType;          // The type of BattleRoyale event (basically the skin name)
};
// The Skerrow Rush pop up result is sent every time a user close intro pop up.
struct EVENT("skerrowRushIntroResult", "SkerrowRush") BattleRoyaleIntroResultEvent : BattleRoyaleBasicEvent {
    bool PlayClicked = false;   // True if player choose to start the game
    int MainProgression = 0;    // Number of levels that player finished
    int RunSequenceNumber = 0;  // Number of overall run in relation to the userid and featureinstanceid
};
// The Skerrow Rush ended event is sent every time sprint ends for any reason
struct EVENT("skerrowRushEnded", "SkerrowRush") BattleRoyaleEndedEvent : BattleRoyaleBasicEvent {
    std::string LevelSessionId;  // Level session id
    int FinalRank = 0;           // The current progress when player finished
    int PlayersRemaining = 0;    // The number of players left in the current competition
    int CoinsReceived = 0;       // Coins received
    int RunSequenceNumber = 0;   // Number of overall run in relation to the userid and featureinstanceid
    std::string ReasonEnded;     // Reason ended - timeout, completed, failed
    int MainProgression = 0;     // Number of levels that player finished
};
// Event for tracking if the player paid coins to use any of the 'Continue Purchases', i.e. Replay Sprint or Cancel
// Cooldown
struct EVENT("skerrowRushContinuePurchaseResult", "SkerrowRush") BattleRoyaleContinuePurchaseResultEvent
    : BattleRoyaleBasicEvent {
    int RunSequenceNumber = 0;  // Number of overall run in relation to the userid and feature instance ID
    DESCRIPTION(
        "The type of purchase presented to the player. Can have two values: 'ReplaySprint' or 'CancelCooldown'.")
    std::string PurchaseType;
    DESCRIPTION(
        "Did the player actually buy the continue? Will be false if they dismiss the view by pressing the close "
        "button.")
    bool DidBuy = false;
    int CoinAmountToContinue = 0;  // The cost in coins to start a new rush.
    int TotalCoinAmount = 0;       // The amount of coins in the player's inventory after the purchase.
};
// The Skerrow Rush tier reached event is sent when player starts the event or reaches a new tier
struct EVENT("skerrowRushProgressed", "SkerrowRush") BattleRoyaleProgressedEvent : BattleRoyaleBasicEvent {
    std::string LevelSessionId;             // Level session id
    int TierReached = 0;                    // The current progress player has completed
    int PlayersRemaining = 0;               // The number of players left in the current competition
    int RequiredProgressForCompletion = 0;  // Progress the player needs to reach to get the reward
    int RunSequenceNumber = 0;              // Number of overall run in relation to the userid and featureinstanceid
    int MainProgression = 0;                // Number of levels that player finished
};
// Sent for every item that is part of a reward for reaching a certain tier.
struct EVENT("skerrowRushRewardClaimed", "SkerrowRush") BattleRoyaleRewardClaimedEvent : BattleRoyaleBasicEvent {
    int TierReached = 0;        // The current progress player has completed
    int RunSequenceNumber = 0;  // Number of overall run in relation to the userid and featureinstanceid
    std::string ItemType;       // The identifier of the item that is handed out as part of the reward
    int ItemAmount = 0;         // The amount of the item that is handed out as part of the reward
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
