#include "game/analytics/Analytics.h"
#include "game/features/contact/notifications/AskForNotifications.h"
#include "game/features/contact/notifications/NotificationsToggle.h"
#include "game/features/contact/notifications/PushConsole.h"
#include "game/features/contact/notifications/spare/PushMessages.h"
#include "game/features/contact/notifications/spare/PushTags.h"

#include "engine/device/Phone.h"
#include "engine/scene/Scene.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"

using namespace features::notifications;
using engine::Json;
using engine::On;

TEST(AskForNotificationsTest, AsksEveryFifthLevelFromTheTenthOnUntilHeSaysYes) {
    features::TestGame game;
    game.Configure(R"({"AskForNotifications": {"LevelRequired": 10, "RepeatStep": 5},
        "Placements": {"MapIdle": {"Unskippable": [{"ID": "AskForNotificationsPopup", "Enabled": true}]}}})");
    game.Get<PushNotifications>().Enable(false);  // by the switch in the settings, on a phone that allowed them then
    std::string asked;
    for (int level : {1, 9, 10, 10, 11, 15, 20, 25}) {
        game.Away(60);
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level - 1);
        game.Get<AskForNotificationSystem>();
        game.ShowMap();
        game.Seconds(2);
        if (!game.View<AskForNotificationView>()) continue;
        asked += fmt::format("{} ", level);
        game.Play(level < 20 ? "tap close\nwait 1" : "tap yes\nwait 1");
    }
    EXPECT_EQ(asked, "10 15 20 ");
    EXPECT_TRUE(game.Get<PushNotifications>().IsPushNotificationsEnabled()) << "the phone has given its token";
}

TEST(NotificationsToggleTest, IsOnOnlyIfThePhoneAllowsIt) {
    features::TestGame game;
    auto& toggle = game.Get<NotificationsToggle>();
    auto& phone = engine::Phone::Get();
    phone.permissions.clear();
    phone.grantsPermissions = false;
    game.Get<settings::SettingsSystem>();
    game.ShowMap();
    game.Play(
        "tap SettingsButton\nuntil SettingsView\nwait 1\ntap NotificationsSwitch\nuntil EnableSystemNotificationsView");
    EXPECT_FALSE(toggle.IsOn());
    game.Play("wait 1\ntap open\nwait 1");

    phone.grantsPermissions = true;
    int changes = 0;
    On changed{toggle.NotificationsEnabledChanged, [&] { ++changes; }};
    game.Play("tap NotificationsSwitch\nwait 1");
    EXPECT_EQ(changes, 1);
    EXPECT_TRUE(toggle.IsOn());
    EXPECT_FALSE(game.View<EnableSystemNotificationsView>());
    const std::string before = std::exchange(phone.id, "newer");
    game.Play("key escape\nwait 1\ntap SettingsButton\nuntil SettingsView\nwait 1");
    EXPECT_EQ(game.Get<PushNotifications>().GetToken(), "device-newer");
    phone.id = before;
    game.Play("tap NotificationsSwitch\nwait 1");
    EXPECT_FALSE(toggle.IsOn());
    EXPECT_FALSE(game.Get<platform::LocalNotifications>().AreNotificationsEnabled());
}

TEST(NotificationsToggleTest, ShowsWhatThePlayerHasAllowedAboveTheSettings) {
    features::TestGame game;
    game.Get<NotificationsToggle>();
    engine::Phone::Get().permissions.clear();
    game.Get<settings::SettingsSystem>();
    game.ShowMap();
    game.Play("tap SettingsButton\nuntil SettingsView\nwait 1");
    const auto isOn = [&] {
        auto* lamp = engine::Scene::Find("NotificationsSwitch");
        return lamp && lamp->Get<views::AnimatedButton>()->isOn;
    };
    EXPECT_FALSE(isOn());
    game.Get<PushNotifications>().RequestAuthorization();
    game.Seconds(1);
    EXPECT_TRUE(isOn());
}

TEST(PushNotificationsTest, WhoseOldPhoneAllowsMessagesWithoutAskingGetsThem) {
    auto& phone = engine::Phone::Get();
    phone.permissions = {"android.permission.POST_NOTIFICATIONS"};
    features::TestGame game;
    auto& push = game.Get<PushNotifications>();
    game.Get<composition::ApplicationLifeCycleEvents>().BootCompleted.Raise();
    EXPECT_TRUE(push.HasAuthorizationBeenRequested()) << "nobody need ask him";
    game.Seconds(1);
    EXPECT_TRUE(push.IsPushNotificationsEnabled());

    phone.permissions.clear();  // in the phone's settings
    phone.grantsPermissions = false;
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(1);
    EXPECT_FALSE(push.IsAuthorized());
    EXPECT_EQ(push.GetToken(), "");
    phone.grantsPermissions = true;
}

