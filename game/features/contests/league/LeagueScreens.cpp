#include "game/features/contests/league/LeagueScreens.h"

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/analytics/TooltipEvent.h"
#include "game/audio/Sounds.h"
#include "game/economy/RewardGrid.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/leaderboard/LeaderboardList.h"
#include "game/features/account/profile/Profile.h"
#include "game/foundation/Localization.h"
#include "game/liveops/ComesUp.h"
#include "game/liveops/FeatureManager.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/TimerLabel.h"

namespace features::contests {

LeagueScreens::LeagueScreens(const LeagueScreenServices& services, League& league, Looks given)
    : needs(services.needs),
      league(league),
      looks(std::move(given)),
      ended(needs.placements, looks.popUp + "Ended", Turn::End, [this](auto& views) { return TellOfEnd(views); }),
      popUp(needs.placements, looks.popUp, Turn::Contest,
            [this](auto& views, bool& hasBegunLevel) { return AtMap(views, hasBegunLevel); }),
      button(needs.buttons, ButtonIn(ButtonAreaCategory::MapLeft, looks.button,
                                     [this] {  // also at its end: his reward waits there
                                         auto& event = this->league.event;
                                         const bool waits = event.Always().Ended || this->league.HasQualified();
                                         return this->league.Config().FeatureEnabled &&
                                                (waits || (event.SecondsLeft() > 0 && looks.isForNextLevel()));
                                     })),
      badge(needs.buttons, ButtonIn(ButtonAreaCategory::LevelStartFeatures, looks.badge,
                                    [this] { return this->league.event.IsOn() && looks.isForNextLevel(); })),
      comesUp(ComesUpOnMap(needs.placements, looks.popUp + "Ended") || ComesUpOnMap(needs.placements, looks.popUp)),
      notSeen(needs.shown.NotSeen, [this](const std::string& item, int& amount) { AddNotSeen(item, amount); }) {}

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
    auto* data = league.event.Data();
    if (!data) return;
    const bool isIn = data->HasClaimedQualifyingReward;
    made.Show(isIn, data->QualifyingGoalProgress, league.QualifyingGoal(),
              looks.objective(league.event.Meta()->ObjectiveType));
    if (made.points) made.points->SetText(isIn ? L::FormatNumber(league.PointsSoFar()) : "");
}

void LeagueScreens::UpdateButton() const {
    for (auto* live : {button.Live(), badge.Live()})
        if (live) ShowProgress(*live->GetObject().FindBelow<LeagueMapButton>(engine::Inactive::Include));
}

Routine<> LeagueScreens::TellOfEnd(PlacementViewMediator& views) {
    if (!league.AsksInVain()) co_await AskForEnd(isServiceSlow ? 0 : 3);
    if (!HasEndToShow()) co_return;
    if (needs.placements.HasRoomFor(2)) co_return co_await ShowEnd(views);
    outcome = outcome->ForLater();  // the counters don't wait so long
}

// It begins as he hears of it: nobody wins or loses in what he doesn't know.
bool LeagueScreens::Begin() {
    if (!league.event.Next()) return false;
    const int windows = WantsToExplain() ? 2 : 1;
    return needs.placements.HasRoomFor(windows) && league.event.Begin();
}

bool LeagueScreens::WantsToExplain() const {
    return league.event.Always().TimesSeenInfoView < league.Config().TimesToShowInfoView;
}

Routine<> LeagueScreens::AtMap(PlacementViewMediator& views, bool& hasBegunLevel) {
    if (!league.Config().FeatureEnabled && league.event.SecondsLeft() > 0) league.event.End();
    co_await TellOfEnd(views);
    if (outcome) co_return;  // there is no room for it yet
    if (!league.event.Data() && !Begin()) co_return;
    co_await AwaitList();
    if (!league.event.IsOn() || (!league.HasQualified() && !looks.isForNextLevel())) co_return;
    auto& data = *league.event.Data();
    auto& always = league.event.Always();
    const bool mayEnter = league.HasQualified() && !data.HasClaimedQualifyingReward;
    const bool isNew = !mayEnter || league.QualifyingGoal() < 1;  // to him: he has not collected anything for it
    const bool explains = isNew && !data.InfoViewShown && WantsToExplain();
    const bool hasFirstPoints = data.LastShownQualificationProgress == 0 && data.QualifyingGoalProgress > 0;
    const bool hasNews = league.HasNews();
    if (data.InfoViewShown && !mayEnter && !hasFirstPoints && !showsListSoon && !hasNews)
        co_return league.Send();  // what he won without a line, if he only looks in; opening the list sends it, too
    if (!needs.placements.HasRoomFor(explains || mayEnter ? 2 : 1)) co_return;
    showsListSoon = false;
    data.InfoViewShown = true;
    if (explains && !looks.explain) ++always.TimesSeenInfoView;
    league.event.Save();
    if (explains) co_await ShowInfo(views);
    listCameByItself = hasNews;
    OnExit seen{[this] { listCameByItself = false; }};
    if (league.event.IsOn()) co_await Open(views, hasBegunLevel);
}

