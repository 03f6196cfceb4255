#pragma once

// What the board as a whole shows beside its pieces: it trembles under explosions, portals flash, leaves whirl in a
// shuffle, arrows show where collectables leave, signs what will come from above, and pieces fly to whoever gathers them.

#include "game/match3/Attacks.h"
#include "game/match3/Collectables.h"
#include "game/match3/Spawning.h"
#include "game/match3/effects/EffectPool.h"
#include "game/match3/visual/CollectGoals.h"

namespace match3 {

// Stands below the board: with the board, or before another level on it, go the effects that still run.
class COMPONENT() BoardEffects : public VisualSystem {
public:
    FIELD() std::string teleportEffect;
    FIELD() std::string shuffleEffect;
    FIELD() std::string uselessTapEffect;

    BoardEffects() : VisualSystem({}, {}) {}

protected:
    void LogicInitialize() override;
    void LogicWorldCleared() override;  // some still hold pieces of it
    void VisualStep(float dt) override;
    void Disabled() override;

private:
    void MoveBoard(Vec2 to);
    float shake = 0, time = 0;
    Vec2 moved{0, 0};  // by which the board is out of its place
    On teleportingIn, teleportingOut, shuffling, spawned, tapped, framed;
};

// An arrow below each column through which a collectable will leave.
class COMPONENT() CollectableIndicatorSystem : public VisualSystem {
public:
    FIELD() Handle<engine::Template> visualIndicator;
    FIELD() float bobbing = 7;

    CollectableIndicatorSystem() : VisualSystem(MaskOf<Collectable, CellElement, BoardPosition>(), {}) {}

protected:
    void LogicEntityAdded(Entity&) override { isDirty = true; }
    void LogicEntityRemoved(Entity&) override { timeToRebuild = 1; }  // it is still to be seen
    void LogicWorldCleared() override { isDirty = true; }
    void LogicStep() override {  // a tap may have cleared the way further down
        if (timeToRebuild <= 0) timeToRebuild = 1;
    }
    void VisualStep(float dt) override;

private:
    void Rebuild();
    std::unordered_set<Point> FindIndicatorLocations() const;
    std::vector<Handle<Object>> indicators;
    bool isDirty = false;
    float timeToRebuild = 0, time = 0;
};

// Above each spawner, small pictures of the special pieces that it may drop where others don't; the level names them.
class COMPONENT() VisualBlockedSpawnSystem : public VisualSystem {
public:
    FIELD() Handle<engine::Template> indicator;  // its child "piece" is copied for each of them

    VisualBlockedSpawnSystem() : VisualSystem(MaskOf<Spawner, BoardPosition>(), {}) {}
    static std::vector<EntityType> TypesShownAt(Point spawner, const Level& level);

protected:
    void LogicEntityAdded(Entity& spawner) override;
    void LogicWorldCleared() override;
    void VisualStep(float) override;

private:
    void Show(Point spawner, const std::vector<EntityType>& types);
    std::vector<Point> waiting;
    std::unordered_set<Point> known;
    std::vector<Handle<Object>> indicators;
};

// Lights up each cell that a power piece hits, unless it hits all, or all of a colour.
class COMPONENT() AttackCellIndicatorSystem : public VisualSystem {
public:
    FIELD() std::string effectToSpawn;

    AttackCellIndicatorSystem() : VisualSystem(MaskOf<Attacker>(), {}) {}

protected:
    void LogicEntityAdded(Entity& entity) override;
};

// A copy of each gathered piece flies to its gatherer, which counts it when it arrives.
class COMPONENT() GathererAnimator : public VisualSystem {
public:
    FIELD() std::string flyingPiece;                          // an effect
    FIELD() std::map<std::string, std::string> flyingPieces;  // by id, of pieces that go a way of their own

    GathererAnimator() : VisualSystem(MaskOf<Gatherer, BoardPosition, EntityReference>(), {}) {}

protected:
    void LogicEntityAdded(Entity& entity) override;

private:
    void LogicEntityRemoved(Entity& entity) override { flights.erase(&entity); }
    void Gather(Entity& gatherer, Entity& piece);
    std::map<const Entity*, std::vector<std::shared_ptr<CollectGoalAnimator::CollectedPieceOrder>>> flights;
};

}  // namespace match3
