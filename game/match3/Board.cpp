#include "game/match3/Board.h"

namespace match3 {

void BoardPosition::SetPosition(Point value) {
    if (value == position) return;
    position = value;
    PositionChanged.Raise(*this, positionChangedType);
    positionChangedType = eGravity;
}

int Cell::PointToIndex(Point direction) {
    if (std::abs(direction.x) > 1 || std::abs(direction.y) > 1) {
        throw std::out_of_range("direction must be within the range -1..1");
    }
    return direction.x + 3 * direction.y + 4;
}

Cell::Sides Cell::Neighbors() const {
    Sides sides;
    for (int side : {1, 3, 5, 7})
        if (neighbors[side] && !fenced.test(side)) sides.cells[sides.count++] = neighbors[side];
    return sides;
}

void Cell::ClearNeighbors() {
    neighbors.fill(nullptr);
    fenced.reset();
    gravityNeighbors.fill(nullptr);
}

void Cell::AddElement(CellElement& element) {
    elements.push_back(&element);
    ElementAdded.Raise(element);
}

void Cell::RemoveElement(CellElement& element) {
    if (auto found = std::ranges::find(elements, &element); found != elements.end()) elements.erase(found);
    ElementRemoved.Raise(element);
}

bool Cell::HasMega() const {
    return std::ranges::any_of(elements, [](CellElement* element) { return element->IsMega(); });
}

Point Cell::Position() const { return entity->GetComponent<BoardPosition>()->Position(); }

void CellElement::SetCell(match3::Cell* value) {
    if (value == cell) return;
    match3::Cell* old = cell;
    if (old && IsMega()) {
        IterateCells([this](match3::Cell& covered) { covered.RemoveElement(*this); });
    } else if (old) {
        old->RemoveElement(*this);
    }
    cell = value;
    if (cell) {
        Index = static_cast<int>(cell->Elements().size());
        if (IsMega()) {
            IterateCells([this](match3::Cell& covered) { covered.AddElement(*this); });
        } else {
            cell->AddElement(*this);
        }
    }
    CellChanged.Raise(*this);
    CellChangedWithOld.Raise(*this, old, cell);
}

std::vector<match3::Cell*> CellElement::AnchorRow() const {
    std::vector<match3::Cell*> row;
    match3::Cell* next = cell;
    for (int i = 0; i < Size.x && next; ++i, next = next->GetNeighborCell({1, 0})) row.push_back(next);
    return row;
}

}  // namespace match3
