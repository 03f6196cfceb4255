#include <filesystem>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/input/Input.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/economy/TimedItems.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/levelplay/BoosterSuggestion.h"
#include "game/levelplay/BoosterUnlocks.h"
#include "game/levelplay/CharacterLooks.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/StartView.h"
#include "game/levelplay/Tutorial.h"
#include "game/liveops/ButtonAreas.h"
#include "game/match3/Regions.h"
#include "game/match3/effects/FlyingEffects.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/UICamera.h"
#include "game/views/StackAnimation.h"

namespace levelplay {
namespace {

using economy::InventoryItem;

class BoostersTest : public testing::Test {
protected:
    BoostersTest() { Begin(); }
    // At a level where nothing is new: no booster is free or presented, and no character. The number is that of its file.
    void Begin(int level = 30) {
        game.Get<BoosterClientSystem>();
        game.Get<liveops::ButtonAreaController>();
        game.ReachLevel(fmt::format("{:03}", level));
        for (auto& booster : Model().Boosters()) game.Get<BoosterUnlockModel>().SetFreeBoostersGranted(*booster);
        for (auto& character : Characters().Database().characters) Characters().Unlock(character.id);
        game.Frames(1);
    }
    TutorialAsset& Lesson() {  // of that level
        const auto number = game.Get<MainLevelsManager>().GetNextLevelProxyToPlay().HumanNumber();
        return *engine::Resources::Load<TutorialAsset>(fmt::format("Tutorials/{:03}", number));
    }
    RpgModel& Characters() { return game.Get<RpgModel>(); }
    BoosterModel& Model() { return game.Get<BoosterModel>(); }
    Booster& Of(const std::string& id) { return *Model().Find(id); }
    void Own(const std::string& id, int amount) { game.Get<economy::InventoryService>().Set(id, amount, {}); }
    int Amount(const std::string& id) { return game.Get<economy::InventoryService>().GetAmount(id); }
    void Tap(const std::string& id) {
        game.Get<BoosterButtonsListener>().ReportBoosterButtonClicked(Of(id));
        game.Frames(2);
    }

