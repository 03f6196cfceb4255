#include "game/features/offers/consecutive-offers/ConsecutiveOffers.h"

#include "engine/assets/Resources.h"
#include "engine/device/Plugin.h"
#include "game/analytics/Analytics.h"
#include "game/backend/LiveContent.h"
#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/shop/store/Store.h"
#include "game/features/shop/store/TestPrices.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Random.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::offers {

static ConsecutiveOfferMetaData Chain(const char* look, int offers) {
    ConsecutiveOfferMetaData chain;
    chain.Overview.ConsecutiveOfferTemplate = look;
    for (int i = 0; i < offers; ++i)
        chain.Offers.push_back({.AnalyticsId = std::string(1, static_cast<char>('a' + i))});
    return chain;
}

TEST(ConsecutiveOffersTest, OneOffersTheNextUnlessAllCanBeHadAtOnce) {
    struct Case {
        const char *what, *look;
        bool allFromStart;
        std::vector<std::string> bought;
        std::string statuses;  // Locked, Active, Purchased
        bool hasMore = true;
    };
    for (auto& [what, look, allFromStart, bought, expected, hasMore] :
         std::vector<Case>{{"new", "ThreeOffers", false, {}, "ALL"},
                           {"one bought", "ThreeOffers", false, {"a"}, "PAL"},
                           {"all bought", "ThreeOffers", false, {"a", "b", "c"}, "PPP", false},
                           {"in any order", "ThreeOffers", true, {"c"}, "AAP"},
                           {"all at once", "ThreeOffersPlusBuyAll", true, {}, "AAAA"},
                           {"the price for all is gone", "ThreeOffersPlusBuyAll", true, {"b"}, "APAL"},
                           {"all three", "ThreeOffersPlusBuyAll", true, {"a", "b", "c"}, "PPPL", false},
                           {"all were bought at once", "ThreeOffersPlusBuyAll", true, {"d"}, "AAAL", false}}) {
        auto chain = Chain(look, ChainTemplate::Find(look)->offers);
        chain.Overview.AllAvailableFromStart = allFromStart;
        std::string statuses;
        for (auto status : StatusesOf(chain, bought)) statuses += "LAP"[static_cast<int>(status)];
        EXPECT_EQ(statuses, expected) << what;
        EXPECT_EQ(HasMoreOffers(chain, bought), hasMore) << what;
    }
}

class ChainInGameTest : public testing::Test {
protected:
    ChainInGameTest() { Begin(); }
    void Begin() {
        game.Get<ConsecutiveOffersSystemBuilder>();
        game.Configure(R"({"IAPConfig": {"InAppProducts": [{"Identifier": "offer199", "Price": 1.99}]},
                           "ConsecutiveOffersConfig": {"MaxPrizeShownCount": 1000},
                           "SpecialOffersConfig": {"GlobalCooldown": 0}})");
        game.Get<store::StoreSystem>();
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(30);
        game.Get<Prizes>().Register([this](const std::string& id) -> std::optional<Prize> {
            if ((id != "Fox" && id != "Rabbit") || !haveFiguresCome) return std::nullopt;
            return Prize{.id = id,
                         .model = engine::Resources::Load<engine::Template>("Figures/" + id),
                         .idle = "Idle",
                         .isOwned = Amount(id.c_str()) > hadBefore};
        });
        game.Seconds(1);
    }
    // Two for money and a great prize.
    static backend::FeatureDTO Offer(const std::string& id, const char* prizes = R"([{"identifier": "Fox"}])",
                                     bool isAllFromStart = true) {
        Json meta =
            Json::Parse(R"({"overview": {"analyticsId": "Friend", "ConsecutiveOfferTemplate": "TwoOffersPlusPrize",
                                                 "allAvailableFromStart": true},
            "offers": [{"analyticsId": "a", "iapIdentifier": "offer199", "reward": [{"Type": "BoosterBomb", "Amount": 1}]},
                       {"analyticsId": "b", "iapIdentifier": "offer199", "reward": [{"Type": "BoosterBomb", "Amount": 1}]}]})");
        meta["template"]["prize"]["finalPrizes"] = Json::Parse(prizes);
        meta["overview"]["allAvailableFromStart"] = isAllFromStart;
        return {.Id = id, .Type = "consecutive-offer", .Meta = meta, .MetaVersion = 9};
    }
    // So many bombs, one after the other or all at once, each for so many coins.
    static backend::FeatureDTO ForCoins(const char* look, int bombs, const char* coins) {
        auto chain = Offer("chain", "[]");
        chain.Meta["overview"]["ConsecutiveOfferTemplate"] = look;
        Json::Array parts;
        for (int i = 0; i < bombs; ++i) {
            Json offer = Json::Parse(R"({"specialOfferType": 1, "reward": [{"Type": "BoosterBomb", "Amount": 1}]})");
            offer["analyticsId"] = std::to_string(i);
            offer["coinOrStarPrice"] = coins;
            parts.push_back(std::move(offer));
        }
        chain.Meta["offers"] = std::move(parts);
        return chain;
    }
    // The service changes the chain while the player looks at it.
    void PlayWhileItChanges(backend::FeatureDTO from, backend::FeatureDTO to, const char* script) {
        game.Schedule({std::move(from)});
        game.ShowMap();
        game.Await<ConsecutiveOfferView>();
        game.Schedule({std::move(to)});
        game.Play(script);
    }
    int Amount(const char* item) { return game.Get<InventoryService>().GetAmount(item); }
    engine::Plugin& billing = *engine::Plugin::Find("Billing");
    int hadBefore = 0;
    bool haveFiguresCome = true;
    TestGame game;
};

