#include "service/Others.h"

using namespace service;

TEST(OthersTest, TheyGoOnWithoutBeingRun) {
    constexpr int64_t now = 1'767'225'600, week = 7 * 86400;
    std::set<std::string> names;
    int best = 0, talking = 0;
    for (uint32_t n = 0; n < 1000; ++n) {
        const OtherPlayer player(n);
        names.insert(player.Name());
        EXPECT_EQ(player.Name(), OtherPlayer(n).Name());
        EXPECT_GE(player.Level(now), 1);
        EXPECT_LE(player.Level(now), player.Level(now + week));
        int before = 0;
        for (int64_t time = now; time <= now + week; time += 3 * 3600) {
            const int points = player.Points(5, now, time, 100);
            EXPECT_GE(points, before);
            before = points;
        }
        EXPECT_LE(before, 700);
        best = std::max(best, before);
        talking += !player.Words(now).empty();
    }
    EXPECT_GT(names.size(), 300u);
    EXPECT_GT(best, 200) << "somebody takes it seriously";
    EXPECT_TRUE(talking > 50 && talking < 250) << talking;
    EXPECT_EQ(OtherPlayer(31).Team(), 1u);
}
