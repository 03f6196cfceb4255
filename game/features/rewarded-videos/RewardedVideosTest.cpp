#include "game/features/rewarded-videos/RewardedVideos.h"

#include "game/feature/testing/TestGame.h"

namespace features::rewarded_videos {

static Routine<> Buy(Shop& shop, std::shared_ptr<Purchase> purchase, std::optional<bool>& result) {
    result = (co_await shop.Purchase(purchase, "Test")).Success;
}

TEST(RewardedVideosTest, OnlyWhoWatchesToTheEndIsRewarded) {
    TestGame game;
    game.Get<RewardedVideosSystem>();
    game.Seconds(3);
    auto& ads = *engine::Plugin::Find("AdMediation");
    for (auto [outcome, coins] : {std::pair("finished", 25), {"closed", 25}, {"failed", 25}, {"clicked", 50}}) {
        ads.Script("show", {.answer = Json(outcome)});
        RewardedVideoPurchase video;
        video.RewardedVideoContext = "SHOP_VIEW";
        std::optional<bool> success;
        Fiber purchase(Buy(game.Get<Shop>(), video.With({{"Inventory", "Coin", 25}}), success));
        game.Seconds(10);
        EXPECT_TRUE(success) << outcome;
        EXPECT_EQ(game.Get<InventoryService>().Coins(), coins) << outcome;
    }
}

}  // namespace features::rewarded_videos
