/*
 * Checks with 3000 made-up players that their names differ, that levels and points don't fall as
 * time goes on, and that an id leads back to the same player.
 */
#include "engine/base/Durations.h"
#include "service/Others.h"

using namespace service;

TEST(OthersTest, TheyGoOnWithoutBeingRun) {
    constexpr int64_t now = 1'767'225'600, week = 7 * engine::oneDay;
    std::set<std::string> names;
    int best = 0, online = 0;
    for (uint32_t n = 0; n < 3000; ++n) {
        const OtherPlayer player(n);
        names.insert(player.Name());
        EXPECT_EQ(OtherPlayer::OfProfile(player.ProfileId())->Name(), player.Name());
        EXPECT_GE(player.Level(now), 14);
        EXPECT_LE(player.Level(now), player.Level(now + week));
        EXPECT_LE(player.Level(now + 1000 * week), NumberOfLevels()) << "nobody has won more than there are";
        int before = 0;
        // Only the first 1000 are followed through the week, in steps of half a quarter; for the
        // others `before` stays 0.
        for (int64_t time = now; n < 1000 && time <= now + week; time += 3 * 3600) {
            const int points = player.Points(5, now, time, 100);
            EXPECT_GE(points, before);
            before = points;
        }
        // Seven days at 100 points are the most that anybody could reach.
        EXPECT_LE(before, 700);
        best = std::max(best, before);
        online += player.IsOnline(now);
    }
    EXPECT_EQ(names.size(), 3000u) << "each name is somebody";
    EXPECT_GT(best, 200) << "somebody takes it seriously";
    // One in five should be online, so about 600.
    EXPECT_TRUE(online > 300 && online < 900) << online;
    for (const char* id : {"", "other-", "other-x", "other-1x", "other-99999999999", "6f2c"})
        EXPECT_FALSE(OtherPlayer::OfProfile(id)) << id;
}
