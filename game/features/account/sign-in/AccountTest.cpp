#include "game/features/account/sign-in/AccountPopup.h"
#include "game/features/account/sign-in/Notices.h"

#include "engine/device/Phone.h"
#include "engine/device/Plugin.h"
#include "game/accounts/AccountSystems.h"
#include "game/accounts/AccountTestTypes.h"
#include "game/app/OnScreen.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FullScreenManager.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/settings/Settings.h"
#include "game/ui/Label.h"

namespace features::account {

class AccountTest : public testing::Test {
protected:
    AccountTest() {
        accounts::AnswerSignIn(game.backend);
        for (auto* path : {backend::LogoutFromDeviceUser.path, backend::UserDelete.path})
            game.backend.answers[path] = [](const Json&) { return Json(Json::Object{}); };
        game.Configure(
            R"({"Placements": {"MapIdle": {"Unskippable": [{"ID": "LogoutNatively", "Enabled": true},
                {"ID": "UnsupportedAccountLogout", "Enabled": true}, {"ID": "FacebookExpiringWarning", "Enabled": true}]}},
                "AccountTypes": {"AccountTypeConfigurations": [{"AccountType": "google", "Enabled": true}]}})");
        game.Get<accounts::GoogleSynchronizationSystem>();
        game.Get<SocialSystem>();
        game.Get<PlatformAuthenticationViewsClientSystem>();
    }
    template <class F> Fiber Start(F run) {
        return Fiber([](this auto, F run) -> Routine<> { co_await run(); }(std::move(run)));
    }
    Fiber Authenticate() {
        return Start([this] { return game.Get<Authentication>().AuthenticateBasedOnLoginState(); });
    }
    void SignIn() {
        Fiber fiber = Start([this] { return game.Get<accounts::Account>().DoLogin("google"); });
        game.Seconds(3);
        ASSERT_TRUE(IsLoggedIn());
    }
    bool IsLoggedIn() { return game.Get<accounts::Account>().IsUserLoggedIn(); }
    TestGame game;
};

TEST_F(AccountTest, TheFirstSignInOnADeviceExplainsItselfAndAllSayHowTheyWent) {
    Fiber first = Authenticate();
    game.Await<InfoView>();
    game.Play("wait 2\ntap go\nuntil LoginView\ntap google\nuntil AuthenticationResultView\nwait 1");
    EXPECT_TRUE(game.View<AuthenticationResultView>()->info->text.contains("signed in to Google"));
    EXPECT_TRUE(IsLoggedIn());
    game.Play("tap ok\nwait 1");
    EXPECT_TRUE(first.IsTerminated());

    first = Authenticate();  // now it is the way out
    game.Play("until LogoutView\ntap PlatformButton(Clone)\nuntil AuthenticationResultView\nwait 1\ntap ok\nwait 1");
    EXPECT_FALSE(IsLoggedIn());

    game.backend.answers.erase(backend::CreateOrUpdateUser.path);
    for (const bool hasLine : {false, true}) {
        engine::Phone::Get().reachability = hasLine ? 2 : 0;
        first = Authenticate();
        game.Play("until LoginView\ntap google\nuntil AuthenticationResultView\nwait 1");
        const std::string& said = game.View<AuthenticationResultView>()->info->text;
        EXPECT_TRUE(said.contains("error"));
        EXPECT_NE(said.contains("No internet connection"), hasLine);
        game.Play("tap ok\nwait 1");
    }
    EXPECT_FALSE(IsLoggedIn());

    first = Authenticate();
    game.Play("until LoginView\nwait 1\ntap close\nwait 1");
    EXPECT_TRUE(first.IsTerminated());
}

TEST_F(AccountTest, WhoIsInAHurrySeesAllAdvantagesBeforeHeGoesOn) {
    Fiber first = Authenticate();
    auto& view = game.Await<InfoView>();
    view.DoneClicked();
    EXPECT_FALSE(view.IsClosing());
    auto* panel = view.GetObject().FindBelow<PlatformBenefitsComponent>();
    for (size_t i = 0; i < panel->benefits.size(); ++i)
        EXPECT_EQ(panel->activeCheckMarks[i]->IsActive(), panel->benefits[i]->GetObject().IsActive()) << i;
    view.DoneClicked();
    EXPECT_TRUE(view.IsClosing());
}

