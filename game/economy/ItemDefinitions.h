#pragma once

// What the player can own: each item is an asset in assets/resources/InventoryItemsDefinition, named like the item.
//
//     {"class": "InventoryItemMetaData", "Title": "Coins", "IconSpriteName": "Coin"}

#include "engine/base/Asset.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace ui {
class UIAtlas;
}
namespace economy {

class ASSET() InventoryItemMetaData : public engine::DataAsset {
public:
    const std::string& Id() const { return name; }
    FIELD() std::string Title;
    FIELD() std::string Description;
    FIELD() std::string IconSpriteName;
    FIELD() Handle<ui::UIAtlas> IconAtlas;                    // none: the default one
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
        return FindLater ? dynamic_cast<T*>(FindLater(item)) : nullptr;
    }
    // What has come with newer content than this game; none if it is not there.
    std::function<InventoryItemMetaData*(const std::string& item)> FindLater;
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
