/*
 * Keeps the rules of the race and the player's standing in it. A sprint begins with a drawn list
 * of who is left after each level; each level won then reads one entry, and a lost one ends the
 * sprint with a rest. Changes go into the event's data and are saved before the sprint events are
 * raised, so listeners find the new state already stored. A complete sprint leaves a chest that
 * has to be claimed before another can start. Standings from two phones are joined by comparing
 * both with the last one they agreed on.
 */
#include "game/features/contests/battle-royale/BattleRoyale.h"

#include "engine/base/Collections.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/RewardTrack.h"
#include "game/feature/SkinnedBundle.h"
#include "game/features/contests/battle-royale/Elimination.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"
#include "game/liveops/FeatureManager.h"

namespace features::battle_royale {

using foundation::Log;
using Identifiers = ContinuePurchasesIdentifiers;
static const foundation::Category category = "BattleRoyale";

std::vector<std::string> BattleRoyaleSkins() { return SkinsOf("BattleRoyale"); }

// ---- Prizes ----

GameItemsPackage BattleRoyaleMetaData::GetStageReward(int stage) const {
    const auto found = std::ranges::find(CustomSettings.StagesRewards, stage, &BattleRoyaleStageRewardSettings::Stage);
    return found == CustomSettings.StagesRewards.end() ? GameItemsPackage{} : found->Rewards;
}

GameItemsPackage GetFinalReward(const BattleRoyaleMetaData& meta, int players) {
    GameItemsPackage reward = meta.Rewards;
    // Whole numbers only: 10000 shared by 7 gives 1428 each, and the remaining 4 go to nobody.
    // With no players the share is 0 instead of a division by zero.
    if (!reward.items.empty()) reward.items.front().amount = players > 0 ? reward.items.front().amount / players : 0;
    return reward;
}

std::string BattleRoyaleInstanceCustomData::ToString() const {
    return fmt::format(
        "Progression State: {}\nProgress: {}\nNumber of players: {}\nCurrent Attempt: {}\nRewards Claimed: {}\n"
        "Game Custom Data: {}",
        engine::TypeOf<State>.NameOf(static_cast<int>(ProgressionState)), Progress, NumberOfPlayersInCurrentRun,
        CurrentAttempt, TrueOrFalse(RewardClaimed), SerializedGameCustomData().WriteIndented());
}

Json BattleRoyaleInstanceCustomData::SerializedGameCustomData() const {
    return foundation::JsonSerializer::ToJson(GameCustomData);
}
void BattleRoyaleInstanceCustomData::SetSerializedGameCustomData(Json json) {
    GameCustomData = CustomData(std::move(json)).As<Seen>();
}

// The sprint's number is kept along with the flag, because StartSprint clears the flag while a
// later merge still has to know which chests were opened.
void BattleRoyaleInstanceCustomData::NoteOpenedChest() {
    RewardClaimed = true;
    OpenedChests.push_back({CurrentAttempt, NumberOfPlayersInCurrentRun});
}

// ---- Two phones ----

// What has come up on one of them does not come up again on the other. What is still to come up does.
static void MergeSeen(BattleRoyaleInstanceCustomData& merged, const BattleRoyaleInstanceCustomData& here,
                      const BattleRoyaleInstanceCustomData& newest, const BattleRoyaleInstanceCustomData* last) {
    Seen& seen = merged.GameCustomData;
    for (auto* phone : {&here, &newest}) {
        const Seen& shown = phone->GameCustomData;
        seen.InvitationPlacementShown |= shown.InvitationPlacementShown;
        // These flags belong to one sprint. Had this phone seen the main view in sprint 3 while
        // the merged race is in sprint 4, copying the flag would mark it as seen in 4 too.
        if (phone->CurrentAttempt != merged.CurrentAttempt) continue;
        for (bool Seen::* inSprint : {&Seen::ReplaySprintPlacementShown, &Seen::CancelCooldownPlacementShown,
                                      &Seen::HasSeenMainViewInCurrentSprint})
            seen.*inSprint |= shown.*inSprint;
    }
    // The two values below can't be joined with "or", which could never bring a flag back to
    // false. This phone's value is taken where the other has left its own unchanged since the last
    // agreement; without that agreement the winning side's values stay.
    if (!last || here.CurrentAttempt != merged.CurrentAttempt) return;
    const Seen &mine = here.GameCustomData, &before = last->GameCustomData;
    if (newest.GameCustomData.ShouldShowCooldownPlacement == before.ShouldShowCooldownPlacement)
        seen.ShouldShowCooldownPlacement = mine.ShouldShowCooldownPlacement;
    if (newest.GameCustomData.LastLevelSessionId == before.LastLevelSessionId)
        seen.LastLevelSessionId = mine.LastLevelSessionId;
}

// The race goes on where he has come further. Where he has not played since both agreed, it gives way.
void BattleRoyaleInstanceCustomData::MergeFromOther(const BattleRoyaleInstanceCustomData& newest,
                                                    const BattleRoyaleInstanceCustomData* last) {
    // A copy, since *this may become the newest below while both sides are still being compared.
    const auto here = *this;
    const auto standing = [](auto& one) {
        return std::tuple(one.CurrentAttempt, one.ProgressionState, one.Progress, one.RewardClaimed);
    };
    // A sprint under way with no wins yet counts 0 and so beats a failed one, which counts -1
    // however far it got.
    const auto wins = [](auto& one) { return one.ProgressionState == State::InProgress ? one.Progress : -1; };
    const auto isCompleted = [](auto& one) { return one.ProgressionState == State::Completed; };
    // The other phone has opened the chest of this very sprint, and the player has paid for what came after it.
    const auto isBehind = [](auto& one, auto& other) {
        return one.CurrentAttempt < other.CurrentAttempt &&
               Contains(other.OpenedChests, one.CurrentAttempt, &OpenedChest::Sprint);
    };
    // Say newest has completed sprint 2, while here that chest is open and sprint 3 has one win.
    // The first test keeps sprint 3; without it the completed sprint would win. Otherwise a
    // completed sprint goes before an unfinished one, then more wins decide, and a tie goes to
    // newest.
    const bool staysHere =
        isBehind(newest, here) ||
        (!isBehind(here, newest) && (isCompleted(here) || (!isCompleted(newest) && wins(here) > wins(newest))));
    // If only one side has moved since the last agreement, that side is taken, even when it has
    // fewer wins. The contest above decides only when both have moved or there is no agreement to
    // compare with.
    if (last && standing(here) == standing(*last))
        *this = newest;
    else if (!(last && standing(newest) == standing(*last)) && !staysHere)
        *this = newest;
    if (here.CurrentAttempt == newest.CurrentAttempt && isCompleted(here) && isCompleted(newest))
        RewardClaimed = here.RewardClaimed || newest.RewardClaimed;  // one sprint, one chest
    MergeSeen(*this, here, newest, last);
    PaidTwice = here.PaidTwice;
    // Reads last without a check, so it may only be called where last is known to exist.
    const auto hasBoughtSprint = [&](auto& one) {
        return one.GameCustomData.CountBought() > last->GameCustomData.CountBought();
    };
    // If both agreed in sprint 4, a doubled chest of sprint 4 is noted whatever was bought. One of
    // sprint 5 is left out when both phones have bought a sprint since. The function needs its
    // namespace here, as the member of the same name hides it.
    if (last)
        for (auto& chest : features::PaidTwice(here.OpenedChests, newest.OpenedChests, last->OpenedChests))
            if (chest.Sprint <= last->CurrentAttempt || !hasBoughtSprint(here) || !hasBoughtSprint(newest))
                PaidTwice.push_back(chest);  // else he has paid for a sprint on each phone
    OpenedChests = MergedSteps(here.OpenedChests, newest.OpenedChests);
    Log::Info(category, "Merged data:\n{}", ToString());
}

// ---- How it stands ----

const BattleRoyaleInstanceCustomData& BattleRoyale::Data() const {
    static const BattleRoyaleInstanceCustomData none;
    auto* data = event.Data();
    return data ? *data : none;
}

const BattleRoyaleMetaData& BattleRoyale::Meta() const {
    // This empty one asks for 0 levels, which CanStart refuses.
    static const BattleRoyaleMetaData none;
    const auto meta = event.Meta();  // the event keeps it for as long as it is on
    return meta ? *meta : none;
}

bool BattleRoyale::HasCustomSettings(const std::string& id) const {
    const auto* stored = event.manager.GetMetaData(id);
    if (!stored) return false;
    const Json& settings = stored->MetaData["customSettings"];
    const std::string type = settings["_type_"].Text();
    // Settings that name no type are taken as this game's; those naming another type are not.
    return settings.IsObject() && (type.empty() || type == engine::TypeOf<HollowmereBattleRoyaleCustomSettings>.Name());
}

HollowmereBattleRoyaleInstanceCustomData* BattleRoyale::Shown() const {
    auto* data = event.Data();
    return data ? &data->GameCustomData : nullptr;
}

void BattleRoyale::Save() const {
    Log::Info(category, "Saved data:\n{}", Data().ToString());
    event.Save();
}

void BattleRoyale::Remember(bool Seen::* what, bool now) const {
    if (auto* shown = Shown()) {
        shown->*what = now;
        Save();
    }
}

int BattleRoyale::GetCooldownSecondsLeft() const {
    // The rest is only counted for the stored Failed state. The upper limit matters when the clock
    // or the duration has changed: with 1600 seconds left by the clock but a duration of 600, the
    // answer is 600. The inner max keeps the limits in order if the duration is negative.
    if (Data().ProgressionState != State::Failed) return 0;
    const int64_t left = Data().CooldownUntil - event.manager.ServerTime();
    return static_cast<int>(std::clamp<int64_t>(left, 0, std::max(0, Meta().CooldownTimeDuration)));
}

State BattleRoyale::GetState() const {
    const State state = Data().ProgressionState;
    // Only the answer changes: the stored state stays Failed until the next sprint starts.
    return state == State::Failed && GetCooldownSecondsLeft() == 0 ? State::Ready : state;
}

// ---- A sprint ----

bool BattleRoyale::CanStart() const {
    // A running rest doesn't refuse the start, because Continue begins a paid sprint during it. A
    // waiting chest does, since StartSprint would clear the mark that it is still owed.
    return IsOn() && GetState() != State::InProgress && !Data().IsPrizeWaiting() &&
           Meta().ProgressRequiredForCompletion > 0;
}

bool BattleRoyale::StartSprint() {
    if (!CanStart()) return false;
    foundation::EngineRandom random;
    auto& data = *event.Data();
    data.ReadyToClaimReward = data.RewardClaimed = false;
    ++data.CurrentAttempt;
    data.Progress = 0;
    data.NumberOfPlayersInCurrentRun = Meta().StartingNumberOfPlayers;
    data.ProgressionState = State::InProgress;
    data.CooldownUntil = 0;
    // The whole course is drawn once and saved with the sprint, so a restart doesn't change it.
    data.PlayerAmountToProgressMap =
        DrawPlayersLeft(Meta(), upcomingLevels(Meta().ProgressRequiredForCompletion), random);
    auto& shown = data.GameCustomData;
    shown.HasSeenMainViewInCurrentSprint = shown.ReplaySprintPlacementShown = shown.CancelCooldownPlacementShown =
        false;
    Save();
    SprintStarted.Raise();
    return true;
}

// One level further. After the event's time only a sprint that is complete with it still counts.
void BattleRoyale::Update() {
    auto& data = *event.Data();
    auto& left = data.PlayerAmountToProgressMap;
    if (left.empty()) {
        foundation::EngineRandom random;
        left = DrawPlayersLeft(Meta(), upcomingLevels(std::max(1, Meta().ProgressRequiredForCompletion)), random);
    }
    // Read before Progress goes up, so the first win takes entry 0. With 60, 30, 6 and Progress 1,
    // 30 are left and Progress becomes 2; from 3 on the last entry is used.
    data.NumberOfPlayersInCurrentRun = left[std::min(static_cast<size_t>(std::max(0, data.Progress)), left.size() - 1)];
    ++data.Progress;
    if (data.Progress >= Meta().ProgressRequiredForCompletion) {
        data.ProgressionState = State::Completed;
        data.ReadyToClaimReward = true;
    } else if (event.IsOver()) {
        // Not a failure: no rest is set and SprintFailed isn't raised.
        data.ProgressionState = State::Ready;
    }
    Save();
    SprintProgressChanged.Raise();
    if (data.ProgressionState == State::Completed) SprintSucceeded.Raise();
}

void BattleRoyale::Terminate() {
    auto& data = *event.Data();
    data.ProgressionState = State::Failed;
    // Without the timer this is 0, so GetState says Ready at once. Progress and the number of
    // players stay as they were for whoever shows the defeat.
    data.CooldownUntil = Meta().CooldownTimerEnabled ? event.manager.ServerTime() + Meta().CooldownTimeDuration : 0;
    Save();
    SprintFailed.Raise();
}

std::optional<Step> BattleRoyale::Resolve(bool isWon) {
    if (Data().ProgressionState != State::InProgress) return std::nullopt;
    // Taken first, because Update changes both numbers.
    Step step{.progressBefore = Data().Progress, .playersBefore = Data().NumberOfPlayersInCurrentRun, .isOut = !isWon};
    if (isWon)
        Update();
    else
        Terminate();
    // Progress already includes this win, so the first level won looks for stage 1.
    const auto gift = isWon ? Meta().GetStageReward(Data().Progress) : GameItemsPackage{};
    if (gift.items.empty()) return step;
    StageFinished.Raise(Data().Progress);
    step.gift = rewards.Grant(gift.ToItemAmount(), "BattleRoyale")->GetItems();
    return step;
}

GameItemsPackage BattleRoyale::Prize() const { return GetFinalReward(Meta(), Data().NumberOfPlayersInCurrentRun); }

RewardGiver::Granted BattleRoyale::TryToClaimRewards() {
    if (!Data().IsPrizeWaiting()) return nullptr;
    // Marked and saved before the grant, so a second call finds nothing waiting.
    event.Data()->NoteOpenedChest();
    Save();
    return rewards.Grant(Prize().ToItemAmount(), "battle-royale");
}

// ---- What costs coins ----

bool BattleRoyale::CanCancelCooldown() const {
    // GetState says Failed only while the rest lasts, so the offer ends with it.
    return CanStart() && GetState() == State::Failed &&
           Meta().CustomSettings.ContinuePurchaseTypesSettings.CancelCooldown.Enabled;
}

bool BattleRoyale::CanReplaySprint() const {
    const auto& replay = Meta().CustomSettings.ContinuePurchaseTypesSettings.ReplaySprint;
    // With a limit of 3, counts of 0, 1 and 2 still pass. CanStart has already made sure that the
    // chest was claimed.
    return CanStart() && GetState() == State::Completed && replay.Enabled &&
           (replay.PurchaseCount < 1 || Data().GameCustomData.ReplaySprintPurchaseCount < replay.PurchaseCount);
}

bool BattleRoyale::Continue(std::string_view how) {
    const bool isRest = how == Identifiers::CancelCooldownGameItemIdentifier;
    if (isRest ? !CanCancelCooldown() : how != Identifiers::ReplaySprintGameItemIdentifier || !CanReplaySprint())
        return false;
    // Counted only once the start is certain; the save in StartSprint stores the count together
    // with the new sprint.
    ++(event.Data()->GameCustomData.*(isRest ? &Seen::CancelCooldownPurchaseCount : &Seen::ReplaySprintPurchaseCount));
    return StartSprint();
}

}  // namespace features::battle_royale