TEST_F(AccountTest, WhoSignsOutHearsOfItBeforeHisProfileHasCome) {
    SignIn();
    game.backend.answers[backend::GetProfile.path] = [this](const Json&) {
        game.backend.secondsToAnswer = 60;
        return Json(Json::Object{});
    };
    Fiber out = Authenticate();
    game.Play("until LogoutView\ntap PlatformButton(Clone)\nuntil AuthenticationResultView");
}

TEST_F(AccountTest, AccountsStandInTheOrderInWhichTheyAreOffered) {
    auto& view = Create<LoginView>("PlatformAuthentication/LoginView");
    view.Offer(AuthenticationType::Login, {"google", "apple"});
    const auto buttons = view.GetObject().FindAllBelow<PlatformButton>();
    ASSERT_EQ(buttons.size(), 2u);
    EXPECT_GT(buttons[0]->GetTransform().Position().y, buttons[1]->GetTransform().Position().y);
}

// As who keeps this phone's progress when his account has one of its own.
TEST_F(AccountTest, WhoIsSignedOutBehindTheResultIsNotToldThatHeIsSignedIn) {
    game.ShowMap();
    Fiber login = Authenticate();
    game.Play("until InfoView\nwait 2\ntap go\nuntil LoginView\ntap google\nuntil AuthenticationResultView\nwait 1");
    Fiber kept = Start([this] { return game.Get<accounts::Account>().DoLogout({.SilentLogout = true}); });
    game.Seconds(2);
    EXPECT_FALSE(game.View<AuthenticationResultView>());
    EXPECT_FALSE(game.View<LoginView>());
    EXPECT_TRUE(login.IsTerminated());
}

TEST_F(AccountTest, TheFirstSignInFillsTheLivesAndWhoIsSignedInHasMore) {
    game.Configure(R"({"AccountTypes": {"AccountTypeConfigurations": [{"AccountType": "google", "Enabled": true}]},
                       "LivesConfig": {"NotLoggedInMaxlives": 5, "LoggedInMaxlives": 8, "LifeRegenerationTime": 1800}})");
    game.ShowMap();
    auto& lives = game.Get<economy::LivesManager>();
    SignIn();
    EXPECT_EQ(lives.GetLivesCount(), 8);
    EXPECT_EQ(lives.LifeRegenerationMaxCount(), 8);
    Fiber out = Start([this] { return game.Get<accounts::Account>().DoLogout(); });
    game.Seconds(2);
    EXPECT_EQ(lives.LifeRegenerationMaxCount(), 5);
    lives.ConsumeOneLife("Test");
    SignIn();
    EXPECT_EQ(lives.GetLivesCount(), 7) << "only the first time";
}

// Such as by the phone's settings.
TEST_F(AccountTest, TheLineInTheSettingsKnowsAlsoOfALogoutThatNobodyAskedFor) {
    SignIn();
    game.Get<settings::SettingsSystem>();
    game.ShowMap();
    game.Play("tap SettingsButton\nuntil AccountButton(Clone)/in\nwait 1");
    game.Get<accounts::ExternalAccountRepository>().AccountLoggedOut.Raise("google");
    game.Play("gone AccountButton(Clone)/in\nuntil AccountButton(Clone)/out");
}

