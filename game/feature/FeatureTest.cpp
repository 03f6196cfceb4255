#include "game/feature/FeatureTestTypes.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Scene.h"
#include "game/composition/LifeCycle.h"
#include "game/content/BundleDatabases.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/AcornsTestTypes.h"
#include "game/feature/SkinnedBundle.h"
#include "game/feature/spare/CompositeFeatureBundle.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LogTestTypes.h"
#include "game/home/HomeScreen.h"
#include "game/liveops/Conditions.h"
#include "game/ui/Label.h"

namespace features::test_gift {

TEST(FeatureTest, AGiftIsGivenOnceADayAndItsButtonComesBackAtMidnight) {
    TestGame game;
    game.Get<GiftSystem>();
    game.ShowMap();
    game.Seconds(1);
    auto& button = game.Get<GiftSystem>().button;
    ASSERT_TRUE(button.Live());
    button.Live()->ButtonClicked();
    button.Live()->ButtonClicked();
    EXPECT_FALSE(game.ShowMap().IsMapIdle()) << "no pop-up comes up over the gift";
    EXPECT_EQ(game.Get<FlowStack>().Top()->Name(), "SoundToggleFlow") << "reports tell where he is";
    game.Await<GiftView>().Taken.Raise();
    game.Play("tap touch\nwait 4");
    EXPECT_FALSE(game.View<GiftView>()) << "two presses are one";
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 10);
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 10);
    EXPECT_FALSE(button.Live());
    EXPECT_TRUE(game.ShowMap().IsMapIdle());

    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 86'400'000);
    game.Seconds(1.1f);
    EXPECT_TRUE(button.Live());
}

TEST(FeatureTest, ABadgeTellsWhatWaitsUntilThePlayerHasSeenIt) {
    TestGame game;
    game.Configure(
        R"({"Notification Badges": {"e": true, "pob": [{"bt": "Red Numbered"}, {"bt": "Green Exclamation"}]}})");
    int gifts = 0;
    bool isNew = false;
    MapButton button{
        game.Get<ButtonAreaRegistration>(),
        {.area = ButtonAreaCategory::Settings,
         .look = "Settings/SettingsButton",
         .secondsLeft = [] { return 7300; },
         .badge = {.redNumber = [&] { return gifts; }, .greenSign = [&] { return isNew; }, .seenIn = "Gift"}}};
    game.ShowMap();
    game.Seconds(1.1f);
    ASSERT_TRUE(button.Live());
    const auto text = [&](const char* path) {
        auto* object = button.Live()->GetObject().FindChild(path);
        return object->IsActiveInHierarchy() ? object->Get<ui::UILabel>()->text : "";
    };
    const auto visit = [&](const std::string& name) {  // another view, and back
        auto& object = engine::Object::Create(name);
        object.SetActive(false);
        object.Add<ui::UIElement>();
        auto& view = object.Add<views::UIView>();
        game.Get<views::IViewPresentation>().ShowView(view);
        game.Seconds(1);
        view.Close();
        game.Seconds(1);
        return text("badge/amount");
    };
    EXPECT_TRUE(text("timer/time").starts_with("02:01:"));
    EXPECT_EQ(text("badge/amount"), "");
    gifts = 2;
    isNew = true;
    EXPECT_EQ(visit("Shop"), "2");
    EXPECT_EQ(visit("GiftView"), "");
    gifts = 3;
    EXPECT_EQ(visit("Shop"), "3");
    gifts = 0;
    EXPECT_EQ(visit("Shop"), "");
    button.Badge().Remind();
    EXPECT_EQ(text("badge/amount"), "!");
    game.Configure(R"({"Notification Badges": {}})");
    EXPECT_EQ(visit("Shop"), "");
}

TEST(FeatureTest, WhoComesBackToTheMapSeesItsBadgesChange) {
    TestGame game;
    game.Configure(R"({"Notification Badges": {"e": true, "pob": [{"bt": "Red Numbered"}]}})");
    int gifts = 2;
    MapButton button{game.Get<ButtonAreaRegistration>(),
                     {.area = ButtonAreaCategory::Settings,
                      .look = "Settings/SettingsButton",
                      .badge = {.redNumber = [&] { return gifts; }}}};
    game.ShowMap();
    game.Seconds(2);
    const Handle<ButtonAreaButton> before = button.Live();
    auto& screens = game.Get<FullScreenManager>();
    Fiber back(screens.ChangeToSameScreen());
    gifts = 5;
    std::string seen;
    for (int frame = 0; frame < 240; ++frame, game.Frames(1)) {
        if (!button.Live() || button.Live() == before.Get()) continue;
        const std::string& text = button.Live()->GetObject().FindChild("badge/amount")->Get<ui::UILabel>()->text;
        if (!seen.ends_with(text)) seen += text;
    }
    EXPECT_EQ(seen, "25");
}

