#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <future>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/device/Console.h"
#include "engine/device/DeviceTestTypes.h"
#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

using namespace engine;

std::string engine::Repeat(const std::string& text, int times) {
    std::string all;
    while (times-- > 0) all += text;
    return all;
}

namespace {

struct DeviceTest : testing::Test {
    DeviceTest() {
        Clock::MakeVirtual();
        Files::SetDataFolder(data);
    }
    ~DeviceTest() override {
        Scene::Clear();
        Plugin::ResetScripts();
        Plugin::ClearRecord();
        Clock::MakeReal();
        Files::Delete(data);
    }
    const std::string data = testing::TempDir() + "device-" + std::to_string(getpid());
    void Steps(int count) {
        while (count-- > 0) Application::Step(0.1f);
    }
};

std::string ErrorOf(const std::string& line) {
    try {
        Console::Run(line);
        return "none";
    } catch (const std::exception& error) {
        return error.what();
    }
}

}  // namespace

TEST_F(DeviceTest, AListenerThatFailsKeepsNoOtherMessageBack) {
    Plugin& phone = *Plugin::Find("org.corvane.SystemInfo");
    std::string heard;
    const On told{phone.Told, [&](const std::string& what, const Json&) {
                      heard += what;
                      if (what == "advertisement ") throw std::runtime_error("It has gone");
                  }};
    for (auto* what : {"advertisement ", "purchase "}) phone.Tell(0, what);
    Steps(2);
    EXPECT_EQ(heard, "advertisement purchase ");
}

TEST_F(DeviceTest, PluginsAnswerAsScriptedAndKeepARecord) {
    Plugin* facts = Plugin::Find("org.corvane.SystemInfo");
    ASSERT_TRUE(facts);
    EXPECT_EQ(facts->Call<std::string>("getPackageName"), Phone::Get().packageName);
    EXPECT_EQ(facts->Call<int>("getPackageVersionCode"), Phone::Get().versionCode);
    EXPECT_THROW(facts->Call("getWeather"), std::invalid_argument);
    EXPECT_EQ(Plugin::Find("org.corvane.Weather"), nullptr);

    Console::Run("plugin.answer SystemInfo getModel \"\\\"Pixel 99\\\"\"");
    EXPECT_EQ(facts->Call<std::string>("getModel"), "Pixel 99");
    Console::Run("plugin.fail SystemInfo getModel \"no phone\"");
    EXPECT_THROW(facts->Call("getModel"), std::runtime_error);

    Plugin* signIn = Plugin::Find("org.corvane.oauth.OAuth");
    signIn->Call("SetAuthorizationObject", R"({"refreshToken": "hush"})");
    EXPECT_EQ(signIn->Call<std::string>("GetAuthorizationObject"), R"({"refreshToken":"hush"})");
    const std::string calls = Console::Run("plugin.calls");
    EXPECT_TRUE(calls.contains("SystemInfo getModel() = \"Pixel 99\"\nSystemInfo getModel() throws no phone")) << calls;
    EXPECT_FALSE(calls.contains("hush")) << calls;
}

TEST_F(DeviceTest, AnswersComeInALaterFrame) {
    auto& listener = Object::Create("AlertView").Add<PhoneListener>();
    Plugin* alerts = Plugin::Find("org.corvane.platformalertview.AlertView");
    alerts->Call("showAlert", "Title", "Text", "Yes", "No", "AlertView", "AlertViewClosed");
    EXPECT_TRUE(listener.heard.empty());
    Steps(1);
    EXPECT_EQ(listener.heard, std::vector<std::string>{"accepted"});
    alerts->Script("showAlert", {.delay = 1});
    alerts->Call("showAlert", "Title", "Text", "Yes", "AlertView", "AlertViewClosed");
    Steps(8);
    EXPECT_EQ(listener.heard.size(), 1u);
    Steps(3);
    EXPECT_EQ(listener.heard.size(), 2u);
}

TEST_F(DeviceTest, TheGameHearsOfEachReturnOnce) {
    auto& listener = Object::Create("ActivityManager").Add<PhoneListener>();
    auto take = [&] { return std::exchange(listener.heard, {}); };
    Plugin* links = Plugin::Find("org.corvane.deeplinking.DeepLinkingPlugin");

    CoverGame(1);
    Steps(5);
    Application::SetFocus(false);  // the player looks at another window meanwhile …
    Application::SetFocus(true);   // … and comes back
    Steps(10);
    EXPECT_EQ(take(), (std::vector<std::string>{"focus 0", "resume", "focus 1"}));

    Console::Run("link garden://season-pass/a");
    EXPECT_EQ(take(), (std::vector<std::string>{"focus 0", "link garden://season-pass/a", "resume", "focus 1"}));
    EXPECT_TRUE(links->Call<bool>("hasDeepLink"));
    links->Call("consume");
    EXPECT_FALSE(links->Call<bool>("hasDeepLink"));
    Console::Run("phone.lock 60");
    EXPECT_EQ(take(), (std::vector<std::string>{"focus 0", "resume", "focus 1"}));
}