    LevelStartView& OpenLevel() {
        game.Get<LevelFlows>().StartNextLevelFlow();
        auto& view = game.Await<LevelStartView>();
        game.Frames(30);
        return view;
    }
    GameBoard& StartPlay(LevelStartView& view) {
        view.PlayButtonClicked.Raise();
        game.Frames(30);  // a former board is gone
        auto& screen = game.Await<GameView>();
        for (int frame = 0; frame < 1200 && !screen.IsPauseButtonVisible(); ++frame) game.Frames(1);
        game.Frames(60);
        return *screen.board;
    }
    static std::vector<match3::EntityType> PiecesOf(const GameBoard& board) { return board.Simulation().GetState(); }
    static int Count(const GameBoard& board, std::string_view id) {
        return static_cast<int>(
            std::ranges::count(board.Simulation().World().Entities(), id, [](auto* piece) { return piece->Id(); }));
    }
    static void TouchCell(GameBoard& board, match3::Point cell) {
        board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(cell));
    }
    Routine<> GoShopping() {  // some come with the coins
        Own("Coin", 10'000);
        Own(InventoryItem::BoosterRocket, 1);
        co_return;
    }

    features::TestGame game;
};

// In every single frame: who closes the game there has either both or neither.
TEST_F(BoostersTest, OneIsSpentInTheFrameInWhichTheBoardChanges) {
    for (const char* id :
         {InventoryItem::BoosterClearSingle, InventoryItem::BoosterClearCross, InventoryItem::BoosterShuffle}) {
        Own(id, 3);
        GameBoard& board = StartPlay(OpenLevel());
        const auto before = PiecesOf(board);
        Tap(id);
        EXPECT_TRUE(Of(id).Selected());
        game.Frames(20);
        EXPECT_EQ(Amount(id), 3) << id;
        TouchCell(board, {4, 4});
        bool hasActed = false;
        for (int frame = 0; frame < 240; ++frame) {
            game.Frames(1);
            hasActed = hasActed || PiecesOf(board) != before;
            ASSERT_EQ(Amount(id), hasActed ? 2 : 3) << id << " in frame " << frame;
        }
        EXPECT_TRUE(hasActed) << id;
        EXPECT_FALSE(Of(id).Selected());
        EXPECT_EQ(board.MovesUsed(), 0);
        game.Away(60);
        Begin();
        EXPECT_EQ(Amount(id), 2) << id;
    }
}

TEST_F(BoostersTest, ARakeGoesHeadFirstAlongTheRowAndDownTheColumn) {
    Own(InventoryItem::BoosterClearCross, 1);
    GameBoard& board = StartPlay(OpenLevel());
    Tap(InventoryItem::BoosterClearCross);
    TouchCell(board, {4, 4});
    std::set<std::string> ways;
    for (int frame = 0; frame < 180; ++frame, game.Frames(1))
        for (const auto* rake : engine::Scene::FindAll<match3::BoosterClearCross>())
            if (rake->movementPivot->IsActiveInHierarchy()) {
                const Vec3 head = rake->movementPivot->transform.Rotation() * Vec3(1, 1, 0);
                ways.insert(head.y > 0 ? "right" : "down");
            }
    EXPECT_EQ(ways, (std::set<std::string>{"right", "down"}));
}

TEST_F(BoostersTest, TheDarkRoundTheCellsFadesAfterTheChoice) {
    Own(InventoryItem::BoosterClearSingle, 2);
    GameBoard& board = StartPlay(OpenLevel());
    const auto isDark = [] {
        const auto* overlay = engine::Scene::Find("OverlayCamera");
        return overlay && overlay->IsActive();
    };
    for (const bool putsBack : {true, false}) {
        Tap(InventoryItem::BoosterClearSingle);
        game.Seconds(1);
        putsBack ? Tap(InventoryItem::BoosterClearSingle) : TouchCell(board, {4, 4});
        game.Seconds(0.3f);
        EXPECT_TRUE(isDark());
        game.Seconds(0.5f);
        EXPECT_FALSE(isDark());
    }
}

// Whoever closes the game, leaves, loses or wins just before, in or after that frame has either used it or kept it.
TEST_F(BoostersTest, HoweverALevelEndsABoosterIsSpentOnceOrKept) {
    struct {
        const char *character, *id;
    } boosters[] = {{"A", InventoryItem::BoosterRocket},     {"A", InventoryItem::BoosterBomb},
                    {"A", InventoryItem::BoosterMagic},      {"B", InventoryItem::BoosterHelperMissile},
                    {"B", InventoryItem::BoosterCross},      {"A", InventoryItem::BoosterClearSingle},
                    {"A", InventoryItem::BoosterClearCross}, {"A", InventoryItem::BoosterShuffle}};
    const auto leave = [this] {
        auto screen = game.View<GameView>();
        if (!screen || !screen->IsPauseButtonVisible()) return;
        screen->PauseButtonClicked.Raise();
        game.Frames(30);
        if (auto pause = game.View<LevelPauseView>()) pause->ExitButtonClicked();
        game.Frames(30);
        if (auto question = game.View<AbandonLevelView>()) question->QuitClicked.Raise();
    };
    const auto lose = [this] {
        if (auto screen = game.View<GameView>()) screen->board->CheatFail();
    };
    const std::pair<const char*, std::function<void()>> endings[] = {
        {"killed", [] {}}, {"left", leave}, {"lost", lose}, {"won", [this] { game.Play("win"); }}};

    for (auto& [character, id] : boosters) {
        const auto use = [&] {
            game.Away(0);
            Begin();
            Own(id, 3);
            Characters().SetCurrentCharacterId(character);
            auto& view = OpenLevel();
            if (Of(id).MetaData.preGame) {
                Tap(id);
                view.PlayButtonClicked.Raise();
            } else {
                GameBoard& board = StartPlay(view);
                Tap(id);
                game.Frames(20);
                TouchCell(board, {4, 4});
            }
        };
        use();
        int framesUntilSpent = 0;
        while (Amount(id) == 3 && framesUntilSpent < 1200) game.Frames(1), ++framesUntilSpent;
        ASSERT_EQ(Amount(id), 2) << id;
        for (auto& [name, end] : endings)
            for (const int moment : {-15, -2, 0, 15}) {
                const bool isKilled = name == endings[0].first;
                // Nobody can leave, lose or win before play, and a hammer acts at once.
                if (moment < 0 && !isKilled && Of(id).MetaData.preGame) continue;
                if (framesUntilSpent + moment < 0) continue;
                SCOPED_TRACE(fmt::format("{}, {} {} frames after it acted", id, name, moment));
                use();
                game.Frames(framesUntilSpent + moment);
                const int amount = Amount(id);
                EXPECT_EQ(amount, moment < 0 ? 3 : 2);
                end();
                if (!isKilled) game.Frames(240);
                EXPECT_EQ(Amount(id), amount);
                game.Away(0);
                Begin();
                EXPECT_EQ(Amount(id), amount);
            }
    }
}

TEST_F(BoostersTest, TheBackButtonPutsASelectedOneBack) {
    Own(InventoryItem::BoosterClearSingle, 3);
    StartPlay(OpenLevel());
    Tap(InventoryItem::BoosterClearSingle);
    game.Frames(30);
    EXPECT_TRUE(Of(InventoryItem::BoosterClearSingle).Selected());
    engine::Input::KeyChanged(engine::Key::Escape, true);
    game.Frames(1);
    engine::Input::KeyChanged(engine::Key::Escape, false);
    game.Frames(60);
    EXPECT_FALSE(Of(InventoryItem::BoosterClearSingle).Selected());
    EXPECT_FALSE(game.View<BoosterSelectionView>());
    EXPECT_FALSE(game.View<LevelPauseView>());
    EXPECT_EQ(Amount(InventoryItem::BoosterClearSingle), 3);
}

TEST_F(BoostersTest, WhatDoesNothingCostsNothing) {
    Own(InventoryItem::BoosterClearSingle, 3);
    GameBoard& board = StartPlay(OpenLevel());
    const auto before = PiecesOf(board);

    Tap(InventoryItem::BoosterClearSingle);  // and back
    Tap(InventoryItem::BoosterClearSingle);
    game.Frames(30);
    EXPECT_FALSE(Of(InventoryItem::BoosterClearSingle).Selected());

    Tap(InventoryItem::BoosterClearSingle);
    TouchCell(board, {40, 40});  // beside the board: it waits on
    game.Frames(30);
    EXPECT_TRUE(Of(InventoryItem::BoosterClearSingle).Selected());
    game.View<GameView>()->board->CheatFail();  // lost meanwhile
    game.Frames(30);
    EXPECT_EQ(PiecesOf(board), before);
    EXPECT_EQ(Amount(InventoryItem::BoosterClearSingle), 3);
}

// What is chosen before a level still comes to lie on the board, and he reaches for the hammer already.
TEST_F(BoostersTest, OneThatIsTakenTooEarlyCanBeTakenAgain) {
    for (auto* id : {InventoryItem::BoosterClearSingle, InventoryItem::BoosterRocket}) Own(id, 3);
    auto& start = OpenLevel();
    Tap(InventoryItem::BoosterRocket);
    start.PlayButtonClicked.Raise();
    game.Await<PreGameBoosterActivatedView>();
    Tap(InventoryItem::BoosterClearSingle);
    game.Seconds(5);
    EXPECT_FALSE(Of(InventoryItem::BoosterClearSingle).Selected());
    Tap(InventoryItem::BoosterClearSingle);
    EXPECT_TRUE(game.View<BoosterSelectionView>());
}

TEST_F(BoostersTest, NoneIsAimedOnceTheLevelIsLost) {
    Own(InventoryItem::BoosterClearSingle, 3);
    StartPlay(OpenLevel()).CheatFail();
    game.Frames(5);
    Tap(InventoryItem::BoosterClearSingle);
    EXPECT_FALSE(Of(InventoryItem::BoosterClearSingle).Selected());
    game.Await<OutOfMovesView>();
}

TEST_F(BoostersTest, ThoseChosenBeforeALevelComeToLieOnItsBoard) {
    Own(InventoryItem::BoosterRocket, 2);
    Own(InventoryItem::BoosterBomb, 1);
    auto& closed = OpenLevel();
    Tap(InventoryItem::BoosterRocket);
    closed.DismissButtonClicked.Raise();  // whoever turns back keeps them
    game.Frames(60);
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 2);

