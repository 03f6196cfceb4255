#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/device/Phone.h"
#include "engine/device/Simulators.h"
#include "engine/scene/Application.h"
#include "game/accounts/GoogleAccount.h"
#include "game/accounts/Portraits.h"
#include "game/accounts/Users.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/foundation/Logging.h"

using namespace accounts;
using engine::Application;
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
    Event<> resumed;
    MemoryString session;
    MemoryStorage storage;
    composition::ApplicationLifeCycleEvents life{session, resumed};
    const GoogleSigninSetupData project{"a.b.c", "https://accounts.example"};
};

}  // namespace

TEST_F(SignInTest, WhoSignsInIsKnownInTheNextRunUntilHeTakesItBack) {
    Plugin& phone = *Plugin::Find("org.corvane.oauth.OAuth");
    {
        OAuthSignin signin(project, storage);
        GoogleExternalAccount google(signin, storage, life);
        EXPECT_FALSE(google.IsSessionValid());
        ASSERT_TRUE(Finish(google.DoLogin()));
        EXPECT_EQ(google.GetUser()->Id, engine::Phone::Get().account);
        EXPECT_EQ(google.GetUser()->FirstName, "Test");
    }
    OAuthSignin signin(project, storage);
    GoogleExternalAccount google(signin, storage, life);
    EXPECT_TRUE(google.IsSessionValid());
    int leaves = 0;
    On left{google.AccountLoggedOut, [&] { ++leaves; }};
    life.BootWasCompleted();
    for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
    EXPECT_TRUE(google.IsSessionValid());

    // 2002: the account does not know the game any more.
    phone.Script("GetAuthorizationObject", {.answer = Json(R"({"mAuthorizationException": {"code": 2002}})")});
    resumed.Raise();
    for (int i = 0; i < 60; ++i) Application::Step(1 / 60.f);
    EXPECT_FALSE(google.IsSessionValid());
    EXPECT_EQ(leaves, 1);
}

TEST_F(SignInTest, WhoTurnsBackIsNotSignedIn) {
    Plugin::Find("org.corvane.oauth.OAuth")
        ->Script("GetAuthorizationObject",
                 {.answer = Json(R"({"mAuthorizationException": {"code": 1, "error": "cancelled"}})")});
    OAuthSignin signin(project, storage);
    const LoginResult result = Finish(signin.Login());
    EXPECT_FALSE(result.Success);
    EXPECT_EQ(result.Error, "cancelled");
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
                                                                    {"\u202Eevil\u202C", "evil"},
                                                                    {"שלום 🌹", "שלום 🌹"},
                                                                    {std::string(500, 'x'), std::string(24, 'x') + "…"},
                                                                    {"\xff\xfe", "\uFFFD\uFFFD"},
                                                                    {" \u2066 ", ""}})
        EXPECT_EQ(NameToShow(name), shown) << name;
}
