#include "game/levelplay/PlayLevel.h"

#include "engine/scene/Template.h"
#include "game/foundation/Localization.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/PlayFlow.h"
#include "game/levelplay/Tutorial.h"
#include "game/match3/Level.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/views/Presentation.h"

namespace levelplay {

PlayLevelImplementation::PlayLevelImplementation(LevelProxy level, std::shared_ptr<IPlayFlowContext> context,
                                                 views::IViewPresentation& views, LeaveLevelViews& leaveViews)
    : Level(std::move(level)), context(std::move(context)), views(views), leaveViews(leaveViews) {}

void PlayLevelImplementation::CreateViews() {
    loading.emplace("LoadLevel", fmt::format("Level_{}", Level.HumanNumber()), Level.DisplayName());
    gameView = &Create<GameView>("LevelPlaying/GameView");
    views.ShowView(*gameView);
    if (ClusterPowers) gameView->board->ClusterPowers = ClusterPowers();
    gameView->board->StartingMoves = StartingMoves;
    gameView->board->Initialize(Level);
    gameView->board->levelNoLabel->GetObject().SetActive(context->Identifier() ==
                                                         "Main");  // others have no place of their own
    gameView->board->LevelCompleteFunction = [this] {
        DisablePauseButton();
        return LevelCompleted.InvokeAll(*this);
    };
    interactionEnabled = On(gameView->board->InteractionEnabled, [this] { GameboardInteractionEnabled.Raise(*this); });
    DisablePauseButton();
    boardStepFiber.Start(StepBoard());
}

void PlayLevelImplementation::CleanUp() {
    loading.reset();
    boardStepFiber.Terminate();
    playFiber.Terminate();
    if (!gameView) return;
    const Handle<GameView> view = std::exchange(gameView, nullptr);
    view->board->End();
    if (!view->IsClosing()) view->Close();
}

Routine<> PlayLevelImplementation::StepBoard() {
    while (gameView) {
        gameView->board->Step();
        TellOfDecision();
        co_await Frame{};
    }
}

// From here on nobody can leave: the last move still plays, but the level is won or lost.
void PlayLevelImplementation::TellOfDecision() {
    const GameBoard& board = *gameView->board;
    const auto now = board.IsDecided() ? board.Decide().state : LevelEndState::Undetermined;
    if (std::exchange(decision, now) == now || now == LevelEndState::Undetermined) return;
    DisablePauseButton();
    if (now == LevelEndState::Completed) LevelWon.Raise(*this);
}

void PlayLevelImplementation::StartAttempt() {
    lastMoveCount = 0;
    isStartOfAttempt = true;
    hasLeftLesson = false;
    levelPlayedInfo = {};
}

Routine<LevelEndResult> PlayLevelImplementation::PlayUntilImmediateEndState() {
    loading.reset();
    const ProfiledStretch playing{"PlayLevel", fmt::format("Level_{}", Level.HumanNumber()), Level.DisplayName()};
    GameBoard& board = *gameView->board;
    OnExit write([this] {
        GetStats();
        if (gameView) gameView->SetPauseButtonVisible(false);
    });
    if (std::exchange(isStartOfAttempt, false)) co_await PlayTutorialPhase();
    if (hasLeftLesson) co_return LevelEndResult{LevelEndState::Abandoned};
    EnablePauseButton();
    // The result stays Abandoned when the play is cut short.
    isPaused = false;
    playFiber.Start(board.PlayLevel());
    while (playFiber.Step()) {
        const int used = board.MovesUsed();
        if (std::exchange(lastMoveCount, used) != used) MovesUsed.Raise(used);
        co_await Frame{};
    }
    co_return board.EndResult();
}

bool PlayLevelImplementation::WillTeach() const {
    const auto lesson = hasTaught ? nullptr : TutorialFlow::Find(Level);
    return lesson && TutorialFlow::IsStillNeeded(*lesson, Level, FarthestMainLevel ? FarthestMainLevel() : 0);
}

Routine<> PlayLevelImplementation::PlayTutorialPhase() {
    DisablePauseButton();
    co_await PreGamePlay.InvokeAll(*this);
    GamePlayStarted.Raise(*this);
    // What features push runs beside the tutorial.
    Fiber tutorial(FiberBucket::Manual);
    if (WillTeach()) tutorial.Start(gameView->board->PlayTutorial(views));
    hasTaught = true;
    OnExit endTutorial([&tutorial] { tutorial.Terminate(); });  // while the board is still there
    isInLesson = !tutorial.IsTerminated();
    if (isInLesson) EnablePauseButton();
    while (isPaused || tutorial.Step()) {  // its next step would cover the pause window
        playFiber.Step();
        if (hasLeftLesson) co_return;
        co_await Frame{};
    }
    isInLesson = false;
    DisablePauseButton();
    while (playFiber.Step()) co_await Frame{};
    co_await TutorialCompleted.InvokeAll(*this);
}

bool PlayLevelImplementation::PushLogic(Routine<> logic) {
    if (!gameView || !gameView->board->IsBoardInteractable()) return false;
    playFiber.Push(std::move(logic));
    return true;
}

void PlayLevelImplementation::EnablePauseButton() {
    if (!gameView || gameView->board->IsDecided()) return;
    gameView->SetPauseButtonVisible(true);
    pauseClicked = On(gameView->PauseButtonClicked, [this] {
        if (!std::exchange(isPaused, true)) playFiber.Push(Pause());
    });
}

void PlayLevelImplementation::DisablePauseButton() {
    pauseClicked.End();
    if (gameView) gameView->SetPauseButtonVisible(false);
}

Routine<> PlayLevelImplementation::Pause() {
    OnExit resume([this] { isPaused = false; });
    if (gameView->board->IsDecided()) co_return;  // by a tap in the same frame
    GetStats();
    auto& view = Create<LevelPauseView>("LevelPlaying/LevelPauseView");
    if (view.IsConfirmQuitView && gameView->board->MovesUsed() < 1) {
        view.GetObject().Destroy();
        hasLeftLesson = isInLesson;
        playFiber.Terminate();
        co_return;
    }
    if (view.levelName) view.levelName->SetText(L::Format("Level {0}", Level.DisplayName()));
    views::ScopedView closed(&view);
    const std::any result = co_await views.ShowViewAndWait(view);
    auto* chosen = std::any_cast<LevelPauseView::Result>(&result);
    if (!chosen || *chosen != LevelPauseView::Result::Exit) co_return;
    // Nobody has to think twice before the first move, or in a lesson: that costs nothing.
    if (gameView->board->MovesUsed() >= 1 && !isInLesson && co_await leaveViews.AskToAbandonLevel(*this)) co_return;
    hasLeftLesson = isInLesson;
    playFiber.Terminate();
}

Routine<KeepPlayingResult> PlayLevelImplementation::RunContinueFlow() {
    const KeepPlayingResult offer = co_await leaveViews.OfferMoreMoves(*this);
    co_await OutOfMovesViewClosed.InvokeAll(offer);
    if (offer.shouldContinue) gameView->board->GiveContinue(offer.moves, offer.continueType);
    co_return offer;
}

Routine<> PlayLevelImplementation::ShowOutOfLivesView() { return leaveViews.ShowOutOfLives(); }

LevelPlayedInfo PlayLevelImplementation::GetStats() {
    if (gameView) gameView->board->WriteToPlayedLevelResult(levelPlayedInfo);
    levelPlayedInfo.IngameBoostersUsed = IngameBoostersUsed;
    return levelPlayedInfo;
}

LevelPlayedInfo PlayLevelImplementation::ConcludeAttemptAndGetStats() {
    GamePlayEnded.Raise(*this);
    return levelPlayedInfo;
}

std::shared_ptr<PlayLevelImplementation> PlayLevelFactory::CreatePlayLevelImplementor(
    LevelProxy level, std::shared_ptr<IPlayFlowContext> context) {
    auto created = std::make_shared<PlayLevelImplementation>(std::move(level), std::move(context), views, leaveViews);
    created->ClusterPowers = ClusterPowers;
    created->StartingMoves = StartingMoves;
    created->FarthestMainLevel = FarthestMainLevel;
    NewGameStarted.Raise(*created);
    return created;
}

bool GameView::IsPauseButtonVisible() const { return pauseButton && pauseButton->GetObject().IsActive(); }
void GameView::SetPauseButtonVisible(bool visible) {
    if (pauseButton) pauseButton->GetObject().SetActive(visible);
}

}  // namespace levelplay
