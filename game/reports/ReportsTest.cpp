#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/device/Plugin.h"
#include "engine/device/WebRequest.h"
#include "engine/scene/Scene.h"
#include "game/accounts/ExternalAccounts.h"
#include "game/analytics/Definitions.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/InventorySystem.h"
#include "game/economy/TimedItems.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/match3/Level.h"
#include "game/match3/Merging.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/reports/CommonFacts.h"
#include "game/reports/CrashTelemetry.h"
#include "game/reports/InventoryReports.h"
#include "game/reports/LevelReports.h"
#include "game/reports/NotificationReports.h"
#include "game/reports/ViewReports.h"

using namespace reports;

namespace {

struct AppleUser : accounts::IExternalAccount {
    std::string AccountType() const override { return "apple"; }
    bool IsSessionValid() const override { return true; }
    std::optional<accounts::ExternalUser> GetUser() const override {
        return accounts::ExternalUser{.Id = "ann", .AccountType = "apple"};
    }
    Routine<bool> DoLogin() override { co_return true; }
    Routine<bool> DoLogout(bool) override { co_return true; }
};

}  // namespace

TEST(ReportsTest, EveryChangeWithACauseIsTold) {
    MemoryStorage storage;
    MemoryString boot;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(boot, resumed);
    persistence::UserSettings settings(storage);
    persistence::TimeTracker timers(settings, storage, life);
    economy::InventorySystem system{.needs = {settings, timers, life}};
    economy::InventoryService& inventory = system.inventoryService;
    analytics::Analytics analytics;
    On clock{inventory.InventoryChanged, [&](const economy::ItemChangeInfo& change) {  // takes such time at once
                 if (change.Item == "UnlimitedLives" && change.ChangeByAmount > 0)
                     inventory.Consume(change.Item, change.ChangeByAmount, "clock");
             }};
    MemoryString configured, version;
    ConfigurationService configuration(configured, version, 1, true);
    accounts::ExternalAccountRepository accounts(
        analytics, configuration.GetConfiguration<accounts::ExternalAccountsSynchronizationConfiguration>());
    AppleUser ann;
    accounts.RegisterExternalAccount(ann);
    InventoryReports reports{.needs = {analytics, inventory, system.unlimitedItemsService, accounts}};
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
    inventory.Add("UnlimitedLives", 3600, "gift");
    EXPECT_EQ(told("itemsReceived"), "3600 gift 3600");
    EXPECT_EQ(told("itemsUsed"), "0 clock -3600");

    settings.GetSettings<economy::InventoryPersistableState>()->MergeFromOther({{{"Coin", 75}}}, nullptr);
    inventory.Add("Life", 1, std::nullopt);  // before his phones are through with each other
    settings.SettingsSynced.Raise();
    EXPECT_EQ(told("coinsReceived"), "100 levelWon 100") << "no gift";
    EXPECT_EQ(analytics.Last("itemsAndCoinsReceivedFromCloudMerging")->Write(),
              R"({"ItemType":"Coin","AmountReceived":5,"TotalAmount":75,"Context":"","FlowLocation":"",)"
              R"("UserLives":0,"UserProgression":0,"AppleId":"ann"})");
    system.unlimitedItemsService.Add("BoosterBomb_Unlimited", 600);
    system.unlimitedItemsService.Add("BoosterBomb_Unlimited", 3600, "gift");
    EXPECT_EQ(analytics.Last("unlimitedItemActivated")->Write(),
              R"({"ItemType":"BoosterBomb_Unlimited","TimeUnlimited":3600,"CurrentlyActive":true,)"
              R"("TotalTimeUnlimited":4200,"ShopItemProduct":"gift"})");
}

TEST(ReportsTest, OnlyEventsOfPlayBeginWithWhereThePlayerIs) {
    for (auto [event, first] : {std::pair("coinsReceived", "ConfigVersion"),
                                {"abTestActivated", "AbTestInstanceId"},
                                {"adRequest", "AdFormat"},
                                {"purchaseStarted", "PurchaseSessionId"},
                                {"shopPurchaseStarted", "Tag"},
                                {"taskStartedEvent", "ContentManifestFilename"},
                                {"teamJoined", "TeamId"}})
        EXPECT_EQ(analytics::Definitions().find(event)->second.parameters.front().parameterName, first) << event;

    features::TestGame game;  // what comes from his other phone says it itself
    game.Get<PuzzleCoreCommonAnalyticsSystem>();
    auto& told = game.Get<analytics::Analytics>();
    told.LogEvent(ItemsAndCoinsReceivedFromCloudMergingEvent{.ItemType = "Coin"});
    EXPECT_EQ(told.Last("itemsAndCoinsReceivedFromCloudMerging")->Write(),
              R"({"ItemType":"Coin","AmountReceived":0,"TotalAmount":0,"Context":"main","FlowLocation":"",)"
              R"("UserLives":5,"UserProgression":1})");
}