Routine<> LeagueScreens::Finish() {
    while (league.event.Data() && !league.event.IsOver()) co_await Frame{};  // until the service says so too
    if (!league.event.Data()) co_return;
    auto end = co_await league.Finish();
    if (!isEndAwaited) end = end.ForLater();
    if (end.end != League::End::TryLater && league.event.Always().Ended) outcome = std::move(end);  // there is news
}

// What the service says later is shown the next time.
Routine<> LeagueScreens::AskForEnd(float patience) {
    isEndAwaited = true;
    OnExit over{[this] { isEndAwaited = false; }};
    const bool seemsOver = league.event.Data() && league.event.SecondsLeft() < 1;
    if (seemsOver && finishing.IsTerminated()) finishing.Start(Finish());
    const double start = engine::Clock::Time();
    while (!finishing.IsTerminated() && engine::Clock::Time() - start < patience) co_await Frame{};
    isServiceSlow = league.event.Data() && league.event.SecondsLeft() < 1;
}

// Others have won meanwhile, whether he has played or not.
void LeagueScreens::AskForList() {
    if (league.event.IsOn() && league.HasJoined() && league.IsListOld() && !league.AsksInVain()) league.Refresh();
}

// Not again if nobody has answered the last time.
Routine<> LeagueScreens::AwaitList() {
    constexpr double patience = 1;
    const double start = engine::Clock::Time();
    while (league.IsListOld() && league.IsRefreshing() && !league.IsOutOfReach() &&
           engine::Clock::Time() - start < patience)
        co_await Frame{};
}

Routine<> LeagueScreens::OpenByButton() {
    bool hasBegunLevel = false;  // nobody asks
    if (league.event.IsOn()) co_return co_await Open(needs.views, hasBegunLevel);
    co_await ShowEndOrWhyNot(needs.views);
}

Routine<> LeagueScreens::ShowEndOrWhyNot(views::IViewPresentation& views) {
    auto& features = league.event.manager;
    const auto isUnconfirmed = [this] { return league.event.Data() && !league.event.IsOver(); };
    if (isUnconfirmed()) features.UpdateFeatureLists();
    co_await AskForEnd(0.5f);
    if (!finishing.IsTerminated()) {                        // then he sees that it takes a moment
        views::SpinnerViewController spinner(needs.views);  // not counted, so that others come up, too
        spinner.ShowView(L::Get("Please wait..."));
        constexpr float patience = 10;
        const double start = engine::Clock::Time();
        while (isUnconfirmed() && features.IsUpdatingFeatureLists() && engine::Clock::Time() - start < patience)
            co_await Frame{};
        if (!isUnconfirmed()) co_await AskForEnd(patience);
    }
    if (HasEndToShow()) co_return co_await ShowEnd(views);
    const auto* data = league.event.Data();
    if (!data) co_return;
    co_await views::Tell(views, L::Get("Error"),
                         L::Get("It was not possible to retrieve your reward. Please check your connection and try "
                                "again later.") +
                             "\n" + IdentifiersOf(league.event.Id(), data->TournamentBucketId));
}

Routine<> LeagueScreens::Open(views::IViewPresentation& views, bool& hasBegunLevel) {
    if (!league.event.Data()) co_return;
    if (!league.event.Data()->HasClaimedQualifyingReward) {
        const bool goesOn = league.QualifyingGoal() < 1 || co_await AskToQualify(views, hasBegunLevel);
        const auto granted = league.ClaimQualificationRewards();
        DefaultRewardData show;
        show.BlockOtherViews = true;  // he is on the map
        UpdateButton();
        if (granted) co_await needs.rewards.Show(granted, show);
        if (league.HasQualified() && !league.event.IsOn()) co_return co_await ShowEndOrWhyNot(views);  // meanwhile
        if (!goesOn || !league.event.IsOn() || !league.event.Data()->HasClaimedQualifyingReward) co_return;
    }
    co_await ShowBoard(views, hasBegunLevel);
}