TEST_F(ChainInGameTest, ThePrizeComesWithTheLastGoodsAlsoIfTheyArePaidLaterThanTheOthers) {
    game.Schedule({Offer("chain")});
    game.ShowMap();
    const auto& view = game.Await<ConsecutiveOfferView>();
    TellPrice(game.Get<store::Store>().products, "offer199", "$3");
    EXPECT_EQ(view.offers[1]->price->text, "$3");
    billing.Script("purchase", {.answer = "later"});
    game.Play("wait 1\ntap offer1/buy\nwait 3");
    game.Await<views::BasicDialogView>().Button0Clicked();
    game.Seconds(1);
    billing.Script("purchase", {.answer = "paid"});
    game.Play("tap offer2/buy\nwait 5");
    EXPECT_EQ(Amount("BoosterBomb"), 1);
    EXPECT_EQ(Amount("Fox"), 0);
    game.Seconds(60);
    EXPECT_EQ(Amount("BoosterBomb"), 2);
    EXPECT_EQ(Amount("Fox"), 1);
    EXPECT_TRUE(game.Get<ConsecutiveOffers>().Shown().empty());
    EXPECT_FALSE(game.View<ConsecutiveOfferView>()) << "else he would pay for it once more";
    game.Play("dismiss BasicRewardView");
    game.Await<FinalPrizeView>();
}

TEST_F(ChainInGameTest, WhoPaysLaterForWhatHasBecomeTheLastOneIsNotAskedToPayTwice) {
    game.Schedule({Offer("chain")});
    game.ShowMap();
    game.Await<ConsecutiveOfferView>();
    billing.Script("purchase", {.answer = "later"});
    game.Play("wait 1\ntap offer1/buy\nwait 3");
    game.Await<views::BasicDialogView>().Button0Clicked();
    game.Seconds(1);
    billing.Script("purchase", {.answer = "paid"});
    game.Play("tap offer2/buy\nuntil BasicRewardView\ndismiss BasicRewardView\nwait 1\ntap offer1/buy\nwait 3");
    EXPECT_EQ(Amount("BoosterBomb"), 1) << "the prize comes with it by now, and it is the same offer";
    game.Await<views::BasicDialogView>().Button0Clicked();
    game.Seconds(60);
    EXPECT_EQ(Amount("BoosterBomb"), 2);
    EXPECT_EQ(Amount("Fox"), 1);
}

TEST_F(ChainInGameTest, WhoIsHelpedPastTheLastOfferHasThePrize) {
    game.Schedule({Offer("chain", R"([{"identifier": "Fox"}])", false)});
    game.Get<ConsecutiveOffers>().EndAndBegin();
    for (int offer = 0; offer < 2; ++offer) game.Get<ConsecutiveOffers>().UnlockNext();
    EXPECT_EQ(Amount("Fox"), 1);
    EXPECT_TRUE(game.Get<ConsecutiveOffers>().Shown().empty());

    for (int start = 0; start < 3; ++start) {
        game.ShowMap();
        game.Seconds(5);
        const auto welcome = game.View<FinalPrizeView>();
        EXPECT_EQ(static_cast<bool>(welcome), start < 2);
        if (start == 1) welcome->Closed.Raise();  // at first he closes the game in the middle of it
        game.Seconds(1);
        game.Kill();
        Begin();
    }
}

