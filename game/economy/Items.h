#pragma once

// What the player can own: each item is an asset in assets/resources/InventoryItemsDefinition, named like the item.
//
//     {"class": "InventoryItemMetaData", "Title": "Coins", "IconSpriteName": "Coin"}

#include "engine/base/Asset.h"
#include "game/foundation/Names.h"
#include "game/foundation/Schema.h"

namespace economy {

// Items that code refers to.
struct InventoryItem {
    // clang-format off
    static constexpr const char
        *Coin = "Coin", *Life = "Life", *Star = "star",
        *ExtraLives = "ExtraLives",          // fills up the lives, at once
        *UnlimitedLives = "UnlimitedLives",  // of this and all others that are unlimited, the amount is in seconds
        *BoosterRocket = "BoosterRocket", *BoosterRocket_Unlimited = "BoosterRocket_Unlimited",
        *BoosterBomb = "BoosterBomb", *BoosterBomb_Unlimited = "BoosterBomb_Unlimited",
        *BoosterMagic = "BoosterMagic", *BoosterMagic_Unlimited = "BoosterMagic_Unlimited",
        *BoosterCross = "BoosterCross", *BoosterCross_Unlimited = "BoosterCross_Unlimited",
        *BoosterHelperMissile = "BoosterMissile",
        *BoosterHelperMissile_Unlimited = "BoosterMissile_Unlimimted",  // saved records spell it so
        *BoosterSlot1Wildcard = "BoosterSlot1Wildcard", *BoosterSlot2Wildcard = "BoosterSlot2Wildcard",
        *BoosterClearSingle = "BoosterClearSingle", *BoosterClearCross = "BoosterClearCross",
        *BoosterSwap = "BoosterSwap", *BoosterShuffle = "BoosterShuffle",
        *Continue = "Continue", *ExtraMoves = "ExtraMoves", *RestoreDailyProgress = "RestoreDailyProgress",
        *DoubleStars = "DoubleStars", *MergeBoardEnergy = "merge-board-energy",
        *PhotoAlbumCurrency = "photo-album-currency", *SeasonPassTicket = "season-pass",
        *SeasonPassPoints = "season-pass-points", *SeasonPassExtraStages = "season-pass-extra-stages", *None = "";
    // clang-format on
};

ENUMVALUES("InventoryItems") std::vector<std::string> InventoryItemIds();

struct ItemAmount {
    KEY("Type") SCHEMAENUM("InventoryItems") std::string ItemId;
    KEY("Amount") int Amount = 0;

    static int GetAmount(const std::vector<ItemAmount>& list, const std::string& item);  // of the first such entry
    static std::vector<ItemAmount> GetMergedItems(const std::vector<ItemAmount>& list);  // one entry for each item
};

class ASSET() InventoryItemMetaData : public engine::DataAsset {
public:
    const std::string& Id() const { return name; }
    FIELD() std::string Title;
    FIELD() std::string Description;
    FIELD() std::string IconSpriteName;                       // in the default atlas
    virtual std::string GetFormattedString(int value) const;  // x3
};

// An item whose amounts are seconds, during which another one costs nothing.
class ASSET() UnlimitedItemMetaData : public InventoryItemMetaData {
public:
    FIELD() std::string CorrespondingItem;
    std::string GetFormattedString(int value) const override;  // 1h30m
};

// Helps on a board: game/levelplay/Boosters.h.
class ASSET() BoosterMetaData : public InventoryItemMetaData {
public:
    static constexpr int Never = 999999;
    FIELD() int unlockAtLevelIndex = 0;        // main levels that must have been won; Never: it has no button
    FIELD() std::string lockedIconSpriteName;  // none: its own
    FIELD() bool preGame = false;              // chosen before the level
    FIELD() std::string inGameShopItemIdentifier;
    FIELD() bool alwaysUnlocked = false;

    bool ShouldBeVisible() const { return unlockAtLevelIndex < Never; }
};
class ASSET() UnlimitedBoosterMetaData : public UnlimitedItemMetaData {};

// Stands for whichever of two boosters the player has less of.
class ASSET() WildcardBoosterMetaData : public InventoryItemMetaData {
public:
    FIELD() std::string boosterA;
    FIELD() std::string boosterB;
};

class InventoryItemsDefinitions {
public:
    using Items = std::vector<Handle<InventoryItemMetaData>>;
    InventoryItemsDefinitions() : InventoryItemsDefinitions(LoadItems()) {}
    explicit InventoryItemsDefinitions(Items items) : items(std::move(items)) {}

    bool HasItem(const std::string& item) const { return GetItemMetaData(item); }
    // None if there is no such item, or if it is of another kind.
    template <class T = InventoryItemMetaData> T* GetItemMetaData(const std::string& item) const {
        for (auto& one : items)
            if (one && one->name == item) return dynamic_cast<T*>(one.Get());
        return nullptr;
    }
    template <class T> std::vector<T*> GetAllItemsMetaData() const {
        std::vector<T*> all;
        for (auto& one : items)
            if (auto* found = dynamic_cast<T*>(one.Get())) all.push_back(found);
        return all;
    }

private:
    static Items LoadItems();
    const Items items;
};

}  // namespace economy
