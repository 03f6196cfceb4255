#include "game/features/shop/screen/ShopScreen.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/shop/screen/ShopTutorials.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/rewards/RewardView.h"
#include "game/ui/Label.h"
#include "game/views/Buttons.h"
#include "game/views/SharedViews.h"

namespace features::shop {

TEST(ShopSlotsTest, APageShowsWhatItListsAndWhatIsVisible) {
    struct Case {
        std::vector<std::string> slots;
        int most;
        std::string hidden, shown;
    };
    for (auto& [slots, most, hidden, shown] : std::vector<Case>{{{"c", "a", "b"}, -1, "", "cab"},
                                                                {{"c", "a", "b"}, 2, "", "ca"},
                                                                {{"c", "a", "b"}, 2, "a", "cb"},
                                                                {{"a", "a"}, -1, "", "a"},
                                                                {{"a"}, 0, "", ""}}) {
        SlotsToShow config{most, {}};
        for (auto& id : slots) config.Slots.push_back({id});
        std::string found;
        for (auto& id : Choose(config, [&](auto& id) { return id != hidden; })) found += id;
        EXPECT_EQ(found, shown);
    }
}

TEST(ShopSlotsTest, TheLastSegmentThatFitsDecides) {
    ShopViewConfig config;
    config.ShopSegmentationConfig.ShopSegments = {{.Id = "A"},
                                                  {.Id = "B", .MinTransactionValue = 5, .MaxTransactionValue = 20}};
    const auto idOf = [&](float spent) {
        auto* segment = config.SegmentOf(spent);
        return segment ? segment->Id : "";
    };
    EXPECT_EQ(idOf(-1) + idOf(0) + idOf(5) + idOf(20) + idOf(21), "ABBA");
}

TEST(ShopSlotsTest, ASeasonMayHaveAPictureOfItsOwn) {
    const SeasonPassSlot slot{.DefaultTextureUrl = "usual",
                              .AssetsPerSeasons = {{"Own", "own"}, {"None", ""}, {"", "nobody's"}, {"Own", "second"}}};
    for (auto [season, url] : {std::pair("Own", "own"), {"None", "usual"}, {"Other", "usual"}, {"", "usual"}})
        EXPECT_EQ(slot.TextureOf(season), url) << season;
}

class ShopScreenTest : public testing::Test {
protected:
    ShopScreenTest() {
        game.Get<ShopSystem>();
        game.Seconds(2);
    }
    ShopScreen& Screen() { return game.Get<ShopScreen>(); }
    int Coins() { return game.Get<InventoryService>().Coins(); }
    void CloseDialog() {
        auto& dialog = game.Await<views::BasicDialogView>();
        game.Seconds(1);
        dialog.Button0Clicked();
    }
    void TakeRewards() { game.Play("tap touch\nwait 4"); }
    void OfferFreebies(const std::string& all) {  // one after the other, without a wait
        game.Configure(R"({"ShopViewConfig": {
            "ShopSlots": {"SmallSlots": {"FreeRewardsSlotConfig": {"CooldownSeconds": 0, "Freebies": )" +
                       all + R"(}}},
            "DefaultViewConfig": {"FrontViewConfig": {"SmallSlotsToShow": {
                "MaxSlots": -1, "Slots": [{"Id": "FreeRewards"}]}}}}})");
    }
    void TakeFreebies(std::initializer_list<int> coinsAfterEach) {
        Screen().Push(0);
        auto& view = game.Await<ShopView>();
        for (const int coins : coinsAfterEach) {
            view.BuyClicked.Raise("FreeRewards");
            TakeRewards();
            EXPECT_EQ(Coins(), coins);
        }
    }
    Routine<> BuyLives(int price) {
        CoinPurchase lives;
        lives.CoinPrice = price;
        result = (co_await game.Get<Shop>().Purchase(lives.With({{"Inventory", "ExtraLives", 1}}), "Test")).Success;
    }
    TestGame game;
    std::optional<bool> result;
};

TEST_F(ShopScreenTest, WhoNeedsCoinsIsBackOnceHeHasThem) {
    Fiber purchase(BuyLives(1500));
    auto& view = game.Await<ShopView>();
    view.BuyClicked.Raise("coins1");  // not enough
    view.BuyClicked.Raise("coins3");  // one at a time
    TakeRewards();
    EXPECT_EQ(Coins(), 1000);
    ASSERT_TRUE(game.View<ShopView>());
    view.BuyClicked.Raise("coins2");
    TakeRewards();
    EXPECT_FALSE(game.View<ShopView>());
    EXPECT_EQ(result, true);
    EXPECT_EQ(Coins(), 5000);

    Fiber another(BuyLives(9000));
    game.Await<ShopView>().CloseClicked.Raise();
    game.Seconds(2);
    EXPECT_EQ(result, false);
    EXPECT_EQ(Coins(), 5000);
}

TEST_F(ShopScreenTest, WhosePaymentTakesAWhileIsThankedInTheShop) {
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = engine::Json("later")});
    Fiber purchase(BuyLives(900));
    auto& view = game.Await<ShopView>();
    view.BuyClicked.Raise("coins1");
    CloseDialog();  // "Nearly yours"
    while (Coins() == 0) game.Frames(1);
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount("Coin"), 0) << "they have yet to fly to their counter";
    EXPECT_TRUE(game.View<ShopView>());
    CloseDialog();
    TakeRewards();
    EXPECT_FALSE(game.View<ShopView>()) << "he has what he came for";
    EXPECT_EQ(result, true);
}

