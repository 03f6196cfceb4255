#pragma once

// What a thing of the catalogue is called, and its picture, for who sells any of them on one screen. Boosters are sold by words of
// their own. Each has an asset of its name:
//
//     assets/resources/CatalogItemMetaData/ShopItemContinue.json
//         {"class": "CatalogItemMetaData", "title": "More moves", "imageSpriteName": "Moves"}
//
//     if (auto words = GetMetaDataForShopItem(*item)) title->SetText(L::Get(words->Title()));

#include "engine/assets/Resources.h"
#include "game/economy/Shop.h"

namespace economy {

class ASSET() CatalogItemMetaData : public engine::DataAsset {
public:
    FIELD() std::string title, description, imageSpriteName;

    const std::string& Title() const { return title.empty() ? name : title; }
    std::string Description() const { return description.empty() ? "Description of " + Title() : description; }
};

inline Handle<CatalogItemMetaData> GetMetaDataForShopItem(const CatalogItem& item) {
    return engine::Resources::Load<CatalogItemMetaData>("CatalogItemMetaData/" + item.Identifier);
}

}  // namespace economy
