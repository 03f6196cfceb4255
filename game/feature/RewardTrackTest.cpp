/*
 * Checks RewardTrack and the functions beside it on small numbers. The tests keep the record in
 * local variables and build a new track for each question, so what one call takes is seen by the
 * next. The order of the expectations therefore matters within a test.
 */
#include "game/feature/RewardTrack.h"

#include <gmock/gmock.h>

namespace features {

using testing::ElementsAre;

TEST(RewardTrackTest, RewardsThatComeInTheirOrder) {
    int latest = -1;
    const auto at = [&](int points) { return RewardTrack({3, 6, 10}, points, TakenUpTo(latest)); };

    EXPECT_EQ(at(2).TakeNext(), std::nullopt);
    EXPECT_FALSE(at(7).Take(1)) << "the first one comes first";
    EXPECT_THAT(at(7).Waiting(), ElementsAre(0, 1));
    EXPECT_EQ(at(7).TakeNext(), 0);
    EXPECT_EQ(at(7).TakeNext(), 1);
    EXPECT_EQ(at(7).TakeNext(), std::nullopt);
    // 12 points reach all three steps, but step 2 is still untaken; TakeAll then finds just that
    // one.
    EXPECT_FALSE(at(12).AreAllTaken());
    EXPECT_THAT(at(12).TakeAll(), ElementsAre(2));
    EXPECT_TRUE(at(12).AreAllTaken());
    EXPECT_EQ(latest, 2);
}

TEST(RewardTrackTest, TwoSidesOfTheSamePoints) {
    std::vector<int> freeTaken, paidTaken{1};
    bool hasPass = false;
    // The sums are 0, 100, 250 and 450, so 250 points reach indices 0 to 2.
    const std::vector<int> steps = Accumulated({0, 100, 150, 200});
    const auto free = [&](int points) { return RewardTrack(steps, points, TakenNumbers(freeTaken)); };
    const auto paid = [&](int points) { return RewardTrack(steps, points, TakenNumbers(paidTaken), hasPass); };

    EXPECT_TRUE(free(250).Take(2)) << "in any order";
    EXPECT_FALSE(free(250).Take(2)) << "once";
    EXPECT_FALSE(free(250).Take(3)) << "not reached";
    EXPECT_FALSE(free(250).Take(4)) << "there is none";
    EXPECT_FALSE(free(250).Take(-1));
    EXPECT_THAT(paid(250).TakeAll(), ElementsAre()) << "not bought";
    hasPass = true;
    // The record began with 1, which stands for index 0, so indices 1 and 2 are left.
    EXPECT_THAT(paid(250).TakeAll(), ElementsAre(1, 2));
    EXPECT_THAT(free(250).Waiting(), ElementsAre(0, 1));
    EXPECT_THAT(freeTaken, ElementsAre(3)) << "the record counts as the player does";
}

TEST(RewardTrackTest, ABarGoesOnFromWhereItWasSeen) {
    struct Case {
        std::vector<int> steps;
        int seen, now;
        std::string expected;  // step: from-to/length
    };
    // In the first case, going from 40 to 300 points fills the rest of step 1, all of step 2 and
    // 50 of the 200 towards step 3; step 0 has no length and is left out.
    for (auto& [steps, seen, now, expected] : std::vector<Case>{
             {{0, 100, 250, 450}, 40, 300, "1: 40-100/100 2: 0-150/150 3: 0-50/200 "},
             {{0, 100, 250, 450}, 100, 100, "2: 0-0/150 "},
             {{0, 100, 250, 450}, 440, 999, "3: 190-200/200 "},
             {{0, 100, 250, 450}, 999, 999, "3: 200-200/200 "},
             {{0, 100, 250, 450}, 300, 120, "2: 20-20/150 "},  // another phone's progress has come, and is less
             {{5, 5, 8}, 0, 6, "0: 0-5/5 2: 0-1/3 "},
             {{0}, 0, 3, ""},
             {{}, 0, 3, ""},
         }) {
        int latest = -1;
        std::string ways;
        for (auto& way : RewardTrack(steps, now, TakenUpTo(latest)).WayFrom(seen))
            ways += fmt::format("{}: {}-{}/{} ", way.Step, way.From, way.To, way.Length);
        EXPECT_EQ(ways, expected);
    }
}

TEST(RewardTrackTest, WhatTwoPhonesHavePaidIsKnown) {
    const std::vector<int> here{1, 2, 4}, there{1, 4, 3}, last{1};
    EXPECT_THAT(MergedSteps(here, there), ElementsAre(1, 2, 4, 3));
    // 1 was paid before the phones parted, 2 and 3 on one phone each; only 4 was paid twice.
    EXPECT_THAT(PaidTwice(here, there, last), ElementsAre(4));
    EXPECT_THAT(PaidTwice(3, 2, 0), ElementsAre(1, 2)) << "of those that come in their order";
}

}  // namespace features