TEST_F(ShopScreenTest, WhatWasPaidMeanwhileFliesToItsCounterOnceHeComesBackToTheShop) {
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = engine::Json("later")});
    Screen().Push(0);
    game.Await<ShopView>().BuyClicked.Raise("coins1");
    CloseDialog();  // "Nearly yours"
    game.Await<ShopView>().CloseClicked.Raise();
    while (Coins() == 0) game.Frames(1);
    const auto shown = [&] { return game.Get<VisualInventory>().GetVisualAmount("Coin"); };
    EXPECT_EQ(shown(), 0);
    Screen().Push(0);
    CloseDialog();
    EXPECT_EQ(shown(), 0);
    TakeRewards();
    EXPECT_EQ(shown(), Coins());
    EXPECT_TRUE(game.View<ShopView>());
}

TEST_F(ShopScreenTest, AFeatureMayGiveMoreThanThePageSays) {
    int times = 2;
    Screen().RegisterModifier({[](auto& rewards) { return rewards.front().ItemId == "Coin"; },
                               [&](auto rewards) {
                                   rewards.front().Amount *= times;
                                   return rewards;
                               }});
    int bought = 0;
    On heard{Screen().ItemPurchased, [&](auto& result) { bought = result.purchase->Amount("Coin"); }};
    Screen().Push(0);
    game.Await<ShopView>().BuyClicked.Raise("coins1");
    times = 1;  // it is over while he pays
    EXPECT_EQ(game.Await<rewards::BasicRewardView>().GetObject().FindBelow<RewardItem>()->label->text, "x2,000");
    TakeRewards();
    EXPECT_EQ(bought, 2000);
    EXPECT_EQ(Coins(), 2000);
    EXPECT_TRUE(game.View<ShopView>());
}

// The service's settings are for all versions.
TEST_F(ShopScreenTest, WhatOnlyALaterVersionCanPayForIsNotOffered) {
    constexpr auto barter = R"({"_type_": "BarterPurchase", "Rewards": []})";
    game.Configure(fmt::format(
        R"({{"ShopCatalogConfig": {{"CatalogItems": [{{"Identifier": "ShopItemExtraLives", "Purchase": {0}}}]}},
        "ShopViewConfig": {{"ShopSlots": {{"SmallSlots": {{"CoinPackSlots": [{{"Id": "swap", "Purchase": {0}}}, {{"Id": "gift",
            "Purchase": {{"_type_": "FreePurchase", "Rewards": [{{"itemType": "Inventory", "itemId": "Coin", "amount": 5}}]}}}}, {{"Id": "gone",
            "Purchase": {{"_type_": "IAPPurchase", "IAPIdentifier": "gone", "Rewards": [{{"itemType": "Inventory", "itemId": "Coin", "amount": 5}}]}}}}]}}}},
        "DefaultViewConfig": {{"FrontViewConfig": {{"SmallSlotsToShow": {{
            "MaxSlots": -1, "Slots": [{{"Id": "swap"}}, {{"Id": "gift"}}, {{"Id": "gone"}}]}}}}}}}}}})",
        barter));
    EXPECT_FALSE(game.Get<ShopCatalog>().GetCatalogItem(CatalogItemIdentifier::ExtraLives));
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    game.Seconds(1);
    EXPECT_EQ(view.GetObject().FindAllBelow<PurchasableShopViewItem>().size(), 1u) << "nor what no store sells";
    view.BuyClicked.Raise("gift");
    TakeRewards();
    EXPECT_EQ(Coins(), 5);
}

