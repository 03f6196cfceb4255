#pragma once

// Animals that the player owns. Read this first: which there are, and which are his. MapPet.h has what one does on the map,
// MapPets.h where they all live.
//
// An animal comes in as a gift like any other: an item of the inventory that bears its name. So a day's gift, a package of the
// shop or a season may hold one, and `item Rabbit 1` in the console gives it. He has at most one of each: a second one is worth
// coins.

#include "engine/scene/Template.h"
#include "game/analytics/Events.h"
#include "game/content/VistelAssetLoader.h"
#include "game/economy/GameItems.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/economy/ItemValues.h"
#include "game/foundation/Configuration.h"

namespace features::pets {

using namespace economy;

struct PetDefinition {
    FIELD() std::string petType;  // also the name of its item, which has its picture
    FIELD("template") Handle<engine::Template> petTemplate;
    FIELD() Handle<InventoryItemMetaData> item;  // for games that have come without it
};

// Comes with the content of the story, so that animals may be added.
class ASSET() PetDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<PetDefinition> petDefinitions;
    const PetDefinition* GetPet(std::string_view petType) const;
};

struct PetInstanceData {
    KEY("id") std::string Id;  // its type and a number
    KEY("type") std::string Type;
};

struct RECORD("petinv") PetInventoryPersistableState {
    KEY("pets") std::vector<PetInstanceData> Pets;  // in the order in which they came
    const PetInstanceData* GetPetDataById(std::string_view id) const;
    void MergeFromOther(const PetInventoryPersistableState& newest, const PetInventoryPersistableState*);
};

struct PetAddedParameters {
    std::string PetId, PetType;
    std::optional<std::string> ShopItemProduct;  // where it comes from; none: not for statistics
    std::optional<std::string> PurchaseSessionId;
};

struct EVENT("petAdded", "Pets") PetAddedEvent : analytics::BasicEvent {
    std::string PetType, PetId;
    int NewPetAmount = 1;
    std::string ShopItemProduct;
    std::optional<std::string> PurchaseSessionId;
};

class PetInventory {
public:
    static constexpr auto FromOtherDevice = "UserDataSync";  // as where a pet comes from
    explicit PetInventory(persistence::UserSettings& settings);

    Event<const PetAddedParameters&> PetAdded;  // also when he got it on another device

    bool IsPetUnlocked(std::string_view petType) const;
    void Add(const std::string& petType, std::optional<std::string> shopItemProduct,
             std::optional<std::string> transactionId);

private:
    void TellOfMerged();
    const persistence::Saved<PetInventoryPersistableState> state;
    std::set<std::string> known;  // ids that have been told
    On synced;
};

// Settings may also name an animal as an item of another kind than the inventory's, such as "Pet". What another feature
// can give is left to it.
class PetGameItems final : public ISupportedGameItems {
public:
    PetGameItems(GameItemsDistributor& distributor, InventoryService& inventory, content::IVistelAssetLoader& assets)
        : distributor(distributor), inventory(inventory), assets(assets) {
        distributor.RegisterSupportedGameItems(*this);
    }
    bool IsItemSupported(const GameItem& item) const override;
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) override;

private:
    GameItemsDistributor& distributor;
    InventoryService& inventory;
    content::IVistelAssetLoader& assets;
};

// Takes the animals out of what is given to the player.
struct PetInventorySystem : composition::SystemComposer {
    struct Needs {
        persistence::UserSettings& settings;
        foundation::ConfigurationService& configuration;
        InventoryService& inventory;
        InventoryItemsDefinitions& items;
        GameItemsDistributor& distributor;
        content::IVistelAssetLoader& assets;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES PetInventory petInventory{needs.settings};
    PetGameItems ofOtherKinds{needs.distributor, needs.inventory, needs.assets};
    composition::Step later{[this] { needs.items.FindLater = [this](auto& item) { return FindItem(item); }; }};
    const foundation::ConfigGetter<ItemValues> values = needs.configuration.GetConfiguration<ItemValues>();
    composition::Step once{
        [this] { needs.inventory.CoinsInstead = [this](auto& item) { return CoinsForSecond(item); }; }};
    On given{needs.inventory.InventoryChanged, [this](const ItemChangeInfo& change) { Take(change); }};
    On added{petInventory.PetAdded, [this](const PetAddedParameters& pet) { Tell(pet); }};

    InventoryItemMetaData* FindItem(const std::string& petType) const;
    int CoinsForSecond(const std::string& item) const;  // 0: he has none, or it is no animal
    void Take(const ItemChangeInfo& change);
    void Tell(const PetAddedParameters& pet) const;
};

}  // namespace features::pets
