#include "engine/base/Durations.h"
#include "engine/graphics/PictureFile.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/games/find-the-difference/FindTheDifferenceSystem.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"

namespace features::find_the_difference {

TEST(PuzzlesTest, EachWeekShowsOtherPicturesWithOtherDifferences) {
    const FindTheDifferenceMetaData meta{.Puzzles = {{"", 60}, {"Pond", 50}, {"", 40}}};
    const std::vector<std::string> pictures{"A", "B", "C", "D", "E"};
    std::string shown;
    for (const int week : {0, 1, 2})
        for (auto& puzzle : PuzzlesOf(meta, week, pictures)) shown += puzzle.picture + " ";
    EXPECT_EQ(shown, "A Pond C D Pond A B Pond D ");
    EXPECT_GT(PuzzlesOf({.Puzzles = {{"", 0}}}, 0, pictures)[0].seconds, 0) << "nobody could win";

    std::set<std::vector<size_t>> all;
    for (int seed = 0; seed < 100; ++seed) {
        const auto chosen = ChooseDifferences(seed, 5, 10);
        EXPECT_EQ(std::set(chosen.begin(), chosen.end()).size(), 5u);
        EXPECT_EQ(chosen, ChooseDifferences(seed, 5, 10)) << "the same for everybody";
        all.insert(chosen);
    }
    EXPECT_GT(all.size(), 70u) << "of 252";
    EXPECT_EQ(ChooseDifferences(1, 5, 3), (std::vector<size_t>{0, 1, 2}));
}

class FindTheDifferenceTest : public testing::Test {
protected:
    FindTheDifferenceTest() { Begin(); }
    void Begin(const char* puzzles = R"([{"TimeLimitSeconds": 20}, {"TimeLimitSeconds": 10}])") {
        game.Configure(R"({"Placements": {"MapIdle": {"Skippable": [{"ID": "FindTheDifference", "Enabled": true}]}}})");
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(2);
        system = &game.Get<FindTheDifferenceSystem>();
        game.Frames(1);
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
        game.Schedule(
            {{.Id = "weekend",
              .Type = "find-the-difference",
              .EndAt = end,
              .Meta = Json::Parse(fmt::format(R"({{"RequiredLevel": 3, "Rewards": [{{"Type": "Coin", "Amount": 50}}],
                                             "Puzzles": {}}})",
                                              puzzles))}});
        system->event.EndOrBegin();
        game.Seconds(1);  // its pictures arrive
    }
    FindTheDifferenceStartGameView& Visit() {
        visit.Start(system->Start(game.Get<views::IViewPresentation>()));
        return game.Await<FindTheDifferenceStartGameView>();
    }
    FindTheDifferenceGameView& Play() {
        Visit().StartGameClickedEvent.Raise();
        auto& view = game.Await<FindTheDifferenceGameView>();
        game.Seconds(0.5f);
        return view;
    }
    static Vec2 PlaceOf(const FindTheDifferencePuzzle& puzzle, size_t item) {
        return Vec2(puzzle.Items()[item]->tickSprite->GetTransform().Position());
    }
    static void Solve(FindTheDifferenceGameView& view) {  // by both pictures
        for (size_t i = 0; i < view.FirstPuzzle->Items().size(); ++i) {
            auto& puzzle = i % 2 ? *view.FirstPuzzle : *view.SecondPuzzle;
            puzzle.Press(PlaceOf(puzzle, i));
        }
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }
    std::string LastResult() {
        const auto* told = game.Get<analytics::Analytics>().Last("ftdPuzzleResult");
        return told ? (*told)["PuzzleResult"].Text() : "";
    }

    TestGame game;
    FindTheDifferenceSystem* system = nullptr;
    Fiber visit;
    const int64_t end = game.Now() + 2 * oneDay;
};

