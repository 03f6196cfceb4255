/*
 * Rebuilds the whole frame in one go, in the first visual step after a logic entity has come or
 * gone: it gathers the cells, finds the empty places that touch one, and puts an object on each.
 */
#include "game/match3/visual/spare/EdgeCells.h"

#include "engine/scene/Template.h"

namespace match3 {

void BoardEdgeCellSystem::VisualStep(float) {
    if (!std::exchange(isDirty, false)) return;
    static constexpr std::array<Point, 8> sides{{{1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}}};
    for (auto& old : edges)
        if (old) old->Destroy();
    edges.clear();
    // Sets, since one empty place can touch several cells and must get a single object.
    std::unordered_set<Point> cells, empty;
    for (Entity* cell : LogicEntities()) cells.insert(cell->GetComponent<BoardPosition>()->Position());
    for (const Point cell : cells)
        for (const Point side : sides)
            if (!cells.contains(cell + side)) empty.insert(cell + side);
    Object& board = *GetObject().Parent();
    for (const Point place : empty) {
        std::bitset<8> around;
        // Bit i stands for sides[i], and Show reads the bits in that order: even ones for straight
        // neighbours, odd ones for corners.
        for (size_t i = 0; i < sides.size(); ++i) around[i] = cells.contains(place + sides[i]);
        auto& made = edge->Create<VisualEdge>(&board);
        made.GetObject().SetLayerBelow(board.layer);
        made.GetTransform().SetLocalPosition({LogicToVisual(place), made.GetTransform().LocalPosition().z});
        made.Show(around);
        edges.push_back(&made.GetObject());
    }
}

}  // namespace match3