TEST(FeatureTest, AButtonShowsTheTimeThatTheServiceHasAdded) {
    TestGame game;
    int64_t end = game.Now() + 7300;
    MapButton button{game.Get<ButtonAreaRegistration>(),
                     {.area = ButtonAreaCategory::Settings, .look = "Settings/SettingsButton", .secondsLeft = [&] {
                          return end - game.Now();
                      }}};
    game.ShowMap();
    game.Seconds(2);
    const auto& time = button.Live()->GetObject().FindChild("timer/time")->Get<ui::UILabel>()->text;
    EXPECT_TRUE(time.starts_with("02:01:")) << time;
    end += 3600;
    game.Seconds(2);
    EXPECT_TRUE(time.starts_with("03:01:")) << time;
}

TEST(FeatureTest, AButtonWithNewsJumpsOnceWhenThePlayerComesToTheMap) {
    TestGame game;
    int news = 2;  // pieces of them
    MapButton button{game.Get<ButtonAreaRegistration>(),
                     {.area = ButtonAreaCategory::Settings, .look = "Settings/SettingsButton", .hasNews = [&] {
                          return news-- > 0;
                      }}};
    game.ShowMap();
    const auto highest = [&] {
        float y = 0;
        const float rest = button.Live()->GetTransform().LocalPosition().y;
        for (int frame = 0; frame < 90; ++frame, game.Frames(1))
            y = std::max(y, button.Live()->GetTransform().LocalPosition().y - rest);
        return y;
    };
    EXPECT_GT(highest(), 20);
    EXPECT_EQ(highest(), 0);
    EXPECT_EQ(news, 1);
}

TEST(FeatureTest, AButtonThatJumpsMovesUpIfAnotherGoesMeanwhile) {
    TestGame game;
    bool isOtherThere = true;
    MapButton other{game.Get<ButtonAreaRegistration>(),
                    {.area = ButtonAreaCategory::MapLeft,
                     .look = "LevelRushVistel/LevelRushInfoButton",
                     .isThere = [&] { return isOtherThere; }}};
    MapButton button{
        game.Get<ButtonAreaRegistration>(),
        {.area = ButtonAreaCategory::MapLeft, .look = "Settings/SettingsButton", .hasNews = [] { return true; }}};
    game.ShowMap();
    const auto placeOf = [](const MapButton& one) { return one.Live()->GetTransform().LocalPosition().y; };
    game.Frames(2);
    const float upper = placeOf(other), lower = placeOf(button);
    ASSERT_LT(lower, upper);
    while (placeOf(button) == lower) game.Frames(1);
    isOtherThere = false;
    other.Refresh();
    game.Seconds(2);
    EXPECT_EQ(placeOf(button), upper);
}

// Such a layout keeps distances, but for a rounding.
TEST(FeatureTest, AButtonThatJumpsComesBackAlthoughItsAreaIsLaidOutMeanwhile) {
    TestGame game;
    MapButton button{game.Get<ButtonAreaRegistration>(),
                     {.area = ButtonAreaCategory::MapBottom, .look = "LocationHub/LocationHubButton", .hasNews = [] {
                          return true;
                      }}};
    game.ShowMap();
    const auto height = [&] { return button.Live()->GetTransform().LocalPosition().y; };
    while (height() < 1) game.Frames(1);
    for (int frame = 0; frame < 90; ++frame, game.Frames(1))
        ui::GetElement(*button.Live()->GetObject().Parent())->MarkNeedsLayout();
    EXPECT_NEAR(height(), 0, 0.1f);
}

TEST(FeatureTest, AMisspeltNameIsTold) {
    TestGame game;
    const auto problemOf = [](auto make) -> std::string {
        try {
            make();
        } catch (const std::exception& problem) {
            return problem.what();
        }
        return "";
    };
    EXPECT_EQ(problemOf([&] { MapButton(game.Get<ButtonAreaRegistration>(), {.look = "DailyGift/DailyGifButton"}); }),
              "There is no template 'DailyGift/DailyGifButton'");
    EXPECT_EQ(
        problemOf([&] { LiveFeature<test_acorns::AcornsMetaData>(game.Get<FeatureManager>(), {.type = "acorn"}); }),
        "A LiveFeature has the type 'acorn', but its AcornsMetaData is SCHEDULED(\"acorns\")");
}

