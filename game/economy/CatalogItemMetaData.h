#pragma once

// What a thing of the catalogue says of itself where it is sold alone: a file in assets/resources/CatalogItemMetaData, named as the
// thing is.
//
//     {"class": "CatalogItemMetaData", "title": "For a rainy day", "description": "…", "imageSpriteName": "Umbrella"}
//
//     if (auto about = CatalogItemMetaData::Of(item.Identifier)) title->SetText(L::Get(about->Title()));

#include "engine/assets/Resources.h"
#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace economy {

class ASSET() CatalogItemMetaData : public engine::DataAsset {
public:
    FIELD() std::string title;
    FIELD() std::string description;
    FIELD() std::string imageSpriteName;

    const std::string& Title() const { return title.empty() ? name : title; }
    std::string Description() const { return description.empty() ? "Description of " + Title() : description; }

    static Handle<CatalogItemMetaData> Of(const std::string& identifier) {  // none if it has nothing to say
        return engine::Resources::Load<CatalogItemMetaData>("CatalogItemMetaData/" + identifier);
    }
};

}  // namespace economy