TEST_F(ChainInGameTest, WhatIsLockedNamesTheOfferThatLeadsToIt) {
    auto chain = Offer("chain", "[]", false);
    chain.Meta["overview"]["ConsecutiveOfferTemplate"] = "ThreeOffers";
    chain.Meta["offers"] = Json::Parse(R"([
        {"analyticsId": "a", "iapIdentifier": "offer199", "reward": [{"Type": "BoosterBomb", "Amount": 1}]},
        {"analyticsId": "b", "specialOfferType": 3, "priceReduction": "50", "availableFromStart": true,
         "reward": [{"Type": "Coin", "Amount": 1}]},
        {"analyticsId": "c", "iapIdentifier": "offer199", "reward": [{"Type": "BoosterBomb", "Amount": 1}]}])");
    game.Schedule({chain});
    game.ShowMap();
    auto& view = game.Await<ConsecutiveOfferView>();
    EXPECT_FALSE(view.offers[1]->discountSticker->IsActive()) << "what is free can't be cheaper";
    EXPECT_EQ(view.offers[1]->rewards->GetSlotRewardItem("Coin")->label->text, "1") << "without an x";
    const auto breathes = [](auto& offer) {
        return offer->buyButton->template Get<views::AnimatedButton>()->constantWobble;
    };
    EXPECT_TRUE(breathes(view.offers[1]));
    EXPECT_FALSE(breathes(view.offers[2])) << "it is locked";
    game.Play("wait 1\ntap offer3/buy");
    EXPECT_EQ(view.offers[2]->lockedHintLabel->text, "Claim the active offer to unlock the next one");
    game.Play("wait 0.5\nhold offer3/buy\nwait 0.5");
    EXPECT_FALSE(view.offers[2]->lockedHint->IsOpen()) << "a slow tap closes its bubble";
    game.Play("tap offer2/buy\nuntil BasicRewardView\nwait 1");
    const Handle<ConsecutiveOfferView> next = game.View<ConsecutiveOfferView>();
    ASSERT_TRUE(next) << "below what he has bought, and not after a look at the map";
    EXPECT_TRUE(next->offers[2]->grayOverlay->IsActive());
    game.Play("dismiss BasicRewardView\nwait 2");
    EXPECT_FALSE(next->offers[2]->grayOverlay->IsActive()) << "it opens before his eyes";
}

TEST_F(ChainInGameTest, AnOfferThatHisOtherPhoneHasBoughtWhileHeWasGettingCoinsCostsNothing) {
    auto chain = Offer("chain", "[]", false);
    chain.Meta["overview"]["ConsecutiveOfferTemplate"] = "TwoOffers";
    chain.Meta["offers"] = Json::Parse(R"([
        {"analyticsId": "a", "specialOfferType": 1, "coinOrStarPrice": "50", "reward": [{"Type": "BoosterBomb", "Amount": 1}]},
        {"analyticsId": "b", "specialOfferType": 1, "coinOrStarPrice": "90", "reward": [{"Type": "BoosterBomb", "Amount": 1}]}])");
    game.Schedule({chain});
    game.ShowMap();
    game.Get<economy::PurchasingSystem>().coins.TryGetMore = [this](int) {
        game.Get<InventoryService>().Add("Coin", 1000, {});
        game.Get<ConsecutiveOffersSystemBuilder>().live.Data("chain")->PurchasedOffers = {"a"};
        return FiberHelper::Wait(0);
    };
    game.Await<ConsecutiveOfferView>();
    game.Play("wait 1\ntap offer1/buy\nwait 3");
    EXPECT_EQ(Amount("Coin"), 1000);
    game.Play("tap offer2/buy\nwait 3");  // it shows what is next
    EXPECT_EQ(Amount("Coin"), 910);
}

