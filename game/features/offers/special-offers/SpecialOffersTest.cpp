#include "game/features/offers/special-offers/SpecialOffers.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/newtoday/NewTodaySystem.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/offers/special-offers/spare/PaidFirst.h"
#include "game/features/offers/special-offers/spare/RewardView.h"
#include "game/features/shop/store/Store.h"
#include "game/features/shop/store/TestPrices.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/LogTestTypes.h"
#include "game/foundation/Random.h"
#include "game/ui/Label.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/SharedViews.h"
#include "game/views/TimerLabel.h"

namespace features::offers {

// A white dot.
constexpr unsigned char picture[] =
    "\x89PNG\r\n\x1A\n\0\0\0\rIHDR\0\0\0\1\0\0\0\1\b\6\0\0\0\x1F\x15\xC4\x89\0\0\0\rIDATx\x9C"
    "c\xF8\xFF\xFF\xFF\x7F\0\t\xFB\3\xFD\5CE\xCA\0\0\0\0IEND\xAE"
    "B`\x82";

class SpecialOffersTest : public testing::Test {
protected:
    SpecialOffersTest() { Begin(); }
    void Begin() {
        game.Get<SpecialOffersSystemComposer>();
        game.Configure(R"({"SpecialOffersConfig": {"GlobalCooldown": 3600, "MinimumLevel": 5},
                           "IAPConfig": {"InAppProducts": [{"Identifier": "offer199", "Price": 1.99}]}})");
        game.Get<store::StoreSystem>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(9);
        game.Seconds(1);
    }
    // Five bombs for 100 coins, unless it says otherwise.
    static backend::FeatureDTO Offer(const std::string& id, const std::string& changes = "{}") {
        Json meta = Json::Parse(R"({
            "Overview": {"analyticsId": "Autumn", "notificationDisplayName": "Golden Autumn", "SpecialOfferType": 1,
                         "SpecialOfferTemplate": 1, "textureURL": "https://pictures.garden/Autumn.png"},
            "NewPrice": {"CoinOrStarPriceNow": "100"}, "Timer": {"ShowLabel": true}, "BuyNow": {"ShowLabel": true},
            "Rewards": {"reward": [{"Type": "BoosterBomb", "Amount": 5}]}})");
        for (auto& [part, entries] : Json::Parse(changes).Entries())
            for (auto& [key, value] : entries.Entries()) meta[part][key] = value;
        return {.Id = id, .Type = "special-offer", .Meta = meta, .MetaVersion = 10};
    }
    static constexpr auto forMoney =
        R"({"Overview": {"SpecialOfferType": 0}, "NewPrice": {"IapPriceNow": "offer199"}, "PurchaseCount": {"Amount": 1000}})";
    int Bombs() { return game.Get<InventoryService>().GetAmount("BoosterBomb"); }

    const std::shared_ptr<void> web = engine::WebRequest::Serve("https://pictures.garden", [](auto&) {
        return engine::WebAnswer{.body = std::string(reinterpret_cast<const char*>(picture), sizeof picture - 1)};
    });
    TestGame game;
};

TEST(OfferReminderTest, SaysWhatEndsAlsoWhereTheOfferHasNoName) {
    EXPECT_TRUE(EndsSoon("Golden Autumn", 7200).contains("Golden Autumn"));
    EXPECT_EQ(EndsSoon("", 3600), "Your offer ends in 1 hour!");
}

TEST_F(SpecialOffersTest, ComesUpOnTheMapAndIsBoughtForCoins) {
    game.Get<InventoryService>().Add("Coin", 130, {});
    game.Schedule({Offer("a")});
    game.Seconds(1);
    game.ShowMap();
    game.Await<SpecialOfferView>();
    game.Play("wait 1\ntap buy");
    for (int frame = 0; frame < 120; ++frame) {
        game.Frames(1);
        EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount("BoosterBomb"), 0) << "they have not come yet";
    }
    EXPECT_FALSE(game.View<SpecialOfferView>());
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 30);
    EXPECT_EQ(Bombs(), 5);
    EXPECT_TRUE(game.Get<SpecialOffers>().Shown().empty());
}

