#pragma once

// What goes along with each letter, so that nobody has to ask: which phone and which version it is, who writes, and how far he
// is in the game.

#include "game/accounts/Account.h"
#include "game/content/ContentManifest.h"
#include "game/features/garden/pets/Pets.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/LocalStorage.h"
#include "game/levelplay/MainLevels.h"
#include "game/levelplay/PlayFlow.h"
#include "game/performance/DeviceTier.h"
#include "game/platform/Install.h"
#include "game/story/Storylines.h"

namespace features::support {

struct ClientMessageMetaDataProvider : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        platform::InstallId& installId;
        accounts::Account& account;
        levelplay::MainLevelsManager& levels;
        levelplay::PlayFlowEvents& flows;
        story::StorylineProgressionCollection& storylines;
        store::Store& store;
        performance::DeviceTier& tier;
        content::ContentRevision& content;
    } needs;

    Json CreateMetaData() const;

    const std::unique_ptr<foundation::ILocalStorageString> lastAttemptedLevelName =
        needs.storage.Unsigned("ClientMessageMetaDataProvider", "lastAttemptedLevelName");
    On started;
    On created{needs.flows.PlayFlowCreated, [this](levelplay::CorePlayFlow& flow) { Watch(flow); }};

private:
    void Watch(levelplay::CorePlayFlow& flow);
    void AddDevice(Json& meta) const;
    void AddAccount(Json& meta) const;
    Json CustomData() const;
};

}  // namespace features::support
