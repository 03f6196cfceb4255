#include "game/features/contact/email-subscription/EmailSubscription.h"

#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/settings/Settings.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::email_subscription {

class EmailSubscriptionTest : public testing::Test {
protected:
    EmailSubscriptionTest() {
        game.backend.answers[backend::EmailSubscriptionsSubscribe.path] = [this](const Json& asked) {
            told = asked["listName"].Text() + " " + asked["contactEmail"].Text();
            return Json::Parse("{}");
        };
    }
    EmailSubscriptionView* ComeAt(int level, const char* reward = "Coin") {
        game.Away(60);
        game.Configure(fmt::format(
            R"({{"EmailSubscription": {{"FeatureEnabled": true, "EmailListName": "General", "PromptLevel": 20,
            "PromptRepeat": 10, "Reward": {{"items": [{{"id": "Inventory|{}", "amount": 30}}]}}}}}})",
            reward));
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level);
        game.Get<EmailSubscription>();
        game.ShowMap();
        game.Seconds(1);
        return game.View<EmailSubscriptionView>().Get();
    }
    std::string told;
    TestGame game;
};

TEST_F(EmailSubscriptionTest, ThePlayerIsAskedNowAndThenUntilHeHasAnswered) {
    EXPECT_FALSE(ComeAt(19));
    ASSERT_TRUE(ComeAt(20));
    game.View<EmailSubscriptionView>()->CloseClicked.Raise();
    game.Seconds(1);
    EXPECT_FALSE(ComeAt(29));
    auto* view = ComeAt(30);
    ASSERT_TRUE(view);
    view->form->SetFieldValues({{"email", "rose"}});
    view->ConfirmClicked.Raise();
    game.Seconds(0.5f);
    EXPECT_EQ(told, "") << "this is no address";
    EXPECT_FALSE(IsValidAddress("ü@b.")) << "four letters are too few";
    view->form->SetFieldValues({{"email", "rose@garden.org"}});
    auto answer = game.backend.answers.extract(backend::EmailSubscriptionsSubscribe.path);  // there is no line
    view->ConfirmClicked.Raise();
    game.Seconds(2);
    ASSERT_TRUE(game.View<EmailSubscriptionView>()) << "he can try again";
    EXPECT_TRUE(view->submitButton->IsActive());
    EXPECT_NE(view->error->text, "");
    game.backend.answers.insert(std::move(answer));
    view->ConfirmClicked.Raise();
    game.Frames(1);
    EXPECT_EQ(view->error->text, "") << "this one is";
    game.Seconds(2);
    EXPECT_EQ(told, "hollow-mere_general_en rose@garden.org");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 30);
    EXPECT_FALSE(ComeAt(50));
}

TEST_F(EmailSubscriptionTest, NothingIsPromisedThatOnlyALaterVersionCanGive) {
    EXPECT_EQ(ComeAt(20, "of a later version")->words->text, "News from the garden");
}

TEST_F(EmailSubscriptionTest, TheSettingsAskAtAnyTimeAndPromiseNothing) {
    game.Get<settings::SettingsSystem>();
    ASSERT_FALSE(ComeAt(3));
    game.Get<settings::SettingsSystem>();
    game.Play("tap SettingsButton\nuntil SettingsView\ntap EmailSubscriptionButton\nwait 1");
    const auto view = game.View<EmailSubscriptionView>();
    ASSERT_TRUE(view);
    EXPECT_FALSE(view->dontAskAgainPivot->IsActive());
    view->form->SetFieldValues({{"email", "rose@garden.org"}});
    view->ConfirmClicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(told, "hollow-mere_general_en rose@garden.org");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 0);
    EXPECT_EQ(game.Get<EmailSubscription>().state->LastLevelUserPrompted, -1);
    EXPECT_TRUE(game.Await<views::BasicDialogView>().description->text.contains("rose@garden.org"));

    game.Play(
        "tap BasicDialogView(Clone)/panel/first\ngone BasicDialogView\ntap EmailSubscriptionButton\nwait 1");  // it was the wrong one
    game.View<EmailSubscriptionView>()->form->SetFieldValues({{"email", "rose@garden.com"}});
    game.View<EmailSubscriptionView>()->ConfirmClicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(told, "hollow-mere_general_en rose@garden.com");
}

TEST_F(EmailSubscriptionTest, WhoDoesNotWantToBeAskedSaysSoOnce) {
    ComeAt(20)->dontAskAgainToggle->SetIsOn(true);
    game.View<EmailSubscriptionView>()->CloseClicked.Raise();
    game.Seconds(1);
    game.Get<settings::SettingsSystem>();
    game.Play("tap SettingsButton\nuntil SettingsView\ntap EmailSubscriptionButton\nwait 1");
    game.View<EmailSubscriptionView>()->CloseClicked.Raise();
    game.Seconds(1);
    EXPECT_FALSE(ComeAt(140));
}

TEST_F(EmailSubscriptionTest, WhoIsAskedOnlyAfterAllOfTheStoryHasTakenItsLastGift) {
    game.Configure(R"({"EmailSubscription": {"PromptLevel": 0, "RequireEOCBeforePrompt": true}, "StoryConfig": {
        "DefaultRewards": [{"Rule": "Even", "Items": [{"Type": "Coin", "Amount": 1}]},
                           {"Rule": "Odd", "Items": [{"Type": "Coin", "Amount": 1}]}]}})");
    auto& mail = game.Get<EmailSubscription>();
    auto& storylines = game.Get<story::StorylineProgressionCollection>();
    storylines.BuildStorylines();
    storylines.InitializeStorylines();
    auto& main = storylines.GetMainStorylineProgression();
    EXPECT_FALSE(mail.ShouldPromptUser());
    while (!main.IsOutOfContent()) {
        auto* intro = main.GetFirstPendingIntroTask();
        main.CompleteTask(intro ? *intro : *main.GetActiveTasks().front());
    }
    EXPECT_FALSE(mail.ShouldPromptUser()) << "it waits for him";
    main.SetLastClaimedReward(static_cast<float>(main.CurrentChapter()) + 1);
    EXPECT_TRUE(mail.ShouldPromptUser());
}

}  // namespace features::email_subscription
