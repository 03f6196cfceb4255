/*
 * Turns the course of a race into analytics events. Starts, progress, failures, wins and finished
 * stages come by themselves, through signals the constructor subscribes to; the intro's answer,
 * continue offers and timeouts have to be reported by a caller. Both ways end in Log, which adds
 * the fields the events share, writes a readable text where there is one, and passes the event to
 * analytics. Values are read from the race at the moment of sending, except for a timeout, which
 * brings its own.
 */
#include "game/features/contests/battle-royale/BattleRoyaleReports.h"

#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace features::battle_royale {

// The handlers capture `this`, so the object must stay where it was built while they are
// subscribed. A start goes out as a progress event. Inside the last handler `this->race` is needed
// because plain `race` would name the constructor's parameter, which is not captured.
BattleRoyaleReports::BattleRoyaleReports(BattleRoyale& race, const levelplay::MainLevelsManager& levels,
                                         const economy::InventoryService& inventory, analytics::IAnalytics& analytics)
    : race(race),
      levels(levels),
      inventory(inventory),
      analytics(analytics),
      started(race.SprintStarted, [this] { SendProgressed(); }),
      failed(race.SprintFailed, [this] { SendEnded("Failed", 0); }),
      progressed(race.SprintProgressChanged, [this] { SendProgressed(); }),
      succeeded(race.SprintSucceeded, [this] { SendSucceeded(); }),
      stageFinished(race.StageFinished,
                    [this](int stage) { SendRewardClaimed(this->race.Meta().GetStageReward(stage)); }) {}

// ---- For the log ----

static std::string About(const BattleRoyaleBasicEvent& event) {
    return fmt::format("Feature Instance ID: {}\nEvent Type: {}", event.FeatureInstanceId, event.EventType);
}
// Having an InWords overload is what makes Log write an event to the log; the progress event has
// none and goes to analytics without a text.
static std::string InWords(const BattleRoyaleIntroResultEvent& event) {
    return fmt::format("Send Intro Result Event:\n{}\nPlay Clicked: {}\nMain Progression: {}", About(event),
                       TrueOrFalse(event.PlayClicked), event.MainProgression);
}
// Two labels differ from their fields: "Current Attempt" is RunSequenceNumber, and "Current
// Progress" is FinalRank.
static std::string InWords(const BattleRoyaleEndedEvent& event) {
    return fmt::format(
        "Send Sprint Ended Event:\n{}\nLevel Session ID: {}\nCurrent Attempt: {}\nCurrent Progress: {}\n"
        "Remaining Players: {}\nCoins Received: {}\nReason Ended: {}\nMain Progression: {}",
        About(event), event.LevelSessionId, event.RunSequenceNumber, event.FinalRank, event.PlayersRemaining,
        event.CoinsReceived, event.ReasonEnded, event.MainProgression);
}
static std::string InWords(const BattleRoyaleContinuePurchaseResultEvent& event) {
    return fmt::format(
        "Send Continue Purchase Result Event:\n{}\nRun Sequence Number: {}\nPurchase Type: {}\nDid Buy: {}\n"
        "Coin Amount To Continue: {}\nTotal Coin Amount: {}",
        About(event), event.RunSequenceNumber, event.PurchaseType, TrueOrFalse(event.DidBuy),
        event.CoinAmountToContinue, event.TotalCoinAmount);
}
static std::string InWords(const BattleRoyaleRewardClaimedEvent& event) {
    return fmt::format(
        "Send Reward Claimed Event:\n{}\nTier Reached: {}\nRun Sequence Number: {}\nItem Type: {}\nItem Amount: {}",
        About(event), event.TierReached, event.RunSequenceNumber, event.ItemType, event.ItemAmount);
}

// ---- For statistics ----

template <class E>
void BattleRoyaleReports::Log(E event, const std::string& id, const std::string& skin, int sprint) const {
    event.FeatureInstanceId = id;
    // "N/A" needs both an empty skin and no custom settings for this id. An empty skin with custom
    // settings is sent as an empty string.
    event.EventType = skin.empty() && !race.HasCustomSettings(id) ? "N/A" : skin;
    // Set without a check, so an event type without RunSequenceNumber does not compile here,
    // whereas MainProgression is optional. Both are filled before the text is made from them.
    event.RunSequenceNumber = sprint;
    if constexpr (requires { event.MainProgression; }) event.MainProgression = levels.CurrentLevel();
    if constexpr (requires { InWords(event); }) foundation::Log::Info("BattleRoyale", "{}", InWords(event));
    analytics.LogEvent(event);
}
template <class E> void BattleRoyaleReports::Log(E event) const {
    Log(std::move(event), race.Id(), race.Meta().CustomSettings.Skin, race.Data().CurrentAttempt);
}

void BattleRoyaleReports::SendIntroResult(bool playClicked) const {
    Log(BattleRoyaleIntroResultEvent{.PlayClicked = playClicked});
}

void BattleRoyaleReports::SendContinuePurchaseResult(const std::string& purchaseType, bool didBuy, int price) const {
    // The balance is read now, so after a purchase this must be called once the coins are paid.
    Log(BattleRoyaleContinuePurchaseResultEvent{.PurchaseType = purchaseType,
                                                .DidBuy = didBuy,
                                                .CoinAmountToContinue = price,
                                                .TotalCoinAmount = inventory.Coins()});
}

void BattleRoyaleReports::SendProgressed() const {
    auto& data = race.Data();
    Log(BattleRoyaleProgressedEvent{.LevelSessionId = data.GameCustomData.LastLevelSessionId,
                                    .TierReached = data.Progress,
                                    .PlayersRemaining = data.NumberOfPlayersInCurrentRun,
                                    .RequiredProgressForCompletion = race.Meta().ProgressRequiredForCompletion});
}

// Takes the data instead of the race, so that it serves both the current race and one that is
// already over.
static BattleRoyaleEndedEvent Describe(const BattleRoyaleInstanceCustomData& data, const char* reason, int coins) {
    return {.LevelSessionId = data.GameCustomData.LastLevelSessionId,
            .FinalRank = data.Progress,
            .PlayersRemaining = data.NumberOfPlayersInCurrentRun,
            .CoinsReceived = coins,
            .ReasonEnded = reason};
}

void BattleRoyaleReports::SendEnded(const char* reason, int coins) const { Log(Describe(race.Data(), reason, coins)); }

void BattleRoyaleReports::SendTimeOut(const BattleRoyaleEvent::Ended& over) const {
    // Id, skin and attempt come from `over` too, because the short Log would take those the race
    // has now.
    Log(Describe(over.data, "TimeOut", 0), over.id, over.meta.CustomSettings.Skin, over.data.CurrentAttempt);
}

void BattleRoyaleReports::SendRewardClaimed(const GameItemsPackage& reward) const {
    // One event per item: two items send two, an empty reward none. The tier is the race's present
    // progress, not the stage whose reward this is.
    for (auto& item : reward.items)
        Log(BattleRoyaleRewardClaimedEvent{.TierReached = race.Data().Progress,
                                           .ItemType = item.id.domain + "." + item.id.item,
                                           .ItemAmount = item.amount});
}

void BattleRoyaleReports::SendSucceeded() const {
    const auto reward = race.Prize();
    SendRewardClaimed(reward);
    // The coins reported are the amount of the prize's first item, as on the reward screen, or 0
    // for an empty prize.
    SendEnded("Completed", reward.items.empty() ? 0 : reward.items.front().amount);
}

}  // namespace features::battle_royale
