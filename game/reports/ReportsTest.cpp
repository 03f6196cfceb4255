#include "engine/base/Clock.h"
#include "engine/scene/Scene.h"
#include "game/analytics/Definitions.h"
#include "game/economy/TimedItems.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/UserSettings.h"
#include "game/reports/CommonFacts.h"
#include "game/reports/InventoryReports.h"
#include "game/reports/LevelReports.h"
#include "game/reports/ViewReports.h"

using namespace reports;

TEST(ReportsTest, EveryChangeWithACauseIsTold) {
    MemoryStorage storage;
    MemoryString boot;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(boot, resumed);
    persistence::UserSettings settings(storage);
    persistence::TimeTracker timers(storage, life);
    economy::InventorySystem system{.needs = {settings, timers, life}};
    economy::InventoryService& inventory = system.inventoryService;
    analytics::Analytics analytics;
    InventoryReports reports{.needs = {analytics, inventory}};
    auto told = [&](const char* name) {
        const Json* event = analytics.Last(name);
        return event ? fmt::format("{} {} {}", (*event)["TotalAmount"].Int(), (*event)["ShopItemProduct"].Text(),
                                   (*event)["AmountReceived"].Int() - (*event)["AmountUsed"].Int())
                     : "";
    };
    inventory.Add("Coin", 100, "levelWon");
    inventory.Consume("Coin", 30, "continue");
    inventory.Add("Life", 1, std::nullopt);
    EXPECT_EQ(told("coinsReceived"), "100 levelWon 100");
    EXPECT_EQ(told("coinsUsed"), "70 continue -30");
    EXPECT_EQ(told("itemsReceived"), "");
    inventory.Add("Life", 2, "gift");
    EXPECT_EQ((*analytics.Last("itemsReceived"))["ItemType"].Text(), "Life");
}

TEST(ReportsTest, ViewsTellHowLongTheyWereSeen) {
    engine::Clock::MakeVirtual();
    analytics::Analytics analytics;
    views::UIViewManager manager;
    ViewReports reports{.needs = {analytics, manager}};
    auto& view = engine::Object::Create("Shop").Add<views::UIView>();
    auto& quiet = engine::Object::Create("Quiet").Add<views::UIView>();
    quiet.DisableViewAnalytics = true;
    manager.ViewWillAppear.Raise(view);
    manager.ViewWillAppear.Raise(quiet);
    EXPECT_EQ((*analytics.Last("viewShown"))["ViewName"].Text(), "Shop");
    engine::Clock::Advance(2);
    engine::Application::FocusChanged.Raise(false);
    engine::Clock::Advance(60);
    engine::Application::FocusChanged.Raise(true);
    engine::Clock::Advance(0.5f);
    manager.ViewWillDisappear.Raise(quiet);
    EXPECT_FALSE(analytics.Last("viewClosed"));
    manager.ViewWillDisappear.Raise(view);
    EXPECT_EQ(analytics.Last("viewClosed")->Write(), R"({"ViewName":"Shop","ViewButton":"Close","SecondsOpen":2})");
    engine::Scene::Clear();
    engine::Clock::MakeReal();
}
