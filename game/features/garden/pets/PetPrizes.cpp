#include "game/features/garden/pets/PetPrizes.h"

#include "engine/assets/Resources.h"
#include "game/economy/ItemDefinitions.h"
#include "game/features/garden/pets/MapPet.h"
#include "game/foundation/Localization.h"

namespace features::pets {

std::optional<Prize> PetPrizes::Find(const std::string& petType) const {
    const auto database = needs.assets.LoadAsset<PetDatabase>();
    const auto* pet = database ? database->GetPet(petType) : nullptr;
    const auto* item = needs.inventory.GetItemMetaData(petType);
    if (!pet || !pet->petTemplate || !item) return std::nullopt;
    const auto figure = engine::Resources::Load<engine::Template>("Figures/" + petType);
    if (!figure) return std::nullopt;  // one that comes later is shown by its item
    const auto* animal = pet->petTemplate->Root().FindBelow<MapPet>(engine::Inactive::Include);
    const std::string name = L::Get(item->Title);
    return Prize{.id = petType,
                 .name = name,
                 .promise = L::Format("Claim all offers to keep {0} in the garden!", name),
                 .welcome = L::Format("{0} will now stay in your garden!", name),
                 .model = figure,
                 .idle = "Idle",
                 .reaction = animal && !animal->idleAnimations.empty() ? animal->idleAnimations.front() : "",
                 .isOwned = needs.pets.IsPetUnlocked(petType)};
}

}  // namespace features::pets
