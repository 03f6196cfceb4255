#include "game/features/notifications/AskForNotifications.h"

#include "game/feature/testing/TestGame.h"

using namespace features::notifications;

TEST(AskForNotificationsTest, AsksEveryFifthLevelFromTheTenthOnUntilHeSaysYes) {
    features::TestGame game;
    game.Configure(R"({"AskForNotifications": {"LevelRequired": 10, "RepeatStep": 5},
        "Placements": {"MapIdle": {"Unskippable": [{"ID": "AskForNotificationsPopup", "Enabled": true}]}}})");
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
}