TEST(FeatureTest, ARewardIsThePlayersBeforeItIsShown) {
    TestGame game;
    auto& inventory = game.Get<InventoryService>();
    auto& shown = game.Get<VisualInventory>();
    auto granted = game.Get<RewardGiver>().Grant({{InventoryItem::Coin, 50}}, "Gift");
    EXPECT_EQ(inventory.Coins(), 50);
    EXPECT_EQ(shown.GetVisualAmount(InventoryItem::Coin), 0);
    granted.reset();
    EXPECT_EQ(shown.GetVisualAmount(InventoryItem::Coin), 50) << "who shows nothing holds no counter back";

    game.Get<RewardGiver>().Grant({{InventoryItem::Coin, 50}}, "Gift");
    game.Away(60);
    EXPECT_EQ(game.Get<InventoryService>().Coins(), 100);
}

// He gets it in a moment in which nobody can show it, wins or spends some coins, and closes the game.
TEST(FeatureTest, WhatWaitsForTheMapIsCountedOnceHeHasSeenItCome) {
    TestGame game;
    const auto coins = [&] { return game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin); };
    game.Get<InventoryService>().Set(InventoryItem::Coin, 200, {});
    for (const auto& [won, spent, before, between, after] : {std::array{300, 0, 500, 550, 557}, {0, 587, 0, 20, 27}}) {
        const int had = coins();
        for (int amount : {50, 7}) game.Get<GiftsAtMap>().Give({{InventoryItem::Coin, amount}}, "Acorns", "Acorn Days");
        EXPECT_EQ(coins(), had);
        game.Get<InventoryService>().Add(InventoryItem::Coin, won, {});
        game.Get<InventoryService>().Consume(InventoryItem::Coin, spent, {});
        game.Away(60);
        game.Get<GiftsAtMap>();
        std::vector<int> seen{coins()};
        On counted{game.Get<VisualInventory>().VisualInventoryChanged, [&] { seen.push_back(coins()); }};
        game.ShowMap();
        game.Play("until BasicRewardView\nwait 1");
        EXPECT_TRUE(Contains(engine::Scene::FindAll<ui::UILabel>(), "Acorn Days", &ui::UILabel::text));
        game.Play("tap touch\nwait 5\ntap touch\nwait 4");
        EXPECT_EQ(seen.front(), before);
        EXPECT_TRUE(std::ranges::is_sorted(seen) && Contains(seen, between)) << testing::PrintToString(seen);
        EXPECT_EQ(seen.back(), after);
    }
}

TEST(FeatureTest, WhatTheServiceLeavesOutIsCountedAtOnceAndForGood) {
    TestGame game;
    game.Configure(R"({"Placements": {"MapIdle": {"Unskippable": [{"ID": "Lesson", "Enabled": true}]}}})");
    game.Get<GiftsAtMap>().Give({{InventoryItem::Coin, 50}}, "Acorns", "Acorn Days");
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 50);
    game.Away(60);
    game.Configure("{}");
    game.Get<GiftsAtMap>();
    EXPECT_EQ(game.Get<VisualInventory>().GetVisualAmount(InventoryItem::Coin), 50);
}

TEST(FeatureTest, SeveralBundlesCountAsOne) {
    TestGame game;
    auto& requests = game.Get<content::DownloadRequestFactory>();
    auto& life = game.Get<composition::ApplicationLifeCycleEvents>();
    FeatureBundle packed{requests, life, "Story_Main_01"}, fetched{requests, life, "Story_Main_03"};
    CompositeFeatureBundle both{{&packed, &fetched}};
    int told = 0;
    On downloaded{both.AssetsDownloaded, [&] { ++told; }};
    EXPECT_EQ(both.DownloadProgress(), 0);
    engine::WebNarrow(1000, "*/Story_Main_03*");
    both.StartDownload();
    game.Seconds(1);
    EXPECT_GT(both.DownloadProgress(), 0.5f);
    EXPECT_LT(both.DownloadProgress(), 1);
    EXPECT_FALSE(both.AreAssetsReady());
    EXPECT_EQ(told, 0);
    engine::WebOk();
    game.Seconds(30);
    EXPECT_EQ(both.DownloadProgress(), 1);
    EXPECT_TRUE(both.AreAssetsReady());
    EXPECT_EQ(told, 1);
}

