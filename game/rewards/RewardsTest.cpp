#include "engine/graphics/Device.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/economy/Inventory.h"
#include "game/economy/LivesViews.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/TestGame.h"
#include "game/rewards/RewardShow.h"
#include "game/ui/Label.h"
#include "game/ui/UICamera.h"
#include "game/views/Chests.h"
#include "game/views/ViewManager.h"

namespace rewards {

class RewardsTest : public testing::Test {
protected:
    RewardsTest() {
        game.Get<features::RewardGiver>();
        game.ShowMap();
        game.Seconds(1);
        Inventory().Add(InventoryItem::Coin, 1000, {});
    }
    InventoryService& Inventory() { return game.Get<InventoryService>(); }
    int Shown(const char* item) { return game.Get<VisualInventory>().GetVisualAmount(item); }

    features::TestGame game;
};

TEST_F(RewardsTest, AGiftOpensAndItsThingsAreCountedAfterATap) {
    const auto& giver = game.Get<features::RewardGiver>();
    auto granted = giver.Grant({{InventoryItem::BoosterBomb, 2}, {InventoryItem::Coin, 250}}, "Test");
    EXPECT_EQ(Inventory().Coins(), 1250) << "they are his before anything is shown";
    DefaultGiftRewardData gift;
    gift.Context = "Test";
    std::string ended;
    On told{game.Get<RewardShow>().RewardFlowEnded, [&](const std::string& context) { ended = context; }};
    std::vector<int> amounts;
    On counted{game.Get<VisualInventory>().VisualInventoryChanged, [&](const std::string& item) {
                   if (item == InventoryItem::Coin) amounts.push_back(Shown(InventoryItem::Coin));
               }};
    ui::InputLock lock;  // of whoever gives it
    Fiber show(giver.Show(granted, gift));
    game.Seconds(5);
    EXPECT_EQ(Shown(InventoryItem::Coin), 1000) << "it waits for the player";
    EXPECT_EQ(amounts, std::vector<int>());
    game.Play("tap touch\nwait 3");
    EXPECT_EQ(amounts, (std::vector{1125, 1250, 1250}));
    EXPECT_TRUE(show.IsTerminated());
    EXPECT_EQ(ended, "Test");
    EXPECT_TRUE(ui::UICamera::InputDisabled()) << "the lock counts again";
}

TEST_F(RewardsTest, AGiftThatWaitsSaysWhatATapDoesAndIsHeardWhenItOpens) {
    const features::Heard fanfare("Chest");
    auto gift = std::make_shared<DefaultGiftRewardData>();
    gift->HasChestVisuals = true;
    gift->Transaction = game.Get<features::RewardGiver>().Grant({{InventoryItem::Coin, 5}}, "");
    Fiber show(game.Get<DefaultGiftRewardFlowFactory>().CreateRewardFlow(gift)->Run());
    game.Seconds(3);
    EXPECT_EQ(game.View<BasicRewardView>()->tapToContinue->Get<ui::UILabel>()->text, "Tap to open");
    EXPECT_FALSE(fanfare.Was());
    game.Play("tap touch\nwait 0.5");
    EXPECT_TRUE(fanfare.Was());
}

TEST_F(RewardsTest, ATapOnAGiftThatOpensByItselfSendsNothingOff) {
    const auto& giver = game.Get<features::RewardGiver>();
    Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 5}}, ""), DefaultGiftRewardData{}));
    game.Play("until BasicRewardView\nwait 0.5\ntouch 1 0.5 0.5\nstep 2\nlift 1\nwait 6");
    ASSERT_TRUE(game.View<BasicRewardView>());
    EXPECT_TRUE(game.View<BasicRewardView>()->tapToContinue->IsActive());
    game.Play("tap touch\nwait 3");
    EXPECT_FALSE(game.View<BasicRewardView>());
}

