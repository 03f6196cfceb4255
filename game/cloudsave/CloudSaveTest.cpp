#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "engine/base/Files.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/backend/CloudRequestRunner.h"
#include "game/cloudsave/SettingsSync.h"
#include "game/economy/Inventory.h"
#include "game/foundation/JsonDifference.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/MainLevels.h"
#include "service/InGame.h"

using namespace cloudsave;
using economy::InventoryPersistableState;
using engine::Application;
using engine::Clock;
using engine::Type;
using persistence::Saved;
using persistence::UserSettings;

namespace {

constexpr const char* address = "https://test.garden";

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
    std::string name;
    bool isSignedIn = true;
    std::string AccountType() const override { return "google"; }
    bool IsSessionValid() const override { return isSignedIn; }
    std::optional<accounts::ExternalUser> GetUser() const override {
        return isSignedIn ? std::optional(accounts::ExternalUser{.Id = name, .AccountType = "google"}) : std::nullopt;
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
    TestAccount google;
    accounts::LogoutNotices notices;
    accounts::UserRegistrator users{backend, storage, synchronizer, externalAccounts, analytics, notices};
    accounts::ProfileAccess profiles{backend, storage, synchronizer, settings, analytics};
    NoViews views;
    views::SpinnerViewController spinner{views};
    accounts::Account account{externalAccounts, users, profiles, device, spinner, analytics};
    Compatibility compatibility{storage, life, account, "2.9.5"};
    Picks picks;
    UserSettingsCloudSynchronizer sync{backend, settings,     storage, compatibility, picks,
                                       account, synchronizer, life,    analytics};

    PhoneRun(const service::Service& service, DiskStorage& storage, std::string uid, std::string player = "ann")
        : storage(storage), backend({address, service.GameSecret()}, storage, installId) {
        storage.Begin();
        backend.deviceUid = std::move(uid);
        backend.SetDeviceRegistrator([this] { return device.CreateOrUpdateDevice(); });
        google.name = std::move(player);
        externalAccounts.RegisterExternalAccount(google);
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
    void LogIn() { Finish(users.CreateOrUpdateUser()); }
    void Sync(int mostFrames = 1000) { Finish(sync.Synchronize(), mostFrames); }
    void Return() {
        resumed.Raise();
        Sync();
    }
};

class CloudSaveTest : public testing::Test {
protected:
    CloudSaveTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
    }
    ~CloudSaveTest() override {
        engine::WebOk();
        engine::EngineLog::SetTerminal(true);
        site.reset();
        service.reset();
        engine::Files::Delete(folder);
    }
    const std::string folder = fmt::format("{}/world-{}", testing::TempDir(), getpid());
    std::unique_ptr<service::Service> service = service::OpenWorld(folder);
    std::shared_ptr<void> site = engine::WebRequest::Serve(
        address, [this](const engine::WebQuestion& question) { return service->Answer(question); });
    DiskStorage first, second;
};

// Something happens to a value of any type, as in play: numbers grow, marks are set, things are added.
void Change(const Type& type, void* value, std::mt19937& random) {
    const std::string name = fmt::format("thing {}", random() % 4);
    auto& shape = type.Operations();
    switch (type.GetKind()) {
        case Type::Kind::Bool:
            *static_cast<bool*>(value) = true;
            break;
        case Type::Kind::Integer:
            if (shape.size == 4) *static_cast<int*>(value) += static_cast<int>(random() % 9) + 1;
            if (shape.size == 8) *static_cast<int64_t*>(value) += random() % 9 + 1;
            break;
        case Type::Kind::Real:
            if (shape.size == 4) *static_cast<float*>(value) += 1;
            if (shape.size == 8) *static_cast<double*>(value) += 1;
            break;
        case Type::Kind::Text:
            *static_cast<std::string*>(value) = name;
            break;
        case Type::Kind::List:
            // Lists of objects stand beside others that must be as long.
            if (shape.append && type.Element().GetKind() != Type::Kind::Class)
                Change(type.Element(), shape.append(value), random);
            break;
        case Type::Kind::Map:
            if (type.KeyType().GetKind() == Type::Kind::Text)
                Change(type.Element(), shape.insert(value, &name), random);
            break;
        case Type::Kind::Optional:
            Change(type.Element(), shape.put(value), random);
            break;
        case Type::Kind::Class: {
            if (&type == &engine::TypeOf<engine::DateTime>) {
                *static_cast<engine::DateTime*>(value) = engine::DateTime::UtcNow().AddSeconds(random() % 1000);
                break;
            }
            std::vector<const engine::Member*> keyed;
            for (auto* member : type.Members())
                if (member->Find("Key") && !member->IsProperty()) keyed.push_back(member);
            if (keyed.empty()) break;
            auto& member = *keyed[random() % keyed.size()];
            Change(*member.type, type.MemberAddress(value, member), random);
            break;
        }
        default:
            break;
    }
}

Json Everything(const UserSettings& settings) {
    Json privateSettings, publicSettings;
    settings.UserSettingsToHashTable(privateSettings, publicSettings);
    return Json::Object{{"private", privateSettings}, {"public", publicSettings}};
}

}  // namespace

