#pragma once

// Chains and locks where one draws levels: a new chain gets a group of its own, and a change reaches all of its group. Both
// systems join the world before its level is loaded, in a simulation that only shows it:
//
//     LevelSimulation board(pieces, nullptr, LevelSimulation::Mode::Show);
//     auto& chains = board.World().AddSystem<ContiguousBlockerEditorSystem>();
//     board.World().AddSystem<LockAndKeyEditorSystem>();
//
// New locks have groups of their own everywhere (LockAndKeySystem).

#include "game/match3/ContiguousBlockers.h"
#include "game/match3/LockAndKey.h"

namespace match3 {

class ContiguousBlockerEditorSystem : public SystemOf<ContiguousBlocker, CellElement, Hittable> {
public:
    static constexpr double EditLevelMinTime = 1.5;  // seconds; who arrives within them belongs to the level
    static constexpr int HighestGroup = 20;
    Event<Point> SelectionChange;  // the place of one that has got a new group

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity&) override { isDirty = true; }
    void Update(float) override;
    void WorldCleared() override;

private:
    bool StandsAlone(const Entity& blocker) const;
    int FreeGroup(const Entity& newest) const;
    double initTime = Now();
    bool isDirty = false;
    static double Now();
};

// What one lock waits for, all of its group do. Whoever has changed its gatherer raises UpdatedGatherer there.
class LockAndKeyEditorSystem : public SystemOf<LockAndKey, Gatherer> {
protected:
    void EntityAdded(Entity& entity) override;

private:
    void Share(const Entity& changed) const;
};

}  // namespace match3
