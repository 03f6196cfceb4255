#pragma once

// Blockers that stand together. A hit breaks one of them, but they leave only when all of their group are broken. A
// path of links runs through each group, which is drawn as wires.

#include "game/match3/Board.h"
#include "game/match3/Pieces.h"

namespace match3 {

class LevelSimulation;

class BOARDCOMPONENT(69) ContiguousBlocker : public Component<ContiguousBlocker> {
public:
    KEY("gid") int GroupId() const { return groupId; }
    void SetGroupId(int value) {  // 0 to 20
        value = std::clamp(value, 0, 20);
        if (std::exchange(groupId, value) != value) OnGroupIdChanged.Raise(*this);
    }
    KEY("broken") bool Broken() const { return broken; }
    void SetBroken(bool value) {
        if (std::exchange(broken, value) != value) OnBrokenStateChanged.Raise(*this);
    }
    ContiguousBlocker* Link() const { return link; }
    void SetLink(ContiguousBlocker* value) {
        link = value;
        OnLinkChanged.Raise();
    }
    int GroupSize() const { return groupSize; }
    int BrokenBlockersInGroup() const { return brokenInGroup; }
    void UpdateGroupSize(int size) { groupSize = size; }
    void UpdateBrokenBlockersInGroup(int count) { brokenInGroup = count; }

    void DoHit(Point from) {
        SetBroken(true);
        OnHit.Raise(from);
    }

    void Clone(const ContiguousBlocker& source) {
        groupId = source.groupId;
        SetBroken(source.broken);
    }

    Event<> OnLinkChanged;  // on every call
    Event<Point> OnHit;     // also when it was broken already
    Event<> OnRemovedAsChain;
    Event<ContiguousBlocker&> OnGroupIdChanged;
    Event<ContiguousBlocker&> OnBrokenStateChanged;

private:
    ContiguousBlocker* link = nullptr;
    bool broken = false;
    int groupId = 0;
    int brokenInGroup = 0;
    int groupSize = 0;
};

class ContiguousBlockerSystem : public SystemOf<ContiguousBlocker, CellElement, Hittable> {
protected:
    void EntityAdded(Entity& entity) override;
    void Update(float) override;

private:
    using Group = std::vector<ContiguousBlocker*>;
    Group GetBlockersInGroup(int groupId) const;
    void Count(int groupId) const;
    void OnHitted(ContiguousBlocker& blocker, const Hittable::HitInfo& hit);
    void LinkGroup(const Group& group) const;

    bool isDirty = false;
};

}  // namespace match3
