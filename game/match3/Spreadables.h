#pragma once

// A blocker that grows: after every turn in which none of its kind was hit, one takes the place of a piece beside it.
// A goal for it follows the number on the board, and is reached when none is left.

#include "game/match3/Goals.h"

namespace match3 {

class LevelSimulation;

class BOARDCOMPONENT(46) Spreadable : public Component<Spreadable> {
public:
    KEY("targetType") EntityType TargetType;  // the pieces that it takes over

    void Clone(const Spreadable& source) { TargetType = source.TargetType; }

    Event<Spreadable&> SpawnedFromSpreading;
};

class SpreadableSystem : public SystemOf<CellElement, BoardPosition, Spreadable, Hittable, Identifiable, CellLayer> {
public:
    explicit SpreadableSystem(LevelSimulation& simulation) : simulation(simulation) {}

    Event<Entity&> SpreadableOvertakenPiece;  // before it is removed

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override { reachable.erase(&entity); }
    void Update(float) override;
    void WorldCleared() override;

private:
    void Spread();
    void UpdateGoal();

    LevelSimulation& simulation;
    GravitySystem* gravity = nullptr;
    bool anyHit = false;  // since the last turn
    int lastTurnIndex = 0;
    // What each could take over at the end of the last turn. Only what is still beside it may be taken, so nothing
    // spreads on the first turn, nor onto a piece that has just fallen there.
    std::unordered_map<Entity*, std::vector<Entity*>> reachable;
    CollectGoal* goal = nullptr;
    bool hasSearchedForGoal = false;
};

}  // namespace match3
