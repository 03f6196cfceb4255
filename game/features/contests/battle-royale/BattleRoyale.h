#pragma once

// A race over the pond: who wins some levels in a row jumps from platform to platform, others fall in at each step, and all
// who arrive share a chest. One such run is a sprint; who loses a level is out, and rests before the next one. This has the
// rules and no screen:
//
//     race.StartSprint();                                     // who will be left after each level is drawn now
//     auto step = race.Resolve(level.IsWon());                // a level was decided: he jumps on, or falls in
//     if (race.Data().IsPrizeWaiting()) race.TryToClaimRewards();
//
// The chest waits until he opens it, also over a restart. If the event ends first, he gets it at the map.

#include "game/feature/RewardGiver.h"
#include "game/features/contests/battle-royale/BattleRoyaleData.h"
#include "game/liveops/LiveFeature.h"

namespace features::battle_royale {

using namespace liveops;
using State = BattleRoyaleProgressionState;
using Seen = HollowmereBattleRoyaleInstanceCustomData;
using BattleRoyaleEvent = LiveFeature<BattleRoyaleMetaData, BattleRoyaleInstanceCustomData>;

// His part of the great prize: the first item is shared by all who have arrived, each gets all of the others.
GameItemsPackage GetFinalReward(const BattleRoyaleMetaData& meta, int players);

// What a level has changed, for who shows it.
struct Step {
    int progressBefore = 0, playersBefore = 0;
    bool isOut = false;
    std::vector<ItemAmount> gift;  // for this step; he has it already
};

class BattleRoyale {
public:
    // Gives the types of the next levels, as many as are asked for.
    using UpcomingLevels = std::function<std::vector<std::string>(int amount)>;
    BattleRoyale(const BattleRoyaleEvent& event, const RewardGiver& rewards, UpcomingLevels upcomingLevels)
        : event(event), rewards(rewards), upcomingLevels(std::move(upcomingLevels)) {}

    // In the frame in which it happens; the state is the new one.
    Event<> SprintStarted, SprintProgressChanged, SprintSucceeded, SprintFailed;
    Event<int> StageFinished;  // it brings a gift

    bool IsOn() const { return event.IsOn(); }
    std::string Id() const { return event.Id(); }
    int GetSecondsLeft() const { return event.SecondsLeft(); }
    State GetState() const;  // Ready again when the rest after a failure is over
    int GetCooldownSecondsLeft() const;
    int GetShownRest() const { return std::min(GetCooldownSecondsLeft(), GetSecondsLeft()); }  // or until all is over
    const BattleRoyaleInstanceCustomData& Data() const;   // a fresh one while there is no race
    const BattleRoyaleMetaData& Meta() const;             // the same; until the next wait
    bool HasCustomSettings(const std::string& id) const;  // for this game; else those of its metadata are empty
    // None while there is no race; to be saved by who changes it.
    HollowmereBattleRoyaleInstanceCustomData* Shown() const;
    void Save() const;
    // Notes that he has seen something. For most pop-ups that is when they have closed: if the game is killed before that, they
    // come again.
    void Remember(bool Seen::* what, bool now) const;

    bool CanStart() const;  // there is time for it, and no sprint is under way
    bool StartSprint();     // false if he can't

    std::optional<Step> Resolve(bool isWon);  // a level of his was decided; none if no sprint is under way

    GameItemsPackage Prize() const;            // his part of it, by who is left now
    RewardGiver::Granted TryToClaimRewards();  // none if nothing waits

    // ---- What costs coins ----
    bool CanCancelCooldown() const;
    bool CanReplaySprint() const;
    bool Continue(std::string_view how);  // paid; one of ContinuePurchasesIdentifiers

private:
    void Update();
    void Terminate();

    const BattleRoyaleEvent& event;
    const RewardGiver& rewards;
    const UpcomingLevels upcomingLevels;
};

struct ContinuePurchasesIdentifiers {
    static constexpr auto ContinuePurchaseDomainIdentifier = "BattleRoyaleContinuePurchase",
                          CancelCooldownGameItemIdentifier = "CancelCooldown",
                          ReplaySprintGameItemIdentifier = "ReplaySprint";
};

}  // namespace features::battle_royale
