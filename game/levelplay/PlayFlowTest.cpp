#include <filesystem>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/InventorySystem.h"
#include "game/economy/NewPlayer.h"
#include "game/economy/VisualInventorySystem.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/LevelPlaying.h"
#include "game/levelplay/StartView.h"
#include "game/levelplay/TestPlay.h"
#include "game/levelplay/Tutorial.h"
#include "game/levelplay/spare/ContentInPlay.h"
#include "game/match3/Headless.h"
#include "game/match3/Shuffle.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/UICamera.h"
#include "game/views/UIController.h"

namespace levelplay {
namespace {

struct Cut : IFullScreenTransition {
    Routine<> TransitionOut() override { co_return; }
    Routine<> TransitionIn() override { co_return; }
    void FullyOut() override {}
};

struct Shop : economy::IShop {
    explicit Shop(economy::InventoryService& inventory) : inventory(inventory) {}
    Routine<economy::PurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase, std::string) override {
        co_await Wait{timeToPay};
        if (purchase->isStillOffered && !purchase->isStillOffered()) co_return economy::PurchaseResult{false};
        const int price = dynamic_cast<economy::CoinPurchase&>(*purchase).CoinPrice;
        if (inventory.Coins() < price) co_return economy::PurchaseResult{false};
        inventory.Consume("Coin", price, {});
        for (auto& item : purchase->Rewards) inventory.Add(item.ItemId, item.Amount, {});
        co_return economy::PurchaseResult{true};
    }
    economy::InventoryService& inventory;
    float timeToPay = 0;
};

// The game on a device with these texts, from the start to the map.
struct Game {
    explicit Game(MemoryStorage& storage, bool crashedBefore = false) : storage(storage) {
        play.results.DidCrashInLastSession = [=] { return crashedBefore; };
        life.BootWasCompleted();
        engine::Application::Step(1 / 60.f);
    }

    struct Screen {
        Screen() {
            engine::Clock::MakeVirtual();
            engine::Input::Reset();
            engine::Device::SetScreenSize({720, 1280});
            engine::Device::SetCurrent(std::make_unique<engine::RecordingDevice>());
        }
        ~Screen() {
            ui::UICamera::ResetState();
            engine::Scene::Clear();
            engine::Device::SetCurrent(nullptr);
        }
    } screen;
    MemoryStorage& storage;
    MemoryString boot, configurationText, version;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life{boot, resumed};
    ConfigurationService configuration{configurationText, version, 1, true};
    economy::UserSettingsInitializationSystem newPlayer{.needs = {configuration}};
    persistence::UserSettings settings{storage, newPlayer.data};
    persistence::TimeTracker timers{settings, storage, life};
    economy::InventorySystem items{.needs = {settings, timers, life}};
    economy::InventoryService& inventory = items.inventoryService;
    economy::LivesManager lives{
        inventory, items.unlimitedItemsService, items.regenerationItemService, timers, configuration, life, storage};
    Cut cut;
    FullScreenManager screens{cut};
    views::UIViewManager manager;
    views::ViewPresentation presentation{manager};
    views::UIController controller{manager, screens};
    economy::VisualInventorySystem visual{.needs = {inventory, controller}};
    Shop shop{inventory};
    economy::ShopCatalogSystem catalog{.needs = {configuration}};
    FlowStack flowStack;
    liveops::ButtonAreaModel areas{configuration};
    home::PlayButton playButton{areas};
    economy::FreeLivesFlowRegistry freeLives;
    MainLevelsClientSystemComposer play{.needs = {.screens = screens,
                                                  .views = presentation,
                                                  .lives = lives,
                                                  .freeLives = freeLives,
                                                  .inventory = inventory,
                                                  .visualInventory = visual.visualInventory,
                                                  .settings = settings,
                                                  .configuration = configuration,
                                                  .storage = storage,
                                                  .life = life,
                                                  .shop = shop,
                                                  .catalog = catalog.shopCatalog,
                                                  .flowStack = flowStack,
                                                  .playButton = playButton}};
    std::vector<LevelResult> decided;
    On levelDecided{play.results.LevelDecided, [this](const LevelResult& level) { decided.push_back(level); }};
};

// What the player has, and how far he has come.
struct Standing {
    int lives, coins, stars, levelsWon;
    bool operator==(const Standing&) const = default;
    friend std::ostream& operator<<(std::ostream& out, const Standing& s) {
        return out << fmt::format("{{{}, {}, {}, {}}}", s.lives, s.coins, s.stars, s.levelsWon);
    }
};

// Plays by the views' own buttons, as a person would.
class PlayFlowTest : public testing::Test {
protected:
    PlayFlowTest() { game->play.mainLevels.SetCurrentLevel(4); }
    ~PlayFlowTest() override { game->flowStack.TerminateAll(); }

    void Frames(int count) {
        while (count--) {
            engine::Application::Step(1 / 60.f);
            if (!records) continue;
            if (moments.empty() || moments.back() != storage.texts) moments.push_back(storage.texts);
        }
    }
    template <class View> View& Await() {
        for (int frame = 0; frame < 1200; ++frame) {
            Frames(1);
            if (auto* view = game->manager.FindView<View>(); view && !view->IsClosing()) return *view;
        }
        throw std::runtime_error(fmt::format("the view never came: {}", engine::TypeOf<View>.Name()));
    }
    void AwaitMap() {
        for (int frame = 0; frame < 1200 && game->play.levelFlows.IsPlaying(); ++frame) Frames(1);
        EXPECT_FALSE(game->play.levelFlows.IsPlaying());
        EXPECT_EQ(game->screens.Top(), nullptr);
    }
    TutorialStepView& StartLesson() {
        game->playButton.Pressed.Raise();
        Await<LevelStartView>().PlayButtonClicked.Raise();
        return Await<TutorialStepView>();
    }
    GameBoard& StartLevel(int taps) {
        Frames(60);
        if (!game->play.levelFlows.IsPlaying()) game->playButton.Pressed.Raise();
        Await<LevelStartView>().PlayButtonClicked.Raise();
        auto& view = Await<GameView>();
        for (int frame = 0; frame < 600 && !view.IsPauseButtonVisible(); ++frame) Frames(1);
        Frames(60);
        match3::Random choice(5);
        for (int i = 0; i < taps; ++i) {
            for (int frame = 0; frame < 600 && !view.board->IsBoardInteractable(); ++frame) Frames(1);
            const auto tap = match3::ChooseTap(view.board->Simulation(), choice);
            view.board->inputArea->TouchDown.Raise(view.board->VisualLevelSimulation().WorldPositionFromLocation(*tap));
        }
        Frames(30);
        return *view.board;
    }
    void WinLevel() {
        game->manager.FindView<GameView>()->board->CheatComplete();
        auto& view = Await<LevelCompletedView>();
        Frames(60);
        view.Clicked.Raise();
        AwaitMap();
    }