TEST(PushNotificationsTest, WhoIsRefusedHasNoTokenAndWhoAskedHearsTheEnd) {
    features::TestGame game;
    auto& push = game.Get<PushNotifications>();
    auto& phone = *engine::Plugin::Find("org.corvane.notifications.CorvaneNotificationsPlugin");
    int answers = 0;
    On answered{push.AuthorizationCompleted, [&](bool) { ++answers; }};
    for (auto& [answer, token] :
         std::vector<std::pair<const char*, const char*>>{{R"({"granted": true, "deviceToken": "t"})", "t"},
                                                          {R"({"granted": false, "deviceToken": "t"})", ""},
                                                          {R"({"granted": true, "deviceToken": "t"})", "t"},
                                                          {"rubbish", ""}}) {
        phone.Send(0, "NotificationsListener", "AuthorizationResult", answer);
        game.Seconds(0.1f);
        EXPECT_EQ(push.GetToken(), token) << answer;
    }
    EXPECT_EQ(answers, 4);

    push.RequestAuthorization();
    game.Seconds(1);
    const std::string token = *push.GetToken();
    std::string changes;
    On changed{push.TokenChanged, [&](auto& before, auto& now) { changes += before + ">" + now + " "; }};
    for (const bool enabled : {true, false, false, true}) push.Enable(enabled);
    EXPECT_EQ(changes, token + "> >" + token + " ");
}

TEST(PushNotificationsTest, AMessageLeadsToWhatItTellsOfOnce) {
    struct Season : platform::IDeepLinkHandler {
        std::string GetDomain() override { return "season"; }
        void Handle(const platform::DeepLink&) override { ++opened; }
        int opened = 0;
    } season;
    features::TestGame game;
    auto& push = game.Get<PushNotifications>();
    game.Get<platform::DeepLinksController>().Add(season);
    auto& phone = *engine::Plugin::Find("org.corvane.notifications.CorvaneNotificationsPlugin");
    constexpr auto message =
        R"({"notificationId": "a", "title": "Hello", "data": {"source": "remote", "deepLinkUrl": "https://season/", "imageUrl": "owl.png"}})";
    int opened = 0;
    On told{push.NotificationOpened, [&](const PushNotification& by) { opened += by.Title == "Hello"; }};
    std::string reported;
    On logged{game.Get<analytics::IAnalytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                  if (event.Name == "pushNotificationClicked") reported += event.Parameters["NotificationId"].Text();
              }};

    phone.Send(0, "NotificationsListener", "NotificationReceived", message);
    phone.Send(0, "NotificationsListener", "NotificationReceived",
               R"({"notificationId": "own", "data": {"deepLinkUrl": "https://season/"}})");
    for (const char* odd : {"rubbish", "[1]"}) phone.Send(0, "NotificationsListener", "NotificationReceived", odd);
    game.Seconds(1);
    EXPECT_EQ(season.opened, 1);

    push.RequestAuthorization();
    game.Seconds(1);
    EXPECT_TRUE(push.IsAuthorized());
    phone.Script("getLastNotificationOpened", {.answer = Json(message)});
    auto& life = game.Get<composition::ApplicationLifeCycleEvents>();
    for (int times = 0; times < 2; ++times) {
        life.ApplicationWillEnterForeground.Raise();
        game.Seconds(1);
    }
    EXPECT_EQ(opened, 1);
    EXPECT_EQ(reported, "a");
    EXPECT_EQ(season.opened, 2);
    EXPECT_EQ(GetLastOpenedNotification(push),
              "---- Notification ----\nId: a\nTitle: Hello\nBody: \n--- Data\nsource: remote\n"
              "deepLinkUrl: https://season/\nimageUrl: owl.png\n");
    EXPECT_EQ(ImageUrl(*push.GetLastOpenedNotification()), "owl.png");
    ClearNotifications();
    push.Enable(false);
    EXPECT_FALSE(push.IsPushNotificationsEnabled());
    EXPECT_TRUE(push.IsAuthorized());
    phone.Script("getLastNotificationOpened", {});
    EXPECT_EQ(game.Get<backend::DeviceRegistrator>().BuildDeviceInfo().PushNotificationToken, push.GetToken());
}

TEST(PushTagsTest, SayHowFarThePlayerIs) {
    features::TestGame game;
    game.Get<home::HomeStory>();
    game.ShowMap();
    auto& levels = game.Get<levelplay::MainLevelsManager>();
    levels.SetCurrentLevel(7);
    const auto tags = PushTags(levels, game.Get<story::StorylineProgressionCollection>());
    EXPECT_EQ(tags.at("progress"), "8");
    EXPECT_EQ(tags.at("day"), "1");
}
