/*
 * Gathers textured quads in pixels while the handlers of Drawing run, then hands them to the
 * device with one draw call for each part. Picture and Text both append through MeshFor, so what
 * is called later covers what came before. Text and Measure share the layout loop in Print, which
 * keeps measured and drawn sizes in agreement. Callers count y downwards; the meshes hold it
 * negated until Draw scales it to the screen.
 */
#include "engine/render/Overlay.h"

#include "engine/assets/Resources.h"
#include "engine/base/Text.h"
#include "engine/graphics/Device.h"

namespace engine {

Event<> Overlay::Drawing;

namespace {

// Neighbours of one texture are drawn together.
struct Part {
    Material material;
    Mesh mesh;
};
std::vector<std::unique_ptr<Part>> parts;

Mesh& MeshFor(const Handle<Texture>& texture) {
    // Compares with the last part alone, so textures A, B, A make three parts; joining both A's
    // would change what covers what.
    if (parts.empty() || parts.back()->material.texture != texture)
        parts.emplace_back(std::make_unique<Part>())->material.texture = texture;
    return parts.back()->mesh;
}

Vec2 Print(Vec2 place, std::string_view text, float height, const Color* color) {
    if (!Overlay::font) Overlay::font = Resources::Load<Font>("Fonts/Text");
    if (!Overlay::font) return {0, 0};
    Font& font = *Overlay::font;
    // Fractions are cut off, 12.9 to 12, and a height below 1 counts as 1.
    const int size = std::max(static_cast<int>(height), 1);
    const std::u16string units = ToUtf16(text);
    font.Request(units, size);
    const float lineHeight = font.LineHeight(size);
    Vec2 pen{0, 0};
    float width = 0;
    for (char16_t unit : units) {
        if (unit == u'\n') {
            pen = {0, pen.y + lineHeight};
            continue;
        }
        const Glyph glyph = font.Character(unit, size);
        const Vec2 extent = glyph.max - glyph.min;
        // Without a color only the pen moves, which is how Measure works. A glyph without width
        // needs no quad but still advances the pen.
        if (color && extent.x > 0)
            MeshFor(font.Page())
                .AddQuad({place.x + pen.x + glyph.min.x, -(place.y + pen.y + font.Ascent(size)) + glyph.min.y, extent.x,
                          extent.y},
                         glyph.area, Premultiplied(*color));
        pen.x += glyph.advance;
        width = std::max(width, pen.x);
    }
    return {width, pen.y + lineHeight};
}

}  // namespace

void Overlay::Picture(const Rect& place, Handle<Texture> texture, const Color& tint) {
    MeshFor(texture).AddQuad({place.x, -place.Top(), place.width, place.height}, {0, 0, 1, 1}, Premultiplied(tint));
}
void Overlay::Text(Vec2 place, std::string_view text, float height, const Color& color) {
    Print(place, text, height, &color);
}
Vec2 Overlay::Measure(std::string_view text, float height) { return Print({0, 0}, text, height, nullptr); }

void Overlay::Draw() {
    if (!Drawing.HasHandlers()) return;
    Drawing.Raise();
    if (!Device::Current()) return;
    // Together with the shift by (-1, 1) below this maps pixels to the range of -1 to 1: on a 1000
    // by 500 screen, (500, -250) is scaled to (1, -1) and lands on (0, 0), the middle.
    const Vec2 pixel = 2.f / Device::ScreenSize();
    for (auto& part : parts) {
        std::vector<ScreenVertex> vertices;
        for (auto& vertex : part->mesh.vertices)  // y is negative
            vertices.push_back({Vec2(vertex.position) * pixel + Vec2(-1, 1), vertex.color, vertex.uv});
        const std::vector<uint32_t> indices(part->mesh.indices.begin(), part->mesh.indices.end());
        const DrawCall call{.material = &part->material,
                            .block = nullptr,
                            .texture = part->material.texture.Get(),
                            .indexCount = static_cast<int>(indices.size()),
                            .isWhite = false,
                            .isUpright = true};
        Device::Current()->Draw({}, vertices, indices, {&call, 1});
    }
    parts.clear();
}

}  // namespace engine
