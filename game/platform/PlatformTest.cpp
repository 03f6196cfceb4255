#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Kept.h"
#include "engine/device/Phone.h"
#include "engine/device/Simulators.h"
#include "engine/scene/ApplicationTestTypes.h"
#include "engine/scene/Scene.h"
#include "game/foundation/FeatureGuard.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/Preferences.h"
#include "game/platform/GameSession.h"
#include "game/platform/Notifications.h"
#include "game/platform/PlatformSystems.h"
#include "game/platform/spare/Alerts.h"
#include "game/platform/spare/AndroidNotifications.h"

using namespace platform;
using engine::Application;
using engine::Clock;

namespace {

struct PlatformTest : testing::Test {
    PlatformTest() {
        Clock::MakeVirtual();
        engine::Files::SetDataFolder(data);
    }
    ~PlatformTest() override {
        engine::Scene::Clear();
        Clock::MakeReal();
        engine::Files::Delete(data);
        engine::Files::SetDataFolder("");
    }
    const std::string data = fmt::format("{}/garden-{}", testing::TempDir(), getpid());  // what the phone keeps
    void Frames(int count) {
        while (count-- > 0) Application::Step(0.1f);
    }
};

}  // namespace

TEST_F(PlatformTest, VersionsAreRead) {
    struct Case {
        const char* name;
        int major, minor, patch;  // of the installed version
        const char* asVersionName;
    };
    for (auto& [name, major, minor, patch, whole] : std::vector<Case>{{"1.2.3", 1, 2, 3, "1.2.3"},
                                                                      {"1.2", 1, 1, 2, "1.2.0"},
                                                                      {"10", 10, 10, 10, "10.0.0"},
                                                                      {"1.2.3.4", 1, 3, 4, "1.2.3"},
                                                                      {"1.2.3-beta", 1, 2, 0, "1.2.0"},
                                                                      {"2.x.1", 2, 0, 1, "2.0.1"},
                                                                      {"", 0, 0, 0, "0.0.0"},
                                                                      {" +4 .99999999999.-1", 4, 0, -1, "4.0.-1"}}) {
        EXPECT_EQ(SystemInfo::ParseMajorVersion(name), major) << name;
        EXPECT_EQ(SystemInfo::ParseMinorVersion(name), minor) << name;
        EXPECT_EQ(SystemInfo::ParsePatchVersion(name), patch) << name;
        EXPECT_EQ(VersionName(name).ToString(), whole);
    }
    EXPECT_TRUE(VersionName("1.10.0").IsGreaterThan(VersionName("1.9.9")));
    EXPECT_FALSE(VersionName("1.2.3").IsGreaterThan(VersionName("1.2.3")));
    EXPECT_TRUE(VersionName("1.2").Equals(VersionName("1.2.0")));

    auto system = [](const char* text) {
        auto version = SystemInfo::ParseOperatingSystem(text);
        return version ? version->ToString() : "none";
    };
    EXPECT_EQ(system("Android OS 14 / API-34 (UP1A/1)"), "14.0.0");
    EXPECT_EQ(system("Android OS 8.1.0.5 / API-27"), "8.1.0");
    EXPECT_EQ(system("Android OS 14. / API-34"), "none");
    EXPECT_EQ(system("Android OS 14.99999999999 / API-34"), "none");
    EXPECT_EQ(system("Linux 6.1"), "none");
    EXPECT_EQ(SystemInfo::GetOperatingSystemVersion().ToString(), "14.0.0");
}

TEST_F(PlatformTest, AReturnFromAnActivityOfOursDoesNotCount) {
    ActivityEvents events;
    ActivityEvents again;  // one object hears the phone
    int resumed = 0, always = 0;
    On a{events.Resumed(), [&] { ++resumed; }};
    On b{ActivityManager::onResumeNeverIgnoredEvent, [&] { ++always; }};
    auto leaveAndReturn = [] {
        Application::SetFocus(false);
        Application::SetFocus(true);
    };
    leaveAndReturn();
    EXPECT_EQ(resumed, 1);
    EXPECT_EQ(always, 1);

    ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    leaveAndReturn();
    EXPECT_EQ(resumed, 1) << "two requests, one return";
    EXPECT_EQ(always, 2);
    leaveAndReturn();
    EXPECT_EQ(resumed, 2);

    ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    engine::OpenLinkCommand("garden://here");
    EXPECT_EQ(resumed, 3) << "a link brings the player back";

    ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent();
    ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent();
    EXPECT_TRUE(ActivityManager::IgnoreNextOnResumeEventIfNoNewIntent());
    Frames(2);
    EXPECT_FALSE(ActivityManager::IgnoreNextOnResumeEventIfNoNewIntent());
}

