#pragma once

// Textures, materials and meshes. Nothing here knows scenes or cameras; Device.h is what draws them.
//
// Everything is premultiplied: a vertex with alpha 0 adds its colour to what lies below, so glowing effects share a
// draw call with ordinary sprites. Meshes stay on the processor: each frame a camera transforms them, joins neighbours
// of one material and hands all to the device at once. What keeps this fast on Mesa's software renderer: BGRA textures,
// linear filter without mipmaps, shaders that only multiply, quads as 0 1 2 2 3 0, and upright quads clipped to the
// view.

#include "engine/base/Asset.h"
#include "engine/base/Math.h"
#include "engine/types/Marks.h"

namespace engine {

// Four bytes, premultiplied.
struct Pixel {
    uint8_t b = 255, g = 255, r = 255, a = 255;
    friend bool operator==(Pixel, Pixel) = default;
};
Pixel Premultiplied(const Color& color);
Pixel operator*(Pixel x, Pixel y);

class Texture : public Asset {
public:
    Texture(int width, int height, bool isTarget = false);
    ~Texture() override;

    static std::unique_ptr<Texture> Decode(std::string bytes);  // PNG, JPEG, or the packed form; else none
    static Handle<Texture> White();                             // 1 x 1

    const int width, height;
    const bool isTarget;  // drawn into by cameras; its pixels are not kept here
    bool repeats = false;

    const std::vector<Pixel>& Pixels() const;  // top row first; none once they have been dropped
    // Changes pixels; the rows go to the device before the next drawing.
    void Change(int firstRow, int rows, const std::function<void(std::vector<Pixel>&)>& change);

    // For large pictures that never change. They come to the device beside the game, or in pieces over some frames, so
    // that no frame has to wait; what shows them is drawn once all has come. Then the pixels are dropped: only stays what
    // is opaque, in steps of 4 pixels.
    void KeepOnlyOpacity();
    bool IsOpaque(Vec2 uv) const;  // shadows are not
    bool comesAtOnce = false;      // never in pieces: it is so small that a frame can wait for it

    std::string EncodePacked() const;
    std::string EncodePng() const;

    // For devices with little memory: pictures of the game's package are that many times halved on their way to the
    // graphics device.
    static inline int skippedLevels = 0;
    static int64_t TotalBytes();    // what all take there
    int64_t BytesOnDevice() const;  // as often halved as it came there; 0 if it is not there

    // For the device.
    const Pixel* Row(int y) const;                                // none if there are no pixels
    std::string TakeFile() { return std::exchange(packed, {}); }  // empty if there are only pixels
    static const Pixel* RowsOf(const std::string& file);
    void Uploaded();
    static std::vector<Handle<Texture>>& Arriving();  // large ones, of which the device does not have all
    bool isArriving = false;
    unsigned deviceId = 0;
    int deviceGeneration = 0;  // of the device that gave the id
    int changedFrom, changedTo;
    bool repeatsOnDevice = false;
    int halvedOnDevice = 0;
    bool IsPacked() const { return isPacked; }

private:
    Texture(int width, int height, std::string packed);
    bool isPacked = false;
    mutable std::vector<Pixel> pixels;
    mutable std::string packed;  // the file, in place of the pixels, until somebody wants to see them
    std::vector<bool> opacity;
};

// What a shader reads by name; names that it does not know are ignored.
struct ShaderValues {
    FIELD() std::map<std::string, float> floats;
    FIELD() std::map<std::string, Vec4> vectors;  // colours too, not premultiplied
    std::map<std::string, Matrix> matrices;
    FIELD() std::map<std::string, Handle<Texture>> textures;
    std::set<std::string> keywords;  // switches, `uniform bool NAME` in the shader

    bool operator==(const ShaderValues&) const = default;
    bool Has(const std::string& name) const {
        return floats.contains(name) || vectors.contains(name) || matrices.contains(name) || textures.contains(name);
    }
    static ShaderValues& Global();  // for all materials that do not say otherwise
};

enum class Blend { Normal, Multiply, Screen, None };

// How a mesh is drawn. Most shaders are the standard one: the texture, tinted by the vertex, by the material's `_Color`
// and faded by its `_Alpha`. Neighbours that use it with the same texture share a draw call, whatever their tints.
//
// Another shader is a file of its own, assets/resources/Shaders/NAME.glsl, with the uniforms that it declares and a
// main function that writes `o` (premultiplied) from `uv`, `colour` and `tex`:
//
//     uniform sampler2D _AlphaTex;
//     void main() { o = texture(tex, uv) * texture(_AlphaTex, uv).g * colour; }
//
// _Time (seconds), _Size (pixels of the target) and _ToWorld (from -1 to 1 on the target) are set for it if it declares
// them. A name without a file is the standard shader.
class ASSET() Material : public DataAsset, public ShaderValues {
public:
    explicit Material(std::string shader = "Unlit/Transparent Colored") : shader(std::move(shader)) {}

    FIELD() std::string shader;
    FIELD() Handle<Texture> texture;
    FIELD() Vec2 textureOffset{0, 0};
    FIELD() Vec2 textureScale{1, 1};
    FIELD() int queue = 3000;
    FIELD() Blend blend = Blend::Normal;

    Pixel Tint(const ShaderValues* block) const;  // of the standard shader
    bool DrawsLike(const Material& other) const;  // apart from the texture
};

// The text of a shader that has a file; none for the standard one.
const std::string* ShaderText(const std::string& name);

struct MeshVertex {
    Vec3 position{0, 0, 0};
    Pixel color;
    Vec2 uv{0, 0};
};

struct Mesh {
    std::vector<MeshVertex> vertices;
    std::vector<uint16_t> indices;

    void Clear() {
        vertices.clear();
        indices.clear();
    }
    // Corners anticlockwise from the lower left, as are the uvs of `area` (y counts from the top of the picture).
    void AddQuad(const Rect& place, const Rect& area, Pixel color, float z = 0);
};

}  // namespace engine
