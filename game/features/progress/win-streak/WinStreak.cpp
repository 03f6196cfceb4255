/*
 * Keeps the count of wins in a row and turns it into boosters. Each decided level goes through
 * Count, which moves the tier, saves and logs it; at the next game PlaceBoosters puts the rewards
 * of that tier on the board. The texts and widgets only read the same state, with tierBefore
 * telling what the latest result changed. Until IsActive holds, levels neither count nor bring
 * boosters.
 */
#include "game/features/progress/win-streak/WinStreak.h"

#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/BoosterPlay.h"

namespace features::win_streak {

std::vector<ItemAmount> WinStreakConfig::RewardsAtTier(int tier) const {
    std::vector<ItemAmount> rewards;
    // The tier may lie above the last one, so it is clamped: with 3 tiers, tier 5 gives the same
    // as tier 3, and 0 gives nothing.
    for (auto& one : Tiers | std::views::take(std::clamp<ptrdiff_t>(tier, 0, std::ssize(Tiers))))
        rewards.insert(rewards.end(), one.Boosters.begin(), one.Boosters.end());
    return ItemAmount::GetMergedItems(rewards);
}

// ---- The streak ----

template <class E> E WinStreak::Describe(int tier, E event) const {
    event.LevelNumber = needs.levels.GetFarthestUnlockedHumanNumber();
    event.TierReached = tier;
    return event;
}

void WinStreak::Count(const levelplay::LevelResult& level) {
    if (!IsActive()) return;
    // Kept before the tier changes: a loss at tier 4 sets 0 but is logged with 4, and the result
    // row appears only if the tier has risen.
    tierBefore = state->CurrentTier;
    state->CurrentTier = level.IsWon() ? tierBefore + 1 : 0;
    state.Save();
    if (level.IsWon())
        needs.analytics.LogEvent(Describe<WinStreakTierReached>(state->CurrentTier));
    else
        needs.analytics.LogEvent(Describe<WinStreakLost>(tierBefore));
}

Routine<> WinStreak::PlaceBoosters(levelplay::PlayLevelImplementation& game) {
    WinStreakBonusActivated event;
    std::vector<std::string> boosters;
    for (auto& [item, amount] : CurrentRewards()) {
        // The board wants one entry for each booster, the event one for each kind: 2 of A and 1 of
        // B become A, A, B here, but "A,B" and 3 there.
        boosters.insert(boosters.end(), static_cast<size_t>(std::max(amount, 0)), item);
        event.BonusActivated += (event.BonusActivated.empty() ? "" : ",") + item;
        event.BonusAmount += amount;
    }
    co_await needs.boosters.PlaceOnBoard(game, std::move(boosters));
    needs.analytics.LogEvent(Describe(state->CurrentTier, event));
}

// ---- What is shown ----

std::string WinStreak::DescribeLoss() const {
    std::vector<std::string> items;
    for (auto& item : CurrentRewards())
        items.push_back(fmt::format(" {}: {} (Amount = {})", items.size(), item.ItemId, item.Amount));
    return fmt::format("Current Tier: {} | Items:{}", state->CurrentTier, fmt::join(items, ", "));
}

// Boosters of more than one row take the place of the sign, too: else nobody can tell them apart.
void WinStreak::ShowLoss(Object& made) const {
    constexpr size_t inARow = 3;
    const auto lost = CurrentRewards();
    auto& boosters = *made.FindBelow<RewardGrid>();
    // Counts kinds and not amounts, since the rewards are merged: 3 of one booster still fit
    // beside the sign.
    if (lost.size() > inARow) {
        for (const char* sign : {"icon", "less"}) made.FindChild(sign)->SetActive(false);
        auto& area = boosters.itemArea->Element();
        area.SetSize(ui::GetElementSize(made));
        area.SetLocalPosition({0, 0});
    }
    boosters.Initialize(needs.inventory, lost, lost.size() <= inARow);
}

// The two levels before it begins, unless he is there long before its day.
bool WinStreak::IsAnnounced() const {
    // With a required level of 20 this holds at 18 and 19; from 20 on IsActive can take over.
    const int toGo = config->LevelRequired - needs.levels.GetFarthestUnlockedHumanNumber();
    return IsEnabled() && toGo > 0 && toGo <= 2 && needs.news.HasDayCome("win-streak");
}

void WinStreak::Fill(WinStreakProgressWidget& widget) const {
    if (!IsActive()) return widget.ShowLocked(config->LevelRequired);
    std::vector<std::vector<std::string>> icons;
    for (auto& tier : config->Tiers) {
        auto& added = icons.emplace_back();
        // An unknown item is left out, but its tier keeps its entry, so that the icons still match
        // the tiers by index.
        for (auto& [id, amount] : tier.Boosters)
            if (const auto* item = needs.inventory.GetItemMetaData(id))
                added.insert(added.end(), static_cast<size_t>(std::max(amount, 0)), item->IconSpriteName);
    }
    widget.Show(state->CurrentTier, tierBefore, icons);
}

Routine<> WinStreak::Introduce(PlacementViewMediator& views) {
    if (!CanIntroduceItself() || !needs.news.Begins("win-streak")) co_return;
    // Saved before the view opens, so that it does not come again if the game is closed meanwhile.
    // This also lets IsActive become true where the view comes up by itself.
    state->HasSeenInfoView = true;
    state.Save();
    co_await ShowInfo(views);
}

Routine<> WinStreak::ShowInfo(views::IViewPresentation& views) {
    std::vector<std::vector<ItemAmount>> rewards;
    // Each entry holds all that its tier gives, earlier tiers included; the first is for tier 1.
    for (size_t tier = 1; tier <= config->Tiers.size(); ++tier)
        rewards.push_back(config->RewardsAtTier(static_cast<int>(tier)));
    auto& view = Create<WinStreakInfoView>("WinStreakInfoView");
    view.Initialize(needs.inventory, rewards, state->CurrentTier);
    co_await views.ShowViewAndWait(view);
}

}  // namespace features::win_streak