    Standing Now() const {
        return {game->lives.GetLivesCount(), game->inventory.Coins(), game->inventory.GetAmount("star"),
                game->play.mainLevels.CurrentLevel()};
    }

    // The game is killed in each frame from here on. How do things stand after the next start?
    void RecordMoments() {
        Frames(2);
        records = true;
    }
    std::vector<Standing> StartAfterEachMoment() {
        records = false;
        game->flowStack.TerminateAll();
        game.reset();
        std::vector<Standing> standings;
        for (auto& texts : moments) {
            storage.texts = texts;
            game = std::make_unique<Game>(storage);
            game->life.BootWasCompleted();
            if (standings.empty() || standings.back() != Now()) standings.push_back(Now());
            Frames(1);
            game.reset();
            game = std::make_unique<Game>(storage);
            EXPECT_EQ(standings.back(), Now()) << "charged again at the second start";
            game.reset();
        }
        game = std::make_unique<Game>(storage);
        return standings;
    }

    MemoryStorage storage;
    std::unique_ptr<Game> game = std::make_unique<Game>(storage);
    bool records = false;
    std::vector<std::map<std::string, std::string>> moments;
};

TEST_F(PlayFlowTest, ALostLevelCostsALifeAndLeadsToARetry) {
    std::vector<std::string> told;
    std::vector<On> notes;
    const auto note = [&](auto& hooks, const char* name) {
        notes.push_back(hooks.Register([&told, name](auto&&...) -> Routine<> {
            told.emplace_back(name);
            return {};
        }));
    };
    On created{game->play.playFlowEvents.PlayFlowCreated, [&](CorePlayFlow& flow) {
                   notes.push_back(On(flow.LevelSessionStarted, [&] { told.emplace_back("session"); }));
                   notes.push_back(On(flow.LevelSessionEnded, [&] { told.emplace_back("session ended"); }));
                   notes.push_back(On(flow.PlayFlowEnded, [&] { told.emplace_back("flow ended"); }));
                   note(flow.LevelStartedHook, "started");
                   note(flow.LevelEndedHook, "ended");
               }};
    StartLevel(2).CheatFail();
    Await<OutOfMovesView>().CloseClicked.Raise();
    auto& again = Await<LevelStartView>();
    EXPECT_EQ(told, (std::vector<std::string>{"session", "started", "ended", "session ended", "session"}));
    EXPECT_EQ(Now(), (Standing{4, 0, 0, 4}));
    EXPECT_EQ(game->play.levelAttempts.GetAttempts(), 1);
    again.DismissButtonClicked.Raise();
    AwaitMap();
    EXPECT_EQ(told.back(), "flow ended");
}

TEST_F(PlayFlowTest, WhatHeGetsWhileHeIsAskedCountsWhenTheHeartBreaks) {
    game->inventory.Set("Life", 3, {});
    StartLevel(2).CheatFail();
    auto& view = Await<OutOfMovesView>();
    const Handle heart = view.lives;
    game->inventory.Add("Life", 1, {});
    Frames(2);
    EXPECT_EQ(heart->amount->text, "4");
    view.CloseClicked.Raise();
    Frames(30);
    ASSERT_TRUE(heart);
    EXPECT_EQ(heart->amount->text, "3");
    Await<LevelStartView>().DismissButtonClicked.Raise();
    AwaitMap();

    StartLevel(2).CheatFail();
    auto& next = Await<OutOfMovesView>();
    const Handle spared = next.lives;
    game->inventory.Add("UnlimitedLives", 3600, {});
    next.CloseClicked.Raise();
    Frames(2);
    ASSERT_TRUE(spared);
    EXPECT_FALSE(spared->GetObject().IsActive()) << "nothing is lost";
}

TEST_F(PlayFlowTest, MovesThatComeWhileTheHeartBreaksSaveIt) {
    GameBoard& board = StartLevel(2);
    board.CheatFail();
    Await<OutOfMovesView>().CloseClicked.Raise();
    Frames(10);
    ASSERT_TRUE(game->manager.FindView<OutOfMovesView>());
    game->play.leaveViews.AdditionalReasonTriggered.Raise({3, true, ContinueType::Ads});
    Frames(180);
    EXPECT_EQ(board.MovesLeft(), 3);
    EXPECT_TRUE(board.IsBoardInteractable());
    EXPECT_EQ(Now(), (Standing{5, 0, 0, 4}));
}

TEST_F(PlayFlowTest, WhoLeavesCanStayUntilHisHeartIsBroken) {
    const GameBoard& board = StartLevel(1);
    Frames(60);
    Await<GameView>().PauseButtonClicked.Raise();
    Await<LevelPauseView>().ExitButtonClicked();
    auto& view = Await<AbandonLevelView>();
    view.QuitClicked.Raise();
    Frames(10);
    view.ContinueClicked.Raise();
    Frames(120);
    EXPECT_FALSE(game->manager.FindView<AbandonLevelView>());
    EXPECT_TRUE(board.IsBoardInteractable());
    EXPECT_EQ(Now(), (Standing{5, 0, 0, 4}));
}

TEST_F(PlayFlowTest, AWonLevelGivesAStarAndCoins) {
    StartLevel(1);
    WinLevel();
    const Standing now = Now();
    EXPECT_EQ(now, (Standing{5, now.coins, 1, 5}));
    EXPECT_GE(now.coins, 20);
}

TEST_F(PlayFlowTest, AWinMakesNobodySkipALevelThatHisOtherPhoneHasReached) {
    StartLevel(1);
    auto& levels = game->play.mainLevels;
    levels.SetCurrentLevel(10);  // the two phones meet
    WinLevel();
    EXPECT_EQ(levels.CurrentLevel(), 10);

    const int last = levels.NumberOfAvailableLevels();
    levels.SetCurrentLevel(last);
    game->play.Settle({.EndState = LevelEndState::Completed, .LevelHumanNumber = last});
    EXPECT_EQ(levels.CurrentLevel(), last) << "the first of those that come later would be passed over";
}

TEST_F(PlayFlowTest, WhatComesUpAfterALostLevelFindsItCounted) {
    std::optional<Standing> found;
    int attempts = 0;
    On lost{game->play.levelSessionEvents.LevelFailed.Register([&](LevelSessionData&) {
        found = Now();
        attempts = game->play.levelAttempts.GetAttempts();
        return Routine<>();
    })};
    StartLevel(2).CheatFail();
    Await<OutOfMovesView>().CloseClicked.Raise();
    Await<LevelStartView>();
    EXPECT_EQ(found, (Standing{4, 0, 0, 4}));
    EXPECT_EQ(attempts, 1);
}

TEST_F(PlayFlowTest, AContinueIsPaidOnceAndGoesOnWithTheSameBoard) {
    game->inventory.Set("Coin", 160, {});
    game->shop.timeToPay = 0.5f;
    double secondsPlayed = 0;
    On continued;
    On created{game->play.playFlowEvents.PlayFlowCreated, [&](CorePlayFlow& flow) {
                   continued = flow.LevelContinuedHook.Register([&](LevelAttempt& attempt, auto&&) {
                       secondsPlayed = attempt.SecondsPlayed;
                       return Routine<>();
                   });
               }};
    auto& board = StartLevel(1);
    board.CheatFail();
    auto& view = Await<OutOfMovesView>();
    view.ContinueClicked.Raise();
    view.ContinueClicked.Raise();
    Frames(5);
    view.CloseClicked.Raise();  // too late: the coins are on their way
    Frames(180);
    EXPECT_EQ(Now(), (Standing{5, 10, 0, 4}));
    EXPECT_EQ(board.MovesUsed(), 1);
    EXPECT_EQ(board.Session().GetExtraMovesAddedBySource(ExtraMovesSource::Continue), 5);
    EXPECT_GT(secondsPlayed, 1);

    board.CheatFail();  // now he can't pay, and is asked again
    auto& second = Await<OutOfMovesView>();
    second.ContinueClicked.Raise();
    Frames(60);
    EXPECT_FALSE(second.IsClosing());
    second.CloseClicked.Raise();
    Await<LevelStartView>().DismissButtonClicked.Raise();
    AwaitMap();
    EXPECT_EQ(Now(), (Standing{4, 10, 0, 4}));
}

TEST_F(PlayFlowTest, PaidMovesFlyAMomentAfterTheBoardIsBack) {
    game->inventory.Set("Coin", 160, {});
    GameBoard& board = StartLevel(1);
    board.CheatFail();
    Await<OutOfMovesView>().ContinueClicked.Raise();
    for (int frame = 0; frame < 600 && !board.animator->IsAtRest(); ++frame) Frames(1);
    const auto& flying = board.movesCounter->extraMovesLabel->GetObject();
    Frames(10);
    EXPECT_FALSE(flying.IsActive());
    EXPECT_TRUE(ui::UICamera::InputDisabled()) << "a move would change what is still to be counted";
    Frames(10);
    EXPECT_TRUE(flying.IsActive());
}

TEST_F(PlayFlowTest, LeavingIsFreeBeforeTheFirstMove) {
    std::vector<LevelEndState> ends;
    On ended;
    On created{game->play.playFlowEvents.PlayFlowCreated, [&](CorePlayFlow& flow) {
                   ended = On(flow.PlayFlowEnded, [&] { ends.push_back(flow.FinalLevelAttempt()->FinalEndState); });
               }};
    for (int moves : {0, 1}) {
        const int before = game->lives.GetLivesCount();
        StartLevel(moves);
        Frames(60);
        Await<GameView>().PauseButtonClicked.Raise();
        Await<LevelPauseView>().ExitButtonClicked();
        if (moves > 0) Await<AbandonLevelView>().QuitClicked.Raise();
        AwaitMap();
        EXPECT_EQ(game->lives.GetLivesCount(), before - moves);
    }
    EXPECT_EQ(ends, (std::vector{LevelEndState::Abandoned, LevelEndState::Abandoned}));
    EXPECT_EQ(game->play.levelAttempts.GetAttempts(), 2);
    EXPECT_EQ(game->play.results.CurrentAttempt(), 2) << "he has tried once";
}

TEST_F(PlayFlowTest, ContentMayBelongToOneKindOfPlay) {
    const auto& playing = game->play.playFlowContext;
    const auto isOnTheWay = InPlay<MainLevelPlayFlowContext>(playing), isOnTrial = InPlay<TestPlayFlowContext>(playing);
    EXPECT_FALSE(isOnTheWay());
    StartLevel(0);
    EXPECT_TRUE(isOnTheWay());
    EXPECT_FALSE(isOnTrial());
    WinLevel();
    EXPECT_FALSE(isOnTheWay());
}

TEST_F(PlayFlowTest, ALevelCanBeWonInItsLesson) {
    match3::Level& first = LevelProxy("Main", 0).LevelAsset();
    const auto goals = first.collectGoals;
    for (const bool byTap : {true, false}) {
        game->play.mainLevels.SetCurrentLevel(0);
        if (byTap) first.collectGoals[0].goal = 1;
        StartLesson();
        Frames(30);
        if (byTap) {
            // Beside the finger, on a piece of the same cluster.
            GameBoard& board = *game->manager.FindView<GameView>()->board;
            const match3::Point lit = TutorialFlow::Find({"Main", 0})->steps[0].activeCells[0];
            board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(lit));
        } else {
            levelplay::WinLevel();
        }
        auto& view = Await<LevelCompletedView>();
        Frames(60);
        view.Clicked.Raise();
        AwaitMap();
        EXPECT_EQ(game->play.mainLevels.CurrentLevel(), 1);
        first.collectGoals = goals;
    }
}