TEST_F(RewardsTest, ALockThatEndsWhileTheRewardWaitsStaysGone) {
    const auto& giver = game.Get<features::RewardGiver>();
    Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 5}}, ""), DefaultRewardData{}));
    {
        const ui::InputLock lock;  // such as that of coins that still fly
        game.Seconds(3);
    }
    game.Play("tap touch\nwait 3");
    EXPECT_FALSE(game.View<BasicRewardView>());
    EXPECT_FALSE(ui::UICamera::InputDisabled());
}

TEST_F(RewardsTest, WhoeverLeavesInTheMiddleHasTheReward) {
    VisualInventoryDeltaValuesTransactionFactory before(game.Get<VisualInventory>());
    const features::RewardGiver giver(before, game.Get<IRewardFlowFactory>());
    for (const float seconds : {0.1f, 1.f, 3.f}) {
        Inventory().Add(InventoryItem::Coin, 300, {});
        {
            Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 300}}, ""), DefaultRewardData{}));
            game.Seconds(seconds);
            EXPECT_EQ(Shown(InventoryItem::Coin), Inventory().Coins() - 300);
        }
        game.Seconds(1);
        EXPECT_EQ(Shown(InventoryItem::Coin), Inventory().Coins());
        EXPECT_FALSE(game.View<BasicRewardView>());
    }
    bool isSaidToHaveEnded = false;
    On told{game.Get<RewardShow>().RewardFlowEnded, [&](const std::string&) { isSaidToHaveEnded = true; }};
    Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 300}}, ""), DefaultRewardData{}));
    game.Seconds(1);
    game.Get<views::UIViewManager>().CloseAll();  // as a change of the full screen does
    game.Seconds(1);
    EXPECT_TRUE(show.IsTerminated());
    EXPECT_FALSE(isSaidToHaveEnded);
    EXPECT_EQ(Shown(InventoryItem::Coin), Inventory().Coins());
}

TEST_F(RewardsTest, InAWideWindowACounterCoversTheOneOfAViewOfAnotherScale) {
    engine::Device::SetScreenSize({1600, 900});
    auto& views = game.Get<views::UIViewManager>();
    views.ShowViewInstance(Create<views::UIView>("LevelPlaying/OutOfMovesView"));
    game.Seconds(1);
    const Object& below =
        game.Get<VisualInventory>().RewardAreaModel.GetTargetPosition(InventoryItem::Coin)->GetObject();
    const auto& giver = game.Get<features::RewardGiver>();
    Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 300}}, ""), DefaultRewardData{}));
    game.Seconds(2);
    const Object& above = *game.View<BasicRewardView>()->GetObject().FindChild("counters/Coins/icon");
    const auto onScreen = [](const Object& shown) {
        const auto& camera = ui::UICamera::FindCameraForLayer(shown.layer)->GetCamera();
        return Vec2(camera.WorldToScreen(shown.transform.Position()));
    };
    EXPECT_LT(glm::distance(onScreen(above), onScreen(below)), 2);
}

TEST_F(RewardsTest, WhatLandsOnACounterLeavesItsNumberReadable) {
    Object& screen = engine::Template::At("VistelMap/MainMapButtonsView").Create();
    game.Get<views::UIViewManager>().ShowViewInstance(*screen.Get<views::UIView>());
    const auto& giver = game.Get<features::RewardGiver>();
    Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 20}, {"star", 1}}, ""), DefaultRewardData{}));
    game.Seconds(2);
    auto& view = game.Await<BasicRewardView>().GetObject();
    for (std::string name : {"Coins", "Stars"}) {
        const Object& counter = *view.FindChild("counters/" + name);
        const auto& target = *counter.FindBelow<InventoryCollectTarget>();
        const auto& number = *counter.FindBelow<ui::UILabel>();
        const float apart = number.GetTransform().Position().x - target.GetTransform().Position().x;
        EXPECT_GT(apart, number.Size().x / 2) << name;
    }
}

