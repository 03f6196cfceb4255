#include "game/liveops/Placements.h"

#include "engine/base/Clock.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "game/analytics/Analytics.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/MapButtons.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/GameBoard.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelPlacements.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayLevel.h"
#include "game/levelplay/StartView.h"
#include "game/liveops/spare/PlacementsUIFeedback.h"
#include "game/match3/Headless.h"
#include "game/views/ViewManager.h"

namespace liveops {
namespace {

// Pop-ups that tell when it was their turn.
class PlacementsTest : public testing::Test {
protected:
    void Configure(const std::string& mapIdle, const std::string& levelFailed = "{}") {
        game.Configure(fmt::format(R"({{"Placements": {{"MapIdle": {}, "LevelFailed": {}}}}})", mapIdle, levelFailed));
        placements.PlayerHasPlayed();
    }
    void Add(std::string id, bool canBreak = false, bool breaks = false, Turn turn = Turn::Event) {
        placements.RegisterRunnable(
            {id, [=, this](auto& views, bool& breakFlow) { return Show(views, id, breaks ? &breakFlow : nullptr); },
             canBreak, turn});
    }
    // With a small letter a view that the placement does not see; with a dot none at all.
    Routine<> Show(PlacementViewMediator& mediator, std::string id, bool* breakFlow) {
        heard += id + " ";
        EXPECT_EQ(placements.RunningPlacementId(), id);
        if (breakFlow) *breakFlow = true;
        if (id.ends_with('.')) co_return;
        auto& object = engine::Object::Create(id);
        object.SetActive(false);
        object.Add<ui::UIElement>();
        auto& view = object.Add<views::UIView>();
        auto& presentation = islower(id[0]) ? game.Get<views::IViewPresentation>() : mediator;
        presentation.ShowView(view);
    }
    Routine<> ShowWithAnother(PlacementViewMediator& mediator, std::string id) {
        if (!placements.HasRoomFor(2)) co_return;
        mediator.IncrementViewShownCount();
        co_await Show(mediator, id, nullptr);
    }
    std::string Run(PlacementIdentifier placement = PlacementIdentifier::MapIdle) {
        heard.clear();
        Fiber run([=, this](this auto) -> Routine<> { heard += co_await placements.Run(placement) ? "broken" : ""; }());
        for (int i = 0; i < 1000 && !run.IsTerminated(); ++i) {
            EXPECT_LE(game.Get<views::UIViewManager>().Layers().size(), 1u) << "two pop-ups over each other";
            if (auto view = game.View<views::UIView>(); view && i % 100 == 99) view->Close();
            game.Frames(1);
        }
        EXPECT_EQ(placements.RunningPlacementId(), "");
        return heard;
    }
    features::TestGame game;
    Placements& placements = game.Get<Placements>();
    std::string heard;
};

const std::string all = R"("Unskippable": [{"ID": "A", "Enabled": true}],
    "Skippable": [{"ID": "B", "Enabled": true}, {"ID": "Off", "Enabled": false}, {"ID": "Nobody", "Enabled": true},
                  {"ID": "c", "Enabled": true}, {"ID": "D", "Enabled": true, "PlacementCategory": 1}])";

TEST_F(PlacementsTest, PopUpsComeInTheConfiguredOrderAndNoMoreThanAllowed) {
    Configure("{" + all + "}");
    for (auto* id : {"D", "Off", "c", "B", "A"}) Add(id);
    EXPECT_THROW(Add("A"), std::logic_error);
    EXPECT_EQ(Run(), "A B c D ");
    Configure(R"({"ViewLimit": 1, )" + all + "}");
    EXPECT_EQ(Run(), "A ");
    Configure(R"({"ViewLimit": 3, )" + all + "}");
    EXPECT_EQ(Run(), "A B c ") << "also one that shows its view by itself counts";
    Configure(R"({"CategoryViewLimit": [{"Category": "Monetization", "ViewLimit": 2}], )" + all + "}");
    EXPECT_EQ(Run(), "A B D ");
    placements.SetOverrideCategoryViewLimit(PlacementCategory::Default, 0);
    EXPECT_EQ(Run(), "A B ");

    bool isBlocked = true;
    placements.RegisterPlacementsBlocker([&] { return isBlocked; });
    EXPECT_EQ(Run(), "");
    isBlocked = false;
    EXPECT_EQ(Run(), "A B ");
}

TEST_F(PlacementsTest, TwoAtMostComeUpBeforeThePlayerHasPlayed) {
    for (auto& [id, turn] : {std::pair{"Offer", Turn::Offer},
                             {"Gift.", Turn::Gift},
                             {"EventB", Turn::Event},
                             {"EventA", Turn::Event},
                             {"Account.", Turn::Account}})
        Add(id, false, false, turn);
    EXPECT_EQ(Run(), "Account. Gift. EventA EventB ");
    EXPECT_EQ(Run(), "Account. ") << "he has only looked at something else";
    EXPECT_EQ(Run(PlacementIdentifier::LevelFailed), "");
    placements.PlayerHasPlayed();
    Fiber atStart;
    On level{game.Get<views::UIViewManager>().OnViewWillAppear, [&] {
                 placements.PlayerHasPlayed();
                 atStart.Start([this](this auto) -> Routine<> {
                     co_await placements.Run(PlacementIdentifier::LevelStartShown);
                 }());
             }};
    EXPECT_EQ(Run(), "Account. Gift. EventA EventB Offer ") << "each has begun a level";
    level.End();
    EXPECT_EQ(Run(), "Account. Gift. EventA EventB ");
}

TEST_F(PlacementsTest, WhatNeedsTwoWindowsComesFirstAfterTheNextLevelIfThereIsNoRoom) {
    Add("Gift", false, false, Turn::Gift);
    Add("Other");
    placements.RegisterRunnable({"Event", [this](auto& views, bool&) { return ShowWithAnother(views, "Event"); }});
    EXPECT_EQ(Run(), "Gift Other ");
    placements.PlayerHasPlayed();
    Add("Welcome.", false, false, Turn::Welcome);
    EXPECT_EQ(Run(), "Welcome. Event ");
    placements.PlayerHasPlayed();
    EXPECT_EQ(Run(), "Welcome. Gift Other ") << "it has had its turn";
}

TEST_F(PlacementsTest, APopUpThatHasBegunALevelGoesOnAfterTheLevelsOwn) {
    Configure(R"({"Unskippable": [{"ID": "Event", "Enabled": true}]})",
              R"({"Unskippable": [{"ID": "Lost", "Enabled": true}]})");
    Add("Lost");
    placements.RegisterRunnable({"Event", [this](this auto, PlacementViewMediator& views, bool&) -> Routine<> {
                                     co_await placements.Run(PlacementIdentifier::LevelFailed);
                                     EXPECT_EQ(placements.RunningPlacementId(), "Event");
                                     EXPECT_EQ(placements.RunningPlacement(), PlacementIdentifier::MapIdle);
                                     co_await ShowWithAnother(views, "Event");
                                 }});
    EXPECT_EQ(Run(), "Lost Event ");
}

TEST_F(PlacementsTest, OnlyOneOfThemWantsSomethingOfHim) {
    Add("Bank", false, false, Turn::Offer);
    Add("Address", false, false, Turn::Someday);
    EXPECT_EQ(Run(), "Bank ");
}

TEST_F(PlacementsTest, EventsThatAreOverDoNotWaitForEachOther) {
    Add("Gift", false, false, Turn::Gift);
    for (auto* id : {"Fair", "League"})
        placements.RegisterRunnable(
            {id, [=, this](auto& views, bool&) { return ShowWithAnother(views, id); }, false, Turn::End});
    Add("GiftOfFair", false, false, Turn::End);
    Add("Event");
    EXPECT_EQ(Run(), "Gift GiftOfFair ");
    placements.PlayerHasPlayed();
    EXPECT_EQ(Run(), "Fair GiftOfFair League ");
}

// What he has won is told before anything else.
TEST_F(PlacementsTest, NobodyIsInvitedAndNothingIsOfferedWhileAPrizeWaits) {
    Configure(R"({"ViewLimit": 2})");
    placements.RegisterRunnable(
        {"Prize", [this](auto& views, bool&) { return ShowWithAnother(views, "Prize"); }, true, Turn::Contest});
    Add("Gift", false, false, Turn::Gift);
    Add("Invitation");
    Add("Offer", false, false, Turn::Offer);
    Add("Letters", false, false, Turn::Someday);
    EXPECT_EQ(Run(), "Gift ");
    placements.PlayerHasPlayed();
    EXPECT_EQ(Run(), "Prize ");
}

TEST_F(PlacementsTest, APopUpMayEndThePlacementOnTheMapOnly) {
    const std::string list = R"({"Skippable": [{"ID": "Stays.", "Enabled": true}, {"ID": "Leaves.", "Enabled": true},
                                               {"ID": "Later.", "Enabled": true}]})";
    Configure(list, list);
    Add("Stays.", true);
    Add("Leaves.", true, true);
    Add("Later.");
    EXPECT_EQ(Run(), "Stays. Leaves. broken");
    EXPECT_EQ(Run(PlacementIdentifier::LevelFailed), "Later. ");
    const auto* told = game.Get<analytics::Analytics>().Last("clientError");
    ASSERT_TRUE(told);
    EXPECT_EQ((*told)["errorName"].Text(), "PlacementRunnableTypeMismatch");
    Add("Unnamed");
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("clientError"))["data0"].Text(), "Unnamed");
    EXPECT_EQ(Run(PlacementIdentifier::LevelStartShown), "");
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("clientError"))["data0"].Text(),
              "Could not locate config for placement LevelStartShown");
}