TEST_F(AccountTest, AnAccountIsDeletedOnlyAfterAQuestionAndThePlayerHearsWhatCameOfIt) {
    SignIn();
    Fiber popup = Start([this] { return game.Get<SocialSystem>().ShowAccountPopup(); });
    game.Play("until AccountPopupView\ntap delete\nuntil ConfirmDeleteAccountView\ntap keep\nwait 1");
    EXPECT_TRUE(IsLoggedIn());
    EXPECT_TRUE(game.View<AccountPopupView>());
    game.backend.answers[backend::UserDelete.path] = [](const Json&) { return Json(Json::Object{{"returnCode", -1}}); };
    game.backend.secondsToAnswer = 2;
    game.Play(
        "tap AccountPopupView(Clone)/dialog/delete\nuntil ConfirmDeleteAccountView\n"
        "tap ConfirmDeleteAccountView(Clone)/dialog/delete\nwait 1");
    EXPECT_TRUE(game.View<ConfirmDeleteAccountView>()) << "while it is being deleted";
    game.Play("until DeleteAccountResultView\nwait 1\ngone ConfirmDeleteAccountView");
    EXPECT_TRUE(game.View<DeleteAccountResultView>()->descriptionLabel->text.contains("You have been logged out"));
    EXPECT_FALSE(IsLoggedIn());
    game.Play("tap ok\nwait 1");
    EXPECT_TRUE(popup.IsTerminated());
}

TEST_F(AccountTest, ADoubleTapDeletesNoAccountAndSignsNobodyOut) {
    SignIn();
    for (auto [first, second] : {std::pair("delete", "ConfirmDeleteAccountView(Clone)/dialog/delete"),
                                 {"logout", "LogoutView(Clone)/dialog/grid/PlatformButton(Clone)"}}) {
        Fiber popup = Start([this] { return game.Get<SocialSystem>().ShowAccountPopup(); });
        game.Play(fmt::format("until AccountPopupView\ntap {}\nuntil {}", first, second));
        for (int tap = 0; tap < 3; ++tap) {
            game.Seconds(0.2f);
            if (auto* button = app::FindActive(second)) button->Send("OnClick");
        }
        game.Seconds(1);
        EXPECT_TRUE(app::FindActive(second));
        EXPECT_TRUE(IsLoggedIn());
    }
}

// Such as by the service.
TEST_F(AccountTest, WhoIsSignedOutWhileHeLooksAtHisAccountDoesNotComeBackToIt) {
    SignIn();
    Fiber popup = Start([this] { return game.Get<SocialSystem>().ShowAccountPopup(); });
    game.Play("until AccountPopupView\nwait 1");
    Fiber refused = Start([this] { return game.Get<accounts::Account>().DoLogout({.SilentLogout = true}); });
    game.Play("wait 2\ntap logout\nuntil InfoView\nwait 2\ntap go\nuntil LoginView\nwait 1\ntap close\nwait 1");
    EXPECT_FALSE(game.View<AccountPopupView>());
    EXPECT_TRUE(popup.IsTerminated());
}

TEST_F(AccountTest, WhoWasLoggedOutIsToldOnceAndComesBackWithOneTap) {
    auto& notices = game.Get<LogoutNotices>();
    notices.pending = {LogoutNotices::Reason::Natively, "google"};
    game.ShowMap();
    game.Await<LogoutNotificationView>();
    game.Play("tap again\nwait 3");
    EXPECT_TRUE(IsLoggedIn());
    EXPECT_FALSE(game.View<AuthenticationResultView>());
    Fiber leaving = Start([this] { return game.Get<accounts::Account>().DoLogout(); });
    game.Seconds(3);
    notices.pending = {LogoutNotices::Reason::FromGws, "google"};
    Fiber back(game.Get<FullScreenManager>().ChangeToSameScreen());
    game.Seconds(3);
    EXPECT_FALSE(game.View<LogoutNotificationView>());
    EXPECT_FALSE(notices.pending);
}

// He has taken the permission back in his phone's settings, and comes back to the map.
TEST_F(AccountTest, WhoIsLoggedOutOnTheMapIsToldThere) {
    SignIn();
    game.ShowMap();
    game.Seconds(5);
    game.Get<accounts::GoogleExternalAccount>().AccountLoggedOut.Raise();
    game.Await<LogoutNotificationView>();
}

// On the start screen, or in the settings, before the map had a quiet moment.
TEST_F(AccountTest, WhoHasSignedInAgainByHimselfIsNotToldThatHeWasLoggedOut) {
    SignIn();
    game.Get<LogoutNotices>().pending = {LogoutNotices::Reason::Natively, "google"};
    game.ShowMap();
    game.Seconds(3);
    EXPECT_FALSE(game.View<LogoutNotificationView>());
}

