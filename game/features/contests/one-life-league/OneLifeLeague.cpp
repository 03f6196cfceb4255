#include "game/features/contests/one-life-league/OneLifeLeague.h"

#include "engine/particles/ParticleSystem.h"
#include "game/audio/Sounds.h"
#include "game/features/account/profile/Profile.h"
#include "game/features/contests/league/LeagueReports.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Random.h"
#include "game/ui/Label.h"
#include "game/views/Animators.h"
#include "game/views/SharedViews.h"
#include "game/views/TimerLabel.h"

namespace features::contests {

// ---- Points ----

void OneLifeLeague::Count(const levelplay::LevelResult& level) {
    if (!league.event.Data()) return;
    if (level.WasWonSince) return;  // on his other phone, with all that is at stake now
    // After its end nothing is at stake, and he is told which points came too late. But a level that he left by closing
    // the game was lost then, and only this start tells of it.
    if (!league.event.IsOn() && !level.WasClosed) return league.Won(level.IsWon() ? level.Counted(name) : 0);
    // Nothing is lost before he is let in, nor by closing the game before there was a list to save it in.
    const bool wasIn = level.WasClosed ? league.HasJoined() : league.HasQualified();
    auto& data = *league.event.Data();
    hasJustCome &= level.WasClosed;
    latestSession = level.LevelSessionId;
    if (wasIn || level.IsWon()) ++data.LevelsPlayedSinceScoreEvent;
    if (level.IsWon()) {
        league.Won(level.Counted(name));
        mayChoose = data.PendingLeagueProgress > 0;  // also of former levels: the next one puts them at stake
        return;
    }
    const int lost = data.PendingLeagueProgress + level.Counted(name);
    if (wasIn && lost > 0)
        needs.analytics.LogEvent(
            league.About(TournamentScoreLostEvent{{{}, latestSession, data.LevelsPlayedSinceScoreEvent}, lost}));
    if (wasIn) data.EndRun();
    league.event.Save();
}

void OneLifeLeague::Commit() {
    if (!league.event.IsOn()) return;
    auto& data = *league.event.Data();
    needs.analytics.LogEvent(league.About(TournamentScoreCommittedEvent{
        {{}, latestSession, data.LevelsPlayedSinceScoreEvent}, data.PendingLeagueProgress}));
    data.BestProgress = std::max(data.BestProgress, data.PendingLeagueProgress);
    data.EndRun();
    league.event.Save();
    screens.showsListSoon = !league.IsOutOfReach();  // without a line it could only say so
    league.Send();
}

void OneLifeLeague::ClimbOn() {
    if (!league.event.IsOn()) return;
    league.event.Data()->RiskedProgress = league.event.Data()->PendingLeagueProgress;
    league.event.Save();
}

// ---- Before a level ----

// Also what his other phone has saved.
int OneLifeLeague::BestSaved() const {
    return std::max(league.event.Data()->BestProgress, league.Latest() ? league.Latest()->GetUserScore() : 0);
}

int OneLifeLeague::StageSavedFor(int rank) const { return Beanstalk::StageForRank(BestSaved() > 0 ? rank : -1); }

int OneLifeLeague::SavedStage() const {
    return StageSavedFor(league.Latest() ? league.Latest()->GetUserRank()
                                         : league.event.Data()->LastShownLeaderboardRank);
}

void OneLifeLeague::ShowStanding(Object& made) {
    standing = made;
    const int pending = league.event.Data()->PendingLeagueProgress;
    screens.FillStanding(made, pending);
    if (SavedStage() == 0) made.FindBelow<LeagueStanding>()->rank->SetText(pending > 0 ? L::Get("Not saved") : "");
    ShowStalk(made, growing);
}

static Routine<> GrowSoon(Handle<const Beanstalk> stalk, int from, int to, int paleFrom = 0, int paleTo = 0) {
    co_await Wait{stalk->delayBeforeRankAnimation};
    if (stalk) co_await FiberHelper::RunParallel(stalk->Grow(from, to), stalk->GrowBlueprint(paleFrom, paleTo));
}

// As high as he has saved it, and pale, where it would be with what he has to lose; both from where he saw them last.
void OneLifeLeague::ShowStalk(Object& view, Fiber& growing) {
    const auto& data = *league.event.Data();
    const int pending = data.PendingLeagueProgress, saved = SavedStage();
    const int place = league.Latest() ? league.Latest()->RankFor(pending) : data.LastShownPendingPlace;
    const int pale = pending > 0 && place > 0 ? Beanstalk::StageForRank(place) : saved;
    const int seen = StageSavedFor(data.LastShownLeaderboardRank);
    const int paleSeen = data.LastShownPendingPlace > 0 ? Beanstalk::StageForRank(data.LastShownPendingPlace) : seen;
    const auto& stalk = *view.FindBelow<Beanstalk>();
    const bool grows = !league.IsOutOfReach();
    stalk.Show(grows ? paleSeen : pale, seen);
    if (grows) growing.Start(GrowSoon(&stalk, seen, saved, paleSeen, pale));
}

// ---- After a win ----

bool OneLifeLeague::IsUrgent() const {
    return league.event.SecondsLeft() < config->MinutesLeftBeforeSubmitWarning * 60;
}

Routine<> OneLifeLeague::Choose() {
    if (!std::exchange(mayChoose, false) || !league.event.IsOn()) co_return;
    // First he hears that he is in; whether he has opened the list doesn't matter.
    if (!league.event.Data()->HasClaimedQualifyingReward) co_return;
    const int pending = league.event.Data()->PendingLeagueProgress, best = BestSaved();
    const bool canSave = pending > best;
    if (!canSave && needs.levels.GetFarthestUnlockedHumanNumber() >= config->LevelLimitForLimitingViews) co_return;
    co_await needs.screens.needs.profile.EnsureChosen();  // he had no line when he came in, or closed the game then
    if (!league.event.IsOn()) co_return;

    auto& view = Create<LeagueClimbView>("OneLifeLeague/LeagueClimbView");
    const bool isUrgent = canSave && IsUrgent();
    view.points->Show(TournamentGoalData(*league.Objective()).Look(), L::FormatNumber(pending));
    view.description->SetText(
        !canSave   ? L::Format("Beat your own score to submit it to the leaderboard or keep going for a higher score!",
                               L::FormatNumber(best))
        : isUrgent ? L::Get("Little time left: save your points!")
                   : L::Get("Submit your score to the leaderboard or keep going for a higher score!"));
    if (!canSave) view.HideSave();
    view.timer->Setup(static_cast<float>(league.event.SecondsLeft()), {.TimeFormatOptions = DetailedDaysFormatting});
    if (isUrgent) {
        auto& pulse = view.timer->GetObject().Add<views::ScalePulsator>();
        pulse.scaleInfluence = {view.pulseScaleAmount, view.pulseScaleAmount, 0};
        pulse.speed = view.pulseSpeed / (2 * std::numbers::pi_v<float>);
    }
    view.player->Show(needs.profiles.GetLocalProfile().Avatar);
    view.beanstalk->Show(0, 0);
    On over{view.timer->TimerExpired, [&view] { view.ShowProblem(TournamentRequestError::SubmitWindowEnded); }};
    Fiber climbing(Climb(&view));
    const Fiber appearing(view.PopInButtons());
    bool saves = false;
    On saved{view.CommitClicked, [&saves] { saves = true; }};  // also with a second finger
    co_await views::Ask<bool>(needs.views, view, views::Closes::NextFrame,
                              {{view.CommitClicked, true}, {view.ContinueClicked, true}});
    if (!saves) co_return ClimbOn();
    if (league.event.IsOn()) co_return Commit();
    co_await views::Tell(needs.views, L::Get("It's over!"), L::Get("These points came too late."));
}

Routine<> OneLifeLeague::ChooseAtStart() {
    if (!hasJustCome || !league.event.IsOn()) co_return;
    const auto& data = *league.event.Data();
    const int risked = IsUrgent() ? 0 : data.RiskedProgress;  // soon he can't save it any more
    if (data.PendingLeagueProgress <= std::max(BestSaved(), risked)) co_return;
    if (!data.HasClaimedQualifyingReward) co_return;  // he hears first that he is in, and then is asked
    hasJustCome = false;
    mayChoose = true;
    co_await Choose();
    if (standing && league.event.IsOn()) ShowStanding(*standing);
}

// As high as the points would bring him.
Routine<> OneLifeLeague::Climb(Handle<LeagueClimbView> view) {
    view->PlacePlayer(LeagueClimbView::PlaceOf(1));
    constexpr float patience = 5;
    while (true) {
        const auto error = co_await league.Synchronize();
        if (!view || !league.event.Data()) co_return;
        if (error == TournamentRequestError::NoError) break;
        view->ShowProblem(error);
        if (error != TournamentRequestError::UnknownError) co_return;
        do co_await Wait{patience};  // the line may be back
        while (view && league.AsksInVain());
        if (!view || !league.event.IsOn()) co_return;
    }
    view->status->GetObject().Parent()->SetActive(false);
    const auto now = *league.Latest();
    auto& data = *league.event.Data();
    const int pending = data.PendingLeagueProgress, saved = SavedStage();
    const int rank = now.RankFor(pending), stage = Beanstalk::StageForRank(rank);
    data.LastShownPendingPlace = now.WithPending(pending, {}).PendingPlace();
    league.event.Save();
    view->waiting->SetActive(false);
    view->rank->SetText(std::to_string(rank));
    view->rank->GetObject().Parent()->SetActive(true);
    view->beanstalk->Show(10, saved);  // whoever is ahead stands on a leaf, too
    view->ShowRivals(now, stage);
    if (saved != stage) audio::Sounds::Play("Leaves");
    co_await FiberHelper::RunParallel(view->beanstalk->Grow(saved, stage), view->Ride(saved, stage));
}

void LeagueClimbView::ShowProblem(TournamentRequestError error) {
    const bool isOver = error == TournamentRequestError::SubmitWindowEnded;  // nothing is wrong with his connection
    waiting->SetActive(false);
    status->GetObject().Parent()->SetActive(!isOver);
    status->SetText(Explain(error));
    if (!isOver) return;
    HideSave();
    goOn->SetTitle(L::Get("Continue"));
    description->SetText(L::Get("These points came too late."));
}

Routine<> OneLifeLeagueQualificationView::Fill(int from, int to, int goal) {
    const auto stage = [goal](int collected) { return 1 + 9 * std::min(collected, goal) / std::max(goal, 1); };
    beanstalk->Show(stage(goal), stage(from));
    growing.Start(GrowSoon(beanstalk, stage(from), stage(to)));
    return LeagueQualificationView::Fill(from, to, goal);
}

void OneLifeLeagueEndView::Show(const League::Outcome& outcome, const ObjectiveLook& objective,
                                const InventoryService& inventory) {
    LeagueEndView::Show(outcome, objective, inventory);
    const int stage = Beanstalk::StageForRank(outcome.Board().GetUserRank());
    const int seen = Beanstalk::StageForRank(outcome.PreviousRank);
    beanstalk->Show(stage, seen);
    growing.Start(GrowSoon(beanstalk, seen, stage));
    lighting.Start(LightFireworks());
}

static void Place(engine::Transform& widget, Vec2 at) {
    widget.SetLocalPosition({at.x, at.y, widget.LocalPosition().z});
}

Routine<> OneLifeLeagueEndView::LightFireworks() {
    for (size_t next = 0; sky; ++next) {
        const Vec2 reach = ui::GetElementSize(*sky) / 2.f;
        Object& firework = *sky->Children()[next % sky->Children().size()];
        foundation::EngineRandom random;
        Place(firework.transform, {random.RangeFloat(-reach.x, reach.x), random.RangeFloat(-reach.y, reach.y)});
        firework.Get<engine::ParticleSystem>()->Play();
        co_await Wait{std::max(fireworksSpawnInterval, 0.1f)};
    }
}

Routine<> OneLifeLeagueEndView::Celebrate(int rank) {
    growing.Terminate();
    feast->SetActive(true);
    return beanstalk->Celebrate(Beanstalk::StageForRank(rank));
}

// The other button stands in the middle then.
void LeagueClimbView::HideSave() const {
    save->SetActive(false);
    Place(goOn->GetTransform(), {0, goOn->GetTransform().LocalPosition().y});
}

// As soon as the view stands: who knows what he wants need not wait for the list.
Routine<> LeagueClimbView::PopInButtons() const {
    const auto popIn = [this](Handle<Object> button) {
        return FiberAnimation::ScaleTransform(std::move(button), Vec3(0), Vec3(1), scaleButtonCurve, 0.6f);
    };
    return FiberHelper::RunParallel(popIn(save), popIn(&goOn->GetObject()));
}

Vec2 LeagueClimbView::PlaceOf(int stage) {
    constexpr float first = -186, height = 56;
    const int leaf = std::max(stage, 1);
    return {leaf % 2 == 0 ? -116.f : 56.f, first + height * static_cast<float>(leaf - 1)};
}

void LeagueClimbView::PlacePlayer(Vec2 at) const {
    Place(player->GetTransform(), at);
    Place(points->GetTransform(), {points->GetTransform().LocalPosition().x, at.y});
}

Routine<> LeagueClimbView::Ride(int from, int to) {
    return FiberAnimation::Animate(beanstalk->Duration, {}, [self = Handle(this), from, to](float part) {
        if (self) self->PlacePlayer(glm::mix(PlaceOf(from), PlaceOf(to), part));
    });
}

// The best one of each stage.
void LeagueClimbView::ShowRivals(const TournamentLeaderboard& board, int ownStage) {
    for (int i = 0; i < std::ssize(rivals); ++i) {
        const int stage = i + 2;
        const auto best = std::ranges::find_if(board.Entries, [&](auto& entry) {
            return !entry.IsLocalUser() && entry.Score > 0 && Beanstalk::StageForRank(entry.Rank) == stage;
        });
        auto& portrait = *rivals[static_cast<size_t>(i)];
        portrait.GetObject().SetActive(stage != ownStage && best != board.Entries.end());
        if (best != board.Entries.end()) portrait.Show(best->LeaderboardUser.Avatar);
        Place(portrait.GetTransform(), PlaceOf(stage));
    }
}

}  // namespace features::contests
