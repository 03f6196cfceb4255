#pragma once

// The game screen of one visit, and what happens on it: a board for each session, play until it has an immediate end,
// pause and the way out, and the offer of more moves. Features join in by its hooks and events; PlayLevelFactory hands
// out every new one.

#include "game/foundation/HookList.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/levelplay/LevelSession.h"
#include "game/views/View.h"

namespace match3 {
struct ClusterPower;
}
namespace views {
class IViewPresentation;
}

namespace levelplay {

class GameBoard;
class IPlayFlowContext;
class LeaveLevelViews;

// The screen with the board and all around it: LevelPlaying/GameView.
class COMPONENT() GameView : public views::UIView {
public:
    FIELD() Handle<ui::UIButton> pauseButton;
    FIELD() Handle<GameBoard> board;

    BUTTON(OnPauseButtonClicked) Event<> PauseButtonClicked;
    bool IsPauseButtonVisible() const;
    void SetPauseButtonVisible(bool visible);
};

class COMPONENT() LevelPauseView : public views::UIView {
public:
    FIELD() bool IsConfirmQuitView = false;  // it only asks whether to leave: before the first move nobody is asked
    FIELD() Handle<ui::UILabel> levelName;
    enum class Result { Exit, Dismiss };
    HANDLER void ExitButtonClicked() { Answer(Result::Exit); }
    HANDLER void CloseButtonClicked() { Answer(Result::Dismiss); }

private:
    void Answer(Result result) {
        if (!IsClosing()) CloseWith(result);
    }
};

class PlayLevelImplementation : public std::enable_shared_from_this<PlayLevelImplementation> {
public:
    PlayLevelImplementation(LevelProxy level, std::shared_ptr<IPlayFlowContext> context,
                            views::IViewPresentation& views, LeaveLevelViews& leaveViews);
    ~PlayLevelImplementation() { CleanUp(); }

    HookList<PlayLevelImplementation&> PreGamePlay;        // before the tutorial
    HookList<PlayLevelImplementation&> TutorialCompleted;  // also where there is none: boosters are placed here
    HookList<PlayLevelImplementation&> LevelCompleted;     // the board is won and still there
    HookList<KeepPlayingResult> OutOfMovesViewClosed;
    Event<PlayLevelImplementation&> GamePlayStarted, GameboardInteractionEnabled, GamePlayEnded;
    Event<PlayLevelImplementation&> LevelWon;  // in the frame in which that is decided, before anything shows it
    Event<int> MovesUsed;                      // so far

    const LevelProxy Level;
    const IPlayFlowContext& Context() const { return *context; }
    std::function<std::vector<match3::ClusterPower>()> ClusterPowers;  // of the player's character
    StartingMovesRules StartingMoves;
    std::function<int()> FarthestMainLevel;  // that is unlocked, by its number
    bool WillTeach() const;                  // the next attempt begins with a lesson
    GameBoard* Board() const { return gameView ? &*gameView->board : nullptr; }
    GameView* View() const { return gameView ? &*gameView : nullptr; }

    void CreateViews();
    void CleanUp();

    void StartAttempt();
    Routine<LevelEndResult> PlayUntilImmediateEndState();
    Routine<KeepPlayingResult> RunContinueFlow();
    Routine<> ShowOutOfLivesView();
    LevelPlayedInfo GetStats();
    LevelPlayedInfo ConcludeAttemptAndGetStats();

    // Runs above the board's play, which waits meanwhile. Not while the board is busy: false.
    bool PushLogic(Routine<> logic);

    // Whoever offers boosters before a level tells here which, and what has been chosen.
    std::function<std::vector<BoosterInfo>()> SelectedPregameBoosters;
    std::vector<BoosterInfo> GetBoosterInfo() const {
        return SelectedPregameBoosters ? SelectedPregameBoosters() : std::vector<BoosterInfo>();
    }

    int IngameBoostersUsed = 0;  // since play was pressed

    void EnablePauseButton();
    void DisablePauseButton();

private:
    Routine<> StepBoard();
    void TellOfDecision();
    Routine<> PlayTutorialPhase();
    Routine<> Pause();

    const std::shared_ptr<IPlayFlowContext> context;
    views::IViewPresentation& views;
    LeaveLevelViews& leaveViews;
    Handle<GameView> gameView;
    LevelPlayedInfo levelPlayedInfo;
    bool isStartOfAttempt = false, isPaused = false;
    bool hasTaught = false;  // who tries again knows
    bool isInLesson = false, hasLeftLesson = false;
    LevelEndState decision = LevelEndState::Undetermined;  // that has been told
    int lastMoveCount = 0;
    On interactionEnabled, pauseClicked;
    Fiber playFiber{FiberBucket::Manual};    // the board's play, and above it what is pushed
    std::optional<ProfiledStretch> loading;  // until it can be played
    Fiber boardStepFiber;
};

class PlayLevelFactory {
public:
    PlayLevelFactory(views::IViewPresentation& views, LeaveLevelViews& leaveViews)
        : views(views), leaveViews(leaveViews) {}

    Event<PlayLevelImplementation&> NewGameStarted;
    std::function<std::vector<match3::ClusterPower>()> ClusterPowers;
    StartingMovesRules StartingMoves;  // of every level from now on
    std::function<int()> FarthestMainLevel;
    std::shared_ptr<PlayLevelImplementation> CreatePlayLevelImplementor(LevelProxy level,
                                                                        std::shared_ptr<IPlayFlowContext> context);

private:
    views::IViewPresentation& views;
    LeaveLevelViews& leaveViews;
};

}  // namespace levelplay