// It was he himself, whatever the service says to it.
TEST_F(AccountTest, WhoFailsToSignInOrSignsOutIsNotToldThatHeWasLoggedOut) {
    const auto known = game.backend.answers[backend::CreateOrUpdateUser.path];
    const auto refuse = [this](const char* endpoint, backend::ReturnCode code) {
        game.backend.answers[endpoint] = [code](const Json&) {
            return Json(Json::Object{{"returnCode", static_cast<int>(code)}});
        };
    };
    refuse(backend::CreateOrUpdateUser.path, backend::ReturnCode::InvalidFacebookAccessToken);
    Fiber moving = Start([this] { return game.Get<accounts::Account>().DoLogin("google"); });
    game.Seconds(3);
    EXPECT_FALSE(IsLoggedIn());
    EXPECT_FALSE(game.Get<LogoutNotices>().pending);

    game.backend.answers[backend::CreateOrUpdateUser.path] = known;
    SignIn();
    refuse(backend::LogoutFromDeviceUser.path, backend::ReturnCode::AuthenticationFailed);
    moving = Start([this] { return game.Get<accounts::Account>().DoLogout(); });
    game.Seconds(3);
    EXPECT_FALSE(IsLoggedIn());
    EXPECT_FALSE(game.Get<LogoutNotices>().pending);
}

TEST_F(AccountTest, WhoDoesNotComeBackWithThatTapIsTold) {
    game.backend.answers.erase(backend::CreateOrUpdateUser.path);
    game.Get<LogoutNotices>().pending = {LogoutNotices::Reason::Natively, "google"};
    game.ShowMap();
    game.Await<LogoutNotificationView>();
    game.Play("tap again\nuntil AuthenticationResultView\nwait 1");
    EXPECT_TRUE(game.View<AuthenticationResultView>()->info->text.contains("error"));
}

// Nobody can sign in with Facebook any more, but who has done it before plays on, and is asked to move.
TEST_F(AccountTest, WhoseAccountEndsIsWarnedAndMovesUntilHeHasFoundAFreeOne) {
    game.Frames(1);  // a start would end what the service does not know yet
    game.storage.Signed("FacebookSyncronization", "PersistedStateKey")
        ->Save(R"({"cachedMe": {"id": "f1", "name": "Ann Green"}})");
    game.Get<accounts::DetachedFacebookAccountSystem>();
    Fiber known = Start([this] { return game.Get<accounts::UserRegistrator>().CreateOrUpdateUser(); });
    game.Seconds(1);
    ASSERT_TRUE(game.Get<accounts::Account>().IsInDetachedMode());

    const auto free = game.backend.answers[backend::CreateOrUpdateUser.path];
    game.backend.answers[backend::CreateOrUpdateUser.path] = [](const Json&) {
        return Json(Json::Object{{"returnCode", -21}});  // somebody else plays with it
    };
    game.ShowMap();
    game.Await<FacebookExpiringWarningView>();
    game.Play(
        "tap move\ngone FacebookExpiringWarningView\nuntil SwitchView\ntap google\n"
        "until AlreadyLoggedInToThisAccountTypeView\nwait 1");
    EXPECT_TRUE(game.Get<accounts::Account>().IsInDetachedMode());
    EXPECT_TRUE(game.Get<Authentication>().IsSwitching());
    game.backend.answers[backend::CreateOrUpdateUser.path] = free;
    game.Play(
        "tap again\ngone AlreadyLoggedInToThisAccountTypeView\nwait 1\ntap google\n"
        "until AuthenticationResultView\nwait 1");
    EXPECT_TRUE(game.View<AuthenticationResultView>()->info->text.contains("signed in to Google"));
    EXPECT_TRUE(game.Get<accounts::Account>().IsLoggedInToPlatform("google"));
    EXPECT_FALSE(game.Get<accounts::Account>().IsInDetachedMode());
}

}  // namespace features::account
