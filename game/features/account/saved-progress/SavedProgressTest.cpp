#include "game/features/account/saved-progress/SavedProgress.h"

#include "engine/base/Digest.h"
#include "engine/device/WebRequest.h"
#include "game/cloudsave/SettingsBackup.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/LogTestTypes.h"
#include "game/ui/Label.h"

namespace features::saved_progress {

// The service has a progress that only a newer version can read.
static void NeedNewerVersion(TestGame& game, int newestVersion, const std::string& required = "9.9") {
    game.Get<UserSettingsCompatibilitySystem>();
    game.Configure(
        R"({"Placements": {"MapIdle": {"Unskippable": [{"ID": "IncompatibleVersionPlacement", "Enabled": true}]}}})");
    game.Configure(fmt::format(R"({{"LiveVersionConfig": {{"VersionNumber": {}}}}})", newestVersion));
    game.Get<cloudsave::Compatibility>().Refused(required);
}

TEST(SavedProgressTest, WhoMustUpdateIsToldOnceAndNotWhileTheGameAsksForTheSame) {
    TestGame game;
    NeedNewerVersion(game, 1'000'000'000);
    game.ShowMap();
    const auto comeBack = [&] {
        Fiber back(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.Seconds(3);
    };
    comeBack();
    EXPECT_FALSE(game.View<UserSettingsIncompatibilityView>());
    game.Configure(R"({"LiveVersionConfig": {"VersionNumber": 0}})");
    comeBack();
    ASSERT_TRUE(game.View<UserSettingsIncompatibilityView>());
    EXPECT_TRUE(game.View<UserSettingsIncompatibilityView>()->descriptionLabel->text.contains("9.9"));
    game.Play("tap close\nwait 1");
    comeBack();
    EXPECT_FALSE(game.View<UserSettingsIncompatibilityView>());
    game.Play("tap UserSettingsIncompatibilityButton");
    EXPECT_TRUE(&game.Await<UserSettingsIncompatibilityView>());
}

TEST(SavedProgressTest, WhoIsRefusedWithoutAVersionIsToldToo) {
    TestGame game;
    NeedNewerVersion(game, 0, "");
    game.ShowMap();
    EXPECT_FALSE(game.Await<UserSettingsIncompatibilityView>().descriptionLabel->text.contains("needs version"));
    EXPECT_FALSE(game.Get<cloudsave::Compatibility>().IsBlocked());
}

TEST(SavedProgressTest, WhoHasLoggedOutSinceNeedsNoUpdate) {
    TestGame game;
    NeedNewerVersion(game, 0);
    game.Get<accounts::Account>().UserChanged.Raise(nullptr);
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<UserSettingsIncompatibilityView>());
}

// What lies below, such as that he has signed in, would be seen in between.
TEST(SavedProgressTest, OneQuestionComesWhileTheOtherGoes) {
    TestGame game;
    game.ShowMap();
    std::optional<LoginPickResult> pick;
    const Fiber choice([](this auto, auto& provider, auto& pick) -> Routine<> {
        pick = co_await provider.ChooseUserSettingsForUserSwitch(Json(), Json());
    }(game.Get<UserSettingsProvider>(), pick));
    game.Await<UserSettingsSecondaryLoginView>().OnShowDiffClicked.Raise();
    game.Frames(2);
    ASSERT_TRUE(game.View<UserSettingsDiffView>());
    game.Seconds(1);
    game.View<UserSettingsDiffView>()->KeepClicked.Raise();
    game.Frames(2);
    EXPECT_EQ(pick, LoginPickResult::Cancel);
}

// What the support gets is whole, comes as often as the service wants, and brings the progress back.
TEST(SavedProgressTest, ACopyOfTheProgressGoesToTheSupportAndCanComeBack) {
    TestGame game;
    std::vector<engine::WebQuestion> asked;
    std::string answer = R"({"returnCode": 10})";
    int status = 200;
    const auto site = engine::WebRequest::Serve("https://support.example", [&](const engine::WebQuestion& question) {
        asked.push_back(question);
        return engine::WebAnswer{.status = status, .body = answer};
    });
    game.Configure(R"({"BackupConfiguration": {"Enabled": true, "BackupInterval": 600, "RetryInterval": 700}})");
    game.Get<InventoryService>().Add(InventoryItem::Coin, 70, "Test");
    cloudsave::UserSettingsBackup backup(
        {"https://support.example", "rose", "secret"}, game.Get<persistence::UserSettings>(),
        game.Get<ConfigurationService>().GetConfiguration<cloudsave::BackupConfiguration>(),
        game.Get<persistence::TimeTracker>(), game.Get<composition::ApplicationLifeCycleEvents>(),
        game.Get<platform::InstallId>(), game.Get<levelplay::MainLevelsManager>(),
        game.Get<cloudsave::UserSettingsCloudSynchronizer>());
    game.Seconds(650);
    ASSERT_EQ(asked.size(), 1u) << "refused, and not tried again yet";
    answer = R"({"returnCode": 0})";
    game.Seconds(100);
    ASSERT_EQ(asked.size(), 2u);
    game.Seconds(1000);
    EXPECT_EQ(asked.size(), 2u) << "the next is due when the player comes back";
    answer = "{}";
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(1500);
    EXPECT_EQ(asked.size(), 3u) << "an answer without a code is no refusal";
    answer = R"({"returnCode": 5})";
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(1500);
    EXPECT_EQ(asked.size(), 4u) << "nor is one that nobody knows";
    const foundation::LogLines log;
    status = 500, answer = "no room";
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(650);
    EXPECT_TRUE(log.Text().contains("Uploading failed : no room"));
    game.Configure(R"({"BackupConfiguration": {"Enabled": false, "BackupInterval": 600, "RetryInterval": 700}})");
    game.Seconds(100);
    EXPECT_EQ(asked.size(), 5u) << "nobody wants it any more when its turn comes";

    const auto& form = asked.back().form;
    ASSERT_EQ(form.size(), 3u);
    EXPECT_EQ(form[1].content, "rose");
    const std::string signed_ = fmt::format(R"({{"{}":"{}","game":"rose","userSettings":"{}"}})", form[0].name,
                                            form[0].content, engine::ToBase64(form[2].content));
    EXPECT_EQ(asked.back().Header("x-corvane-backup-signature"), engine::ToHex(engine::HmacSha256("secret", signed_)));
    const auto copy = engine::Gunzip(form[2].content);
    ASSERT_TRUE(copy);
    TestGame other;
    EXPECT_FALSE(cloudsave::BackupRestorer{other.Get<persistence::UserSettings>()}.TryRestore("lost"));
    EXPECT_TRUE(cloudsave::BackupRestorer{other.Get<persistence::UserSettings>()}.TryRestore(*copy));
    EXPECT_EQ(other.Get<InventoryService>().Coins(), 70);
}

}  // namespace features::saved_progress