TEST_F(PlatformTest, LinksAreTakenApart) {
    const DeepLink link("https://user@Season-Pass:80/a//b%2Fc/%20d/?a=1&b&c=x=y&e=%20#top");
    EXPECT_EQ(link.GetDomain(), "season-pass");
    EXPECT_EQ(link.GetPath(), (std::vector<std::string>{"a", "b", "c", " d"}));
    EXPECT_EQ(link.GetParameters(), (std::map<std::string, std::string>{{"a", "1"}, {"c", "x=y"}, {"e", "%20"}}));
    EXPECT_TRUE(DeepLink("garden://shop").GetPath().empty());
    for (const char* wrong : {"shop", "://shop", "garden:shop", "garden://a b", "1:// x"})
        EXPECT_THROW(DeepLink{wrong}, std::invalid_argument) << wrong;
}

TEST_F(PlatformTest, ALinkReachesItsHandlerOnce) {
    struct Pass : IDeepLinkHandler {
        std::string GetDomain() override { return "season-pass"; }
        void Handle(const DeepLink& link) override { paths.push_back(link.GetPath().at(0)); }
        std::vector<std::string> paths;
    } first, second;
    MemoryStorage storage;
    auto bootSession = storage.Signed("", "boot");
    ActivityEvents activity;
    composition::ApplicationLifeCycleEvents life(*bootSession, activity.Resumed());
    DeepLinksController links(life);
    links.Add(first);
    links.Add(second);
    struct Broken : IDeepLinkHandler {
        std::string GetDomain() override { return "broken"; }
        void Handle(const DeepLink&) override { throw std::runtime_error("broken"); }
    } broken;
    {
        const foundation::FeatureGuard::Building feature("game/features/broken");
        links.Add(broken);
    }
    std::vector<std::pair<std::string, bool>> opened;
    On report{links.LinkOpened, [&](const std::string& url, bool hasHandler) { opened.emplace_back(url, hasHandler); }};

    engine::OpenLink("garden://season-pass/start");
    life.BootWasCompleted();
    Frames(4);
    EXPECT_TRUE(opened.empty());
    Frames(3);
    EXPECT_EQ(first.paths, std::vector<std::string>{"start"});

    engine::OpenLinkCommand("garden://season-pass/back");
    EXPECT_EQ(first.paths.back(), "back");
    EXPECT_TRUE(second.paths.empty()) << "the first for a domain stays";

    engine::EngineLog::SetTerminal(false);
    engine::OpenLinkCommand("no address");
    engine::OpenLinkCommand("garden://elsewhere");
    engine::OpenLinkCommand("garden://broken");  // the game goes on, and the link counts
    links.NotifyDeepLinkHandlers("");
    engine::EngineLog::SetTerminal(true);
    Application::SetFocus(false);
    Application::SetFocus(true);
    EXPECT_EQ(opened, (std::vector<std::pair<std::string, bool>>{{"garden://season-pass/start", true},
                                                                 {"garden://season-pass/back", true},
                                                                 {"no address", false},
                                                                 {"garden://elsewhere", false},
                                                                 {"garden://broken", true}}));
}

TEST_F(PlatformTest, AlertsAnswer) {
    engine::Plugin* plugin = engine::Plugin::Find("org.corvane.platformalertview.AlertView");
    std::vector<int> answers;
    auto ask = [&](this auto) -> Routine<> {
        const int answer = co_await PlatformAlertView::Show("Title", "Text", "No", "Yes");
        answers.push_back(answer);
    };
    Fiber one(ask()), two(ask());  // the second waits for the first to be closed
    Frames(1);
    ASSERT_EQ(answers, std::vector<int>{1});
    Frames(4);
    EXPECT_EQ(answers, (std::vector<int>{1, 1}));
    plugin->Script("showAlert", {.delay = 100});
    one.Start(ask());
    one.Terminate();
    EXPECT_EQ(engine::Scene::Find("AlertView"), nullptr);
    plugin->ResetScripts();
}

