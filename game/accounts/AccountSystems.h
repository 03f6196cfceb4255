#pragma once

// The systems behind Account.h, in the order in which they stand on each other.

#include "engine/assets/Resources.h"
#include "game/accounts/Account.h"
#include "game/accounts/AppleAccount.h"
#include "game/accounts/GoogleAccount.h"
#include "game/accounts/Profile.h"
#include "game/composition/Container.h"

namespace accounts {

using composition::Step;
using composition::SystemComposer;

struct ExternalAccountsSynchronizationSystem : SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        ConfigurationService& configuration;
    } needs;
    PROVIDES ExternalAccountRepository externalAccountRepository{
        needs.analytics, needs.configuration.GetConfiguration<ExternalAccountsSynchronizationConfiguration>()};
};

struct GoogleSigninSystem : SystemComposer {
    struct Needs {
        ILocalStorage& storage;
    } needs;
    PROVIDES std::unique_ptr<IGoogleSignin> googleSignin = CreateGoogleSignin(SetupData(), needs.storage);
    static GoogleSigninSetupData SetupData() {
        const auto text = engine::Resources::ReadFile("WebClientId", ".json");
        return JsonSerializer::Decode<GoogleSigninSetupData>(text.value_or("")).value_or(GoogleSigninSetupData());
    }
};

struct GoogleSynchronizationSystem : SystemComposer {
    struct Needs {
        ExternalAccountRepository& registry;
        IGoogleSignin& googleSignin;
        cloud::CloudSynchronizer& synchronizer;
        composition::ApplicationLifeCycleEvents& life;
        ILocalStorage& storage;
    } needs;
    PROVIDES GoogleExternalAccount googleSynchronizationFacade{needs.googleSignin, needs.storage, needs.life};
    Step registration{[this] {
        needs.synchronizer.Register({.name = "GoogleRefreshCloudSynchronizable",
                                     .auth = backend::Auth::User,
                                     .synchronize = [this] { return Refresh(); }});
        needs.registry.RegisterExternalAccount(googleSynchronizationFacade);
    }};
    Routine<cloud::CloudDelivery> Refresh() {
        co_await googleSynchronizationFacade.TryUpdate();
        co_return nullptr;
    }
};

struct AppleSynchronizationSystem : SystemComposer {
    struct Needs {
        ExternalAccountRepository& registry;
        ILocalStorage& storage;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    AppleAccount account{needs.storage, needs.life};
    Step registration{[this] {
        if (account.IsAccountSupportedOnPlatform()) needs.registry.RegisterExternalAccount(account);
    }};
};

struct DetachedFacebookAccountSystem : SystemComposer {
    struct Needs {
        ExternalAccountRepository& registry;
        ILocalStorage& storage;
    } needs;
    DetachedFacebookAccount account{needs.storage};
    Step registration{[this] { needs.registry.RegisterExternalAccount(account); }};
};

struct UserSynchronizationSystem : SystemComposer {
    struct Needs {
        backend::Backend& backend;
        ILocalStorage& storage;
        cloud::CloudSynchronizer& synchronizer;
        ExternalAccountRepository& externalAccounts;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES LogoutNotices logoutNotices;
    PROVIDES UserRegistrator userRegistrator{needs.backend,          needs.storage,   needs.synchronizer,
                                             needs.externalAccounts, needs.analytics, logoutNotices};
};

struct ProfileSynchronizationSystem : SystemComposer {
    struct Needs {
        backend::Backend& backend;
        ILocalStorage& storage;
        cloud::CloudSynchronizer& synchronizer;
        persistence::UserSettings& settings;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES ProfileAccess profileAccess{needs.backend, needs.storage, needs.synchronizer, needs.settings,
                                         needs.analytics};
};

struct AccountSystem : SystemComposer {
    struct Needs {
        ExternalAccountRepository& externalAccounts;
        UserRegistrator& users;
        ProfileAccess& profiles;
        backend::DeviceRegistrator& device;
        views::SpinnerViewController& spinner;
        LogoutNotices& notices;
        backend::Backend& backend;
        cloud::CloudSynchronizer& synchronizer;
        composition::ApplicationLifeCycleEvents& life;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES Account account{needs.externalAccounts, needs.users,   needs.profiles,
                             needs.device,           needs.spinner, needs.analytics};
    AccountMonitors monitors{account,       needs.externalAccounts, needs.users, needs.profiles, needs.notices,
                             needs.backend, needs.synchronizer,     needs.life,  needs.analytics};
};

}  // namespace accounts
