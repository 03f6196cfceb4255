#pragma once

// Pieces that attack without being tapped: explosives after some hits, auto attackers as soon as the board has settled,
// and attackers that leave a new piece wherever they hit.

#include "game/match3/Attacks.h"

namespace match3 {

class LevelSimulation;
class SpawnerSystem;

// Set off by its last hit, and gone after its attack.
class BOARDCOMPONENT(32) Explosive : public Component<Explosive> {
public:
    KEY("Hits") int Hits = 0;  // still needed
    KEY("ExplosionDelay") float MatchExplosionDelay = 0;
};

class ExplosiveSystem : public SystemOf<Explosive, Hittable, Attacker, class DamageBlocker> {
public:
    bool IsRunning() const { return !settledQueue.empty() || !immediateQueue.empty() || !toBeRemoved.empty(); }

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override {
        settledQueue.clear();
        immediateQueue.clear();
        toBeRemoved.clear();
    }

private:
    GravitySystem* gravity = nullptr;
    SpawnerSystem* spawner = nullptr;
    std::vector<Entity*> settledQueue;  // set off by a cluster beside it: waits until the board has settled
    std::vector<Entity*> immediateQueue;
    std::vector<Entity*> toBeRemoved;
};

// Attacks once by itself, when nothing falls any more.
class BOARDCOMPONENT(12) AutoAttacker : public Component<AutoAttacker> {
public:
    bool HasFired = false;
    bool FromAttackPieceCreator = false;
    int WaitForGravity = 0;  // settled updates still to wait
    bool AttackableFromNormalHit = false;

    void Clone(const AutoAttacker&) {}
};

class AutoAttackSystem : public SystemOf<Attacker, AutoAttacker> {
public:
    float DelayBetweenAttacks = 0;
    int MaximumAttacksPerCycle = 0;  // 0: no limit

protected:
    void Initialize() override;
    void Update(float) override;

private:
    GravitySystem* gravity = nullptr;
};

// Every hit of the attacker creates a piece in the cell that is hit, which then attacks by itself.
class BOARDCOMPONENT(10) AttackHitPieceCreator : public Component<AttackHitPieceCreator> {
public:
    KEY("type") EntityType TypeToCreate;
    KEY("waitForGravity") bool UseWaitForGravity = true;  // one after the other, from the top row down
    KEY("multipleHits") bool AllowMultipleHits = false;
    KEY("attackable") bool Attackable = false;
    KEY("removeGravity") bool RemoveGravity = false;
    KEY("inheritRotation") bool InheritRotation = false;
};

class TargetAttackedPieceCreatorSystem : public SystemOf<Attacker, AttackHitPieceCreator> {
public:
    explicit TargetAttackedPieceCreatorSystem(LevelSimulation& simulation) : simulation(simulation) {}

    bool HasQueuedAttacks() const { return !attackHits.empty(); }

    // The blast board needs none of these.
    bool GroupPriorityByAttacker = false;  // all that one attacker leaves goes off at once
    bool IncludeCages = false;             // also where a cage is hit
    bool RemoveGravityComponentsOnCreated = false;

    Event<const std::vector<Entity*>&> PiecesCreatedFromAttackHit;  // the attackers, one for each hit
    // A piece has been hit; and around the creation of what takes its place, once all hits have landed.
    Event<const Entity&> PieceHit, Replacing, Replaced;

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override { attackHits.clear(); }

private:
    struct AttackHit {
        Entity* attacker;
        Entity* piece;
        Point position;
    };
    void CreatePiece(const AttackHit& hit, int priority);

    LevelSimulation& simulation;
    GravitySystem* gravity = nullptr;
    std::vector<AttackHit> attackHits;
};

}  // namespace match3
