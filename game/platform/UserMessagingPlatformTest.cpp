#include "game/platform/UserMessagingPlatform.h"

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

using namespace platform;
using engine::Plugin;

namespace {

struct ConsentFormTest : testing::Test {
    ConsentFormTest() {
        engine::Clock::MakeVirtual();
        engine::Files::SetDataFolder(data);
        engine::Phone::Get().locale = "de_DE";
        engine::EngineLog::SetTerminal(false);
    }
    ~ConsentFormTest() override {
        engine::EngineLog::SetTerminal(true);
        engine::Phone::Get().locale = locale;
        engine::Phone::Get().reachability.reset();
        Plugin::ResetScripts();
        engine::Scene::Clear();
        engine::Clock::MakeReal();
        engine::Files::Delete(data);
        engine::Files::SetDataFolder("");
    }
    static void Seconds(int count) {
        while (count-- > 0)
            for (int i = 0; i < 10; ++i) engine::Application::Step(0.1f);
    }
    static UserConsentResult Ask(UserMessagingPlatform& platform) {
        UserConsentResult result;
        Fiber asking(
            [](this auto, UserMessagingPlatform& platform, UserConsentResult& result) -> Routine<> {
                result = co_await platform.ShowConsentForm();
            }(platform, result),
            FiberBucket::Manual);
        for (int i = 0; i < 50 && asking.Step(); ++i) engine::Application::Step(0.1f);
        return result;
    }
    const std::string data = fmt::format("{}/consent-{}", testing::TempDir(), getpid());
    const std::string locale = engine::Phone::Get().locale;
};

}  // namespace

TEST(UserConsentTest, IsReadFromWhatThePhoneKeeps) {
    struct Case {
        const char* stored;
        const char* purposes;  // the eleventh first
    };
    for (auto& [stored, purposes] :
         std::vector<Case>{{R"({"IABTCF_gdprApplies": 0, "IABTCF_PurposeConsents": "0"})", "11111111111"},
                           {R"({"IABTCF_gdprApplies": 1, "IABTCF_PurposeConsents": "1011"})", "00000001101"},
                           {R"({"IABTCF_gdprApplies": 1, "IABTCF_PurposeConsents": "1000000000x111"})", "00000000001"},
                           {R"({"IABTCF_gdprApplies": 1})", "00000000000"},
                           {"{}", "00000000000"},
                           {"", "00000000000"},
                           {"rubbish", "00000000000"}})
        EXPECT_EQ(UserConsent::Read(stored).PurposesConsent.to_string(), purposes) << stored;
}

TEST_F(ConsentFormTest, AsksWhereTheLawWantsItAndRemembersTheAnswer) {
    {
        UserMessagingPlatform platform;
        EXPECT_TRUE(platform.IsUserConsentRequired()) << "nothing is known yet";
        EXPECT_FALSE(platform.IsInitialized());
        Seconds(1);
        EXPECT_TRUE(platform.IsUserConsentRequired());
        EXPECT_TRUE(platform.IsInitialized());

        std::string told;
        On presented{platform.OnConsentFormPresented, [&] { told += "shown "; }};
        On failed{platform.OnUserConsentFailed, [&](auto& error) { told += fmt::format("failed {} ", error.Code); }};
        On agreed{platform.OnUserConsent, [&](auto& consent) { told += consent.PurposesConsent.to_string(); }};
        Plugin::Find("ConsentForm")->Script("load", {.answer = "failed"});
        EXPECT_FALSE(Ask(platform).Succeeded);
        EXPECT_EQ(std::exchange(told, ""), "failed 1 ") << "the form was never there";
        Plugin::Find("ConsentForm")->Script("load", {});
        Plugin::Find("ConsentForm")->Script("show", {.answer = "1011"});
        EXPECT_TRUE(Ask(platform).Succeeded);
        EXPECT_EQ(told, "shown 00000001101");
    }
    UserMessagingPlatform later;
    EXPECT_TRUE(later.HasUserConsentBefore());
    EXPECT_FALSE(later.IsUserConsentRequired());
    EXPECT_TRUE(later.GetUserConsent().MayPersonalizeAds());
    EXPECT_FALSE(later.GetUserConsent().MayUseData());
    engine::Phone::Get().locale = "en_US";
    Seconds(1);
    EXPECT_FALSE(later.HasUserConsentBefore());
    EXPECT_TRUE(later.GetUserConsent().AllPurposesConsented()) << "nobody asks there";
}

TEST_F(ConsentFormTest, WhoBeganWithoutAConnectionIsAskedOnceHeHasOne) {
    engine::Phone::Get().reachability = 0;
    UserMessagingPlatform platform;
    Seconds(1);
    EXPECT_FALSE(platform.IsInitialized());
    EXPECT_EQ(Ask(platform).Error.Code, 2);
    engine::Phone::Get().reachability = 1;
    EXPECT_TRUE(Ask(platform).Succeeded);
}

TEST_F(ConsentFormTest, WhoBeganWithoutAConnectionIsNotAskedWhereNobodyIs) {
    engine::Phone::Get().locale = "en_US";
    engine::Phone::Get().reachability = 0;
    UserMessagingPlatform platform;
    Seconds(1);
    engine::Phone::Get().reachability = 1;
    On shown{platform.OnConsentFormPresented, [] { ADD_FAILURE(); }};
    const auto result = Ask(platform);
    EXPECT_TRUE(result.Succeeded) << result.Error.Message;
    EXPECT_TRUE(result.UserConsent.AllPurposesConsented());
}
