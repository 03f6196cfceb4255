/*
 * Changes a running board from outside: it looks up cells and pieces, replaces, hits or removes
 * them, and lets the simulation settle the result. A booster made by CreateBooster collects timed
 * hits and turns them into attack groups when executed. Placing a power piece leads from the
 * replaceable pieces through a choice by priority to ReplaceEntity. The search methods supply
 * components for Hit and Attack, which start everything first and then run the simulation once.
 * SpawnAtPoint and RemoveBoxesOnPowers start no run, so their changes settle with the next one.
 */
#include "game/match3/Boosters.h"

#include "engine/base/Collections.h"
#include "game/match3/Blockers.h"
#include "game/match3/Collectables.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/Explosives.h"
#include "game/match3/Health.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/Random.h"

namespace match3 {

// Stored relative to the booster: with the booster at (3, 4), a hit on (5, 4) is kept as (2, 0).
void BoosterInfo::AddLocation(Point location, float time) { hits.emplace_back(location - position, time); }

// Projects each location onto the way from start to end and asks the curve when it reaches that
// share. From (0, 0) to (4, 0), location (1, 3) gives 4 / 16 = 0.25; a straight curve, a start
// time of 1 and a duration of 2 make that 1.5.
void BoosterInfo::AddLocations(float startTime, std::span<const Point> locations, float duration, Point start,
                               Point end, const Curve& normalizedMovementCurve) {
    const Point way = end - start;
    const auto length = static_cast<float>(way.x * way.x + way.y * way.y);
    for (Point location : locations) {
        const Point from = location - start;
        // The length is squared, which is what the projection divides by. If start and end
        // coincide, the share is 0 and all locations are hit at the same time.
        const float part = length > 0 ? static_cast<float>(from.x * way.x + from.y * way.y) / length : 0;
        AddLocation(location, startTime + duration * GetCurveTimeForValue(normalizedMovementCurve, part));
    }
}

LevelSimulation::SimulationResult BoosterInfo::Execute() {
    Attacker::GroupList groups;
    // One group per hit, because the delay belongs to the group and each hit has its own.
    for (auto& [offset, time] : hits) {
        auto group = std::make_unique<PointsTargetGroup>();
        group->HitType = HitType::Power;
        group->Delay = time;
        group->Points = {offset};
        groups.push_back(std::move(group));
    }
    attacker->SetGroups(std::move(groups));
    return simulation->Simulate(std::nullopt);
}

std::vector<Point> LevelSimulationBoosterModifer::FindSelectableLocations() const {
    std::vector<Point> locations;
    for (Entity* entity : simulation.World().Entities()) {
        auto* cell = entity->GetComponent<Cell>();
        if (cell && cell->IsInActiveRegion()) locations.push_back(cell->Position());
    }
    return locations;
}

std::vector<Entity*> LevelSimulationBoosterModifer::FindReplacableEntities() const {
    std::vector<Entity*> found;
    for (Entity* piece : simulation.World().Entities()) {
        auto* element = piece->GetComponent<CellElement>();
        Cell* cell = element ? element->Cell() : nullptr;
        if (!cell || !piece->HasComponent<Clickable>() || !piece->HasComponent<Colorable>() ||
            piece->HasComponent<Power>())
            continue;
        // Locks are searched for in the whole cell, since they need not be on the piece itself.
        const bool locked = cell->FindComponentInCell<Cage>() || cell->FindComponentInCell<LayerBlocker>();
        if (cell->IsInActiveRegion() && !locked) found.push_back(piece);
    }
    return found;
}

// The old piece must have a position and a cell element. Both are read before it is removed. If no
// new piece can be created, the old one is gone all the same, the simulation still runs and the
// result is null.
Entity* LevelSimulationBoosterModifer::ReplaceEntity(Entity& replaced, const std::string& pieceId) {
    const Point position = replaced.GetComponent<BoardPosition>()->Position();
    Cell* cell = replaced.GetComponent<CellElement>()->Cell();
    replaced.Remove();
    Entity* created = simulation.CreatePieceAt(pieceId, position);
    if (auto* element = created ? created->GetComponent<CellElement>() : nullptr) element->SetCell(cell);
    simulation.Simulate(std::nullopt);
    return created;
}

Entity* LevelSimulationBoosterModifer::PlacePowerPiece(const std::string& pieceId) {
    const auto pieces = FindReplacableEntities();
    PriorityPicker<CellElement> picker(simulation.Random);
    for (Entity* piece : pieces) {
        auto* element = piece->GetComponent<CellElement>();
        auto* preferred = element->Cell()->entity->GetComponent<PreGameBoosterPriority>();
        // Pieces on unmarked cells get the number of candidates as their priority: among 30
        // candidates they count as 30, behind a cell marked 0 or 5.
        picker.Add(element, preferred ? preferred->PriorityNumber : static_cast<int>(pieces.size()));
    }
    CellElement* replaced = picker.PickPrioritizedComponent(nullptr);
    Entity* created = replaced ? ReplaceEntity(*replaced->entity, pieceId) : nullptr;
    if (!created) return nullptr;
    // ReplaceEntity has already run the simulation, so the piece may have moved; the colour is
    // chosen for the place where it lies now.
    const Point place = created->GetComponent<BoardPosition>()->Position();
    if (auto* colorable = created->GetComponent<Colorable>())
        colorable->SetColor(simulation.System<RandomPieceColorerSystem>().GetRandomSpawnColor(place));
    if (auto* rotatable = created->GetComponent<Rotatable>()) rotatable->SetDirection(simulation.RandomDirection());
    return created;
}

// The order of the checks decides. A collectable or gatherer rules the cell out whatever else is
// there, while an explosive or a spawner is accepted even behind a shield that blocks damage.
bool LevelSimulationBoosterModifer::CanTargetPosition(Point location) const {
    Cell* cell = simulation.FindCellFromPosition(location);
    if (!cell) return false;
    if (cell->FindComponentInCell<Collectable>() || cell->FindComponentInCell<Gatherer>()) return false;
    if (cell->FindComponentInCell<Explosive>() || cell->FindComponentInCell<HittableSpawner>()) return true;
    // A broken one does not rule the cell out; the health check below then decides.
    if (auto* chained = cell->FindComponentInCell<ContiguousBlocker>(); chained && !chained->Broken()) return true;
    auto* shield = cell->FindComponentInCell<DamageBlocker>();
    return cell->FindComponentInCell<Health>() && !(shield && shield->IsBlockingDamage);
}

void LevelSimulationBoosterModifer::ReplacePiecesWithId(std::string_view id, const std::string& replacementId) {
    // Collected before anything is replaced, because each replacement changes the entities and
    // runs the simulation. New pieces are therefore not replaced again even if both ids are equal,
    // and a piece that an earlier run removed is skipped.
    std::vector<Entity*> found;
    std::ranges::copy_if(simulation.World().Entities(), std::back_inserter(found),
                         [&](Entity* e) { return e->Id() == id && e->HasComponent<CellElement>(); });  // no goal
    for (Entity* piece : found)
        if (!piece->IsRemoved()) ReplaceEntity(*piece, replacementId);
}

BoosterInfo LevelSimulationBoosterModifer::CreateBooster(Point location) {
    BoosterInfo booster;
    Entity& entity = simulation.World().CreateEntity();
    booster.simulation = &simulation;
    booster.attacker = entity.AddComponent<Attacker>();
    // Must equal the position of the entity below, since the hits are stored as offsets from it.
    booster.position = location;
    entity.AddComponent<BoardPosition>()->SetPosition(location);
    entity.AddComponent<CellElement>()->SetCell(simulation.FindCellFromPosition(location));
    entity.AddComponent<AutoAttacker>();
    entity.AddComponent<Health>()->SetHitpoints(0);  // gone once it has fired
    return booster;
}

// The filter is called unchecked and must not be empty, unlike in FindOnBoard. Locations that
// compare as equal stay in the order of the world's entities. Cells outside the active region are
// included.
std::vector<Point> LevelSimulationBoosterModifer::GetSortedLocations(
    const std::function<bool(Point)>& filter, const std::function<bool(Point, Point)>& comparison) const {
    std::vector<Point> locations;
    for (Entity* entity : simulation.World().Entities())
        if (auto* cell = entity->GetComponent<Cell>(); cell && filter(cell->Position()))
            locations.push_back(cell->Position());
    std::ranges::stable_sort(locations, comparison);
    return locations;
}

template <class T>
std::vector<T*> LevelSimulationBoosterModifer::FindOnBoard(const std::function<bool(Point)>& filter) const {
    std::vector<T*> found;
    std::set<const Cell*> withHeldPiece;
    for (Entity* entity : simulation.World().Entities()) {
        auto* cell = entity->GetComponent<Cell>();
        if (!cell || (filter && !filter(cell->Position()))) continue;
        for (CellElement* element : cell->Elements()) {
            auto* component = element->entity->template GetComponent<T>();
            auto* layer = element->entity->template GetComponent<CellLayer>();
            // A piece can be listed by several cells but is returned once. Without a layer it is
            // left out.
            if (!component || !layer || Contains(found, component)) continue;
            // Negative layers are what containers hold. Of two pieces on layer -1 and one on layer
            // 0, all with a T, the first held one and the one on layer 0 are returned. Held pieces
            // without a T were skipped above and do not use up the cell's turn.
            if (layer->Layer < 0 && !withHeldPiece.insert(element->Cell()).second) continue;
            found.push_back(component);
        }
    }
    return found;
}

std::vector<Hittable*> LevelSimulationBoosterModifer::FindHittables(const std::function<bool(Point)>& filter) const {
    return FindOnBoard<Hittable>(filter);
}

std::vector<Attacker*> LevelSimulationBoosterModifer::FindAttackers(const std::function<bool(Point)>& filter) const {
    return FindOnBoard<Attacker>(filter);
}

void LevelSimulationBoosterModifer::Hit(std::span<Hittable* const> hittables,
                                        const std::function<float(Point)>& timeAt) {
    for (Hittable* hittable : hittables) {
        const Point position = hittable->entity->GetComponent<BoardPosition>()->Position();
        hittable->InvokeHit(nullptr, HitType::Power, timeAt(position));
    }
    simulation.Simulate(std::nullopt);
}

void LevelSimulationBoosterModifer::Attack(std::span<Attacker* const> attackers) {
    for (Attacker* attacker : attackers) attacker->Attack(0);
    simulation.Simulate(std::nullopt);
}

void LevelSimulationBoosterModifer::AttackLocation(Point origin) {
    Attack(FindAttackers([origin](Point position) { return position == origin; }));
}

Entity* LevelSimulationBoosterModifer::SpawnAtPoint(Point origin, const std::string& pieceId) {
    // Pieces already in the cell stay. Off the board nothing is created and the result is null.
    Cell* cell = simulation.FindCellFromPosition(origin);
    Entity* created = cell ? simulation.CreatePieceAt(pieceId, origin) : nullptr;
    if (auto* element = created ? created->GetComponent<CellElement>() : nullptr) element->SetCell(cell);
    return created;
}

Entity* LevelSimulationBoosterModifer::FindRandomEntityFromList(std::span<Entity* const> entities) const {
    // The upper bound is the size itself, so Range has to exclude it. An empty list draws no
    // random number.
    return entities.empty() ? nullptr : entities[simulation.Random.Range(0, static_cast<int>(entities.size()))];
}

void LevelSimulationBoosterModifer::RemoveBoxesOnPowers() {
    for (Point location : FindSelectableLocations()) {
        Cell* cell = simulation.FindCellFromPosition(location);
        if (!cell->FindComponentInCell<Power>()) continue;
        // Walks a copy, because removing a piece can change the cell's own list. With a power on
        // layer 0 and a box on layer 1, just the box goes.
        for (CellElement* element : std::vector(cell->Elements())) {
            auto* layer = element->entity->GetComponent<CellLayer>();
            if (layer && layer->Layer > 0) element->entity->Remove();
        }
    }
}

}  // namespace match3
