#pragma once

// Animals as great prizes of offers, seasons and calendars (game/feature/Prizes.h), and their figures for whoever shows them.

#include "game/content/GameItemAssets.h"
#include "game/feature/Prizes.h"
#include "game/features/garden/pets/Pets.h"

namespace features::pets {

// On the root of an animal's template: what it does as a prize, if that is more than it does in the garden.
class COMPONENT() PetMetaData : public engine::Component {
public:
    FIELD() std::string shopViewAnimation;      // how it stands there; none: as in the garden
    FIELD() std::string shopReactionAnimation;  // when the player has got it; none: it stands there
};

struct PetPrizes : composition::SystemComposer {
    struct Needs {
        Prizes& prizes;
        PetInventory& pets;
        InventoryService& inventory;
        content::IVistelAssetLoader& assets;
        content::GameItemAssets& art;
    } needs;
    composition::Step registers{[this] { needs.prizes.Register([this](auto& id) { return Find(id); }); }};
    std::optional<Prize> Find(const std::string& petType);  // none before it can be seen

    composition::Step shows{[this] {
        needs.art.RegisterProvider([this](auto& item) { return ArtOf(GameItemId::Deserialize(item).item); });
    }};
    std::vector<content::GameItemAsset> ArtOf(const std::string& petType) const;  // its figure

    std::map<std::string, content::StreamingAsset> laterFigures{};  // of animals that are newer than the game
    double nextTry = 0;                                             // when to ask again for one that has not come
    Handle<engine::Template> FigureOf(const content::GameItemAsset& art);
};
using PetPrizeAssetsSystemComposer = PetPrizes;

}  // namespace features::pets