    auto& view = OpenLevel();
    EXPECT_FALSE(Of(InventoryItem::BoosterRocket).Selected());
    Tap(InventoryItem::BoosterRocket);
    Tap(InventoryItem::BoosterBomb);
    const features::Heard chime("PowerPiece");
    const GameBoard& board = StartPlay(view);
    EXPECT_TRUE(chime.Was());
    EXPECT_EQ(Count(board, "Rocket"), 1);
    EXPECT_EQ(Count(board, "Bomb"), 1);
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 1);
    EXPECT_EQ(Amount(InventoryItem::BoosterBomb), 0);

    game.View<GameView>()->board->CheatFail();
    game.Await<OutOfMovesView>().CloseClicked.Raise();
    const GameBoard& again = StartPlay(game.Await<LevelStartView>());
    EXPECT_EQ(Count(again, "Rocket"), 0) << "it has to be chosen again";
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 1);
}

TEST_F(BoostersTest, UnlimitedOnesHelpUntilTheirTimeIsUp) {
    game.Get<economy::InventoryService>().Add("BoosterRocket_Unlimited", 600, "Gift");
    game.Frames(1);
    Own(InventoryItem::BoosterRocket, 1);
    EXPECT_EQ(Count(StartPlay(OpenLevel()), "Rocket"), 1);
    game.View<GameView>()->board->CheatFail();
    game.Await<OutOfMovesView>().CloseClicked.Raise();
    EXPECT_EQ(Count(StartPlay(game.Await<LevelStartView>()), "Rocket"), 1);
    game.Away(601);
    Begin();
    EXPECT_EQ(Count(StartPlay(OpenLevel()), "Rocket"), 0);
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 1);
}

TEST_F(BoostersTest, OneThatBecomesUnlimitedOverTheStartViewIsTakenAtOnce) {
    OpenLevel();
    const auto* button = game.Get<BoosterButtonsListener>().GetButton(Of(InventoryItem::BoosterBomb));
    ASSERT_TRUE(button);
    game.Get<economy::InventoryService>().Add("BoosterBomb_Unlimited", 2, "Gift");
    game.Frames(5);
    EXPECT_TRUE(Of(InventoryItem::BoosterBomb).Selected());
    EXPECT_TRUE(button->unlimitedPivot->IsActive());
    game.Seconds(3);
    EXPECT_FALSE(Of(InventoryItem::BoosterBomb).Selected());
    EXPECT_FALSE(button->unlimitedPivot->IsActive());
}

TEST_F(BoostersTest, OneThatFliesToItsButtonIsNotThereBefore) {
    Own(InventoryItem::BoosterBomb, 0);
    OpenLevel();
    const auto* button = game.Get<BoosterButtonsListener>().GetButton(Of(InventoryItem::BoosterBomb));
    auto& shown = game.Get<economy::VisualInventory>();
    shown.PauseUpdates();
    Own(InventoryItem::BoosterBomb, 1);
    EXPECT_TRUE(button->emptyPivot->IsActive());
    EXPECT_FALSE(button->notEmptyPivot->IsActive()) << "it would say 0";
    shown.UnpauseUpdates();
    EXPECT_TRUE(button->notEmptyPivot->IsActive());
}

TEST_F(BoostersTest, AThousandAreToldInLettersThatCanBeRead) {
    constexpr float smallest = 22;
    Own(InventoryItem::BoosterBomb, 1234);
    OpenLevel();
    const auto* button = game.Get<BoosterButtonsListener>().GetButton(Of(InventoryItem::BoosterBomb));
    EXPECT_GE(button->amount->label->ShownSize(), smallest);
    EXPECT_GT(button->badge->Size().x, button->badge->Size().y);
}

TEST_F(BoostersTest, TimeOfAnUnlimitedOneIsToldWithItsPurchase) {
    economy::ItemChangeInfo told;
    const On added{game.Get<economy::UnlimitedItemsService>().UnlimitedItemAdded,
                   [&](const economy::ItemChangeInfo& change, int) { told = change; }};
    game.Get<economy::InventoryService>().Add("BoosterBomb_Unlimited", 60, "Shop", "session", "transaction");
    EXPECT_EQ(told.ProductOrCause, "Shop");
    EXPECT_EQ(told.PurchaseSessionId, "session");
    EXPECT_EQ(told.TransactionId, "transaction");
}

TEST_F(BoostersTest, AnUnlimitedOneWhoseTimeRunsOutBeforePlayStillHelpsAndCostsNothing) {
    game.Get<economy::InventoryService>().Add("BoosterRocket_Unlimited", 600, "Gift");
    Own(InventoryItem::BoosterRocket, 1);
    On boardShown;
    const On created{game.Get<PlayLevelFactory>().NewGameStarted, [&](PlayLevelImplementation& started) {
                         boardShown = On(started.GamePlayStarted, [] {
                             engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 600'000);
                         });
                     }};
    const GameBoard& board = StartPlay(OpenLevel());
    EXPECT_FALSE(Of(InventoryItem::BoosterRocket).IsUnlimited());
    EXPECT_EQ(Count(board, "Rocket"), 1);
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 1);
}

