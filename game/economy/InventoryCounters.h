#pragma once

// What a view has of the inventory: its counters, which wait until a reward has flown to them (VisualInventory.h), and the
// places where it lands.

#include "engine/scene/Object.h"
#include "game/foundation/Routine.h"
#include "game/ui/Names.h"

namespace views {
class UIController;
}

namespace economy {

class VisualInventory;

class COMPONENT() InventoryLabel : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> label;  // none: the first one below
    FIELD() std::string inventoryType;
    std::function<void()> AmountChanged;
    int BaseValue = 0;  // counts from here

    void StartListen(VisualInventory& inventory);
    void StopListen() {
        changed.End();
        landed.End();
    }
    void SetBaseValueToCurrent();

private:
    void UpdateLabel();
    Routine<> Pulse();  // the child "icon"
    VisualInventory* visualInventory = nullptr;
    On changed, landed;
    Fiber pulse;
};

// Where items fly to.
class COMPONENT() InventoryCollectTarget : public engine::Component {
public:
    FIELD() std::string typeToCollect;  // none: the item of the counter that it is part of
    const std::string& TypeToCollect() const;
};

class RewardArea {
public:
    explicit RewardArea(views::UIController& views);
    // On the highest layer; of several there, in the view that came first.
    InventoryCollectTarget* GetTargetPosition(const std::string& item) const;
    void RegisterTarget(Object& view) { targets.emplace_back(&view); }
    void UnregisterTarget(Object& view) { std::erase(targets, Handle<Object>(&view)); }

private:
    std::vector<Handle<Object>> targets;
    On created, destroyed;
};

}  // namespace economy