TEST_F(FindTheDifferenceTest, InPlaceOfAPictureThatOnlyALaterVersionHasComesOneOfThisWeek) {
    Begin(R"([{"PuzzleID": "of a later version", "TimeLimitSeconds": 20}])");
    game.Configure(
        R"({"FindTheDifferenceConfig": {"Enabled": true, "Pictures": ["also of a later version", "Pond"]}})");
    for (const int week : {0, 1}) {
        system->event.Data()->Week = week;
        auto& view = Play();
        EXPECT_FALSE(view.FirstPuzzle->Items().empty());
        view.DismissClickedEvent.Raise();
        game.Seconds(1);
    }
}

TEST_F(FindTheDifferenceTest, WhoFindsAllInTimeGetsThePrizeOnce) {
    auto& view = Play();
    EXPECT_EQ(view.FirstPuzzle->Items().size(), 5u);
    view.levelInProgressPivot = &Object::Create("looking");
    Solve(view);
    game.Seconds(1);
    EXPECT_EQ(view.levelProgressText->text, "1/2");
    EXPECT_FALSE(view.levelInProgressPivot->IsActive());
    std::set<std::string> expected;
    for (auto& [picture, file] : engine::PictureFile::All()) expected.insert(picture->name);
    game.Seconds(1);
    EXPECT_EQ(view.levelProgressText->text, "2/2");
    EXPECT_TRUE(view.levelInProgressPivot->IsActive());
    EXPECT_TRUE(expected.contains(view.FirstPuzzle->background->MainTexture()->name)) << "its frame is empty at first";
    EXPECT_EQ(Coins(), 0);
    Solve(view);
    std::vector<std::map<std::string, std::string>> moments;
    for (int frame = 0; frame < 300; ++frame) {
        if (moments.empty() || moments.back() != game.storage.texts) moments.push_back(game.storage.texts);
        game.Frames(1);
    }
    EXPECT_EQ(Coins(), 50);
    EXPECT_FALSE(system->event.IsOn());
    visit.Terminate();

    const FindTheDifferenceTypeCustomData there = system->event.Always(), last;
    system->event.Always().MergeFromOther(there, &last);
    for (int times = 0; times < 2; ++times) {
        game.Get<persistence::UserSettings>().SettingsSynced.Raise();
        EXPECT_EQ(Coins(), 0) << "won on two phones, it is taken back once";
    }
    for (auto& moment : moments) {  // killed there
        game.Kill(moment);
        Begin();
        EXPECT_EQ(Coins(), system->event.IsOn() ? 0 : 50);
    }
}

TEST_F(FindTheDifferenceTest, WhoIsTooLateMayTryAgainWithAllHisTime) {
    Play();
    game.Seconds(21);
    EXPECT_EQ(LastResult(), "Failed");
    game.Seconds(2);
    game.Await<FindTheDifferenceFailedGameView>().StartGameClickedEvent.Raise();
    auto& again = game.Await<FindTheDifferenceGameView>();
    game.Seconds(0.5f);
    EXPECT_EQ(again.countdownText->text, "20");
    again.DismissClickedEvent.Raise();
    game.Seconds(1);
    EXPECT_EQ(LastResult(), "Abandoned");
    EXPECT_TRUE(visit.IsTerminated());
    EXPECT_TRUE(system->event.IsOn());
    EXPECT_EQ(Coins(), 0);
}

TEST_F(FindTheDifferenceTest, TheInvitationGoesWithItsEvent) {
    Visit();
    game.Seconds(3);
    EXPECT_TRUE(game.View<FindTheDifferenceStartGameView>());
    system->event.End();
    game.Seconds(2);
    EXPECT_FALSE(game.View<FindTheDifferenceStartGameView>());
    EXPECT_TRUE(visit.IsTerminated());
}

TEST_F(FindTheDifferenceTest, WhoIsAboutToPlayWhileItIsSwitchedOffIsBackOnTheMap) {
    auto& start = Visit();
    game.Configure(R"({"FindTheDifferenceConfig": {"Enabled": false}})");
    start.StartGameClickedEvent.Raise();
    game.Seconds(2);
    EXPECT_TRUE(visit.IsTerminated());
}