TEST_F(BoostersTest, WhoeverHasNoneIsOfferedSome) {
    Own("Coin", 10'000);
    OpenLevel();
    Tap(InventoryItem::BoosterRocket);
    game.Await<BuyBoosterView>().CloseClicked();
    game.Seconds(1);
    EXPECT_EQ(Amount("Coin"), 10'000);
    Own("Coin", 0);
    Tap(InventoryItem::BoosterRocket);
    game.Await<BuyBoosterView>().Bought.Raise();
    game.Seconds(1);
    Own("Coin", 10'000);
    int flown = 0;
    On pays{game.Get<economy::VisualInventory>().AnimationStarted, [&](const std::string& item, int first, int last) {
                if (item == "Coin") flown += first - last;
            }};
    game.Await<BuyBoosterView>().Bought.Raise();  // the offer has waited for him
    game.Seconds(5);
    EXPECT_LT(Amount("Coin"), 10'000);
    EXPECT_EQ(flown, 10'000 - Amount("Coin")) << "he sees what he pays";
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 3);
    EXPECT_TRUE(Of(InventoryItem::BoosterRocket).Selected());
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("shopPurchaseCompleted"))["Tag"].Text(), "ShopItemBoosterRocket");
}

TEST_F(BoostersTest, HisCoinsAreShownBesideThePauseButtonAndNotOverIt) {
    StartPlay(OpenLevel());
    Own(InventoryItem::BoosterClearSingle, 0);
    Tap(InventoryItem::BoosterClearSingle);
    game.Await<BuyBoosterView>();
    game.Seconds(1);
    const auto placeOf = [](const views::UIView& view, const char* name) {
        return view.GetObject().FindChild(name)->Get<ui::UIElement>()->GetRectInWorldPos();
    };
    const auto coins = placeOf(*game.View<BuyBoosterView>(), "Coins"), pause = placeOf(*game.View<GameView>(), "pause");
    EXPECT_TRUE(coins.Right() < pause.x || coins.x > pause.Right());
}

TEST_F(BoostersTest, OneThatComesFromTheShopWaitsWhileAnotherIsInUse) {
    Own("Coin", 10'000);
    Own(InventoryItem::BoosterClearSingle, 1);
    Own(InventoryItem::BoosterClearCross, 0);
    StartPlay(OpenLevel());
    Tap(InventoryItem::BoosterClearCross);
    game.Await<BuyBoosterView>().Bought.Raise();
    game.Frames(1);
    Tap(InventoryItem::BoosterClearSingle);
    game.Seconds(4);
    EXPECT_GT(Amount(InventoryItem::BoosterClearCross), 0);
    EXPECT_TRUE(Of(InventoryItem::BoosterClearSingle).Selected());
    EXPECT_FALSE(Of(InventoryItem::BoosterClearCross).Selected()) << "it would look ready, and do nothing";
}

TEST_F(BoostersTest, WhatIsNewOrBoughtFliesToItsButton) {
    game.Get<views::ViewStackAnimationSystem>();
    const char* id = InventoryItem::BoosterRocket;
    int landed = 0;
    On lands{game.Get<economy::VisualInventory>().ItemLanded, [&](const std::string&) {
                 const Vec3 place = engine::Scene::Find("flyingSprite")->transform.Position();
                 const Vec3 button = game.Get<BoosterButtonsListener>().GetButton(Of(id))->GetTransform().Position();
                 EXPECT_LT(std::hypot(place.x - button.x, place.y - button.y), 60);
                 ++landed;
             }};
    std::erase(game.Get<persistence::UserSettings>().GetSettings<BoosterUnlockState>()->GrantedBoosters, id);
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<BoosterUnlockedView>();
    game.Seconds(1);
    game.View<BoosterUnlockedView>()->Clicked.Raise();
    game.Seconds(4);
    EXPECT_EQ(std::exchange(landed, 0), 3);
    Own(id, 0);
    Own("Coin", 10'000);
    Tap(id);
    game.Await<BuyBoosterView>();
    game.Seconds(1);
    game.View<BuyBoosterView>()->Bought.Raise();
    game.Seconds(4);
    EXPECT_EQ(landed, 3);
}

TEST_F(BoostersTest, WhoGetsSomeWithHisCoinsDoesNotPayForMore) {
    game.Get<economy::PurchasingSystem>().coins.TryGetMore = [this](int) { return GoShopping(); };
    Own("Coin", 0);
    OpenLevel();
    Tap(InventoryItem::BoosterRocket);
    game.Await<BuyBoosterView>().Bought.Raise();
    game.Seconds(5);
    EXPECT_EQ(Amount("Coin"), 10'000);
    EXPECT_FALSE(game.View<BuyBoosterView>());
    EXPECT_TRUE(Of(InventoryItem::BoosterRocket).Selected());
}

TEST_F(BoostersTest, ASlowTapOnALockedOneClosesItsHint) {
    game.Get<MainLevelsManager>().SetCurrentLevel(Of(InventoryItem::BoosterRocket).MetaData.unlockAtLevelIndex);
    for (auto* button : OpenLevel().GetObject().FindAllBelow<BoosterButton>())
        if (button->lockedPivot->IsActive()) button->GetObject().name = "locked one";
    for (const bool isOpen : {true, false, true}) {
        game.Play("hold locked one\nwait 0.5");
        EXPECT_EQ(engine::Scene::Find("locked one")->Get<BoosterButton>()->lockedTooltipPivot->IsActive(), isOpen);
    }
}

// The game's assets, and one more.
struct WithOwnLook {
    WithOwnLook() {
        using enum std::filesystem::copy_options;
        engine::Files::Delete(folder);
        std::filesystem::copy(engine::Files::AssetFolder(), folder, recursive | create_hard_links);
        std::string look = engine::Resources::ReadFile("Boosters/BoosterButton", ".view").value();
        const std::string usual = "object BoosterButton ";
        look.replace(look.find(usual), usual.size(), "object BelowTheBoard ");
        engine::Files::Write(folder + "/resources/Boosters/BoosterButtonInGame.view", look);
        engine::Files::SetAssetFolder(folder);
        engine::Resources::Reset();
    }
    ~WithOwnLook() {
        engine::Files::SetAssetFolder("");
        engine::Resources::Reset();
        engine::Files::Delete(folder);
    }
    const std::string folder = fmt::format("{}-own-look-{}", engine::Files::AssetFolder(), getpid());  // on that disk
};
struct OwnLookTest : private WithOwnLook, public BoostersTest {};

TEST_F(OwnLookTest, ButtonsBelowTheBoardMayLookOtherwiseThanThoseBeforeALevel) {
    const auto nameOf = [&](const char* booster) {
        return game.Get<BoosterButtonsListener>().GetButton(Of(booster))->GetObject().name;
    };
    auto& view = OpenLevel();
    EXPECT_EQ(nameOf(InventoryItem::BoosterRocket), "BoosterButton(Clone)");
    StartPlay(view);
    EXPECT_EQ(nameOf(InventoryItem::BoosterClearSingle), "BelowTheBoard(Clone)");
}

TEST_F(BoostersTest, WhoFailsAgainIsToldThatTheyCouldHelp) {
    game.Configure(R"({"PreGameBoosterSuggestionConfig":
        {"Enabled": true, "FailCountRequired": 2, "MinBoosterAmountRequired": 1}})");
    game.Get<PreGameBoosterSuggestionSystem>();
    Begin(11);  // the only one that he can have yet is the rocket
    Own(InventoryItem::BoosterRocket, 1);
    auto* view = &OpenLevel();
    for (const bool isTold : {false, true, false}) {
        StartPlay(*view);
        game.Play("move");
        game.Seconds(3);
        game.Play("lose");
        game.Await<OutOfMovesView>().CloseClicked.Raise();
        view = &game.Await<LevelStartView>();
        game.Frames(5);
        EXPECT_EQ(view->GetObject().FindBelow<BoosterShelf>()->suggestion->IsActive(), isTold);
    }
}

TEST_F(BoostersTest, ANewOneIsPresentedOnceAndIsFreeInItsFirstLevel) {
    game.storage.texts.clear();
    game.Away(0);
    game.Get<BoosterClientSystem>();
    game.Get<liveops::ButtonAreaController>();
    const int level = Of(InventoryItem::BoosterRocket).MetaData.unlockAtLevelIndex;
    game.Get<MainLevelsManager>().SetCurrentLevel(level - 1);
    EXPECT_FALSE(Of(InventoryItem::BoosterRocket).IsUnlocked());
    game.Get<MainLevelsManager>().LevelWon();
    for (auto& booster : Model().Boosters())
        if (booster->Id() != InventoryItem::BoosterRocket)
            game.Get<BoosterUnlockModel>().SetFreeBoostersGranted(*booster);
    const LevelSessionRunner* session = nullptr;
    On begun, created{game.Get<PlayFlowEvents>().PlayFlowCreated, [&](CorePlayFlow& flow) {
                          begun = On(flow.LevelSessionStarted, [&](LevelSessionRunner& one) { session = &one; });
                      }};
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<BoosterUnlockedView>().Clicked.Raise();
    game.Seconds(3);
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 3);
    EXPECT_EQ(Count(StartPlay(game.Await<LevelStartView>()), "Rocket"), 1);
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), 3);
    for (auto& [id, count] : session->LevelStartInfo->BoosterInventory)
        if (id == InventoryItem::BoosterRocket) EXPECT_EQ(count, 3) << "as it is told";
}

TEST_F(BoostersTest, WhoIsQuickToPlayStillSeesWhatIsNewBesideItsLevel) {
    std::erase(game.Get<persistence::UserSettings>().GetSettings<BoosterUnlockState>()->GrantedBoosters,
               InventoryItem::BoosterRocket);
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<LevelStartView>();
    EXPECT_TRUE(game.View<BoosterUnlockedView>()) << "the level would flash up before it";
    for (int i = 0; i < 40 && !game.View<BoosterUnlockedView>(); ++i) game.Play("tap 0.5 0.36");
    ASSERT_TRUE(game.View<BoosterUnlockedView>());
    EXPECT_TRUE(game.View<LevelStartView>());
}

TEST_F(BoostersTest, WhatHisOtherPhoneHasGivenWhileHeReadOfItIsNotGivenHereToo) {
    auto& granted = game.Get<persistence::UserSettings>().GetSettings<BoosterUnlockState>()->GrantedBoosters;
    std::erase(granted, InventoryItem::BoosterRocket);
    const int before = Amount(InventoryItem::BoosterRocket);
    game.Get<LevelFlows>().StartNextLevelFlow();
    auto& view = game.Await<BoosterUnlockedView>();
    granted.emplace_back(InventoryItem::BoosterRocket);
    view.Clicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(Amount(InventoryItem::BoosterRocket), before);
}

TEST_F(BoostersTest, ALevelThatHisOtherPhoneHasWonIsNoLongerOffered) {
    OpenLevel();
    auto& levels = game.Get<MainLevelsManager>();
    levels.SetCurrentLevel(levels.CurrentLevel() + 1);
    game.Seconds(2);
    EXPECT_FALSE(game.View<LevelStartView>());
    OpenLevel();
}

TEST_F(BoostersTest, SeveralNewOnesForTheStartOfALevelMayComeTogether) {
    game.Configure(R"({"BoosterConfig": {"ShowBoosterUnlockViewForMultipleBoostersUnlockingSimultaneously": true,
        "UnlockAmounts": [{"BoosterId": "BoosterClearSingle", "Amount": 1}, {"BoosterId": "BoosterRocket", "Amount": 2},
                          {"BoosterId": "BoosterBomb", "Amount": 3}]}})");
    const std::array ids{InventoryItem::BoosterClearSingle, InventoryItem::BoosterRocket, InventoryItem::BoosterBomb};
    for (auto* id : ids)
        std::erase(game.Get<persistence::UserSettings>().GetSettings<BoosterUnlockState>()->GrantedBoosters, id);
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<BoostersUnlockedView>().Clicked.Raise();
    game.Await<BoosterUnlockedView>().Clicked.Raise();  // what is used on the board comes alone
    game.Seconds(3);
    for (int amount = 1; auto* id : ids) EXPECT_EQ(Amount(id), amount++) << id;
}