TEST_F(PlayFlowTest, WhoHasReadALessonPlaysAtOnceAndIsNotTaughtAgain) {
    game->play.mainLevels.SetCurrentLevel(features::TestGame::IndexOfLevel("007"));
    StartLesson().Close();
    Frames(15);
    GameBoard& board = *game->manager.FindView<GameView>()->board;
    PlayMove();
    EXPECT_EQ(board.MovesUsed(), 1) << "his first tap, while it gets light";
    Frames(120);
    board.CheatFail();
    Await<OutOfMovesView>().CloseClicked.Raise();
    Await<LevelStartView>().PlayButtonClicked.Raise();
    for (int frame = 0; frame < 300; ++frame, Frames(1)) ASSERT_FALSE(game->manager.FindView<TutorialStepView>());
    EXPECT_TRUE(game->manager.FindView<GameView>()->board->IsBoardInteractable());
}

TEST_F(PlayFlowTest, WhoLeavesInALessonLosesNothing) {
    game->play.mainLevels.SetCurrentLevel(0);
    const Standing before = Now();
    StartLesson();
    Frames(60);
    GameBoard& board = *game->manager.FindView<GameView>()->board;
    const auto tap = TutorialFlow::Find({"Main", 0})->steps[0].activeCells[0];
    board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(tap));
    Await<GameView>().PauseButtonClicked.Raise();
    auto& pause = Await<LevelPauseView>();
    Frames(300);
    EXPECT_FALSE(game->manager.FindView<TutorialStepView>()) << "the next step waits until he goes on";
    pause.ExitButtonClicked();
    AwaitMap();
    EXPECT_FALSE(game->manager.FindView<TutorialStepView>());
    EXPECT_EQ(Now(), before);
}

