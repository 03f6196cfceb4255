#include "game/levelplay/AroundLevel.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FullScreenManager.h"
#include "game/home/HomeScreen.h"
#include "game/levelplay/FreePlaces.h"
#include "game/levelplay/LeaveViews.h"
#include "game/levelplay/LevelPlaying.h"
#include "game/liveops/Placements.h"
#include "game/story/StoryEvents.h"
#include "game/story/Tasks.h"

namespace levelplay {
namespace {

// Features with something at every place, which note what they have shown.
class AroundLevelTest : public testing::Test {
protected:
    AroundLevelTest() {
        game.Get<ContentAreaSelectorClientSystem>();
        game.ShowMap();
        game.Get<MainLevelsManager>().SetCurrentLevel(4);
    }
    LevelPart Part(std::string name) {
        return {.look = "Kinds/loss", .fill = [this, name = std::move(name)](Object& made) {
                    shown += name + " ";
                    made.name = std::to_string(1000 - shown.size());  // says nothing of its place
                    area = made.Parent();
                }};
    }
    void AddFeature(const std::string& id, float secondsToPlay = 0) {
        const auto part = [&](const char* place) { return Part(id + "." + place); };
        AroundLevel::Options options{.id = id,
                                     .isThere = [this] { return isOn; },
                                     .start = part("start"),
                                     .prize = part("prize"),
                                     .board = part("board"),
                                     .result = part("result"),
                                     .loses = part("loses")};
        if (id == "B") options.board.id = "BeginnersLuckGameboardArea";
        if (secondsToPlay > 0)
            options.result.play = [this, id, secondsToPlay](Object&) -> Routine<> { return Play(id, secondsToPlay); };
        features.push_back(std::make_unique<AroundLevel>(game.Get<LevelPlaces>(), options));
    }
    Routine<> Play(std::string id, float seconds) {
        const double start = engine::Clock::Time();
        OnExit end([this, id, start] { played += fmt::format("{} {:.1f} ", id, engine::Clock::Time() - start); });
        co_await Wait{seconds};
    }
    std::string Shown() {
        if (area)
            EXPECT_TRUE(std::ranges::is_sorted(area->Children(), {}, [](auto& one) {
                const Vec3 place = one->transform.LocalPosition();
                return place.x - place.y;
            })) << shown;
        return std::exchange(shown, "");
    }

