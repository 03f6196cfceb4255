#include "game/features/offers/piggy-bank/PiggyBankSystem.h"

#include "engine/assets/Bundle.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/WebRequest.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/composition/LifeCycle.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/BundleDatabases.h"
#include "game/economy/Inventory.h"
#include "game/feature/BoughtItems.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/shop/store/Store.h"
#include "game/features/shop/store/TestPrices.h"
#include "game/home/HomeScreen.h"
#include "game/persistence/UserSettings.h"
#include "game/ui/Label.h"
#include "game/views/SharedViews.h"

namespace features::piggy_bank {

class PiggyBankTest : public testing::Test {
protected:
    PiggyBankTest() { Begin(); }
    void Begin(int capacity = 1000) {
        Configure(capacity);
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(9);
        game.Get<FeatureManager>();
        game.Get<store::StoreSystem>();
        game.backend.ServerTimeUpdated.Raise(static_cast<int>(game.Now()));
        feature = &game.Get<PiggyBankSystem>();
        bank = &feature->piggyBank;
        game.Seconds(1);
    }
    void Configure(int capacity) {
        game.Configure(fmt::format(R"({{"PiggyBankConfig": {{"Enabled": true, "LevelRequired": 8, "CoinsMultiplier": 3,
            "MinCoinsRequiredForPaidOpening": 300, "MaxCoinCapacity": {}, "InAppPurchaseIdentifier": "pig",
            "NumberOfTimesToShowPopupAfterFullNormallyBeforeIntroducingAdditionalDelay": 1,
            "AdditionalDelayInHoursBetweenPopupShowAfterFull": 24}},
            "IAPConfig": {{"InAppProducts": [{{"Identifier": "pig", "Price": 2.99}}]}},
            "Placements": {{"MapIdle": {{"Skippable": [{{"ID": "PiggyBankPopups", "Enabled": true}}]}}}}}})",
                                   capacity));
    }
    bool ShowsItself() {
        Fiber comesBack;
        if (game.Get<FlowStack>().IsFlowInStack<home::MainMapState>())
            comesBack.Start(game.Get<FullScreenManager>().ChangeToSameScreen());
        game.ShowMap();
        game.Seconds(2);
        auto view = game.View<PiggyBankView>();
        if (!view) return false;
        view->DismissClicked.Raise();
        game.Seconds(1);
        return true;
    }
    int Coins() { return game.Get<InventoryService>().Coins(); }
    const Json& Told(const char* event) { return *game.Get<analytics::Analytics>().Last(event); }

    TestGame game;
    PiggyBankSystem* feature;
    PiggyBank* bank;
};

TEST(PiggyBankAssetsTest, TheGamesOwnServesForANewerBundleThatLacksWhatTheCodeNeeds) {
    std::string view;
    const auto site = engine::WebRequest::Serve("https://content.garden/garden/Newer", [&](auto&) {
        const std::string file = engine::Files::DataFolder() + "/newer";
        engine::PackBundle(file, {{"UI/Button.view", view}});
        return engine::WebAnswer{.body = engine::Files::Read(file).value()};
    });
    for (auto [text, isUsable] : {std::pair("object a +PiggyBankMapButton coinsLabel=/b\n    text b \"1\"", true),
                                  {"object a +PiggyBankMapButton coinsLabel=/b unheardOf=3\n    text b \"1\"", true},
                                  {"object a +PiggyBankMapButton +Unheard coinsLabel=/b\n    text b \"1\"", false},
                                  {"object a +PiggyBankMapButton\n    text b \"1\"", false},
                                  {"object a +PiggyBankMapButton coinsLabel=/c\n    text b \"1\"", false}}) {
        view = text;
        TestGame game;
        content::AssetBundleUrlDatabase newer;
        const content::AssetIdentifier identifier{"PiggyBankAssets", {}};
        newer.entries = {{.AssetId = identifier.GetHashCode(), .Filename = "Newer.assetbundle"}};
        game.Get<content::UrlDatabaseRegistry>().RegisterDatabase(newer);
        FeatureBundle assets{game.Get<content::DownloadRequestFactory>(),
                             game.Get<composition::ApplicationLifeCycleEvents>(), identifier.id};
        assets.StartDownload();
        game.Seconds(1);
        ASSERT_TRUE(assets.AreAssetsReady()) << text;
        EXPECT_EQ(assets.Load<engine::Template>("UI/Button") != nullptr, isUsable) << text;
    }
}

