#pragma once

// What the level asks for. A goal is an entity with CollectGoal, named like the pieces it counts and, where a colour is
// wanted, with that colour. A piece counts the moment it runs out of hit points.

#include "engine/base/Collections.h"
#include "game/match3/Spawning.h"

namespace match3 {

class HittableSpawner;
class OutOfHealthSystem;

class BOARDCOMPONENT(22) CollectGoal : public Component<CollectGoal> {
public:
    int Goal() const { return goal; }
    void SetGoal(int value);
    int InitialGoal() const { return initialGoal; }  // the first one that was set
    int Amount() const { return IsInfiniteGoal() ? 0 : amount; }
    void SetAmount(int value);  // at most the goal
    int AmountLeft() const { return std::max(0, goal - Amount()); }
    bool IsComplete() const { return !isInfiniteGoal && AmountLeft() < 1; }

    bool IsInfiniteGoal() const { return isInfiniteGoal; }  // counts nothing and is never complete
    void SetIsInfiniteGoal(bool value) { isInfiniteGoal = value; }

    int Order = 0;        // place among the level's goals
    EntityType GoalType;  // as the level names it

    void Clone(const CollectGoal&) {}

    Event<CollectGoal&> AmountChanged;
    Event<CollectGoal&> GoalChanged;
    Event<CollectGoal&, Entity&> GoalCollected;  // for every piece that it counts

private:
    bool isInfiniteGoal = false;
    int initialGoal = 0;
    int goal = 0;
    int amount = 0;
};

// Makes a goal accept several kinds of pieces, in any colour.
class BOARDCOMPONENT(27) CompositeGoal : public Component<CompositeGoal> {
public:
    KEY("wantedTypes") std::vector<EntityType> wantedTypes;
    bool Match(std::string_view id) const { return Contains(wantedTypes, id, &EntityType::id); }
    void Clone(const CompositeGoal&) {}
};

// The piece counts only while the predicate holds. Whoever owns this kind of piece registers it.
class BOARDCOMPONENT(21) CollectCondition : public Component<CollectCondition> {
public:
    void RegisterPredicate(std::function<bool()> value) { predicate = std::move(value); }
    bool Match() const { return !predicate || predicate(); }
    void Clone(const CollectCondition&) {}

private:
    std::function<bool()> predicate;
};

class BOARDCOMPONENT(50) TypeIsCollectGoal : public Component<TypeIsCollectGoal> {};

// No system reads it.
class BOARDCOMPONENT(72) InfiniteGoal : public Component<InfiniteGoal> {};

// Shows one open goal; as many as the level has goals.
class BOARDCOMPONENT(23) CollectSlot : public Component<CollectSlot> {
public:
    CollectGoal* CurrentGoal() const { return currentGoal; }
    void SetCurrentGoal(CollectGoal* value) {
        CollectGoal* previous = std::exchange(currentGoal, value);
        if (previous != value) CurrentGoalChanged.Raise(*this, previous, value);
    }
    void Clone(const CollectSlot&) {}

    Event<CollectSlot&, CollectGoal*, CollectGoal*> CurrentGoalChanged;  // previous, new

private:
    CollectGoal* currentGoal = nullptr;
};

class CollectSlotAssignSystem : public SystemOf<CollectSlot> {
public:
    bool IsGoalComplete() const;  // of all goals; true without any
    bool IsCollectGoalsReady() const;
    int GetTotalGoalProgress() const;
    CollectGoal* GetCollectGoal(const EntityType& goalType) const;  // or none
    std::vector<CollectGoal*> Goals() const;                        // in the level's order

protected:
    void Initialize() override;
    void EntityRemoved(Entity& slot) override { slot.GetComponent<CollectSlot>()->SetCurrentGoal(nullptr); }
    void Update(float) override;

private:
    class GoalCollection : public SystemOf<CollectGoal, Identifiable> {
        void EntityAdded(Entity&) override {
            std::ranges::sort(entities, {}, [](Entity* goal) { return goal->GetComponent<CollectGoal>()->Order; });
        }
    };
    GoalCollection* goals = nullptr;
};

class CollectSlotCollectSystem : public SystemOf<CollectSlot> {
public:
    bool DoesEntityContributeTowardsGoal(const Entity& piece) const;
    // Also true for what makes or recolours goal pieces.
    bool IsGoalPiece(const Entity& piece) const;
    static bool Match(const Entity& goal, std::string_view id, std::optional<ColorType> color);

    Event<> CollectGoalCollected;
    Event<Entity&> EntityCollected;  // every piece, whether a goal wants it or not

protected:
    void Initialize() override;

private:
    void OnEntityCollected(Entity& piece);
    On outOfHealth;
};

// Which goals a kind of piece serves.
class GoalSystem : public SystemOf<CollectGoal, Identifiable> {
public:
    std::vector<CollectGoal*> GetGoalFromSpawnType(const SpawnType& type) const;
    CollectGoal* GetGoalFromSpawner(const HittableSpawner& spawner) const;  // or none
    bool IsGoal(const Entity& piece) const;
};

}  // namespace match3