TEST_F(ChainInGameTest, WhoHasBoughtAllOnTwoPhonesHasThePrize) {
    game.Schedule({Offer("chain"), Offer("other", R"([{"identifier": "Rabbit"}])")});
    game.ShowMap();
    game.Await<ConsecutiveOfferView>();
    game.Get<ConsecutiveOffers>().EndAndBegin();
    auto& live = game.Get<ConsecutiveOffersSystemBuilder>().live;
    ASSERT_EQ(live.IdsOn().size(), 2);
    for (auto& id : live.IdsOn()) live.Data(id)->PurchasedOffers = {"b", "a"};
    live.Changed.Raise();
    const Handle first = &game.Await<FinalPrizeView>();
    EXPECT_EQ(Amount("Fox"), 1);
    EXPECT_EQ(Amount("Rabbit"), 1);
    EXPECT_TRUE(game.Get<ConsecutiveOffers>().Shown().empty());
    first->Closed.Raise();
    game.Seconds(2);
    EXPECT_FALSE(first);
    EXPECT_TRUE(game.View<FinalPrizeView>()) << "each is welcomed";
}

TEST_F(ChainInGameTest, APrizeWhoseFigureHasYetToArriveIsHisAndIsShownLater) {
    game.Schedule({Offer("chain")});
    game.Get<ConsecutiveOffers>().EndAndBegin();
    haveFiguresCome = false;
    EXPECT_TRUE(game.Get<ConsecutiveOffers>().Shown().empty()) << "nobody sees what he is promised";
    auto& live = game.Get<ConsecutiveOffersSystemBuilder>().live;
    live.Data("chain")->PurchasedOffers = {"a", "b"};  // one on each phone
    live.Changed.Raise();
    EXPECT_TRUE(live.IdsOn().empty());
    EXPECT_EQ(Amount("Fox"), 1);
    game.ShowMap();
    game.Seconds(2);
    haveFiguresCome = true;
    game.Kill();
    Begin();
    game.ShowMap();
    game.Await<FinalPrizeView>();
}

TEST_F(ChainInGameTest, TheConsoleSaysWhatIsWrongWithAPrize) {
    game.Get<InventoryService>().Add("Rabbit", 1, {});
    for (auto [prizes, problem] :
         {std::pair("[]", "No prize configured for template with final prize"),
          {R"([{"identifier": "Fix"}, {"identifier": "Rabbit"}])", "Configured=(Fix)"},
          {R"([{"identifier": "Rabbit"}])", "Final prize is already unlocked. Prize=(Rabbit)"}}) {
        game.Schedule({Offer("chain", prizes)});
        const std::string said = game.Get<ConsecutiveOffersSystemBuilder>().live.missing();
        EXPECT_TRUE(said.contains(problem)) << said;
    }
    haveFiguresCome = false;
    game.Schedule({Offer("chain")});
    const std::string said = game.Get<ConsecutiveOffersSystemBuilder>().live.missing();
    EXPECT_TRUE(said.contains("No prize asset Fox available")) << said;
}

TEST_F(ChainInGameTest, OneThatWasWrittenForOlderGamesIsThereToo) {
    auto chain = Offer("chain");
    chain.Meta["template"] = Json();
    chain.Meta["overview"] =
        Json::Parse(R"({"analyticsId": "Friend", "ConsecutiveOfferTemplate": "TwoOffersPlusPrize"})");
    chain.Meta["prize"]["prizeIdentifier"] = "Fox";
    chain.MetaVersion = 4;
    game.Schedule({chain});
    game.Get<ConsecutiveOffers>().EndAndBegin();
    const auto& live = game.Get<ConsecutiveOffersSystemBuilder>().live;
    ASSERT_EQ(game.Get<ConsecutiveOffers>().Shown().size(), 1u) << live.missing();
    EXPECT_EQ(live.Data("chain")->FinalPrize, "Fox");
    EXPECT_FALSE(live.Meta("chain")->Overview.AllAvailableFromStart);
}

TEST_F(ChainInGameTest, TheConsoleNamesAllThatIsWrongWithAChain) {
    auto chain = Offer("chain", "[]");
    chain.Meta["overview"]["ConsecutiveOfferTemplate"] = "ThreeOffersPlusPrize";
    chain.Meta["offers"] = Json::Parse(R"([
        {"analyticsId": "a", "specialOfferType": 2, "coinOrStarPrice": "9999999999", "reward": [{"Type": "Coin", "Amount": 1}]},
        {"analyticsId": "a", "specialOfferType": 1, "coinOrStarPrice": "-5"}])");
    game.Schedule({chain});
    EXPECT_EQ(game.Get<ConsecutiveOffersSystemBuilder>().live.missing(),
              "chain: SubOffer #0 a = (9999999999) is no price , SubOffer #1 a = Coin price should not be negative , "
              "No rewards , Duplicated AnalyticId=(a) , No prize configured for template with final prize. "
              "Template=(ThreeOffersPlusPrize) , Wrong number of offers configured. Expected=(3); Configured=(2)  ");
}

