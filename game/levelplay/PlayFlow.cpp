#include "game/levelplay/PlayFlow.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "game/economy/Lives.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"

namespace levelplay {

CorePlayFlow::CorePlayFlow(Services services, levelplay::LevelProxy level, std::shared_ptr<IPlayFlowContext> context)
    : LevelProxy(std::move(level)), PlayFlowContext(std::move(context)), services(services) {}
CorePlayFlow::~CorePlayFlow() = default;

Routine<> CorePlayFlow::Run() {
    // However the visit ends, also by an exception: no board is left behind, and everybody learns that it is over.
    OnExit end([this] {
        if (implementation) implementation->CleanUp();
        PlayFlowEnded.Raise();
    });
    implementation = services.playLevels.CreatePlayLevelImplementor(LevelProxy, PlayFlowContext);
    std::exception_ptr failure;
    try {
        bool playAgain = true;
        for (int sessions = 0; playAgain; ++sessions) playAgain = co_await RunSession(sessions);
    } catch (...) {
        failure = std::current_exception();  // a level that can't be played still gives the screen back
    }
    if (services.screens.Top().get() == this) co_await services.screens.Pop();
    if (failure) std::rethrow_exception(failure);
}

Routine<bool> CorePlayFlow::RunSession(int priorSessions) {
    currentSession = std::make_unique<LevelSessionRunner>(*this);
    LevelSessionStarted.Raise(*currentSession);
    auto outcome = co_await currentSession->Run(priorSessions);
    if (outcome.attempt) latestAttempt = outcome.attempt;
    FinalPostLevelAction = currentSession->EndAction;
    LevelSessionEnded.Raise(*currentSession);
    co_return outcome.playLevelAgain;
}

Routine<> CorePlayFlow::EnsureGameScreen() {
    co_await services.screens.WaitForChange();  // of the map, say, whose language has changed as he pressed "Play"
    if (services.screens.Top().get() == this)
        co_await services.screens.ChangeToSameScreen();
    else
        co_await services.screens.Push(shared_from_this());
}

Routine<> CorePlayFlow::ScreenAcquired() {
    implementation->CreateViews();
    co_return;
}

void CorePlayFlow::ScreenLost() { implementation->CleanUp(); }

LevelSessionRunner::LevelSessionRunner(CorePlayFlow& flow) : SessionId(engine::NewUuid()), PlayFlow(flow) {}

Routine<LevelSessionRunner::Outcome> LevelSessionRunner::Run(int priorAttempts) {
    Outcome outcome;
    IPlayFlowContext& context = *PlayFlow.PlayFlowContext;
    if (!co_await AskToStart(priorAttempts > 0)) co_return outcome;
    co_await PlayFlow.EnsureGameScreen();

    auto attempt = outcome.attempt = std::make_shared<LevelAttempt>(*this);
    co_await attempt->Run();
    outcome.playLevelAgain = attempt->FinalEndState == LevelEndState::Failed && context.AllowRetries();
    if (!attempt->Completed()) co_return outcome;

    EndAction = co_await context.ShowVictoryScreenAndChooseAction(*attempt);
    co_await PlayFlow.ResultsShownHook.InvokeAll(PlayFlow, EndAction);
    outcome.playLevelAgain = EndAction == PostLevelPlayedAction::Retry;
    co_return outcome;
}

Routine<bool> LevelSessionRunner::AskToStart(bool isRetrying) {
    levelplay::LevelStartInfo info;
    if (!PlayFlow.PlayFlowContext->SkipLevelStartView()) {
        co_await ShowLevelStartView(PlayFlow, PlayFlow.services.views, isRetrying, info);
        for (auto& booster : PlayFlow.GameImplementation().GetBoosterInfo()) {
            const bool isUsed = booster.isSelected && booster.isPregame && !booster.isUnlimited && !booster.isFree;
            info.BoosterInventory.push_back({booster.id, booster.inventoryAmount - isUsed});
            if (booster.isSelected)
                (booster.isUnlimited ? info.SelectedUnlimitedPregameBoosters : info.SelectedRegularPregameBoosters)
                    .push_back(booster);
        }
        if (!info.DidStart) co_return false;
    }
    if (!co_await EnsureUserHasEnoughLives()) co_return false;
    info.UnlimitedLivesTimeLeft = PlayFlow.services.lives.GetTimeLeftForInfiniteLives();  // he may have just got them
    LevelStartInfo = info;
    co_return true;
}

bool LevelSessionRunner::HasEnoughLives() const {
    auto& lives = PlayFlow.services.lives;
    return !PlayFlow.PlayFlowContext->ConsumesNormalLives() || !lives.IsOutOfLives() || lives.HasUnlimitedLives();
}

Routine<bool> LevelSessionRunner::EnsureUserHasEnoughLives() {
    if (HasEnoughLives()) co_return true;
    co_await PlayFlow.GameImplementation().ShowOutOfLivesView();
    if (HasEnoughLives()) co_return true;
    co_await PlayFlow.UserDismissedOutOfLives.InvokeAll(*this);
    co_return false;
}

LevelAttempt::LevelAttempt(LevelSessionRunner& session)
    : PlayFlow(session.PlayFlow), SessionId(session.SessionId), LevelProxy(PlayFlow.LevelProxy) {}

int LevelAttempt::GetNumberOfContinuesUsedByContext(const std::string& continueType) const {
    auto found = continuesUsed.find(continueType);
    return found == continuesUsed.end() ? 0 : found->second;
}

Routine<> LevelAttempt::Run() {
    begun = engine::Clock::PlayedTime();
    PlayFlow.GameImplementation().StartAttempt();
    co_await PlayFlow.LevelStartedHook.InvokeAll(*this);
    const LevelEndState endState = co_await PlayLevelUntilNoContinues();
    FinalEndState = endState;
    SecondsPlayed = engine::Clock::PlayedTime() - begun;
    Stats = PlayFlow.GameImplementation().ConcludeAttemptAndGetStats();
    co_await PlayFlow.LevelEndedHook.InvokeAll(*this);
}

Routine<LevelEndState> LevelAttempt::PlayLevelUntilNoContinues() {
    PlayLevelImplementation& game = PlayFlow.GameImplementation();
    LevelEndResult end = co_await game.PlayUntilImmediateEndState();
    while (end.state == LevelEndState::Failed && !end.unableToContinue) {
        KeepPlayingResult offer = co_await game.RunContinueFlow();
        if (!offer.shouldContinue) offer.shouldContinue = co_await PlayFlow.ContinueDismissedHook.InvokeAll(*this);
        if (!offer.shouldContinue) break;
        ++continuesUsed[offer.continueType];
        SecondsPlayed = engine::Clock::PlayedTime() - begun;
        Stats = game.GetStats();
        co_await PlayFlow.LevelContinuedHook.InvokeAll(*this, offer);
        end = co_await game.PlayUntilImmediateEndState();
    }
    co_return end.state;
}

std::shared_ptr<CorePlayFlow> PlayFlowFactory::CreateCorePlayFlow(LevelProxy level,
                                                                  std::shared_ptr<IPlayFlowContext> context) {
    auto flow = std::make_shared<CorePlayFlow>(services, std::move(level), std::move(context));
    events.PlayFlowCreated.Raise(*flow);
    return flow;
}

PlayFlowContextGetter::PlayFlowContextGetter(PlayFlowEvents& events) {
    created = On(events.PlayFlowCreated, [this](CorePlayFlow& flow) {
        context = flow.PlayFlowContext;
        ended = On(flow.PlayFlowEnded, [this] { context = nullptr; });
    });
}

}  // namespace levelplay
