#include "game/features/garden/pets/PetPrizes.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "game/economy/ItemDefinitions.h"
#include "game/features/garden/pets/MapPet.h"
#include "game/foundation/Localization.h"

namespace features::pets {

std::vector<content::GameItemAsset> PetPrizes::ArtOf(const std::string& petType) const {
    const auto database = needs.assets.LoadAsset<PetDatabase>();
    const auto* pet = database ? database->GetPet(petType) : nullptr;
    if (!pet || !pet->petTemplate) return {};
    const auto* model = pet->petTemplate->Root().FindBelow<map::Map3DModel>(engine::Inactive::Include);
    const auto* animal = pet->petTemplate->Root().FindBelow<MapPet>(engine::Inactive::Include);
    if (!model || !animal) return {};
    std::string stand = model->idleAnim;
    std::string reaction = animal->idleAnimations.empty() ? "" : animal->idleAnimations.front();
    const auto* own = pet->petTemplate->Root().Get<PetMetaData>();
    if (own && !own->shopViewAnimation.empty()) stand = reaction = own->shopViewAnimation;
    if (own && !own->shopReactionAnimation.empty()) reaction = own->shopReactionAnimation;
    return {{.asset = content::StreamingAsset(model->CharacterId()),
             .defaultAnimation = stand,
             .reactionAnimation = reaction}};
}

// Of an animal that is newer than the game it has to be fetched.
Handle<engine::Template> PetPrizes::FigureOf(const content::GameItemAsset& art) {
    const std::string& id = art.asset.source.guid;
    if (auto figure = engine::Resources::Load<engine::Template>(id)) return figure;
    const auto [place, isNew] = laterFigures.try_emplace(id, art.asset);
    auto& later = place->second;
    if (isNew)
        later.AssetChanged = [this, &later] {
            if (later.GetAsset()) needs.prizes.Came.Raise();
        };
    const bool mayCome = isNew || (engine::Clock::Time() >= nextTry && engine::Phone::Get().Reachability() != 0);
    if (!later.GetAsset() && mayCome) {
        constexpr double patience = 30;  // seconds: the line may be bad
        nextTry = engine::Clock::Time() + patience;
        later.Load();
    }
    return later.GetAsset<engine::Template>();
}

std::optional<Prize> PetPrizes::Find(const std::string& petType) {
    const auto art = ArtOf(petType);
    const auto* item = needs.inventory.GetItemMetaData(petType);
    const auto figure = art.empty() || !item ? nullptr : FigureOf(art[0]);
    if (!figure) return std::nullopt;
    const std::string name = L::Get(item->Title);
    return Prize{.id = petType,
                 .name = name,
                 .promise = L::Format("Claim all offers to keep {0} in the garden!", name),
                 .welcome = L::Format("{0} will now stay in your garden!", name),
                 .model = figure,
                 .idle = art[0].defaultAnimation,
                 .reaction = art[0].reactionAnimation,
                 .isOwned = needs.pets.IsPetUnlocked(petType)};
}

}  // namespace features::pets
