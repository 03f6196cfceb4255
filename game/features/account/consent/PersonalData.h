#pragma once

// What is known of the player as a person: his names, where to write to him, the numbers of his phone. It is told in one
// event, once, and again when some of it has changed.

#include "game/accounts/Account.h"
#include "game/composition/LifeCycle.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/LocalStorage.h"

namespace features::consent {

struct EVENT("personalData") PERSONALDATA PersonalDataEvent {
    using Text = std::optional<std::string>;
    Text ProfileName, FirstName, LastName, DisplayName, Email, ProfileCountry;
    Text AdvertisingId, AdvertisingIdType, ExternalId, AccountType, PlayerId;
    std::string DeviceId;
    Text IdentifierForVendor, AppSetId, AndroidId;
};

struct PersonalData : composition::SystemComposer {
    struct Needs {
        accounts::Account& account;
        ILocalStorage& storage;
        analytics::IAnalytics& analytics;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    const std::shared_ptr<ILocalStorageString> digest =  // of what was told last
        needs.storage.Signed("personal-data", "personal-properties");
    On booted{needs.life.BootCompleted, [this] { Update(); }};
    On returned{needs.life.ApplicationWillEnterForeground, [this] { Update(); }};
    On loggedIn{needs.account.LoggedIn, [this] { Update(); }}, loggedOut{needs.account.LoggedOut, [this] { Update(); }},
        synchronized{needs.account.ProfileSynced, [this] { Update(); }};

    void Update() const;
    PersonalDataEvent Collect() const;
};

}  // namespace features::consent