TEST_F(PlayFlowTest, LessonsLightWhatIsOnTheBoard) {
    const auto pieces = match3::EntityTemplateDatabase::FromFolder("assets/resources");
    match3::LevelSimulation board(pieces, nullptr, match3::LevelSimulation::Mode::Show);
    for (int level = 0; level < game->play.mainLevels.NumberOfAvailableLevels(); ++level) {
        const auto lesson = TutorialFlow::Find({"Main", level});
        if (!lesson) continue;
        board.LoadLevel(LevelProxy("Main", level).LevelAsset(), 0);
        for (auto& step : lesson->steps)
            for (match3::Point lit : step.activeCells)
                EXPECT_TRUE(board.FindCellFromPosition(lit)) << "level " << level + 1 << ", column " << lit.x + 1;
    }
}

TEST_F(PlayFlowTest, TheBoardFillsItsRoomInAWindowOfAnySize) {
    GameBoard& board = StartLevel(0);
    const auto& shown = board.VisualLevelSimulation();
    const auto cells = [&] {  // from the lowest to the highest edge
        Vec2 edges{INFINITY, -INFINITY};
        const float half = match3::cellSize / 2 * shown.GetTransform().Scale().y;
        for (auto* entity : board.Simulation().World().Entities())
            if (auto* cell = entity->GetComponent<match3::Cell>()) {
                const float y = shown.WorldPositionFromLocation(cell->Position()).y;
                edges = {std::min(edges.x, y - half), std::max(edges.y, y + half)};
            }
        return edges;
    };
    const Vec2 first = cells();
    for (Vec2 window : {Vec2(1000, 1280), Vec2(1280, 1280), Vec2(720, 1600), Vec2(720, 1680), Vec2(720, 1280)}) {
        engine::Device::SetScreenSize(window);
        ui::SetNotch(window.y > 2 * window.x);
        Frames(3);
        const auto edge = [](const ui::UIElement& element, float side) {
            return element.GetTransform().Position().y + side * element.Size().y / 2;
        };
        EXPECT_LT(cells().y, edge(*board.above, -1)) << window.x;
        EXPECT_GT(cells().x, edge(*board.below, 1)) << window.x;
        const auto& background = *game->manager.FindView<GameView>()->GetObject().FindChild("behind/background");
        const auto cameras = engine::Camera::All();
        const auto camera = std::ranges::find(cameras, 1 << background.layer, &engine::Camera::cullingMask);
        ASSERT_NE(camera, cameras.end());
        const Vec3 center = background.transform.Position(), half{ui::GetElementSize(background) / 2.0f, 0};
        const Vec3 lowest = (*camera)->WorldToScreen(center - half), highest = (*camera)->WorldToScreen(center + half);
        EXPECT_TRUE(lowest.x < 1 && lowest.y < 1 && highest.x > window.x - 1 && highest.y > window.y - 1) << window.y;
    }
    EXPECT_LT(glm::distance(cells(), first), 0.1f);
}

TEST_F(PlayFlowTest, ALessonStaysWithItsCellsInAWindowOfAnySize) {
    game->play.mainLevels.SetCurrentLevel(0);
    auto& view = StartLesson();
    Frames(30);
    const auto& shown = game->manager.FindView<GameView>()->board->VisualLevelSimulation();
    const match3::Point cell = TutorialFlow::Find({"Main", 0})->steps[0].fingerLocation.value();
    for (Vec2 window : {Vec2(1280, 1280), Vec2(720, 1280)}) {
        engine::Device::SetScreenSize(window);
        Frames(5);
        const Vec3 place =
            ui::UICamera::MovePosition(shown.WorldPositionFromLocation(cell), shown.GetObject(), view.GetObject());
        EXPECT_LT(glm::distance(Vec2(view.finger->transform.Position()), Vec2(place)), 1) << window.x;
    }
}

TEST_F(PlayFlowTest, OnATabletALessonDoesNotTouchWhatItSpeaksOf) {
    const OnExit restore{[size = engine::Device::ScreenSize()] { engine::Device::SetScreenSize(size); }};
    engine::Device::SetScreenSize({768, 1024});
    game->play.mainLevels.SetCurrentLevel(3);
    auto& view = StartLesson();
    Frames(30);
    const auto& shown = game->manager.FindView<GameView>()->board->VisualLevelSimulation();
    const auto placeOf = [&](match3::Point cell) {
        const Vec3 place = shown.WorldPositionFromLocation(cell);
        return view.GetTransform().PointFromWorld(
            ui::UICamera::MovePosition(place, shown.GetObject(), view.GetObject()));
    };
    const float halfCell = (placeOf({1, 0}).x - placeOf({0, 0}).x) / 2;
    for (match3::Point lit : TutorialFlow::Find({"Main", 3})->steps[0].activeCells) {
        const float above = placeOf(lit).y - view.bubble->transform.LocalPosition().y;
        const float halfBubble = above > 0 ? 105 : 90;  // with the head of who speaks
        EXPECT_GT(std::abs(above), halfBubble + halfCell) << lit.x << " " << lit.y;
    }
}

