#pragma once

// A small reward shown where it was earned: picture and amount pop up, rise and fade.
//
//     quickRewards.Spawn({"Coin", 5}, chest.Position(), chest.layer);                    // nobody waits
//     co_await quickRewards.Show({"Coin", 5}, place, layer);
//
// Items of the inventory look as their definition says. A feature with items of its own adds a database of them.

#include "game/economy/RewardGrid.h"
#include "game/ui/Sprite.h"

namespace engine {
class Texture;
}
namespace views {
class UIController;
}

namespace economy {

struct UISpriteItemVisualInfo {
    FIELD() std::string itemName;
    FIELD() bool shouldFormatAsUnlimited = false;  // the amount is in seconds
    FIELD() Handle<ui::UIAtlas> atlas;             // none: the default one
    FIELD() std::string spriteName;
    FIELD() Handle<engine::Texture> texture;  // in place of a sprite: a picture that no atlas holds
};

class ASSET() ItemVisualInfoUISpriteDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<UISpriteItemVisualInfo> uiSpriteItemInfos;
    const UISpriteItemVisualInfo* GetItemInfo(const std::string& itemName) const;
};

class COMPONENT() QuickRewardUISpriteEffect : public engine::Component {
public:
    FIELD() Handle<Object> pivot;
    FIELD() Handle<ui::UISprite> icon;
    FIELD() Handle<ui::UITextureQuad> picture;  // in its place, for who has one
    FIELD() Handle<ui::UILabel> amount;
    FIELD() engine::Curve scaleCurve;
    FIELD() engine::Curve translateCurve;
    FIELD() engine::Curve fadeOutCurve;
    FIELD() float scaleDuration = 0.3f;
    FIELD() float translateDuration = 1;
    FIELD() Vec2 Offset{0, 0};
    FIELD() float rise = 90;
};

class QuickRewards {
public:
    QuickRewards(const InventoryService& inventory, views::UIController& views) : inventory(inventory), views(views) {}

    void AddDatabase(Handle<ItemVisualInfoUISpriteDatabase> database) { databases.push_back(std::move(database)); }
    void SetVisual(ui::UISprite& sprite, const std::string& item) const;
    std::string GetRewardAmountText(const ItemAmount& item) const;

    void Spawn(ItemAmount item, Vec3 position, std::optional<int> layer = {});
    Routine<> Show(ItemAmount item, Vec3 position, std::optional<int> layer = {});  // none: that of the topmost view

private:
    const UISpriteItemVisualInfo* Find(const std::string& item) const;
    const InventoryService& inventory;
    views::UIController& views;
    std::vector<Handle<ItemVisualInfoUISpriteDatabase>> databases;
};

}  // namespace economy
