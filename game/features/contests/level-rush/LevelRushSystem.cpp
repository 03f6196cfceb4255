/*
 * Adds one to the event's count for a won level, gives the presents this reaches, and shows the
 * tower and its windows from that state. Count() runs first, when a level is decided; Fill() then
 * draws the result one level lower, and Grow() plays the step up to the new count. Between levels
 * a finished event is ended before a new one may begin by itself. Fill(), Grow() and Track() read
 * event.Data(), so they need an event that still has it.
 */
#include "game/features/contests/level-rush/LevelRushSystem.h"

#include "engine/base/Collections.h"
#include "game/analytics/Analytics.h"
#include "game/analytics/TooltipEvent.h"
#include "game/foundation/LocalStorage.h"
#include "game/liveops/ComesUp.h"
#include "game/persistence/PlayersRecord.h"

namespace features::level_rush {

// ---- Beginning and end ----

// Who has won all levels goes on with earlier ones, and these count too.
bool LevelRushSystem::HasEnoughLevelsLeft(const LevelRushMetaData& meta) const {
    const auto rewards = RewardsOf(meta);
    if (rewards.empty()) return false;
    const int left = needs.levels.NumberOfAvailableLevels() - needs.levels.CurrentLevel();
    // More levels must be left than either number: with the first present at 8 and a minimum of 5,
    // eight are too few and nine are enough.
    return left < 1 || left > std::max(rewards.front().LevelIndex, meta.MinimumLevelsRemaining);
}

bool LevelRushSystem::BeginsByItself() const {
    const int level = needs.levels.CurrentLevel();
    // A trigger names the level that is played next, so 10 fits while the current level is 9.
    // StartLevel was noted when the last event began, and keeps another from beginning at the same
    // level.
    return config->UseTriggerLevels && Contains(config->TriggerLevels, level + 1) && !config->Rewards.empty() &&
           event.Always().StartLevel != level && needs.news.WhyNot(Type).empty() &&
           !IsRunning(needs.features, HardLevels);
}

void LevelRushSystem::PlayerIsBetweenLevels() {
    presents.Forget();
    // A full tower is kept until now because the level's result still draws it from event.Data().
    // It has to end before the next line asks for a new one.
    if (event.Data() && Track().AreAllTaken()) event.End();
    if (BeginsByItself()) event.BeginLocal(config->MaxPlayTimeDurationLocal);
}

std::string LevelRushSystem::Reminder(int secondsLeft) {
    // 360 seconds are a tenth of an hour: 5000 give 13.9, rounded to 14, and so 1.4 hours.
    const double tenthsOfHours = std::round(secondsLeft / 360.);
    return L::Format("Time to get going! There are only {0} hours left in the {MaineName}'s Harrow Derby!",
                     tenthsOfHours / 10);
}

std::optional<Json> LevelRushSystem::Upgrade(Json meta, int from) {
    if (from < 0) return std::nullopt;
    if (from == 0) meta["MinimumLevelsRemaining"] = 20;
    return meta;
}

// ---- Levels ----

void LevelRushSystem::Count(const levelplay::LevelResult& level) {
    // Set anew for each decided level, so a loss after a win shows no growth. A win also counts
    // after the time has run out, if its level began in time. Data() is asked before Track(),
    // which reads it.
    hasGrown = level.IsWon() && inTime && event.Data() && !Track().AreAllTaken();
    if (!hasGrown) return;
    ++event.Data()->Progress;
    needs.analytics.LogEvent(LevelRushProgressedEvent{.FeatureInstanceID = event.Id(),
                                                      .CurrentProgress = event.Data()->Progress,
                                                      .TierReached = Track().CountReached()});
    presents.Take(Rewards(), Track());
    event.Save();
}

void LevelRushSystem::Fill(Object& made, int levelsBefore) {
    auto& display = *made.FindBelow<LevelRushProgressDisplay>();
    const LevelRewards rewards = Rewards();
    const LevelRushProgressDisplay::Standing now{event.Data()->Progress - levelsBefore,
                                                 StepsOf(rewards, &LevelReward::LevelIndex)};
    display.Show(now);
    // When all presents are reached, the last one stays on show. An empty list would give -1 here;
    // HasPresents() in isThere keeps such a list away.
    const int next = std::min(now.CountReached(), static_cast<int>(rewards.size()) - 1);
    const LevelReward& present = rewards[static_cast<size_t>(next)];
    display.ShowPresent(next, present.LevelIndex, TooltipItems(needs.inventory, present.Items));
    ShowTime(*display.timer);
    tooltipShown = On(display.inPresent->Shown, [this, next, count = rewards.size()] {
        needs.analytics.LogEvent(analytics::TooltipEvent{.FeatureInstanceID = event.Id(),
                                                         .FeatureType = Type,
                                                         .RewardID = next + 1,
                                                         .RewardQuantity = static_cast<int>(count)});
    });
    infoClicked = On(display.InfoClicked, [this] {
        if (info.IsTerminated()) info.Start(ShowInfo(needs.views));
    });
}

Routine<> LevelRushSystem::Grow(Object& made) {
    return made.FindBelow<LevelRushProgressDisplay>()->Grow(
        {event.Data()->Progress, StepsOf(Rewards(), &LevelReward::LevelIndex)});
}

// ---- The map ----

std::shared_ptr<ILocalStorageString> LevelRushSystem::Introduced() const {
    return needs.storage.Signed("LevelRush", "HasSeenInfoView" + persistence::PlayerHere(needs.settings));
}

bool LevelRushSystem::IsKnown() const {
    return hasRead || !Introduced()->Load().empty() || !ComesUpOnMap(needs.placements, "LevelRushPlacement");
}

// Once for each player and phone. How a tower has ended is told each time.
Routine<> LevelRushSystem::Introduce(PlacementViewMediator& views, bool& breakFlow) {
    if (const int pots = event.Always().PotsAtEnd) {
        auto& view = Create<LevelRushEndedView>("LevelRushVistel/LevelRushEndedView");
        view.Initialize(pots);
        co_await views.ShowViewAndWait(view);
        // Cleared only after the window has closed, so if the game is killed while it is open, it
        // comes again.
        event.Always().PotsAtEnd = 0;
        event.Save();
    }
    const auto introduced = Introduced();  // somebody else may play when he has read it
    if (!event.IsOn() || !introduced->Load().empty() || !needs.placements.HasRoomFor(1)) co_return;
    breakFlow = true;
    co_await ShowInfo(views);
    introduced->Save("1");
}

Routine<> LevelRushSystem::ShowInfo(views::IViewPresentation& views) {
    if (!event.IsOn()) co_return;
    hasRead = true;
    auto& view = Create<LevelRushInfoView>("LevelRushVistel/LevelRushInfoView");
    // The index of the latest present plus one is the number taken: index 0 means one.
    view.Initialize(needs.inventory, RewardsOf(*event.Meta()), event.Data()->LatestRewardClaimed + 1);
    ShowTime(*view.timer);
    co_await views.ShowViewAndWait(view);
}

void LevelRushSystem::ShowTime(views::TimerWithLabel& timer) const {
    timer.Setup(static_cast<float>(event.SecondsLeft()),
                {.TimesUpLocalizedString = L::Get("Time's Up!"), .TimeFormatOptions = DetailedDaysFormatting});
}

}  // namespace features::level_rush
