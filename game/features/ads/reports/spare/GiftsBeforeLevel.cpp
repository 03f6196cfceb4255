#include "game/features/ads/reports/spare/GiftsBeforeLevel.h"

namespace features::ads {

int CountBoosters(const std::vector<economy::ItemAmount>& gifts) {
    int boosters = 0;
    for (auto& [item, amount] : gifts) boosters += item == economy::InventoryItem::ExtraMoves ? 0 : amount;
    return boosters;
}

std::string TextOf(const std::vector<economy::ItemAmount>& gifts) {
    std::string text;
    for (auto& [item, amount] : gifts) text += fmt::format("{}{}:{}", text.empty() ? "" : ",", item, amount);
    return text;
}

}  // namespace features::ads
