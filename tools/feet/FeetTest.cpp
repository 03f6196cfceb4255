/*
 * Draws small pictures whose bodies are known and expects the fitting to find their size and
 * ground point again. Each test hands Draw a piece of SVG, fits the picture with the origin and
 * scale that belong to Draw's frame, and compares within a few units. An empty picture has to
 * throw.
 */
#include <filesystem>
#include <fstream>

#include "tools/feet/Silhouette.h"

namespace {

// A picture of the map, drawn as the game's are; 200 units are seen around the ground's 0 0.
Picture Draw(const std::string& what) {
    const auto file = std::filesystem::path(testing::TempDir()) / fmt::format("feet-{}.svg", getpid());
    std::ofstream(file) << R"(<svg viewBox="-200 -200 400 400" width="800" frame="plain">)" << what << "</svg>";
    Picture picture = DrawPicture(Look("assets/look"), file);
    std::filesystem::remove(file);
    return picture;
}
// Draw's frame is 400 units wide and 800 pixels across, so a unit is 2 pixels, and 0 0 lies 200
// units in, at pixel 400.
constexpr Point origin{400, 400};
constexpr double scale = 2;

void ExpectBody(const Body& body, const Place& size, Point ground) {
    constexpr double near = 5;  // units; corners are rounded
    EXPECT_NEAR(body.size.x, size.x, near);
    EXPECT_NEAR(body.size.z, size.z, near);
    EXPECT_NEAR(body.size.y, size.y, near);
    EXPECT_NEAR(body.ground.x, ground.x, near);
    EXPECT_NEAR(body.ground.y, ground.y, near);
}

}  // namespace

TEST(FeetTest, ABodyIsFoundInItsPicture) {
    for (auto& [block, size, ground] : std::vector<std::tuple<std::string, Place, Point>>{
             {R"(at="0 0 0" size="80 80 60")", {80, 80, 60}, {0, 0}},
             {R"(at="30 -20 0" size="120 40 90")", {120, 40, 90}, {30, -20}},
             {R"(at="-40 10 0" size="30 100 20")", {30, 100, 20}, {-40, 10}}}) {
        SCOPED_TRACE(block);
        Picture picture = Draw(R"(<cast disc="60 20 0 60"/><block t="wood" r="1" )" + block + "/>");
        ExpectBody(FitBox(picture, origin, scale), size, ground);
    }
}

TEST(FeetTest, WhatIsFlatHasNoThicknessButAFoot) {
    // The fence is 70 units across and 64 high in the picture. The ground's x runs aslant, so its
    // length is 70 * √2, about 99; heights are drawn at 0.8, so 64 stand for 80.
    Picture fence = Draw(R"(<path d="M-35 -21L35 21L35 -43L-35 -85Z" fill="#804000"/>)");
    const Body alongX = FitBox(fence, origin, scale, Flat::AlongX);
    ExpectBody(alongX, {99, 0, 80}, {0, 0});
    EXPECT_EQ(alongX.size.z, 0);
    EXPECT_NEAR(FootOf(alongX)[2].y, 6, 1);
    Picture sign = Draw(R"(<path d="M-30 -64H30V0H-30Z" fill="#804000"/>)");
    const Body quad = FitQuad(sign, origin, scale);
    ExpectBody(quad, {60, 0, 80}, {0, 0});
    EXPECT_NEAR(FootOf(quad)[1].x - FootOf(quad)[0].x, 42, 2) << "as far along x as along z";
}

TEST(FeetTest, OfNothingNothingIsFound) {
    Picture empty = Draw("");
    EXPECT_THROW(FitBox(empty, origin, scale), std::runtime_error);
}
