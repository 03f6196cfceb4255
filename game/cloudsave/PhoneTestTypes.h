#pragma once

// Phones of players who all ask one service, as a test plays them:
//
//     TEST_F(WorldTest, …) {
//         PhoneRun phone(*service, first, "one", "ann");         // a run of the game; `first` is what the phone keeps
//         phone.LogIn();
//         phone.Earn(100);
//         phone.Sync();
//     }

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/accounts/Profile.h"
#include "game/analytics/Analytics.h"
#include "game/backend/CloudRequestRunner.h"
#include "game/cloudsave/SettingsSync.h"
#include "game/economy/Inventory.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Logging.h"
#include "game/platform/DeviceUtils.h"
#include "game/views/SharedViews.h"
#include "service/ServiceTestTypes.h"

namespace cloudsave {

using economy::InventoryPersistableState;
using engine::Application;
using engine::Clock;
using persistence::Saved;
using persistence::UserSettings;

inline constexpr const char* address = "https://test.garden";

// Keeps what a frame has changed from its end on, as a phone's file does: a kill leaves the rest behind.
struct DiskStorage : MemoryStorage {
    std::map<std::string, std::string> written;
    bool isCut = false;  // the run has been killed, and only seems to go on
    On frameEnd{Application::LateUpdates, [this](engine::Late group) {
                    if (group == engine::Late::Flush) Flush();
                }};
    void Flush() override {
        if (!isCut) written = texts;
    }
    void Begin() {
        written = texts;
        isCut = false;
    }
    void Kill() { texts = written; }
};

// An account elsewhere that needs no screens.
struct TestAccount : accounts::IExternalAccount {
    explicit TestAccount(std::string type, bool isSignedIn = false) : type(std::move(type)), isSignedIn(isSignedIn) {}
    const std::string type;
    std::string name, token = "his";
    bool isSignedIn;
    std::string AccountType() const override { return type; }
    bool IsSessionValid() const override { return isSignedIn; }
    bool IsDetached() const override { return type == "facebook"; }
    std::optional<accounts::ExternalUser> GetUser() const override {
        return isSignedIn ? std::optional(accounts::ExternalUser{.Id = name, .AccessToken = token, .AccountType = type})
                          : std::nullopt;
    }
    Routine<bool> DoLogin() override { co_return isSignedIn = true; }
    Routine<bool> DoLogout(bool) override { co_return !(isSignedIn = false); }
};

struct Picks : IUserSettingsProvider {
    LoginPickResult pick = LoginPickResult::Continue;
    int asked = 0;
    Routine<LoginPickResult> ChooseUserSettingsForUserSwitch(Json, Json) override {
        ++asked;
        co_return pick;
    }
    Routine<> ShowApplicationQuitView() override { co_return; }
};

struct NoViews : views::IViewPresentation {
    bool IsAnimatingViews() const override { return false; }
    std::shared_ptr<views::UIViewState> ShowView(views::UIView&) override { return nullptr; }
    Routine<std::any> ShowViewAndWait(views::UIView&) override { co_return std::any(); }
    void CloseAndDestroyView(views::UIView&) override {}
    Routine<> Hide(Handle<views::UIView>) override { co_return; }
};

// A run of the game on one phone. The storage is the phone's, and outlives it.
struct PhoneRun {
    DiskStorage& storage;
    Event<> resumed;
    MemoryString session, stored, bundleVersion;
    composition::ApplicationLifeCycleEvents life{session, resumed};
    analytics::Analytics analytics;
    ConfigurationService configuration{stored, bundleVersion, 1, true};
    platform::InstallId installId{storage};
    platform::InternetConnectionStatus connection;
    backend::CloudRequestRunner backend;
    backend::DeviceRegistrator device{backend, storage, installId, nullptr};
    cloud::CloudSynchronizer synchronizer{backend, connection, analytics, storage};
    UserSettings settings{storage};
    accounts::ExternalAccountRepository externalAccounts{
        analytics, configuration.GetConfiguration<accounts::ExternalAccountsSynchronizationConfiguration>()};
    TestAccount google{"google", true}, apple{"apple"}, facebook{"facebook"};
    accounts::LogoutNotices notices;
    accounts::UserRegistrator users{backend, storage, synchronizer, externalAccounts, analytics, notices};
    accounts::ProfileAccess profiles{backend, storage, synchronizer, settings, analytics};
    NoViews views;
    views::SpinnerViewController spinner{views};
    accounts::Account account{externalAccounts, users, profiles, device, spinner, analytics};
    accounts::AccountMonitors monitors{account, externalAccounts, users, profiles, notices,
                                       backend, synchronizer,     life,  analytics};
    Compatibility compatibility{storage, life, account, "2.9.5"};
    Picks picks;
    UserSettingsCloudSynchronizer sync{backend, settings,     storage, compatibility, picks,
                                       account, synchronizer, life,    analytics};

    PhoneRun(const service::Service& service, DiskStorage& storage, std::string uid, const std::string& player = "ann")
        : storage(storage), backend({address, service.GameSecret()}, storage, installId) {
        storage.Begin();
        backend.deviceUid = std::move(uid);
        backend.SetDeviceRegistrator([this] { return device.CreateOrUpdateDevice(); });
        for (auto* account : {&google, &apple, &facebook}) {
            account->name = player;
            externalAccounts.RegisterExternalAccount(*account);
        }
        life.BootWasCompleted();
    }
    ~PhoneRun() { storage.isCut = true; }

    Saved<InventoryPersistableState> inventory{settings};
    int Coins() { return inventory->items["Coin"]; }
    void Earn(int coins) {
        inventory->items["Coin"] += coins;
        inventory.Save();
    }

    template <class T> static void Finish(Routine<T> routine, int mostFrames = 1000) {
        Fiber fiber(
            [](this auto, Routine<T> routine) -> Routine<> { co_await std::move(routine); }(std::move(routine)));
        for (int i = 0; i < mostFrames && !fiber.IsTerminated(); ++i) Application::Step(1 / 60.f);
    }
    template <class T> static T Await(Routine<T> routine) {
        std::optional<T> result;
        Finish([](this auto, Routine<T> routine, std::optional<T>& result) -> Routine<> {
            result = co_await std::move(routine);
        }(std::move(routine), result));
        return std::move(result).value();
    }
    void LogIn() { Finish(users.CreateOrUpdateUser()); }
    void Sync(int mostFrames = 1000) { Finish(sync.Synchronize(), mostFrames); }
    void Return() {
        resumed.Raise();
        Sync();
    }
};

class WorldTest : public testing::Test {
protected:
    WorldTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
    }
    ~WorldTest() override {
        engine::WebOk();
        engine::EngineLog::SetTerminal(true);
        site.reset();
        service.reset();
        engine::Files::Delete(folder);
    }
    const std::string folder = service::FreshFolder();
    std::unique_ptr<service::Service> service = service::OpenWorld(folder);
    std::shared_ptr<void> site = engine::WebRequest::Serve(
        address, [this](const engine::WebQuestion& question) { return service->Answer(question); });
    DiskStorage first, second;
};

}  // namespace cloudsave