TEST_F(ChainInGameTest, ItCostsWhatItsButtonSaysAlsoIfTheServiceChangesThePriceMeanwhile) {
    game.Get<InventoryService>().Add(InventoryItem::Coin, 1000, {});
    PlayWhileItChanges(ForCoins("TwoOffers", 2, "100"), ForCoins("TwoOffers", 2, "700"),
                       "wait 1\ntap offer1/buy\nwait 2");
    EXPECT_EQ(Amount(InventoryItem::Coin), 900);
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("specialOfferBuyPurchased"))["CoinPrice"].Int(), 100);
}

TEST_F(ChainInGameTest, OneThatTheServiceHasSpoiltMeanwhileDoesNotOpenAgain) {
    PlayWhileItChanges(ForCoins("ThreeOffers", 3, "0"), ForCoins("ThreeOffers", 2, "0"),
                       "wait 1\ntap offer1/buy\nuntil BasicRewardView\ndismiss BasicRewardView\nwait 2");
    EXPECT_EQ(Amount("BoosterBomb"), 1);
    EXPECT_FALSE(game.View<ConsecutiveOfferView>());
}

TEST_F(ChainInGameTest, AnOfferThatTheServiceTakesAwayWhileHeLooksIsNotSold) {
    game.Get<InventoryService>().Add(InventoryItem::Coin, 100, {});
    PlayWhileItChanges(ForCoins("ThreeOffers", 3, "10"), ForCoins("TwoOffers", 2, "10"),
                       "wait 1\ntap offer3/buy\nwait 2");
    EXPECT_EQ(Amount(InventoryItem::Coin), 100);
    EXPECT_EQ(game.Await<ConsecutiveOfferView>().offers.size(), 2u) << "it shows what there is";
}

TEST_F(ChainInGameTest, AllAtOnceNamesNoPriceAnyMoreToWhoHasBoughtOne) {
    game.Schedule({ForCoins("ThreeOffersPlusBuyAll", 4, "")});
    game.ShowMap();
    const auto priceOfAll = [this] {
        const auto& all = *game.Await<ConsecutiveOfferView>().offers.back();
        return all.price->GetObject().IsActiveInHierarchy() ? all.price->text : "";
    };
    EXPECT_EQ(priceOfAll(), "Buy all [C] 0");
    game.Play("wait 1\ntap offer1/buy\nuntil BasicRewardView\ndismiss BasicRewardView\nwait 2");
    EXPECT_EQ(priceOfAll(), "");
}

TEST_F(ChainInGameTest, PromisesThePrizeThatHeSawLeastOftenAndDoesNotHave) {
    const char* both = R"([{"identifier": "Fox"}, {"identifier": "Rabbit"}, {"identifier": "Dragon"}])";
    std::string promised;
    On told{game.Get<analytics::IAnalytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                if (event.Name == "consecutiveOfferPrizeInfo") promised += event.Parameters["PrizeId"].Text() + " ";
            }};
    for (int i = 0; i < 4; ++i) {
        if (i == 3) game.Get<InventoryService>().Add("Rabbit", 1, {});
        game.Schedule({Offer(std::to_string(i), both)});
        game.Get<ConsecutiveOffers>().EndAndBegin();
    }
    EXPECT_EQ(promised, "Fox Rabbit Fox Fox ");
    game.Schedule({Offer("alone")});
    game.Get<ConsecutiveOffers>().EndAndBegin();
    EXPECT_EQ(game.Get<ConsecutiveOffersSystemBuilder>().live.Always().PrizesShown.at("Fox"), 3)
        << "one that stands alone was not chosen";
}