TEST_F(RewardsTest, LivesAreEndlessOnceThatHasLanded) {
    game.Get<LivesViewsSystem>();
    Object& screen = engine::Template::At("VistelMap/MainMapButtonsView").Create();
    Object& button = engine::Template::At("Lives/LivesButton").Create(&screen);
    game.Get<views::UIViewManager>().ShowViewInstance(*screen.Get<views::UIView>());
    const auto isEndless = [](const Object& counter) { return counter.FindChild("unlimited")->IsActiveInHierarchy(); };
    const auto& giver = game.Get<features::RewardGiver>();
    const std::vector<ItemAmount> gift{{InventoryItem::UnlimitedLives, 600}};
    for (const bool before : {false, true}) {
        Fiber show(giver.Show(giver.Grant(gift, ""), DefaultRewardData{}));
        game.Seconds(2);
        const Object& counter = *game.Await<BasicRewardView>().GetObject().FindChild("counters/Lives");
        EXPECT_EQ(isEndless(counter), before);
        EXPECT_EQ(isEndless(button), before);
        game.Play("tap touch\nwait 0.9");
        EXPECT_TRUE(isEndless(counter));
        EXPECT_TRUE(isEndless(button));
        game.Seconds(3);
        EXPECT_TRUE(isEndless(button));
    }
}

// The shop has its coins where the map has the lives.
TEST_F(RewardsTest, NoCounterHidesAnother) {
    auto& below = Create<views::UIView>("LevelPlaying/OutOfMovesView");
    game.Get<views::UIViewManager>().ShowViewInstance(below);
    game.Seconds(1);
    auto& coins = below.GetObject().FindChild("Coins")->transform;
    coins.SetLocalPosition({-200, coins.LocalPosition().y, 0});
    const auto& giver = game.Get<features::RewardGiver>();
    Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 20}, {InventoryItem::UnlimitedLives, 60}}, ""),
                          DefaultRewardData{}));
    game.Seconds(2);
    const Object& counters = *game.Await<BasicRewardView>().GetObject().FindChild("counters");
    const auto placeOf = [&](const char* name) { return counters.FindChild(name)->transform.LocalPosition().x; };
    EXPECT_NEAR(placeOf("Coins"), -200, 20);
    EXPECT_GT(placeOf("Lives"), 100);
}

TEST_F(RewardsTest, WhatFliesToACounterTakesABow) {
    const auto& giver = game.Get<features::RewardGiver>();
    for (std::string item : {"Coin", "UnlimitedLives", "BoosterBomb"}) {
        Fiber show(giver.Show(giver.Grant({{item, 60}}, ""), DefaultRewardData{}));
        game.Seconds(2);
        auto& slot = game.Await<BasicRewardView>().rewardGrid->GetSlotItems().front();
        const Handle<Object> flying = &slot.RewardItem->GetObject();
        std::vector<Vec2> way{Vec2(flying->transform.Position())};
        game.Play("tap touch");
        for (; flying && flying->IsActive(); game.Seconds(0.02f)) way.emplace_back(flying->transform.Position());
        const Vec2 straight = way.back() - way.front();
        float bow = 0;  // as a part of the distance
        for (const Vec2 place : way) {
            const Vec2 gone = place - way.front();
            bow = std::max(bow, std::abs(straight.x * gone.y - straight.y * gone.x) / glm::dot(straight, straight));
        }
        EXPECT_GT(bow, 0.1f) << item;
        game.Seconds(2);
    }
}

TEST_F(RewardsTest, WhatHeGetsMayStayInItsRowWhileItsPictureFlies) {
    const auto& giver = game.Get<features::RewardGiver>();
    for (const bool stays : {false, true}) {
        Fiber show(giver.Show(giver.Grant({{InventoryItem::BoosterBomb, 1}}, ""), DefaultRewardData{}));
        game.Seconds(2);
        auto& view = game.Await<BasicRewardView>();
        view.keepItemsInGrid = stays;
        const Handle<Object> shown = &view.rewardGrid->GetSlotItems().front().RewardItem->GetObject();
        game.Play("tap touch\nwait 0.9");
        EXPECT_EQ(shown && shown->IsActive(), stays);
        game.Seconds(2);
    }
}