// Players' games rely on it, and do not look themselves; this goes for the bundles of all features.
TEST(PiggyBankAssetsTest, WhatIsMadeWithTheGameFitsIt) {
    TestGame game;
    int count = 0;
    for (auto& entry : game.Get<content::UrlDatabaseRegistry>().Entries()) {
        const auto bundle = engine::Bundle::Open(engine::Files::AssetFolder() + "/fetched/" + entry.Filename);
        if (!bundle) continue;  // it comes with the game
        std::optional<std::string> problem;
        Fiber look([&](this auto) -> Routine<> { problem = co_await WhyUnusable(bundle, {}); }());
        while (!problem) game.Frames(1);
        EXPECT_EQ(*problem, "") << entry.Filename;
        ++count;
    }
    EXPECT_GT(count, 10);
}

TEST_F(PiggyBankTest, ItShowsItselfWithItsFirstCoins) {
    EXPECT_FALSE(ShowsItself());
    EXPECT_FALSE(feature->button.Live());
    game.Get<levelplay::LevelResults>().LevelDecided.Raise(
        {.EndState = levelplay::LevelEndState::Completed, .Coins = 40});
    EXPECT_EQ(bank->Coins(), 120);
    EXPECT_TRUE(ShowsItself());
    game.Seconds(1);
    EXPECT_TRUE(feature->button.Live());
    EXPECT_FALSE(game.View<PiggyBankTutorialView>()) << "that is for who asks";
}

TEST_F(PiggyBankTest, ItHoldsNoMoreThanItsCapacity) {
    bank->MarkTutorialCompleted();
    std::string heard;
    On updated{bank->CoinsUpdated, [&](int coins) { heard += fmt::format("={} ", coins); }};
    On status{bank->StatusUpdated, [&](auto now) { heard += fmt::format("s{} ", int(now)); }};
    On added{bank->CoinsAdded, [&](int coins) { heard += fmt::format("+{} ", coins); }};
    for (int coins : {0, -5, 299, 1, 650, 120, 30}) bank->AddCoins(coins);
    EXPECT_EQ(heard, "=299 +299 =300 s1 +1 =950 +650 =1000 s2 +50 +0 ");
    EXPECT_EQ(Told("vaultCoinsAdded")["TotalAmount"].Int(), 1000);
    heard.clear();
    Configure(800);
    bank->AddCoins(10);
    EXPECT_EQ(heard, "=800 +-200 ");
}

TEST_F(PiggyBankTest, AnEmptyOneIsNotForSaleAlsoIfTheSettingsAskForNoCoins) {
    bank->MarkTutorialCompleted();
    game.Configure(R"({"PiggyBankConfig": {"Enabled": true, "InAppPurchaseIdentifier": "pig"}})");
    bank->UpdateStatus();
    EXPECT_FALSE(bank->IsReadyToOpen());
    EXPECT_FALSE(ShowsItself());
}

TEST_F(PiggyBankTest, ItIsPaidOutOnceForEachPurchase) {
    engine::Phone::Get().locale = "en_US";
    bank->MarkTutorialCompleted();
    bank->AddCoins(450);
    const std::string vault = bank->state->CurrentVaultId;
    game.ShowMap();
    auto& view = game.Await<PiggyBankView>();
    EXPECT_EQ(view.purchaseButton->Title(), "Purchase $2.99");
    game.Seconds(0.8f);
    EXPECT_GT(view.progressBar->fillAmount, 0) << "it fills as they fall in";
    game.Seconds(4);
    EXPECT_EQ(view.collectedCoinsLabel->text, "450") << "they have fallen in";
    TellPrice(game.Get<store::Store>().products, "pig", "$3");
    EXPECT_EQ(view.purchaseButton->Title(), "Purchase $3");
    view.PurchaseClicked.Raise();
    view.PurchaseClicked.Raise();
    view.DismissClicked.Raise();  // he has paid already
    game.Seconds(8);
    EXPECT_EQ(Coins(), 450);
    EXPECT_EQ(bank->Coins(), 0);
    EXPECT_EQ(game.Get<store::Store>().user->Bought.at(0).Items, (std::vector<GameItem>{{"Inventory", "Coin", 450}}))
        << "he gets them again with an older progress";
    EXPECT_EQ(Told("vaultCoinsClaimed")["VaultId"].Text(), vault);
    EXPECT_NE(bank->state->CurrentVaultId, vault);
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount("Coin"), 450);
    game.Away(60);
    Begin();
    EXPECT_EQ(Coins(), 450);
}

