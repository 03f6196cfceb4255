#include "game/match3/Matching.h"

namespace match3 {

namespace {

bool CanJoin(const Entity& piece) {
    return piece.IsComponentEnabled<Matchable>() && piece.GetComponent<CellElement>()->Cell();
}

}  // namespace

void ColorableMatchSystem::Initialize() { gravity = &GetWorld().Find<GravitySystem>(); }

void ColorableMatchSystem::EntityAdded(Entity& entity) {
    isDirty = true;
    Listen(entity, entity.GetComponent<CellElement>()->CellChanged, [this] { isDirty = true; });
}

void ColorableMatchSystem::EntityRemoved(Entity& entity) {
    isDirty = true;
    entity.GetComponent<Matchable>()->SetGroupSize(0);
}

void ColorableMatchSystem::Update(float) {
    if (gravity->AnyFalling() || !std::exchange(isDirty, false)) return;

    for (Entity* piece : entities)
        if (!piece->HasComponent<Power>()) piece->GetComponent<Matchable>()->SetMatchGroup(0);

    // The number grows for every piece, also for those already placed, and so tells the place of a group's first
    // member.
    members.clear();
    std::vector<size_t> ends{0};
    for (Entity* piece : entities) {
        if (piece->HasComponent<Power>()) continue;
        Flood(*piece, static_cast<int>(ends.size()));
        ends.push_back(members.size());
    }

    std::vector<MatchGroup> groups;
    for (size_t id = 1; id < ends.size(); ++id) {
        const size_t size = ends[id] - ends[id - 1];
        if (size > 0) groups.push_back({static_cast<int>(id), std::span(members).subspan(ends[id - 1], size)});
    }
    for (Entity* piece : entities) {
        if (piece->HasComponent<Power>()) continue;
        auto& matchable = *piece->GetComponent<Matchable>();
        const int id = matchable.MatchGroup();
        const int size = id == 0 ? 0 : static_cast<int>(ends[id] - ends[id - 1]);
        matchable.SetGroupSize(MaxGroupSize > 0 ? std::min(size, MaxGroupSize) : size);
    }
    GroupsChanged.Raise(groups);
}

void ColorableMatchSystem::Flood(Entity& piece, int group) {
    if (!CanJoin(piece) || piece.HasComponent<Power>()) return;
    auto& matchable = *piece.GetComponent<Matchable>();
    if (matchable.MatchGroup() != 0) return;
    matchable.SetMatchGroup(group);
    members.push_back(&matchable);

    const ColorType color = piece.GetComponent<Colorable>()->Color();
    for (Entity* neighbor : piece.GetComponent<CellElement>()->Cell()->Neighbors()) {
        for (CellElement* element : neighbor->GetComponent<Cell>()->Elements()) {
            auto* colorable = element->entity->GetComponent<Colorable>();
            if (colorable && colorable->Color() == color) Flood(*element->entity, group);
        }
    }
}

void PowerMatchSystem::EntityAdded(Entity& entity) {
    isDirty = true;
    Listen(entity, entity.GetComponent<CellElement>()->CellChanged, [this] { isDirty = true; });
}

void PowerMatchSystem::Update(float) {
    if (!std::exchange(isDirty, false)) return;
    for (Entity* piece : entities) piece->GetComponent<Matchable>()->SetMatchGroup(0);

    std::vector<int> sizes;
    for (Entity* piece : entities) sizes.push_back(Flood(*piece, firstGroup + static_cast<int>(sizes.size())));
    for (Entity* piece : entities) {
        auto& matchable = *piece->GetComponent<Matchable>();
        const int id = matchable.MatchGroup();
        matchable.SetGroupSize(id == 0 ? 0 : sizes[id - firstGroup]);
    }
}

// Gives how many pieces it has placed.
int PowerMatchSystem::Flood(Entity& piece, int group) {
    if (!CanJoin(piece)) return 0;
    auto& matchable = *piece.GetComponent<Matchable>();
    if (matchable.MatchGroup() != 0) return 0;
    matchable.SetMatchGroup(group);
    int placed = 1;
    for (Entity* neighbor : piece.GetComponent<CellElement>()->Cell()->Neighbors()) {
        for (CellElement* element : neighbor->GetComponent<Cell>()->Elements()) {
            if (element->entity->HasComponent<Power>()) placed += Flood(*element->entity, group);
        }
    }
    return placed;
}

}  // namespace match3
