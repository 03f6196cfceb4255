#pragma once

// Blockers that lie over the other pieces of their cell and lock them: those neither match, fall nor get hit.

#include "game/match3/Gravity.h"
#include "game/match3/Pieces.h"

namespace match3 {

// Locks its cell. Nothing falls or spawns into it either.
class BOARDCOMPONENT(41) LayerBlocker : public Component<LayerBlocker> {};

class LayerBlockerSystem : public SystemOf<CellElement, LayerBlocker> {
protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override { freed.clear(); }

private:
    std::vector<Entity*> added;  // pieces may have entered their cells since
    std::vector<Cell*> freed;
};

// A lock with rules of its own. The blast board reads it, but does not run its system.
class BOARDCOMPONENT(14) Cage : public Component<Cage> {
public:
    KEY("AllowMatch") bool AllowMatch = false;          // the piece under it still matches
    KEY("AllowAttackHit") bool AllowAttackHit = false;  // attacks reach the cell, and the cage takes no colour
};

class CageSystem : public SystemOf<CellElement, Cage> {
public:
    bool IsThereACageAtPosition(Point point) const;

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override { freed.clear(); }

    // Does the cage take the colour of what lies under it?
    virtual bool TakesColor(const Cage& cage) const { return !cage.AllowAttackHit; }

private:
    void TakeColor(Entity& cage) const;
    void PassHitsOn(Entity& cage);

    std::vector<Entity*> added;
    std::vector<Cell*> freed;
};

class BlastCageSystem : public CageSystem {
    bool TakesColor(const Cage&) const override { return true; }
};

// On an attacker that creates pieces: also under cages.
class BOARDCOMPONENT(38) IgnoreCagesOnSpawning : public Component<IgnoreCagesOnSpawning> {};

// Only shown.
class BOARDCOMPONENT(15) Carpet : public Component<Carpet> {};
class BOARDCOMPONENT(16) CarpetBlocker : public Component<CarpetBlocker> {
public:
    KEY("MinHealthToBlock") int MinHealthToBlock = 0;
};

}  // namespace match3