TEST_F(SpecialOffersTest, OfAnyBoosterHeIsShownTheOneThatHeGets) {
    game.Get<InventoryService>().Add("Coin", 100, {});
    game.Schedule({Offer("a", R"({"Rewards": {"reward": [{"Type": "BoosterSlot1Wildcard", "Amount": 2}]}})")});
    game.Seconds(1);
    game.ShowMap();
    game.Play("until SpecialOfferView_Autumn\nwait 1\ntap buy\nuntil BasicRewardView\nwait 1");
    EXPECT_EQ(game.Get<InventoryService>().GetAmount("BoosterRocket"), 2);
    EXPECT_EQ(engine::Scene::FindFirst<RewardGrid>()->GetSlotItems().at(0).Item.ItemId, "BoosterRocket");
}

TEST_F(SpecialOffersTest, ComesUpNowAndThenButNotToWhoHasClosedItTwiceOnADay) {
    game.Schedule({Offer("a")});
    constexpr int clockIsSetBack = -240;
    for (auto [hours, comes] :
         {std::pair(0, true), {0, false}, {2, true}, {2, false}, {24, true}, {clockIsSetBack, true}}) {
        if (hours != 0) game.Away(hours * 3600);
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
        Begin();
        game.ShowMap();
        game.Play("wait 2");
        EXPECT_EQ(static_cast<bool>(game.View<SpecialOfferView>()), comes) << hours;
        if (comes) game.Play("tap close\nwait 1");
    }
}

TEST_F(SpecialOffersTest, OneThatHasBegunGoesOnWhateverLevelIsAskedForSince) {
    game.Schedule({Offer("a")});
    game.Seconds(1);
    game.ShowMap();
    game.Await<SpecialOfferView>();
    game.Configure(R"({"SpecialOffersConfig": {"MinimumLevel": 50}})");
    game.Schedule({Offer("a"), Offer("b")});
    game.Get<SpecialOffers>().EndAndBegin();
    EXPECT_EQ(game.Get<SpecialOffers>().Shown(), std::vector<std::string>{"a"});

    const foundation::LogLines log;
    game.Schedule({Offer("a", R"({"NewPrice": {"CoinOrStarPriceNow": "-1"}})")});
    game.Get<SpecialOffers>().EndAndBegin();
    EXPECT_TRUE(log.Text().contains("Offer=a is not valid. Info = Coin price should not be negative")) << log.Text();
}

TEST_F(SpecialOffersTest, OneThatBeginsWhileHeIsAtTheMapHasItsButtonThere) {
    game.ShowMap();
    auto offer = Offer("a", R"({"Overview": {"levelRequired": 15}})");
    offer.EndAt = game.Now() + 5 * 86'400 + 3 * 3600 + 60;
    game.Schedule({offer});
    game.Seconds(1);
    game.Play("begin special-offer\nwait 1\ntap SpecialOfferButton");
    auto& view = game.Await<SpecialOfferView>();
    game.Seconds(1);
    EXPECT_EQ(view.timeLeft->timeLeftLabel->text, "5d 3h");
}

TEST_F(SpecialOffersTest, OnceOneOfTwoHasEndedTheButtonOfTheOtherIsStillThere) {
    game.Schedule({Offer("a"), Offer("b", R"({"Overview": {"analyticsId": "Winter"}})")});
    game.Seconds(1);
    for (int begun = 0; begun < 2; ++begun) game.Get<SpecialOffers>().EndAndBegin();
    game.ShowMap();
    game.Play("until SpecialOfferView_Autumn\ntap close\nwait 1");
    game.Get<SpecialOffersSystemComposer>().live.End("b");
    game.Get<SpecialOffers>().EndAndBegin();
    game.Play("wait 1\ntap SpecialOfferButton\nuntil SpecialOfferView_Autumn");
}

