#pragma once

// Chains of blockers that hang from a start piece. Each update with a hit pulls the chain in by one piece from its far
// end; when only the start is left, it attacks. The blast board does not run the system: there, such pieces are plain
// blockers, and only the chains are known.

#include "game/match3/Attacks.h"

namespace match3 {

class BOARDCOMPONENT(74) RetractableBlocker : public Component<RetractableBlocker> {
public:
    KEY("gid") int GroupId() const { return groupId; }
    void SetGroupId(int value) { groupId = std::clamp(value, 0, 20); }
    KEY("sp") bool StartPoint() const { return startPoint; }
    void SetStartPoint(bool value);
    // What it was linked to last, so that the chain stays the same when it is built anew.
    KEY("plx") int PreviousLinkX = -100;
    KEY("ply") int PreviousLinkY = -100;

    RetractableBlocker* LinkFrom = nullptr;
    RetractableBlocker* LinkTo = nullptr;

    void Clone(const RetractableBlocker& source);

    Event<> OnBlockerChanged;  // raised by who edits a board that is shown: the chains are built anew
    Event<> OnStartPointChanged;
    Event<RetractableBlocker&> OnSetAsStartPoint;
    Event<RetractableBlocker&> BlockerRemoved;  // on the start piece, with the one that has been pulled in
    Event<const std::vector<RetractableBlocker*>&> OnGroupChanged;  // on the start piece, with its chain

private:
    int groupId = 0;
    bool startPoint = false;
};

class RetractableBlockerSystem
    : public SystemOf<RetractableBlocker, CellElement, Hittable, class CollectCondition, Attacker> {
protected:
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override;

private:
    using Chain = std::vector<RetractableBlocker*>;  // from the start to the far end
    void SeparateLoners();
    void CalculateGroups();
    Chain BuildChain(RetractableBlocker& start) const;
    void Retract(Chain& chain);

    std::vector<Chain> chains;
    std::set<int> groupsHit;
    bool dirty = false;
};

}  // namespace match3
