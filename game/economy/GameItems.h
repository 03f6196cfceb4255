#pragma once

// Gifts of any kind: "Inventory|Coin", a piece for the merging table, a pet. A domain names the kind, and whoever knows
// that kind takes its items out of a package:
//
//     distributor.Distribute({{{{{"Inventory", "Coin"}, 100}}}, "DailyReward"});
//
//     struct PetShop : IGameItemConsumer { … };   distributor.Register(petShop);       // the kind "Pet" is his

#include "engine/base/Event.h"
#include "game/composition/SystemComposer.h"
#include "game/economy/Items.h"

namespace economy {

class InventoryService;

struct GameItemId {
    std::string domain, item;

    std::string ToString() const { return domain + "|" + item; }
    std::string Serialize() const { return domain.empty() ? item : ToString(); }
    static GameItemId Deserialize(const std::string& text);
    friend bool operator==(const GameItemId&, const GameItemId&) = default;
};

// All that can be given, as settings write it: "Inventory|Coin".
ENUMVALUES("GameItemId") std::vector<std::string> GameItemIds();

struct GameItemAmount {
    GameItemId id;
    KEY("amount") TITLE("Amount") MARK("GridColumns", 3) int amount = 0;
    KEY("id") TITLE("Id") MARK("GridColumns", 9) SCHEMAENUM("GameItemId") std::string SerializedId() const {
        return id.Serialize();
    }
    void SetSerializedId(const std::string& text) { id = GameItemId::Deserialize(text); }
};

struct GameItemsPackage {
    KEY("items") TITLE("Items") std::vector<GameItemAmount> items;
    std::string id = NewId();
    static std::string NewId();
    std::vector<ItemAmount> ToItemAmount() const;  // without their domains
};

struct GameItemsDistributionPackage {
    GameItemsPackage Package;
    std::string DescriptionOfOrigin;  // why they are given, for statistics
};

class IGameItemConsumer {
public:
    virtual ~IGameItemConsumer() = default;
    virtual std::string DomainId() const = 0;
    virtual bool TryConsumeGameItem(const GameItemAmount& item, const std::string& descriptionOfOrigin) = 0;
};

// The same entry as older configuration writes it.
struct GameItem {
    KEY("itemType") std::string ItemType;
    KEY("itemId") SCHEMAENUM("InventoryItems") std::string ItemId;
    KEY("amount") int Amount = 0;
    bool operator==(const GameItem&) const = default;
};

struct PurchaseInfoDto {
    std::string AnalyticsTag, TransactionDataId, SessionId;
};

// Takes items of any domain, by its own choice. All such handlers are asked before the consumers.
class ISupportedGameItems {
public:
    virtual ~ISupportedGameItems() = default;
    virtual bool IsItemSupported(const GameItem& item) const = 0;
    virtual void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) = 0;  // takes what is his
};

class GameItemsDistributor {
public:
    Event<const GameItemsDistributionPackage&> PackageDistributed;  // what the consumers were offered
    Event<const GameItemAmount&> ItemNotConsumed;                   // nobody knows its kind

    void Register(IGameItemConsumer& consumer);  // one for each domain
    void RegisterSupportedGameItems(ISupportedGameItems& handler) { handlers.push_back(&handler); }

    bool CanGive(const GameItem& item) const;  // else only later versions know it
    void Distribute(const GameItemsDistributionPackage& package);
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info);

private:
    void GiveToConsumers(const GameItemsDistributionPackage& package);
    std::vector<ISupportedGameItems*> handlers;
    std::map<std::string, IGameItemConsumer*> consumers;
};

// The inventory's own domain. The points of a season go to the season pass instead.
class InventorySupportedGameItems final : public ISupportedGameItems {
public:
    static constexpr const char* INVENTORY_GAME_ITEMS_TYPE = "Inventory";
    explicit InventorySupportedGameItems(InventoryService& inventory) : inventory(inventory) {}
    bool IsItemSupported(const GameItem& item) const override;
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) override;

private:
    InventoryService& inventory;
};

struct GameItemsSystem : composition::SystemComposer {
    struct Needs {
        InventoryService& inventory;
    } needs;
    PROVIDES GameItemsDistributor distributor;
    InventorySupportedGameItems inventoryItems{needs.inventory};
    composition::Step registerInventory{[this] { distributor.RegisterSupportedGameItems(inventoryItems); }};
};

}  // namespace economy
