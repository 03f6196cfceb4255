#pragma once

// Which pieces belong together. Whenever the board has settled, ColorableMatchSystem sorts touching pieces of one
// colour into clusters, and PowerMatchSystem touching power pieces; both write the result into each piece's Matchable,
// so that a tap, a hint or the shuffle only reads it. Cluster numbers stay below 10001, those of power groups start
// there.

#include "game/match3/Gravity.h"
#include "game/match3/Pieces.h"

namespace match3 {

struct MatchGroup {
    int id;
    std::span<Matchable* const> members;
};

class ColorableMatchSystem : public SystemOf<Matchable, Colorable, CellElement> {
public:
    int MaxGroupSize = 0;  // above 0, larger clusters report this size; they still go as a whole

    void MakeDirty() { isDirty = true; }  // a change of colour alone does not do it
    void ForcedUpdate() {
        isDirty = true;
        Update(0);
    }

    Event<std::span<const MatchGroup>> GroupsChanged;  // in the order of their numbers; valid during the event only

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
    void Update(float) override;

private:
    void Flood(Entity& piece, int group);

    GravitySystem* gravity = nullptr;
    bool isDirty = false;
    std::vector<Matchable*> members;  // group by group
};

class PowerMatchSystem : public SystemOf<Power, Matchable, CellElement> {
public:
    void MakeDirty() { isDirty = true; }
    void ForcedUpdate() {
        isDirty = true;
        Update(0);
    }

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity&) override { isDirty = true; }
    void Update(float) override;  // also while pieces fall

private:
    static constexpr int firstGroup = 10001;
    static int Flood(Entity& piece, int group);

    bool isDirty = false;
};

}  // namespace match3