void LeagueScreens::FillStanding(Object& made, int points) {
    auto& standing = *made.FindBelow<LeagueStanding>();
    standing.points->Show(looks.objective(league.event.Meta()->ObjectiveType), L::FormatNumber(points));
    const int rank = league.IsListOld() ? -1 : league.Latest()->GetUserRank();
    const bool hasPlace = rank > 1 || (rank == 1 && league.Latest()->GetUserScore() > 0);  // else all would be first
    standing.rank->SetText(hasPlace ? L::Format("Place {0}", rank) : "");
    standing.timer->Setup(static_cast<float>(league.event.SecondsLeft()),
                          {.TimeFormatOptions = DetailedDaysFormatting});
    infoPressed = On(standing.InfoPressed, [this] {
        if (opening.IsTerminated()) opening.Start(OpenByButton());
    });
}

// ---- Before he is let in ----

// What he gets for it rises out of the present once the bar has reached that. Whoever leaves before is shown it afterwards.
Routine<> LeagueScreens::GiveOnceFull(Handle<LeagueQualificationView> view, Routine<> filling,
                                      std::function<bool()> isCovered) {
    co_await std::move(filling);
    const bool isNamed = league.needs.profiles.HasValidLocalProfile();  // else he is asked next, and gets it in between
    if (!league.HasQualified() || !isNamed) co_return;
    co_await Wait{0.6f};
    while (isCovered()) co_await Frame{};
    if (!view || view->IsClosing()) co_return;
    const auto granted = league.ClaimQualificationRewards();
    UpdateButton();
    if (!granted) co_return;
    audio::Sounds::Play("Present");
    QuickRewardData show;
    show.WorldPos = view->present->GetTransform().Position();
    show.Layer = view->GetObject().layer;
    co_await needs.rewards.Show(granted, std::move(show));
}

// True: he is in, and sees the board next.
Routine<bool> LeagueScreens::AskToQualify(views::IViewPresentation& views, bool& hasBegunLevel) {
    auto& data = *league.event.Data();
    const int goal = league.QualifyingGoal(), now = data.QualifyingGoalProgress;
    const int before = std::exchange(data.LastShownQualificationProgress, now);
    league.event.Save();
    const bool isIn = league.HasQualified();
    auto& view = Create<LeagueQualificationView>(looks.qualification);
    view.bar->SetValue(static_cast<float>(before), goal);
    const ObjectiveLook objective = looks.objective(league.event.Meta()->ObjectiveType);
    view.description->SetText(isIn ? L::Get(view.qualifiedForGoalText) : L::Format(objective.invitation, goal));
    view.playLabel->SetText(isIn ? L::Get("Let's go!") : L::Get("Play"));
    view.qualified->SetActive(isIn);
    objective.ShowOn(*view.objective);
    const auto rewards = TooltipItems(needs.inventory, league.Config().QualificationRewards);
    view.rewards->Initialize(rewards);
    view.rewards->GetObject().Parent()->SetActive(!rewards.empty());
    view.timer->Setup(static_cast<float>(league.event.SecondsLeft()), {.TimeFormatOptions = DetailedDaysFormatting});
    Fiber explaining;
    const Fiber filling(
        GiveOnceFull(&view, view.Fill(before, now, goal), [&explaining] { return !explaining.IsTerminated(); }));
    On info{view.InfoPressed, [&] {
                if (explaining.IsTerminated()) explaining.Start(ShowInfo(views));
            }};
    const bool plays = co_await views::Ask<bool>(views, view, {{view.PlayPressed, true}, {view.Closed, false}});
    if (plays && !isIn) hasBegunLevel = needs.levelFlows.StartNextLevelFlow();
    co_return isIn;
}

// ---- The board ----

