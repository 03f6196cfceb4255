#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Application.h"
#include "game/accounts/AppleAccount.h"
#include "game/accounts/GoogleAccount.h"
#include "game/accounts/Inbox.h"
#include "game/accounts/Portraits.h"
#include "game/accounts/Profile.h"
#include "game/accounts/Users.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Logging.h"
#include "game/ui/Element.h"
#include "game/ui/Sprite.h"

using namespace accounts;
using engine::Application;
using engine::Files;
using engine::Plugin;

namespace {

// What lasts from run to run of a game is the storage.
struct SignInTest : testing::Test {
    SignInTest() {
        engine::Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
        engine::AddSimulators();
    }
    ~SignInTest() override {
        Plugin::ResetScripts();
        engine::EngineLog::SetTerminal(true);
    }
    template <class T> T Finish(Routine<T> routine) {
        std::optional<T> result;
        Fiber fiber([](this auto, auto routine, auto& result) -> Routine<> { result = co_await std::move(routine); }(
                                                                  std::move(routine), result));
        for (int i = 0; i < 600 && !result; ++i) Application::Step(1 / 60.f);
        return result.value();
    }
    static void Seconds(int count) {
        for (int i = 0; i < 60 * count; ++i) Application::Step(1 / 60.f);
    }
    Event<> resumed;
    MemoryString session;
    MemoryStorage storage;
    composition::ApplicationLifeCycleEvents life{session, resumed};
    const GoogleSigninSetupData project{"a.b.c", "https://accounts.example"};
};

// Signed in by what the phone itself has for that.
struct PhonesSignInTest : SignInTest {
    PhonesSignInTest() {
        life.BootWasCompleted();
        EXPECT_TRUE(Finish(google.DoLogin()));
    }
    Plugin& phone = *Plugin::Find("GoogleSignIn");
    GoogleSignin signin{project, phone};
    GoogleExternalAccount google{signin, storage, life};
};

}  // namespace

TEST_F(SignInTest, WhoSignsInIsKnownInTheNextRunUntilHeTakesItBack) {
    Plugin& phone = *Plugin::Find("org.corvane.oauth.OAuth");
    {
        const auto signin = CreateGoogleSignin(project, storage);
        GoogleExternalAccount google(*signin, storage, life);
        EXPECT_FALSE(google.IsSessionValid());
        ASSERT_TRUE(Finish(google.DoLogin()));
        EXPECT_EQ(google.GetUser()->Id, engine::Phone::Get().account);
        EXPECT_EQ(google.GetUser()->FirstName, "Test");
    }
    for (auto& [name, text] : storage.texts) EXPECT_FALSE(text.contains("example.com")) << name;
    const auto signin = CreateGoogleSignin(project, storage);
    GoogleExternalAccount google(*signin, storage, life);
    EXPECT_TRUE(google.IsSessionValid());
    int leaves = 0;
    On left{google.AccountLoggedOut, [&] { ++leaves; }};
    life.BootWasCompleted();
    Seconds(1);
    EXPECT_TRUE(google.IsSessionValid());

    // 2002: the account does not know the game any more.
    phone.Script("GetAuthorizationObject", {.answer = Json(R"({"mAuthorizationException": {"code": 2002}})")});
    resumed.Raise();
    Seconds(1);
    EXPECT_FALSE(google.IsSessionValid());
    EXPECT_EQ(leaves, 1);
}

TEST_F(SignInTest, WhoTurnsBackIsNotSignedIn) {
    Plugin::Find("org.corvane.oauth.OAuth")
        ->Script("GetAuthorizationObject",
                 {.answer = Json(R"({"mAuthorizationException": {"code": 1, "error": "cancelled"}})")});
    const LoginResult result = Finish(CreateGoogleSignin(project, storage)->Login());
    EXPECT_FALSE(result.Success);
    EXPECT_EQ(result.Error, "cancelled");
}

