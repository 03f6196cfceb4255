#include "game/economy/GameItems.h"

#include "engine/base/Digest.h"
#include "game/economy/GameItemInfos.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Logging.h"

namespace economy {

static const Category category = "GameItems";

GameItemId GameItemId::Deserialize(const std::string& text) {
    size_t end = text.rfind('|');
    if (end == text.npos) end = text.rfind('.');
    return end == text.npos ? GameItemId{"", text} : GameItemId{text.substr(0, end), text.substr(end + 1)};
}

static auto& AllInfos() {
    static std::map<std::string, std::function<std::vector<std::string>()>> infos{{"Inventory", InventoryItemIds}};
    return infos;
}

GameItemInfos::GameItemInfos(std::string named, std::function<std::vector<std::string>()> items)
    : domain(std::move(named)) {
    AllInfos()[domain] = std::move(items);
}
GameItemInfos::~GameItemInfos() { AllInfos().erase(domain); }

std::vector<std::string> GameItemIds() {
    std::vector<std::string> ids;
    for (auto& [domain, items] : AllInfos())
        for (auto& item : items()) ids.push_back(GameItemId{domain, item}.ToString());
    return ids;
}

std::string GameItemsPackage::NewId() { return engine::NewUuid(); }

std::vector<ItemAmount> GameItemsPackage::ToItemAmount() const {
    std::vector<ItemAmount> amounts;
    for (auto& item : items) amounts.push_back({item.id.item, item.amount});
    return amounts;
}

void GameItemsDistributor::Register(IGameItemConsumer& consumer) {
    const std::string domain = consumer.DomainId();
    if (!consumers.emplace(domain, &consumer).second)
        throw std::invalid_argument(fmt::format("The domain `{}` is already registered", domain));
}

bool GameItemsDistributor::CanGive(const GameItem& item) const {
    return consumers.contains(item.ItemType) ||
           std::ranges::any_of(handlers, [&](auto* handler) { return handler->IsItemSupported(item); });
}

void GameItemsDistributor::Distribute(const GameItemsDistributionPackage& package) {
    std::vector<GameItem> items;
    for (auto& entry : package.Package.items) items.push_back({entry.id.domain, entry.id.item, entry.amount});
    GiveItems(items, {.AnalyticsTag = package.DescriptionOfOrigin});
}

void GameItemsDistributor::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) {
    std::vector<GameItem> supported;
    GameItemsDistributionPackage others{.DescriptionOfOrigin = info.AnalyticsTag};
    for (auto& item : items) {
        if (std::ranges::any_of(handlers, [&](auto* handler) { return handler->IsItemSupported(item); })) {
            supported.push_back(item);
        } else {
            others.Package.items.push_back({{item.ItemType, item.ItemId}, item.Amount});
        }
    }
    if (!supported.empty())
        for (auto* handler : std::vector(handlers)) handler->GiveItems(supported, info);
    if (!others.Package.items.empty()) GiveToConsumers(others);
}

void GameItemsDistributor::GiveToConsumers(const GameItemsDistributionPackage& package) {
    for (auto& item : package.Package.items) {
        const auto found = consumers.find(item.id.domain);
        if (found != consumers.end() && found->second->TryConsumeGameItem(item, package.DescriptionOfOrigin)) continue;
        Log::Error(category, "GameItem '{}' was not consumed", item.id.ToString());
        ItemNotConsumed.Raise(item);
    }
    PackageDistributed.Raise(package);
}

bool InventorySupportedGameItems::IsItemSupported(const GameItem& item) const {
    return item.ItemType == INVENTORY_GAME_ITEMS_TYPE && item.ItemId != InventoryItem::SeasonPassPoints &&
           inventory.DoesItemExist(item.ItemId);
}

void InventorySupportedGameItems::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) {
    for (auto& item : items)
        if (IsItemSupported(item))
            inventory.Add(item.ItemId, item.Amount, info.AnalyticsTag, info.SessionId, info.TransactionDataId);
}

}  // namespace economy
