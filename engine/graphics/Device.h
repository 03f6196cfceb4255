#pragma once

// What draws meshes on the screen or into textures, and how large that screen is.

#include "engine/graphics/Graphics.h"

namespace engine {

// What a camera hands over: places in clip space, -1 to 1.
struct ScreenVertex {
    Vec2 position;
    Pixel color;
    Vec2 uv;
};

struct DrawCall {
    const Material* material;
    const ShaderValues* block;  // hold over the material's; may be none
    Texture* texture;           // the material's, or the block's; may be none
    int firstIndex = 0, indexCount = 0;
    bool isWhite = true;       // no vertex is tinted
    bool isUpright = false;    // only quads whose sides are those of the screen
    std::optional<Rect> crop;  // in clip space: nothing is drawn beyond it
};

struct Target {
    Handle<Texture> texture;    // none: the window
    Rect viewport{0, 0, 1, 1};  // part of the target
    std::optional<Color> clear;
    Matrix toWorld{1};  // from -1 to 1 on the target
};

class Device {
public:
    virtual ~Device() = default;
    virtual void Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t> indices,
                      std::span<const DrawCall> calls) = 0;
    virtual void Free(const Texture& texture) = 0;
    // What has been drawn into a target, or to the window before it is shown.
    virtual std::unique_ptr<Texture> Read(const Handle<Texture>& /*target*/) { return nullptr; }
    std::unique_ptr<Texture> ReadScreen() { return Read(nullptr); }
    virtual bool TakesPicturesAtOnce() const { return true; }  // else large ones are on their way for some frames
    virtual void Finish() {}                                   // waits until all is drawn; for measuring
    virtual void Present() {}                                  // the frame is whole, and will be shown

    struct Facts {
        std::string name;
        int largestTexture = 2048, renderTargets = 1;
        std::vector<std::string> extensions;  // "GL_KHR_texture_compression_astc_ldr"
    };
    virtual Facts GetFacts() const { return {.name = "none"}; }

    static Device* Current();
    static void SetCurrent(std::unique_ptr<Device> device);
    static Vec2 ScreenSize();  // pixels of the window
    static void SetScreenSize(Vec2 size);
    static inline float ResolutionScale = 1;  // less: the window's picture is drawn smaller, and stretched
    static inline bool IsScreenSeen = true;   // else what goes to the window need not be drawn
};

// Draws with OpenGL ES 3; needs a current context. Also compiles its programs, so that none hitches later. With a second
// context, which shares its textures, large ones are made on another thread: `useSecond` makes that one current where it is
// called, or none.
std::unique_ptr<Device> MakeGlDevice(std::function<void(bool)> useSecond = {});

// Keeps what it is told to draw, for tests and runs without pictures.
class RecordingDevice : public Device {
public:
    void Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t> indices,
              std::span<const DrawCall> calls) override;
    void Free(const Texture&) override {}

    struct Record {
        Target target;
        std::vector<ScreenVertex> vertices;
        std::vector<DrawCall> calls;
    };
    std::vector<Record> records;  // of the last frame; the owner clears it
    bool keeps = true;
};

}  // namespace engine