TEST_F(SpecialOffersTest, WhatEndsWhileHeAnswersAMessageMakesRoomForTheNextOne) {
    auto first = Offer("a");
    first.EndAt = game.Now() + 60;
    game.Schedule({first, Offer("b"), Offer("c")});
    game.Seconds(1);
    game.ShowMap();
    game.Await<SpecialOfferView>();
    game.Play("wait 1\ntap close\nwait 1\ntap SpecialOfferButton\nuntil SpecialOfferView_Autumn");
    auto& live = game.Get<SpecialOffersSystemComposer>().live;
    EXPECT_EQ(live.IdsOn(), (std::vector<std::string>{"a", "b"}));
    engine::HideFor(90);
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(2);
    EXPECT_EQ(live.IdsOn(), (std::vector<std::string>{"b", "c"}));
    EXPECT_FALSE(game.View<SpecialOfferView>()) << "there is nothing to buy any more";
}

TEST_F(SpecialOffersTest, ThePicturesOfANewListComeAlsoIfThoseOfTheLastOneAreStillOnTheirWay) {
    engine::WebSlow(3, "/Autumn.png");
    game.Schedule({Offer("a")});
    game.Seconds(1);
    game.Schedule({Offer("a"), Offer("b", R"({"Overview": {"textureURL": "https://pictures.garden/Winter.png"}})")});
    game.Seconds(5);
    engine::WebOk();
    EXPECT_EQ(game.Get<SpecialOffersSystemComposer>().live.missing(), "");
}

TEST_F(SpecialOffersTest, APictureThatDidNotComeIsFetchedWhenHeIsAtTheMapAgain) {
    engine::WebOffline();
    game.Schedule({Offer("a")});
    game.Seconds(60);
    engine::WebOk();
    EXPECT_NE(game.Get<SpecialOffersSystemComposer>().live.missing(), "");
    game.ShowMap();
    game.Seconds(2);
    EXPECT_EQ(game.Get<SpecialOffersSystemComposer>().live.missing(), "");
}

TEST_F(SpecialOffersTest, TheConsoleSaysWhatIsWrongWithOneThatCanNotBeginYet) {
    const auto& live = game.Get<SpecialOffersSystemComposer>().live;
    constexpr auto wrong = R"({{"Overview": {{"{}": {}}}, "NewPrice": {{"CoinOrStarPriceNow": "-1"}}}})";
    for (auto [key, value, problem] : {std::tuple("levelRequired", "60", "its level is far ahead"),
                                       {"textureURL", R"("https://nowhere.invalid/a.png")", "Prerequisites Not"}}) {
        game.Schedule({Offer("a", fmt::format(wrong, key, value))});
        EXPECT_TRUE(live.missing().starts_with("a: Coin price should not be negative , ")) << live.missing();
        EXPECT_TRUE(live.missing().contains(problem)) << live.missing();
    }
}

TEST_F(SpecialOffersTest, OneThatIsNotOnTheListAnyMoreNeedsNoPictures) {
    game.Schedule({Offer("a")});
    game.Seconds(1);
    game.Get<SpecialOffers>().EndAndBegin();
    game.Get<backend::UrlCachingService>().DeleteAllCachedFiles();
    EXPECT_TRUE(game.Get<SpecialOffers>().Shown().empty());
    game.Schedule({});
    ASSERT_EQ(game.Get<SpecialOffers>().Shown().size(), 1u);
    game.ShowMap();
    game.Await<SpecialOfferView>();
}

TEST_F(SpecialOffersTest, WithoutANetworkItsPicturesAreNotAskedForAgainAndAgain) {
    int asked = 0;
    On told{game.Get<analytics::IAnalytics>().EventLogged,
            [&](const analytics::LoggedEvent& event) { asked += event.Name == "urlCachingStarted"; }};
    engine::WebOffline();
    engine::Phone::Get().reachability = 0;
    game.Schedule({Offer("a")});
    const auto comeToMap = [this] {
        game.Get<FeatureManager>().MomentCame.Raise(Moment::Map);
        game.Seconds(60);
    };
    for (int visit = 0; visit < 3; ++visit) comeToMap();
    EXPECT_EQ(asked, 1);
    engine::WebOk();
    engine::Phone::Get().reachability = 2;
    comeToMap();
    EXPECT_EQ(game.Get<SpecialOffersSystemComposer>().live.missing(), "");
}

TEST_F(SpecialOffersTest, WhoMustWaitForHisFirstOfferHasItsPicturesByThen) {
    game.Configure(R"({"NewToday": {"Things": [{"Feature": "special-offer", "Level": 12}]}})");
    game.Get<NewToday>();
    auto& live = game.Get<SpecialOffersSystemComposer>().live;
    engine::WebSlow(3, "/Autumn.png");
    game.Schedule({Offer("a")});
    game.Seconds(5);
    ASSERT_FALSE(live.IsOn());
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(11);
    game.ShowMap();
    engine::WebOk();
    EXPECT_TRUE(live.IsOn());
}

TEST_F(SpecialOffersTest, APictureThatCanNotBeReadLeavesTheUsualOneAndTheGoods) {
    const auto site = engine::WebRequest::Serve(
        "https://lost.garden", [](auto&) { return engine::WebAnswer{.body = "<html>It has moved.</html>"}; });
    game.Schedule({Offer("a", R"({"Overview": {"textureURL": "https://lost.garden/Autumn.png"},
                                  "Rewards": {"automaticRewardLayout": false}})")});
    game.Seconds(1);
    game.ShowMap();
    auto& view = game.Await<SpecialOfferView>();
    EXPECT_TRUE(view.texture->texture) << "else it is a white sheet";
    EXPECT_TRUE(view.GetObject().FindBelow<RewardLayout>()) << "the picture was to show them";
}

TEST_F(SpecialOffersTest, ThePriceFollowsTheStoreWhileHeLooks) {
    game.Schedule({Offer("a", forMoney)});
    game.Seconds(1);
    game.ShowMap();
    auto& view = game.Await<SpecialOfferView>();
    TellPrice(game.Get<store::Store>().products, "offer199", "$3");
    EXPECT_EQ(view.priceNew->text, "$3");
}

TEST_F(SpecialOffersTest, NobodyPaysForWhatHisOtherPhoneHasBoughtWhileHeWasGettingCoins) {
    game.Schedule({Offer("a")});
    game.Seconds(1);
    game.ShowMap();
    game.Get<economy::PurchasingSystem>().coins.TryGetMore = [this](int) {
        game.Get<InventoryService>().Add("Coin", 1000, {});
        game.Get<SpecialOffersSystemComposer>().live.End("a");
        return FiberHelper::Wait(0);
    };
    game.Await<SpecialOfferView>();
    game.Play("wait 1\ntap buy\nwait 2");
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 1000);
    EXPECT_EQ(Bombs(), 0);
    EXPECT_FALSE(game.View<SpecialOfferView>()) << "there is nothing to buy any more";
}

TEST_F(SpecialOffersTest, WhoPaysLaterIsNotAskedToPayTwice) {
    game.Schedule({Offer("a", forMoney)});
    game.Seconds(1);
    game.ShowMap();
    auto& billing = *engine::Plugin::Find("Billing");
    int orders = 0;
    On told{billing.Told, [&](const std::string& what, const Json&) { orders += what == "purchasePending"; }};
    billing.Script("purchase", {.answer = "later"});
    for (int tap = 0; tap < 3; ++tap) {
        game.Await<SpecialOfferView>();
        game.Play("wait 1\ntap buy\nwait 3");
        auto& dialog = game.Await<views::BasicDialogView>();
        dialog.Button0Clicked();
    }
    game.Seconds(70);
    EXPECT_EQ(orders, 1);
    EXPECT_EQ(Bombs(), 5);
}

TEST_F(SpecialOffersTest, WhoPaysLaterFindsItSoldWhileHeLooks) {
    game.Schedule({Offer("a", R"({"Overview": {"SpecialOfferType": 0}, "NewPrice": {"IapPriceNow": "offer199"}})")});
    game.Seconds(1);
    game.ShowMap();
    engine::Plugin::Find("Billing")->Script("purchase", {.answer = "later"});
    game.Await<SpecialOfferView>();
    game.Play("wait 1\ntap buy\nwait 3");
    game.Await<views::BasicDialogView>().Button0Clicked();
    game.Seconds(70);
    EXPECT_FALSE(game.View<SpecialOfferView>()) << "else he would pay for it once more";
    EXPECT_EQ(Bombs(), 5);
    const Json& told = *game.Get<analytics::Analytics>().Last("specialOfferBuyPurchased");
    EXPECT_TRUE(told["DeferredPurchase"].Bool());
    EXPECT_TRUE(told["IAPIdentifier"].Text().ends_with(".iap.offer199")) << told["IAPIdentifier"].Text();
    EXPECT_EQ(told["CoinPrice"].Int(), 0) << "it costs none";
}

TEST_F(SpecialOffersTest, ItsTextsAreAsTheServiceSays) {
    game.Schedule(
        {Offer("a", R"({"Overview": {"SpecialOfferType": 3, "SpecialOfferTemplate": 0}, "BuyNow": {"ShowLabel": false},
        "Timer": {"OverrideColor": true, "LabelColor": "#FF0000"}, "PurchaseCount": {"Amount": 3},
        "OldPrice": {"CoinPriceBeforeAsIAP": "of no matter"}})")});
    game.Play("begin special-offer");
    game.ShowMap();
    auto& view = game.Await<SpecialOfferView>();
    EXPECT_FALSE(view.priceNew->GetObject().IsActive()) << "what is free has no price";
    EXPECT_FALSE(view.buyNow->GetObject().IsActive());
    EXPECT_EQ(view.timeLeft->timeLeftLabel->color, engine::Color(1, 0, 0, 1));
    EXPECT_EQ(view.purchasesLeft->text, "3 left") << "also if somebody tries it";
    EXPECT_EQ(view.sale->transform.LocalPosition().x, 0) << "nothing stands beside it";
}

TEST_F(SpecialOffersTest, ItsTimeAndItsCallToBuyAreOnlyThereIfTheServiceSaysSo) {
    auto offer = Offer("a", R"({"Overview": {"SpecialOfferTemplate": 0}})");
    offer.Meta.Erase("Timer");
    offer.Meta.Erase("BuyNow");
    game.Schedule({offer});
    game.Play("begin special-offer");
    game.ShowMap();
    auto& view = game.Await<SpecialOfferView>();
    EXPECT_FALSE(view.timeLeft->GetObject().IsActive());
    EXPECT_FALSE(view.buyNow->GetObject().IsActive());
    EXPECT_FALSE(view.purchaseCounter->IsActive());
    EXPECT_TRUE(view.priceNew->GetObject().IsActive());
}

TEST_F(SpecialOffersTest, WhatCanBeBoughtOnceSaysSoIfTheServiceCountsIt) {
    game.Schedule({Offer("a", R"({"PurchaseCount": {"Amount": 1}})")});
    game.Seconds(1);
    game.ShowMap();
    auto& view = game.Await<SpecialOfferView>();
    EXPECT_TRUE(view.purchaseCounter->IsActive());
    EXPECT_EQ(view.purchasesLeft->text, "1 left");
}

TEST_F(SpecialOffersTest, AnOfferForCoinsIsThereAlsoIfNoStoreKnowsWhatItCostBefore) {
    game.Schedule({Offer("a", R"({"OldPrice": {"CoinPriceBeforeAsIAP": "unknown"}})")});
    game.Seconds(1);
    game.ShowMap();
    EXPECT_FALSE(game.Await<SpecialOfferView>().priceOld->GetObject().IsActive());
}

TEST_F(SpecialOffersTest, OneThatWasWrittenForOlderGamesIsThereToo) {
    auto offer = Offer("a", R"({"Overview": {"AnalyticsId": "Autumn"}})");
    offer.Meta["Rewards"] = Json::Parse(R"({"OfferEntryRewardConfig": [{"Type": "BoosterBomb", "Amount": 5}]})");
    offer.MetaVersion = 6;
    game.Schedule({offer});
    game.Seconds(1);
    game.Get<SpecialOffers>().EndAndBegin();
    const auto& live = game.Get<SpecialOffersSystemComposer>().live;
    ASSERT_EQ(game.Get<SpecialOffers>().Shown().size(), 1u) << live.missing();
    EXPECT_EQ(live.Meta("a")->Rewards.Reward.size(), 1u);
    EXPECT_EQ(live.Data("a")->PurchasesLeft, 1);
}

TEST_F(SpecialOffersTest, NobodyIsCaughtInAnOfferThatHeCanNotPay) {
    game.Schedule({Offer("a", R"({"Overview": {"ShowDismissButton": false}})")});
    game.Seconds(1);
    game.ShowMap();
    EXPECT_FALSE(game.Await<SpecialOfferView>().dismissButton->IsActive());
    game.Play("wait 1\ntap buy\nwait 2");
    EXPECT_FALSE(game.View<SpecialOfferView>());
}

TEST_F(SpecialOffersTest, WhatIsFreeCanStandBehindTheOthers) {
    game.Schedule({Offer("a", R"({"Overview": {"SpecialOfferType": 3}})"), Offer("b"), Offer("c")});
    EXPECT_EQ(PaidFirst({"a", "b", "c"}, game.Get<SpecialOffersSystemComposer>().live),
              (std::vector<std::string>{"b", "c", "a"}));
}

TEST_F(SpecialOffersTest, ItsGoodsCanBeShownAlone) {
    auto& view = SpecialOfferRewardView::Create("Autumn", game.Get<InventoryService>(),
                                                {{"Coin", 500}, {"BoosterBomb", 2}, {"BoosterRocket", 1}});
    const auto& layout = *view.GetObject().FindBelow<RewardLayout>();
    EXPECT_EQ(layout.coins->text, "500");
    EXPECT_EQ(layout.grid->GetSlotItems().size(), 2u);
}

// Whatever happens between the button and the goods: the offer may be over by then, too.
TEST_F(SpecialOffersTest, EachPaymentBringsItsGoodsOnceHoweverOftenTheGameIsKilled) {
    SeededRandom random(5);
    auto& billing = *engine::Plugin::Find("Billing");
    std::set<std::string> paid;  // orders
    On told{billing.Told, [&](const std::string& what, const Json& data) {
                if (what == "purchasePending") paid.insert(data["transactionId"].Text());
            }};
    for (int life = 0; life < 200; ++life) {
        game.Schedule({Offer(fmt::format("offer-{}", life / 3), forMoney)});
        game.Seconds(1);
        game.ShowMap();
        static constexpr const char* outcomes[] = {"paid", "paid", "twice", "lost", "later", "cancelled"};
        billing.Script("purchase", {.answer = Json(outcomes[random.Range(0, std::ssize(outcomes))])});
        Fiber sale(game.Get<SpecialOffers>().Open(fmt::format("offer-{}", life / 3),
                                                  game.Get<views::IViewPresentation>(), "Test"));
        game.Play("tap buy");
        game.Frames(random.Range(1, 260));
        sale.Terminate();
        game.Kill();
        Begin();
    }
    game.Seconds(70);  // the last one that was to be paid later
    billing.Call("fetchPurchases");
    game.Seconds(1);
    EXPECT_GT(paid.size(), 60u);
    EXPECT_EQ(Bombs(), 5 * std::ssize(paid));
}

}  // namespace features::offers