TEST_F(FindTheDifferenceTest, ATapOnItsButtonJustAfterItsEndOpensNothing) {
    system->event.End();
    game.Schedule({{.Id = "short",
                    .Type = "find-the-difference",
                    .EndAt = game.Now() + 10,
                    .Meta = Json::Parse(R"({"Puzzles": [{"TimeLimitSeconds": 20}]})")}});
    system->event.EndOrBegin();
    system->event.Data()->StartViewShownOnce = true;
    game.ShowMap();
    while (system->event.IsOn()) game.Frames(1);
    ASSERT_TRUE(system->button.Live());
    system->button.Live()->ButtonClicked();
    game.Seconds(2);
    EXPECT_FALSE(game.View<FindTheDifferenceStartGameView>());
    EXPECT_FALSE(system->button.Live());
}

TEST_F(FindTheDifferenceTest, ItInvitesOnceAndNobodyWhoHasFoundItHimself) {
    game.ShowMap();
    game.Await<FindTheDifferenceStartGameView>();
    game.Kill();
    for (const bool findsIt : {false, true}) {
        if (findsIt) game.Kill({});
        Begin();
        if (findsIt) {
            visit.Start(system->Start(game.Get<views::IViewPresentation>()));
            game.Await<FindTheDifferenceStartGameView>().Close();
            game.Seconds(2);
        }
        game.ShowMap();
        game.Seconds(3);
        EXPECT_FALSE(game.View<FindTheDifferenceStartGameView>()) << findsIt;
    }
}

TEST_F(FindTheDifferenceTest, WhoIsDueAGameOfHisOwnGetsThatBeforeTheNextWeekend) {
    game.Configure(R"({"FindTheDifferenceConfig": {"Enabled": true, "MaxPlayTimeDuration": 600,
        "LocalGameConfig": {"Puzzles": [{"PuzzleID": "Pond", "TimeLimitSeconds": 20}]}}})");
    system->event.End();
    for (const bool isHisOwn : {true, false}) {
        game.Schedule({{.Id = isHisOwn ? "next" : "last", .Type = "find-the-difference", .EndAt = end}});
        game.Get<FeatureManager>().MomentCame.Raise(Moment::Map);
        EXPECT_EQ(system->event.Id().starts_with("local-"), isHisOwn) << system->event.Id();
        system->event.End();
    }
}

TEST_F(FindTheDifferenceTest, AGameOfHisOwnIsAsItsConfigurationIsNow) {
    const auto configure = [&](int coins) {
        game.Configure(fmt::format(R"({{"FindTheDifferenceConfig": {{"Enabled": true, "MaxPlayTimeDuration": 600,
            "LocalGameConfig": {{"Rewards": [{{"Type": "Coin", "Amount": {}}}],
                                 "Puzzles": [{{"PuzzleID": "Pond", "TimeLimitSeconds": 20}}]}}}}}})",
                                   coins));
    };
    system->event.End();
    configure(5);
    game.Get<FeatureManager>().MomentCame.Raise(Moment::Map);
    configure(7);  // as on his other phone, which never knew another one
    auto& view = Play();
    EXPECT_EQ(view.levelProgressText->text, "1/1");
    Solve(view);
    game.Seconds(3);
    EXPECT_EQ(Coins(), 7);
}

TEST_F(FindTheDifferenceTest, APictureIsJudgedAsItIsShown) {
    auto& view = Play();
    auto& puzzle = *view.SecondPuzzle;
    puzzle.GetTransform().SetLocalScale(0.5f);
    game.Frames(1);
    const auto& item = *puzzle.Items()[0];
    const Vec2 place = PlaceOf(puzzle, 0);
    const float radius = item.tickSprite->Size().x / 2;
    EXPECT_TRUE(item.HitTest(place + Vec2(radius * 0.49f, 0)));
    EXPECT_FALSE(item.HitTest(place + Vec2(radius * 0.6f, 0)));

    puzzle.Press(place + Vec2(0, 5000));  // beside everything
    puzzle.Press(place);
    EXPECT_FALSE(item.IsFound) << "who taps wildly waits a moment";
    game.Seconds(0.5f);
    puzzle.Press(place);
    EXPECT_TRUE(item.IsFound);
    EXPECT_TRUE(view.FirstPuzzle->Items()[0]->IsFound);
}

}  // namespace features::find_the_difference