TEST_F(PlacementsTest, WhoseCategoryNobodyKnewIsToldAlsoIfItsLimitLeavesItOut) {
    Configure(R"({"Skippable": [{"ID": "Known.", "Enabled": true}]})");
    Add("New");
    Configure(R"({"Skippable": [{"ID": "New", "Enabled": true}]})");
    placements.SetOverrideCategoryViewLimit(PlacementCategory::Default, 0);
    EXPECT_EQ(Run(), "");
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("clientError"))["errorName"].Text(),
              "CategoryNotFoundForPlacementId");
}

TEST_F(PlacementsTest, TheMapBringsThemOnceEachTimeThePlayerComes) {
    Configure(R"({"Skippable": [{"ID": "One.", "Enabled": true}]})");
    Add("One.");
    auto& handler = game.Get<home::MapIdleHandler>();
    game.ShowMap();
    game.Seconds(1);
    EXPECT_EQ(heard, "One. ");
    const auto leaveFor = [&](int64_t seconds) {
        engine::HideFor(seconds);
        game.Seconds(1);
    };
    leaveFor(60);
    EXPECT_EQ(heard, "One. ");
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 8 * 3600'000);
    engine::Application::SetFocus(false);
    engine::Application::SetFocus(true);
    game.Seconds(1);
    EXPECT_EQ(heard, "One. ") << "somebody has called after he had played for long";
    leaveFor(8 * 3600);
    EXPECT_EQ(heard, "One. One. ") << "a night on the map";
    bool allows = false;
    handler.RegisterRunChecker([&] { return allows; });
    Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());
    game.Seconds(1);
    allows = true;
    game.Seconds(1);
    EXPECT_EQ(heard, "One. One. ");
}

