/*
 * Checks the spare parts of the season without a running lesson: the stages are put into the
 * scroller by hand, where otherwise a data provider would do it. The second test looks at the list
 * of time-limited stages for either side.
 */
#include "game/features/season/pass/spare/PrizesLesson.h"

#include "engine/scene/Object.h"
#include "game/features/season/pass/spare/TimeLimitedStages.h"

namespace features::season {

TEST(PrizesLessonTest, ItStopsAtEachGreatPrizeAndLastsAsLong) {
    auto& lesson = engine::Object::Create("lesson");
    auto& scroller = lesson.Add<SeasonPassTutorialScrollerExtension>();
    auto& end = lesson.Add<SeasonPassTutorialStepOnTimeoutExtension>();
    end.seasonPassTutorialScrollerExtension = &scroller;
    EXPECT_EQ(end.GetWaitTime(), 0);
    // Of the stages 1 to 8, the remainder is 3 for 3 and 7, so these two carry the special item.
    // The others have a coin and an empty ID, which must not make a stop.
    for (int stage = 1; stage <= 8; ++stage)
        scroller.stages.push_back(
            {.Stage = stage,
             .PremiumRewards = {.RewardItems = {{.ItemId = "Coin"}, {.SpecialItemId = stage % 4 == 3 ? "Owl" : ""}}}});
    const auto stops = [&] {
        std::string text;
        for (auto& move : scroller.GetScrollDefinition()) text += fmt::format("{} ", move.indexToScroll);
        return text;
    };
    EXPECT_EQ(stops(), "3 7 ");
    EXPECT_FLOAT_EQ(end.GetWaitTime(), 2 * (0.6f + 0.8f));
    scroller.removeFirstSpecialItem = true;
    // Stage 3 was the first stop and is dropped; the stages themselves stay as they were.
    EXPECT_EQ(stops(), "7 ");
}

TEST(TimeLimitedStagesTest, EachSideHasItsOwn) {
    // The 60 seconds are what makes this group limited. The third stage has just the double-up
    // flag and is expected on neither side.
    const SeasonPassRewardsGroupConfig limited{.RewardItems = {{}}, .TimeLimitedRewardSeconds = 60};
    const Stages stages{{.Stage = 1, .PremiumRewards = {}, .FreeRewards = limited},
                        {.Stage = 2, .PremiumRewards = limited, .FreeRewards = {}},
                        {.Stage = 3, .PremiumRewards = {.IsTimeLimitedDoubleUp = true}, .FreeRewards = {}}};
    EXPECT_EQ(TimeLimitedStages(stages, Side::Free), std::vector{1});
    EXPECT_EQ(TimeLimitedStages(stages, Side::Premium), std::vector{2});
}

}  // namespace features::season
