/*
 * Puts items into a new inventory transaction under a tag and hands it back, so that the caller
 * can do other work before it is shown.
 */
#include "game/feature/RewardGiver.h"

#include "game/economy/VisualInventory.h"

namespace features {

RewardGiver::Granted RewardGiver::Grant(const std::vector<ItemAmount>& items, const std::string& tag) const {
    auto granted = transactions->CreateTransaction();
    granted->Add(items, tag);
    return granted;
}

RewardGiver::Granted RewardGiver::GrantForLater(const std::vector<ItemAmount>& items, const std::string& tag) const {
    auto granted = Grant(items, tag);
    granted->ShowLater();
    return granted;
}

}  // namespace features
