/*
 * Two players are simulated for sixty days with few games a level, and broad bounds are set on
 * what comes of it. Both tests share one measured balance.
 */
#include "service/balance/Balance.h"

namespace service {

static const Balance& Measured() {
    // Made at the first call and kept for the second test, as measuring the levels takes time.
    static const Balance balance(5);
    return balance;
}

TEST(BalanceTest, WhoLosesMostOfHisLevelsStillGetsOn) {
    const auto outcome = Measured().Play({.visits = 2, .levelsAVisit = 4, .carelessness = 1.8}, 40);
    // From day 20 to day 60 are forty days, so 20 levels are one in two days.
    EXPECT_GE(outcome.levelsAfterDay.at(60) - outcome.levelsAfterDay.at(20), 20) << "less than one in two days";
}

TEST(BalanceTest, WhoNeverPaysLivesWellAndByMoreThanOneThing) {
    const auto outcome = Measured().Play(AllKinds().front(), 40);
    const Flows& coins = outcome.in[static_cast<size_t>(Good::Coins)];
    for (auto& [source, byWeek] : coins) EXPECT_LE(Sum(byWeek), Sum(coins) / 2) << source;
    // Stops here if day 6 has no entry, since at(6) below would throw.
    ASSERT_TRUE(outcome.storyFinished.contains(6)) << "nobody finishes the story within sixty days";
    EXPECT_GE(outcome.storyFinished.at(6), 31) << "the story is over in its first month";
    EXPECT_LE(outcome.storyFinished.at(6), 40);
    for (auto& [day, left] : outcome.coinsAfterDay) {
        EXPECT_GE(left, 50) << "after day " << day;
        EXPECT_LE(left, 8000) << "after day " << day << " coins buy nothing more that he wants";
    }
}

}  // namespace service
