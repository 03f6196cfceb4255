/*
 * Marks the mesh dirty in each visual step before the base class takes its own, and fills it with
 * one coloured square for each cell.
 */
#include "game/match3/visual/spare/OpenCells.h"

namespace match3 {

void OpenCellsSystem::VisualStep(float dt) {
    MarkDirty();  // cells don't tell when they open
    CellMeshSystem::VisualStep(dt);
}

void OpenCellsSystem::Build(engine::MeshBuilder& builder) {
    constexpr Color green{0, 1, 0, 0.9f}, red{1, 0, 0, 0.9f}, black{0, 0, 0, 0.9f};
    const auto* regions = LogicWorld().GetSystem<RegionSystem>();
    for (const Entity* entity : LogicEntities()) {
        const Cell& cell = *entity->GetComponent<Cell>();
        const Point place = cell.Position();
        // Without a RegionSystem the cell's own answer stands for both, so that no square turns
        // black.
        const bool isOpen = cell.IsInActiveRegion(), isInRegion = regions ? regions->IsInActiveRegion(place) : isOpen;
        builder.AddQuad(glm::translate(Matrix(1), Vec3(place.x, place.y, 0)), Vec2(0.25f), {0, 0, 1, 1},
                        isOpen != isInRegion ? black
                        : isOpen             ? green
                                             : red);
    }
}

}  // namespace match3