TEST_F(ShopScreenTest, APriceSaysWhatItIsPaidWith) {
    for (const auto& [purchase, price] : {std::pair(R"("CoinPurchase", "CoinPrice": 50)", "[C] 50"),
                                          {R"("StarPurchase", "StarPrice": 5)", "[S] 5"},
                                          {R"("FreePurchase")", "FREE"}}) {
        game.Configure(fmt::format(
            R"({{"ShopViewConfig": {{"ShopSlots": {{"SmallSlots": {{"CoinPackSlots": [{{"Id": "pack", "Purchase": {{"_type_": {},
                "Rewards": [{{"itemType": "Inventory", "itemId": "BoosterBomb", "amount": 5}}]}}}}]}}}},
            "DefaultViewConfig": {{"FrontViewConfig": {{"SmallSlotsToShow": {{"MaxSlots": -1, "Slots": [{{"Id": "pack"}}]}}}}}}}}}})",
            purchase));
        Screen().Push(0);
        auto& view = game.Await<ShopView>();
        game.Seconds(1);
        EXPECT_EQ(view.GetObject().FindBelow<PurchasableShopViewItem>()->buyButton->Title(), price);
        view.CloseClicked.Raise();
        game.Seconds(2);
    }
}

TEST_F(ShopScreenTest, APackShowsNothingOfWhichItHasNone) {
    game.Configure(R"({"ShopViewConfig": {"ShopSlots": {"SmallSlots": {"CoinPackSlots": [{"Id": "pack",
            "Purchase": {"_type_": "FreePurchase", "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 5},
                {"itemType": "Inventory", "itemId": "UnlimitedLives", "amount": 0}]}}]}},
        "DefaultViewConfig": {"FrontViewConfig": {"SmallSlotsToShow": {"MaxSlots": -1, "Slots": [{"Id": "pack"}]}}}}})");
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    game.Seconds(1);
    EXPECT_TRUE(view.GetObject().FindBelow<PurchasableShopViewItem>()->rewardGrid->GetSlotItems().empty());
}

TEST_F(ShopScreenTest, APackSaysHowManyMoreCoinsThereAreForTheMoney) {
    game.Configure(R"({"IAPConfig": {"InAppProducts": [{"Identifier": "one"}, {"Identifier": "two"}]},
        "ShopViewConfig": {"ShopSlots": {"SmallSlots": {"CoinPackSlots": [
            {"Id": "a", "Purchase": {"_type_": "IAPPurchase", "IAPIdentifier": "one",
                "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 1000}]}},
            {"Id": "b", "Purchase": {"_type_": "IAPPurchase", "IAPIdentifier": "two",
                "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 2600},
                            {"itemType": "Inventory", "itemId": "BoosterBomb", "amount": 1},
                            {"itemType": "Inventory", "itemId": "UnlimitedLives", "amount": 5400}]}}]}},
        "DefaultViewConfig": {"FrontViewConfig": {"SmallSlotsToShow": {"MaxSlots": -1, "Slots": [{"Id": "b"}]}}}}})");
    const auto full = [](const char* id) { return store::InAppProductCorvaneInfo::FullIdentifier(id); };
    game.Get<store::Store>().products.UpdateFromStoreInfo(
        {{.ProductIdentifier = full("one"), .FormattedPrice = "$1", .Price = 1},
         {.ProductIdentifier = full("two"), .FormattedPrice = "$2", .Price = 2}});
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    game.Seconds(1);
    auto* pack = view.GetObject().FindBelow<PurchasableShopViewItem>();
    EXPECT_EQ(pack->bonusLabel->text, "+30%");
    const engine::Object &goods = pack->rewardGrid->GetObject(), &bonus = *pack->bonusBadge;
    const float apart = bonus.transform.LocalPosition().x - goods.transform.LocalPosition().x;
    EXPECT_GE(apart, (ui::GetElementSize(goods).x + ui::GetElementSize(bonus).x) / 2) << "neither covers the other";
    for (auto& slot : pack->rewardGrid->GetSlotItems())
        EXPECT_GT(ui::GetElementSize(slot.RewardItem->GetObject()).x, 30) << "one sees what it is";
}