TEST_F(CloudSaveTest, AProgressFollowsItsPlayerToANewPhone) {
    {
        PhoneRun old(*service, first, "one");
        old.LogIn();
        old.Earn(100);
        int met = 0;
        On synced{old.settings.SettingsSynced, [&] { ++met; }};
        old.Sync();
        EXPECT_EQ(met, 0) << "the account had nothing yet";
        old.Earn(50);
        old.settings.GetSettings<levelplay::MainProgression>()->Progress = 12;
        old.Sync();
        EXPECT_EQ(met, 1);
    }
    PhoneRun fresh(*service, second, "two");
    fresh.LogIn();
    fresh.Sync();
    EXPECT_EQ(fresh.Coins(), 150);
    EXPECT_EQ(fresh.settings.GetSettings<levelplay::MainProgression>()->Progress, 12);
}

TEST_F(CloudSaveTest, AnotherPlayerIsAskedWhoseProgressItShallBe) {
    {
        PhoneRun bobs(*service, second, "two", "bob");
        bobs.LogIn();
        bobs.Earn(7);
        bobs.Sync();
    }
    for (const auto pick : {LoginPickResult::Cancel, LoginPickResult::Continue}) {
        PhoneRun phone(*service, first, "one");
        phone.LogIn();
        if (phone.Coins() == 0) phone.Earn(100);
        phone.Sync();
        phone.google.name = "bob";
        phone.picks.pick = pick;
        phone.LogIn();
        phone.Sync();
        EXPECT_EQ(phone.picks.asked, 1);
        EXPECT_EQ(phone.Coins(), pick == LoginPickResult::Continue ? 7 : 100);
        EXPECT_EQ(phone.users.HasValidUser(), pick == LoginPickResult::Continue);
    }
}

// Each record's rule, whatever has happened on either phone, and whoever comes first.
TEST_F(CloudSaveTest, TwoPhonesAgreeAboutEveryRecord) {
    std::mt19937 random(5);
    PhoneRun one(*service, first, "one"), two(*service, second, "two");
    for (auto* phone : {&one, &two}) {
        phone->LogIn();
        phone->Sync();
    }
    one.Return();
    int coins = one.Coins();
    for (int round = 0; round < 40; ++round) {
        for (auto* phone : {&one, &two}) {
            for (int events = static_cast<int>(random() % 12); events > 0; --events) {
                const auto records = Type::Marked("Record");
                const Type& type = *records[random() % records.size()];
                // What these hold belongs together, and a member alone never changes; or it is each device's own.
                static const std::set<std::string_view> wholes{"in", "props",     "rpg",  "la",
                                                               "st", "piggyBank", "thst", "atps"};
                const std::string_view name = type.Find("Record")->Text();
                if (wholes.contains(name) || name.starts_with("merge")) continue;  // so are all of a merge board
                Change(type, const_cast<void*>(phone->settings.GetSettings(type)), random);
            }
            const int earned = static_cast<int>(random() % 50),
                      spent = std::min(static_cast<int>(random() % 20), coins / 2);
            phone->Earn(earned - spent);
            coins += earned - spent;
        }
        auto* quicker = random() % 2 ? &one : &two;
        auto* slower = quicker == &one ? &two : &one;
        quicker->Return();
        slower->Return();
        quicker->Return();
        EXPECT_EQ(one.Coins(), coins) << round;
        const Json here = Everything(one.settings), there = Everything(two.settings);
        Json differs, gone;
        HashtableDifference::CollectDiffPaths(here, there, "", differs, gone);
        ASSERT_FALSE(HashtableDifference::AnyDifference(here, there))
            << "MergeFromOther of these records does not lead to the same on both phones; if they are changed only as "
               "a whole, add them to `wholes` above: "
            << differs.Write() << gone.Write();
    }
}

