#pragma once

// The board: cells on an integer grid, and the elements that sit in them.
//
// A cell is an entity with Cell and BoardPosition. Everything that sits in cells is an entity with CellElement, which
// knows its cell, and CellLayer. x grows to the right, y upwards; pieces fall towards smaller y.
//
// The links between cells are drawn anew by CellNeighborSystem whenever cells change (Gravity.h).

#include "game/match3/EntityTemplate.h"

namespace match3 {

struct Point {
    KEY("x") int x = 0;
    KEY("y") int y = 0;

    constexpr Point() = default;
    constexpr Point(int x, int y) : x(x), y(y) {}
    constexpr explicit Point(int both) : x(both), y(both) {}

    friend constexpr bool operator==(Point, Point) = default;
    friend constexpr Point operator+(Point a, Point b) { return {a.x + b.x, a.y + b.y}; }
    friend constexpr Point operator-(Point a, Point b) { return {a.x - b.x, a.y - b.y}; }
    friend constexpr Point operator*(Point a, Point b) { return {a.x * b.x, a.y * b.y}; }
    friend constexpr Point operator*(Point a, int factor) { return {a.x * factor, a.y * factor}; }
    // Truncates towards zero; dividing by 0 gives 0.
    friend constexpr Point operator/(Point a, Point b) { return {b.x ? a.x / b.x : 0, b.y ? a.y / b.y : 0}; }
    constexpr Point operator-() const { return {-x, -y}; }

    constexpr Point Rotate() const { return {y, -x}; }  // a quarter turn clockwise
    float Length() const { return std::sqrt(static_cast<float>(x * x + y * y)); }
    constexpr Point Max(Point other) const { return {std::max(x, other.x), std::max(y, other.y)}; }
    constexpr Point Min(Point other) const { return {std::min(x, other.x), std::min(y, other.y)}; }
    std::string ToString() const { return fmt::format("x = {}, y = {}", x, y); }

    // Side by side, not across a corner.
    static constexpr bool AreAdjacent(Point a, Point b) {
        const Point d = a - b;
        return d.x * d.x + d.y * d.y == 1;
    }
};

enum class DirectionType { Left, Up, Right, Down };

inline bool IsHorizontal(DirectionType direction) {
    return direction == DirectionType::Left || direction == DirectionType::Right;
}
inline bool IsParallelWith(DirectionType direction, DirectionType other) {
    return IsHorizontal(direction) == IsHorizontal(other);
}

class BOARDCOMPONENT(54) BoardPosition : public Component<BoardPosition> {
public:
    enum PositionChangedType { eGravity, eSwap, eTeleport };

    Point Position() const { return position; }
    void SetPosition(Point value);
    KEY("x") int X() const { return position.x; }
    void SetX(int x) { SetPosition({x, position.y}); }
    KEY("y") int Y() const { return position.y; }
    void SetY(int y) { SetPosition({position.x, y}); }

    // How the next real change is reported; the one after is gravity's again.
    void SetPositionChangedType(PositionChangedType type) { positionChangedType = type; }

    void Clone(const BoardPosition& source) { SetPosition(source.position); }

    Event<BoardPosition&, PositionChangedType> PositionChanged;

private:
    Point position;
    PositionChangedType positionChangedType = eGravity;
};

class CellElement;

class BOARDCOMPONENT(55) Cell : public Component<Cell> {
public:
    // Directions have both parts in -1..1; others are refused with an exception.
    static int PointToIndex(Point direction);
    void SetNeighbor(Point direction, Entity* cell) { neighbors[PointToIndex(direction)] = cell; }
    Entity* GetNeighbor(Point direction) const { return neighbors[PointToIndex(direction)]; }
    Entity* GetNeighbor(int index) const { return neighbors[index]; }
    Cell* GetNeighborCell(Point direction) const {
        Entity* neighbor = GetNeighbor(direction);
        return neighbor ? neighbor->GetComponent<Cell>() : nullptr;
    }
    // Those at the four sides that exist and no fence parts from this one: below, left, right, above.
    struct Sides {
        std::array<Entity*, 4> cells{};
        int count = 0;
        Entity* const* begin() const { return cells.data(); }
        Entity* const* end() const { return cells.data() + count; }
    };
    Sides Neighbors() const;
    void ClearNeighbors();
    // Between this cell and the next one stands a fence (EdgeBlocker).
    void SetFenced(Point direction) { fenced.set(PointToIndex(direction)); }

