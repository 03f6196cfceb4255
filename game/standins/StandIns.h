#pragma once

// What the game needs and nobody has built yet. Each of these serves only while no other class offers the same, so who
// builds the real one just deletes it here. `garden --list-services` shows which are in use.

#include "game/composition/Container.h"
#include "game/economy/Inventory.h"
#include "game/economy/Lives.h"
#include "game/foundation/LocalStorage.h"
#include "game/home/Counters.h"

namespace standins {

using composition::StandIn;

// Five lives, and empty pockets that stay empty.
class VisualInventory : public StandIn, public home::IVisualInventory {
public:
    int GetVisualAmount(const std::string& item) const override { return item == "Life" ? 5 : 0; }
};

// Remembers while the program runs.
class Inventory : public StandIn, public economy::IInventoryService {
public:
    void Add(const std::string& item, int amount, const std::string& tag) override {
        amounts[item] += amount;
        InventoryChanged.Raise({item, amount, tag});
    }
    void Consume(const std::string& item, int amount, const std::string& tag) override { Add(item, -amount, tag); }
    int GetAmount(const std::string& item) const override {
        auto found = amounts.find(item);
        return found == amounts.end() ? 0 : found->second;
    }

private:
    std::map<std::string, int> amounts;
};

// Five lives that nothing takes.
class LivesManager : public StandIn, public economy::ILivesManager {
public:
    int GetLivesCount() const override { return 5; }
    bool IsOutOfLives() const override { return false; }
    bool HasUnlimitedLives() const override { return false; }
    int GetTimeLeftForInfiniteLives() const override { return 0; }
    void UseLifeIfNotUnlimited(std::string) override {}
};

}  // namespace standins
