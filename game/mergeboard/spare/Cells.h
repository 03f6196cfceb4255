#pragma once

// For boards with holes, with cells that are closed for a while, and with pieces that lie on several cells.
//
//     OpenCells open(board);
//     open.Close([](Coord at) { return at.y > 5; });             // until EnabledCellsChanged says otherwise
//     auto below = open.FindNextCell({2, 8}, Down);              // past the holes
//     Footprints wide(open);
//     wide.Place(bench, {1, 1}, {{0, 0}, {1, 0}}, CoordAngle::Angle90);

#include "engine/base/Math.h"
#include "game/mergeboard/Board.h"

namespace mergeboard {

constexpr Coord Left{-1, 0}, Up{0, 1}, Right{1, 0}, Down{0, -1};

constexpr Coord operator-(Coord way) { return {-way.x, -way.y}; }
constexpr Coord operator*(Coord way, int times) { return {way.x * times, way.y * times}; }
inline float Magnitude(Coord way) { return std::hypot(static_cast<float>(way.x), static_cast<float>(way.y)); }

enum class CoordAngle { Angle0 = 0, Angle90 = 90, Angle180 = 180, Angle270 = 270 };
Coord Rotate(Coord at, CoordAngle clockwise);
std::vector<Coord> GetSquare(Coord min, Coord max);  // both inclusive, column by column
inline Coord Divide(Coord a, Coord by) { return {by.x ? a.x / by.x : 0, by.y ? a.y / by.y : 0}; }  // by 0: 0
inline bool AreAdjacent(Coord a, Coord b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y) == 1; }
inline std::string ToText(Coord at) { return fmt::format("[{},{}]", at.x, at.y); }

// Its lowest and its highest column and row in which there are cells, for its picture.
std::pair<Coord, Coord> BoundsOf(const Board& board);
// To open it in another size: its cells and pieces beyond that are gone, and where it had none there are holes.
BoardData Resized(const Board& board, int columns, int rows);

enum class CellsFilter { OnlyEnabledCells = 0, AllCells = 1 };

class OpenCells {
public:
    explicit OpenCells(const Board& board) : board(board) {}
    Event<> EnabledCellsChanged;  // raised by whoever closes cells
    void Close(std::function<bool(Coord)> isClosed) { closed.push_back(std::move(isClosed)); }
    bool IsClosed(Coord at) const;
    bool Has(Coord at, CellsFilter filter = CellsFilter::OnlyEnabledCells) const;
    // The first cell in that direction. A closed one ends the search.
    std::optional<Coord> FindNextCell(Coord from, Coord direction,
                                      CellsFilter filter = CellsFilter::OnlyEnabledCells) const;
    std::vector<Coord> GetNeighbors(Coord at, CellsFilter filter = CellsFilter::OnlyEnabledCells) const;

private:
    const Board& board;
    std::vector<std::function<bool(Coord)>> closed;
};

class Footprints {
public:
    explicit Footprints(const OpenCells& cells) : cells(cells) {}
    // False, and nothing, unless all of its cells are there and free of others.
    bool Place(const PiecePtr& piece, Coord anchor, const std::vector<Coord>& offsets,
               CoordAngle turned = CoordAngle::Angle0);
    void Remove(const PiecePtr& piece);
    PiecePtr At(Coord at) const;
    // Its lowest and its highest column and row, for its picture; none: it lies nowhere.
    std::optional<std::pair<Coord, Coord>> BoundsOf(const PiecePtr& piece) const;
    Vec2 CentroidOf(const PiecePtr& piece) const;  // the mean of its cells, where it is heavy

private:
    const OpenCells& cells;
    std::map<Coord, PiecePtr> covered;
};

template <class T> std::shared_ptr<T> FindTrait(const Board& board, Coord at) {
    const auto found = board.Traits.find(at);
    if (found != board.Traits.end())
        for (auto& trait : found->second)
            if (auto wanted = std::dynamic_pointer_cast<T>(trait)) return wanted;
    return nullptr;
}

}  // namespace mergeboard