TEST_F(PiggyBankTest, WhoTapsTooEarlyIsToldWhenItOpensUntilHisNextTap) {
    bank->MarkTutorialCompleted();
    bank->AddCoins(150);
    game.ShowMap();
    game.Play(
        "tap PiggyBankMapButton\nuntil PiggyBankView\nwait 3\ntap PiggyBankView(Clone)/event/close\n"
        "gone PiggyBankView\ntap PiggyBankMapButton\nuntil PiggyBankView");
    auto& view = game.Await<PiggyBankView>();
    EXPECT_LT(view.progressBar->fillAmount, 0.2f) << "it grows at each visit";
    game.Play("wait 1\ntap PiggyBankView(Clone)/event/buy\nwait 0.5");
    EXPECT_FLOAT_EQ(view.progressBar->fillAmount, 0.25f);
    EXPECT_TRUE(view.notAvailableSpeechBubble->IsOpen());
    game.Play("tap 0.5 0.5\nwait 0.5");
    EXPECT_FALSE(view.notAvailableSpeechBubble->IsOpen());
}

TEST_F(PiggyBankTest, ItNamesNoPriceBeforeTheStoreHasToldOne) {
    bank->MarkTutorialCompleted();
    bank->AddCoins(450);
    game.Frames(1);
    engine::Plugin::Find("Billing")->Script("connect", {.delay = 10'000});
    game.Kill();
    Begin();
    game.ShowMap();
    EXPECT_EQ(game.Await<PiggyBankView>().purchaseButton->Title(), "Purchase");
}

TEST_F(PiggyBankTest, WhatHisOtherPhoneHasBoughtIsNoLongerForSaleHere) {
    bank->MarkTutorialCompleted();
    bank->AddCoins(450);
    game.ShowMap();
    auto& view = game.Await<PiggyBankView>();
    game.Seconds(4);
    bank->state->CollectedCoins = 0;
    game.Get<FeatureManager>().OnFeaturesMerged.Raise();
    game.Seconds(1);
    EXPECT_EQ(view.collectedCoinsLabel->text, "0");
}

TEST_F(PiggyBankTest, ItShowsItselfForWhatHisOtherPhoneHasPutInAndNotOnceThatIsBought) {
    bank->MarkTutorialCompleted();
    for (const int coins : {1000, 0}) {
        if (coins == 0) bank->AddCoins(1000), bank->SetPiggyBankPopupLimit({});  // it was about to show itself
        bank->state->CollectedCoins = coins;
        game.Get<FeatureManager>().OnFeaturesMerged.Raise();
        EXPECT_EQ(ShowsItself(), coins > 0);
    }
}

TEST(PiggyBankMergeTest, AVaultThatWasPaidForStaysEmptyOnHisOtherPhone) {
    struct Case {
        int here;
        const char* vaultHere;
        int there;
        const char* vaultThere;
        int coins;
        const char* vault;
    };
    const PiggyBankPersistableState last{.CollectedCoins = 450, .CurrentVaultId = "old"};
    for (auto& one : {Case{480, "old", 0, "new", 30, "new"}, Case{0, "new", 480, "old", 30, "new"},
                      Case{0, "new", 0, "newer", 0, "newer"}, Case{460, "old", 480, "old", 480, "old"}}) {
        PiggyBankPersistableState here{.CollectedCoins = one.here, .CurrentVaultId = one.vaultHere};
        here.MergeFromOther({.CollectedCoins = one.there, .CurrentVaultId = one.vaultThere}, &last);
        EXPECT_EQ(here.CollectedCoins, one.coins) << one.here;
        EXPECT_EQ(here.CurrentVaultId, one.vault) << one.here;
    }
}

TEST_F(PiggyBankTest, WhoPaysLaterPaysForOneVault) {
    bank->MarkTutorialCompleted();
    bank->AddCoins(450);
    game.ShowMap();
    auto& billing = *engine::Plugin::Find("Billing");
    int orders = 0;
    On told{billing.Told, [&](const std::string& what, const Json&) { orders += what == "purchasePending"; }};
    billing.Script("purchase", {.answer = "later"});
    auto& view = game.Await<PiggyBankView>();
    for (int tap = 0; tap < 2; ++tap) {
        view.PurchaseClicked.Raise();
        game.Await<views::BasicDialogView>().Button0Clicked();
        game.Seconds(1);
    }
    bank->Claim("UserSupport");  // the team has been kind
    EXPECT_EQ(Coins(), 450);
    bank->AddCoins(300);
    view.PurchaseClicked.Raise();  // he has forgotten, and still reads that it will come
    game.Await<views::BasicDialogView>();
    game.Seconds(70);
    EXPECT_EQ(orders, 1);
    EXPECT_FALSE(engine::Scene::Find("BasicRewardView(Clone)")) << "he would see them twice";
    EXPECT_EQ(Coins(), 900) << "who has paid gets what he saw when he chose to pay";
    const auto& thanks = game.Get<store::StoreSystem>().store.records.Completed().at(0).GameItems;
    EXPECT_EQ(ItemAmount::GetAmount(BoughtItems::InInventory(thanks), "Coin"), 450) << "and sees it come";
}

TEST_F(PiggyBankTest, AFullOneShowsItselfAtFirstThenOnceADayAndRarelyToWhoDoesNotWantIt) {
    bank->MarkTutorialCompleted();
    EXPECT_FALSE(ShowsItself());
    bank->AddCoins(300);
    EXPECT_TRUE(ShowsItself());
    EXPECT_FALSE(ShowsItself());
    for (int start = 0; start < 3; ++start) {
        game.Away(60);
        Begin();
        EXPECT_TRUE(ShowsItself()) << "it can be opened, and tells its price at each start until it is full";
    }
    bank->AddCoins(700);
    EXPECT_TRUE(ShowsItself());
    for (auto [hours, comes] :
         {std::pair(1, false), {22, false}, {2, true}, {25, true}, {25, true}, {25, false}, {13 * 24, true}}) {
        game.Away(hours * 3600);
        Begin();
        EXPECT_EQ(ShowsItself(), comes) << hours;
    }
}

TEST_F(PiggyBankTest, AFullOneShowsItselfToEachWhoPlaysOnThePhone) {
    for (const char* player : {"ann", "bob"}) {
        game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = player});
        game.Away(60);
        Begin();
        bank->MarkTutorialCompleted();
        bank->AddCoins(1000);
        EXPECT_TRUE(ShowsItself()) << player;
    }
}

