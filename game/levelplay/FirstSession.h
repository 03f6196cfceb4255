/*
 * Gives the configured items once, when booting completes, to a player whose current level is
 * still 0. The saved state remembers the gift, so later boots skip it. Amounts totals the same
 * list by item id without granting anything.
 */
#pragma once

// What a new player is given at his first start.

#include "game/composition/LifeCycle.h"
#include "game/composition/SystemComposer.h"
#include "game/economy/GameItems.h"
#include "game/levelplay/MainLevels.h"

namespace levelplay {

struct CONFIG("FTUE") FirstSessionConfig {
    struct Item {
        KEY("id") SCHEMAENUM("InventoryItems") std::string Id;
        KEY("amount") int Amount = 0;
    };
    KEY("firstSessionItemsEnabled") bool FirstSessionItemsEnabled = false;
    KEY("firstSessionItems") DESCRIPTION("Items granted on first session") std::vector<Item> FirstSessionItems;

    // Entries with the same id add up: Coin 30 and Coin 20 make 50. Amounts of zero or less are
    // left out, and the map is empty while the items are switched off.
    std::map<std::string, int64_t> Amounts() const {  // that each new game begins with
        std::map<std::string, int64_t> amounts;
        for (auto& item : FirstSessionItems)
            if (FirstSessionItemsEnabled && item.Amount > 0) amounts[item.Id] += item.Amount;
        return amounts;
    }
};

struct RECORD("ftue") FirstSessionState {
    KEY("fsig") bool FirstSessionItemsGranted = false;
    // Granted on either side stays granted, so a merge can't bring the gift back.
    void MergeFromOther(const FirstSessionState& newest, const FirstSessionState*) {
        FirstSessionItemsGranted |= newest.FirstSessionItemsGranted;
    }
};

struct FTUISystemComposer : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        economy::GameItemsDistributor& items;
        MainLevelsManager& levels;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    On booted{
        needs.life.BootCompleted, [this] {
            const persistence::Saved<FirstSessionState> state{needs.settings};
            const FirstSessionConfig& config = *needs.configuration.GetConfiguration<FirstSessionConfig>();
            // Leaving here saves nothing, so a player still at level 0 can get the gift on a later
            // boot, once it is switched on.
            if (!config.FirstSessionItemsEnabled || needs.levels.CurrentLevel() > 0 || state->FirstSessionItemsGranted)
                return;
            economy::GameItemsPackage gift;
            for (auto& item : config.FirstSessionItems)
                if (item.Amount > 0) gift.items.push_back({{"Inventory", item.Id}, item.Amount});
            if (!gift.items.empty()) needs.items.Distribute({std::move(gift), "FTUE_FirstSessionItems"});
            // Set even when the gift was empty: items configured later don't reach this player.
            state->FirstSessionItemsGranted = true;
            state.Save();
        }};
};

}  // namespace levelplay
