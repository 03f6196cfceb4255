#include "game/reports/LevelReports.h"

#include "game/feature/testing/TestGame.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/MainLevelFlow.h"
#include "game/levelplay/StartView.h"

namespace reports {

TEST(LevelReportsTest, AVisitThatBreaksOffIsForgotten) {
    features::TestGame game;
    const auto& reports = game.Get<LevelReports>();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    game.Await<levelplay::LevelStartView>();
    EXPECT_TRUE(reports.session);
    game.Get<FlowStack>().TerminateAll();
    EXPECT_FALSE(reports.session) << "what is told later would read it";
}

TEST(LevelReportsTest, AllThatIsToldNamesTheVisitInWhichItHappens) {
    features::TestGame game;
    game.Get<LevelReports>();
    const auto& analytics = game.Get<analytics::Analytics>();
    const auto visit = [&] {
        const auto& state =
            *std::ranges::find(analytics.States(), &TypeOf<LevelFacts>, [](auto& one) { return one.type; });
        return analytics.ParametersNow(state)["LevelSessionId"];
    };
    EXPECT_TRUE(visit().IsNull()) << "none yet";
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    auto& view = game.Await<levelplay::LevelStartView>();
    EXPECT_FALSE(visit().Text().empty());
    view.DismissButtonClicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(visit(), Json("")) << "it is over";
}

TEST(LevelReportsTest, ALevelThatNobodyCanPlayIsTold) {
    features::TestGame game;
    game.Get<LevelReports>();
    auto& provider = game.Get<levelplay::MainLevelFlowProvider>();
    game.Get<levelplay::LevelFlows>().StartLevelFlow(provider.MakeFlow({"Main", 9998}));
    game.Seconds(1);
    const auto* told = game.Get<analytics::Analytics>().Last("clientError");
    ASSERT_TRUE(told);
    EXPECT_EQ((*told)["data0"].Text(), "9999");
    EXPECT_EQ((*told)["exception"].Text(), "std::runtime_error: Level Proxy is invalid, unable to load!");
}

TEST(LevelReportsTest, ALevelIsOfItsDatabasesCollection) {
    features::TestGame game;
    LevelSessionCreatedEvent event;
    game.Get<LevelReports>().Describe(event, levelplay::LevelProxy("Main", 4));
    EXPECT_EQ(event.LevelCollection, "Mainleveldatabase");
    EXPECT_EQ(event.LevelDatabaseName, "Mainleveldatabase");
}

}  // namespace reports
