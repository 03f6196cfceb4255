#include "game/economy/ItemValues.h"

#include "engine/assets/Resources.h"
#include "game/economy/ItemDefinitions.h"

namespace economy {

double ItemValues::Of(const ItemAmount& item) const {
    const auto found = Values.find(item.ItemId);
    if (found == Values.end()) throw std::invalid_argument(fmt::format("ItemValues.json has no '{}'", item.ItemId));
    const auto meta = engine::Resources::Load<InventoryItemMetaData>("InventoryItemsDefinition/" + item.ItemId);
    const bool isForAWhile = dynamic_cast<const UnlimitedItemMetaData*>(&*meta);
    return found->second * item.Amount / (isForAWhile ? 3600 : 1);
}

double ItemValues::Of(const std::vector<ItemAmount>& items) const {
    double sum = 0;
    for (auto& item : items) sum += Of(item);
    return sum;
}

}  // namespace economy
