#include "game/features/gifts/like-us/LikeUs.h"

#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/ui/Label.h"

namespace features::like_us {

TEST(LikeUsTest, EachPageGivesItsGiftOnceAndTheButtonGoesAfterTheLast) {
    TestGame game;
    auto& likes = game.Get<LikeUsSystem>();
    game.Configure(R"({"SocialConfig": {"LevelRequired": 6, "Platforms": [
        {"Platform": 0, "AppURL": "https://x.example"},
        {"Platform": "Instagram", "AppURL": "https://a.example", "Rewards": [{"Type": "Coin", "Amount": 30}]},
        {"Platform": "Facebook", "AppURL": "https://b.example", "Rewards": [{"Type": "Unicorn", "Amount": 1}]},
        {"Platform": "Instagram", "AppURL": "https://c.example", "Rewards": [{"Type": "Coin", "Amount": 30}]}]}})");
    game.ShowMap();
    game.Play("wait 1\ngone LikeUsButton");
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(5);
    game.Play("tap LikeUsButton\nuntil LikeUsView\nwait 1\ntap close\nwait 1");
    EXPECT_EQ(likes.CurrentPlatform()->Platform, SocialPlatform::Instagram) << "he has only looked";
    game.Play("tap LikeUsButton\ntap look\nwait 5\ntap touch\nwait 4");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 30);
    EXPECT_EQ(likes.CurrentPlatform()->Platform, SocialPlatform::Facebook);
    game.Play("tap LikeUsButton\nuntil LikeUsView");
    EXPECT_FALSE(game.View<LikeUsView>()->words->text.contains("gift")) << "this page has none";
    game.Play("tap look\nwait 3");
    EXPECT_FALSE(likes.CurrentPlatform());
    game.Play("gone LikeUsButton");
}

TEST(LikeUsTest, WhatHisOtherPhoneHasGotMeanwhileDoesNotComeAgain) {
    TestGame game;
    auto& likes = game.Get<LikeUsSystem>();
    game.Configure(R"({"SocialConfig": {"Platforms": [
        {"Platform": 1, "AppURL": "https://a.example", "Rewards": [{"Type": "Coin", "Amount": 30}]}]}})");
    game.ShowMap();
    game.Play("tap LikeUsButton\nuntil LikeUsView\nwait 1");
    likes.state->FacebookFreeGiftConsumed = true;
    game.Play("tap look\nwait 1");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 0);
}

}  // namespace features::like_us