TEST_F(DeviceTest, PricesAreWrittenAsWhereThePhoneIsAtHome) {
    Plugin* billing = Plugin::Find("Billing");
    Json products;
    On heard{billing->Told, [&](const std::string&, const Json& data) { products = data; }};
    const Json wanted = Json::Array{Json::Object{{"id", "coins"}, {"price", 49.99}}};
    const std::pair<const char*, const char*> prices[] = {{"en_US", "$49.99"},       {"fr_FR", "49,99 €"},
                                                          {"pl_PL", "214,96 zł"},    {"ko_KR", "₩74,990"},
                                                          {"ru_RU", "4\u00A0500 ₽"}, {"tr_TR", "₺2.249,55"}};
    for (auto& [locale, price] : prices) {
        Phone::Get().locale = locale;
        billing->Call("fetchProducts", wanted);
        Steps(20);
        EXPECT_EQ(products.Items()[0]["formattedPrice"].Text(), price);
    }
    Phone::Get().locale = "en_US";
}

TEST_F(DeviceTest, AnOrderComesBackUntilItIsConfirmed) {
    Plugin* billing = Plugin::Find("Billing");
    std::vector<std::string> told;
    Json order;
    On heard{billing->Told, [&](const std::string& what, const Json& data) {
                 told.push_back(what);
                 order = data;
             }};
    auto take = [&] {
        Steps(20);
        return std::exchange(told, {});
    };
    using Names = std::vector<std::string>;
    billing->Script("purchase", {.answer = "userCancelled"});
    billing->Call("purchase", "coins");
    EXPECT_EQ(take(), Names{"purchaseFailed"});
    billing->Script("purchase", {.answer = "lost"});
    billing->Call("purchase", "coins");
    EXPECT_EQ(take(), Names{});
    billing->Call("fetchPurchases");
    EXPECT_EQ(take(), (Names{"purchasesFetched", "purchasePending"}));
    EXPECT_EQ(order["productId"].Text(), "coins");
    billing->Call("confirm", order["transactionId"]);
    EXPECT_EQ(take(), Names{"purchaseConfirmed"});
    billing->Call("fetchPurchases");
    EXPECT_EQ(take(), Names{"purchasesFetched"});
}

TEST_F(DeviceTest, ARewardIsEarnedByWatching) {
    Plugin* ads = Plugin::Find("AdMediation");
    std::string told;
    On heard{ads->Told, [&](const std::string& what, const Json&) { told += what + " "; }};
    auto watch = [&] {
        ads->Call("load", "rewarded", "a");
        Steps(15);
        ads->Call("show", "rewarded", "a", "MainMap");
        Steps(60);
        return std::exchange(told, {});
    };
    EXPECT_EQ(watch(), "loaded showed impression earnedReward dismissed ");
    ads->Script("show", {.answer = "closed"});
    EXPECT_EQ(watch(), "loaded showed impression dismissed ");
    ads->Script("load", {.answer = "empty"});
    EXPECT_EQ(watch(), "loadFailed failedToShow ");
}

TEST_F(DeviceTest, NotificationsComeWhenTheyAreDue) {
    Plugin* service = Plugin::Find("LocalNotifications");
    std::vector<std::string> delivered;
    On heard{service->Told, [&](const std::string&, const Json& data) { delivered.push_back(data["title"].Text()); }};
    auto post = [&](const char* title, int seconds) {
        return service->Call<int>(
            "post", Json(Json::Object{{"title", title}, {"fireTime", Clock::UtcMilliseconds() + seconds * 1000}}));
    };
    post("second", 2);
    post("first", 1);
    service->Call("cancel", post("never", 1));
    Steps(15);
    EXPECT_EQ(delivered, std::vector<std::string>{"first"});
    Steps(10);
    EXPECT_EQ(delivered, (std::vector<std::string>{"first", "second"}));
}

TEST_F(DeviceTest, WhatTheDiskDoesNotTakeIsRememberedUntilTheGameIsClosed) {
    Files::Write(data + "/file", "");
    Files::SetDataFolder(data + "/file");  // nothing can be written below it
    Plugin *form = Plugin::Find("ConsentForm"), *service = Plugin::Find("LocalNotifications");
    int delivered = 0;
    On told{service->Told, [&](const std::string&, const Json&) { ++delivered; }};
    form->Call("update", false);
    service->Call("post", Json(Json::Object{{"fireTime", Clock::UtcMilliseconds() + 500}}));
    Steps(10);
    EXPECT_EQ(form->Call<std::string>("status"), "notRequired");
    EXPECT_EQ(delivered, 1);
}