TEST_F(ChainInGameTest, WhoWinsThePrizeElsewhereMeanwhileIsPromisedAnother) {
    game.Schedule({Offer("chain", R"([{"identifier": "Fox"}, {"identifier": "Rabbit"}])")});
    game.Get<ConsecutiveOffers>().EndAndBegin();
    auto& promised = game.Get<ConsecutiveOffersSystemBuilder>().live.Data("chain")->FinalPrize;
    EXPECT_EQ(promised, "Fox");
    game.Get<InventoryService>().Add("Fox", 1, {});
    game.ShowMap();
    game.Await<ConsecutiveOfferView>();
    EXPECT_EQ(promised, "Rabbit");
}

TEST_F(ChainInGameTest, WhoHasAllPrizesByTheEndGetsCoins) {
    game.Schedule({Offer("chain")});
    game.Get<ConsecutiveOffers>().EndAndBegin();
    game.Get<InventoryService>().Add("Fox", 1, {});
    game.Get<InventoryService>().CoinsInstead = [](auto& item) { return item == "Fox" ? 500 : 0; };
    game.ShowMap();
    EXPECT_EQ(game.Await<ConsecutiveOfferView>().prizeDescription->text, "x500");
    for (const char* offer : {"offer1", "offer2"})
        game.Play(fmt::format("tap {}/buy\nwait 3\ndismiss BasicRewardView(Clone)/touch\nwait 2", offer));
    EXPECT_EQ(Amount("Coin"), 500);
    EXPECT_FALSE(game.View<FinalPrizeView>());
}

// Whatever happens between the buttons and the goods.
TEST_F(ChainInGameTest, WhoHasPaidForAllHasAllOnceHoweverOftenTheGameIsKilled) {
    SeededRandom random(3);
    std::set<std::string> paid;
    On told{billing.Told, [&](const std::string& what, const Json& data) {
                if (what == "purchasePending") paid.insert(data["transactionId"].Text());
            }};
    for (int life = 0; life < 60; ++life) {
        if (Amount("Fox") > hadBefore) ++hadBefore;  // he wants another one
        const std::string id = fmt::format("chain-{}", hadBefore);
        game.Schedule({Offer(id)});
        game.ShowMap();
        static constexpr const char* outcomes[] = {"paid", "twice", "lost"};
        billing.Script("purchase", {.answer = Json(outcomes[random.Range(0, std::ssize(outcomes))])});
        game.Seconds(2);
        if (auto welcome = game.View<FinalPrizeView>()) {
            welcome->Closed.Raise();
            game.Seconds(2);
        }
        if (auto view = game.View<ConsecutiveOfferView>()) {  // else the last goods have just come
            const int part = view->offers[0]->buyButton->IsActiveInHierarchy() ? 1 : 2;
            game.Play(fmt::format("tap offer{}/buy", part));
            game.Frames(random.Range(1, 200));
        }
        game.Kill();
        Begin();
    }
    game.Seconds(70);
    EXPECT_GT(hadBefore, 8);
    EXPECT_EQ(Amount("BoosterBomb"), std::ssize(paid));
    EXPECT_EQ(Amount("Fox"), hadBefore + (Amount("Fox") > hadBefore));
}

TEST_F(ChainInGameTest, APrizeThatTheServiceAddsMeanwhileIsPromisedAndGiven) {
    game.Schedule({ForCoins("TwoOffers", 2, "")});
    game.Get<ConsecutiveOffers>().EndAndBegin();
    auto withPrize = ForCoins("TwoOffersPlusPrize", 2, "");
    withPrize.Meta["template"]["prize"]["finalPrizes"] =
        Json::Parse(R"([{"identifier": "Fox"}, {"identifier": "Rabbit"}])");
    game.Schedule({withPrize});
    game.ShowMap();
    for (const char* offer : {"offer1", "offer2"})
        game.Play(
            fmt::format("until ConsecutiveOfferView_Friend\nwait 1\ntap {}/buy\nuntil BasicRewardView\n"
                        "dismiss BasicRewardView\nwait 1",
                        offer));
    game.Await<FinalPrizeView>();
    EXPECT_EQ(Amount("Fox") + Amount("Rabbit"), 1);
}

TEST_F(ChainInGameTest, APrizeWithoutAPictureOfItsOwnHasTheChains) {
    auto chain = Offer("chain");
    chain.Meta["template"]["noPrize"]["textureURL"] = "https://nowhere.invalid/chain.png";
    game.Schedule({chain});
    EXPECT_EQ(game.Get<ConsecutiveOffersSystemBuilder>().live.missing(), "chain: Prerequisites Not Resolved  ");
}

}  // namespace features::offers