TEST_F(PlacementsTest, ALevelBringsThemAtItsStartAndWhenItWasLost) {
    game.Configure(R"({"Placements": {"LevelStartShown": {"Skippable": [{"ID": "Before.", "Enabled": true}]},
                                      "LevelFailed": {"Skippable": [{"ID": "After", "Enabled": true}]}}})");
    Add("Before.");
    Add("After");
    game.Get<levelplay::LevelPlacements>();
    game.ReachLevel("005");  // one without a lesson
    game.ShowMap();
    game.Seconds(1);
    game.Get<home::PlayButton>().Pressed.Raise();
    game.Await<levelplay::LevelStartView>().PlayButtonClicked.Raise();
    EXPECT_EQ(heard, "Before. ");
    auto& view = game.Await<levelplay::GameView>();
    for (int frame = 0; frame < 600 && !view.IsPauseButtonVisible(); ++frame) game.Frames(1);
    game.Seconds(1);
    auto& board = *view.board;
    match3::Random choice(5);
    const auto tap = match3::ChooseTap(board.Simulation(), choice);
    board.inputArea->TouchDown.Raise(board.VisualLevelSimulation().WorldPositionFromLocation(*tap));
    game.Seconds(1);
    board.CheatFail();
    game.Await<levelplay::OutOfMovesView>().CloseClicked.Raise();
    game.Seconds(3);
    EXPECT_EQ(heard, "Before. After ");
    EXPECT_FALSE(game.View<levelplay::LevelStartView>()) << "the next start waits";
    game.View<views::UIView>()->Close();
    game.Await<levelplay::LevelStartView>();
    game.Seconds(1);
    EXPECT_EQ(heard, "Before. After ") << "a retry brings none";
}

TEST_F(PlacementsTest, WhoWritesTheListsReadsOnTheScreenWhatTheyLack) {
    const PlacementsUIFeedback feedback{game.Get<analytics::Analytics>()};
    Configure(R"({"Skippable": [{"ID": "Gift.", "Enabled": true}]})");
    Add("Gift.");
    EXPECT_EQ(feedback.Shown(), "");
    Add("Fair.");
    EXPECT_EQ(feedback.Shown(),
              "An IPlacementRunnable with ID:\n\nFair.\n\n is not found in the config.\nThere must be an entry in the "
              "dashboard");
    game.Seconds(11);
    EXPECT_EQ(feedback.Shown(), "");
}

}  // namespace
}  // namespace liveops
