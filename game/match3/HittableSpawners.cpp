#include "game/match3/HittableSpawners.h"

#include "game/match3/LevelSimulation.h"

namespace match3 {

std::optional<ColorType> HittableSpawnerSystem::GetSpawnPieceColor(std::string_view id) const {
    const EntityTemplate* found = simulation.Database().FindTemplate(id);
    auto* colorable = found ? found->GetLogicComponent<Colorable>() : nullptr;
    return colorable ? std::optional(colorable->Color()) : std::nullopt;
}

const HittableSpawner* HittableSpawnerSystem::GetSpawnerFromId(std::string_view id) const {
    const EntityTemplate* found = simulation.Database().FindTemplate(id);
    return found ? found->GetLogicComponent<HittableSpawner>() : nullptr;
}

void HittableSpawnerSystem::EntityAdded(Entity& entity) {
    auto& spawner = *entity.GetComponent<HittableSpawner>();
    auto* health = entity.GetComponent<Health>();
    if (!health) {
        Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this, &spawner] { OnHitted(spawner); });
        return;
    }
    Listen(entity, health->Damaged, [this, &entity, &spawner] {
        if (!spawner.Points.empty()) {
            waiting.push_back(&spawner);
        } else if (spawner.PieceToSpawn.IsValid()) {
            simulation.CreatePieceAt(spawner.PieceToSpawn.id, entity.GetComponent<BoardPosition>()->Position());
        }
    });
}

void HittableSpawnerSystem::OnHitted(HittableSpawner& spawner) {
    if (!spawner.Points.empty()) return waiting.push_back(&spawner);
    const Point position = spawner.entity->GetComponent<BoardPosition>()->Position();
    Entity* piece = simulation.CreatePieceAt(spawner.PieceToSpawn.id, position);
    if (!piece) return;
    if (spawner.PlaceRandom && !PlaceAtRandom(*piece)) return piece->Remove();
    spawner.EntitySpawned.Raise(*piece);
}

bool HittableSpawnerSystem::PlaceAtRandom(Entity& piece) {
    auto* layer = piece.GetComponent<CellLayer>();
    auto* element = piece.GetComponent<CellElement>();
    if (!layer || !element) return false;
    auto cells = GetCandidateTargetCells(layer->Layer, false);
    if (cells.empty()) cells = GetCandidateTargetCells(layer->Layer, true);
    if (cells.empty()) return false;
    Cell& cell = *cells[simulation.Random.Range(0, static_cast<int>(cells.size()))];
    element->SetCell(&cell);
    if (auto* position = piece.GetComponent<BoardPosition>()) position->SetPosition(cell.Position());
    for (CellElement* other : std::vector(cell.Elements())) {
        auto* own = other->entity->GetComponent<CellLayer>();
        if (other != element && own && own->Layer == layer->Layer) other->entity->Remove();
    }
    return true;
}

void HittableSpawnerSystem::Update(float) {
    for (HittableSpawner* spawner : std::exchange(waiting, {})) SpawnOnPoints(*spawner);
}

void HittableSpawnerSystem::SpawnOnPoints(HittableSpawner& spawner) {
    const EntityTemplate* found = simulation.Database().FindTemplate(spawner.PieceToSpawn.id);
    auto* layer = found ? found->GetLogicComponent<CellLayer>() : nullptr;
    auto* from = spawner.entity->GetComponent<BoardPosition>();
    if (!layer || !from) return;
    const auto cells = GetCandidateTargetCells(layer->Layer, true);
    for (Point offset : spawner.Points) {
        const auto cell = std::ranges::find(cells, from->Position() + offset, &Cell::Position);
        if (cell == cells.end()) continue;
        Entity* piece = simulation.CreatePieceAt(spawner.PieceToSpawn.id, (*cell)->Position());
        if (!piece) continue;
        if (auto* element = piece->GetComponent<CellElement>()) element->SetCell(*cell);
        spawner.EntitySpawned.Raise(*piece);
    }
    GetWorld().Find<CellNeighborSystem>().MakeDirty();  // others may fall past what hangs in an empty cell
}

std::vector<Cell*> HittableSpawnerSystem::GetCandidateTargetCells(int layer, bool allowDying) const {
    std::vector<Cell*> cells;
    for (Entity* entity : GetWorld().Entities()) {
        auto* cell = entity->GetComponent<Cell>();
        if (cell && CanCellBeOvertaken(*cell, layer, allowDying)) cells.push_back(cell);
    }
    return cells;
}

bool HittableSpawnerSystem::CanCellBeOvertaken(const Cell& cell, int layer, bool allowDying) const {
    for (CellElement* element : cell.Elements()) {
        const Entity& piece = *element->entity;
        if (element->IsMega()) return false;
        auto* own = piece.GetComponent<CellLayer>();
        if (!own) continue;
        auto* health = piece.GetComponent<Health>();
        if (layer > 0) {
            if (!health || (own->Layer >= 1 && health->Hitpoints() >= 1)) return false;
        } else if (piece.HasComponent<Identifiable>()) {
            if (piece.Id() != normalPiece) return false;
            if (!allowDying && health && attacks->WillEntityBeKilled(piece)) return false;
        }
    }
    return true;
}

}  // namespace match3
