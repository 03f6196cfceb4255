#pragma once

// Textures, materials and meshes, and the device that draws them. Nothing here knows scenes or cameras.
//
// Everything is premultiplied: a vertex with alpha 0 adds its colour to what lies below, so glowing effects share a
// draw call with ordinary sprites. Meshes stay on the processor: each frame a camera transforms them, joins neighbours
// of one material and hands all to the device at once. What keeps this fast on Mesa's software renderer: BGRA textures,
// linear filter without mipmaps, shaders that only multiply, quads as 0 1 2 2 3 0, and upright quads clipped to the
// view.

#include "engine/base/Asset.h"
#include "engine/base/Math.h"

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

    static std::unique_ptr<Texture> Decode(std::string_view bytes);  // PNG, or the packed form; none if it is neither
    static Handle<Texture> White();                                  // 1 x 1

    const int width, height;
    const bool isTarget;  // drawn into by cameras; its pixels are not kept here
    bool repeats = false;

    const std::vector<Pixel>& Pixels() const { return pixels; }  // top row first
    // Changes pixels; the rows go to the device before the next drawing.
    void Change(int firstRow, int rows, const std::function<void(std::vector<Pixel>&)>& change);

    std::string EncodePacked() const;
    std::string EncodePng() const;

    // For the device.
    unsigned deviceId = 0;
    int changedFrom, changedTo;

private:
    std::vector<Pixel> pixels;
};

enum class Blend { Normal, Multiply, Screen, None };

// How a mesh is drawn. Equal shader, texture, blend and values let neighbours share a draw call.
class Material : public Asset {
public:
    explicit Material(std::string shader = "Unlit/Transparent Colored") : shader(std::move(shader)) {}

    std::string shader;
    Handle<Texture> texture;
    int queue = 3000;
    Blend blend = Blend::Normal;
    std::map<std::string, float> floats;  // unknown names are ignored
    std::map<std::string, Vec4> vectors;
    std::map<std::string, Handle<Texture>> textures;

    bool DrawsLike(const Material& other) const;
};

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

// What a camera hands over: places in clip space, -1 to 1.
struct ScreenVertex {
    Vec2 position;
    Pixel color;
    Vec2 uv;
};

struct DrawCall {
    const Material* material;
    int firstIndex = 0, indexCount = 0;
    bool isWhite = true;  // no vertex is tinted
    bool isQuads = true;
};

struct Target {
    Handle<Texture> texture;    // none: the window
    Rect viewport{0, 0, 1, 1};  // part of the target
    std::optional<Color> clear;
};

class Device {
public:
    virtual ~Device() = default;
    virtual void Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t> indices,
                      std::span<const DrawCall> calls) = 0;
    virtual void Free(unsigned textureId) = 0;
    virtual std::unique_ptr<Texture> ReadScreen() {
        return nullptr;
    }  // what has been drawn to the window, before it is shown

    static Device* Current();
    static void SetCurrent(std::unique_ptr<Device> device);
    static Vec2 ScreenSize();  // pixels of the window
    static void SetScreenSize(Vec2 size);
};

// Draws with OpenGL ES 3; needs a current context. Also compiles its programs, so that none hitches later.
std::unique_ptr<Device> MakeGlDevice();

// Keeps what it is told to draw, for tests and runs without pictures.
class RecordingDevice : public Device {
public:
    void Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t> indices,
              std::span<const DrawCall> calls) override;
    void Free(unsigned) override {}

    struct Record {
        Target target;
        std::vector<ScreenVertex> vertices;
        std::vector<DrawCall> calls;
    };
    std::vector<Record> records;  // of the last frame; the owner clears it
    bool keeps = true;
};

// A shader of our own: GLSL of a main body that writes `o` from `uv`, `colour` and `tex`; uniforms are declared by it.
// Unknown shader names draw like "Unlit/Transparent Colored".
bool AddShader(std::string name, std::string uniforms, std::string body);

}  // namespace engine