TEST_F(PlatformTest, TheFirstInstallTimeIsKept) {
    MemoryStorage storage;
    storage.texts["FeatureManagerFirstInstallTime"] = "2025-12-31 23:00:00";
    storage.texts["AdProviderManagerFirstInstallTime"] = "not a time";
    EXPECT_EQ(InstallTime(storage).GetSecondsSinceFirstInstall(), 3600);  // it is midnight on 1 January 2026
    EXPECT_EQ(storage.texts["InstallTimeTrackingFirstInstallTime"], "2025-12-31 23:00:00");
    storage.texts["FeatureManagerFirstInstallTime"] = "2019-06-01 08:00:00";
    EXPECT_EQ(InstallTime(storage).GetSecondsSinceFirstInstall(), 3600);
    storage.texts.clear();
    EXPECT_EQ(InstallTime(storage).GetSecondsSinceFirstInstall(), 0);

    InstallId id(storage);
    int set = 0;
    On heard{id.ValueSet, [&] { ++set; }};
    EXPECT_FALSE(id.IsSet());
    id.Set("abc");
    EXPECT_EQ(InstallId(storage).Get(), "abc");
    EXPECT_EQ(storage.texts["installIdpersistedInstallId"], R"({"installId":"abc"})");
    id.Delete();
    EXPECT_FALSE(id.IsSet());
    EXPECT_EQ(set, 1);
}

