#pragma once

// How the cells hang together, and how pieces fall through them.
//
// CellNeighborSystem links each cell to its neighbours, and to the cell that its pieces fall into: the next one below
// in the column, across holes, past blockers that let pieces drop through, through teleports, or wherever a Gravitation
// sends them. A fence ends the way. GravitySystem then moves every piece by at most one cell per update. A cell that
// nothing falls into from above is a top cell; spawners sit there (Spawning.h).

#include "game/match3/Board.h"

namespace match3 {

class Health;

// The element falls.
class BOARDCOMPONENT(35) Gravity : public Component<Gravity> {};

// The element does not fall, and lets others fall through its cell.
class BOARDCOMPONENT(8) AllowGravityDropThrough : public Component<AllowGravityDropThrough> {};

// On a cell: where its pieces fall instead. Cells in a row make a conveyor.
class BOARDCOMPONENT(34) Gravitation : public Component<Gravitation> {
public:
    enum class GravitationDirection { Down, Up, Left, Right };
    KEY("Direction") GravitationDirection Direction = GravitationDirection::Down;
    Point PointDirection() const;
};

// On an element of the cell that pieces enter; they leave at the target.
class BOARDCOMPONENT(49) Teleport : public Component<Teleport> {
public:
    KEY("target") Point Target() const { return target; }
    void SetTarget(Point value) {
        target = value;
        TargetChanged.Raise(*this);
    }
    void Clone(const Teleport& source) { SetTarget(source.target); }

    Event<Teleport&> TargetChanged;  // on every call

private:
    Point target;
};

// A fence at one edge of the element's cell. Nothing falls through it, and no cluster reaches or hits what lies behind
// it; what flies, such as a rocket, passes over. New pieces come out below it, as at the top.
class BOARDCOMPONENT(31) EdgeBlocker : public Component<EdgeBlocker> {
public:
    KEY("OccupiedEdge") int OccupiedEdge() const { return occupiedEdge; }  // 0 bottom, 1 left, 2 top, 3 right
    void SetOccupiedEdge(int value) {
        if (std::exchange(occupiedEdge, value) != value) EdgeChanged.Raise(*this);
    }
    bool IsBlockingDirection(Point direction) const;
    static bool ExistsBetweenCells(const Cell& first, const Cell& second);

    void Clone(const EdgeBlocker& source) { SetOccupiedEdge(source.occupiedEdge); }

    Event<EdgeBlocker&> EdgeChanged;

private:
    int occupiedEdge = 0;
};

class CellNeighborSystem : public SystemOf<BoardPosition, Cell> {
public:
    // The links are drawn anew at the next update.
    void MakeDirty() { isDirty = true; }
    Event<> Refreshed;

protected:
    void EntityAdded(Entity&) override { isDirty = true; }
    void EntityRemoved(Entity&) override { isDirty = true; }
    void WorldCleared() override {
        watched.clear();
        passable.clear();
    }
    void Update(float) override;

private:
    struct Teleports;
    void RefreshNeighbors();
    Entity* FindUpNeighbor(const std::vector<Entity*>& column, size_t index, bool& dropThrough);
    void SetGravityNeighbors(Entity& current, Entity* next, const Teleports& teleports);
    void SetGravitationNeighbors(Entity& current, Entity* next, const Teleports& teleports);
    void Watch(Health& health);

    bool isDirty = false;
    std::unordered_map<Health*, On> watched;  // blockers that change the links when they go
    std::vector<On> passable;                 // cells with what others fall past
};

class CellLookupSystem : public SystemOf<Cell, BoardPosition> {
public:
    Cell* TryGetCellAtPosition(Point point) const {
        auto found = positionToCells.find(point);
        return found == positionToCells.end() ? nullptr : found->second;
    }
    Cell* TryGetCellInActiveRegion(Point point) const {
        Cell* cell = TryGetCellAtPosition(point);
        return cell && cell->IsInActiveRegion() ? cell : nullptr;
    }

protected:
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;

private:
    std::unordered_map<Point, Cell*> positionToCells;
};

// Keeps the position of every element equal to its cell's.
class CellElementAlignerSystem : public SystemOf<BoardPosition, CellElement> {
protected:
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
};

// Takes an element that leaves the world out of its cells.
class CellElementResetCellSystem : public SystemOf<CellElement> {
protected:
    void EntityRemoved(Entity& entity) override;
};

// Moves every falling element by at most one cell per update, in the order in which they joined: one visited later can
// follow into a cell that has just been freed. The rest of the board waits until nothing falls.
class GravitySystem : public SystemOf<Gravity, CellElement, CellLayer> {
public:
    // A board that is only looked at, as in an editor, is switched off: nothing ever falls.
    explicit GravitySystem(bool isOn = true) : isOn(isOn) {}

    bool AnyFalling() const { return anyFalling; }  // in the last update that was not skipped
    Point GetGravityDirection() const { return {0, -1}; }
    void DisableNextStep() { disableNextStep = true; }

protected:
    void Update(float) override;
    void WorldCleared() override { anyFalling = disableNextStep = false; }

private:
    bool ApplyGravity(Entity& piece) const;
    bool HasRoomBelow(const CellElement& piece, const Cell& from, Point to) const;

    const bool isOn;
    bool anyFalling = false;
    bool disableNextStep = false;
};

}  // namespace match3