TEST(BoosterConfigTest, NothingIsTakenFromWhoHasANewBooster) {
    const BoosterConfig config{.UnlockAmounts = {{"BoosterBomb", -1}, {"BoosterMagic", 2}}};
    EXPECT_EQ(config.GetUnlockAmount("BoosterBomb"), 0);
    EXPECT_EQ(config.GetUnlockAmount("BoosterMagic"), 2);
}

TEST(BoostersUnlockedViewTest, ARuleThatNamesAllOfThemOrdersThem) {
    BoostersUnlockedViewCustomLayoutProperties layout;
    layout.priorityPlacementRules = {{2, {"Bomb", "Missile"}}, {2, {"Bomb", "Rocket"}}, {3, {"Rocket", "Bomb"}}};
    layout.heightOffsetRules = {{2, {{1, 40}}}};
    std::vector<std::string> ids{"Rocket", "Bomb"};
    layout.Sort(ids);
    EXPECT_EQ(ids, (std::vector<std::string>{"Bomb", "Rocket"}));
    ids = {"Rocket", "Magic"};
    layout.Sort(ids);
    EXPECT_EQ(ids, (std::vector<std::string>{"Rocket", "Magic"})) << "nobody knows Magic";
    EXPECT_EQ(layout.HeightOf(1, 2), 40);
    EXPECT_EQ(layout.HeightOf(1, 3), 0);
}

