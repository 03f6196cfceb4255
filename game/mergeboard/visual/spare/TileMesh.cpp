/*
 * Builds the ground as quads that sit on the corners between cells, each with the tile that fits
 * the four cells around it. Build collects the corners, AddCorner turns the cells around one into
 * a tile, and AddTile draws plain or growing cells. Wobble and MaskAround work apart from that.
 */
#include "game/mergeboard/visual/spare/TileMesh.h"

#include "engine/base/Collections.h"

namespace mergeboard {

using engine::Color;
using engine::Matrix;
using engine::Vec2;
using engine::Vec3;

// By their tile on the texture, row by row from below. 1: a cell to the upper left, 2: upper right, 4 and 8: below.
static constexpr std::array tiles{13, 14, 7, 11, 2, 3, 1, 6, 10, 15, 5, 9, 8, 12, 4};
static constexpr float tileSize = 0.25f;

engine::Mesh TileMesh::Build(const std::vector<Coord>& cells) const {
    engine::MeshBuilder builder;
    // A growing cell counts for the edges once its size reaches 1; until then its neighbours show
    // a border towards it.
    const auto has = [&](Coord cell) {
        const auto growing = revealDeltas.find(cell);
        return growing == revealDeltas.end() ? Contains(cells, cell) : growing->second >= 1;
    };
    for (auto& [cell, size] : revealDeltas) AddTile(builder, cell, size);
    // Corner quads at full strength cover the cells by themselves. While cells grow and the edges
    // are still faint, the plain tiles are needed below them.
    const bool hidesTiles = drawEdges && (revealDeltas.empty() || edgeBlend >= 1);
    // The set keeps shared corners from being drawn twice: 2 x 2 cells touch 16 corners, of which
    // 9 differ.
    std::set<std::pair<int, int>> corners;  // row by row, by the cell to their lower left
    for (Coord cell : cells) {
        if (!hidesTiles && !revealDeltas.contains(cell)) AddTile(builder, cell, 1);
        for (int x : {-1, 0})
            for (int y : {-1, 0}) corners.emplace(cell.y + y, cell.x + x);
    }
    for (auto [y, x] : corners)
        if (drawEdges)
            AddCorner(builder, {x, y},
                      has({x, y + 1}) + 2 * has({x + 1, y + 1}) + 4 * has({x, y}) + 8 * has({x + 1, y}));
    return std::move(builder.mesh);
}

void TileMesh::AddTile(engine::MeshBuilder& builder, Coord cell, float size) const {
    if (size <= 0) return;
    size = std::min(size, 1.0f);
    const bool fromLeft = revealMode == RevealMode::LeftToRight;
    // From the left, the middle moves back by half of what is missing, so the left side stays put:
    // cell 3 at size 0.5 reaches from 2.5 to 3.
    const Vec2 middle = Vec2(cell.x, cell.y) - Vec2(fromLeft ? (1 - size) / 2 : 0, 0);
    builder.AddQuad(glm::translate(Matrix(1), Vec3(middle * cellWorldSize, 0)),
                    Vec2(size, fromLeft ? 1 : size) * cellWorldSize / 2.0f, {0.259f, 0.509f, 0.231f, 0.231f},
                    Color{1, 1, 1, 1});
}

void TileMesh::AddCorner(engine::MeshBuilder& builder, Coord below, int cellsAround) const {
    const auto tile = static_cast<int>(std::ranges::find(tiles, cellsAround) - tiles.begin());
    // 0 has no tile and occurs where all the cells around are still growing.
    if (cellsAround == 0) return;
    const float inner = tileSize - 2 * sampleMargin;
    // Half a cell up and to the right of the cell's middle lies the corner. Tile 7 is column 3,
    // row 1, and with a margin of 0.01 starts at 0.76, 0.26.
    builder.AddQuad(glm::translate(Matrix(1), Vec3((Vec2(below.x, below.y) + 0.5f) * cellWorldSize, 0)),
                    cellWorldSize / 2.0f,
                    {static_cast<float>(tile % 4) * tileSize + sampleMargin,
                     static_cast<float>(tile / 4) * tileSize + sampleMargin, inner, inner},
                    Color{1, 1, 1, edgeBlend});
}

engine::Mesh TileMesh::Wobble(engine::Mesh built, float factor, float phase, float spread) {
    for (auto& vertex : built.vertices)
        vertex.position.x += factor * 0.01f * std::sin(vertex.position.x + vertex.position.y * spread + phase);
    return built;
}

engine::Mesh MaskAround(const std::vector<Coord>& board, const std::vector<Coord>& masked) {
    engine::MeshBuilder builder;
    // An empty board gives an empty mask, not one over all the masked cells.
    for (Coord cell : masked)
        if (!board.empty() && !Contains(board, cell))
            builder.AddQuad(glm::translate(Matrix(1), {cell.x, cell.y, 0}), Vec2(0.5f), {0, 0, 0, 0},
                            Color{1, 1, 1, 1});
    return std::move(builder.mesh);
}

}  // namespace mergeboard