TEST_F(PlayFlowTest, OnATabletALessonHidesNoGoals) {
    const OnExit restore{[size = engine::Device::ScreenSize()] { engine::Device::SetScreenSize(size); }};
    engine::Device::SetScreenSize({768, 1024});
    const int tall = features::TestGame::IndexOfLevel("025");  // with lit pieces from the top to the bottom
    game->play.mainLevels.SetCurrentLevel(tall);
    auto& view = StartLesson();
    Frames(30);
    const auto& shown = game->manager.FindView<GameView>()->board->VisualLevelSimulation();
    for (auto& goal : shown.System<match3::CollectGoalAnimator>()->GetCollectGoalCenters()) {
        const Vec3 place = ui::UICamera::MovePosition(goal->transform.Position(), *goal, view.GetObject());
        EXPECT_GT(place.y - view.bubble->transform.Position().y, 150 * view.GetTransform().Scale().y);
    }
}

TEST_F(PlayFlowTest, TheLastMoveDecides) {
    auto& board = StartLevel(1);
    auto& view = *game->manager.FindView<GameView>();
    for (int frame = 0; frame < 600 && !board.IsBoardInteractable(); ++frame) Frames(1);
    board.Session().MovesLeft = 1;
    const int turns = board.Simulation().TurnCounter();
    ASSERT_GE(match3::PossibleTaps(board.Simulation()).size(), 2u);
    for (auto tap : match3::PossibleTaps(board.Simulation()))  // with several fingers
        board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(tap));
    view.PauseButtonClicked.Raise();
    EXPECT_EQ(board.Simulation().TurnCounter(), turns + 1);
    for (int frame = 0; frame < 600 && !game->manager.FindView<OutOfMovesView>(); ++frame) {
        Frames(1);
        ASSERT_FALSE(game->manager.FindView<LevelPauseView>()) << "who has lost is not asked whether he leaves";
        ASSERT_FALSE(view.IsPauseButtonVisible());
    }
    Await<OutOfMovesView>();
}

TEST_F(PlayFlowTest, ADoubleClickIsOneMove) {
    auto& board = StartLevel(1);
    const auto canTap = [&](match3::Point place) {
        return std::ranges::count(match3::PossibleTaps(board.Simulation()), place) > 0;
    };
    const auto tap = [&](match3::Point place) {
        board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(place));
    };
    const auto rest = [&] {
        for (int frame = 0; frame < 600 && !board.IsBoardInteractable(); ++frame) Frames(1);
    };
    for (int y = 0, moves = board.MovesUsed(); y < 9; ++y)
        for (int x = 0; x < 9; ++x) {
            rest();
            if (!canTap({x, y})) continue;
            tap({x, y});
            ASSERT_EQ(board.MovesUsed(), ++moves);
            const bool somethingCameDown = canTap({x, y});
            Frames(12);
            tap({x, y});
            EXPECT_EQ(board.MovesUsed(), moves);
            Frames(12);
            if (!somethingCameDown) continue;
            rest();
            tap({x, y});
            EXPECT_EQ(board.MovesUsed(), moves + 1) << "who has seen what came down may take it";
            return;
        }
    FAIL() << "there is no place to tap twice";
}

TEST_F(PlayFlowTest, WhoWinsIsNotWarnedOfHisLastMoves) {
    for (const bool wins : {true, false}) {
        auto& board = StartLevel(1);
        for (int frame = 0; frame < 600 && !board.IsBoardInteractable(); ++frame) Frames(1);
        board.Session().MovesLeft = 6;
        On byThisTap{board.Session().MovesChanged, [&] {
                         if (wins) board.CheatComplete();
                     }};
        const auto tap = match3::PossibleTaps(board.Simulation()).at(0);
        board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(tap));
        EXPECT_EQ(board.IsDecided(), wins);
        EXPECT_EQ(match3::EffectPool::Instance().CountPlaying("GameMessage"), wins ? 0 : 1);
        if (!wins) break;
        Await<LevelCompletedView>();
        Frames(60);
        Await<LevelCompletedView>().Clicked.Raise();
        AwaitMap();
    }
}

TEST_F(PlayFlowTest, WhoHasNothingLeftToPickIsToldSoBeforeTheBoardLeaves) {
    auto& board = StartLevel(1);
    for (int frame = 0; frame < 600 && !board.IsBoardInteractable(); ++frame) Frames(1);
    auto& simulation = board.Simulation();
    std::vector<match3::Entity*> pieces = simulation.System<match3::PowerMatchSystem>().Entities();
    for (match3::Entity* fruit : simulation.System<match3::ShuffleSystem>().Entities()) pieces.push_back(fruit);
    pieces.pop_back();  // a single fruit is no group
    for (match3::Entity* piece : pieces) {
        auto* cell = piece->GetComponent<match3::CellElement>()->Cell();
        simulation.CreatePieceAt("Weed", cell->Position())->GetComponent<match3::CellElement>()->SetCell(cell);
        piece->Remove();
    }
    simulation.Simulate(std::nullopt);
    ASSERT_TRUE(board.IsDecided()) << match3::ToText(simulation);
    auto& effects = match3::EffectPool::Instance();
    for (int frame = 0; frame < 600 && !effects.CountPlaying("GameMessage"); ++frame) Frames(1);
    EXPECT_EQ(effects.CountPlaying("GameMessage"), 1);
    EXPECT_FALSE(game->manager.FindView<LevelStartView>());
    EXPECT_EQ(Await<LevelStartView>().playLabel->text, "Try again");
}

TEST_F(PlayFlowTest, OneMoveIsNoMoves) {
    auto& counter = *StartLevel(1).movesCounter;
    for (const auto& [moves, words] : {std::pair(2, "moves"), {1, "move"}, {0, "moves"}}) {
        counter.SetMovesLeft(moves);
        EXPECT_EQ(counter.movesCaption->text, words);
    }
}

