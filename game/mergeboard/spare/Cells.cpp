#include "game/mergeboard/spare/Cells.h"

namespace mergeboard {

Coord Rotate(Coord at, CoordAngle clockwise) {
    for (int turned = 0; turned < static_cast<int>(clockwise); turned += 90) at = {at.y, -at.x};
    return at;
}

std::vector<Coord> GetSquare(Coord min, Coord max) {
    std::vector<Coord> all;
    for (int x = min.x; x <= max.x; ++x)
        for (int y = min.y; y <= max.y; ++y) all.push_back({x, y});
    return all;
}

// The cells come row by row from below.
std::pair<Coord, Coord> BoundsOf(const Board& board) {
    const auto cells = board.Cells();
    if (cells.empty()) return {};
    const auto [left, right] = std::ranges::minmax(cells, {}, &Coord::x);
    return {{left.x, cells.front().y}, {right.x, cells.back().y}};
}

BoardData Resized(const Board& board, int columns, int rows) {
    BoardData data = board.Save();
    data.width = columns;
    data.height = rows;
    const auto isBeyond = [=](auto& one) { return one.x >= columns || one.y >= rows; };
    std::erase_if(data.cells, isBeyond);
    std::erase_if(data.pieces, isBeyond);
    return data;
}

bool OpenCells::IsClosed(Coord at) const {
    return std::ranges::any_of(closed, [&](auto& isClosed) { return isClosed(at); });
}
bool OpenCells::Has(Coord at, CellsFilter filter) const {
    return board.HasCell(at) && (filter == CellsFilter::AllCells || !IsClosed(at));
}

std::optional<Coord> OpenCells::FindNextCell(Coord from, Coord direction, CellsFilter filter) const {
    if (direction == Coord{}) return std::nullopt;
    for (Coord at = from + direction; at.x >= 0 && at.x < board.Columns() && at.y >= 0 && at.y < board.Rows();
         at = at + direction)
        if (board.HasCell(at)) return Has(at, filter) ? std::optional(at) : std::nullopt;
    return std::nullopt;
}

std::vector<Coord> OpenCells::GetNeighbors(Coord at, CellsFilter filter) const {
    std::vector<Coord> found;
    for (Coord way : {Left, Up, Right, Down})
        if (Has(at + way, filter)) found.push_back(at + way);
    return found;
}

bool Footprints::Place(const PiecePtr& piece, Coord anchor, const std::vector<Coord>& offsets, CoordAngle turned) {
    std::vector<Coord> wanted;
    for (Coord offset : offsets) wanted.push_back(anchor + Rotate(offset, turned));
    const bool isFree = std::ranges::all_of(wanted, [&](Coord at) {
        const PiecePtr there = At(at);
        return cells.Has(at) && (!there || there == piece);
    });
    if (!isFree) return false;
    Remove(piece);
    for (Coord at : wanted) covered[at] = piece;
    return true;
}
void Footprints::Remove(const PiecePtr& piece) {
    std::erase_if(covered, [&](auto& one) { return one.second == piece; });
}
PiecePtr Footprints::At(Coord at) const {
    const auto found = covered.find(at);
    return found == covered.end() ? nullptr : found->second;
}
std::optional<std::pair<Coord, Coord>> Footprints::BoundsOf(const PiecePtr& piece) const {
    std::optional<std::pair<Coord, Coord>> bounds;
    for (auto& [at, there] : covered) {
        if (there != piece) continue;
        auto& [low, high] = bounds ? *bounds : bounds.emplace(at, at);
        low = {std::min(low.x, at.x), std::min(low.y, at.y)};
        high = {std::max(high.x, at.x), std::max(high.y, at.y)};
    }
    return bounds;
}
Vec2 Footprints::CentroidOf(const PiecePtr& piece) const {
    Vec2 sum(0);
    int count = 0;
    for (auto& [at, there] : covered) {
        if (there != piece) continue;
        sum += Vec2(at.x, at.y);
        ++count;
    }
    return sum / static_cast<float>(std::max(count, 1));
}

}  // namespace mergeboard