TEST_F(PhonesSignInTest, SaysWhetherThePermissionIsGoneOrOnlyTheNetwork) {
    EXPECT_EQ(google.GetUser()->DisplayName, "Test User");
    for (auto [status, isSignedIn] :
         {std::pair("NetworkError", true), {"DeveloperError", true}, {"InvalidAccount", false}}) {
        phone.Script("silentLogIn", {.answer = Json(status)});
        resumed.Raise();
        Seconds(1);
        EXPECT_EQ(google.IsSessionValid(), isSignedIn) << status;
    }
    phone.Script("logIn", {.answer = Json("Canceled")});
    EXPECT_EQ(Finish(signin.Login()).Error, "cancelled");
}

TEST_F(PhonesSignInTest, WhatItSaysOfWhoHasLeftIsNothingAboutWhoIsHere) {
    phone.Script("silentLogIn", {.delay = 2});
    resumed.Raise();
    ASSERT_TRUE(Finish(google.DoLogout(false)));
    const std::string before = std::exchange(engine::Phone::Get().account, "somebody");
    ASSERT_TRUE(Finish(google.DoLogin()));
    Seconds(3);
    EXPECT_EQ(google.GetUser()->Id, "somebody");
    engine::Phone::Get().account = before;
}

TEST_F(SignInTest, AppleSaysAtEachReturnWhetherThePlayerIsStillSignedIn) {
    life.BootWasCompleted();
    Plugin& phone = *Plugin::Find("AppleSignIn");
    auto back = [&] {
        resumed.Raise();
        Seconds(1);
    };
    {
        AppleAccount apple(storage, life);
        phone.Script("logIn", {.answer = Json("he turned back")});
        EXPECT_FALSE(Finish(apple.DoLogin()));
        EXPECT_FALSE(apple.GetUser());
        phone.Script("logIn", {});
        EXPECT_TRUE(Finish(apple.DoLogin()));
    }
    AppleAccount apple(storage, life);
    EXPECT_TRUE(apple.IsSessionValid());
    EXPECT_EQ(apple.GetUser()->FirstName, "Test");
    phone.Script("credentialState", {.answer = Json("transferred")});
    back();
    EXPECT_FALSE(apple.IsSessionValid());
    phone.Script("credentialState", {});
    back();
    EXPECT_TRUE(apple.IsSessionValid());

    int leaves = 0;
    On left{apple.AccountLoggedOut, [&] { ++leaves; }};
    phone.Tell(0, "revoked", "in the settings");
    back();
    EXPECT_EQ(leaves, 1);
    EXPECT_FALSE(apple.IsSessionValid() || apple.GetUser());
}

TEST(AccountTest, AppleIsOfferedOnItsOwnPhonesOnly) {
    auto& phone = engine::Phone::Get();
    MemoryStorage storage;
    MemoryString session;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life{session, resumed};
    const AppleAccount apple(storage, life);
    const std::string before = phone.operatingSystem;
    for (auto [system, isOffered] : {std::pair("Android OS 14 / API-34 (Linux)", false),
                                     {"iOS 12.4 / (Linux)", false},
                                     {"iOS 13.0 / (Linux)", true}}) {
        phone.operatingSystem = system;
        EXPECT_EQ(apple.IsAccountSupportedOnPlatform(), isOffered) << system;
    }
    phone.operatingSystem = before;
}

TEST(InboxTest, NobodySeesItEmptyWhileItIsFilledAnew) {
    struct Life : IInboxItem {
        std::string ItemType() const override { return "life"; }
        const InboxItemSender& Sender() const override { return sender; }
        std::string Id() const override { return "1"; }
        void Consume() override {}
        InboxItemSender sender;
    };
    Inbox inbox;
    int lives = 1;
    inbox.Register([&lives] {
        Inbox::Items items;
        for (int i = 0; i < lives; ++i) items.push_back(std::make_shared<Life>());
        return items;
    });
    std::vector<size_t> seen;
    On updated{inbox.InboxUpdated, [&] { seen.push_back(inbox.GetAll().size()); }};
    for (const int now : {1, 2, 0, 0}) {
        lives = now;
        inbox.Synchronize();
    }
    EXPECT_EQ(seen, (std::vector<size_t>{1, 2, 2, 0}));
}