TEST_F(ShopScreenTest, ABundleIsNotSqueezedInAmongTheSmallPacks) {
    game.Configure(R"({"ShopViewConfig": {
        "ShopSlots": {
            "BigSlots": {"BundleSlotsConfig": {"Bundles": [{"Id": "bundle", "Purchase": {"_type_": "FreePurchase",
                "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 5}]}}]}},
            "SmallSlots": {"CoinPackSlots": [{"Id": "pack", "Purchase": {"_type_": "FreePurchase",
                "Rewards": [{"itemType": "Inventory", "itemId": "Coin", "amount": 5}]}}]}},
        "DefaultViewConfig": {"FrontViewConfig": {
            "BigSlotsToShow": {"MaxSlots": 1, "Slots": [{"Id": "pack"}, {"Id": "bundle"}]},
            "SmallSlotsToShow": {"MaxSlots": 1, "Slots": [{"Id": "bundle"}, {"Id": "pack"}]}}}}})");
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    game.Seconds(1);
    EXPECT_EQ(view.GetObject().FindAllBelow<PurchasableShopViewItem>().size(), 2u);
    auto* pair = view.GetObject().FindBelow<ShopViewDualSmallSlotContainer>();
    ASSERT_TRUE(pair);
    EXPECT_FALSE(pair->GetObject().FindBelow<PurchasableShopViewItem>()->title) << "no bundle";
}

TEST_F(ShopScreenTest, PacksSideBySideAppearTogether) {
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    int grown = 0;
    for (int i = 0; i < 120; ++i) {
        for (auto* pair : view.GetObject().FindAllBelow<ShopViewDualSmallSlotContainer>()) {
            const auto items = pair->GetObject().FindAllBelow<ShopViewItem>();
            ASSERT_EQ(items.size(), 2u);
            EXPECT_EQ(items[0]->GetTransform().LocalScale(), items[1]->GetTransform().LocalScale());
            grown += items[0]->IsAnimating();
        }
        game.Frames(1);
    }
    EXPECT_GT(grown, 5);
}

TEST_F(ShopScreenTest, PacksAreTakenFromTheSettingsWhileHeLooks) {
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    game.Configure(R"({"ShopViewConfig": {"DefaultViewConfig": {"CompleteViewConfig": {"SmallSlotsToShow": {
        "MaxSlots": -1, "Slots": [{"Id": "coins1"}]}}}}})");
    view.ExpandClicked.Raise();
    game.Seconds(2);
    view.BuyClicked.Raise("coins1");
    TakeRewards();
    EXPECT_EQ(Coins(), 1000) << "he gets what he sees";
}

TEST_F(ShopScreenTest, AListOfGiftsThatHasBecomeShorterBeginsAgain) {
    OfferFreebies(
        R"([{"Type": "Coin", "Amount": 1}, {"Type": "Coin", "Amount": 10}, {"Type": "Coin", "Amount": 100}])");
    persistence::Saved<ShopFreebiePersistableState>(game.Get<persistence::UserSettings>())->FreebieIndex = 5;
    TakeFreebies({1, 11});
}

TEST_F(ShopScreenTest, AGiftThatOnlyALaterVersionKnowsIsPassedOver) {
    OfferFreebies(R"([{"Type": "Unicorn", "Amount": 1}, {"Type": "Coin"}])");
    EXPECT_FALSE(Screen().HasFreeReward());
    OfferFreebies(R"([{"Type": "Unicorn", "Amount": 1}, {"Type": "Coin"}, {"Type": "Coin", "Amount": 10}])");
    TakeFreebies({10, 20});
}