TEST_F(PlayFlowTest, FiveGoalsStandSideBySideInEveryWindow) {
    const auto level =
        match3::Level::FromJson(R"({"goals": [{"piece": "Milk", "count": 4}, {"piece": "Box", "count": 9},
        {"piece": "Apple", "count": 12}, {"piece": "PopCorn", "count": 4}, {"piece": "LayerCake", "count": 3}],
        "colors": ["Blue", "Red"], "board": ["..."]})");
    for (const std::string window : {"LevelStartView", "AbandonLevelView", "OutOfMovesView"}) {
        const auto grids = engine::Create("LevelPlaying/" + window).FindAllBelow<match3::ObjectiveGrid>();
        ASSERT_FALSE(grids.empty()) << window;
        for (auto* grid : grids) {
            grid->Initialize(*level);
            ui::GetElement(grid->GetObject())->DoLayout();
            const auto& slots = grid->GetObject().Children();
            for (auto& slot : slots)
                EXPECT_EQ(slot->transform.LocalPosition().y, slots[0]->transform.LocalPosition().y) << window;
        }
    }
}

TEST_F(PlayFlowTest, TheBannerOfAWinComesFromBeyondTheEdgeOfAWideWindow) {
    engine::Device::SetScreenSize({1600, 900});
    StartLevel(1).CheatComplete();
    const auto& view = Await<AftermathView>();
    Frames(1);
    const float ribbon = ui::GetElementSize(*view.banner->FindChild("ribbon")).x;
    const float edge = ui::GetElementSize(view.GetObject()).x / 2;
    EXPECT_LT(view.banner->transform.LocalPosition().x + ribbon / 2, -edge);
}

TEST_F(PlayFlowTest, ASkippedShowEndsAtTheSameNumberOfCoins) {
    for (const int framesUntilSkip : {2, 30, 60, 90, 130}) {
        StartLevel(1).CheatComplete();
        const Handle<AftermathView> view = &Await<AftermathView>();
        Frames(framesUntilSkip);
        view->SkipClicked.Raise();
        int shown = 0;
        for (int frame = 0; frame < 600 && view; ++frame) {
            EXPECT_GE(view->Amount(), shown);
            shown = view->Amount();
            Frames(1);
        }
        auto& completed = Await<LevelCompletedView>();
        EXPECT_EQ(completed.coinLabel->text, fmt::format("+{}", shown));
        Frames(60);
        completed.Clicked.Raise();
        AwaitMap();
    }
}

TEST_F(PlayFlowTest, APauseThatOnlyAsksWhetherToLeaveIsNotShownBeforeTheFirstMove) {
    auto& authored = *engine::Template::At("LevelPlaying/LevelPauseView").Root().Get<LevelPauseView>();
    authored.IsConfirmQuitView = true;
    OnExit restore([&] { authored.IsConfirmQuitView = false; });
    game->playButton.Pressed.Raise();
    Await<LevelStartView>().PlayButtonClicked.Raise();
    Await<GameView>();
    Frames(120);
    Await<GameView>().PauseButtonClicked.Raise();
    AwaitMap();
}

TEST_F(PlayFlowTest, AScreenMayGoAtAnyTimeAndHearsTwoPressesOnce) {
    const std::vector<std::function<void()>> steps{
        [&] {
            game->playButton.Pressed.Raise();
            game->playButton.Pressed.Raise();
            Await<LevelStartView>();
        },
        [&] {
            auto& view = Await<LevelStartView>();
            view.PlayButtonClicked.Raise();
            view.DismissButtonClicked.Raise();
            Await<GameView>();
        },
        [&] {
            Frames(120);
            PlayMove();
            Frames(60);
            auto& view = Await<GameView>();
            view.PauseButtonClicked.Raise();
            view.PauseButtonClicked.Raise();
            Await<LevelPauseView>();
        },
        [&] {
            auto& view = Await<LevelPauseView>();
            view.ExitButtonClicked();
            view.CloseButtonClicked();
            Await<AbandonLevelView>();
        },
        [&] {
            auto& view = Await<AbandonLevelView>();
            view.ContinueClicked.Raise();
            view.QuitClicked.Raise();
            Frames(60);
            Await<GameView>().board->CheatFail();
            Await<OutOfMovesView>();
        },
        [&] {
            game->inventory.Set("Coin", 160, {});
            auto& view = Await<OutOfMovesView>();
            view.ContinueClicked.Raise();
            view.CloseClicked.Raise();
            Frames(120);
            Await<GameView>().board->CheatComplete();
            Await<AftermathView>();
        },
        [&] { Await<LevelCompletedView>(); },
        [&] {
            auto& view = Await<LevelCompletedView>();
            view.Clicked.Raise();
            view.Clicked.Raise();
            Frames(20);  // the rewards are flying
        },
    };
    for (size_t last = 0; last < steps.size(); ++last) {
        for (size_t step = 0; step <= last; ++step) steps[step]();
        game->flowStack.TerminateAll();
        Frames(30);
        game.reset();
        game = std::make_unique<Game>(storage);
        game->lives.FillAllLives({});
        game->play.mainLevels.SetCurrentLevel(4);  // later ones begin with a lesson
    }
    StartLevel(1);
    WinLevel();
}

TEST_F(PlayFlowTest, ALevelThatCantBeReadIsToldAndTheNextPressPlaysAgain) {
    game->play.levelFlows.StartLevelFlow(game->play.mainLevelFlows.MakeFlow(LevelProxy("Main", 9998)));
    Await<LevelStartView>().PlayButtonClicked.Raise();
    for (int frame = 0; frame < 300 && !game->manager.GetTopLayerView(); ++frame) Frames(1);
    Frames(60);
    ASSERT_TRUE(game->manager.GetTopLayerView());
    game->manager.GetTopLayerView()->CloseClicked();
    AwaitMap();
    EXPECT_EQ(Now(), (Standing{5, 0, 0, 4}));
    StartLevel(1);
}

