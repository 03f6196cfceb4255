#pragma once

// Pieces that are gathered otherwise than by being destroyed: collectables when they reach the bottom of the board, and
// the pieces that a gatherer waits for, wherever they go.

#include "game/match3/Attacks.h"

namespace match3 {

class LevelSimulation;
class SpawnerSystem;

class BOARDCOMPONENT(19) Collectable : public Component<Collectable> {};

// Where collectables are gathered.
class BOARDCOMPONENT(20) CollectableTarget : public Component<CollectableTarget> {};

// Takes one hit point per update from every collectable on a target. Each cell that feeds no other is a target.
class CollectableSystem : public SystemOf<Collectable, BoardPosition, Health> {
protected:
    void Initialize() override;
    void Update(float) override;

private:
    class CreateTargetSystem;
    class TargetSystem;
    TargetSystem* targets = nullptr;
};

// Counts pieces of one kind that run out of hit points, and attacks once when it has enough.
class BOARDCOMPONENT(33) Gatherer : public Component<Gatherer> {
public:
    KEY("gathererGoalType") EntityType GoalType;
    KEY("gathererGoal") int Goal() const { return goal; }
    void SetGoal(int value) {
        goal = value;
        GoalChanged.Raise();
    }
    KEY("gatherSameColorOnly") bool GatherSameColorOnly = false;
    KEY("gathererAttackDelay") float GathererAttackDelay = 0;

    KEY("amount") int Amount() const { return amount; }  // may pass the goal
    void SetAmount(int value) {
        amount = value;
        AmountChanged.Raise(*this);
    }
    int GoalAmountLeft() const { return goal - amount; }
    bool Gathers(const Entity& piece) const;

    void Clone(const Gatherer& source);

    Event<> GoalChanged;
    Event<Gatherer&> AmountChanged;
    Event<Entity&> GatheredEntity;  // while the goal is not passed
    Event<> OnHitted;               // raised by whoever shows a piece arriving
    Event<> StartedGathering;
    Event<Gatherer&> UpdatedGatherer;

private:
    int goal = 0;
    int amount = 0;
};

class GathererSystem : public SystemOf<Gatherer> {
protected:
    void Initialize() override;

private:
    On collected;  // the goals have seen the piece before
};

class GathererAttackSystem : public SystemOf<Gatherer, Attacker, Hittable> {
public:
    bool AnyActivated() const { return !activated.empty(); }

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override { gatherers.push_back(&entity); }
    void EntityRemoved(Entity& entity) override;
    void Update(float) override;

private:
    GravitySystem* gravity = nullptr;
    SpawnerSystem* spawner = nullptr;
    std::vector<Entity*> gatherers;  // that have not attacked yet
    std::vector<Entity*> activated;  // full, and waiting for the next quiet update
};

// Rewards that lie on the board. Not part of the blast board.
class BOARDCOMPONENT(68) CollectableReward : public Component<CollectableReward> {
public:
    KEY("rewardId") std::string RewardId;
    KEY("rewardAmount") int RewardAmount = 0;
};

}  // namespace match3
