#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/levelplay/UncompletedAttempts.h"
#include "game/match3/Headless.h"
#include "game/ui/UICamera.h"
#include "game/views/ViewManager.h"

namespace levelplay {
namespace {

struct Lives : economy::ILivesManager {
    int GetLivesCount() const override { return count; }
    bool IsOutOfLives() const override { return count < 1; }
    bool HasUnlimitedLives() const override { return false; }
    int GetTimeLeftForInfiniteLives() const override { return 0; }
    void UseLifeIfNotUnlimited(std::string) override { --count; }
    int count = 3;
};

struct Cut : IFullScreenTransition {
    Routine<> TransitionOut() override { co_return; }
    Routine<> TransitionIn() override { co_return; }
    void FullyOut() override {}
};

struct Context : IPlayFlowContext {
    std::string Identifier() const override { return "Main"; }
    bool ConsumesNormalLives() const override { return true; }
    bool AllowRetries() const override { return true; }
    bool SkipLevelStartView() const override { return false; }
    std::string GetLevelDescriptionForEndUser() const override { return "Level"; }
    Routine<PostLevelPlayedAction> ShowVictoryScreenAndChooseAction(LevelAttempt&) override {
        ++victories;
        co_return PostLevelPlayedAction::Exit;
    }
    int victories = 0;
};

// Plays by the views' own buttons, and writes down what the flow tells.
class PlayFlowTest : public testing::Test {
protected:
    PlayFlowTest() {
        engine::Clock::MakeVirtual();
        engine::Input::Reset();
        engine::Device::SetScreenSize({720, 1280});
        engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        manager.emplace();
        presentation.emplace(*manager);
        playLevels.emplace(*presentation, lives);
        flows.emplace(screens, *presentation, lives, *playLevels, events);
    }
    ~PlayFlowTest() override {
        fiber.Terminate();
        flow.reset();
        flows.reset();
        manager.reset();
        ui::UICamera::ResetState();
        engine::Scene::Clear();
        engine::Device::SetCurrent(nullptr);
    }

    template <class... A> void Note(HookList<A...>& hooks, std::string name) {
        notes.push_back(hooks.Register([this, name](A...) {
            told.push_back(name);
            return Routine<>();
        }));
    }

    void Start(int level) {
        flow = flows->CreateCorePlayFlow(LevelProxy("Main", level - 1), context);
        notes.push_back(On(flow->LevelSessionStarted, [this] { told.push_back("session"); }));
        notes.push_back(On(flow->LevelSessionEnded, [this] { told.push_back("session ended"); }));
        notes.push_back(On(flow->PlayFlowEnded, [this] { told.push_back("flow ended"); }));
        Note(flow->LevelStartedHook, "started");
        Note(flow->LevelEndedHook, "ended");
        notes.push_back(flow->ContinueDismissedHook.Register([this](this auto, LevelAttempt&) -> Routine<bool> {
            told.push_back("continue dismissed");
            co_return false;
        }));
        fiber.Start(flow->Run());
    }

    template <class View> View& Await() {
        for (int frame = 0; frame < 1200; ++frame) {
            engine::Application::Step(1 / 60.f);
            if (auto* view = manager->FindView<View>(); view && !view->IsClosing()) return *view;
        }
        throw std::runtime_error("the view never came");
    }
    void Frames(int count) {
        while (count--) engine::Application::Step(1 / 60.f);
    }
    GameBoard& AwaitBoard() {
        auto& view = Await<GameView>();
        for (int frame = 0; frame < 600 && !view.IsPauseButtonVisible(); ++frame) Frames(1);
        Frames(60);
        return *view.board;
    }
    void Play(GameBoard& board, int taps) {
        match3::Random choice(5);
        for (int i = 0; i < taps; ++i) {
            for (int frame = 0; frame < 600 && !board.IsBoardInteractable(); ++frame) Frames(1);
            const auto tap = match3::ChooseTap(board.Simulation(), choice);
            board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(*tap));
        }
    }