// The lesson lends it: it can't be put back, costs nothing, and is there for who has none.
TEST_F(BoostersTest, ALessonEndsWithTheUseOfWhatItTeaches) {
    Begin(8);
    Own(InventoryItem::BoosterClearSingle, 0);
    OpenLevel().PlayButtonClicked.Raise();
    game.Await<TutorialStepView>().Close();
    game.Seconds(1);
    ASSERT_TRUE(game.View<TutorialStepView>());
    const auto& board = *game.View<GameView>()->board;
    const auto before = PiecesOf(board);
    Tap(InventoryItem::BoosterClearSingle);
    game.Play("key escape\nwait 0.5");
    EXPECT_TRUE(Of(InventoryItem::BoosterClearSingle).Selected());
    const Object& finger = *game.View<TutorialStepView>()->finger;
    EXPECT_TRUE(finger.IsActive());
    TouchCell(*game.View<GameView>()->board, {2, 4});
    game.Frames(3);
    EXPECT_FALSE(finger.IsActive()) << "it would point at what the hammer hits";
    game.Seconds(5);
    EXPECT_NE(PiecesOf(board), before);
    EXPECT_FALSE(game.View<TutorialStepView>());
    EXPECT_TRUE(board.IsBoardInteractable());
    EXPECT_EQ(Amount(InventoryItem::BoosterClearSingle), 0);
}

TEST_F(BoostersTest, TheBackKeyPausesALessonThatWantsATapOnTheBoard) {
    Begin(1);
    OpenLevel().PlayButtonClicked.Raise();
    game.Await<TutorialStepView>();
    game.Play("wait 1\nkey escape\nuntil LevelPauseView");
}

// Whatever is tapped in a lesson: only what it asks for does something, and afterwards all is as before.
TEST_F(BoostersTest, ALessonIsAboutOneThing) {
    Begin(22);
    auto& steps = Lesson().steps;
    steps.insert(steps.begin(), {.message = "A rake!", .activeCells = {{2, 5}}});
    OnExit restore([&steps] { steps.erase(steps.begin()); });
    for (auto& character : Characters().Database().characters) Characters().Unlock(character.id);
    for (auto* id : {InventoryItem::BoosterClearSingle, InventoryItem::BoosterClearCross}) Own(id, 2);
    OpenLevel().PlayButtonClicked.Raise();
    auto& words = game.Await<TutorialStepView>();
    const auto& face =
        game.View<GameView>()->GetObject().FindBelow<RpgCharacterIngameButton>(engine::Inactive::Include);
    const auto nothingElseWorks = [&](const char* when) {
        Tap(InventoryItem::BoosterClearSingle);
        EXPECT_FALSE(Of(InventoryItem::BoosterClearSingle).Selected()) << when;
        EXPECT_FALSE(face->GetObject().IsActive()) << when;
        Tap(InventoryItem::BoosterShuffle);  // it is still locked, and its hint would come up in the dark
        const auto* locked = game.Get<BoosterButtonsListener>().GetButton(Of(InventoryItem::BoosterShuffle));
        EXPECT_FALSE(locked->lockedTooltipPivot->IsActive()) << when;
    };
    nothingElseWorks("in the first step");
    words.Close();
    for (int i = 0; i < 10; ++i, game.Frames(5)) nothingElseWorks("between the steps");
    game.Seconds(1);
    nothingElseWorks("in the second step");
    Tap(InventoryItem::BoosterClearCross);
    EXPECT_TRUE(Of(InventoryItem::BoosterClearCross).Selected());
    TouchCell(*game.View<GameView>()->board, {4, 5});
    game.Seconds(5);
    EXPECT_FALSE(game.View<TutorialStepView>());
    EXPECT_TRUE(face->GetObject().IsActive());
    Tap(InventoryItem::BoosterClearSingle);
    EXPECT_TRUE(Of(InventoryItem::BoosterClearSingle).Selected());
}

TEST_F(BoostersTest, ALessonThatLightsNoCellTakesAnyOfThem) {
    Begin(25);
    OpenLevel().PlayButtonClicked.Raise();
    game.Await<TutorialStepView>().Close();
    game.Seconds(1);
    ASSERT_TRUE(game.View<TutorialStepView>());
    Tap(InventoryItem::BoosterShuffle);
    TouchCell(*game.View<GameView>()->board, {3, 2});
    game.Seconds(5);
    EXPECT_FALSE(game.View<TutorialStepView>());
}

TEST_F(BoostersTest, ALessonPointsAtABoosterUntilItHasBeenReadAndTappedAway) {
    Begin(8);
    TutorialStep& step = Lesson().steps.back();
    step.dismissType = TutorialDismissType::HighlightBooster;
    OnExit restore([&step] { step.dismissType = TutorialDismissType::UseBooster; });
    OpenLevel().PlayButtonClicked.Raise();
    game.Await<TutorialStepView>().Close();
    game.Await<TutorialStepView>();
    game.Frames(3);
    const auto view = game.View<TutorialStepView>();
    const auto& button = game.Get<BoosterButtonsListener>().GetButton(Of(step.boosterId))->GetObject();
    const Vec3 place = ui::UICamera::MovePosition(button.transform.Position(), button, view->GetObject());
    EXPECT_LT(glm::distance(Vec2(view->finger->transform.Position()), Vec2(place)), 1);
    ASSERT_LT(view->message->typingProgress, 1);
    game.Play("tap 0.5 0.5\nstep 5");
    ASSERT_TRUE(view) << "he has not read it yet";
    EXPECT_EQ(view->message->typingProgress, 1);
    game.Play("tap 0.5 0.5\nwait 2");
    EXPECT_FALSE(view);
    EXPECT_TRUE(game.View<GameView>()->board->IsBoardInteractable());
}

// Lessons may come from another build, in which he would have it by now.
TEST_F(BoostersTest, ALessonAboutALockedBoosterPassesBy) {
    Begin(8);
    std::string& id = Lesson().steps.back().boosterId;
    OnExit restore([&id, before = std::exchange(id, InventoryItem::BoosterShuffle)] { id = before; });
    OpenLevel().PlayButtonClicked.Raise();
    game.Await<TutorialStepView>().Close();
    game.Seconds(2);
    EXPECT_FALSE(game.View<TutorialStepView>());
    EXPECT_TRUE(game.View<GameView>()->board->IsBoardInteractable());
}