TEST(AccountTest, APictureStandsInTheToken) {
    EXPECT_EQ(GetImageUrl("h.eyJwaWN0dXJlIjoiaHR0cHM6Ly9wL2E_Yj5jfsO8In0.s"), "https://p/a?b>c~ü");
    for (auto* token : {"", "a.b", "a.b.c", "a.b.c.d", "h.eyJwIjoxfQ.s"}) EXPECT_EQ(GetImageUrl(token), "") << token;
}

TEST(AccountTest, AFirstNameNeverBreaksALetter) {
    for (auto [name, first] :
         {std::pair("Rose Green", "Rose"), {"", ""}, {"さくらさくらさくら", "さくらさく"}, {" x", ""}})
        EXPECT_EQ(CloudUser{.DisplayName = name}.GetFirstName(5), first);
}

TEST(AccountTest, NoNameSpoilsTheLineAroundIt) {
    for (auto [name, shown] :
         std::initializer_list<std::pair<std::string, std::string>>{{"Rose", "Rose"},
                                                                    {"  a\nb\t", "a b"},
                                                                    {"\u3000さくら\u3000", "さくら"},
                                                                    {"\u3000\u3000", ""},
                                                                    {"\u202Eevil\u202C", "evil"},
                                                                    {"שלום 🌹", "שלום 🌹"},
                                                                    {std::string(500, 'x'), std::string(24, 'x') + "…"},
                                                                    {"\xff\xfe", "\uFFFD\uFFFD"},
                                                                    {" \u2066 ", ""}})
        EXPECT_EQ(NameToShow(name), shown) << name;
}

TEST(PortraitTest, AFrameOfSeveralPartsIsMadeOnlyForWhoWearsIt) {
    const std::string folder = fmt::format("{}/frames-{}", testing::TempDir(), getpid());
    Files::Write(
        folder + "/resources/AvatarFrameContainer.json",
        R"({"class": "AvatarFrameContainer", "avatarFrames": [{"id": "Comet", "frameObject": "Frames/Comet"}]})");
    Files::Write(folder + "/resources/Frames/Comet.json", R"({"components": [{"class": "UIElement"}]})");
    Files::SetAssetFolder(folder);
    engine::Resources::Reset();
    EXPECT_EQ(AllAvatarFrames(), std::vector<std::string>{"Comet"});
    auto& object = engine::Object::Create("portrait");
    object.Add<ui::UIElement>().SetSize({92, 92});
    auto& frame = engine::Object::Create("frame", &object);
    frame.Add<ui::UIElement>();
    auto& portrait = object.Add<UserImageWidget>();
    portrait.frame = &frame.Add<ui::UISprite>();
    for (auto& [worn, parts] : {std::pair("Gold", 0u), {"Comet", 1u}, {"Comet", 1u}, {"", 0u}}) {
        portrait.Show({.Features = engine::Json::Object{{"frame", worn}}});
        Application::Step(0.01f);
        EXPECT_EQ(frame.Children().size(), parts) << worn;
        for (auto& made : frame.Children()) EXPECT_EQ(ui::GetElementSize(*made), Vec2(92, 92));
    }
    object.DestroyNow();
    Files::SetAssetFolder("");
    engine::Resources::Reset();
    Files::Delete(folder);
}

TEST(OAuthStateTest, WhatThePhoneAddsGoesBackAsAnEmptyObject) {
    const auto state = foundation::JsonSerializer::Decode<AuthenticationState>(
        R"({"refreshToken": "r", "lastAuthorizationResponse": {"code": "c", "additional_parameters": {"a": "b"}}})");
    ASSERT_TRUE(state);
    const std::string text = foundation::JsonSerializer::Encode(*state);
    EXPECT_TRUE(text.contains(R"("additional_parameters":{})")) << text;
}
