#pragma once

// Blockers of which some hide a nugget. As many do as the level's goal asks for: those that want one, and others drawn
// by chance. Only a piece with a nugget counts for the goal.

#include "game/match3/Goals.h"

namespace match3 {

class BOARDCOMPONENT(70) GoldNugget : public Component<GoldNugget> {
public:
    KEY("wantsNugget") bool WantsNugget() const { return wantsNugget; }
    void SetWantsNugget(bool value) {
        if (std::exchange(wantsNugget, value) != value) OnWantsNuggetChanged.Raise();
    }
    // Not authored; kept so that a restored board has its nuggets where they were.
    KEY("hasNugget") bool HasNugget() const { return hasNugget; }
    void SetHasNugget(bool value) {
        hasNugget = value;
        OnHasNuggetChanged.Raise();
    }

    void Clone(const GoldNugget& source) {
        hasNugget = source.hasNugget;
        SetWantsNugget(source.wantsNugget);
    }

    Event<> OnWantsNuggetChanged;
    Event<> OnHasNuggetChanged;  // on every call

private:
    bool hasNugget = false;
    bool wantsNugget = false;
};

class GoldNuggetSystem : public SystemOf<GoldNugget, CellElement, Hittable, CollectCondition> {
public:
    explicit GoldNuggetSystem(Random& random) : random(random) {}

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override;

private:
    int GoalAmount() const;

    Random& random;
    bool firstUpdate = true;
    std::unordered_map<Point, bool> dealt;  // for pieces that come back from under a lock
    On respawned;
};

}  // namespace match3