TEST_F(BoostersTest, ALessonWithoutWordsIsOverAtTheFirstTap) {
    Begin(4);
    std::string& message = Lesson().steps.front().message;
    OnExit restore([&message, before = std::exchange(message, "")] { message = before; });
    OpenLevel().PlayButtonClicked.Raise();
    game.Await<TutorialStepView>();
    game.Play("wait 1\ntap 0.5 0.5\nwait 1");
    EXPECT_FALSE(game.View<TutorialStepView>());
}

TEST_F(BoostersTest, ALessonAboutALaterRegionLetsThePlayerGetThere) {
    Begin(3);
    int& region = Lesson().steps.front().region;
    region = 1;
    OnExit restore([&region] { region = 0; });
    OpenLevel().PlayButtonClicked.Raise();
    GameBoard& board = *game.Await<GameView>().board;
    game.Seconds(3);
    EXPECT_FALSE(game.View<TutorialStepView>());
    const auto before = PiecesOf(board);
    TouchCell(board, {3, 3});
    game.Seconds(3);
    EXPECT_NE(PiecesOf(board), before);
    board.Simulation().System<match3::RegionSystem>().SetActiveRegion(1);
    game.Seconds(1);
    EXPECT_TRUE(game.View<TutorialStepView>());
}

// Somebody else makes other things of a large group: the lesson about a rocket passes by.
TEST_F(BoostersTest, ALessonDoesNotWaitForWhatNeverComes) {
    Begin(3);
    Characters().SetCurrentCharacterId("B");
    OpenLevel().PlayButtonClicked.Raise();
    game.Await<TutorialStepView>();
    game.Seconds(1);
    TouchCell(*game.View<GameView>()->board, {3, 3});
    game.Seconds(5);
    EXPECT_FALSE(game.View<TutorialStepView>());
    EXPECT_TRUE(game.View<GameView>()->board->IsBoardInteractable());
}

// ---- Characters ----

TEST_F(BoostersTest, AnotherCharacterBringsItsBoostersAndPowers) {
    Own(InventoryItem::BoosterRocket, 1);
    Own(InventoryItem::BoosterHelperMissile, 1);
    game.Get<economy::InventoryService>().Add("BoosterMagic_Unlimited", 600, "Gift");
    auto& view = OpenLevel();
    Tap(InventoryItem::BoosterRocket);
    view.GetObject().FindBelow<CharacterSwitchButton>()->Clicked.Raise();
    game.Frames(2);
    EXPECT_EQ(Characters().Current().id, "B");
    EXPECT_FALSE(Of(InventoryItem::BoosterRocket).Selected());
    Tap(InventoryItem::BoosterHelperMissile);
    GameBoard& board = StartPlay(view);
    EXPECT_EQ(Count(board, "Rocket"), 0);
    EXPECT_EQ(Count(board, "HelperMissile"), 1);
    EXPECT_EQ(Count(board, "Magic"), 1) << "both offer it, and it costs nothing";
    EXPECT_EQ(board.Simulation().ClusterPowers[0].typeToSpawn.id, "HelperMissile");

    // On the board too, until the first move.
    auto& button = *game.View<GameView>()->GetObject().FindBelow<RpgCharacterIngameButton>();
    button.Clicked.Raise();
    auto& choice = game.Await<ChooseCharacterPowerView>();
    choice.ClickedCharacter({.payload = "A"});
    choice.ClickedOk();
    game.Frames(60);
    EXPECT_EQ(board.Simulation().ClusterPowers[0].typeToSpawn.id, "Rocket");
    game.Play("move");
    game.Frames(2);
    EXPECT_FALSE(button.GetObject().IsActive());
}

TEST_F(BoostersTest, WhoHelpsComesWithTheBoostersBesideHim) {
    OpenLevel().PlayButtonClicked.Raise();
    const auto& screen = game.Await<GameView>();
    while (screen.board->animator->scaleTransform->transform.LocalScale().x < 0.5f) game.Frames(1);
    EXPECT_TRUE(screen.GetObject().FindBelow<RpgCharacterIngameButton>());
}

TEST_F(BoostersTest, WhoStaysWhoHeIsStaysWhereHeIs) {
    game.Get<CharacterLooks>();
    StartPlay(OpenLevel());
    auto* background = engine::Scene::FindFirst<BackgroundForCharacter>();
    const auto picture = [&] { return background->GetObject().Get<ui::UITextureQuad>()->texture; };
    const auto before = picture();
    for (int i = 0; i < 20; ++i) {
        Characters().SetCurrentCharacterId("A");  // chosen once more
        ASSERT_EQ(picture(), before);
    }
    Characters().SetCurrentCharacterId("B");
    EXPECT_NE(picture(), before);
}

// The newest one has to be chosen, for this visit. Whoever closes the window stays who he is.
TEST_F(BoostersTest, WhoeverIsNewIntroducesHimselfOnce) {
    game.Get<MainLevelsManager>().SetCurrentLevel(Characters().Database().unlockChoosingAtLevel - 1);
    const auto newcomer = [&] {
        game.Get<persistence::UserSettings>().GetSettings<RpgPersistableState>()->Unlocked = {"A"};
    };
    newcomer();
    for (const bool closes : {true, false}) {
        game.Get<LevelFlows>().StartNextLevelFlow();
        auto& who = game.Await<ChooseCharacterPowerView>();
        EXPECT_FALSE(who.button->IsActive());
        who.ClickedOk();
        game.Seconds(1);
        EXPECT_TRUE(who.finger->IsActiveInHierarchy());
        if (closes) {
            game.Play("key escape");
        } else {
            who.ClickedCharacter({.payload = "B"});
            EXPECT_FALSE(who.finger->IsActive());
            who.ClickedOk();
        }
        game.Seconds(2);
        EXPECT_EQ(Characters().Current().id, closes ? "A" : "B");
        game.View<LevelStartView>()->DismissButtonClicked.Raise();
        game.Seconds(2);
        EXPECT_EQ(Characters().Current().id, "A");
        if (closes) newcomer();
    }
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<LevelStartView>();
    game.Seconds(2);
    EXPECT_FALSE(game.View<ChooseCharacterPowerView>());
}