TEST_F(PiggyBankTest, OtherLimitsHoldInPlaceOfThoseThatAreConfigured) {
    bank->MarkTutorialCompleted();
    bank->AddCoins(1000);
    EXPECT_TRUE(ShowsItself());
    EXPECT_FALSE(ShowsItself());
    bank->SetPiggyBankPopupLimit({.TimesToShowAfterFull = 2});
    EXPECT_TRUE(ShowsItself());
    bank->SetPiggyBankPopupLimit({.HoursBetweenShowsAfterFull = 0});
    EXPECT_TRUE(ShowsItself());
    bank->SetPiggyBankPopupLimit({});
    EXPECT_FALSE(ShowsItself()) << "as configured: once a day";
}

TEST_F(PiggyBankTest, ThePriceStandsAtHalfOfTheBar) {
    struct Case {
        int coins, minimum, capacity;
        float fill;
    };
    for (auto& [coins, minimum, capacity, fill] : std::vector<Case>{{150, 300, 1000, 0.25f},
                                                                    {300, 300, 1000, 0.5f},
                                                                    {650, 300, 1000, 0.75f},
                                                                    {1000, 300, 1000, 1},
                                                                    {150, 300, 600, 0.25f},
                                                                    {1000, 1000, 1000, 1},
                                                                    {500, 1000, 1000, 0.5f},
                                                                    {0, 0, 0, 0}})
        EXPECT_FLOAT_EQ(PiggyBankView::FillOf(coins, minimum, capacity), fill) << coins << " of " << capacity;
}

}  // namespace features::piggy_bank