// Whatever is cut short, the game, the answer or both, and in whichever frame: nothing is given or taken twice.
TEST_F(CloudSaveTest, ASyncThatIsCutShortIsMendedByTheNext) {
    for (auto* storage : {&first, &second}) {  // without a common beginning only the larger amount counts
        PhoneRun phone(*service, *storage, storage == &first ? "one" : "two");
        phone.LogIn();
        phone.Sync();
    }
    int coins = 0;
    std::mt19937 random(3);
    for (int kill = 0; kill < 200; ++kill) {
        const bool isFirst = kill % 3 != 0;
        DiskStorage& storage = isFirst ? first : second;
        {
            PhoneRun phone(*service, storage, isFirst ? "one" : "two");
            phone.LogIn();
            const int earned = static_cast<int>(random() % 100) - (coins > 1000 ? 60 : 0);
            phone.Earn(earned);
            coins += earned;
            Application::Step(1 / 60.f);
            if (random() % 3 == 0) engine::WebLose("*/user-settings/*");
            phone.Sync(static_cast<int>(random() % 12));
            if (random() % 4 == 0) phone.Earn(1000);  // in a frame that does not come to its end
        }
        storage.Kill();
        engine::WebOk();
        if (random() % 5 == 0) {  // the service too
            site.reset();
            service.reset();
            service = service::OpenWorld(folder);
            site = engine::WebRequest::Serve(
                address, [this](const engine::WebQuestion& question) { return service->Answer(question); });
        }
        if (kill % 10 != 9) continue;
        PhoneRun one(*service, first, "one"), two(*service, second, "two");
        for (auto* phone : {&one, &two, &one, &two}) {
            phone->LogIn();
            phone->Return();
        }
        ASSERT_EQ(one.Coins(), coins) << kill;
        ASSERT_EQ(two.Coins(), coins) << kill;
    }
}

TEST_F(CloudSaveTest, AnOldGameStaysAwayFromANewerProgress) {
    bool refuses = true;
    site = engine::WebRequest::Serve(address, [&](const engine::WebQuestion& question) {
        auto answer = service->Answer(question);
        if (refuses && question.path.contains("user-settings")) {
            Json body = Json::Parse(answer.body);
            body["returnCode"] = -20;
            body["minCompatibleVersion"] = "2.10.0";
            body.Erase("userSettings");
            answer.body = body.Write();
        }
        return answer;
    });
    {
        PhoneRun phone(*service, first, "one");
        phone.LogIn();
        phone.Sync();
        EXPECT_TRUE(phone.compatibility.ShouldShowIncompatibleView);
        EXPECT_EQ(phone.compatibility.GetCompatibilityStatus().RequiredApplicationVersion, "2.10.0");
        refuses = false;
        phone.Sync();
        EXPECT_FALSE(phone.settings.CloudCopy()) << "it does not even ask";
    }
    PhoneRun phone(*service, first, "one");
    EXPECT_TRUE(phone.compatibility.IsBlocked());
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(phone.session, resumed);
    Compatibility updated(first, life, phone.account, "2.10");
    life.BootWasCompleted();
    EXPECT_FALSE(updated.IsBlocked());
}