TEST_F(BoostersTest, WhoeverCanBeChosenHasABooster) {
    const auto& database = Characters().Database();
    game.Get<MainLevelsManager>().SetCurrentLevel(database.unlockChoosingAtLevel - 1);
    for (auto& character : database.characters)
        EXPECT_TRUE(std::ranges::any_of(character.pregameBoosters, [&](auto& id) { return Of(id).IsUnlocked(); }))
            << character.id << " would stand before locks alone";
}

TEST_F(BoostersTest, WhoIsPutInHisPlaceAtOnceStaysThere) {
    auto& character = Object::Create("Character").Add<RpgCharacterSwitchPivot>();
    character.visual = Object::Create("visual", &character.GetObject());
    character.nameLabel = Object::Create("name", &character.GetObject());
    character.deselectOffset = {-96, 0, 0};
    character.Select(true, false);
    game.Seconds(0.1f);
    character.Select(false, true);
    game.Seconds(0.1f);
    EXPECT_EQ(character.visual->transform.LocalPosition(), character.deselectOffset);
    character.GetObject().Destroy();
}

TEST_F(BoostersTest, WhomALevelBringsLeavesWithIt) {
    Begin(25);
    EXPECT_EQ(Characters().Current().id, "A");
    for (const bool chooses : {false, true}) {
        auto& view = OpenLevel();
        EXPECT_EQ(Characters().Current().id, "B");
        EXPECT_EQ(game.Get<persistence::UserSettings>().GetSettings<RpgPersistableState>()->CurrentCharacterId, "A")
            << "a game that is closed now begins with his own";
        if (chooses)
            for (int i = 0; i < 2; ++i) view.GetObject().FindBelow<CharacterSwitchButton>()->Clicked.Raise();
        view.DismissButtonClicked.Raise();
        game.Seconds(2);
        EXPECT_EQ(Characters().Current().id, chooses ? "B" : "A");
    }
}

TEST_F(BoostersTest, WhomHisOtherPhoneHasChosenBringsHisBoostersToTheNextLevel) {
    auto& settings = game.Get<persistence::UserSettings>();
    const auto chooseThere = [&](const char* id) {
        settings.GetSettings<RpgPersistableState>()->CurrentCharacterId = id;
        settings.SettingsSynced.Raise();
    };
    const auto offered = [&] { return game.Get<BoosterButtonsListener>().PreGameBoosters(); };
    const auto boostersOf = [&](const char* id) { return Characters().Database().Get(id)->pregameBoosters; };
    chooseThere("B");
    EXPECT_EQ(offered(), boostersOf("B"));
    auto& view = OpenLevel();
    chooseThere("A");
    EXPECT_EQ(Characters().Current().id, "B") << "nobody goes in the middle of a level";
    view.DismissButtonClicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(Characters().Current().id, "A");
    EXPECT_EQ(offered(), boostersOf("A"));
}

TEST_F(BoostersTest, OnlyWhomTheLevelPrefersIsCalledTheBest) {
    Begin(47);
    const auto& characters = *OpenLevel().GetObject().FindBelow<CharacterSwitchButton>();
    for (const std::string id : {"B", "A", "B"}) {
        EXPECT_EQ(Characters().Current().id, id);
        EXPECT_EQ(characters.characters.back()->recommendedPivot->IsActiveInHierarchy(), id == "B") << id;
        characters.Clicked.Raise();
        game.Seconds(1);
    }
}

// Who comes back with the one whom the level prefers needs no advice, and can still get it later.
TEST_F(BoostersTest, WhoFailsWithAnotherOneIsAskedOnce) {
    Begin(47);
    const auto fail = [&](LevelStartView& view) {
        if (Characters().Current().id == "B") view.GetObject().FindBelow<CharacterSwitchButton>()->Clicked.Raise();
        game.Frames(30);
        StartPlay(view);
        game.Play("move");
        game.Seconds(3);
    };
    fail(OpenLevel());
    game.View<GameView>()->PauseButtonClicked.Raise();
    game.Await<LevelPauseView>().ExitButtonClicked();
    game.Await<AbandonLevelView>().QuitClicked.Raise();
    game.Seconds(5);
    auto& second = OpenLevel();
    EXPECT_FALSE(game.View<views::BasicDialogView>());
    fail(second);
    for (const bool isAsked : {true, false}) {
        game.Play("lose");
        game.Await<OutOfMovesView>().CloseClicked.Raise();
        auto& again = game.Await<LevelStartView>();
        game.Seconds(2);
        const auto dialog = game.View<views::BasicDialogView>();
        EXPECT_EQ(!!dialog, isAsked);
        if (!dialog) break;
        game.Play("key escape");
        game.Seconds(1);
        fail(again);
    }
}

TEST_F(BoostersTest, BeforeThereIsAChoiceBothStandTogetherAndWorryAboutWhoHasFailed) {
    Begin(8);
    const auto figures = [](LevelStartView& view) {
        auto& characters = *view.GetObject().FindBelow<CharacterSwitchButton>(engine::Inactive::Include);
        EXPECT_FALSE(characters.GetObject().IsActive());
        EXPECT_TRUE(characters.together->IsActive());
        return characters.figures.back()->AnimationName();
    };
    auto* view = &OpenLevel();
    EXPECT_EQ(figures(*view), "Idle");
    for (const bool hasPlayed : {false, true}) {
        StartPlay(*view);
        if (hasPlayed) game.Play("move");
        game.Seconds(3);
        game.Play("lose");
        game.Await<OutOfMovesView>().CloseClicked.Raise();
        view = &game.Await<LevelStartView>();
        EXPECT_EQ(figures(*view), hasPlayed ? "Worried" : "Idle");
    }
}

TEST_F(BoostersTest, TheStartViewMayGoWhileNewBoostersAreHandedOutOverIt) {
    game.Get<MainLevelsManager>().SetCurrentLevel(12);  // the first with a choice of characters
    game.Get<persistence::UserSettings>().GetSettings<BoosterUnlockState>()->GrantedBoosters.clear();
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Await<BoosterUnlockedView>();
    game.View<LevelStartView>()->CloseImmediately();
    while (auto view = game.View<BoosterUnlockedView>()) {
        view->Clicked.Raise();
        game.Seconds(3);
    }
    EXPECT_FALSE(game.View<TutorialStepView>()) << "nothing is left to be taught";
}

}  // namespace
}  // namespace levelplay
