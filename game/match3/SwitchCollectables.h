#pragma once

// Pieces that open and close by turns. Only some are open at a time; a closed one takes no damage. Each open one stays
// so for a number of turns, then another takes its place, and so it does when an open one is collected.

#include "engine/base/Collections.h"
#include "game/match3/Attacks.h"
#include "game/match3/Health.h"
#include "game/match3/Merging.h"
#include "game/match3/Random.h"

namespace match3 {

class BOARDCOMPONENT(48) SwitchCollectable : public Component<SwitchCollectable> {
public:
    KEY("turnsOpen") int TurnsOpen = 0;

    void Clone(const SwitchCollectable& source) { TurnsOpen = source.TurnsOpen; }

    Event<bool> ActiveStateChanged;  // opened?
    Event<> ActiveStateUnchanged;    // a new choice kept it open
    Event<int> TurnsLeftToSwitch;
    Event<bool> IsLastActivesLeft;  // no more are left than may be open
};

class SwitchCollectablePrioritySystem
    : public SystemOf<SwitchCollectable, Hittable, DamageBlocker, Health, InitialFocus, Priority, ActiveQuantity>,
      public IPostUpdateSystem {
public:
    explicit SwitchCollectablePrioritySystem(Random& random) : random(random), picker(random) {}

    void Execute(bool increasedTurnCounter) override;

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override { Reset(); }

private:
    using Collectables = std::vector<SwitchCollectable*>;

    void Reset();
    void FindActives();  // on a board that has been restored: who was open still is
    void PickNewActiveComponents(const Collectables& switchables);
    Collectables PickInitialActiveComponents();
    void FillMissingActives(bool duringTap);
    void CountTurnsOfActives();
    void UpdateActivesState(const Collectables& before);
    void EnsureEndState();
    bool IsActive(SwitchCollectable* c) const { return Contains(actives, c); }

    Random& random;
    PriorityPicker<SwitchCollectable> picker;
    Collectables collectables;  // in the order in which they joined
    Collectables actives;
    std::map<SwitchCollectable*, int> turnsLeft;  // looked up only, never walked
    Collectables openedDuringTap;                 // their turns do not count down at its end
    int maxActive = 0;
    bool firstPick = true;
    bool lastActivesLeft = false;
    On iterationCompleted;
};

}  // namespace match3