TEST(FeatureTest, ABundleComesWithWhatNeedsIt) {
    TestGame game;
    std::string needed;
    FeatureBundle assets{game.Get<content::DownloadRequestFactory>(),
                         game.Get<composition::ApplicationLifeCycleEvents>(), [&] { return needed; }};
    game.Seconds(2);
    engine::WebFail(404, "*/Story_Main_03*");
    needed = "Story_Main_03";  // an event has begun
    game.Seconds(2);
    EXPECT_FALSE(assets.AreAssetsReady());
    auto& line = engine::Phone::Get().reachability;
    line = 0;
    engine::WebOk();
    game.Seconds(62);
    EXPECT_FALSE(assets.AreAssetsReady()) << "nobody has asked";
    game.Get<composition::ApplicationLifeCycleEvents>().ApplicationWillEnterForeground.Raise();
    game.Seconds(2);
    EXPECT_FALSE(assets.AreAssetsReady()) << "nor when the player comes back";
    line = 2;
    game.Seconds(31);
    EXPECT_TRUE(assets.AreAssetsReady());
    needed = "Story_Main_04";  // the next one looks otherwise
    EXPECT_FALSE(assets.AreAssetsReady());
    game.Seconds(2);
    EXPECT_TRUE(assets.AreAssetsReady());

    needed = "Easter";  // this game doesn't know it
    game.Seconds(65);
    auto& databases = game.Get<content::UrlDatabaseRegistry>();
    content::AssetBundleUrlDatabase newer;
    newer.entries = {{.AssetId = content::AssetIdentifier{"Easter", {}}.GetHashCode(),
                      .Filename = databases.GetEntry({"Story_Main_03", {}}).Filename}};
    databases.RegisterDatabase(newer);
    game.Seconds(31);
    EXPECT_TRUE(assets.AreAssetsReady());
}

TEST(FeatureTest, AnEventThatEndsWhileItsBundleIsOnTheWayLacksNothing) {
    TestGame game;
    const foundation::LogLines log;
    std::string needed = "Story_Main_03";
    FeatureBundle assets{game.Get<content::DownloadRequestFactory>(),
                         game.Get<composition::ApplicationLifeCycleEvents>(), [&] { return needed; }};
    engine::WebNarrow(1000, "*/Story_Main_03*");
    game.Seconds(2);
    ASSERT_GT(assets.DownloadProgress(), 0);
    ASSERT_FALSE(assets.AreAssetsReady());
    needed.clear();
    engine::WebOk();
    game.Seconds(30);
    EXPECT_FALSE(log.Text().contains("Features: ")) << log.Text();
}

TEST(FeatureTest, ABundleThatWasDamagedOnTheDiskComesAgain) {
    TestGame game;
    std::optional<FeatureBundle> assets;
    const auto open = [&] {
        assets.emplace(game.Get<content::DownloadRequestFactory>(), game.Get<composition::ApplicationLifeCycleEvents>(),
                       "PiggyBankAssets");
        game.Seconds(2);
    };
    open();
    ASSERT_TRUE(assets->AreAssetsReady());
    const auto& filename = game.Get<content::UrlDatabaseRegistry>().GetEntry({"PiggyBankAssets", {}}).Filename;
    const std::string file = engine::BundleCache::FileOf(filename), whole = engine::Files::Read(file).value();
    assets.reset();
    std::string damaged = whole;
    damaged[whole.size() / 2] ^= 1;
    engine::Files::Write(file, damaged);
    game.Away(60);
    open();
    EXPECT_FALSE(assets->AreAssetsReady());
    game.Seconds(31);
    EXPECT_TRUE(assets->AreAssetsReady());
    EXPECT_EQ(engine::Files::Read(file), whole);
}

TEST(FeatureTest, EverySkinOfAFeatureCanBeHad) {
    TestGame game;
    const auto exists = [&](const std::string& id) {
        return game.Get<content::ExistenceQuerier>().DoesAssetBundleExist({id, {}});
    };
    for (auto& [feature, skins] :
         engine::Resources::Load<FeatureAssetIdentifiersMap>("FeatureAssetIdentifiersMap")->map) {
        EXPECT_TRUE(exists(SkinOf(feature, ""))) << feature;
        for (auto& skin : skins) EXPECT_TRUE(exists(skin)) << skin;
    }
}

TEST(FeatureTest, ConditionsAreAskedInTheirOrder) {
    std::string asked;
    const auto answer = [&](std::string name, bool yes) {
        return Condition{name, [&asked, name, yes] { return asked += name, yes; }};
    };
    EXPECT_EQ(Conditions({answer("a", true), answer("b", false), answer("c", true)}).Missing(), "b");
    EXPECT_EQ(asked, "ab");
    EXPECT_TRUE(Conditions({}));
}

}  // namespace features::test_gift
