/*
 * Moves pieces from cell to cell along links. CellNeighborSystem derives the links from positions,
 * fences, teleports and gravitations, and builds them anew once it is marked dirty. GravitySystem
 * takes each piece one link further if nothing blocks the target. It changes only the element's
 * cell; the aligner then copies the cell's position to the piece. The lookup finds cells by
 * position, which large pieces need when they jump.
 */
#include "game/match3/Gravity.h"

#include "game/match3/Pieces.h"

namespace match3 {

class HittableSpawner;
class LayerBlocker;

Point Gravitation::PointDirection() const {
    switch (Direction) {
        case GravitationDirection::Down:
            return {0, -1};
        case GravitationDirection::Up:
            return {0, 1};
        case GravitationDirection::Left:
            return {-1, 0};
        case GravitationDirection::Right:
            return {1, 0};
    }
    throw std::out_of_range("Gravitation has no such direction");
}

bool EdgeBlocker::IsBlockingDirection(Point direction) const {
    // The edge number is the index: 0 is below, 1 left, 2 above, 3 right. Other numbers block
    // nothing.
    static constexpr std::array<Point, 4> edges{{{0, -1}, {-1, 0}, {0, 1}, {1, 0}}};
    if (occupiedEdge < 0 || occupiedEdge > 3) return false;
    const Point edge = edges[occupiedEdge];
    // A diagonal is blocked by an edge on either of its sides: (1, 1) by one on the right or one
    // above.
    return (direction.x != 0 && edge.x == direction.x) || (direction.y != 0 && edge.y == direction.y);
}

bool EdgeBlocker::ExistsBetweenCells(const Cell& first, const Cell& second) {
    const Point towardsSecond = second.Position() - first.Position();
    auto blocks = [](const Cell& cell, Point direction) {
        return std::ranges::any_of(cell.Elements(), [&](CellElement* element) {
            auto* blocker = element->entity->GetComponent<EdgeBlocker>();
            return blocker && blocker->IsBlockingDirection(direction);
        });
    };
    // The fence may belong to either cell, so each is asked about the side facing the other: for a
    // second cell right above, (0, 1) in the first and (0, -1) in the second.
    return blocks(first, towardsSecond) || blocks(second, -towardsSecond);
}

namespace {

bool HoldsOnlyFixedElements(const Entity& cell) {
    auto& elements = cell.GetComponent<Cell>()->Elements();
    // An empty cell does not count as fixed, so a cell that loses its last element stops letting
    // pieces past and takes them again.
    return !elements.empty() && std::ranges::none_of(elements, [](CellElement* element) {
        return element->entity->HasComponent<Gravity>();
    });
}

bool LetsPiecesDropThrough(const Entity& cell) {
    return HoldsOnlyFixedElements(cell) && cell.GetComponent<Cell>()->FindComponentInCell<AllowGravityDropThrough>();
}

Point PositionOf(const Entity& entity) { return entity.GetComponent<BoardPosition>()->Position(); }

}  // namespace

struct CellNeighborSystem::Teleports {
    std::unordered_map<Point, Entity*> entries;  // the cell that pieces enter, by its own position …
    std::unordered_map<Point, Entity*> exits;    // … and by the position where they leave
};

void CellNeighborSystem::Update(float) {
    // Changes only set the flag, so several of them between two updates cost one rebuild.
    if (!std::exchange(isDirty, false)) return;
    RefreshNeighbors();
    Refreshed.Raise();
}

void CellNeighborSystem::RefreshNeighbors() {
    std::map<int, std::vector<Entity*>> columns, rows;
    std::unordered_map<Point, Entity*> cells;
    Teleports teleports;
    // The loop further down adds a listener for each cell that allows dropping through, so the old
    // ones have to go first.
    passable.clear();
    for (Entity* entity : entities) {
        auto& cell = *entity->GetComponent<Cell>();
        const Point position = PositionOf(*entity);
        // All cells are cleared in this first pass, because the later ones write to both ends of a
        // link and clearing then would lose links already made.
        cell.ClearNeighbors();
        columns[position.x].push_back(entity);
        rows[position.y].push_back(entity);
        cells.emplace(position, entity);
        if (auto* teleport = cell.FindComponentInCell<Teleport>()) {
            teleports.entries.emplace(position, entity);
            teleports.exits.emplace(teleport->Target(), entity);
        }
    }
    // Once sorted, the next index is the nearest cell in that line, even across a hole in the
    // board.
    for (auto& [x, column] : columns) std::ranges::sort(column, {}, [](Entity* e) { return PositionOf(*e).y; });
    for (auto& [y, row] : rows) std::ranges::sort(row, {}, [](Entity* e) { return PositionOf(*e).x; });

    for (Entity* current : entities) {
        const Point position = PositionOf(*current);
        auto& column = columns[position.x];
        bool dropThrough = false;
        Entity* next = FindUpNeighbor(column, std::ranges::find(column, current) - column.begin(), dropThrough);
        // A cell that pieces fall past gets no link of its own; the cell below it links to the one
        // above it.
        if (!dropThrough) SetGravityNeighbors(*current, next, teleports);
        // What others fall past leaves an ordinary place when it goes; they fall past a bubble once it is empty.
        auto& here = *current->GetComponent<Cell>();
        if (here.FindComponentInCell<AllowGravityDropThrough>())
            passable.emplace_back(here.ElementRemoved, [this] { isDirty = true; });

        // Four of the eight directions are enough, since each find is entered in both cells.
        for (Point direction : {Point{1, 0}, Point{0, 1}, Point{1, 1}, Point{-1, 1}}) {
            auto neighbor = cells.find(position + direction);
            if (neighbor == cells.end()) continue;
            auto &cell = *current->GetComponent<Cell>(), &other = *neighbor->second->GetComponent<Cell>();
            cell.SetNeighbor(direction, neighbor->second);
            other.SetNeighbor(-direction, current);
            if (!EdgeBlocker::ExistsBetweenCells(cell, other)) continue;
            cell.SetFenced(direction);
            other.SetFenced(-direction);
        }
    }

    // Has to follow the loop above, as a gravitation overwrites the onward link that its cell got
    // from the column.
    for (Entity* current : entities) {
        auto* gravitation = current->GetComponent<Gravitation>();
        if (!gravitation) continue;
        const Point direction = gravitation->PointDirection();
        const Point position = PositionOf(*current);
        auto& line = direction.x == 0 ? columns[position.x] : rows[position.y];
        // One part of the direction is 0, so the sum is the step along the line: 1 for up and
        // right, -1 for down and left.
        const ptrdiff_t index = (std::ranges::find(line, current) - line.begin()) + direction.x + direction.y;
        const bool exists = index >= 0 && index < std::ssize(line);
        SetGravitationNeighbors(*current, exists ? line[index] : nullptr, teleports);
    }
}

// Finds the cell that the one at index receives from. With cells at y 0, 1 and 2, where pieces
// drop through 1, cell 0 gets cell 2. The result is null if a gravitation, a fence or the end of
// the column comes first.
Entity* CellNeighborSystem::FindUpNeighbor(const std::vector<Entity*>& column, size_t index, bool& dropThrough) {
    for (size_t above = index + 1; above < column.size(); ++above) {
        Entity* next = column[above];
        // A cell with a gravitation sends its pieces its own way, so the column below gets nothing
        // from it.
        if (next->HasComponent<Gravitation>()) return nullptr;
        auto& cell = *next->GetComponent<Cell>();
        // Compares neighbours in the column, not the starting cell with the candidate, so a fence
        // anywhere along the way ends the search.
        if (EdgeBlocker::ExistsBetweenCells(*column[above - 1]->GetComponent<Cell>(), cell)) return nullptr;
        const bool passed = LetsPiecesDropThrough(*next);
        if (passed) {
            if (above + 1 == column.size()) return nullptr;
        } else if (HoldsOnlyFixedElements(*next) && std::ranges::any_of(cell.Elements(), [](CellElement* element) {
                       return element->entity->HasComponent<HittableSpawner>();
                   })) {
            // When the hit points of something in a fixed spawner's cell reach 0, the links are
            // due for a rebuild.
            for (Health* health : cell.FindComponentsInCell<Health>()) Watch(*health);
        }
        dropThrough = LetsPiecesDropThrough(*column[index]);
        if (!passed || dropThrough) return next;
    }
    return nullptr;
}

void CellNeighborSystem::Watch(Health& health) {
    // The same Health is met again in later rebuilds; it keeps its one listener.
    if (watched.contains(&health)) return;
    watched.emplace(&health, On(health.HealthChanged, [this](Health& changed) {
        if (changed.Hitpoints() == 0) isDirty = true;
    }));
}

// In SetGravityNeighbor, true names the cell that pieces come from and false the one they go on
// to.
void CellNeighborSystem::SetGravityNeighbors(Entity& current, Entity* next, const Teleports& teleports) {
    auto& cell = *current.GetComponent<Cell>();
    // Where a teleport ends, the entry is the source, whatever lies above in the column.
    if (auto entry = teleports.exits.find(PositionOf(current)); entry != teleports.exits.end()) {
        cell.SetGravityNeighbor(entry->second, true);
        entry->second->GetComponent<Cell>()->SetGravityNeighbor(&current, false);
        return;
    }
    // Pieces in a teleport's entry leave through the teleport, so the cell below it is not linked
    // to it.
    if (!next || teleports.entries.contains(PositionOf(*next))) return;
    auto& above = *next->GetComponent<Cell>();
    cell.SetGravityNeighbor(above.PreventFall() ? nullptr : next, true);
    above.SetGravityNeighbor(&current, false);
}

void CellNeighborSystem::SetGravitationNeighbors(Entity& current, Entity* next, const Teleports& teleports) {
    // A teleport's exit receives from the entry, as everywhere; where its pieces go on to is the gravitation's matter.
    const bool blocked = !next || teleports.entries.contains(PositionOf(*next)) ||
                         EdgeBlocker::ExistsBetweenCells(*current.GetComponent<Cell>(), *next->GetComponent<Cell>());
    // Null also replaces the link from the column pass: if the gravitation points off the board,
    // at a fence or at a teleport's entry, pieces stay where they are.
    current.GetComponent<Cell>()->SetGravityNeighbor(blocked ? nullptr : next, false);
    // A target without its own gravitation keeps the source that the column pass gave it.
    if (!blocked && next->HasComponent<Gravitation>()) next->GetComponent<Cell>()->SetGravityNeighbor(&current, true);
}

void CellLookupSystem::EntityAdded(Entity& entity) {
    positionToCells.emplace(PositionOf(entity), entity.GetComponent<Cell>());
}

void CellLookupSystem::EntityRemoved(Entity& entity) {
    auto found = positionToCells.find(PositionOf(entity));
    // If two cells share a position, emplace has kept the first; removing the second must not
    // erase that entry.
    if (found != positionToCells.end() && found->second == entity.GetComponent<Cell>()) positionToCells.erase(found);
}

void CellElementAlignerSystem::EntityAdded(Entity& entity) {
    if (auto* cell = entity.GetComponent<CellElement>()->Cell()) {
        entity.GetComponent<BoardPosition>()->SetPosition(cell->Position());
    }
}

void CellElementAlignerSystem::Update(float) {
    for (Entity* entity : entities) EntityAdded(*entity);
}

void CellElementResetCellSystem::EntityRemoved(Entity& entity) { entity.GetComponent<CellElement>()->SetCell(nullptr); }

void GravitySystem::Update(float) {
    // Skips a single step and leaves anyFalling as the last step set it.
    if (std::exchange(disableNextStep, false)) return;
    anyFalling = false;
    if (!isOn) return;
    // With |= the call is made for each piece, even after one has moved.
    for (size_t i = 0; i < entities.size(); ++i) anyFalling |= ApplyGravity(*entities[i]);
}

static bool Blocks(const CellElement& other, int layer) {
    // An element without a CellLayer blocks nothing. With one, it blocks its own layer, or all
    // layers if it also has a LayerBlocker.
    auto* otherLayer = other.entity->GetComponent<CellLayer>();
    return otherLayer && (otherLayer->Layer == layer || other.entity->HasComponent<LayerBlocker>());
}

// A large piece falls as a whole, also across a hole or through teleports side by side; but not if its upper part came to
// lie on what small ones fall past.
bool GravitySystem::HasRoomBelow(const CellElement& piece, const Cell& from, Point to) const {
    const Point way = to - from.Position();
    // All columns must make the same step as the anchor's. If one goes down by (0, -1) and another
    // across a hole by (0, -2), the piece stays, as it would be torn apart otherwise.
    if (way != PositionOf(*piece.Cell()->GetGravityNeighbor(false)) - piece.Cell()->Position()) return false;
    // After a single step down the upper rows lie on cells that the piece already covers, so only
    // a longer jump needs the check below.
    if (way == Point(0, -1)) return true;
    auto& cells = GetWorld().Find<CellLookupSystem>();
    const int layer = piece.entity->GetComponent<CellLayer>()->Layer;
    // Row 0 is left to ApplyGravity. A position without a cell is a hole and does not stop the
    // piece.
    for (int y = 1; y < piece.Size.y; ++y) {
        const Cell* covered = cells.TryGetCellAtPosition(to + Point(0, y));
        if (covered && std::ranges::any_of(covered->Elements(), [&](const CellElement* other) {
                return other != &piece && Blocks(*other, layer);
            }))
            return false;
    }
    return true;
}

bool GravitySystem::ApplyGravity(Entity& piece) const {
    auto& element = *piece.GetComponent<CellElement>();
    // A width below 1 must end here: the loop would check nothing, and the move at the end would
    // follow a link that may be null.
    if (!element.Cell() || element.Size.x < 1) return false;
    const int layer = piece.GetComponent<CellLayer>()->Layer;
    // All cells below the piece's bottom row must take it; it then follows its anchor.
    Cell* cell = element.Cell();
    for (int i = 0; i < element.Size.x && cell; ++i, cell = cell->GetNeighborCell({1, 0})) {
        Entity* below = cell->GetGravityNeighbor(false);
        if (!below) return false;
        if (element.IsMega() && !HasRoomBelow(element, *cell, PositionOf(*below))) return false;
        for (const CellElement* other : below->GetComponent<Cell>()->Elements())
            if (Blocks(*other, layer)) return false;
    }
    // The loop has checked at least the anchor's own cell, so this link is not null.
    element.SetCell(element.Cell()->GetGravityNeighbor(false)->GetComponent<Cell>());
    return true;
}

}  // namespace match3
