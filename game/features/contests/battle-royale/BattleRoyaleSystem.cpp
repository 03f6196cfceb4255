#include "game/features/contests/battle-royale/BattleRoyaleSystem.h"

#include "engine/base/Collections.h"
#include "engine/base/Files.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/Levels.h"
#include "game/liveops/ComesUp.h"

namespace features::battle_royale {

// ---- Levels ----

static bool IsOneOf(std::initializer_list<std::string_view> names, const std::string& name) {
    return Contains(names, engine::ToLower(name));
}
static bool IsTypeValid(const std::string& type) { return IsOneOf({"default"}, type); }

bool IsLevelValid(const std::string& type, const std::string& flowContext) {
    return IsTypeValid(type) && IsOneOf({"main", "eoc", ""}, flowContext);
}

std::vector<std::string> GetUpcomingLevels(const levelplay::MainLevelsManager& levels, int amount) {
    const auto wanted = static_cast<size_t>(std::max(0, amount));
    std::vector<std::string> types;
    for (levelplay::LevelProxy next("Main", levels.CurrentLevel()); types.size() < wanted && next.IsValid();
         next = next.NextLevel())
        if (IsTypeValid(next.LevelType())) types.push_back(engine::ToLower(levelplay::ToString(next.Difficulty())));
    types.resize(wanted, "normal");
    return types;
}

// Also one that he leaves again, and the one with which a race's time is over.
void BattleRoyaleSystem::Open(const levelplay::LevelSessionRunner& session) {
    const auto& flow = session.PlayFlow;
    isOfRace = IsLevelValid(flow.LevelProxy.LevelType(), flow.PlayFlowContext->Identifier());
    if (!isOfRace || !config->FeatureEnabled || !race.Shown()) return;
    race.Shown()->LastLevelSessionId = session.SessionId;
    race.Save();
}

void BattleRoyaleSystem::Decide(const levelplay::LevelResult& level) {
    if (!config->FeatureEnabled || !counts || !IsLevelValid(level.LevelType, level.PlayFlowContextIdentifier)) return;
    // A start tells of one in which the game was closed. By then he may have raced on with his other phone.
    if (level.WasClosed && level.LevelSessionId != race.Data().GameCustomData.LastLevelSessionId) return;
    if (auto step = race.Resolve(level.IsWon())) screens.LevelDecided(std::move(*step));
}

bool BattleRoyaleSystem::WillSeeGift() const {
    return !screens.GiftNotSeen().empty() && IsReady() &&
           liveops::ComesUpOnMap(needs.placements, "BattleRoyaleProgressionUpdated");
}

// ---- Beginning and end ----

bool BattleRoyaleSystem::IsChestToBeShown() const {
    return race.Data().IsPrizeWaiting() && assets.AreAssetsReady() &&
           liveops::ComesUpOnMap(needs.placements, "BattleRoyaleReward");
}

// Without them there are no gifts on the way, and nothing is sold.
void BattleRoyaleSystem::WarnOfMissingSettings() const {
    if (!race.HasCustomSettings(race.Id()))
        Log::Error("BattleRoyale",
                   "Failed to get Custom Settings from meta data. Please check your feature configuration to make sure "
                   "that you have selected 'HollowmereBattleRoyaleCustomSettings' for your 'Client Specific Settings' "
                   "field.");
}

// A chest that he has not opened is his all the same.
void BattleRoyaleSystem::End(const BattleRoyaleEvent::Ended& over) {
    if (over.data.IsPrizeWaiting()) {
        over.data.NoteOpenedChest();
        needs.gifts.Give(GetFinalReward(over.meta, over.data.NumberOfPlayersInCurrentRun).ToItemAmount(),
                         "battle-royale", "Pond Race");
    }
    TakeBackWhatWasPaidTwice(over.data, over.meta);
    screens.ForgetNews();
    isResting = false;
    const State state = over.data.ProgressionState;
    const bool rests = state == State::Failed && over.data.CooldownUntil > needs.features.ServerTime();
    const bool isCutShort = over.reason == EndReason::Time || !config->FeatureEnabled;
    if (isCutShort && (state == State::InProgress || rests)) reports.SendTimeOut(over);
}

void BattleRoyaleSystem::TakeBackWhatWasPaidTwice(BattleRoyaleInstanceCustomData& data,
                                                  const BattleRoyaleMetaData& meta) {
    for (auto& chest : std::exchange(data.PaidTwice, {}))
        TakeBack(needs.inventory, GetFinalReward(meta, chest.Players).ToItemAmount(), "battle-royale");
}

void BattleRoyaleSystem::FollowRest() {
    if (!race.IsOn()) return;
    if (race.GetCooldownSecondsLeft() > 0) {
        isResting = true;
    } else if (race.GetState() == State::Ready && std::exchange(isResting, false)) {
        race.Remember(&Seen::ShouldShowCooldownPlacement, true);
    }
}

// A skin that the service names is fetched a few levels before the player can see it. The usual one comes by itself.
composition::PrerequisiteList BattleRoyaleSystem::GetPrerequisites() const {
    constexpr int levelsBefore = 10;
    if (needs.levels.CurrentLevel() <= config->UnlocksAtLevel - levelsBefore) return {};
    return NeededBy(event, [](const BattleRoyaleMetaData& meta) {
        const std::string& skin = meta.CustomSettings.Skin;
        return skin.empty() ? composition::PrerequisiteList{}
                            : composition::PrerequisiteList{content::BundlePrerequisite(SkinOf("BattleRoyale", skin))};
    });
}

// ---- The button ----

// Once the chest is open and no other race is for sale, a tap would lead nowhere.
bool BattleRoyaleSystem::IsButtonThere() const {
    return race.IsOn() && (!race.Data().RewardClaimed || race.CanReplaySprint());
}

void BattleRoyaleSystem::ButtonCreated(BattleRoyaleMapButton& made) {
    timeIsUp = On(made.timer->TimerExpired, [this] {  // of a rest: now the event's own time is shown
        if (race.IsOn()) RefreshButton();
    });
    Fill(made);
}

void BattleRoyaleSystem::Fill(BattleRoyaleMapButton& look) const {
    const State state = race.GetState();
    look.Refresh(state, race.Data().Progress, race.Meta().ProgressRequiredForCompletion);
    CountDown(*look.timer, state == State::Failed ? race.GetShownRest() : race.GetSecondsLeft());
}

void BattleRoyaleSystem::RefreshButton() {
    button.Refresh();
    auto* live = button.Live();
    auto* look = live ? live->GetObject().FindBelow<BattleRoyaleMapButton>(engine::Inactive::Include) : nullptr;
    if (look) Fill(*look);
}

// ---- Pop-ups ----

Routine<> BattleRoyaleSystem::PopUpReward(PlacementViewMediator& views) {
    if (!config->FeatureEnabled || !assets.AreAssetsReady() || !race.Data().IsPrizeWaiting()) co_return;
    if (needs.placements.HasRoomFor(screens.HasNews(false) ? 2 : 1)) co_await screens.ShowReward(views);
}

// The last jump comes with the chest, which he may have opened on his other phone.
Routine<> BattleRoyaleSystem::PopUpNews(PlacementViewMediator& views, bool isOut) {
    const bool fits = isOut ? !race.Data().IsPrizeWaiting() : race.GetState() == State::InProgress;
    if (IsReady() && screens.HasNews(isOut) && fits) co_await screens.ShowNews(views);
}

Routine<> BattleRoyaleSystem::Invite(PlacementViewMediator& views, bool& breakFlow) {
    if (!IsReady() || race.GetState() != State::Ready || !hasPlayed || race.Shown()->InvitationPlacementShown)
        co_return;
    breakFlow = true;
    co_await screens.ShowIntro(views);
}

Routine<> BattleRoyaleSystem::InviteAgain(PlacementViewMediator& views, bool& breakFlow) {
    if (!IsReady() || race.GetState() != State::Ready || !race.Shown()->ShouldShowCooldownPlacement) co_return;
    breakFlow = true;
    co_await screens.ShowIntro(views);
}

Routine<> BattleRoyaleSystem::OfferToGoOn(PlacementViewMediator& views, bool& breakFlow) {
    if (!IsReady() || !race.CanCancelCooldown() || race.Shown()->CancelCooldownPlacementShown) co_return;
    co_await screens.ShowCooldown(views);
    breakFlow = race.GetState() != State::Completed;
}

Routine<> BattleRoyaleSystem::OfferReplay(PlacementViewMediator& views, bool& breakFlow) {
    if (!IsReady() || !race.CanReplaySprint() || race.Shown()->ReplaySprintPlacementShown) co_return;
    co_await screens.ShowReplay(views);
    breakFlow = race.GetState() != State::Completed;
}

}  // namespace features::battle_royale
