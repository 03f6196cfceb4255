#include "game/backend/DeviceRegistration.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "game/backend/BackendTestTypes.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace backend;
using engine::Application;
using engine::Clock;

namespace {

struct DeviceRegistrationTest : testing::Test {
    DeviceRegistrationTest() {
        Clock::MakeVirtual();
        installId.Set("i1");
        backend.Answer(CreateOrUpdateDevice, {{.Id = "d1", .PlayerId = "p1", .CountryCode = "IT"}});
    }
    ~DeviceRegistrationTest() override { Clock::MakeReal(); }

    struct Push : IPushNotification {
        bool IsPushNotificationsEnabled() const override { return true; }
        std::optional<std::string> GetPlayerId() const override { return std::nullopt; }
        std::optional<std::string> GetToken() const override { return token; }
        std::string token = "tok";
    } push;
    MemoryStorage storage;
    platform::InstallId installId{storage};
    FakeBackend backend;
    DeviceRegistrator registrator{backend, storage, installId, &push};

    size_t Register() {  // how often the service was asked
        const size_t before = backend.asked.size();
        Fiber first(registrator.CreateOrUpdateDevice()), second(registrator.CreateOrUpdateDevice());
        for (int i = 0; i < 4; ++i) Application::Step(0.1f);
        EXPECT_TRUE(first.IsTerminated() && second.IsTerminated());
        return backend.asked.size() - before;
    }
};

}  // namespace

TEST_F(DeviceRegistrationTest, RegistersWhenThereIsAReason) {
    EXPECT_FALSE(backend.IsAvailable(Auth::Device));
    EXPECT_TRUE(backend.IsAvailable(Auth::DeviceRegistration));
    EXPECT_EQ(Register(), 1u) << "two that want it at once make one request";
    EXPECT_TRUE(backend.IsAvailable(Auth::Device));
    EXPECT_EQ(registrator.GetDevice()->CountryCode, "IT");
    EXPECT_EQ(Register(), 0u);

    push.token = "new";
    EXPECT_EQ(Register(), 1u);
    installId.Delete();
    EXPECT_EQ(Register(), 1u);
    installId.Set("i1");
    registrator.ResetDevice();
    EXPECT_FALSE(backend.IsAvailable(Auth::Device));
    EXPECT_EQ(Register(), 1u);
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 30LL * 86'400'000);
    backend.answers.clear();
    EXPECT_EQ(Register(), 1u);
    EXPECT_TRUE(registrator.HasValidDevice()) << "a failure changes nothing";
    EXPECT_EQ(Register(), 1u);
}

TEST_F(DeviceRegistrationTest, TheServiceKnowsTheFingerprint) {
    EXPECT_EQ(DeviceRegistrator::BuildHash({.Uid = "dev-1",
                                            .Type = "Android",
                                            .Store = "google",
                                            .SystemLanguage = "English",
                                            .SystemTimezone = "UTC",
                                            .PushEnabled = true,
                                            .PushNotificationToken = "tok"}),
              "f9f5fe7af1a878eb5dfabe8849f1915198504229");
}