TEST_F(PlayFlowTest, ALevelOnTrialBeginsAgainUntilItIsLeftAndCostsNothing) {
    const std::string file = std::filesystem::temp_directory_path() / fmt::format("trial-{}.json", getpid());
    OnExit deleted{[&] { engine::Files::Delete(file); }};
    const std::string text = engine::Files::Read("assets/resources/Levels/004.json").value(), moves = R"("moves": 15)";
    ASSERT_TRUE(text.contains(moves));
    engine::Files::Write(file, text);
    std::vector<LevelEndState> ends;
    std::vector<int> starts;
    On started{TestLevelBoot::LevelStarted, [&](const match3::Level& level) { starts.push_back(level.Moves); }};
    On played{TestLevelBoot::LevelPlayed, [&](const LevelPlayedInfo& info) { ends.push_back(info.EndState); }};
    const auto play = [&]() -> GameBoard& {
        auto& view = Await<GameView>();
        for (int frame = 0; frame < 600 && !view.IsPauseButtonVisible(); ++frame) Frames(1);
        Frames(60);
        PlayMove();
        Frames(60);
        return *view.board;
    };
    const Standing before = Now();
    const auto awaitStart = [&](size_t count) {
        for (int frame = 0; frame < 1200 && starts.size() < count; ++frame) Frames(1);
    };
    Fiber trial(TestLevelBoot::Logic(file, game->play.playLevels, game->presentation));
    play().CheatComplete();
    awaitStart(2);
    engine::Files::Write(file, "{");
    play();
    EXPECT_THROW(BeginLevelAgain(), std::exception);
    Await<GameView>().board->CheatFail();
    Await<OutOfMovesView>().CloseClicked.Raise();
    awaitStart(3);
    play();
    engine::Files::Write(file, std::string(text).replace(text.find(moves), moves.size(), R"("moves": 9)"));
    BeginLevelAgain();
    awaitStart(4);
    EXPECT_EQ(starts, (std::vector{15, 15, 15, 9})) << "one that can't be read stays as it was";
    play();
    Await<GameView>().PauseButtonClicked.Raise();
    Await<LevelPauseView>().ExitButtonClicked();
    Await<AbandonLevelView>().QuitClicked.Raise();
    for (int frame = 0; frame < 600 && !trial.IsTerminated(); ++frame) Frames(1);
    EXPECT_TRUE(trial.IsTerminated());
    EXPECT_EQ(ends, (std::vector{LevelEndState::Completed, LevelEndState::Failed, LevelEndState::Abandoned,
                                 LevelEndState::Abandoned}));
    EXPECT_EQ(Now(), before);
}

TEST_F(PlayFlowTest, WhoeverKillsTheGameInALostLevelPaysOneLife) {
    RecordMoments();
    StartLevel(2).CheatFail();
    Await<OutOfMovesView>().CloseClicked.Raise();
    Await<LevelStartView>().DismissButtonClicked.Raise();
    AwaitMap();
    EXPECT_EQ(StartAfterEachMoment(), (std::vector<Standing>{{5, 0, 0, 4}, {4, 0, 0, 4}}));
}

TEST_F(PlayFlowTest, WhoeverKillsTheGameInAWonLevelHasWonOrPays) {
    RecordMoments();
    StartLevel(1);
    WinLevel();
    const int coins = Now().coins;
    EXPECT_EQ(StartAfterEachMoment(), (std::vector<Standing>{{5, 0, 0, 4}, {4, 0, 0, 4}, {5, coins, 1, 5}}));
}

TEST_F(PlayFlowTest, AWonLevelIsWonWhateverBecomesOfItsShow) {
    StartLevel(1).CheatComplete();
    RecordMoments();
    auto& view = Await<LevelCompletedView>();
    Frames(60);
    view.Clicked.Raise();
    AwaitMap();
    const int coins = Now().coins;
    EXPECT_GE(coins, 20);
    EXPECT_EQ(StartAfterEachMoment(), (std::vector<Standing>{{5, coins, 1, 5}}));
}

TEST_F(PlayFlowTest, AWinThatAnEarlierVersionOwesIsGivenOnce) {
    game.reset();
    storage.Signed("UncompletedLevelAttempts", "UncompletedLevelAttempt")->Save(R"({
        "isInitialized": true, "levelAttemptEnded": false, "consumesNormalLives": true, "levelSessionId": "a",
        "levelHumanNumber": 5, "levelAttemptTimeStamp": "12/23/2026 20:15:00", "levelAttemptCount": 1, "levelType": "",
        "levelDifficulty": "Normal", "playFlowContextIdentifier": "Main", "isWon": true, "coinsWon": 25})");
    for (int start = 0; start < 2; ++start) {
        game = std::make_unique<Game>(storage);
        EXPECT_EQ(Now(), (Standing{5, 25, 1, 5})) << start;
        Frames(1);
        if (start == 0) game.reset();
    }
}

TEST_F(PlayFlowTest, CoinsForAContinueAreNeitherLostNorDoubled) {
    game->inventory.Set("Coin", 160, {});
    RecordMoments();
    StartLevel(1).CheatFail();
    Await<OutOfMovesView>().ContinueClicked.Raise();
    Frames(180);
    WinLevel();
    const int coins = Now().coins;
    EXPECT_EQ(StartAfterEachMoment(),
              (std::vector<Standing>{{5, 160, 0, 4}, {4, 160, 0, 4}, {4, 10, 0, 4}, {5, coins, 1, 5}}));
}

TEST_F(PlayFlowTest, NobodyPaysForAContinueThatHasComeWithHisCoins) {
    game->inventory.Set("Coin", 160, {});
    game->shop.timeToPay = 0.5f;
    auto& board = StartLevel(1);
    board.CheatFail();
    Await<OutOfMovesView>().ContinueClicked.Raise();
    game->inventory.Add("Continue", 1, {});
    Frames(180);
    EXPECT_EQ(Now().coins, 160);
    EXPECT_EQ(game->inventory.GetAmount("Continue"), 0);
    EXPECT_EQ(board.Session().GetExtraMovesAddedBySource(ExtraMovesSource::Continue), 5);
}

TEST_F(PlayFlowTest, AContinueCostsAndGivesWhatItsButtonsSay) {
    game->inventory.Set("Coin", 1000, {});
    GameBoard& board = StartLevel(1);
    board.CheatFail();
    auto& view = Await<OutOfMovesView>();
    game->configuration.Update(Json::Parse(R"({"Version": 2, "MovesFromFails": {"MovesAddedPerStage": 3},
        "ShopCatalogConfig": {"CatalogItems": [
        {"Identifier": "ShopItemContinue", "Purchase": {"_type_": "CoinPurchase", "CoinPrice": 900,
         "Rewards": [{"itemType": "Inventory", "itemId": "Continue", "amount": 1}]}}]}})"));
    view.ContinueClicked.Raise();
    Frames(180);
    EXPECT_EQ(Now().coins, 850);
    EXPECT_EQ(board.MovesLeft(), 5);

    board.CheatFail();
    EXPECT_EQ(Await<OutOfMovesView>().movesLabel->text, "+3 moves");
    game->play.leaveViews.AdditionalReasonTriggered.Raise({9, true, ContinueType::Purchase});
    Frames(180);
    EXPECT_EQ(board.MovesLeft(), 3) << "also to who has paid with money";
}

