#include "game/match3/LockAndKey.h"

#include "engine/base/Log.h"
#include "game/match3/LevelSimulation.h"

namespace match3 {

int LockAndKeyGroup::GoalAmountLeft() const {
    auto* gatherer = StartPosition ? StartPosition->entity->GetComponent<Gatherer>() : nullptr;
    return gatherer ? std::clamp(gatherer->GoalAmountLeft(), 0, std::max(0, gatherer->Goal())) : 0;
}

bool LockAndKeyGroup::MatchesGoal(const Entity& piece) const {
    auto* gatherer = StartPosition ? StartPosition->entity->GetComponent<Gatherer>() : nullptr;
    if (!gatherer || piece.Id().empty() || piece.Id() != gatherer->GoalType.id) return false;
    auto *own = gatherer->entity->GetComponent<Colorable>(), *color = piece.GetComponent<Colorable>();
    return !own || !color || own->Color() == color->Color();
}

void LockAndKeyGroup::CalculateGroup() {
    auto positionOf = [](LockAndKey* lock) { return lock->entity->GetComponent<BoardPosition>()->Position(); };
    if (Members.empty()) return;
    Point start = positionOf(Members.front()), end = start;
    StartPosition = Members.front();
    for (LockAndKey* lock : Members) {
        const Point position = positionOf(lock);
        if (position == position.Min(start)) StartPosition = lock;
        start = start.Min(position);
        end = end.Max(position);
    }
    Size = end - start + Point(1);
    for (LockAndKey* lock : Members) {
        lock->LockAndKeyGroup = this;
        lock->GroupUpdated.Raise(*this);
        if (lock == StartPosition) lock->IsStartPosition.Raise(*lock);
    }
}

void LockAndKeySystem::Initialize() {
    gravity = &GetWorld().Find<GravitySystem>();
    spawner = &GetWorld().Find<SpawnerSystem>();
    topCells = GetWorld().GetSystem<TopCellSpawnerSystem>();
    neighbors = &GetWorld().Find<CellNeighborSystem>();
    lookup = &GetWorld().Find<CellLookupSystem>();
}

namespace {
// Until a piece is hidden, it neither falls from under the lock nor is shuffled away.
void SetFree(Cell& cell, const CellElement* lock, bool isFree) {
    for (CellElement* element : cell.Elements()) {
        Entity& piece = *element->entity;
        if (element == lock) continue;
        if (piece.HasComponent<Matchable>()) piece.SetComponentEnabled<Matchable>(isFree);
        if (piece.HasComponent<Gravity>()) piece.SetComponentEnabled<Gravity>(isFree);
    }
}
}  // namespace

void LockAndKeySystem::EntityAdded(Entity& entity) {
    dirty = true;
    auto* element = entity.GetComponent<CellElement>();
    if (element && element->Cell()) SetFree(*element->Cell(), element, false);
}

void LockAndKeySystem::EntityRemoved(Entity& entity) {
    auto& lock = *entity.GetComponent<LockAndKey>();
    std::erase_if(groups, [&](auto& group) { return group->GroupId == lock.GroupId; });
    opened.insert(lock.GroupId);
    dirty |= !hidesPieces;  // where nothing is played, the rest of its group stays
    if (auto* blocker = entity.GetComponent<InputBlocker>()) blocker->InvokeBlockInput();
    lock.IsBeingRemoved.Raise();
}

void LockAndKeySystem::WorldCleared() {
    groups.clear();
    opened.clear();
    dirty = false;
}

// Locks that touch and share an id are one. One that stands alone while its id is taken gets an id of its own.
void LockAndKeySystem::CalculateGroups() {
    groups.clear();
    int highest = 0;
    for (Entity* entity : entities) highest = std::max(highest, entity->GetComponent<LockAndKey>()->GroupId);
    auto isConnected = [this](LockAndKey& lock) {
        const Point position = lock.entity->GetComponent<BoardPosition>()->Position();
        return std::ranges::any_of(entities, [&](Entity* other) {
            const Point way = other->GetComponent<BoardPosition>()->Position() - position;
            return other != lock.entity && other->GetComponent<LockAndKey>()->GroupId == lock.GroupId &&
                   std::abs(way.x) <= 1 && std::abs(way.y) <= 1;
        });
    };
    auto groupWith = [this](int id) {
        auto found = std::ranges::find(groups, id, [](auto& group) { return group->GroupId; });
        return found == groups.end() ? nullptr : found->get();
    };
    std::vector<LockAndKey*> alone;
    auto add = [&](LockAndKey& lock) {
        auto* group = groupWith(lock.GroupId);
        if (!group) {
            group = groups.emplace_back(std::make_unique<LockAndKeyGroup>()).get();
            group->GroupId = lock.GroupId;
        }
        group->Members.push_back(&lock);
    };
    for (Entity* entity : entities) {
        auto& lock = *entity->GetComponent<LockAndKey>();
        if (isConnected(lock))
            add(lock);
        else
            alone.push_back(&lock);
    }
    for (LockAndKey* lock : alone) {
        if (groupWith(lock->GroupId)) lock->GroupId = ++highest;
        add(*lock);
    }
    for (auto& group : groups) group->CalculateGroup();
}

void LockAndKeySystem::Update(float) {
    if (std::exchange(dirty, false)) {
        CalculateGroups();
        for (Entity* lock : entities)
            if (hidesPieces) HidePieces(*lock);
        gravity->DisableNextStep();
        neighbors->MakeDirty();
    }
    if (!hidesPieces || gravity->AnyFalling() || spawner->AnySpawning()) return;
    for (int group : std::exchange(opened, {})) BringBackPieces(group);
    for (auto& group : groups) {
        if (group->GoalAmountLeft() > 0) continue;
        for (LockAndKey* lock : group->Members) lock->entity->Remove();
    }
}

void LockAndKeySystem::HidePieces(Entity& lock) {
    auto* element = lock.GetComponent<CellElement>();
    Cell* cell = element ? element->Cell() : nullptr;
    if (!cell) return;
    const int layer = lock.GetComponent<CellLayer>()->Layer;
    for (CellElement* other : std::vector(cell->Elements())) {
        Entity& piece = *other->entity;
        auto* pieceLayer = piece.GetComponent<CellLayer>();
        auto* position = piece.GetComponent<BoardPosition>();
        if (!pieceLayer || pieceLayer->Layer >= layer || !position) continue;
        const bool isAnchor = position->Position() == cell->Position();
        if (piece.HasComponent<match3::ReplacementPiece>() || (piece.IsRemoved() && isAnchor)) continue;
        CreatePlaceholder(lock, *cell, isAnchor ? &piece : nullptr);
        if (isAnchor) piece.Remove();
    }
}

void LockAndKeySystem::CreatePlaceholder(Entity& lock, Cell& cell, const Entity* replaced) {
    auto& own = *lock.GetComponent<LockAndKey>();
    Entity* placeholder = simulation.CreatePieceAt(own.ReplacementPiece.id, cell.Position());
    if (!placeholder) {  // something must keep the place free
        LogError("{} has no placeholder '{}'", lock.Id(), own.ReplacementPiece.id);
        placeholder = &GetWorld().CreateEntity();
        placeholder->AddComponent<Identifiable>()->Id = own.ReplacementPiece.id;
        placeholder->AddComponent<BoardPosition>()->SetPosition(cell.Position());
        placeholder->AddComponent<CellElement>();
        placeholder->AddComponent<CellLayer>();
    }
    auto* replacement = placeholder->GetComponent<match3::ReplacementPiece>();
    if (!replacement) replacement = placeholder->AddComponent<match3::ReplacementPiece>();
    replacement->GroupId = own.GroupId;
    if (replaced) {
        replacement->ReplacedPieceId = replaced->Id();
        replacement->ReplacedPieceJson = ToJson(*replaced);
        if (auto* color = replaced->GetComponent<Colorable>()) replacement->ReplacedPieceColor = color->Color();
    }
    if (auto* element = placeholder->GetComponent<CellElement>()) element->SetCell(&cell);
    if (placeholder->HasComponent<UpdateSpawnersWhenKilled>()) topCells->Recalculate(cell.Position());
}

void LockAndKeySystem::BringBackPieces(int group) {
    const bool isLocked = std::ranges::any_of(entities, [&](Entity* lock) {
        return lock->GetComponent<LockAndKey>()->GroupId == group && !lock->IsRemoved();
    });
    if (isLocked) return;  // of a board that has been restored
    std::vector<Entity*> placeholders;
    for (Entity* entity : GetWorld().Entities()) {
        auto* replacement = entity->GetComponent<match3::ReplacementPiece>();
        if (replacement && replacement->GroupId == group) placeholders.push_back(entity);
    }
    for (Entity* placeholder : placeholders) placeholder->Remove();
    for (Entity* placeholder : placeholders) {
        BringBack(*placeholder->GetComponent<match3::ReplacementPiece>(),
                  placeholder->GetComponent<BoardPosition>()->Position());
    }
    neighbors->MakeDirty();
}

void LockAndKeySystem::BringBack(const match3::ReplacementPiece& replacement, Point position) {
    auto release = [this](Cell& cell) {
        SetFree(cell, nullptr, true);
        topCells->Recalculate(cell.Position());
    };
    Cell* cell = lookup->TryGetCellAtPosition(position);
    Entity* piece = simulation.CreatePieceAt(replacement.ReplacedPieceId, position);
    if (!piece) {  // a large one that is anchored elsewhere
        if (cell) release(*cell);
        return;
    }
    piece->AddComponent<SpawnedFromLockAndKey>();
    DeserializeComponentsFromJson(*piece, replacement.ReplacedPieceJson, false);
    PieceRespawned.Raise(*piece);
    auto* element = piece->GetComponent<CellElement>();
    if (!cell || !element) return;
    element->SetCell(cell);
    element->IterateCells(release);
}

}  // namespace match3
