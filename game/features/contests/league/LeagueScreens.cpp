#include "game/features/contests/league/LeagueScreens.h"

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/analytics/TooltipEvent.h"
#include "game/audio/Sounds.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/leaderboard/LeaderboardList.h"
#include "game/features/account/profile/Profile.h"
#include "game/foundation/Localization.h"
#include "game/ui/Label.h"
#include "game/views/TimerLabel.h"

namespace features::contests {

LeagueScreens::LeagueScreens(const LeagueScreenServices& services, League& league, Looks given)
    : needs(services.needs),
      league(league),
      looks(std::move(given)),
      popUp(needs.placements, looks.popUp, Turn::Contest,
            [this](auto& views, bool& hasBegunLevel) { return AtMap(views, hasBegunLevel); }),
      button(needs.buttons,
             ButtonIn(ButtonAreaCategory::MapLeft, looks.button,  // also at its end: his reward waits there
                      [this] { return this->league.event.Data() != nullptr; })),
      badge(needs.buttons, ButtonIn(ButtonAreaCategory::LevelStartFeatures, looks.badge,
                                    [this] { return this->league.event.IsOn(); })) {}

MapButton::Options LeagueScreens::ButtonIn(const char* area, const std::string& look, std::function<bool()> isThere) {
    return {.area = area,
            .look = look,
            .isThere = std::move(isThere),
            .clicked = [this] { return OpenByButton(); },
            .created = [this](LeagueMapButton& made) { ShowProgress(made); },
            .secondsLeft = [this]() -> int64_t { return league.event.SecondsLeft(); }};
}

// ---- On the map ----

void LeagueScreens::ShowProgress(LeagueMapButton& made) const {
    if (auto* data = league.event.Data())
        made.Show(data->HasClaimedQualifyingReward, data->QualifyingGoalProgress, league.QualifyingGoal());
}

Routine<> LeagueScreens::AtMap(PlacementViewMediator& views, bool& hasBegunLevel) {
    constexpr float patience = 3;  // for the service; what it says later is shown the next time
    const bool seemsOver = league.event.Data() && league.event.SecondsLeft() < 1;
    if (seemsOver && finishing.IsTerminated()) finishing.Start(Finish());
    for (const double start = engine::Clock::Time(); !finishing.IsTerminated();) {
        if (engine::Clock::Time() - start > patience) co_return;
        co_await Frame{};
    }
    if (outcome && !needs.placements.HasRoomFor(2)) co_return;
    if (auto seen = std::exchange(outcome, {})) co_await ShowEnd(views, std::move(*seen));
    if (!league.event.Data() && !league.event.Begin()) co_return;
    if (!league.event.IsOn()) co_return;
    auto& data = *league.event.Data();
    auto& always = league.event.Always();
    const bool explains = !data.InfoViewShown && always.TimesSeenInfoView < league.Config().TimesToShowInfoView;
    const bool mayEnter = league.HasQualified() && !data.HasClaimedQualifyingReward;
    if (!needs.placements.HasRoomFor(explains || mayEnter ? 2 : 1)) co_return;
    const bool isNew = !std::exchange(data.InfoViewShown, true);
    if (explains) ++always.TimesSeenInfoView;
    league.event.Save();
    const bool hasFirstPoints = data.LastShownQualificationProgress == 0 && data.QualifyingGoalProgress > 0;
    if (explains) co_await ShowInfo(views);
    if (!league.event.IsOn()) co_return;
    if (isNew || hasFirstPoints || mayEnter || league.HasNews()) co_await Open(views, hasBegunLevel);
}

Routine<> LeagueScreens::Finish() {
    while (league.event.Data() && !league.event.IsOver()) co_await Frame{};  // until the service says so too
    if (!league.event.Data()) co_return;
    auto end = co_await league.Finish();
    if (end.end != League::End::TryLater) outcome = std::move(end);
}

Routine<> LeagueScreens::OpenByButton() {
    bool hasBegunLevel = false;  // nobody asks
    if (!league.event.IsOver()) co_return co_await Open(needs.views, hasBegunLevel);
    if (finishing.IsTerminated()) finishing.Start(Finish());
    while (!finishing.IsTerminated()) co_await Frame{};
    if (outcome) co_return co_await ShowEnd(needs.views, *std::exchange(outcome, {}));
    co_await views::Tell(needs.views, L::Get("Error"),
                         L::Get("It was not possible to retrieve your reward. Please check your connection and try "
                                "again later."));
}

Routine<> LeagueScreens::Open(views::IViewPresentation& views, bool& hasBegunLevel) {
    if (!league.event.Data()) co_return;
    if (!league.event.Data()->HasClaimedQualifyingReward) {
        const bool goesOn = league.QualifyingGoal() < 1 || co_await AskToQualify(views, hasBegunLevel);
        const auto granted = league.ClaimQualificationRewards();
        DefaultRewardData show;
        show.BlockOtherViews = true;  // he is on the map
        if (granted) co_await needs.rewards.Show(granted, show);
        if (!goesOn || !league.event.IsOn() || !league.event.Data()->HasClaimedQualifyingReward) co_return;
    }
    co_await ShowBoard(views, hasBegunLevel);
}

// ---- Before he is let in ----

// True: he wants to see the board.
Routine<bool> LeagueScreens::AskToQualify(views::IViewPresentation& views, bool& hasBegunLevel) {
    auto& data = *league.event.Data();
    const int goal = league.QualifyingGoal(), now = data.QualifyingGoalProgress;
    const int before = std::exchange(data.LastShownQualificationProgress, now);
    league.event.Save();
    const bool isIn = league.HasQualified();
    auto& view = Create<LeagueQualificationView>(looks.qualification);
    view.bar->SetValue(static_cast<float>(before), goal);
    const ObjectiveLook objective = looks.objective(*league.event.Meta());
    view.description->SetText(isIn ? L::Get("You are in!") : L::Format(objective.invitation, goal));
    view.playLabel->SetText(isIn ? L::Get("Let's go!") : L::Get("Play"));
    objective.ShowOn(*view.objective);
    view.rewards->Initialize(TooltipItems(needs.inventory, league.Config().QualificationRewards));
    view.timer->Setup(static_cast<float>(league.event.SecondsLeft()));
    Fiber filling(view.bar->Animate(before, now, goal, 0.8f)), explaining;
    On info{view.InfoPressed, [&] { explaining.Start(ShowInfo(views)); }};
    const bool plays = co_await views::Ask<bool>(views, view, {{view.PlayPressed, true}, {view.Closed, false}});
    if (!plays) co_return false;
    if (!isIn) hasBegunLevel = needs.levelFlows.StartNextLevelFlow();
    co_return isIn;
}

// ---- The board ----

static std::string Explain(TournamentRequestError error) {
    return error == TournamentRequestError::TournamentNotFound
               ? L::Get(
                     "Unfortunately this tournament is no longer available. You will receive a prize for "
                     "participating.")
               : L::Get(
                     "It was not possible to load the leaderboard at this time. Please check your connection and try "
                     "again later.");
}

Routine<> LeagueScreens::ShowBoard(views::IViewPresentation& views, bool& hasBegunLevel) {
    co_await needs.profile.EnsureChosen();
    if (!league.event.IsOn()) co_return;
    auto& view = Create<LeagueMapView>(looks.board);
    std::optional<bool> plays;
    bool wantsToKnow = false;
    On close{view.Closed, [&] { plays = plays.value_or(false); }};
    On play{view.PlayPressed, [&] { plays = true; }};
    On info{view.InfoPressed, [&] { wantsToKnow = true; }};
    On prizes{view.RewardsShown,
              [&](int rank) { TellOfRewards("Regular", rank, league.Rewards().GetMaximumRankToGetReward()); }};
    On goals{view.groupGoals->RewardsShown,
             [&](int goal) { TellOfRewards("GroupGoals", goal, static_cast<int>(league.GroupGoals().size())); }};
    view.play->SetActive(!needs.levelFlows.IsPlaying());
    view.timer->Setup(static_cast<float>(league.event.SecondsLeft()));
    view.ShowTier(league.Tier(), league.HighestTier());
    view.ShowWaiting();
    {
        views::ScopedView closed(&view);
        auto state = views.ShowView(view);
        Fiber filling(FillBoard(&view));
        while (!plays && !state->ClosingResult.has_value()) {
            if (std::exchange(wantsToKnow, false)) co_await ShowInfo(views);
            co_await Frame{};
        }
    }
    if (plays.value_or(false)) hasBegunLevel = needs.levelFlows.StartNextLevelFlow();
}

void LeagueScreens::TellOfRewards(const char* track, int reward, int of) const {
    league.needs.analytics.LogEvent(analytics::TooltipEvent{.FeatureInstanceID = league.event.Id(),
                                                            .FeatureType = league.options.type,
                                                            .SubFeatureName = track,
                                                            .RewardID = reward,
                                                            .RewardQuantity = of});
}

Routine<> LeagueScreens::FillBoard(Handle<LeagueMapView> view) {
    const auto error = co_await league.Synchronize();
    if (!view) co_return;
    if (error != TournamentRequestError::NoError) co_return view->ShowProblem(Explain(error));
    const int pending = looks.pending ? looks.pending() : 0;
    const auto board = pending > 0 ? league.Latest()->WithPending(pending, L::Get("Not saved")) : *league.Latest();
    const auto data = *league.event.Data();
    const int previousRank = data.LastShownLeaderboardRank > 0 ? data.LastShownLeaderboardRank : board.GetUserRank();
    view->ShowList({.board = board,
                    .previousRank = previousRank,
                    .tier = league.TierConfig(),
                    .tierIndex = league.Tier(),
                    .highestTier = league.HighestTier(),
                    .rewards = league.Rewards(),
                    .objective = looks.objective(*league.event.Meta()),
                    .inventory = needs.inventory});
    const auto goals = league.GroupGoals();
    view->groupGoals->Show(goals, data.LastShownGroupGoalProgress, data.HighestClaimedGroupRewardIndex,
                           looks.objective(*league.event.Meta()), needs.inventory);
    auto granted = league.ClaimGroupGoals();
    const int claimed = league.event.Data()->HighestClaimedGroupRewardIndex;
    league.ListWasShown();

    co_await Wait{0.4f};
    if (view && board.GetUserRank() != previousRank) {
        audio::Sounds::Play(board.GetUserRank() < previousRank ? "Wings" : "Drop");
        co_await view->rows->AnimateEntryPosition(board.GetUserRank());
    }
    if (view) co_await view->groupGoals->Animate(data.LastShownGroupGoalProgress, board.GetTotalScore());
    if (granted.empty()) co_return;
    audio::Sounds::Play("GoalDone");
    for (int goal = data.HighestClaimedGroupRewardIndex + 1; view && goal <= claimed; ++goal)
        view->groupGoals->MarkTaken(goal);
    co_await ShowRewards(std::move(granted));
}

Routine<> LeagueScreens::ShowInfo(views::IViewPresentation& views) {
    if (looks.explain) co_return co_await looks.explain(views);
    if (!league.HasJoined()) co_return co_await ShowQualificationInfo(views);
    auto& view = Create<LeagueInfoView>("Contests/LeagueInfoView");
    view.Show(league.Tier(), league.HighestTier() + 1);
    co_await views::Ask<bool>(views, view, {{view.Closed, true}});
}

Routine<> LeagueScreens::ShowQualificationInfo(views::IViewPresentation& views) {
    auto& view = Create<LeagueQualificationInfoView>(looks.qualificationInfo);
    for (auto& piece : view.pieces) looks.objective(*league.event.Meta()).ShowOn(*piece);
    co_await views::Ask<bool>(views, view, {{view.Closed, true}});
}

Routine<> LeagueScreens::ShowRewards(std::vector<RewardGiver::Granted> granted) {
    for (auto& one : granted) co_await needs.rewards.Show(std::move(one), DefaultRewardData{});
}

// ---- The end ----

Routine<> LeagueScreens::ShowEnd(views::IViewPresentation& views, League::Outcome seen) {
    using enum League::End;
    if (seen.end == TakenElsewhere)
        co_await views::Tell(views, L::Get("The league is over!"),
                             L::Get("The reward for this tournament has already been claimed on another device."));
    if (seen.end == NotFound)
        co_await views::Tell(views, L::Get("The league is over!"), Explain(TournamentRequestError::TournamentNotFound));
    if (seen.end == NeverJoined && !seen.rewards.empty())
        co_await views::Tell(views, L::Get("The league is over!"),
                             L::Get("Thank you for taking part! Here is a present."));
    if (seen.end == Presented) {
        auto& view = Create<LeagueEndView>(looks.end);
        view.Show(seen, looks.objective(*seen.meta), needs.inventory);
        co_await views::Ask<bool>(views, view, {{view.Claimed, true}});
    }
    co_await ShowRewards(std::move(seen.rewards));
    if (seen.end != Presented || (seen.segment == LeagueSegment::Remain && seen.newTier == 0)) co_return;
    auto& view = Create<LeagueTierOutcomeView>("Contests/LeagueTierOutcomeView");
    view.Show(seen.segment, seen.newTier);
    co_await views::Ask<bool>(views, view, {{view.Dismissed, true}});
}

}  // namespace features::contests
