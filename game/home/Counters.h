#pragma once

// The counters of coins, lives and stars, on the map and on every other screen. They show what the player has seen
// arrive, which may be less than what he has.

#include "game/ui/Label.h"

namespace home {

class IVisualInventory {
public:
    virtual ~IVisualInventory() = default;
    Event<const std::string&> VisualInventoryChanged;  // the item whose amount may have changed
    virtual int GetVisualAmount(const std::string& item) const = 0;
};

class COMPONENT() InventoryLabel : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> label;  // none: the first one below
    FIELD() std::string inventoryType;
    std::function<void()> AmountChanged;
    int BaseValue = 0;  // counts from here

    void StartListen(IVisualInventory& inventory);
    void StopListen() { changed.End(); }
    void SetBaseValueToCurrent();

private:
    void UpdateLabel();
    IVisualInventory* visualInventory = nullptr;
    On changed;
};

}  // namespace home
