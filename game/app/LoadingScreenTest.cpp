#include "engine/scene/Scene.h"
#include "game/app/LoadingScreenRules.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeStory.h"
#include "game/ui/SpriteVariants.h"

using namespace app;
using performance::TierType;

TEST(LoadingScreenTest, ForegroundsSuitThePlayer) {
    const ForegroundAssetBundleInfo window{.minHumanLevelToShowAt = 5,
                                           .maxHumanLevelToShowAt = 9,
                                           .minChapterToShowAt = 2,
                                           .maxChapterToShowAt = 3,
                                           .supportedTiers = {TierType::Normal}};
    auto open = window;
    open.alwaysShowAboveMinLevel = open.alwaysShowAboveMinChapter = true;
    struct Case {
        int level, chapter;
        bool inWindow, inOpen;
    };
    for (auto& [level, chapter, inWindow, inOpen] : std::vector<Case>{{5, 2, true, true},
                                                                      {9, 3, true, true},
                                                                      {4, 2, false, false},
                                                                      {10, 2, false, true},
                                                                      {5, 1, false, false},
                                                                      {5, 4, false, true}}) {
        EXPECT_EQ(window.Suits(level, chapter, TierType::Normal), inWindow) << level << " " << chapter;
        EXPECT_EQ(open.Suits(level, chapter, TierType::Normal), inOpen) << level << " " << chapter;
        EXPECT_FALSE(open.Suits(level, chapter, TierType::Low));
    }
}

TEST(LoadingScreenTest, AFetchedForegroundTakesItsTurn) {
    features::TestGame game;
    auto& screens = game.Get<LoadingScreensSystem>();
    game.Get<home::HomeStory>();
    game.ShowMap();
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(10);
    EXPECT_TRUE(screens.Foregrounds().empty()) << "it has not come yet";
    Fiber fetching([](this auto, content::DownloadRequest request) -> Routine<> {
        co_await request.DownloadIntoCache();
    }(game.Get<content::DownloadRequestFactory>().CreateRequest({"LoadingScreensRoses", {}})));
    for (int frame = 0; frame < 600 && !fetching.IsTerminated(); ++frame) game.Frames(1);
    const auto all = screens.Foregrounds();
    ASSERT_EQ(all.size(), 1u);
    auto* made = all[0]();
    ASSERT_TRUE(made);
    EXPECT_TRUE(made->GetObject().FindBelow<ui::UITextureQuad>()->texture);
    made->GetObject().Destroy();
}