TEST(ReportsTest, NotificationsAreToldWhenTheyArePlannedAndWhenTheyCome) {
    engine::Clock::MakeVirtual();
    engine::Clock::SetUtcMilliseconds(1'772'438'400'000);
    MemoryStorage storage;
    MemoryString boot;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(boot, resumed);
    platform::LocalNotifications notifications(storage, life);
    analytics::Analytics analytics;
    NotificationReports reports{.needs = {analytics, notifications}};
    const auto now = engine::DateTime::UtcNow();
    notifications.ScheduleNotification({.Id = "late", .UtcWhen = now.AddSeconds(-1), .Body = "Too late"});
    EXPECT_FALSE(analytics.Last("localNotificationScheduled"));
    notifications.ScheduleNotification({.Id = "gift",
                                        .UtcWhen = now.AddSeconds(1.5),
                                        .Title = "Hello",
                                        .Body = "A gift",
                                        .CustomData = {{"originId", "DailyGift"}}});
    EXPECT_EQ(
        analytics.Last("localNotificationScheduled")->Write(),
        R"({"NotificationId":"gift","NotificationOrigin":"DailyGift","Notification":"A gift","Time":"1772438401.5"})");
    notifications.NotificationReceived.Raise({.Id = "gift", .Title = "Hello", .Body = "A gift"}, true);
    EXPECT_EQ(analytics.Last("localNotificationClicked")->Write(),
              R"({"NotificationId":"gift","Title":"Hello","Body":"A gift"})");
    EXPECT_FALSE(analytics.Last("localNotificationReceived"));
    engine::Clock::MakeReal();
}

TEST(ReportsTest, ViewsTellHowLongTheyWereSeen) {
    engine::Clock::MakeVirtual();
    analytics::Analytics analytics;
    views::UIViewManager manager;
    ViewReports reports{.needs = {analytics, manager}};
    auto& view = engine::Object::Create("Shop").Add<views::UIView>();
    auto& quiet = engine::Object::Create("Quiet").Add<views::UIView>();
    quiet.DisableViewAnalytics = true;
    view.Parameters = {"Coins", "7"};
    manager.ViewWillAppear.Raise(view);
    manager.ViewWillAppear.Raise(quiet);
    EXPECT_EQ(analytics.Last("viewShown")->Write(), R"({"ViewName":"Shop","ViewParams":"Coins,7"})");
    engine::Clock::Advance(2);
    engine::Application::FocusChanged.Raise(false);
    engine::Clock::Advance(60);
    engine::Application::FocusChanged.Raise(true);
    engine::Clock::Advance(0.5f);
    manager.ViewWillDisappear.Raise(quiet);
    EXPECT_FALSE(analytics.Last("viewClosed"));
    manager.ViewWillDisappear.Raise(view);
    EXPECT_EQ(analytics.Last("viewClosed")->Write(),
              R"({"ViewName":"Shop","ViewButton":"Close","ViewParams":"Coins,7","SecondsOpen":2})");

    engine::Application::FocusChanged.Raise(false);
    engine::Clock::Advance(30);
    manager.ViewWillAppear.Raise(view);  // before he is back
    engine::Clock::Advance(30);
    engine::Application::FocusChanged.Raise(true);
    engine::Clock::Advance(3);
    manager.ViewWillDisappear.Raise(view);
    EXPECT_EQ((*analytics.Last("viewClosed"))["SecondsOpen"].Int(), 3);
    engine::Scene::Clear();
    engine::Clock::MakeReal();
}

TEST(ReportsTest, PowersAreCountedByKind) {
    const auto event =
        PowersOf({.RocketsCreatedFromMerge = 2, .Rocket2RocketsCreatedFromMerge = 3, .Bomb2MagicsCreatedFromMerge = 1});
    EXPECT_EQ(fmt::format("{} {} {}", event.TotalAmount, event.CombosAmount, event.UniqueCombosAmount), "6 4 2");
}

TEST(CrashTelemetryTest, OnlyChosenCategoriesAreTold) {
    const CrashTelemetryTransportConfiguration config{
        .AllowedLogs = {{"UrlCaching", "Warning"}, {"Shop", ""}, {"Map", "Loud"}, {"Story", "Off"}}};
    EXPECT_TRUE(config.ShouldLog("UrlCaching", Log::Level::Error));
    EXPECT_FALSE(config.ShouldLog("UrlCaching", Log::Level::Info));
    for (const char* category : {"urlCaching", "Shop", "Map", "Story", ""})
        EXPECT_FALSE(config.ShouldLog(category, Log::Level::Fatal)) << category;
}

