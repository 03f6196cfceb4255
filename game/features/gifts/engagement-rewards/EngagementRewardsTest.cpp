#include "game/features/gifts/engagement-rewards/EngagementRewards.h"

#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/gifts/engagement-rewards/RewardsConsole.h"
#include "game/liveops/FeatureManager.h"

namespace features::engagement_rewards {

class EngagementRewardsTest : public testing::Test {
protected:
    EngagementRewardsTest() {
        game.backend.answers[backend::EngagementRewardGet.path] = [this](const Json&) { return Json::Parse(reward); };
        game.backend.answers[backend::EngagementRewardClaim.path] = [this](const Json&) {
            return Json::Parse(isClaimed ? R"({"claimed": true})" : R"({"claimed": false})");
        };
        game.Get<EngagementRewards>();
        game.Seconds(1);
    }
    // The player follows the link, comes to the map, and closes what he is told.
    std::string Follow(const std::string& link) {
        game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers(link);
        game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers(link);
        game.ShowMap();
        game.Await<views::UIView>().Close();
        game.Seconds(4);
        const auto* told = game.Get<analytics::Analytics>().Last("engagementRewardsRequested");
        return told ? (*told)["State"].Text() : "";
    }
    std::string First() { return game.Get<EngagementRewards>().pending.First(); }
    int Coins() { return game.Get<InventoryService>().Coins(); }

    std::string reward = R"({"reward": {"campaignId": "c", "network": "Mail", "canClaim": true,
                             "prizes": [{"name": "Inventory", "gameEnum": "Coin", "amount": 50}]}})";
    bool isClaimed = true;
    TestGame game;
};

TEST_F(EngagementRewardsTest, ALinkBringsItsGiftOnce) {
    game.Get<analytics::Analytics>().RegisterDecorator<analytics::BasicEvent>([](auto& event) { event.UserLives = 3; });
    EXPECT_EQ(Follow("garden://engagement-reward/mail/summer"), "Success");
    EXPECT_EQ(Coins(), 50);
    EXPECT_EQ(First(), "");
    EXPECT_EQ(game.Get<analytics::Analytics>().Last("engagementRewardsRequested")->Write(),
              R"({"Rewards":"50xCoin","Source":"Mail","Id":"summer","CampaignId":"c","State":"Success"})");
}

TEST_F(EngagementRewardsTest, TheServiceHearsOfAGiftInTheFrameInWhichItIsGiven) {
    game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers("garden://engagement-reward/summer");
    game.ShowMap();
    game.Await<views::UIView>().Close();
    for (int frame = 0; frame < 240 && Coins() == 0; ++frame) game.Frames(1);
    EXPECT_EQ(Coins(), 50);
    EXPECT_TRUE(game.Get<analytics::Analytics>().Last("engagementRewardsRequested")) << "he may close the game now";
}

TEST_F(EngagementRewardsTest, ALinkThatNoServiceCanReadIsForgotten) {
    const std::string link = "garden://engagement-reward/";
    game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers(link + std::string(66'000, 'a'));
    EXPECT_EQ(First(), "");
    reward = R"({"returnCode": -9})";  // of one from before such links were passed over
    EXPECT_EQ(Follow(link + "summer"), "Error");
    EXPECT_EQ(First(), "");
}

TEST_F(EngagementRewardsTest, WhoFollowsALinkFromTheMapFindsTheGiftThere) {
    game.ShowMap();
    game.Seconds(60);
    game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers("garden://engagement-reward/summer");
    game.Play("until EngagementRewardsClaimView");
}

TEST_F(EngagementRewardsTest, ItLeavesRoomForAnotherPopUp) {
    bool hasCome = false;
    const liveops::NoBreakPopUp other{game.Get<liveops::Placements>(), "Other", liveops::Turn::News, [&](auto&) {
                                          hasCome = true;
                                          return Routine<>();
                                      }};
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "Success");
    game.Play("tap BasicRewardView(Clone)/touch\nwait 4");
    EXPECT_TRUE(hasCome);
}

TEST_F(EngagementRewardsTest, AGiftThatWasThereAndIsNotGivenIsAFault) {
    isClaimed = false;
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "Error");
    EXPECT_EQ(First(), "");
}

TEST_F(EngagementRewardsTest, WhatWasTakenBeforeIsSaid) {
    reward = R"({"reward": {"canClaim": false, "claimedByDeviceId": "me"}})";
    isClaimed = false;
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "AlreadyClaimed");
    EXPECT_EQ(First(), "");
    EXPECT_EQ(Coins(), 0);
}

