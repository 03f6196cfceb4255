#pragma once

// For an editor: which cells are open to play, as the cells say it themselves and as the board's regions do.

#include "game/match3/visual/BoardGround.h"

namespace match3 {

// A square on each cell: green where it is open, red where it is not, and black where the two disagree.
class COMPONENT() OpenCellsSystem : public CellMeshSystem {
public:
    OpenCellsSystem() { zPos = -12; }  // above the pieces

protected:
    void VisualStep(float dt) override;
    void Build(engine::MeshBuilder& builder) override;
};

}  // namespace match3