    On stepFibers{engine::Application::Fibers, [] { FiberCtrl::ForceUpdate(); }};
    Lives lives;
    Cut cut;
    FullScreenManager screens{cut};
    PlayFlowEvents events;
    std::shared_ptr<Context> context = std::make_shared<Context>();
    std::optional<views::UIViewManager> manager;
    std::optional<views::ViewPresentation> presentation;
    std::optional<PlayLevelFactory> playLevels;
    std::optional<PlayFlowFactory> flows;
    std::shared_ptr<CorePlayFlow> flow;
    std::vector<On> notes;
    std::vector<std::string> told;
    Fiber fiber;
};

TEST_F(PlayFlowTest, ALostLevelCostsALifeAndLeadsToARetry) {
    Start(4);
    Await<LevelStartView>().PlayButtonClicked.Raise();
    auto& board = AwaitBoard();
    Play(board, 2);
    EXPECT_EQ(board.MovesUsed(), 2);
    board.CheatFail();
    Await<OutOfMovesView>().CloseClicked.Raise();
    auto& again = Await<LevelStartView>();
    EXPECT_EQ(told, (std::vector<std::string>{"session", "started", "continue dismissed", "ended", "session ended",
                                              "session"}));
    EXPECT_EQ(lives.count, 2);
    again.DismissButtonClicked.Raise();
    Frames(120);
    EXPECT_TRUE(fiber.IsTerminated());
    EXPECT_EQ(told.back(), "flow ended");
    EXPECT_EQ(flow->FinalLevelAttempt()->FinalEndState, LevelEndState::Failed);
    EXPECT_EQ(screens.Top(), nullptr);
}

TEST_F(PlayFlowTest, AWonLevelShowsItsResultAndEnds) {
    Start(4);
    Await<LevelStartView>().PlayButtonClicked.Raise();
    AwaitBoard().CheatComplete();
    Frames(240);
    EXPECT_EQ(context->victories, 1);
    EXPECT_EQ(lives.count, 3);
    EXPECT_EQ(told, (std::vector<std::string>{"session", "started", "ended", "session ended", "flow ended"}));
}

TEST_F(PlayFlowTest, ABoughtContinueGoesOnWithTheSameBoard) {
    Start(4);
    Await<LevelStartView>().PlayButtonClicked.Raise();
    auto& board = AwaitBoard();
    Play(board, 1);
    board.CheatFail();
    Await<OutOfMovesView>().ContinueClicked.Raise();
    Frames(180);
    EXPECT_EQ(board.MovesUsed(), 1);
    EXPECT_EQ(board.Session().GetExtraMovesAddedBySource(ExtraMovesSource::Continue), 5);
    board.CheatComplete();
    Frames(240);
    EXPECT_EQ(context->victories, 1);
    EXPECT_EQ(flow->FinalLevelAttempt()->GetNumberOfContinuesUsedByContext(ContinueType::Coins), 1);
}

TEST_F(PlayFlowTest, LeavingIsFreeBeforeTheFirstMove) {
    for (int moves : {0, 1}) {
        const int before = lives.count;
        Start(4);
        Await<LevelStartView>().PlayButtonClicked.Raise();
        Play(AwaitBoard(), moves);
        Frames(60);
        Await<GameView>().PauseButtonClicked.Raise();
        Await<LevelPauseView>().ExitButtonClicked();
        if (moves > 0) Await<AbandonLevelView>().QuitClicked.Raise();
        Frames(240);
        EXPECT_TRUE(fiber.IsTerminated());
        EXPECT_EQ(lives.count, before - moves);
        EXPECT_EQ(flow->FinalLevelAttempt()->FinalEndState,
                  moves ? LevelEndState::Abandoned : LevelEndState::Undetermined);
    }
}

TEST_F(PlayFlowTest, AnAttemptThatTheProgramEndedIsToldAtTheNextStart) {
    MemoryStorage storage;
    MemoryString boot;
    Event<> resumed;
    auto found = [&] {  // a start of the game
        composition::ApplicationLifeCycleEvents life(boot, resumed);
        UncompletedLevelAttempts attempts(storage, events, life);
        std::string text;
        On told{attempts.UncompletedAttemptFound, [&](const UncompletedLevelAttempt& attempt) {
                    text = fmt::format("level {}, {}", attempt.LevelHumanNumber, attempt.LevelAttemptCount);
                }};
        life.BootWasCompleted();
        return text;
    };
    EXPECT_EQ(found(), "");
    for (int moves : {0, 1}) {
        {
            composition::ApplicationLifeCycleEvents life(boot, resumed);
            UncompletedLevelAttempts attempts(storage, events, life);
            Start(4);
            Await<LevelStartView>().PlayButtonClicked.Raise();
            Play(AwaitBoard(), moves);
            Frames(60);
        }
        EXPECT_EQ(found(), moves ? "level 4, 1" : "");
        EXPECT_EQ(found(), "") << "only once";
        fiber.Terminate();
        flow.reset();
        Frames(10);
    }
}

TEST_F(PlayFlowTest, ALevelThatCantBeReadGivesTheScreenBack) {
    Start(9999);
    Await<LevelStartView>().PlayButtonClicked.Raise();
    Frames(60);
    EXPECT_EQ(told.back(), "flow ended");
    EXPECT_EQ(screens.Top(), nullptr);
}

}  // namespace
}  // namespace levelplay