// The service has heard his claim, and he not its answer: from then on it says that somebody has the gift.
TEST_F(EngagementRewardsTest, AGiftWhoseAnswerGotLostIsHisAtTheNextTry) {
    const auto answers = std::exchange(game.backend.answers[backend::EngagementRewardClaim.path],
                                       [](const Json&) { return Json::Parse(R"({"returnCode": -10000})"); });
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "Error");
    EXPECT_EQ(First(), "summer");
    game.backend.answers[backend::EngagementRewardClaim.path] = answers;
    reward.replace(reward.find("true"), 4, R"(false, "claimedByDeviceId": "me")");
    game.Away(60);
    game.Get<EngagementRewards>();
    game.Seconds(1);
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "Success");
    EXPECT_EQ(Coins(), 50);
}

TEST_F(EngagementRewardsTest, WhatTheServiceCannotGiveNowIsKept) {
    game.backend.answers[backend::EngagementRewardClaim.path] = [](const Json&) {
        return Json::Parse(R"({"returnCode": -2})");
    };
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "Error");
    EXPECT_EQ(First(), "summer");
}

TEST_F(EngagementRewardsTest, WhatOnlyALaterVersionCanGiveWaitsForIt) {
    reward.replace(reward.find("Coin"), 4, "Unicorn");
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "Error");
    EXPECT_EQ(First(), "summer");
}

TEST_F(EngagementRewardsTest, AGiftThatCanNotBeGivenYetHoldsUpNoOther) {
    const std::string known = reward;
    reward.replace(reward.find("Coin"), 4, "Unicorn");
    EXPECT_EQ(Follow("garden://engagement-reward/unicorn"), "Error");
    game.Await<views::UIView>().Close();
    game.Seconds(1);
    game.backend.answers[backend::EngagementRewardGet.path] = [&](const Json& wanted) {
        return Json::Parse(wanted["rewardId"].Text() == "unicorn" ? reward : known);
    };
    game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers("garden://engagement-reward/summer");
    game.Play("until EngagementRewardsClaimView");
    game.Await<views::UIView>().Close();
    game.Seconds(4);
    EXPECT_EQ(Coins(), 50);
    EXPECT_EQ(First(), "unicorn");
}

TEST_F(EngagementRewardsTest, WhoFollowsAnotherLinkWhileOneFailsFindsItsGift) {
    game.backend.answers[backend::EngagementRewardGet.path] = [this](const Json& wanted) {
        return Json::Parse(wanted["rewardId"].Text() == "summer" ? reward : R"({"returnCode": -2})");
    };
    game.backend.secondsToAnswer = 2;
    auto& links = game.Get<platform::DeepLinksController>();
    links.NotifyDeepLinkHandlers("garden://engagement-reward/winter");
    game.ShowMap();
    game.Await<views::UIView>().Close();
    game.Seconds(1);
    links.NotifyDeepLinkHandlers("garden://engagement-reward/summer");
    game.Play("until EngagementRewardsFailedView");
    game.Await<views::UIView>().Close();
    game.Play("until EngagementRewardsClaimView");
}

TEST_F(EngagementRewardsTest, TheConsoleTakesGiftsWhileItStillTellsOfThem) {
    game.backend.answers[backend::EngagementRewardGet.path] = [this](const Json& wanted) {
        return Json::Parse(wanted["rewardId"].Text() == "summer" ? reward : R"({"returnCode": -404})");
    };
    game.backend.secondsToAnswer = 1;
    for (auto* link : {"garden://engagement-reward/gone", "garden://engagement-reward/summer"})
        game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers(link);
    auto& rewards = game.Get<EngagementRewards>();
    GetRewards(rewards);
    ConsumeRewards(rewards);
    game.Seconds(2.5f);
    EXPECT_EQ(Coins(), 50);
    EXPECT_EQ(First(), "");
}

TEST_F(EngagementRewardsTest, WithoutTheServiceTheLinkIsKept) {
    game.backend.answers.erase(backend::EngagementRewardGet.path);
    EXPECT_EQ(Follow("garden://engagement-reward/summer"), "Error");
    EXPECT_EQ(First(), "summer");

    game.Await<views::UIView>().Close();
    game.Seconds(1);
    game.Get<liveops::FeatureManager>().NewsCame.Raise();
    game.Seconds(5);
    game.Play("gone EngagementRewardsClaimView");  // not again and again
    game.Get<platform::DeepLinksController>().NotifyDeepLinkHandlers("garden://engagement-reward/summer");
    game.Play("until EngagementRewardsClaimView");
}

}  // namespace features::engagement_rewards
