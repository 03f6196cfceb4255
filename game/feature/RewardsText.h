#pragma once

#include "game/economy/GameItems.h"

namespace features {

// What events tell of rewards, of ItemAmounts or GameItems: 500xCoin,3600xUnlimitedLives
template <class Item> std::string RewardsText(const std::vector<Item>& items) {
    std::string text;
    for (auto& item : items) text += fmt::format("{}{}x{}", text.empty() ? "" : ",", item.Amount, item.ItemId);
    return text;
}

}  // namespace features