TEST_F(DeviceTest, CommandsTakeWordsAndSayWhatIsWrong) {
    EXPECT_EQ(Console::Run("test.repeat \"a b\" 2"), "a ba b");
    EXPECT_EQ(Console::Run("  "), "");
    EXPECT_EQ(Console::Run("test.repeat " + Console::Quote("a \"b\"\\\nhelp") + " 1"), "a \"b\"\\help");
    const std::string object = R"({"a b": {"c": "\\\"}"}, "d": [1, 2]})";
    EXPECT_EQ(Console::Run("test.repeat " + object + " 1"), object);
    EXPECT_TRUE(Console::Run("help").contains("Says a text again"));
    EXPECT_TRUE(Console::Run("help test.echo").contains("The same by another name"));
    EXPECT_EQ(Console::Run("test.echo a 2"), "aa");
    EXPECT_EQ(ErrorOf("test.echo a"), "Usage: test.echo text times");
    using namespace std::literals;
    EXPECT_EQ(Console::Run("test.repeat \0x 2"sv), "\0x\0x"sv);
    EXPECT_EQ(ErrorOf("test.repeat a"), "Usage: test.repeat text times");
    EXPECT_EQ(ErrorOf("test.repeat a 2 3"), "Usage: test.repeat text times");
    EXPECT_EQ(ErrorOf("test.repeat \"a 2"), "A quote is not closed");
    EXPECT_EQ(ErrorOf("nonsense"), "There is no command 'nonsense'; see help");
    EXPECT_NE(ErrorOf("test.repeat a many"), "none");

    EXPECT_EQ(Console::Run("phone battery 0.5"), "battery 0.5\n");
    EXPECT_EQ(Phone::Get().Battery(), 0.5f);
    EXPECT_EQ(Console::Run("phone locale zh_TW"), "locale zh_TW\n");
    EXPECT_EQ(Phone::Get().Language(), SystemLanguage::ChineseTraditional);
    EXPECT_EQ(Console::Run("phone timeZone America/Los_Angeles"), "timeZone America/Los_Angeles\n");
    EXPECT_EQ(Clock::UtcOffsetSeconds(), -8 * 3600) << "who has flown there has its time";
    Console::Run("phone timeZone Etc/UTC");
    EXPECT_EQ(Clock::UtcOffsetSeconds(), 0);
    Phone::Get().locale = "nb_NO";
    EXPECT_EQ(Phone::Get().Language(), SystemLanguage::Norwegian);
    Phone::Get().locale = "fil_PH";
    EXPECT_EQ(Phone::Get().Language(), SystemLanguage::Unknown) << "Filipino is not Finnish";
    Phone::Get().locale = "en_US";
    EXPECT_EQ(Phone::Get().Language(), SystemLanguage::English);
}

TEST_F(DeviceTest, ARunningGameAnswersOverItsSocket) {
    const std::string path = data + "/" + std::string(150, 'x') + "/console";
    ASSERT_TRUE(Console::Listen(path));
    std::atomic<bool> done = false;
    std::optional<std::string> first, second;
    std::jthread client([&] {
        first = Console::Ask(path, "test.repeat x 3");
        second = Console::Ask(path, "nonsense");
        done = true;
    });
    Application::SetHidden(true);
    while (!done) Application::WhilePaused.Raise();
    Application::SetHidden(false);
    EXPECT_EQ(first, "xxx");
    EXPECT_TRUE(second && second->starts_with("error: ")) << second.value_or("none");

    // It is frozen, and more ask it than may wait.
    std::vector<std::future<std::optional<std::string>>> asked;
    for (int i = 0; i < 12; ++i)
        asked.push_back(std::async(std::launch::async, [&] { return Console::Ask(path, "help", 1); }));
    for (auto& one : asked) EXPECT_EQ(one.get(), "error: the game is there, but has said nothing for 1 s");
    Files::Delete(path);
    EXPECT_EQ(Console::Ask(path, "help"), std::nullopt);

    // A second game that starts in the same moment finds no socket yet, but the lock.
    const std::string other = data + "/other";
    const int lock = open((other + ".lock").c_str(), O_CREAT | O_RDWR, 0600);
    ASSERT_EQ(flock(lock, LOCK_EX), 0);
    EXPECT_FALSE(Console::Listen(other));
    close(lock);
    EXPECT_TRUE(Console::Listen(other));
    Files::Write(data + "/file", "");
    EXPECT_TRUE(Console::Listen(data + "/file/console"))
        << "where nothing can be written, the game starts all the same";
}
