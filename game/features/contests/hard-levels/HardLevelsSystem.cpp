/*
 * Runs the trail from the invitation to the farewell. On the map AtMap first offers the trail that
 * is next, and Confirm begins it; once there is data, AtMap shows the end if all presents are
 * taken or the time is over. In between, Count raises Progress with the wins that qualify, and the
 * displays at a level's start and result are filled from it. Windows wait for the player, so what
 * was true before one is asked again after it.
 */
#include "game/features/contests/hard-levels/HardLevelsSystem.h"

#include "engine/base/Collections.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"

namespace features::hard_levels {

std::optional<Json> HardLevelsSystem::Upgrade(Json meta, int from) {
    if (from < 0) return std::nullopt;
    if (from == 1) meta["DefaultNormalLevelDecrease"] = Json(meta["DefaultDecrease"]);  // a new entry moves the others
    return meta;
}

bool HardLevelsSystem::IsRejectedStillListed() const {
    return Contains(needs.features.GetAvailableFeatures(event), state->LastRejectedFeatureID, &FeatureData::Id);
}

bool HardLevelsSystem::IsNext(const FeatureData& trail) const {
    const auto next = event.Next();
    return next && next->Id == trail.Id;
}

// ---- Levels ----

void HardLevelsSystem::Count(const levelplay::LevelResult& level) {
    // Set before the return below, so that a level without a trail clears what the level before
    // left here. Data() has to come before Track(), which dereferences it.
    hasAdvanced = level.IsWon() && inTime && event.Data() && !Track().AreAllTaken() && !IsLevelRush();
    if (!event.Data()) return;
    event.Data()->LastLevelFailed = !level.IsWon();
    if (hasAdvanced) {
        ++event.Data()->Progress;
        // Track() is built after the increment, so the level just won already counts for the
        // presents.
        presents.Take(Rewards(), Track());
    }
    event.Save();
}

HardLevelsProgressDisplay& HardLevelsSystem::Fill(Object& made, int levelsBefore) const {
    auto& display = *made.FindBelow<HardLevelsProgressDisplay>();
    // At the result Count has already raised Progress: with 5 and levelsBefore 1 the display is
    // given 4, the state before this win.
    display.Show(needs.inventory, Rewards(), event.Data()->Progress - levelsBefore);
    return display;
}

void HardLevelsSystem::ShowStart(Object& made) const {
    HardLevelsProgressDisplay& display = Fill(made);
    auto& data = *event.Data();
    // A loss goes first: after a failed first level Progress is still 0, and the trail must not
    // look as if it were just beginning.
    if (data.LastLevelFailed)
        display.Brake();
    else if (data.Progress == 0)
        display.Begin();
    // The flag is set and its old value tested in one step, so the explanation comes once for each
    // trail.
    if (!std::exchange(data.ShowedStartedPopup, true)) {
        event.Save();
        display.Explain();
    }
}

Handle<IVisualGift> HardLevelsSystem::CreateChest() {
    return &Create<HardLevelsVisualGift>("HardLevels/Rewards/HardLevelsVisualGift");
}

// ---- The map ----

Routine<> HardLevelsSystem::AtMap(views::IViewPresentation& views) {
    presents.Forget();
    if (auto next = event.Next()) co_await Invite(views, std::move(*next));
    if (!event.Data()) co_return;
    // Asked before the time: whoever has taken all presents gets the completed window even if the
    // trail has run out since.
    if (Track().AreAllTaken())
        co_await EndWith(views, "HardLevels/HardLevelsCompletedPopup");
    else if (event.IsOver())
        co_await EndWith(views, "HardLevels/HardLevelsExpiredPopup");
}

// Closing it declines for good. Whoever has won all levels has nothing to lose: for him it begins at once.
Routine<> HardLevelsSystem::Invite(views::IViewPresentation& views, FeatureData trail) {
    if (needs.levels.AllLevelsCompleted()) {
        if (event.Begin()) co_await ShowInfo(views);
        co_return;
    }
    auto& view = Create<HardLevelsStartView>("HardLevels/HardLevelsStartPopup");
    view.Initialize(event.Meta(trail.Id)->HardLevelRushRewards.back().LevelIndex);
    const int64_t untilEnd = std::min<int64_t>(trail.CorrectedEndUnixTime() - needs.features.ServerTime(), INT32_MAX);
    // His own time never outlasts the trail: with a MaxDuration of 259200 and 172800 seconds to
    // the end, the timer shows 172800. A MaxDuration of 0 sets no limit of its own.
    const int64_t hisTime = trail.MaxDuration > 0 ? std::min<int64_t>(trail.MaxDuration, untilEnd) : untilEnd;
    view.timer->Setup(static_cast<float>(hisTime), {.TimeFormatOptions = DetailedDaysFormatting});
    bool isWanted = false, isRejected = false;
    // The click only leaves a note; the loop below can wait for the second window, a plain
    // callback cannot.
    On ok{view.okButtonClicked, [&] { isWanted = true; }};
    On dismiss{view.dismissClicked, [&] { isRejected = true; }};
    views::ScopedView closed(&view);
    auto shown = views.ShowView(view);
    // Beginning the trail in Confirm is meant to end this too, as it is then no longer the next
    // one. After a "no" there the loop goes on, and he can press again.
    while (!isRejected && IsNext(trail) && !shown->ClosingResult.has_value()) {
        if (std::exchange(isWanted, false)) co_await Confirm(views, trail);
        co_await Frame{};
    }
    // Only the dismiss button is remembered as a refusal, not a trail that began or went away
    // meanwhile.
    if (!isRejected) co_return;
    state->LastRejectedFeatureID = trail.Id;
    state.Save();
}

Routine<> HardLevelsSystem::Confirm(views::IViewPresentation& views, FeatureData trail) {
    auto& view = Create<HardLevelsConfirmView>("HardLevels/HardLevelsConfirmStartPopup");
    const auto level = needs.levels.GetNextLevelProxyToPlay();
    const auto meta = event.Meta(trail.Id);
    auto rules = needs.playLevels.StartingMoves;  // it is not on yet, so without its own
    const int usual = levelplay::LevelSession(level, rules).GetStartingMovesAvailable();
    // Only the copy gets this rule, so the window can compare both numbers for the same level
    // while the levels he plays keep their moves until Begin.
    rules.HardLevel = [&meta](auto& one) { return meta->StartingMoves(one); };
    view.Initialize(usual, levelplay::LevelSession(level, rules).GetStartingMovesAvailable());
    const bool isSure =
        co_await views::Ask<bool>(views, view, {{view.okButtonClicked, true}, {view.dismissClicked, false}});
    // The trail may have gone or changed while he was thinking, so a late "yes" begins nothing
    // else.
    if (isSure && IsNext(trail)) event.Begin();
}

Routine<> HardLevelsSystem::ShowInfo(views::IViewPresentation& views) {
    auto& view = Create<HardLevelsView>("HardLevels/HardLevelsInfoPopup");
    view.timer->Setup(static_cast<float>(event.SecondsLeft()), {.TimeFormatOptions = DetailedDaysFormatting});
    co_await views::Ask<bool>(views, view, {{view.okButtonClicked, true}});
}

// It ends once he has read that: whoever closes the game before is told at the next start.
Routine<> HardLevelsSystem::EndWith(views::IViewPresentation& views, std::string look) {
    // Kept from before the wait, so that End names the trail whose window he read.
    const std::string id = event.Id();
    if (!HasPresents()) co_return event.End(id);  // they were taken away meanwhile: there is nothing to show
    auto& view = Create<HardLevelsView>(look);
    const bool hasPlayed = event.Data()->Progress > 0 || event.Data()->LastLevelFailed;
    if (view.words && !hasPlayed) view.words->SetText(L::Get("See you next time."));  // it may have begun by itself
    if (view.trail) view.trail->Show(needs.inventory, Rewards(), event.Data()->Progress);
    if (view.presents) view.ShowPresents(static_cast<int>(Rewards().size()));
    co_await views::Ask<bool>(views, view, {{view.dismissClicked, true}});
    event.End(id);
}

}  // namespace features::hard_levels
