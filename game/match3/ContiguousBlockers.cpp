#include "game/match3/ContiguousBlockers.h"

#include "engine/base/Collections.h"

namespace match3 {

namespace {

// Those of its group in the eight cells around it, the sides before the corners.
std::vector<ContiguousBlocker*> NeighborsOf(const ContiguousBlocker& blocker) {
    static constexpr std::array<Point, 8> directions{
        {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {-1, 1}, {1, -1}, {-1, -1}}};
    std::vector<ContiguousBlocker*> found;
    Cell* cell = blocker.entity->GetComponent<CellElement>()->Cell();
    if (!cell) return found;
    for (Point direction : directions) {
        Cell* neighbor = cell->GetNeighborCell(direction);
        if (!neighbor) continue;
        for (auto* other : neighbor->FindComponentsInCell<ContiguousBlocker>())
            if (other->GroupId() == blocker.GroupId()) found.push_back(other);
    }
    return found;
}

}  // namespace

void ContiguousBlockerSystem::EntityAdded(Entity& entity) {
    auto& blocker = *entity.GetComponent<ContiguousBlocker>();
    Listen(entity, blocker.OnGroupIdChanged, [this] { isDirty = true; });
    Listen(entity, entity.GetComponent<Hittable>()->Hitted,
           [this, &blocker](const Hittable::HitInfo& hit) { OnHitted(blocker, hit); });
    Count(blocker.GroupId());
    isDirty = true;
}

ContiguousBlockerSystem::Group ContiguousBlockerSystem::GetBlockersInGroup(int groupId) const {
    Group group;
    for (Entity* entity : entities) {
        auto* blocker = entity->GetComponent<ContiguousBlocker>();
        if (blocker->GroupId() == groupId) group.push_back(blocker);
    }
    return group;
}

void ContiguousBlockerSystem::Count(int groupId) const {
    const Group group = GetBlockersInGroup(groupId);
    const auto broken = std::ranges::count_if(group, &ContiguousBlocker::Broken);
    for (auto* blocker : group) {
        blocker->UpdateGroupSize(static_cast<int>(group.size()));
        blocker->UpdateBrokenBlockersInGroup(static_cast<int>(broken));
    }
}

void ContiguousBlockerSystem::OnHitted(ContiguousBlocker& blocker, const Hittable::HitInfo& hit) {
    if (!hit.AttackOrigin) return;
    blocker.DoHit(*hit.AttackOrigin);
    Count(blocker.GroupId());
    if (blocker.BrokenBlockersInGroup() < blocker.GroupSize()) return;
    for (auto* broken : GetBlockersInGroup(blocker.GroupId())) {
        auto* health = broken->entity->GetComponent<Health>();
        if (broken->entity->IsRemoved() || (health && health->Hitpoints() < 1)) continue;  // by a hit before this one
        broken->OnRemovedAsChain.Raise();
        // Its hit points go, so that goals count it; KillSystem takes it off the board.
        if (health)
            health->SetHitpoints(0);
        else
            broken->entity->Remove();
    }
}

void ContiguousBlockerSystem::Update(float) {
    if (!std::exchange(isDirty, false)) return;
    std::vector<int> groups;
    for (Entity* entity : entities) {
        auto& blocker = *entity->GetComponent<ContiguousBlocker>();
        blocker.SetLink(nullptr);
        if (!Contains(groups, blocker.GroupId())) groups.push_back(blocker.GroupId());
    }
    for (int group : groups) LinkGroup(GetBlockersInGroup(group));
}

// From the blocker with the fewest neighbours, which is an end if there is one, on to one that no path has crossed yet.
void ContiguousBlockerSystem::LinkGroup(const Group& group) const {
    auto* current = *std::ranges::min_element(group, {}, [](auto* blocker) { return NeighborsOf(*blocker).size(); });
    std::map<const ContiguousBlocker*, int> links;
    while (current && !current->Link()) {
        ContiguousBlocker* next = nullptr;
        for (auto* neighbor : NeighborsOf(*current)) {
            if (links[neighbor] > 1 || neighbor->Link() == current) continue;
            next = neighbor;
            break;
        }
        if (!next) return;
        current->SetLink(next);
        ++links[current];
        ++links[next];
        current = next;
    }
}

}  // namespace match3