std::string Explain(TournamentRequestError error) {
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
    On prizes{view.RewardsShown, [&](int rank) {
                  TellOfRewards(league.event.Id(), "Regular", rank, league.Rewards().GetMaximumRankToGetReward());
              }};
    On goals{view.groupGoals->RewardsShown, [&](int goal) {
                 TellOfRewards(league.event.Id(), "GroupGoals", goal, static_cast<int>(league.GroupGoals().size()));
             }};
    view.play->SetActive(!needs.levelFlows.IsPlaying() && looks.isForNextLevel());
    view.timer->Setup(static_cast<float>(league.event.SecondsLeft()), {.TimeFormatOptions = DetailedDaysFormatting});
    view.ShowTier(league.Tier(), league.HighestTier(), looks.name);
    if (!league.HasTiers()) looks.objective(league.event.Meta()->ObjectiveType).ShowOn(*view.badge);
    view.ShowWaiting();
    {
        views::ScopedView closed(&view);
        auto state = views.ShowView(view);
        Fiber filling(FillBoard(&view));
        const auto isOpen = [&] { return !plays && !state->ClosingResult.has_value() && league.event.IsOn(); };
        while (isOpen() || isGiving) {
            if (wantsToKnow && !isGiving && !view.waiting->IsActive()) {  // else he would miss what is new in his list
                co_await ShowInfo(views);
                wantsToKnow = false;  // also what he has pressed meanwhile
            }
            co_await Frame{};
        }
    }
    if (!league.event.IsOn()) co_return co_await ShowEndOrWhyNot(views);
    if (plays.value_or(false)) hasBegunLevel = needs.levelFlows.StartNextLevelFlow();
}

void LeagueScreens::TellOfRewards(const std::string& id, const char* track, int reward, int of) const {
    league.needs.analytics.LogEvent(analytics::TooltipEvent{.FeatureInstanceID = id,
                                                            .FeatureType = league.options.type,
                                                            .SubFeatureName = track,
                                                            .RewardID = reward,
                                                            .RewardQuantity = of});
}

struct LeagueScreens::News {
    Handle<LeagueListView> list;
    Handle<GroupGoalsDisplay> groupGoals;
    int fromRank = 0, toRank = 0;
    int fromPlace = 0, toPlace = 0;  // of points that don't count yet
    int fromProgress = 0, toProgress = 0;
    int claimed = -1;  // the last present of all that he had
    std::vector<LeagueGift> gifts = {};
    Handle<LeagueEndView> end = nullptr;  // whose button comes when he has seen it

    bool HasAny() const {
        return fromRank != toRank || fromPlace != toPlace || fromProgress != toProgress || !gifts.empty();
    }
};

// One row moves at a time.
LeagueScreens::News LeagueScreens::NewsOn(const TournamentLeaderboard& board) const {
    const auto& data = *league.event.Data();
    const int rank = board.GetUserRank();  // -1: he has only points that are not saved
    const int place = board.PendingPlace();
    const int last = static_cast<int>(league.Latest()->Entries.size());
    const int previousRank = rank < 1 ? rank : league.climbsAgain ? last : league.PreviousRank();
    const bool canPendingMove = previousRank == rank && data.LastShownPendingPlace > 0;
    const int total = board.GetTotalScore();
    return {.fromRank = previousRank,
            .toRank = rank,
            .fromPlace = canPendingMove ? data.LastShownPendingPlace : place,
            .toPlace = place,
            .fromProgress = league.GroupGoals().empty() ? total : data.LastShownGroupGoalProgress,
            .toProgress = total,
            .claimed = data.HighestClaimedGroupRewardIndex};
}