TEST_F(PlatformTest, NotificationsComeOnceAndOnlyIfThePlayerWantsThem) {
    MemoryStorage storage;
    MemoryString boot;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(boot, resumed);
    auto notifications = std::make_unique<LocalNotifications>(storage, life);
    std::string received;
    On told{notifications->NotificationReceived, [&](const Notification& one, bool) { received += one.Body + " "; }};
    auto in = [](double seconds) { return DateTime::UtcNow().AddSeconds(seconds); };
    notifications->ScheduleNotification({.Id = " ", .UtcWhen = in(1), .Body = "nameless"});
    notifications->ScheduleNotification({.Id = "gift", .UtcWhen = in(1), .Body = "early"});
    notifications->ScheduleNotification({.Id = "gift", .UtcWhen = in(3), .Body = "gi\rft"});  // a line could end there
    notifications->ScheduleNotification({.Id = "a", .UtcWhen = in(2), .Body = "a", .GroupId = "fair"});
    notifications->ScheduleNotification({.Id = "b", .UtcWhen = in(2), .Body = "b"});
    notifications->CancelAllNotificationsWithGroupId("fair");
    notifications->CancelNotification("b");
    for (double when : {2, -1}) notifications->ScheduleNotification({.Id = "c", .UtcWhen = in(when), .Body = "c"});
    Frames(25);
    EXPECT_EQ(received, "");
    Frames(10);
    EXPECT_EQ(received, "gift ");
    EXPECT_FALSE(notifications->Contains("gift"));

    notifications->DisableNotifications();
    notifications->ScheduleNotification({.Id = "soon", .UtcWhen = in(1), .Body = "soon"});
    notifications->ScheduleNotification({.Id = "later", .UtcWhen = in(4), .Body = "later"});
    Frames(20);
    notifications = std::make_unique<LocalNotifications>(storage, life);  // another run
    told = On(notifications->NotificationReceived, [&](const Notification& one, bool) { received += one.Body; });
    EXPECT_FALSE(notifications->AreNotificationsEnabled());
    notifications->EnableNotifications();
    Frames(30);
    EXPECT_EQ(received, "gift later");

    notifications->ScheduleNotification(
        {.Id = "away", .UtcWhen = DateTime::UtcNow().AddSeconds(90'000), .Body = "away"});
    HideFor(100'000);
    Frames(5);
    EXPECT_EQ(received, "gift later") << "the phone has shown it; he was not playing";

    auto& phone = *engine::Plugin::Find("LocalNotifications");
    std::string opened;
    On back{notifications->NotificationReceived,
            [&](const Notification& one, bool hasOpenedGame) { opened += one.Id + (hasOpenedGame ? "! " : " "); }};
    const auto shown = [](int number, const char* id) {
        return engine::Json(
            engine::Json::Object{{"id", number}, {"notification", engine::Json::Object{{"id", id}, {"body", ""}}}});
    };
    phone.Script("lastOpened", {.answer = shown(7, "lives")});
    phone.Told.Raise("delivered", shown(7, "lives"));
    phone.Script("lastOpened", {.answer = shown(7, "lives")});
    phone.Told.Raise("delivered", shown(8, "race"));
    EXPECT_EQ(opened, "lives! race ");

    for (const char* key : {"title", "notification"})
        engine::Plugin::Find("LocalNotifications")->Told.Raise("delivered", engine::Json::Object{{key, "another's"}});
    EXPECT_EQ(received, "gift later");
    storage.Signed("LocalNotifications", "Notifications")->Save("rubbish");
    EXPECT_FALSE(LocalNotifications(storage, life).AreNotificationsEnabled()) << "maybe he had switched them off";
}

TEST_F(PlatformTest, ThePhoneShowsOneMessageADay) {
    MemoryStorage storage;
    MemoryString boot;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(boot, resumed);
    constexpr int hour = 3600, day = 24 * hour;
    const DateTime now = DateTime::UtcNow();
    std::optional<LocalNotifications> notifications(std::in_place, storage, life);
    const auto plan = [&](const char* id, int seconds, bool isSmall = false) {
        notifications->ScheduleNotification(
            {.Id = id, .UtcWhen = now.AddSeconds(seconds), .Body = id, .IsSmall = isSmall});
    };
    const auto shown = [this] {  // by the phone
        std::set<std::string> texts;
        for (auto& one : engine::ReadKept(data + "/notifications.json").Items()) texts.insert(one["text"].Text());
        return fmt::format("{}", fmt::join(texts, " "));
    };
    plan("lives", 1 * hour, true);
    plan("fair", 3 * hour);
    plan("race", 2 * hour);
    plan("gift", day + hour);
    EXPECT_EQ(shown(), "gift race");
    notifications->CancelNotification("race");
    EXPECT_EQ(shown(), "fair gift");
    notifications.reset();  // he is away
    Clock::Advance(4 * hour);
    Frames(1);
    notifications.emplace(storage, life);
    plan("late", 5 * hour);
    EXPECT_EQ(shown(), "gift") << "today he has had one";
    HideFor(day);
    Frames(1);
    plan("gift", day + 5 * hour);
    EXPECT_EQ(shown(), "") << "nor the same once more";
}

TEST_F(PlatformTest, TheFirstMessageIsPlannedAlsoInAmerica) {
    MemoryStorage storage;
    MemoryString boot;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(boot, resumed);
    Clock::SetUtcOffsetSeconds(-5 * 3600);
    LocalNotifications notifications(storage, life);
    notifications.ScheduleNotification({.Id = "lives", .UtcWhen = DateTime::UtcNow().AddSeconds(60), .Body = "lives"});
    EXPECT_TRUE(notifications.Contains("lives"));
    Clock::SetUtcOffsetSeconds(0);
}

TEST(GameSessionTest, BeginsAfterAWhileAwayAndAfterAnUpdate) {
    engine::Clock::MakeVirtual();
    MemoryStorage storage;
    MemoryString stored, bundleVersion;
    foundation::ConfigurationService configuration(stored, bundleVersion, 1, true);
    configuration.Update(Json::Parse(R"({"Version": 1, "GameSessionConfig": {"PlayPauseForNewSession": 60}})"));
    std::optional<GameSessionManager> sessions;
    auto begins = [&](int secondsAway, const char* formerVersion) {
        sessions.reset();  // as if the game had been closed
        engine::Application::FocusChanged.Raise(false);
        engine::Clock::Advance(static_cast<float>(secondsAway));
        storage.Unsigned("", "GameSessionManagerLastMinorVersion")->Save(formerVersion);
        sessions.emplace(configuration, storage);
        engine::Application::Step(0.01f);
        return sessions->HasPendingSessionForRecipient(&storage);
    };
    EXPECT_TRUE(begins(0, ""));
    sessions->ConsumeSessionForRecipient(&storage);
    EXPECT_FALSE(sessions->HasPendingSessionForRecipient(&storage));
    EXPECT_FALSE(begins(59, "1.0.0"));
    EXPECT_FALSE(begins(1, "0.0.0")) << "only the later numbers count";
    EXPECT_TRUE(begins(1, "1.0.1"));
    sessions->ConsumeSessionForRecipient(&storage);
    engine::Application::FocusChanged.Raise(false);
    engine::Clock::Advance(62);
    engine::Application::FocusChanged.Raise(true);
    EXPECT_TRUE(sessions->HasPendingSessionForRecipient(&storage));
    configuration.Update(Json::Parse(R"({"Version": 2, "GameSessionConfig": {"PlayPauseForNewSession": 2147483647}})"));
    EXPECT_FALSE(begins(90000, "1.0.0")) << "never";
    engine::Clock::MakeReal();
}

TEST_F(PlatformTest, APhoneWithTheOlderPluginIsAskedInItsWords) {
    EXPECT_EQ(AndroidNotifications::ScheduleNotification(60, "Come", "back"), -1) << "there is none";
    engine::Plugin::Add(AndroidNotifications::className)
        .With("scheduleNotification", [](auto& arguments) { return engine::Json(arguments.at(0).Int() + 1); })
        .With("cancelNotification", [](auto&) { return engine::Json(); });
    EXPECT_EQ(AndroidNotifications::ScheduleNotification(60, "Come", "back"), 61);
    AndroidNotifications::CancelNotification(61);
    EXPECT_TRUE(engine::Plugin::Record().back().contains("cancelNotification(61)"));
}