TEST_F(RewardsTest, EachKindOfRecordHasItsFactory) {
    auto& quick = game.Get<QuickRewardFlowFactory>();
    auto& basic = game.Get<BasicRewardFlowFactory>();
    MixedRewardFlowFactory mixed(quick, basic);
    const auto with = [&]<class Record>(std::shared_ptr<Record> record) {
        record->Transaction = std::make_shared<InventoryItemTransaction>();
        return record;
    };
    auto small = with(std::make_shared<QuickRewardData>());
    auto large = with(std::make_shared<DefaultGiftRewardData>());
    EXPECT_THROW(quick.CreateRewardFlow(large), std::invalid_argument);
    EXPECT_THROW(basic.CreateRewardFlow(small), std::invalid_argument);
    EXPECT_THROW(mixed.CreateRewardFlow(nullptr), std::invalid_argument);
    for (std::shared_ptr<IRewardData> record :
         {std::shared_ptr<IRewardData>(small), std::shared_ptr<IRewardData>(large)}) {
        Fiber show(mixed.CreateRewardFlow(record)->Run());
        EXPECT_FALSE(show.Step()) << "there is nothing to show";
    }
}

TEST_F(RewardsTest, WhatPopsUpTogetherCanBeRead) {
    const auto& giver = game.Get<features::RewardGiver>();
    Fiber show(giver.Show(giver.Grant({{InventoryItem::Coin, 5}, {"merge-board-energy", 5}}, ""), QuickRewardData{}));
    game.Seconds(0.9f);
    const auto shown = engine::Scene::FindAll<economy::QuickRewardUISpriteEffect>();
    ASSERT_EQ(shown.size(), 2u);
    for (size_t i : {0, 1}) {
        const auto picture = shown[i]->icon->Element()->GetRectInWorldPos();
        EXPECT_FALSE(picture.Contains(Vec2(shown[1 - i]->amount->GetTransform().Position())));
    }
}

TEST_F(RewardsTest, AGiftMayNameItsOwnLook) {
    auto& gift = engine::Template::At("CustomRewardFlows/Present").Create<BasicVisualGift>();
    const auto lid = [&] {
        gift.Init(static_cast<int>(GiftRewardTier::Gold));
        auto& figure = *gift.chestVisual->GetObject().Get<engine::SkeletalAnimation>();
        return figure.GetSkeleton().FindSlot("Lid")->attachment->sprite;
    };
    EXPECT_EQ(lid(), "GiftGoldLid");
    gift.skinName = "christmas";
    EXPECT_EQ(lid(), "GiftChristmasLid");
}

TEST_F(RewardsTest, ABetterChestLooksDifferent) {
    auto& chest = *engine::Template::At("CustomRewardFlows/Chest").Create().FindBelow<views::ChestVisual>();
    const auto lidOf = [&](int tier) {
        chest.Init(tier);
        return chest.GetObject().Get<engine::SkeletalAnimation>()->GetSkeleton().FindSlot("Lid")->attachment->sprite;
    };
    std::set<std::string> lids;
    for (int tier = 1; tier <= 6; ++tier) lids.insert(lidOf(tier));
    EXPECT_EQ(lids.size(), 6u);
    for (int unknown : {0, 9}) EXPECT_EQ(lidOf(unknown), lidOf(6)) << unknown;

    auto& figure = *chest.GetObject().Get<engine::SkeletalAnimation>();
    const auto glints = [&] { return figure.GetSkeleton().FindSlot("Glint")->attachment != nullptr; };
    chest.Appear(true);
    figure.Step(0.8f);
    EXPECT_TRUE(glints());
    chest.PlayOpenAnimation();
    figure.Step(0);
    EXPECT_FALSE(glints()) << "opened under way";
}

}  // namespace rewards
