#pragma once

// Items that help on a board: read this first. Some are chosen before a level and lie on its board as power pieces,
// others are picked during play and aimed at a cell.
//
//     BoosterMetaData      what the item is (game/economy/Items.h)
//     Booster              one of them with its state: owned, locked, selected, free
//     BoosterButtons.h     the buttons before a level and below the board, and buying
//     BoosterPlay.h        what a selected booster does
//
// While the player stands at the level at which a booster is unlocked, it costs nothing.

#include "game/economy/ItemDefinitions.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"

namespace economy {
class InventoryService;
class UnlimitedItemsService;
struct ItemChangeInfo;
}  // namespace economy

namespace levelplay {

using economy::BoosterMetaData, economy::UnlimitedBoosterMetaData;

struct CONFIG("BoosterConfig") BoosterConfig {
    struct UnlockAmount {
        KEY("BoosterId") SCHEMAENUM("InventoryItems") std::string BoosterId;
        KEY("Amount") int Amount = 0;  // given as it is unlocked
    };
    DESCRIPTION("Show one consolidated BoosterUnlockView for multiple boosters unlocking simultaneously")
    KEY("ShowBoosterUnlockViewForMultipleBoostersUnlockingSimultaneously") bool
        ShowConsolidatedBoosterUnlockViewForMultipleBoostersUnlockingSimultaneously = false;
    KEY("UnlockAmounts") std::vector<UnlockAmount> UnlockAmounts;  // by booster; who is not named gives none
    int GetUnlockAmount(const std::string& boosterId) const;       // 0 without an entry
};

class Booster {
public:
    Booster(const BoosterMetaData& metaData, const economy::InventoryService& inventory,
            economy::UnlimitedItemsService& unlimitedItems, const MainLevelsManager& levels);

    const BoosterMetaData& MetaData;
    const std::string& Id() const { return MetaData.Id(); }
    bool Disabled = false;  // takes no taps: it is acting, or a lesson is about another one

    Event<Booster&> SelectedChanged, FreeChanged;  // on every call
    bool Selected() const { return selected; }
    void SetSelected(bool value);
    bool Free() const { return free; }
    void SetFree(bool value);

    int Amount() const;
    bool IsUnlocked() const { return levels.CurrentLevel() >= MetaData.unlockAtLevelIndex; }
    bool ShouldBeFree() const { return levels.CurrentLevel() == MetaData.unlockAtLevelIndex; }
    bool IsUnlimited() const { return GetUnlimitedTimeLeft() > 0; }
    int GetUnlimitedTimeLeft() const;  // seconds

private:
    const economy::InventoryService& inventory;
    economy::UnlimitedItemsService& unlimitedItems;
    const MainLevelsManager& levels;
    const UnlimitedBoosterMetaData* unlimited = nullptr;
    bool selected = false, free = false;
    On expired;
};

class BoosterModel {
public:
    // Those in the order of the list come after those that it does not name.
    BoosterModel(economy::InventoryService& inventory, economy::UnlimitedItemsService& unlimitedItems,
                 const MainLevelsManager& levels, const std::vector<std::string>& order);

    Event<Booster&> BoosterSelected, BoosterDeselected;
    const std::vector<std::unique_ptr<Booster>>& Boosters() const { return boosters; }
    Booster* Find(const std::string& id) const;  // or none
    void DeselectAll();

private:
    void InventoryChanged(const economy::ItemChangeInfo& change);

    economy::InventoryService& inventory;
    economy::UnlimitedItemsService& unlimitedItems;
    std::vector<std::unique_ptr<Booster>> boosters;
    On changed;
    std::vector<On> selections;
};

}  // namespace levelplay