    features::TestGame game;
    bool isOn = true;
    std::string shown, played;
    Handle<Object> area;  // of what was shown last
    std::vector<std::unique_ptr<AroundLevel>> features;
};

TEST_F(AroundLevelTest, EachPlaceHasWhoComesFirst) {
    for (auto* id : {"A", "B", "C", "SeasonPass"}) AddFeature(id);
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView");
    EXPECT_EQ(Shown(), "A.prize B.prize A.start ");
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2");
    EXPECT_EQ(Shown(), "A.board B.board SeasonPass.board ") << "the first in the middle";
    EXPECT_TRUE(features[0]->OnBoard());
    game.Play("move\nwait 2\ntap pause\ntap LevelPauseView(Clone)/panel/leave\nwait 1");
    EXPECT_EQ(Shown(), "SeasonPass.loses A.loses B.loses ");
    EXPECT_FALSE(game.Await<AbandonLevelView>().objectiveGrid->GetObject().IsActiveInHierarchy());
    isOn = false;
    game.Play("tap stay\nwait 1\nlose\nuntil OutOfMovesView");
    EXPECT_EQ(Shown(), "");
    EXPECT_TRUE(game.Await<OutOfMovesView>().objectiveGrid->GetObject().IsActiveInHierarchy());
}

TEST_F(AroundLevelTest, WhoIsOfferedMoreMovesSeesWhatIsMissingBesideWhatHeWouldLose) {
    AddFeature("A");
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nmove\nwait 2\nlose\nuntil OutOfMovesView");
    auto& view = game.Await<OutOfMovesView>();
    EXPECT_TRUE(view.losses->GetObject().IsActive());
    EXPECT_TRUE(view.GetObject().FindBelow<match3::CollectGoalSlot>());
    isOn = false;  // its event ends
    game.Seconds(0.2f);
    EXPECT_FALSE(view.losses->GetObject().IsActive());
    EXPECT_TRUE(view.objectiveGrid->GetObject().IsActiveInHierarchy());
}

// The question comes up where he was tapping.
TEST_F(AroundLevelTest, WhoIsStillTappingTheBoardBuysNoMoves) {
    game.Get<economy::InventoryService>().Add(economy::InventoryItem::Coin, 1000, {});
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nmove\nwait 2\nlose\nuntil OutOfMovesView");
    auto& view = game.Await<OutOfMovesView>();
    int clicks = 0;
    On clicked{view.ContinueClicked, [&] { ++clicks; }};
    const std::string tap = "tap 0.4 0.27\n";
    std::string taps;
    for (int i = 0; i < 40; ++i) taps += tap;
    game.Play(taps);
    EXPECT_EQ(clicks, 0);
    game.Play("wait 0.6\n" + tap);
    EXPECT_EQ(clicks, 1);
}

TEST_F(AroundLevelTest, NobodyBuysMovesOrGivesUpBeforeHeCanHaveReadTheQuestion) {
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nmove\nwait 2\nlose\nuntil OutOfMovesView");
    auto& view = game.Await<OutOfMovesView>();
    int bought = 0, givenUp = 0;
    On buys{view.ContinueClicked, [&] { ++bought; }};
    On givesUp{view.CloseClicked, [&] { ++givenUp; }};
    game.Play("wait 0.52\ntap 0.4 0.27\ntap 0.77 0.27");
    EXPECT_EQ(bought + givenUp, 0);
    game.Play("wait 0.5\ntap 0.4 0.27\ntap 0.77 0.27");
    EXPECT_EQ(bought, 1);
    EXPECT_EQ(givenUp, 1);
}

TEST_F(AroundLevelTest, WhatPlaysAtAResultKeepsNobodyFromTheNextLevel) {
    AddFeature("gain");
    for (auto* id : {"A", "B", "C", "D"}) AddFeature(id, id[0] == 'B' ? 0.5f : 9);
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nwin");
    const auto result = [&]() -> LevelCompletedView& {
        shown.clear();
        return game.Await<LevelCompletedView>();
    };
    result();
    game.Seconds(4.6f);
    EXPECT_EQ(played, "A 0.8 B 0.5 C 0.9 D 0.9 ");

    game.Play("tap LevelCompletedView(Clone)/touch\ngone GameView\nwait 0.2");
    played.clear();
    game.Configure(R"({"DynamicContentAreasConfig":
        {"areasPerWidget": [{"widgetId": "LevelCompletedView", "areas": ["D", "A"]}]}})");
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2\nwin");
    result();
    game.Seconds(0.6f);
    game.Play("tap LevelCompletedView(Clone)/touch\ngone GameView");
    EXPECT_TRUE(played.starts_with("D") && !played.contains("A")) << played << "a tap leads on from all";
}

TEST_F(AroundLevelTest, ButtonsOfTheMapMakeRoomForTheStartOfALevel) {
    game.Get<RoomForStartSystem>();
    const auto areThere = [&] {
        auto* buttons = game.ShowMap().UI.ButtonsView();
        return buttons && buttons->GetObject().IsActiveInHierarchy();
    };
    game.Get<LevelFlows>().StartNextLevelFlow();
    game.Play("until LevelStartView\nwait 0.2");
    EXPECT_FALSE(areThere());
    game.Play("tap LevelStartView(Clone)/panel/close\ngone LevelStartView\nwait 0.1");
    EXPECT_TRUE(areThere()) << "he has thought better of it";
    game.WinLevel();
    EXPECT_TRUE(areThere());
}

TEST_F(AroundLevelTest, TheBoardLeavesRoomForWhatCountsAndForBoosters) {
    for (const Vec2 screen : {Vec2{640, 1136}, Vec2{1600, 2560}, Vec2{1536, 2048}}) {
        engine::Device::SetScreenSize(screen);
        game.ReachLevel("037");  // eight cells wide and nine high
        game.Get<LevelFlows>().StartNextLevelFlow();
        game.Play("tap LevelStartView(Clone)/panel/play\nuntil GameView\nwait 2");
        const auto& board = *game.View<GameView>()->board;
        const auto& cells = *board.visualLevelSimulation;
        const float half = match3::cellSize * cells.GetTransform().Scale().y / 2;
        const float one = cells.WorldPositionFromLocation({3, 0}).y, other = cells.WorldPositionFromLocation({3, 8}).y;
        EXPECT_LT(std::max(one, other) + half, board.above->GetRectInWorldPos().y) << screen.x;
        const auto boosters = board.below->GetRectInWorldPos();
        EXPECT_GT(std::min(one, other) - half, boosters.y + boosters.height) << screen.x;
        game.Play("tap pause\ntap LevelPauseView(Clone)/panel/leave\ngone GameView\nwait 1");
    }
}

// What is for sale on the map comes only to who has nothing better to look at.
struct Offered {
    explicit Offered(features::TestGame& game)
        : popUp(game.Get<liveops::Placements>(), "Offer", liveops::Turn::Offer, [this](auto&) -> Routine<> {
              ++times;
              return {};
          }) {
        game.Get<HomecomingSystem>();
        game.ShowMap();
        game.Seconds(1);
        EXPECT_EQ(times, 1);
    }
    int times = 0;
    const liveops::NoBreakPopUp popUp;
};

TEST(ReturnTest, NothingIsForSaleAtTheReturnFromALostLevel) {
    features::TestGame game;
    const Offered offered(game);
    game.ReachLevel("018");  // without a lesson
    game.LeaveLevel();
    game.Seconds(1);
    EXPECT_EQ(offered.times, 1);
    game.WinLevel();
    game.Seconds(1);
    EXPECT_EQ(offered.times, 2);
}

TEST(ReturnTest, NothingIsForSaleAtTheFirstReturnAfterAScene) {
    features::TestGame game;
    const Offered offered(game);
    game.Get<story::StoryEvents>().TaskStarted.Raise(story::ITaskInfo{});
    for (const int expected : {1, 2}) {
        Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.Seconds(1);
        EXPECT_EQ(offered.times, expected);
    }
}

}  // namespace
}  // namespace levelplay
