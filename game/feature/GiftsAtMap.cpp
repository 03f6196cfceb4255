#include "game/feature/GiftsAtMap.h"

#include "game/economy/VisualInventory.h"

namespace features {

void GiftsAtMap::Give(std::vector<Part> gift) {
    std::erase_if(gift, [](auto& part) { return part.Items.empty(); });
    if (gift.empty()) return;
    const std::string& tag = gift.front().Tag;
    auto all = rewards.GrantForLater(gift.front().Items, tag);
    for (auto& part : gift | std::views::drop(1)) all->Add(part.Items, part.Tag);
    granted.push_back({std::move(all), tag});
}

}  // namespace features
