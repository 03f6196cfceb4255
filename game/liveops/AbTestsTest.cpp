#include "game/liveops/AbTests.h"

#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/feature/testing/TestGame.h"
#include "game/liveops/spare/MoreExperiments.h"
#include "game/persistence/UserSettings.h"

namespace liveops {
namespace {

class AbTestsTest : public testing::Test {
protected:
    AbTestsTest() { Begin(); }
    void Begin() {
        screens = std::make_unique<AbTest>(game.Get<AbTests>(), AbTest::Definition{.name = "AnimatedLoadingScreens"},
                                           [this](bool isIn) { isApplied = isIn; });
        game.Frames(3);  // the start asks the service, in vain
    }
    static backend::AbTestDTO InGroup(const std::string& group, bool isControl = false) {
        return {
            .Id = "t1",
            .DefinitionHash = "63bca7a20caad11e606bbb226553ea2e5b8bfc220019038f88140e71f151deff",
            .Group = backend::AbTestGroupDTO{.Id = group, .Control = isControl, .Config = Json::Object{{"amount", 7}}}};
    }
    std::string Refresh(std::vector<backend::AbTestDTO> tests) {
        return RefreshBy(backend::AbTestsGetResult{std::move(tests)});
    }
    std::string RefreshBy(backend::AbTestsGetResult answer) {
        game.backend.Answer(backend::AbTestsGet, std::move(answer));
        logged.clear();
        Fiber refresh(game.Get<AbTests>().Refresh());
        game.Frames(5);
        return logged;
    }
    void RestartGame() {
        screens.reset();
        game.Away(60);
        Begin();
        events = Listen();
    }
    On Listen() {
        return On(game.Get<analytics::Analytics>().EventLogged,
                  [this](const analytics::LoggedEvent& event) { logged += event.Name + " "; });
    }
    features::TestGame game;
    std::unique_ptr<AbTest> screens;
    bool isApplied = false;
    std::string logged;
    On events = Listen();
};

}  // namespace

TEST_F(AbTestsTest, APlayerIsInTheGroupThatTheServiceChose) {
    EXPECT_FALSE(isApplied);
    EXPECT_EQ(Refresh({InGroup("a"), InGroup("a")}), "abTestReceived abTestActivated clientError ");
    EXPECT_TRUE(isApplied);
    RestartGame();
    EXPECT_TRUE(isApplied) << "before the service is asked";
    EXPECT_EQ(Refresh({InGroup("control", true)}), "abTestGroupChanged ");
    EXPECT_TRUE(isApplied) << "not while the player looks";
    RestartGame();
    EXPECT_FALSE(isApplied);
    EXPECT_EQ(RefreshBy({}), "") << "an answer without a list";
    EXPECT_EQ(Refresh({}), "abTestDeactivated ");
}

TEST_F(AbTestsTest, ATestThatEndsOrIsUnknownChangesNothing) {
    Refresh({InGroup("a")});
    auto unknown = InGroup("a");
    unknown.Id = "t2";
    unknown.DefinitionHash = "f00";
    EXPECT_EQ(Refresh({unknown}), "abTestReceived clientError abTestDeactivated ");
    EXPECT_FALSE(isApplied);
    RestartGame();
    EXPECT_EQ(Refresh({unknown}), "clientError ") << "it has come before";
    unknown.Group->Control = true;
    EXPECT_EQ(Refresh({unknown}), "abTestActivated ") << "who plays as always needs nothing for it";
    Refresh({});
    Refresh({InGroup("a")});
    screens.reset();  // the next version has no such test
    EXPECT_EQ(Refresh({}), "abTestDeactivated ");
}

TEST_F(AbTestsTest, OnlyWhoTakesPartCanReachWhatIsTested) {
    EXPECT_THROW(screens->ReportConversion(), std::logic_error);
    Refresh({InGroup("control", true)});
    logged.clear();
    screens->ReportConversion();
    EXPECT_EQ(logged, "abTestConversion ");
}

TEST_F(AbTestsTest, WhoIsToPlayWithOneCharacterAloneIsKnown) {
    auto levels = InGroup("a");
    levels.DefinitionHash = AbTest(game.Get<AbTests>(), OnlyOdrinLevels()).TypeId();
    const OnlyOdrinAbTestManager alone(game.Get<AbTests>());
    EXPECT_FALSE(alone.IsAnyTestActive());
    Refresh({levels});
    EXPECT_TRUE(alone.IsWFLevelsTestActive() && alone.IsAnyTestActive());
    EXPECT_FALSE(alone.IsForcedCharacterTestActive());
}

TEST_F(AbTestsTest, TestsOfTheServiceAreToldWhereTheyCameFrom) {
    auto& tests = game.Get<AbTests>();
    const auto hear = [&](const char* list, const char* endpoint) {
        logged.clear();
        game.backend.MetaDataReceived.Raise(Json::Parse(list), endpoint);
        return logged;
    };
    const char* configuration = "/game/v4/configuration/get";
    const char* one = R"({"abTests": [{"testId": "s1", "groupId": "g", "config": "c"}]})";
    EXPECT_EQ(hear(one, configuration), "abTestReceived ");
    const Json told = *game.Get<analytics::Analytics>().Last("abTestReceived");
    EXPECT_EQ(told["ConfigId"].Text(), "c");
    EXPECT_FALSE(told.Has("AssetBundleId")) << "it changes none";
    EXPECT_EQ(hear(one, "/game/v2/features/get"), "") << "known";
    EXPECT_EQ(tests.ServerTestsOf(configuration).Items().size(), 1u);
    EXPECT_EQ(tests.ServerTestsOf("/game/v2/features/get").Items().size(), 0u);
    EXPECT_EQ(game.Get<persistence::UserSettings>().GetSettings<ActiveTestsPersistableState>()->ActiveTests.size(), 1u);
    EXPECT_EQ(hear(R"({"other": 1})", "/game/v2/features/get"), "");
    EXPECT_EQ(tests.ServerTestsOf(configuration).Items().size(), 1u);
    EXPECT_EQ(hear(R"({"abTests": {"a": 1}})", configuration), "") << "no list";
    EXPECT_NO_THROW(hear(R"({"abTests": ["s1"]})", configuration)) << "else nobody gets the answer";
    EXPECT_EQ(tests.ServerTestsOf(configuration).Items().size(), 1u);
    hear(R"({"other": 1})", configuration);
    EXPECT_EQ(tests.ServerTestsOf(configuration).Items().size(), 0u);
}

}  // namespace liveops
