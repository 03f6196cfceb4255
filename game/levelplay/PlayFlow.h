#pragma once

// One visit to a level, from the press on play to the return. Read this first.
//
//     CorePlayFlow        the visit: sessions one after another, until the player has had enough
//     LevelSessionRunner  start view, lives, at most one attempt, and after a win the results
//     LevelAttempt        a board from its fresh start to the final end, all continues included
//
// Features don't derive from any of these. They listen to PlayFlowEvents, which hands out every new flow before it
// runs, and register on its hooks:
//
//     On created{events.PlayFlowCreated, [this](CorePlayFlow& flow) {
//         ended = flow.LevelEndedHook.Register([this](LevelAttempt& attempt) { return ShowProgress(attempt); });
//     }};
//
// The board itself is PlayLevelImplementation's (PlayLevel.h).

#include "game/foundation/FullScreenManager.h"
#include "game/foundation/HookList.h"
#include "game/levelplay/Levels.h"
#include "game/levelplay/PlayRecords.h"

namespace economy {
class ILivesManager;
}
namespace views {
class IViewPresentation;
}

namespace levelplay {

class LevelAttempt;
class LevelSessionRunner;
class PlayLevelFactory;
class PlayLevelImplementation;

// What kind of play this is, and what follows a win. Made by whoever starts the flow.
class IPlayFlowContext {
public:
    virtual ~IPlayFlowContext() = default;
    virtual std::string Identifier() const = 0;  // "Main" …
    virtual bool ConsumesNormalLives() const = 0;
    virtual bool AllowRetries() const = 0;  // a failure leads straight into a new session
    virtual bool SkipLevelStartView() const = 0;
    virtual Routine<PostLevelPlayedAction> ShowVictoryScreenAndChooseAction(LevelAttempt& attempt) = 0;
    virtual std::string GetLevelDescriptionForEndUser() const = 0;
    virtual bool IsStillToPlay() const { return true; }  // else its start view goes: he has won it on his other phone
    // A kind of play may have views of its own.
    virtual std::string OutOfMovesView() const { return "LevelPlaying/OutOfMovesView"; }
    virtual std::string AbandonLevelView() const { return "LevelPlaying/AbandonLevelView"; }
};

class CorePlayFlow final : public IFiberRunnable,
                           public IFullScreenOwner,
                           public std::enable_shared_from_this<CorePlayFlow> {
public:
    struct Services {
        FullScreenManager& screens;
        views::IViewPresentation& views;
        economy::ILivesManager& lives;
        PlayLevelFactory& playLevels;
    };
    CorePlayFlow(Services services, LevelProxy level, std::shared_ptr<IPlayFlowContext> context);
    ~CorePlayFlow() override;

    Event<LevelSessionRunner&> LevelSessionStarted, LevelSessionEnded;
    Event<> PlayFlowEnded;

    HookList<LevelProxy, bool> StartViewInitializedHook;     // with the start view open; is it a retry?
    HookList<LevelAttempt&> LevelStartedHook;                // before any play
    BreakableHookList<LevelAttempt&> ContinueDismissedHook;  // true: play goes on all the same
    HookList<LevelAttempt&, KeepPlayingResult> LevelContinuedHook;
    HookList<LevelAttempt&> LevelEndedHook;  // with the final result; what it costs is taken (LevelResult.h)
    HookList<CorePlayFlow&, PostLevelPlayedAction> ResultsShownHook;
    HookList<LevelSessionRunner&> UserDismissedOutOfLives;

    const levelplay::LevelProxy LevelProxy;
    const std::shared_ptr<IPlayFlowContext> PlayFlowContext;
    PlayLevelImplementation& GameImplementation() const { return *implementation; }

    const LevelAttempt* FinalLevelAttempt() const { return latestAttempt.get(); }  // none: the player never played
    PostLevelPlayedAction FinalPostLevelAction = PostLevelPlayedAction::Exit;

    Routine<> Run() override;
    Routine<> EnsureGameScreen();  // a fresh board, also when one is there

    Routine<> ScreenAcquired() override;
    void ScreenLost() override;
    void ScreenReady() override {}

private:
    friend class LevelSessionRunner;
    Routine<bool> RunSession(int priorSessions);  // true: play the level again

    const Services services;
    std::shared_ptr<PlayLevelImplementation> implementation;
    std::shared_ptr<LevelAttempt> latestAttempt;
    std::unique_ptr<LevelSessionRunner> currentSession;
};

class LevelSessionRunner {
public:
    explicit LevelSessionRunner(CorePlayFlow& flow);

    const std::string SessionId;  // a random one, for everything reported about this session
    CorePlayFlow& PlayFlow;
    std::optional<levelplay::LevelStartInfo> LevelStartInfo;  // once the player has started the level
    PostLevelPlayedAction EndAction = PostLevelPlayedAction::Exit;

    struct Outcome {
        std::shared_ptr<LevelAttempt> attempt;  // none if it did not come to one
        bool playLevelAgain = false;
    };
    Routine<Outcome> Run(int priorAttempts);

private:
    Routine<bool> AskToStart(bool isRetrying);
    Routine<bool> EnsureUserHasEnoughLives();
    bool HasEnoughLives() const;
};

class LevelAttempt {
public:
    explicit LevelAttempt(LevelSessionRunner& session);

    CorePlayFlow& PlayFlow;
    const std::string SessionId;
    const levelplay::LevelProxy LevelProxy;
    double SecondsPlayed = 0;  // up to the latest continue, or to the end
    LevelPlayedInfo Stats;
    LevelEndState FinalEndState = LevelEndState::Undetermined;

    bool Completed() const { return FinalEndState == LevelEndState::Completed; }
    bool DidPlayAndFail() const { return Stats.MovesUsed >= 1 && !Completed(); }  // costs a life
    int GetNumberOfContinuesUsedByContext(const std::string& continueType) const;

    Routine<> Run();

private:
    Routine<LevelEndState> PlayLevelUntilNoContinues();
    double begun = 0;
    std::map<std::string, int> continuesUsed;
};

class PlayFlowEvents {
public:
    Event<CorePlayFlow&> PlayFlowCreated;
};

class PlayFlowFactory {
public:
    PlayFlowFactory(FullScreenManager& screens, views::IViewPresentation& views, economy::ILivesManager& lives,
                    PlayLevelFactory& playLevels, PlayFlowEvents& events)
        : services{screens, views, lives, playLevels}, events(events) {}

    std::shared_ptr<CorePlayFlow> CreateCorePlayFlow(LevelProxy level, std::shared_ptr<IPlayFlowContext> context);

private:
    const CorePlayFlow::Services services;
    PlayFlowEvents& events;
};

// What is being played now, for features that behave differently meanwhile.
class PlayFlowContextGetter {
public:
    explicit PlayFlowContextGetter(PlayFlowEvents& events);
    bool HasContext() const { return context != nullptr; }
    IPlayFlowContext* GetContext() const { return context.get(); }

private:
    std::shared_ptr<IPlayFlowContext> context;
    On created, ended;
};

}  // namespace levelplay
