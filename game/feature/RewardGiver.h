#pragma once

// Gives the player something, and shows it:
//
//     co_await rewards.Give({{InventoryItem::Coin, 10}}, "DailyGift");
//
// Between granting and showing a feature may do more, such as to write down that the gift was taken:
//
//     auto granted = rewards.Grant(reward.Items, "LevelRushReward");     // his, though the counters wait for the show
//     state.Save();
//     co_await rewards.Show(granted, DefaultGiftRewardData{});           // or DefaultRewardData, QuickRewardData

#include "game/economy/Items.h"
#include "game/economy/Rewards.h"

namespace economy {
class IInventoryTransactionFactory;
}

namespace features {

using namespace economy;

class RewardGiver {
public:
    using Granted = std::shared_ptr<InventoryItemTransaction>;

    RewardGiver(IInventoryTransactionFactory& transactions, IRewardFlowFactory& flows)
        : transactions(&transactions), flows(&flows) {}

    Granted Grant(const std::vector<ItemAmount>& items, const std::string& tag) const;  // the tag is for statistics
    // For what he sees only when he next comes to the map: until then the counters go on without it.
    Granted GrantForLater(const std::vector<ItemAmount>& items, const std::string& tag) const;
    template <class Record> Routine<> Show(Granted granted, Record record) const {
        record.Transaction = std::move(granted);
        co_await flows->CreateRewardFlow(std::make_shared<Record>(std::move(record)));
    }
    Routine<> Give(std::vector<ItemAmount> items, std::string tag) const {
        return Show(Grant(items, tag), DefaultRewardData{});
    }

private:
    IInventoryTransactionFactory* transactions;
    IRewardFlowFactory* flows;
};

}  // namespace features