TEST_F(ShopScreenTest, NoSignLeadsToAGiftThatNoPageShows) {
    for (const auto& [most, id, isThere] :
         {std::tuple(1, "FreeRewards", true), {0, "FreeRewards", false}, {1, "Hidden", false}}) {
        game.Configure(fmt::format(R"({{"ShopViewConfig": {{
            "ShopSlots": {{"SmallSlots": {{"FreeRewardsSlotConfig": {{
                "Id": "{}", "Freebies": [{{"Type": "Coin", "Amount": 1}}]}}}}}},
            "DefaultViewConfig": {{"FrontViewConfig": {{"SmallSlotsToShow": {{
                "MaxSlots": {}, "Slots": [{{"Id": "not for sale"}}, {{"Id": "FreeRewards"}}]}}}}}}}}}})",
                                   id, most));
        EXPECT_EQ(Screen().HasFreeReward(), isThere) << most << id;
    }
}

TEST_F(ShopScreenTest, TheGiftGoesOnFromWhereHeHasTakenMost) {
    struct Case {
        int here, takenHere, there, takenThere, next;
    };
    const ShopFreebiePersistableState last{.FreebieIndex = 2, .Taken = 2};
    for (auto [here, takenHere, there, takenThere, next] :
         {Case{2, 2, 0, 3, 0}, {2, 2, 1, 4, 1}, {0, 3, 2, 2, 0}, {0, 3, 1, 4, 1}}) {
        ShopFreebiePersistableState state{.FreebieIndex = here, .Taken = takenHere};
        state.MergeFromOther({.FreebieIndex = there, .Taken = takenThere}, &last);
        EXPECT_EQ(state.FreebieIndex, next) << takenHere << " here, " << takenThere << " there";
    }
}

TEST_F(ShopScreenTest, AGiftADayComesInTurn) {
    std::string taken;
    On bought{Screen().ItemPurchased, [&](auto& result) { taken += result.purchase->Rewards.front().ItemId + " "; }};
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    for (int day = 0; day < 3; ++day) {
        EXPECT_TRUE(Screen().HasFreeReward());
        view.BuyClicked.Raise("FreeRewards");
        TakeRewards();
        view.BuyClicked.Raise("FreeRewards");
        game.Seconds(1);
        EXPECT_FALSE(Screen().HasFreeReward());
        engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 86'400'000);
        game.Seconds(2);
    }
    EXPECT_EQ(taken, "Coin BoosterRocket UnlimitedLives ");
}

TEST_F(ShopScreenTest, OfAnyBoosterHeIsShownTheOneThatHeGets) {
    OfferFreebies(R"([{"Type": "BoosterSlot1Wildcard", "Amount": 1}])");
    Screen().Push(0);
    game.Await<ShopView>().BuyClicked.Raise("FreeRewards");
    game.Play("until BasicRewardView\nwait 1");
    const auto& shown = *game.View<rewards::BasicRewardView>()->GetObject().FindBelow<RewardGrid>();
    EXPECT_EQ(shown.GetSlotItems().at(0).Item.ItemId, "BoosterRocket");
    EXPECT_EQ(game.Get<InventoryService>().GetAmount("BoosterRocket"), 1);
}

TEST_F(ShopScreenTest, TheGiftOnShowIsTheOneThatComes) {
    const persistence::Saved<ShopFreebiePersistableState> state{game.Get<persistence::UserSettings>()};
    Screen().Push(0);
    auto& shown = game.Await<ShopView>().GetObject().FindBelow<FreeRewardShopViewItem>()->rewardItem->icon->SpriteName;
    game.Seconds(1);
    const std::string first = shown;
    ++state->FreebieIndex;  // his other phone has taken that one
    game.Seconds(1);
    EXPECT_NE(shown, first);
}

