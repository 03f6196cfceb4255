/*
 * Checks the meshes by reading their vertices back: which tile each quad shows, and where its
 * sides lie. Frames cut by SliceInfo are checked here too. The expected order of tiles follows
 * Build, which goes through the corners row by row from below.
 */
#include <gtest/gtest.h>

#include "game/mergeboard/visual/spare/SliceInfo.h"
#include "game/mergeboard/visual/spare/TileMesh.h"

namespace mergeboard {

// The tiles that a mesh shows, each as its place on the texture, in the mesh's order.
static std::vector<int> TilesOf(const engine::Mesh& mesh) {
    std::vector<int> tiles;
    // Each quad has four vertices, and the first is enough to find its tile. The mesh holds v
    // upside down, hence 1 - uv.y; the sample margin keeps the cut to whole numbers inside the
    // right tile.
    for (size_t i = 0; i < mesh.vertices.size(); i += 4) {
        const engine::Vec2 uv = mesh.vertices[i].uv;
        tiles.push_back(static_cast<int>(uv.x * 4) + 4 * static_cast<int>((1 - uv.y) * 4));
    }
    return tiles;
}

TEST(TileMeshTest, EachCornerShowsWhichCellsLieAroundIt) {
    // The lower left corner has the cell to its upper right, which is 2 and stands at place 4 in
    // the table of tiles.
    EXPECT_EQ(TilesOf(TileMesh().Build({{5, 7}})), (std::vector{4, 6, 12, 14}));
    const auto square = TilesOf(TileMesh().Build({{0, 0}, {1, 0}, {0, 1}, {1, 1}}));
    EXPECT_EQ(square, (std::vector{4, 5, 6, 8, 9, 10, 12, 13, 14}));
    // The fourth quad is the corner where both cells meet: 4 for the lower left and 2 for the
    // upper right make 6, which is tile 7.
    EXPECT_EQ(TilesOf(TileMesh().Build({{0, 0}, {1, 1}}))[3], 7);
    EXPECT_EQ(TilesOf(TileMesh().Build({{0, 1}, {1, 0}}))[3], 11);
}

TEST(TileMeshTest, ACellGrowsAndIsNotThereBeforeItIsWhole) {
    TileMesh ground{.cellWorldSize = {1, 1}, .revealDeltas = {{{3, 0}, 0.5f}}};
    const auto sides = [&] {
        const auto mesh = ground.Build({{3, 0}});
        // Four vertices are one quad, so corners drawn around the half-grown cell would give the
        // zeros and fail.
        return mesh.vertices.size() == 4 ? std::pair(mesh.vertices[0].position.x, mesh.vertices[1].position.x)
                                         : std::pair(0.0f, 0.0f);
    };
    EXPECT_EQ(sides(), std::pair(2.75f, 3.25f));
    ground.revealMode = TileMesh::RevealMode::LeftToRight;
    EXPECT_EQ(sides(), std::pair(2.5f, 3.0f));
}

TEST(TileMeshTest, AFrameHasNineParts) {
    using Part = SliceInfo::Part;
    const auto sides = [](const SliceInfo& frame, Part part) {
        const auto [left, right, bottom, top] = frame.GetRect(part);
        return std::array{left, right, bottom, top};
    };
    const SliceInfo frame(200, 24);
    EXPECT_EQ(sides(frame, Part::TopLeft), (std::array{0.f, 24.f, 176.f, 200.f}));
    EXPECT_EQ(sides(frame, Part::Right), (std::array{176.f, 200.f, 24.f, 176.f}));
    EXPECT_EQ(sides(frame, Part::Bottom), (std::array{24.f, 176.f, 0.f, 24.f}));
    // In x the edge lines are at 16 and 48 of 128, in y at 80 and 112 of 256. These fractions are
    // exact in a float, so they can be compared directly.
    EXPECT_EQ(sides(SliceInfo({0, 64, 64, 128, 16}, 128, 256), Part::Center),
              (std::array{0.125f, 0.375f, 0.3125f, 0.4375f}));
}

TEST(TileMeshTest, AMaskLeavesTheBoardOpen) {
    // Cell 1 belongs to the board and stays open; cell 2 gets a square from 1.5 to 2.5.
    const auto mask = MaskAround({{0, 0}, {1, 0}}, {{1, 0}, {2, 0}});
    ASSERT_EQ(mask.vertices.size(), 4u);
    EXPECT_EQ(std::pair(mask.vertices[0].position.x, mask.vertices[1].position.x), std::pair(1.5f, 2.5f));
    EXPECT_TRUE(MaskAround({}, {{1, 0}}).vertices.empty()) << "there is nothing to be seen yet";
}

}  // namespace mergeboard
