#pragma once

// Animals as great prizes of offers, seasons and calendars (game/feature/Prizes.h).

#include "game/content/StreamingAsset.h"
#include "game/feature/Prizes.h"
#include "game/features/garden/pets/Pets.h"

namespace features::pets {

struct PetPrizes : composition::SystemComposer {
    struct Needs {
        Prizes& prizes;
        PetInventory& pets;
        InventoryService& inventory;
        content::IVistelAssetLoader& assets;
    } needs;
    composition::Step registers{[this] { needs.prizes.Register([this](auto& id) { return Find(id); }); }};
    std::optional<Prize> Find(const std::string& petType);

    std::map<std::string, content::StreamingAsset> laterFigures{};  // of animals that are newer than the game
    double nextTry = 0;                                             // to fetch one
    Handle<engine::Template> FigureOf(const PetDefinition& pet);
};
using PetPrizeAssetsSystemComposer = PetPrizes;

}  // namespace features::pets
