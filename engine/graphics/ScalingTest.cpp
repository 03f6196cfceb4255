/*
 * Checks picture scaling and mesh building against small results that can be worked out by hand.
 * Make paints each pixel's blue with ten times its index and Blues writes those values out in
 * order, so a wrongly chosen pixel shows at once in the text.
 */
#include "engine/graphics/MeshBuilder.h"
#include "engine/graphics/Scaling.h"

using namespace engine;

namespace {

std::unique_ptr<Texture> Make(int width, int height) {
    auto texture = std::make_unique<Texture>(width, height);
    texture->Change(0, height, [&](std::vector<Pixel>& pixels) {
        // The value has to fit a byte, so pictures here can have 26 pixels at most; 5 by 5 ends at
        // 240.
        for (int i = 0; i < width * height; ++i) pixels[i] = {static_cast<uint8_t>(i * 10), 0, 0, 255};
    });
    return texture;
}
std::string Blues(const Texture& texture) {
    std::string text;
    for (Pixel pixel : texture.Pixels()) text += fmt::format("{} ", pixel.b);
    return text;
}

}  // namespace

TEST(ScalingTest, Sizes) {
    // Every second pixel of every second row: indices 0, 2, 8 and 10.
    EXPECT_EQ(Blues(*Scaled(*Make(4, 4), 2, 2, Scaling::Point)), "0 20 80 100 ");
    EXPECT_EQ(Blues(*Scaled(*Make(3, 1), 2, 2, Scaling::Bilinear)), "0 10 0 10 ");
    for (Scaling scaling : {Scaling::Point, Scaling::Bilinear, Scaling::Lanczos}) {
        EXPECT_EQ(Scaled(*Make(1, 1), 7, 5, scaling)->Pixels(), std::vector<Pixel>(35, Pixel{0, 0, 0, 255}));
        EXPECT_EQ(Scaled(*Make(5, 5), 1, 1, scaling)->Pixels().size(), 1u);
    }
    EXPECT_EQ(Blues(*Scaled(*Make(5, 1), 5, 1, Scaling::Lanczos)), "0 10 20 30 40 ")
        << "the same size, the same picture";
}

TEST(ScalingTest, MeshBuilder) {
    MeshBuilder builder, other;
    const auto white = Color{};
    builder.AddQuad(Matrix(1), {1, 2}, {0, 0, 1, 0.5f}, white);
    EXPECT_EQ(builder.mesh.vertices[2].position, Vec3(1, 2, 0));
    EXPECT_EQ(builder.mesh.vertices[2].uv, Vec2(1, 0.5f));
    other.AddInsetQuad(Matrix(1), {1, 1}, {0, 0, 1, 1}, white, {0, 0, 0, 0}, 0.5f);
    builder.Combine(other);
    EXPECT_EQ(builder.mesh.vertices.size(), 12u);
    EXPECT_EQ(builder.mesh.indices.size(), 36u);
    // Combine has to shift the added indices by the 4 vertices already there: 5 in other becomes
    // 9.
    EXPECT_EQ(builder.mesh.indices.back(), 9);
    EXPECT_EQ(builder.mesh.vertices[8].position, Vec3(-0.5f, -0.5f, 0));

    other.Clear();
    other.AddQuad(Matrix(1), {1, 1}, {0, 0, 1, 1}, white);
    other.AddQuad(Matrix(1), {1, 1}, {0, 0, 1, 1}, white, true);
    // The last argument turns the winding round: 0 2 1 against 4 5 6.
    EXPECT_EQ(other.mesh.indices, (std::vector<uint16_t>{0, 2, 1, 0, 3, 2, 4, 5, 6, 4, 6, 7}));

    while (other.mesh.vertices.size() < 65'536) other.AddQuad(Matrix(1), {1, 1}, {0, 0, 1, 1}, white);
    // The last quad starts at vertex 65532 and its last index is 2 further. Indices have 16 bits,
    // so nothing more can be combined into this mesh.
    EXPECT_EQ(other.mesh.indices.back(), 65'534);
    EXPECT_THROW(other.Combine(builder), std::length_error);
}
