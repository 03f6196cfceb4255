#include "game/features/garden/pets/PetPrizes.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "game/economy/ItemDefinitions.h"
#include "game/features/garden/pets/MapPet.h"
#include "game/foundation/Localization.h"

namespace features::pets {

// It is no prize before it can be seen.
Handle<engine::Template> PetPrizes::FigureOf(const PetDefinition& pet) {
    const auto* model = pet.petTemplate->Root().FindBelow<map::Map3DModel>(engine::Inactive::Include);
    if (!model) return nullptr;
    const std::string id = model->CharacterId();
    if (auto figure = engine::Resources::Load<engine::Template>(id)) return figure;
    const auto [place, isNew] = laterFigures.try_emplace(id, id);
    auto& later = place->second;
    if (!later.GetAsset() && (isNew || engine::Clock::Time() >= nextTry)) {
        constexpr double patience = 30;  // seconds: he may be without a network
        nextTry = engine::Clock::Time() + patience;
        later.Load();
    }
    return later.GetAsset<engine::Template>();
}

std::optional<Prize> PetPrizes::Find(const std::string& petType) {
    const auto database = needs.assets.LoadAsset<PetDatabase>();
    const auto* pet = database ? database->GetPet(petType) : nullptr;
    const auto* item = needs.inventory.GetItemMetaData(petType);
    if (!pet || !pet->petTemplate || !item) return std::nullopt;
    const auto figure = FigureOf(*pet);
    if (!figure) return std::nullopt;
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
