#include "game/match3/Retractables.h"

#include "game/match3/Goals.h"
#include "game/match3/Health.h"

namespace match3 {

namespace {
Point PositionOf(const RetractableBlocker& blocker) {
    Cell* cell = blocker.entity->GetComponent<CellElement>()->Cell();
    return cell ? cell->Position() : Point(-1000);
}
}  // namespace

void RetractableBlocker::SetStartPoint(bool value) {
    if (std::exchange(startPoint, value) == value) return;
    OnStartPointChanged.Raise();
    if (value) OnSetAsStartPoint.Raise(*this);
}

void RetractableBlocker::Clone(const RetractableBlocker& source) {
    groupId = source.groupId;
    SetStartPoint(source.startPoint);
    PreviousLinkX = source.PreviousLinkX;
    PreviousLinkY = source.PreviousLinkY;
}

void RetractableBlockerSystem::EntityAdded(Entity& entity) {
    auto& blocker = *entity.GetComponent<RetractableBlocker>();
    if (auto* damage = entity.GetComponent<DamageBlocker>()) damage->IsBlockingDamage = true;
    entity.GetComponent<CollectCondition>()->RegisterPredicate([&blocker] { return blocker.StartPoint(); });
    Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this, &blocker] { groupsHit.insert(blocker.GroupId()); });
    Listen(entity, blocker.OnBlockerChanged, [this] { dirty = true; });
    Listen(entity, blocker.OnSetAsStartPoint, [this](RetractableBlocker& start) {
        for (Entity* other : entities) {
            auto& own = *other->GetComponent<RetractableBlocker>();
            if (&own != &start && own.GroupId() == start.GroupId()) own.SetStartPoint(false);
        }
        dirty = true;
    });
    dirty = true;
}

void RetractableBlockerSystem::WorldCleared() {
    chains.clear();
    groupsHit.clear();
}

void RetractableBlockerSystem::Update(float) {
    if (std::exchange(dirty, false)) CalculateGroups();
    for (int group : std::exchange(groupsHit, {})) {
        auto chain = std::ranges::find_if(
            chains, [=](const Chain& chain) { return !chain.empty() && chain.front()->GroupId() == group; });
        if (chain != chains.end()) Retract(*chain);
    }
    std::erase_if(chains, [](const Chain& chain) { return chain.empty(); });
}

void RetractableBlockerSystem::Retract(Chain& chain) {
    RetractableBlocker& start = *chain.front();
    RetractableBlocker& pulled = *chain.back();
    chain.pop_back();
    start.BlockerRemoved.Raise(pulled);
    if (auto* damage = pulled.entity->GetComponent<DamageBlocker>()) damage->IsBlockingDamage = false;
    if (auto* health = pulled.entity->GetComponent<Health>()) health->DoDamage(1, false);
    if (chain.size() == 1) start.entity->GetComponent<Attacker>()->Attack(0);
}

// A blocker that touches no other one is a chain of its own.
void RetractableBlockerSystem::SeparateLoners() {
    int highest = 0;
    for (Entity* entity : entities) highest = std::max(highest, entity->GetComponent<RetractableBlocker>()->GroupId());
    for (Entity* entity : entities) {
        auto& blocker = *entity->GetComponent<RetractableBlocker>();
        const Point position = PositionOf(blocker);
        const bool touches = std::ranges::any_of(entities, [&](Entity* other) {
            const Point way = PositionOf(*other->GetComponent<RetractableBlocker>()) - position;
            return other != entity && std::abs(way.x) <= 1 && std::abs(way.y) <= 1;
        });
        if (!touches && !blocker.StartPoint()) blocker.SetGroupId(++highest);
    }
}

void RetractableBlockerSystem::CalculateGroups() {
    SeparateLoners();
    std::map<int, Chain> groups;
    std::vector<int> order;
    for (Entity* entity : entities) {
        auto& blocker = *entity->GetComponent<RetractableBlocker>();
        blocker.LinkFrom = blocker.LinkTo = nullptr;
        if (groups[blocker.GroupId()].empty()) order.push_back(blocker.GroupId());
        groups[blocker.GroupId()].push_back(&blocker);
    }
    chains.clear();
    for (int id : order) {
        const Chain& group = groups[id];
        auto start = std::ranges::find_if(group, &RetractableBlocker::StartPoint);
        RetractableBlocker& first = start == group.end() ? *group.front() : **start;
        first.SetStartPoint(true);
        for (auto* other : group)
            if (other != &first) other->SetStartPoint(false);
        chains.push_back(BuildChain(first));
        first.OnGroupChanged.Raise(chains.back());
    }
    dirty = false;
}

// On to a piece beside the last one, at a side rather than at a corner, and to the one it was linked to before if that
// is as near. A bend through a corner must not cut between two pieces that touch.
RetractableBlockerSystem::Chain RetractableBlockerSystem::BuildChain(RetractableBlocker& start) const {
    Chain chain{&start};
    while (true) {
        RetractableBlocker& last = *chain.back();
        const Point from = PositionOf(last);
        // It is linked to none (-100) until the next one is found.
        const Point before(std::exchange(last.PreviousLinkX, -100), std::exchange(last.PreviousLinkY, -100));
        RetractableBlocker* next = nullptr;
        int best = 0;
        for (Entity* entity : entities) {
            auto& candidate = *entity->GetComponent<RetractableBlocker>();
            const Point position = PositionOf(candidate), way = position - from;
            if (candidate.GroupId() != start.GroupId() || candidate.StartPoint() || candidate.LinkFrom ||
                &candidate == &last)
                continue;
            if (std::abs(way.x) > 1 || std::abs(way.y) > 1) continue;
            const bool aslant = !Point::AreAdjacent(position, from);
            if (last.LinkFrom) {
                const Point bend = position - PositionOf(*last.LinkFrom);
                const bool bentBefore = !Point::AreAdjacent(from, PositionOf(*last.LinkFrom));
                if ((aslant || bentBefore) && std::abs(bend.x) + std::abs(bend.y) <= 1) continue;
            }
            const int rating = (aslant ? 1 : 3) + (position == before ? 1 : 0);
            if (rating <= best) continue;
            best = rating;
            next = &candidate;
        }
        if (!next) return chain;
        last.LinkTo = next;
        next->LinkFrom = &last;
        last.PreviousLinkX = PositionOf(*next).x;
        last.PreviousLinkY = PositionOf(*next).y;
        chain.push_back(next);
    }
}

}  // namespace match3