Routine<> LeagueScreens::FillBoard(Handle<LeagueMapView> view) {
    constexpr float patience = 5;
    auto error = TournamentRequestError::NoError;
    if (listCameByItself && league.Latest())
        league.Send();  // he has not asked, and need not hear that a line is missing: the news is known
    else
        error = co_await league.Synchronize();
    showsListSoon = false;
    while (view && league.event.Data() && error != TournamentRequestError::NoError) {
        view->ShowProblem(Explain(error), league.event.Id(), league.event.Data()->TournamentBucketId);
        if (error != TournamentRequestError::UnknownError) co_return;
        do co_await Wait{patience};  // the line may be back
        while (view && league.AsksInVain());
        if (view && league.event.IsOn()) error = co_await league.Synchronize();
    }
    if (!view || !league.event.Data()) co_return;  // it may have ended on his other phone
    const int pending = looks.pending ? looks.pending() : 0;
    const auto& player = league.needs.profiles.GetLocalProfile();
    const auto board =
        pending > 0 ? league.Latest()->WithPending(pending, {player.Avatar, L::Get("Not saved")}) : *league.Latest();
    News news = NewsOn(board);
    const auto objective = looks.objective(league.event.Meta()->ObjectiveType);
    view->ShowList({.board = board.WithPendingAt(news.fromPlace),
                    .previousRank = news.fromRank,
                    .tier = league.TierConfig(),
                    .tierIndex = league.Tier(),
                    .highestTier = league.HighestTier(),
                    .segmentOf = [this](int at) { return league.SegmentOf(at); },
                    .rewards = league.Rewards(),
                    .objective = objective,
                    .inventory = needs.inventory});
    view->groupGoals->Show(league.GroupGoals(), news.fromProgress, news.toProgress, news.claimed, objective,
                           needs.inventory);
    if (looks.listed) looks.listed(view->GetObject());
    league.event.Data()->LastShownPendingPlace = news.toPlace;
    news.list = view;
    news.groupGoals = view->groupGoals;
    news.gifts = league.ClaimGroupGoals();
    league.ListWasShown(listCameByItself);
    if (!news.HasAny()) co_return;
    view->Hold(true);  // he sees what he gets
    isGiving = true;
    OnExit released{[=, this] {
        isGiving = false;
        if (view) view->Hold(false);
    }};
    co_await ShowNews(std::move(news));
}

Routine<> LeagueScreens::ShowNews(News news) {
    OnExit told{[end = news.end] {
        if (end) end->OfferClaim();
    }};
    co_await Wait{news.list->delayBeforeRankAnimation};
    if (news.list && news.fromRank != news.toRank) {
        audio::Sounds::Play(news.toRank < news.fromRank ? "Wings" : "Drop");
        co_await news.list->Climb(news.toRank);
    }
    if (news.list && news.fromPlace != news.toPlace) {
        audio::Sounds::Play("Wings");
        co_await news.list->rows->AnimatePendingEntry(news.toPlace);
    }
    if (news.groupGoals) co_await news.groupGoals->Animate(news.fromProgress, news.toProgress);
    if (news.gifts.empty()) co_return;
    audio::Sounds::Play("GoalDone");
    for (int i = 1; news.groupGoals && i <= std::ssize(news.gifts); ++i) news.groupGoals->MarkTaken(news.claimed + i);
    co_await ShowRewards(std::move(news.gifts), In::Parcels);
}

Routine<> LeagueScreens::ShowInfo(views::IViewPresentation& views) {
    if (looks.explain) {  // also if he has asked for it: he needs to be told so much the less often
        ++league.event.Always().TimesSeenInfoView;
        if (auto* data = league.event.Data()) data->InfoViewShown = true;
        league.event.Save();
        co_return co_await looks.explain(views);
    }
    if (!league.HasJoined() || !league.HasTiers()) co_return co_await ShowQualificationInfo(views);
    auto& view = Create<LeagueInfoView>("Contests/LeagueInfoView");
    view.Show(league.Tier(), league.HighestTier() + 1);
    co_await views::Ask<bool>(views, view, {{view.Closed, true}});
}

Routine<> LeagueScreens::ShowQualificationInfo(views::IViewPresentation& views) {
    const auto meta = league.event.Meta();
    if (!meta) co_return;  // it has just ended on his other phone
    auto& view = Create<LeagueQualificationInfoView>(looks.qualificationInfo);
    view.Show(looks.objective(meta->ObjectiveType));
    co_await views::Ask<bool>(views, view, {{view.Closed, true}});
}

Routine<> LeagueScreens::ShowRewards(std::vector<LeagueGift> gifts, In wrapping) {
    const float pause = gifts.size() > 1 ? 0.5f : 0;  // each has its own moment
    for (auto& gift : gifts) {
        if (!gift.granted && league.givesAgain) gift.granted = needs.rewards.Grant(gift.Items, league.options.name);
        if (!gift.granted) {  // it had to wait for this
            gift.granted = std::make_shared<InventoryItemTransaction>();
            gift.granted->Add(gift.Items, "");
        }
        DefaultGiftRewardData show;
        show.RewardTier = gift.Tier;
        show.HasChestVisuals = wrapping == In::Chests;
        co_await needs.rewards.Show(std::exchange(gift.granted, nullptr), show);
        co_await Wait{pause};
    }
}