    // Up: the cell that pieces fall in from. Down: the cell that this one's pieces fall into.
    Entity* GetGravityNeighbor(bool up) const { return gravityNeighbors[up]; }
    void SetGravityNeighbor(Entity* cell, bool up) { gravityNeighbors[up] = cell; }

    const std::vector<CellElement*>& Elements() const { return elements; }
    void AddElement(CellElement& element);
    void RemoveElement(CellElement& element);
    bool HasMega() const;

    // The first element's, in their order, whose entity has a T, enabled or not.
    template <class T> T* FindComponentInCell() const;
    template <class T> std::vector<T*> FindComponentsInCell() const;

    KEY("preventFall") bool PreventFall() const { return preventFall; }
    void SetPreventFall(bool value) { Set(preventFall, value); }
    KEY("preventSpawning") bool PreventSpawning() const { return preventSpawning; }
    void SetPreventSpawning(bool value) { Set(preventSpawning, value); }
    KEY("collectionPoint") bool CollectionPoint() const { return collectionPoint; }
    void SetCollectionPoint(bool value) { Set(collectionPoint, value); }

    bool IsInActiveRegion() const { return isInActiveRegion; }
    void SetIsInActiveRegion(bool value) { isInActiveRegion = value; }

    Point Position() const;  // of its entity's BoardPosition

    void Clone(const Cell& source) { SetPreventFall(source.preventFall); }

    Event<CellElement&> ElementAdded;
    Event<CellElement&> ElementRemoved;  // also for one that was not there
    Event<> PropertyChanged;

private:
    void Set(bool& property, bool value) {
        if (std::exchange(property, value) != value) PropertyChanged.Raise();
    }

    std::array<Entity*, 9> neighbors{};
    std::bitset<9> fenced;  // as the neighbours
    std::array<Entity*, 2> gravityNeighbors{};
    std::vector<CellElement*> elements;
    bool preventFall = false, preventSpawning = false, collectionPoint = false;
    bool isInActiveRegion = true;
};

// What sits in a cell, or in a rectangle of cells: then it is anchored in the lower left one and stands in the element
// list of all of them.
class BOARDCOMPONENT(56) CellElement : public Component<CellElement> {
public:
    match3::Cell* Cell() const { return cell; }
    void SetCell(match3::Cell* value);

    KEY("size") Point Size{1, 1};
    int Index = 0;  // how many elements the anchor cell held when this one came
    bool IsMega() const { return Size.x > 1 || Size.y > 1; }

    // The covered cells, column by column, as far as they are linked. A callback may take a Cell&.
    template <class F> void IterateCells(F callback) const {
        match3::Cell* column = cell;
        for (int i = 0; i < Size.x && column; ++i, column = column->GetNeighborCell({1, 0})) {
            match3::Cell* covered = column;
            for (int j = 0; j < Size.y && covered; ++j, covered = covered->GetNeighborCell({0, 1})) callback(*covered);
        }
    }
    // The covered cells of the anchor's row.
    std::vector<match3::Cell*> AnchorRow() const;

    void Clone(const CellElement& source) { Size = source.Size; }

    Event<CellElement&> CellChanged;
    Event<CellElement&, match3::Cell*, match3::Cell*> CellChangedWithOld;  // old, new

private:
    match3::Cell* cell = nullptr;
};

// Elements of one cell are stacked by layer: 0 for pieces, above it what covers them, -1 for what is held in
// containers.
class BOARDCOMPONENT(57) CellLayer : public Component<CellLayer> {
public:
    KEY("Layer") int Layer = 0;
};

// Holds pieces of one type in its cell and takes the hits for them.
class BOARDCOMPONENT(59) Container : public Component<Container> {
public:
    KEY("type") EntityType ContainedType;
    std::vector<Entity*> Hits;  // the pieces that have been hit through it

    void Clone(const Container& source) {
        ContainedType = source.ContainedType;
        Hits.clear();
    }
};

template <class T> T* Cell::FindComponentInCell() const {
    for (CellElement* element : elements)
        if (T* found = element->entity->template GetComponent<T>()) return found;
    return nullptr;
}

template <class T> std::vector<T*> Cell::FindComponentsInCell() const {
    std::vector<T*> found;
    for (CellElement* element : elements)
        if (T* component = element->entity->template GetComponent<T>()) found.push_back(component);
    return found;
}

}  // namespace match3

template <> struct std::hash<match3::Point> {
    size_t operator()(match3::Point point) const { return static_cast<uint32_t>(16337 + 31 * point.x + point.y); }
};
