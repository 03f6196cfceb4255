#pragma once

// From a hit to a piece's end. DamageHitSystem turns hits into damage, unless something blocks it. OutOfHealthSystem
// reports a piece the moment its last hit point goes: goals count it then. KillSystem takes it off the board late in
// the same update; until then it is there with 0 hit points.

#include "game/match3/LevelSimulation.h"
#include "game/match3/Regions.h"

namespace match3 {

class BOARDCOMPONENT(29) DamageBlocker : public Component<DamageBlocker> {
public:
    KEY("isBlockingDamage") bool IsBlockingDamage = false;
};

// Gets back one hit point after every turn in which nothing damaged it.
class BOARDCOMPONENT(36) Healable : public Component<Healable> {
public:
    KEY("MaxHealth") int MaxHealth = 0;
};

// Goes when its region is closed.
class BOARDCOMPONENT(13) AutoDespawner : public Component<AutoDespawner> {};

class DamageHitSystem : public SystemOf<Health, Hittable> {
protected:
    void EntityAdded(Entity& entity) override;
};

// A hit on a container goes to one of the pieces that it holds, and to the container's own hit points.
class ContainerDamageSystem : public SystemOf<CellElement, Container, Hittable> {
protected:
    void EntityAdded(Entity& entity) override;
};

// A container has as many hit points as its cell holds pieces.
class ContainerHealthSystem : public SystemOf<Health, Container, CellElement> {
protected:
    void EntityAdded(Entity& entity) override { dirtyEntities.push_back(&entity); }
    void EntityRemoved(Entity& entity) override { std::erase(dirtyEntities, &entity); }
    void Update(float) override;

private:
    std::vector<Entity*> dirtyEntities;
};

class OutOfHealthSystem : public SystemOf<Health, Identifiable> {
public:
    Event<Entity&> EntityOutOfHealth;

protected:
    void EntityAdded(Entity& entity) override;
};

class KillSystem : public SystemOf<Health> {
public:
    Event<Entity&> EntityKilled;

protected:
    void Update(float) override;
};

class HealableSystem : public SystemOf<Health, Healable>, public IPostUpdateSystem {
public:
    void Execute(bool increasedTurnCounter) override;

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override { entitiesNotToHeal.erase(&entity); }

private:
    std::set<Entity*> entitiesNotToHeal;  // damaged since the last step
};

}  // namespace match3