// ---- The end ----

bool LeagueScreens::HasEndToShow() {
    const auto& ended = league.event.Always().Ended;
    if (!outcome || !ended) outcome = ended;  // of a time before the game was closed, or somebody else plays now
    return outcome.has_value();
}

void LeagueScreens::AddNotSeen(const std::string& item, int& amount) const {
    const auto& ended = league.event.Always().Ended;
    const bool willSeeIt = comesUp || league.Config().FeatureEnabled;  // by its button
    if (!ended || !willSeeIt || league.givesAgain) return;
    for (auto* gifts : {&ended->groupGifts, &ended->rewards})
        for (auto& gift : *gifts) amount += ItemAmount::GetAmount(gift.Items, item);
}

static Routine<> Thank(views::IViewPresentation& views, std::string league) {
    auto& view = Create<views::BasicDialogView>("Contests/LeagueThanksView");
    view.Setup(league, std::nullopt, L::Get("Take it"), std::nullopt);
    view.OnResultChanged = [&view](auto) {
        if (!view.IsClosing()) view.Close();
    };
    co_await views.ShowViewAndWait(view);
}

Routine<> LeagueScreens::ShowEnd(views::IViewPresentation& views) {
    using enum League::End;
    needs.shown.PauseUpdates();  // until he has seen it all
    OnExit counted{[this] { needs.shown.UnpauseUpdates(); }};
    auto seen = *std::exchange(outcome, {});
    if (seen.end == TakenElsewhere)
        co_await views::Tell(views, L::Get(looks.name),
                             L::Get("The reward for this tournament has already been claimed on another device.") +
                                 "\n" + IdentifiersOf(seen.FeatureInstanceId, seen.TournamentBucketId));
    if (seen.end == NotFound)
        co_await views::Tell(views, L::Get(looks.name),
                             Explain(TournamentRequestError::TournamentNotFound) + "\n" +
                                 IdentifiersOf(seen.FeatureInstanceId, seen.TournamentBucketId));
    if (seen.end == NeverJoined) co_await Thank(views, L::Get(looks.name));
    if (seen.end == Presented) co_await ShowFinalList(views, seen);
    if (!league.givesAgain) league.event.Always().Ended.reset();
    league.event.Save();
    co_await ShowRewards(std::move(seen.rewards), In::Chests);
    if (seen.end != Presented || (seen.segment == LeagueSegment::Remain && seen.newTier == 0)) co_return;
    auto& view = Create<LeagueTierOutcomeView>("Contests/LeagueTierOutcomeView");
    view.Show(seen.segment, seen.newTier, seen.highestTier);
    co_await views::Ask<bool>(views, view, {{view.Dismissed, true}});
}

Routine<> LeagueScreens::ShowFinalList(views::IViewPresentation& views, League::Outcome& seen) {
    auto& view = Create<LeagueEndView>(looks.end);
    const auto board = seen.Board();
    view.Show(seen, looks.objective(seen.ObjectiveType), needs.inventory);
    On prizes{view.RewardsShown, [&](int rank) {
                  TellOfRewards(seen.FeatureInstanceId, "Regular", rank, seen.Prizes().GetMaximumRankToGetReward());
              }};
    On goals{view.groupGoals->RewardsShown, [&](int goal) {
                 TellOfRewards(seen.FeatureInstanceId, "GroupGoals", goal, static_cast<int>(seen.GroupGoals.size()));
             }};
    Fiber telling(ShowNews({.list = &view,
                            .groupGoals = view.groupGoals,
                            .fromRank = seen.PreviousRank,
                            .toRank = board.GetUserRank(),
                            .fromProgress = seen.GroupProgress,
                            .toProgress = board.GetTotalScore(),
                            .claimed = seen.GroupClaimed,
                            .gifts = std::move(seen.groupGifts),
                            .end = &view}));
    views::ScopedView closes(&view);
    const bool takes = co_await views::Ask<bool>(views, view, views::Closes::ByCaller, {{view.Claimed, true}});
    if (takes) {
        view.claim->SetActive(false);
        if (seen.rewards.empty()) co_return;
        const ui::InputLock watches;
        co_return co_await view.Celebrate(board.GetUserRank());
    }
    while (!telling.IsTerminated()) co_await Frame{};  // others have closed it
}

}  // namespace features::contests
