#pragma once

// The ground of a board of any shape as one mesh. Its texture has 4 x 4 tiles: one for each way in which the cells around
// a corner are there or not, so that edges and corners come out right by themselves.
//
//     renderer.mesh = TileMesh{.cellWorldSize = {95, 95}}.Build(board.Cells());
//     renderer.mesh = TileMesh{.revealDeltas = {{{3, 0}, 0.4f}}}.Build(board.Cells());    // that cell is still growing

#include "engine/graphics/MeshBuilder.h"
#include "game/mergeboard/LevelData.h"

namespace mergeboard {

struct TileMesh {
    enum class RevealMode { FromCentre = 0, LeftToRight = 1 };

    engine::Vec2 cellWorldSize{100, 100};
    float sampleMargin = 0.01f;           // left out of each tile, or its neighbours on the texture would shine through
    bool drawEdges = true;                // else each cell is a plain tile
    float edgeBlend = 1;                  // how much one sees of the edges
    std::map<Coord, float> revealDeltas;  // from 0 to 1
    RevealMode revealMode = RevealMode::FromCentre;

    engine::Mesh Build(const std::vector<Coord>& cells) const;
    // Like grass in the wind; from the mesh as it was built, each frame.
    static engine::Mesh Wobble(engine::Mesh built, float factor, float phase, float spread = 1);

private:
    void AddTile(engine::MeshBuilder& builder, Coord cell, float size) const;
    void AddCorner(engine::MeshBuilder& builder, Coord below, int cellsAround) const;
};

// Over those of the masked cells that are not the board's own, each a plain square of size 1.
engine::Mesh MaskAround(const std::vector<Coord>& board, const std::vector<Coord>& masked);

}  // namespace mergeboard
