#include "game/match3/spare/EditorGroups.h"

#include "engine/base/Clock.h"

namespace match3 {

double ContiguousBlockerEditorSystem::Now() { return engine::Clock::RealTime(); }

void ContiguousBlockerEditorSystem::WorldCleared() { initTime = Now(); }

void ContiguousBlockerEditorSystem::EntityAdded(Entity& entity) {
    auto& blocker = *entity.GetComponent<ContiguousBlocker>();
    if (Now() - initTime > EditLevelMinTime && entities.size() > 1 && StandsAlone(entity)) {
        blocker.SetGroupId(FreeGroup(entity));
        SelectionChange.Raise(entity.GetComponent<CellElement>()->Cell()->Position());
    }
    Listen(entity, blocker.OnGroupIdChanged, [this] { isDirty = true; });
    Listen(entity, blocker.OnBrokenStateChanged, [this] { isDirty = true; });
    isDirty = true;
}

bool ContiguousBlockerEditorSystem::StandsAlone(const Entity& blocker) const {
    const Cell* cell = blocker.GetComponent<CellElement>()->Cell();
    if (!cell) return false;
    return std::ranges::none_of(entities, [&](const Entity* other) {
        const Cell* place = other->GetComponent<CellElement>()->Cell();
        if (other == &blocker || !place) return false;
        const Point way = place->Position() - cell->Position();
        return std::abs(way.x) <= 1 && std::abs(way.y) <= 1;
    });
}

// Above all others, or else the lowest that nobody has.
int ContiguousBlockerEditorSystem::FreeGroup(const Entity& newest) const {
    std::set<int> taken;
    for (const Entity* other : entities)
        if (other != &newest) taken.insert(other->GetComponent<ContiguousBlocker>()->GroupId());
    int group = *taken.rbegin() + 1;
    if (group > HighestGroup)
        for (group = 0; group < HighestGroup && taken.contains(group);) ++group;
    return group;
}

void ContiguousBlockerEditorSystem::Update(float) {
    if (!std::exchange(isDirty, false)) return;
    struct Count {
        int all = 0, broken = 0;
    };
    std::map<int, Count> groups;
    for (const Entity* entity : entities) {
        const auto& blocker = *entity->GetComponent<ContiguousBlocker>();
        auto& count = groups[blocker.GroupId()];
        ++count.all;
        count.broken += blocker.Broken();
    }
    for (const Entity* entity : entities) {
        auto& blocker = *entity->GetComponent<ContiguousBlocker>();
        blocker.UpdateGroupSize(groups[blocker.GroupId()].all);
        blocker.UpdateBrokenBlockersInGroup(groups[blocker.GroupId()].broken);
    }
}

void LockAndKeyEditorSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Gatherer>()->UpdatedGatherer, [this, &entity] { Share(entity); });
}

void LockAndKeyEditorSystem::Share(const Entity& changed) const {
    const auto& lock = *changed.GetComponent<LockAndKey>();
    const auto& wanted = *changed.GetComponent<Gatherer>();
    const auto* color = changed.GetComponent<Colorable>();
    for (const Entity* entity : entities) {
        auto& other = *entity->GetComponent<LockAndKey>();
        if (other.GroupId != lock.GroupId) continue;
        auto& gatherer = *entity->GetComponent<Gatherer>();
        if (entity != &changed) {
            gatherer.GoalType = wanted.GoalType;
            gatherer.SetGoal(wanted.Goal());
            if (auto* own = entity->GetComponent<Colorable>(); own && color) own->SetColor(color->Color());
        }
        other.LockAndKeyUpdated.Raise();
    }
}

}  // namespace match3
