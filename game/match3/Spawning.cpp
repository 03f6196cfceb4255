#include "game/match3/Spawning.h"

#include "engine/base/Collections.h"
#include "game/match3/Blockers.h"
#include "game/match3/Goals.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/LevelSimulation.h"

namespace match3 {

void SpawnType::Prepare() {
    DeserializedEntity = Type.GetDeserializedEntity();
    auto* colorable = DeserializedEntity ? DeserializedEntity->GetComponent<Colorable>() : nullptr;
    HasColor = colorable && colorable->Color() != ColorType::Random;  // else every piece gets its own
    Color = HasColor ? colorable->Color() : ColorType::Red;
}

void SpawnerWasKilledSystem::EntityRemoved(Entity& entity) {
    entity.GetComponent<UpdateSpawnersWhenKilled>()->InvokeWasKilled();
    GetWorld().Find<CellNeighborSystem>().MakeDirty();
}

Entity* TeleportLocationSystem::FindTeleportTo(Point target) const {
    auto found = std::ranges::find(entities, target, [](Entity* e) { return e->GetComponent<Teleport>()->Target(); });
    return found == entities.end() ? nullptr : *found;
}

void TopCellSpawnerSystem::Initialize() {
    lookup = &GetWorld().Find<CellLookupSystem>();
    teleports = &GetWorld().Find<TeleportLocationSystem>();
    // A cell that pieces fall into again needs no spawner of its own any more.
    refreshed = On(GetWorld().Find<CellNeighborSystem>().Refreshed, [this] {
        for (Entity* cell : entities) MarkColumn(cell->GetComponent<BoardPosition>()->X());
    });
}

bool TopCellSpawnerSystem::Contains(const EntityType& type) const {
    const auto piece = type.GetDeserializedEntity();
    auto* colorable = piece ? piece->GetComponent<Colorable>() : nullptr;
    return std::ranges::any_of(DefaultSpawnTypes, [&](const SpawnType& spawn) {
        return spawn.Type.id == type.id && (!colorable || !spawn.HasColor || spawn.Color == colorable->Color());
    });
}

std::vector<const SpawnType*> TopCellSpawnerSystem::GetAllowedSpawnTypesInColumn(Point position) const {
    std::vector<const SpawnType*> allowed;
    for (const SpawnType& type : DefaultSpawnTypes) {
        const bool disabled = std::ranges::any_of(type.disabledLocations, [&](Point location) {
            return location.x == position.x && location.y >= position.y;
        });
        if (!disabled) allowed.push_back(&type);
    }
    return allowed;
}

void TopCellSpawnerSystem::Recalculate(Point point) {
    if (Cell* cell = lookup->TryGetCellAtPosition(point)) {
        MarkColumn(point.x);
        waiting.push_back(cell->entity);
    }
}

void TopCellSpawnerSystem::MarkColumn(int x) {
    if (!engine::Contains(markedColumns, x)) markedColumns.push_back(x);
}

void TopCellSpawnerSystem::EntityAdded(Entity& entity) {
    const int x = entity.GetComponent<BoardPosition>()->X();
    for (CellElement* element : entity.GetComponent<Cell>()->Elements()) {
        auto* blocker = element->entity->GetComponent<UpdateSpawnersWhenKilled>();
        auto* layer = element->entity->GetComponent<CellLayer>();
        if (blocker && layer && layer->Layer == 0)
            Listen(entity, blocker->UpdateSpawners, [this, x] { MarkColumn(x); });
    }
    MarkColumn(x);
    waiting.push_back(&entity);
}

void TopCellSpawnerSystem::Update(float) {
    for (int x : std::exchange(markedColumns, {})) {
        std::vector<Entity*> column;
        auto y = [](Entity* cell) { return cell->GetComponent<BoardPosition>()->Y(); };
        for (Entity* cell : entities)
            if (cell->GetComponent<BoardPosition>()->X() == x) column.push_back(cell);
        std::ranges::sort(column, {}, y);
        for (Entity* cell : column) Examine(*cell);
    }
    for (Entity* cell : std::exchange(waiting, {})) Examine(*cell);
}

void TopCellSpawnerSystem::Examine(Entity& entity) {
    auto& cell = *entity.GetComponent<Cell>();
    auto* spawner = entity.GetComponent<Spawner>();
    const Point position = cell.Position();
    if (cell.GetGravityNeighbor(true) || teleports->IsPointATeleportTarget(position) || cell.PreventSpawning()) {
        if (spawner) spawner->IsActive = false;
        return;
    }
    if (!spawner) {
        spawner = entity.AddComponent<Spawner>();
        for (const SpawnType& type : DefaultSpawnTypes)
            if (!type.IsDisabledAt(position)) spawner->SpawnTypes.push_back(type);
    }
    if (!entity.HasComponent<CellLayer>()) entity.AddComponent<CellLayer>();  // a level may give it a spawner only
    spawner->IsActive = true;
}

void SpawnerSystem::Initialize() {
    goals = &GetWorld().Find<GoalSystem>();
    hittableSpawners = &GetWorld().Find<HittableSpawnerSystem>();
}

void SpawnerSystem::EntityAdded(Entity& entity) {
    // Those of a restored board come from text alone.
    for (SpawnType& type : entity.GetComponent<Spawner>()->SpawnTypes)
        if (!type.DeserializedEntity) type.Prepare();
}

int SpawnerSystem::CountEntitiesWithId(std::string_view id, std::optional<ColorType> color) const {
    return static_cast<int>(std::ranges::count_if(GetWorld().Entities(), [&](Entity* piece) {
        if (!piece->HasComponent<CellElement>() || piece->Id() != id) return false;
        if (!color) return true;
        auto* colorable = piece->GetComponent<Colorable>();
        return colorable && (*color == ColorType::Random || colorable->Color() == *color);
    }));
}

int SpawnerSystem::CountCellElementsWithLayer(const Cell& cell, int layer) {
    return static_cast<int>(std::ranges::count_if(cell.Elements(), [&](CellElement* element) {
        auto* own = element->entity->GetComponent<CellLayer>();
        return own && own->Layer == layer;
    }));
}

bool SpawnerSystem::ContainsACage(const Cell& cell) {
    return std::ranges::any_of(cell.Elements(), [](CellElement* element) {
        return element->entity->HasComponent<Cage>() || element->entity->HasComponent<LayerBlocker>();
    });
}

void SpawnerSystem::Update(float) {
    anySpawning = false;
    for (size_t i = 0; i < entities.size(); ++i) TrySpawn(*entities[i]);
}

void SpawnerSystem::TrySpawn(Entity& spawnerCell) {
    auto& spawner = *spawnerCell.GetComponent<Spawner>();
    if (!spawner.IsActive) return;
    auto& cell = *spawnerCell.GetComponent<Cell>();
    if (CountCellElementsWithLayer(cell, spawnerCell.GetComponent<CellLayer>()->Layer) > 0 || ContainsACage(cell)) {
        if (spawner.SpawnedInARow > 0 && !std::exchange(spawner.DidSpawnLastFrame, false)) spawner.SpawnedInARow = 0;
        return;
    }
    // One draw for every free spawner, whether a type qualifies or not.
    const float marker = simulation.Random.Value();
    const SpawnType* type =
        ChooseSpawnType(spawner.SpawnTypes, marker, [this](const SpawnType& type) { return IsAllowed(type); });
    if (!type) return;
    ++typeCounters[type->Type.id];
    ++spawner.SpawnedInARow;
    Entity* piece = simulation.SpawnerSystemCreatePiece(type->Type.id, cell.Position());
    auto* element = piece ? piece->GetComponent<CellElement>() : nullptr;
    if (!element) return;
    element->SetCell(&cell);
    if (type->DeserializedEntity) piece->Clone(*type->DeserializedEntity);
    spawner.DidSpawnLastFrame = anySpawning = true;
}

bool SpawnerSystem::IsAllowed(const SpawnType& type) const {
    if (type.MaxPerTurn >= 1) {
        auto created = typeCounters.find(type.Type.id);
        if (created != typeCounters.end() && created->second >= type.MaxPerTurn) return false;
    }
    if (!IsWantedByGoals(type)) return false;
    const auto color = type.HasColor ? std::optional(type.Color) : std::nullopt;
    return type.BoardMax < 1 || CountEntitiesWithId(type.Type.id, color) < type.BoardMax;
}

bool SpawnerSystem::IsWantedByGoals(const SpawnType& type) const {
    auto isOpen = [](const CollectGoal* goal) { return !goal->IsComplete(); };
    switch (type.Behaviour) {
        case SpawnBehaviour::Always:
            return true;
        case SpawnBehaviour::StopWhenGoalReached:
            return std::ranges::any_of(goals->GetGoalFromSpawnType(type), isOpen);
        case SpawnBehaviour::StopWhenEnoughOnBoard:
            return std::ranges::any_of(goals->GetGoalFromSpawnType(type), [&](const CollectGoal* goal) {
                auto* colorable = goal->entity->GetComponent<Colorable>();
                const ColorType color = colorable ? colorable->Color() : ColorType::Red;
                return isOpen(goal) &&
                       CountEntitiesWithId(type.Type.id, type.HasColor ? std::optional(color) : std::nullopt) <
                           goal->AmountLeft();
            });
        case SpawnBehaviour::StopWhenSpawnersSpawnEnoughOnBoard: {
            const HittableSpawner* spawner = hittableSpawners->GetSpawnerFromId(type.Type.id);
            const CollectGoal* goal = spawner ? goals->GetGoalFromSpawner(*spawner) : nullptr;
            if (!goal || goal->IsComplete()) return false;
            const auto color = hittableSpawners->GetSpawnPieceColor(spawner->PieceToSpawn.id);
            return CountEntitiesWithId(spawner->PieceToSpawn.id, color) < goal->AmountLeft();
        }
    }
    return true;
}

void RandomPieceColorerSystem::Initialize() {
    spawners = &GetWorld().Find<TopCellSpawnerSystem>();
    lookup = &GetWorld().Find<CellLookupSystem>();
    teleports = &GetWorld().Find<TeleportLocationSystem>();
}

void RandomPieceColorerSystem::EntityAdded(Entity& entity) {
    const bool keepsColor = entity.GetComponent<Colorable>()->HasDefaultColor ||
                            entity.HasComponent<IgnoreRandomColoring>() || entity.HasComponent<CollectGoal>();
    if (!keepsColor) toBeColored.push_back(&entity);
}

void RandomPieceColorerSystem::Update(float) {
    for (Entity* piece : std::exchange(toBeColored, {})) {
        auto* colorable = piece->GetComponent<Colorable>();
        auto* position = piece->GetComponent<BoardPosition>();
        if (!colorable || !position || colorable->Color() != ColorType::Random) continue;
        colorable->SetColor(GetRandomSpawnColor(position->Position()));
    }
}

ColorType RandomPieceColorerSystem::GetRandomSpawnColor(Point point) {
    auto allowed = GetAllowedSpawnTypes(point);
    std::erase_if(allowed, [](const SpawnType* type) { return !type->HasColor || type->Type.id != normalPiece; });
    if (allowed.empty()) return ColorType::Red;
    // The spawner's types are copies of the level's: weights and order are the level's.
    const SpawnType* chosen = ChooseSpawnType(spawners->DefaultSpawnTypes, random.Value(), [&](const SpawnType& type) {
        return std::ranges::any_of(allowed, [&](const SpawnType* other) { return other->Type == type.Type; });
    });
    return chosen ? chosen->Color : ColorType::Red;
}

std::vector<const SpawnType*> RandomPieceColorerSystem::GetAllowedSpawnTypes(Point point) const {
    const Spawner* spawner = nullptr;
    Point position = point;
    for (int steps = 0; steps <= 500 && !spawner; ++steps) {
        if (Cell* cell = lookup->TryGetCellAtPosition(position)) spawner = cell->entity->GetComponent<Spawner>();
        if (Entity* teleport = teleports->FindTeleportTo(position)) {
            position = teleport->GetComponent<BoardPosition>()->Position();
        } else {
            position = position + Point(0, 1);
        }
    }
    std::vector<const SpawnType*> allowed;
    if (!spawner) return allowed;
    for (const SpawnType& type : spawner->SpawnTypes)
        if (!type.IsDisabledAt(point)) allowed.push_back(&type);
    return allowed;
}

ColorType DefaultRandomColorProvider::GetRandomColor(float normalizedMarker) const {
    const SpawnType* chosen = ChooseSpawnType(
        types, normalizedMarker, [](const SpawnType& type) { return type.HasColor && type.Type.id == normalPiece; });
    return chosen ? chosen->Color : ColorType::Red;
}

std::vector<ColorType> DefaultRandomColorProvider::GetPossibleColors() const {
    std::vector<ColorType> colors;
    for (const SpawnType& type : types) {
        const bool isNew = !Contains(colors, type.Color);
        if (type.HasColor && type.Type.id == normalPiece && isNew) colors.push_back(type.Color);
    }
    return colors;
}

void MultiColorBlockerSystem::EntityAdded(Entity& entity) {
    auto& colors = *entity.GetComponent<MultiColorable>();
    if (colors.GetColors().empty()) {  // else the level names them, or the board has been restored
        // Of the level, since a board that is only shown spawns nothing.
        const auto types = simulation.Level() ? simulation.Level()->SpawnTypes() : std::vector<SpawnType>();
        colors.SetColors(DefaultRandomColorProvider(types).GetPossibleColors());
    }
    if (auto* health = entity.GetComponent<Health>())
        health->SetHitpoints(std::max(1, static_cast<int>(colors.GetColors().size())));
    Listen(entity, entity.GetComponent<Hittable>()->Hitted,
           [this, &colors](const Hittable::HitInfo& hit) { OnHitted(colors, hit); });
}

void MultiColorBlockerSystem::OnHitted(MultiColorable& colors, const Hittable::HitInfo& hit) {
    auto* attacker = hit.Attacker ? hit.Attacker->GetComponent<Colorable>() : nullptr;
    const int count = hit.DamageMaxHitPoints ? static_cast<int>(colors.GetColors().size()) : 1;
    for (int i = 0; i < count && !colors.GetColors().empty(); ++i) {
        if (attacker && colors.HasColor(attacker->Color())) {
            colors.RemoveColor(attacker->Color());
        } else if (hit.Type == Hittable::HitType::Power) {
            // A generator of its own, so that these draws do not shift what spawns.
            colors.RemoveColor(colors.GetColors()[simulation.BlockerRandom.Range(0, colors.GetColors().size())]);
        }
    }
}

}  // namespace match3
