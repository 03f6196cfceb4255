#include "engine/base/Durations.h"
#include "game/features/contact/external-survey/ExternalSurvey.h"

#include "engine/base/Log.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FullScreenManager.h"

namespace features::external_survey {

class ExternalSurveyTest : public testing::Test {
protected:
    ExternalSurveyTest() {
        game.Get<platform::InstallId>().Set("abc");
        Begin();
    }
    void Begin() {
        game.Configure(R"({"ExternalSurvey": {"Enabled": true}})");
        feature = &game.Get<ExternalSurvey>();
    }
    void Schedule(std::string id, std::string url = "https://u") {
        game.Schedule({{.Id = std::move(id),
                        .Type = "external-survey",
                        .EndAt = game.Now() + oneDay,
                        .Meta = Json::Parse(fmt::format(
                            R"({{"SurveyData": {{"URL": "{}", "Items": [{{"Type": "Coin", "Amount": 100}}]}}}})", url)),
                        .MetaVersion = 2}});
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }

    std::string opened;
    On log{engine::EngineLog::Written, [this](auto& entry) {
               if (entry.text.starts_with("Opens ")) opened += entry.text.substr(6) + " ";
           }};
    TestGame game;
    ExternalSurvey* feature;
};

TEST_F(ExternalSurveyTest, WhoeverOpensTheSurveyIsPaidOnce) {
    Schedule("s1");
    feature->parameters["from"] = "Rosie & co";
    game.ShowMap();
    game.Await<SurveyInvitationView>().YesClicked.Raise();
    game.Seconds(8);
    EXPECT_EQ(opened, "https://u?userID=abc&from=Rosie%20%26%20co ");
    EXPECT_EQ(Coins(), 100);
    EXPECT_FALSE(feature->survey.Data());
    const auto& told = *game.Get<analytics::Analytics>().Last("externalSurveyResult");
    EXPECT_EQ(told["SurveyId"].Text(), "s1");
    EXPECT_TRUE(told["IsComplete"].Bool());
}

TEST_F(ExternalSurveyTest, WhoeverClosesTheGameInTheBrowserIsPaidOnceAlsoAfterItsTime) {
    for (const int64_t away : {int64_t{60}, int64_t{2 * oneDay}}) {
        Schedule("s1", "https://u?a=1");
        game.ShowMap();
        game.Await<SurveyInvitationView>().YesClicked.Raise();
        game.Seconds(0.5f);
        EXPECT_EQ(opened, "https://u?a=1&userID=abc ");
        EXPECT_EQ(Coins(), 0);
        for (int start = 0; start < 2; ++start) {
            game.Away(away);
            Begin();
            game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
            game.ShowMap();
            game.Seconds(0.5f);
            EXPECT_FALSE(game.View<SurveyInvitationView>());
            EXPECT_EQ(Coins(), 100) << away;
        }
        game.Kill({});
        game.Get<platform::InstallId>().Set("abc");
        Begin();
        opened.clear();
    }
}

TEST_F(ExternalSurveyTest, ThePageLearnsWhoComesAlsoIfTheAddressNamesAPlaceInIt) {
    Schedule("s1", "https://u#start?a=1");
    game.ShowMap();
    game.Await<SurveyInvitationView>().YesClicked.Raise();
    game.Seconds(0.5f);
    EXPECT_EQ(opened, "https://u?userID=abc#start?a=1 ");
}

TEST_F(ExternalSurveyTest, ANoHoldsForThisSurveyAndANeverForAll) {
    Schedule("s1");
    game.ShowMap();
    game.Await<SurveyInvitationView>().CloseClicked.Raise();
    const auto isAsked = [&] {
        Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.Seconds(2);
        return static_cast<bool>(game.View<SurveyInvitationView>());
    };
    EXPECT_FALSE(isAsked());
    feature->survey.End();
    Schedule("s2");
    game.Await<SurveyInvitationView>().DoNotAskClicked.Raise();
    game.Seconds(1);
    feature->survey.End();
    Schedule("s3");
    EXPECT_FALSE(isAsked());
    feature->survey.Always().DoNotShowAgain = false;
    Schedule("s4", "");
    EXPECT_FALSE(isAsked()) << "it leads nowhere";
    EXPECT_FALSE(feature->survey.Data());
    EXPECT_EQ(opened, "");
}

TEST_F(ExternalSurveyTest, ASurveyThatTheTeamTakesBackOrSwitchesOffAsksNobodyAnyMore) {
    for (const bool takesBack : {true, false}) {
        Schedule("s1");
        game.ShowMap();
        game.Await<SurveyInvitationView>();
        if (takesBack)
            game.Schedule({});
        else
            game.Configure(R"({"ExternalSurvey": {"Enabled": false}})");
        Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.Seconds(2);
        EXPECT_FALSE(game.View<SurveyInvitationView>()) << takesBack;
        game.Kill({});
        Begin();
    }
}

TEST_F(ExternalSurveyTest, WhoeverWasInterruptedIsAskedAgainAndTheNextSurveyIsAnother) {
    game.Configure(R"({"ExternalSurvey": {"Enabled": true},
        "Placements": {"MapIdle": {"Skippable": [{"ID": "ExternalSurveyPlacement", "Enabled": true}]}}})");
    Schedule("s1");
    game.ShowMap();
    game.Await<SurveyInvitationView>();
    game.Seconds(1);
    Fiber away(game.Get<FullScreenManager>().ChangeToSameScreen());
    game.Seconds(2);
    game.Await<SurveyInvitationView>().YesClicked.Raise();
    game.Seconds(0.5f);
    feature->survey.End();  // while he is in the browser
    Schedule("s2");
    feature->survey.EndOrBegin();
    game.Seconds(8);
    EXPECT_EQ(feature->survey.Id(), "s2");
    EXPECT_EQ(Coins(), 0);
}

}  // namespace features::external_survey