TEST_F(PlayFlowTest, EachLevelHasOneResult) {
    const auto told = [&] {
        static constexpr std::array ends{"", "won", "lost", "left"};
        std::string text;
        for (auto& level : std::exchange(game->decided, {}))
            text += fmt::format("{} {}, attempt {}, {} acorns, {}; ", ends[static_cast<size_t>(level.EndState)],
                                level.LevelHumanNumber, level.LevelAttemptCount, level.Counted("Acorn"),
                                level.Coins >= 20 ? "paid" : "unpaid");
        return text;
    };
    StartLevel(0);
    Await<GameView>().PauseButtonClicked.Raise();
    Await<LevelPauseView>().ExitButtonClicked();
    AwaitMap();
    EXPECT_EQ(told(), "") << "left before the first move";
    StartLevel(1).CheatFail();
    game->play.results.Count("Acorn", 3);
    Await<OutOfMovesView>().CloseClicked.Raise();
    Await<LevelStartView>().DismissButtonClicked.Raise();
    AwaitMap();
    StartLevel(1);
    game->play.results.Count("Acorn");
    WinLevel();
    EXPECT_EQ(told(), "lost 5, attempt 1, 3 acorns, unpaid; won 5, attempt 2, 1 acorns, paid; ");

    StartLevel(1);
    Frames(2);
    const auto texts = storage.texts;
    game->flowStack.TerminateAll();
    game.reset();
    storage.texts = texts;
    game = std::make_unique<Game>(storage);
    EXPECT_EQ(told(), "left 6, attempt 1, 0 acorns, unpaid; ");
}

TEST_F(PlayFlowTest, ACrashCostsNothing) {
    StartLevel(1);
    Frames(2);
    const auto texts = storage.texts;
    game->flowStack.TerminateAll();
    for (const bool playsOn : {true, false}) {
        game.reset();
        storage.texts = texts;
        game = std::make_unique<Game>(storage, true);
        if (playsOn) {
            StartLevel(0);
            Await<GameView>().PauseButtonClicked.Raise();
            Await<LevelPauseView>().ExitButtonClicked();
            AwaitMap();
        } else {
            game.reset();
            game = std::make_unique<Game>(storage);
        }
        EXPECT_TRUE(game->decided.empty());
        EXPECT_EQ(game->lives.GetLivesCount(), 5);
    }
}

TEST_F(PlayFlowTest, AWinOnEitherPhoneEndsTheCountOfAttempts) {
    using Count = LevelAttemptsPersistableState;
    auto& attempts = game->play.levelAttempts;
    const auto after = [&](bool isWon) {
        attempts.LevelEnded(isWon);
        return *game->settings.GetSettings<Count>();
    };
    const Count last = after(false), failed = after(false), won = after(true);
    for (auto& [here, there, expected] : {std::tuple(last, won, 0),
                                          {won, last, 0},
                                          {failed, won, 0},
                                          {won, failed, 0},
                                          {last, failed, 2},
                                          {failed, last, 2}}) {
        Count merged = here;
        merged.MergeFromOther(there, &last);
        EXPECT_EQ(merged.AttemptsForLastLevel, expected)
            << here.AttemptsForLastLevel << " here, " << there.AttemptsForLastLevel << " there";
    }
}

TEST(LevelPlayingContextTest, Matches) {
    using enum LevelPlayingContextMatch;
    const LevelPlayingContext any, main("Main", "Normal", "");
    EXPECT_EQ(main.GetMatchResult({"MAIN", "normal", "hard"}), PartialTwoMatches);
    EXPECT_EQ(main.GetMatchResult({"main", "hard", "any"}), None);
    EXPECT_EQ(any.GetMatchResult({"", "any", ""}), Full);
    EXPECT_EQ(any.GetMatchResult(main), PartialNoMatch);
    EXPECT_TRUE(main.IsFlowContextAFullMatch("MAIN") && main.IsLevelTypeAFullMatch("normal"));
    EXPECT_FALSE(main.IsLevelTypeAFullMatch("") || main.IsDifficultyAFullMatch("any"));
}

TEST(MovesFromFailsTest, MovesGrowWithFails) {
    MovesFromFailsConfig config{5, 2, 20};
    std::vector<int> moves;
    for (int fails = 0; fails <= 6; ++fails) moves.push_back(config.GetMovesForFail(fails));
    EXPECT_EQ(moves, (std::vector<int>{5, 5, 5, 10, 15, 20, 20}));
    config.MaxMovesToGive = 3;
    EXPECT_EQ(config.GetMovesForFail(9), 5);
    config.MovesAddedPerIncrementStep = 0;
    EXPECT_EQ(config.GetMovesForFail(1), 1);
}

TEST(MovesFromFailsTest, FailsCountWhicheverPhoneHasChangedAnything) {
    const MovesFromFailsState none{0, 12, ""}, five{5, 12, "Main"};
    for (auto [here, there] : {std::pair(five, none), {none, five}}) {
        here.MergeFromOther(there, &none);
        EXPECT_EQ(here.Fails, 5);
    }
    MovesFromFailsState here = five;
    here.MergeFromOther(none, &five);
    EXPECT_EQ(here.Fails, 0) << "he has won there one of those that come again";
}

TEST(NearWinTest, TheLevelsGoalsDecideHowNearIsNear) {
    NearWinRatioSettings settings;
    EXPECT_FALSE(settings.IsNearWin(8, 0));
    settings.Ranges = {{0, 10, 2}, {11, -1, 3}};
    EXPECT_TRUE(settings.IsNearWin(8, 2));
    EXPECT_FALSE(settings.IsNearWin(8, 3));
    EXPECT_TRUE(settings.IsNearWin(50, 3));
}

}  // namespace
}  // namespace levelplay