TEST_F(ShopScreenTest, AGiftThatIsNoLongerGivenWhileHeLooksStartsNoWait) {
    Screen().Push(0);
    auto& view = game.Await<ShopView>();
    game.Configure(R"({"ShopViewConfig": {}})");
    view.BuyClicked.Raise("FreeRewards");
    game.Seconds(1);
    EXPECT_FALSE(game.Get<persistence::TimeTracker>().GetTimer("FreebieCooldown"));
}

TEST_F(ShopScreenTest, AGiftThatBothPhonesHaveTakenIsTakenBackOnce) {
    auto& settings = game.Get<persistence::UserSettings>();
    const persistence::Saved<ShopFreebiePersistableState> state{settings};
    const auto before = *state;
    Screen().Push(0);
    game.Await<ShopView>().BuyClicked.Raise("FreeRewards");
    TakeRewards();
    const int coins = Coins();
    game.Get<InventoryService>().Add(InventoryItem::Coin, coins, {});  // from the other one
    state->MergeFromOther(ShopFreebiePersistableState(*state), &before);
    for (int again = 0; again < 2; ++again) {
        settings.SettingsSynced.Raise();
        EXPECT_EQ(Coins(), coins);
    }
}

TEST_F(ShopScreenTest, WithoutAConnectionTheGiftIsThereAndPricesComeLater) {
    auto& reachability = engine::Phone::Get().reachability;
    const auto usual = std::exchange(reachability, 0);
    OnExit back{[&] { reachability = usual; }};
    game.Away(60);
    game.Get<ShopSystem>();
    game.Seconds(2);
    Screen().Push(0);
    game.Seconds(1);
    auto view = game.View<ShopView>();
    ASSERT_TRUE(view) << "nobody waits for a line that isn't there";
    const auto price = [&] {
        return view->GetObject()
            .FindBelow<PurchasableShopViewItem>()
            ->buyButton->GetObject()
            .FindBelow<ui::UILabel>()
            ->text;
    };
    EXPECT_EQ(price(), "-");
    view->BuyClicked.Raise("coins1");
    game.Seconds(2);
    game.Play("tap first\nwait 1");
    view->BuyClicked.Raise("FreeRewards");
    TakeRewards();
    EXPECT_EQ(Coins(), 50);
    reachability = usual;
    game.Seconds(20);
    EXPECT_NE(price(), "-");
}

TEST_F(ShopScreenTest, TheFirstVisitShowsTheGiftAndNoOtherDoes) {
    game.Get<ShopTutorials>();
    auto& tutorials = game.Get<tutorials::Tutorials>();
    for (const bool isFirst : {true, false}) {
        Screen().Push(0);
        game.Await<ShopView>();
        game.Seconds(3);
        EXPECT_EQ(tutorials.RunningTutorial() != nullptr, isFirst);
        if (isFirst) {
            game.Play("tap take");
            TakeRewards();
        }
        game.Await<ShopView>().CloseClicked.Raise();
        game.Seconds(2);
    }
    EXPECT_EQ(Coins(), 50);
}

TEST_F(ShopScreenTest, WhoHadPlayedForLongIsToldOfTheShop) {
    for (const auto& [levels, hasLessons] : {std::pair(24, true), {25, false}, {25, true}}) {
        game.storage.texts.clear();
        game.Away(60);
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(levels);
        game.Get<ShopTutorials>().needs.tutorials.Allow(hasLessons);
        game.Seconds(2);
        game.ShowMap();
        game.Seconds(1);
        EXPECT_EQ(static_cast<bool>(game.View<TutorialPlacement>()), levels == 25 && hasLessons);
    }
    game.View<TutorialPlacement>()->Confirmed.Raise();
    game.Await<ShopView>();
}

TEST_F(ShopScreenTest, WhoDoesNotCareForTheNewShopIsToldOfItOnce) {
    for (const bool isFirst : {true, false}) {
        game.Away(60);
        if (isFirst) game.storage.texts.clear();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(25);
        game.Get<ShopTutorials>().needs.tutorials.Allow(true);
        game.Seconds(2);
        game.ShowMap();
        game.Seconds(1);
        const auto news = game.View<TutorialPlacement>();
        EXPECT_EQ(static_cast<bool>(news), isFirst);
        if (news) news->CloseClicked();
        game.Seconds(1);
    }
}

}  // namespace features::shop