TEST(CrashTelemetryTest, ACrashServiceThatFailsHarmsNobody) {
    features::TestGame game;
    game.Configure(R"({"CrashTelemetryLogTransport": {"AllowedLogs": [{"Category": "Map", "MinLevel": "Info"}]}})");
    game.Get<CrashTelemetrySystem>();
    for (const char* method : {"message", "startView", "sessionProperty", "breadcrumb", "unhookFromLog"})
        engine::Plugin::Find("CrashTelemetry")->Script(method, {.error = "there is no session"});
    engine::Plugin::ClearRecord();
    EXPECT_NO_THROW(Log::Info("Map", "All is well"));
    EXPECT_FALSE(engine::Plugin::Record().empty());
    EXPECT_NO_THROW(CrashTelemetrySystem::TellOfView("startView", engine::Object::Create("Map").Add<views::UIView>()));

    engine::EngineLog::SetTerminal(false);
    EXPECT_NO_THROW(engine::EngineLog::Write(engine::LogType::Exception, "All has gone wrong"));
    engine::EngineLog::SetTerminal(true);
    EXPECT_EQ(engine::Files::List(engine::Files::DataFolder() + "/CrashAttachments").size(), 1);
}

TEST(CrashTelemetryTest, TheFirstFatalErrorIsKept) {
    features::TestGame game;
    game.Get<CrashTelemetrySystem>();
    engine::EngineLog::SetTerminal(false);
    using enum engine::LogType;
    const auto kept = [](engine::LogType type) {
        engine::Plugin::ClearRecord();
        engine::EngineLog::Write(type, "It is too late", "at the pond");
        return std::ranges::any_of(engine::Plugin::Record(),
                                   [](auto& call) { return call.contains("IsShuttingDown"); });
    };
    for (const auto type : {Log, Warning, Error}) EXPECT_FALSE(kept(type));
    EXPECT_TRUE(kept(Assert));
    EXPECT_FALSE(kept(Assert)) << "what follows is its consequence";
    engine::EngineLog::SetTerminal(true);
    const std::string folder = engine::Files::DataFolder() + "/CrashAttachments";
    const Json report = Json::Parse(*engine::Files::Read(folder + "/" + engine::Files::List(folder).at(0)));
    EXPECT_EQ(Json::Parse(report["Data"].Text())["Exception"].Text(), "It is too late\nat the pond");
}

TEST(CrashTelemetryTest, WhatACrashLeftIsSentUntilSomebodyHasIt) {
    engine::Clock::MakeVirtual();
    const std::string folder = fmt::format("{}/crash-test-{}", testing::TempDir(), getpid());
    engine::Files::SetDataFolder(folder);
    int status = 500;
    std::string content;
    std::vector<std::string> sent;
    auto site = engine::WebRequest::Serve("https://crashes.test", [&](const engine::WebQuestion& question) {
        content = Json::Parse(question.body)["content"].Text();
        sent.push_back(content);
        return engine::WebAnswer{.status = status};
    });
    CrashAttachments attachments;
    attachments.SendTo({"https://crashes.test/", "garden", "key", "i"});
    std::string where = "in a level";
    attachments.Register("Where", [&] { return where; });
    attachments.Register("Broken", []() -> std::string { throw std::runtime_error("too late"); });
    EXPECT_THROW(attachments.Register("Where", {}), std::invalid_argument);
    engine::Plugin::Find("CrashTelemetry")->Script("sessionProperty", {.error = "there is no session"});
    attachments.Store();
    engine::Plugin::ResetScripts();
    auto left = [&] {
        Fiber(attachments.SendStored(), FiberBucket::Manual).StepUntilTerminated();
        return engine::Files::List(folder + "/CrashAttachments").size();
    };
    for (const int refusal : {500, 404, 304}) {
        status = refusal;
        EXPECT_EQ(left(), 1) << refusal;
    }
    status = 200;
    EXPECT_EQ(left(), 0);
    EXPECT_EQ(content, R"({"Where":"in a level","Broken":"std::runtime_error: too late"})");

    for (int i = 0; i < 12; ++i) {  // without a line
        where = std::to_string(i);
        attachments.Store();
    }
    sent.clear();
    EXPECT_EQ(left(), 0);
    EXPECT_EQ(sent.size(), 10);
    EXPECT_TRUE(std::ranges::any_of(sent, [](auto& one) { return one.contains("\"11\""); })) << "the newest";

    engine::Files::Delete(folder + "/CrashAttachments");
    engine::Files::Write(folder + "/CrashAttachments", "no folder, so nothing can be written there");
    sent.clear();
    where = "on a full disk";
    attachments.Store();
    left();
    ASSERT_EQ(sent.size(), 1);
    EXPECT_TRUE(sent[0].contains(where));
    engine::Files::Delete(folder);
    engine::Files::SetDataFolder("");
    engine::Clock::MakeReal();
}
