#include "game/features/garden/pets/Pets.h"

#include "engine/base/Collections.h"
#include "game/analytics/Analytics.h"
#include "game/backend/SupportGifts.h"
#include "game/persistence/UserSettings.h"

namespace features::pets {

const PetDefinition* PetDatabase::GetPet(std::string_view petType) const {
    auto found = std::ranges::find(petDefinitions, petType, &PetDefinition::petType);
    return found == petDefinitions.end() ? nullptr : &*found;
}

const PetInstanceData* PetInventoryPersistableState::GetPetDataById(std::string_view id) const {
    auto found = std::ranges::find(Pets, id, &PetInstanceData::Id);
    return found == Pets.end() ? nullptr : &*found;
}

void PetInventoryPersistableState::MergeFromOther(const PetInventoryPersistableState& newest,
                                                  const PetInventoryPersistableState*) {
    for (auto& pet : newest.Pets)
        if (!GetPetDataById(pet.Id)) Pets.push_back(pet);
}

PetInventory::PetInventory(persistence::UserSettings& settings)
    : state(settings), synced(settings.SettingsSynced, [this] { TellOfMerged(); }) {
    for (auto& pet : state->Pets) known.insert(pet.Id);
}

bool PetInventory::IsPetUnlocked(std::string_view petType) const {
    return Contains(state->Pets, petType, &PetInstanceData::Type);
}

void PetInventory::Add(const std::string& petType, std::optional<std::string> shopItemProduct,
                       std::optional<std::string> transactionId) {
    if (IsPetUnlocked(petType)) return;
    const std::string id = petType + "0";
    state->Pets.push_back({id, petType});
    state.Save();
    known.insert(id);
    PetAdded.Raise({id, petType, std::move(shopItemProduct), std::move(transactionId)});
}

void PetInventory::TellOfMerged() {
    const auto pets = state->Pets;
    for (auto& pet : pets) {
        if (!known.insert(pet.Id).second) continue;
        // Unlike its own id, which counts from 0, this one says how many of its type he has.
        const auto count = std::ranges::count(pets, pet.Type, &PetInstanceData::Type);
        PetAdded.Raise({pet.Type + std::to_string(count), pet.Type, FromOtherDevice, {}});
    }
}

bool PetGameItems::IsItemSupported(const GameItem& item) const {
    const auto database = assets.LoadAsset<PetDatabase>();
    const bool isOfInventory = item.ItemType == InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE;
    return !isOfInventory && database && database->GetPet(item.ItemId) && !distributor.CanGive({item.ItemType});
}

void PetGameItems::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) {
    for (auto& item : items)
        if (IsItemSupported(item))
            inventory.Add(item.ItemId, 1, info.AnalyticsTag, info.SessionId, info.TransactionDataId);
}

InventoryItemMetaData* PetInventorySystem::FindItem(const std::string& petType) const {
    const auto database = needs.assets.LoadAsset<PetDatabase>();
    const auto* pet = database ? database->GetPet(petType) : nullptr;
    return pet ? pet->item.Get() : nullptr;
}

int PetInventorySystem::CoinsForSecond(const std::string& item) const {
    if (!petInventory.IsPetUnlocked(item)) return 0;
    const auto value = values->Values.find(item);
    return value == values->Values.end() ? 0 : static_cast<int>(value->second);
}

void PetInventorySystem::Take(const ItemChangeInfo& change) {
    if (change.ChangeByAmount <= 0) return;
    const auto database = needs.assets.LoadAsset<PetDatabase>();
    if (!database || !database->GetPet(change.Item)) return;
    auto cause = change.ProductOrCause;
    if (cause == backend::supportGift) cause = "UserSupport";  // what comes with a letter is called so of animals
    petInventory.Add(change.Item, std::move(cause), change.TransactionId);
}

void PetInventorySystem::Tell(const PetAddedParameters& pet) const {
    if (pet.ShopItemProduct.value_or("").empty()) return;
    needs.analytics.LogEvent(PetAddedEvent{.PetType = pet.PetType,
                                           .PetId = pet.PetId,
                                           .ShopItemProduct = *pet.ShopItemProduct,
                                           .PurchaseSessionId = pet.PurchaseSessionId});
}

}  // namespace features::pets
