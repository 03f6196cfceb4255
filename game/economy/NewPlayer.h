#pragma once

// What a new player has, and what old records need before they can be read.

#include "game/economy/Inventory.h"
#include "game/economy/Lives.h"
#include "game/persistence/UserSettings.h"

namespace economy {

// Former versions saved garden decorations without a name.
void PatchUpUserSettings(Json& privateSettings);

struct UserSettingsInitializationSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
    } needs;
    PROVIDES persistence::UserSettingsInitializationData data{
        .defaultSettingsHandler =
            [this](persistence::UserSettings& settings) {
                auto& items = settings.GetSettings<InventoryPersistableState>()->items;
                items[InventoryItem::Star] = 0;
                items[InventoryItem::Life] = needs.configuration.GetConfiguration<LivesConfig>()->NotLoggedInMaxlives;
            },
        .versionConverter = [](Json& privateSettings, Json&) { PatchUpUserSettings(privateSettings); }};
};

}  // namespace economy
