/*
 * Draws with OpenGL ES 3: takes vertices, indices and a list of draw calls, and puts them into a
 * texture or the window. Draw goes through DrawNow, which binds the target, clears it and fills
 * the two buffers; then DrawOne picks program, textures and blending for each call. GlTextures
 * brings the pixels over, and its Prepare must come before a texture's id is used. Programs and
 * framebuffers are made at first use and kept. All of it needs a current context on the calling
 * thread.
 */
#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/GlTextures.h"
#include "engine/graphics/PictureFile.h"

namespace engine {

namespace {

// Mesa draws a textured quad on a path of its own, several times as fast, if the shader only multiplies and the colour
// stands before the uv in both stages.
constexpr const char* vertexShader = R"(#version 300 es
layout(location = 0) in vec2 position;
layout(location = 1) in vec4 vertexColour;
layout(location = 2) in vec2 vertexUv;
out vec4 colour;
out vec2 uv;
uniform float upwards;  // -1 for textures, whose first row is the top one
void main() {
    colour = vertexColour.bgra;  // as pixels lie in memory
    uv = vertexUv;
    gl_Position = vec4(position.x, position.y * upwards, 0.0, 1.0);
}
)";

constexpr const char* fragmentStart = R"(#version 300 es
precision highp float;
precision highp sampler2D;
in vec4 colour;
in vec2 uv;
out vec4 o;
uniform sampler2D tex;
#line 1
)";

constexpr const char* tinted = "void main() { o = texture(tex, uv) * colour; }";
constexpr const char* untinted = "void main() { o = texture(tex, uv); }";
constexpr const char* plain = "void main() { o = colour; }";

// A draw call may hold at most this many indices to stay on the fast path; a multiple of 6.
constexpr int mostIndices = 1020;

struct Uniform {
    std::string name;
    GLint place;
    GLenum type;
};
struct Program {
    GLuint id = 0;
    GLint upwards = -1;
    // A uniform's value stays with its program, so what was last set is remembered here. 0 is
    // neither 1 nor -1: the first use sets it.
    float lastUpwards = 0;
    std::vector<Uniform> uniforms;  // of the shader's own text
};

// A shader that fails is logged, with at most 999 characters of the driver's message, and its id
// is returned all the same.
GLuint Compile(GLenum kind, const std::string& text, std::string_view name) {
    const GLuint shader = glCreateShader(kind);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint done = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &done);
    if (!done) {
        char log[1000] = "";
        glGetShaderInfoLog(shader, sizeof(log), nullptr, log);
        LogError("The shader '{}' does not compile: {}", name, log);
    }
    return shader;
}

// The driver compiles a program anew, for 15 to 40 ms, for each blending, kind of target, and for textures whose
// sides are powers of two. So all of them are used once, unseen, one with each of the first drawings: better now
// than in the middle of a cascade.
struct Variant {
    bool isTextured, isWhite, isPowerOfTwo, intoTexture;
    Blend blend = Blend::Normal;
};
// Taken in this order, one for each of the first thirteen drawings into the window. The second,
// for example, draws a tinted 4 by 4 picture into the window with normal blending.
constexpr Variant variants[] = {
    {true, true, false, false},
    {true, false, true, false},
    {true, true, true, false},
    {false, false, true, false},
    {true, false, false, false},
    {true, false, true, true},
    {true, true, true, true},
    {true, false, true, false, Blend::Multiply},
    {true, true, true, false, Blend::Multiply},
    {true, false, true, false, Blend::Screen},
    {true, false, false, true},
    {true, true, false, true},
    {false, false, true, true},
};

class GlDevice final : public Device {
public:
    explicit GlDevice(std::function<void(bool)> useSecond) : textures(std::move(useSecond)) {
        isSoftware = std::string_view(reinterpret_cast<const char*>(glGetString(GL_RENDERER))).contains("llvmpipe");
        glGenVertexArrays(1, &arrays);
        // Stays bound for good, and the two buffers with it: DrawNow fills them without binding
        // them again. The index buffer is part of the vertex array's state, so the array has to be
        // bound first.
        glBindVertexArray(arrays);
        glGenBuffers(2, buffers);
        glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
        for (GLuint i = 0; i < 3; ++i) glEnableVertexAttribArray(i);
        glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, sizeof(ScreenVertex),
                              reinterpret_cast<void*>(offsetof(ScreenVertex, position)));
        glVertexAttribPointer(1, 4, GL_UNSIGNED_BYTE, GL_TRUE, sizeof(ScreenVertex),
                              reinterpret_cast<void*>(offsetof(ScreenVertex, color)));
        glVertexAttribPointer(2, 2, GL_FLOAT, GL_FALSE, sizeof(ScreenVertex),
                              reinterpret_cast<void*>(offsetof(ScreenVertex, uv)));
        glEnable(GL_BLEND);
        glDisable(GL_DEPTH_TEST);
        glDisable(GL_CULL_FACE);
    }

    void Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t> indices,
              std::span<const DrawCall> calls) override {
        // One variant at a time, so that the compiling is spread out. WarmUp calls DrawNow, not
        // Draw, and so does not set off the next one.
        if (!target.texture && warmed < std::size(variants)) WarmUp(variants[warmed++]);
        if (std::exchange(frame, Clock::FrameCount()) != Clock::FrameCount()) textures.BeginFrame();
        // While the window is unseen, only drawings into textures go on, as their result is kept.
        if (target.texture || IsScreenSeen) DrawNow(target, vertices, indices, calls);
    }

    void Free(const Texture& texture) override {
        if (!textures.Has(texture)) return;
        glDeleteTextures(1, &texture.deviceId);
        // The framebuffer has to go with its texture: the driver gives freed ids out again, and a
        // new texture with this id would find the old framebuffer here.
        if (auto found = frames.find(texture.deviceId); found != frames.end()) {
            glDeleteFramebuffers(1, &found->second);
            frames.erase(found);
        }
    }

    // Waits until the driver has drawn everything so far. The window comes in the size that it is
    // drawn in, which is smaller than the screen while ResolutionScale is below 1.
    std::unique_ptr<Texture> Read(const Handle<Texture>& target) override {
        const Vec2 size = Bind(target);
        auto picture = std::make_unique<Texture>(static_cast<int>(size.x), static_cast<int>(size.y));
        std::vector<Pixel> rows(picture->width * picture->height);
        glReadPixels(0, 0, picture->width, picture->height, GL_BGRA_EXT, GL_UNSIGNED_BYTE, rows.data());
        picture->Change(0, picture->height, [&](auto& pixels) {
            // Textures are drawn with the top row first and can be taken as they are. The window
            // starts at the bottom, so its rows are turned: of three, row 0 comes from row 2.
            if (target) return pixels.swap(rows);
            for (int y = 0; y < picture->height; ++y)
                std::copy_n(rows.begin() + (picture->height - 1 - y) * picture->width, picture->width,
                            pixels.begin() + y * picture->width);
            for (auto& pixel : pixels) pixel.a = 255;
        });
        return picture;
    }

    bool TakesPicturesAtOnce() const override { return false; }
    void Finish() override { glFinish(); }

    void Present() override {
        glFlush();  // else what no window shows stays in the driver
        if (!small.frame) return;
        const Vec2 size = ScreenSize();
        // The scissor test would cut this copy, too; DrawNow leaves it switched off.
        glBindFramebuffer(GL_READ_FRAMEBUFFER, small.frame);
        glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
        glBlitFramebuffer(0, 0, small.width, small.height, 0, 0, static_cast<int>(size.x), static_cast<int>(size.y),
                          GL_COLOR_BUFFER_BIT, GL_LINEAR);
    }

    Facts GetFacts() const override {
        Facts facts{.name = reinterpret_cast<const char*>(glGetString(GL_RENDERER))};
        GLint count = 0;
        glGetIntegerv(GL_MAX_TEXTURE_SIZE, &facts.largestTexture);
        glGetIntegerv(GL_MAX_DRAW_BUFFERS, &facts.renderTargets);
        glGetIntegerv(GL_NUM_EXTENSIONS, &count);
        for (GLint i = 0; i < count; ++i)
            facts.extensions.emplace_back(reinterpret_cast<const char*>(glGetStringi(GL_EXTENSIONS, i)));
        return facts;
    }

private:
    // In place of the window, while its picture is drawn smaller.
    struct Small {
        // 0 is the window's own framebuffer, so BindWindow can bind small.frame whether there is a
        // smaller one or not.
        GLuint frame = 0, colour = 0;
        int width = 0, height = 0;
    };
    Vec2 BindWindow() {
        const bool isSmaller = ResolutionScale < 1;
        // Rounded down, but at least 1, since a side of 0 gives no usable framebuffer. A screen of
        // 1281 by 721 at 0.5 is drawn as 640 by 360.
        const Vec2 size = isSmaller ? glm::max(glm::floor(ScreenSize() * ResolutionScale), 1.f) : ScreenSize();
        isSmaller ? MakeSmall(static_cast<int>(size.x), static_cast<int>(size.y)) : RemoveSmall();
        glBindFramebuffer(GL_FRAMEBUFFER, small.frame);
        return size;
    }
    void MakeSmall(int width, int height) {
        if (small.width == width && small.height == height) return;
        RemoveSmall();
        small = {.width = width, .height = height};
        glGenRenderbuffers(1, &small.colour);
        glBindRenderbuffer(GL_RENDERBUFFER, small.colour);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGBA8, width, height);
        glGenFramebuffers(1, &small.frame);
        glBindFramebuffer(GL_FRAMEBUFFER, small.frame);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER, small.colour);
    }
    void RemoveSmall() {
        if (!small.frame) return;
        glDeleteFramebuffers(1, &small.frame);
        glDeleteRenderbuffers(1, &small.colour);
        small = {};
    }

    void DrawNow(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t> indices,
                 std::span<const DrawCall> calls) {
        const Vec2 size = Bind(target.texture);
        const Rect& view = target.viewport;
        // In whole pixels; a texture's first row is the top one.
        auto set = [&](auto function, const Rect& part) {
            // Rects count y from the bottom. The lowest quarter, whose Top() is 0.25, starts at
            // row 0 of a window 100 high, but at row 75 of such a texture.
            const float y = target.texture ? 1 - part.Top() : part.y;
            function(std::lround(part.x * size.x), std::lround(y * size.y), std::lround(part.width * size.x),
                     std::lround(part.height * size.y));
        };
        // Remembers the last cut to spare the driver equal ones. It starts out as none, so the
        // scissor test must be off whenever DrawNow begins, and each way out has to leave it off.
        auto cutAt = [&, last = std::optional<Rect>()](const std::optional<Rect>& part) mutable {
            if (std::exchange(last, part) == part) return;
            part ? glEnable(GL_SCISSOR_TEST) : glDisable(GL_SCISSOR_TEST);
            if (part) set(glScissor, *part);
        };
        set(glViewport, view);
        if (target.clear) {
            // glClear ignores the viewport and heeds the scissor, so a view that is not the whole
            // target is cut out first.
            if (view != Rect{0, 0, 1, 1}) cutAt(view);
            const Color& c = *target.clear;
            glClearColor(c.r * c.a, c.g * c.a, c.b * c.a, c.a);
            glClear(GL_COLOR_BUFFER_BIT);
            cutAt(std::nullopt);
        }
        if (calls.empty()) return;
        // New storage each time, so the driver need not wait until earlier drawings have read the
        // old one.
        glBufferData(GL_ARRAY_BUFFER, vertices.size_bytes(), vertices.data(), GL_STREAM_DRAW);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, indices.size_bytes(), indices.data(), GL_STREAM_DRAW);
        // The software renderer takes a whole tile of the screen off its fast path if anything in it is not upright, so
        // the two kinds are drawn apart. Each flush costs a little, hence the limit.
        int flushes = isSoftware ? 8 : 0;
        for (size_t i = 0; i < calls.size(); ++i) {
            // A flush where the kind changes: upright, upright, turned, upright gives two, before
            // the third and the fourth. What comes before the first call counts as upright. Once
            // the eight are spent, drawing goes on without.
            if (calls[i].isUpright != (i > 0 ? calls[i - 1].isUpright : true) && flushes-- > 0) glFlush();
            const auto& crop = calls[i].crop;
            // A crop runs from -1 to 1 within the viewport. With x -0.5 and width 1 it starts at a
            // quarter of the view and is half as wide.
            cutAt(crop ? std::optional(Rect{view.x + (crop->x + 1) / 2 * view.width,
                                            view.y + (crop->y + 1) / 2 * view.height, crop->width / 2 * view.width,
                                            crop->height / 2 * view.height})
                       : std::nullopt);
            DrawOne(calls[i], target);
        }
        cutAt(std::nullopt);
        if (!calls.back().isUpright && flushes > 0) glFlush();
    }

    Vec2 Bind(const Handle<Texture>& target) {
        if (!target) return BindWindow();
        // Prepare first: it makes the texture's id, which is the key. A new key gives 0, so the
        // framebuffer is built at the first use only.
        GLuint& frame = frames[textures.Prepare(*target)];
        if (!frame) {
            glGenFramebuffers(1, &frame);
            glBindFramebuffer(GL_FRAMEBUFFER, frame);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target->deviceId, 0);
        }
        glBindFramebuffer(GL_FRAMEBUFFER, frame);
        return {target->width, target->height};
    }

    // Found by name alone: the text counts only when the name is new.
    Program& ProgramOf(const std::string& name, const std::string& text) {
        Program& program = programs[name];
        if (program.id) return program;
        program.id = glCreateProgram();
        const GLuint shaders[] = {Compile(GL_VERTEX_SHADER, vertexShader, name),
                                  Compile(GL_FRAGMENT_SHADER, fragmentStart + text, name)};
        for (const GLuint shader : shaders) glAttachShader(program.id, shader);
        glLinkProgram(program.id);
        for (const GLuint shader : shaders) glDetachShader(program.id, shader), glDeleteShader(shader);
        glReleaseShaderCompiler();  // some megabytes; it comes back for the next one
        GLint count = 0;
        glGetProgramiv(program.id, GL_ACTIVE_UNIFORMS, &count);
        for (GLint i = 0; i < count; ++i) {
            char label[200] = "";
            GLint size = 0;
            GLenum type = 0;
            glGetActiveUniform(program.id, i, sizeof(label), nullptr, &size, &type, label);
            // These two are set by DrawOne; the rest is left to SetUniforms. The driver lists only
            // uniforms that the shader really uses.
            if (std::string_view(label) != "tex" && std::string_view(label) != "upwards")
                program.uniforms.push_back({label, glGetUniformLocation(program.id, label), type});
        }
        program.upwards = glGetUniformLocation(program.id, "upwards");
        return program;
    }

    // A value of the block, the material, or all materials; zero if nobody gives one.
    template <class V>
    static const V* Find(const DrawCall& call, std::map<std::string, V> ShaderValues::* kind, const std::string& name) {
        const ShaderValues* all[] = {call.block, call.material, &ShaderValues::Global()};
        for (const ShaderValues* values : all) {
            if (!values) continue;
            if (auto found = (values->*kind).find(name); found != (values->*kind).end()) return &found->second;
        }
        return nullptr;
    }

    // Goes by the types that the linked program reports, not by what the material holds: a value
    // of another kind under the same name is not found. The program must be in use already, since
    // glUniform writes to the current one.
    void SetUniforms(const Program& program, const DrawCall& call, const Target& target) {
        // Unit 0 belongs to tex.
        int unit = 1;
        for (const Uniform& uniform : program.uniforms) {
            switch (uniform.type) {
                case GL_FLOAT: {
                    auto* value = Find(call, &ShaderValues::floats, uniform.name);
                    glUniform1f(uniform.place, value                     ? *value
                                               : uniform.name == "_Time" ? static_cast<float>(Clock::Time())
                                                                         : 0);
                    break;
                }
                case GL_BOOL: {
                    const bool isOn = call.material->keywords.contains(uniform.name) ||
                                      ShaderValues::Global().keywords.contains(uniform.name);
                    glUniform1i(uniform.place, isOn);
                    break;
                }
                case GL_SAMPLER_2D: {
                    auto* texture = Find(call, &ShaderValues::textures, uniform.name);
                    // Before glActiveTexture, because Prepare may upload and then makes unit 0 the
                    // active one. White stands in for a missing texture: multiplying by it changes
                    // nothing.
                    const GLuint id = textures.Prepare(texture && *texture ? **texture : *Texture::White());
                    glActiveTexture(GL_TEXTURE0 + unit);
                    glBindTexture(GL_TEXTURE_2D, id);
                    glUniform1i(uniform.place, unit++);
                    break;
                }
                case GL_FLOAT_MAT4: {
                    auto* value = Find(call, &ShaderValues::matrices, uniform.name);
                    const Matrix& matrix = value ? *value : target.toWorld;
                    glUniformMatrix4fv(uniform.place, 1, GL_FALSE, &matrix[0][0]);
                    break;
                }
                default: {
                    auto* value = Find(call, &ShaderValues::vectors, uniform.name);
                    Vec4 v = value ? *value : Vec4(0);
                    // _Size is the target's size in pixels unless somebody gives one; other
                    // missing vectors are zero.
                    if (!value && uniform.name == "_Size")
                        v = target.texture ? Vec4(target.texture->width, target.texture->height, 0, 0)
                                           : Vec4(ScreenSize() * ResolutionScale, 0, 0);
                    if (uniform.type == GL_FLOAT_VEC2) glUniform2f(uniform.place, v.x, v.y);
                    if (uniform.type == GL_FLOAT_VEC3) glUniform3f(uniform.place, v.x, v.y, v.z);
                    if (uniform.type == GL_FLOAT_VEC4) glUniform4f(uniform.place, v.x, v.y, v.z, v.w);
                }
            }
        }
    }

    void DrawOne(const DrawCall& call, const Target& target) {
        if (call.texture && !IsPictureThere(*call.texture)) return;
        const Material& material = *call.material;
        const std::string* text = ShaderText(material.shader);
        Program& program = text            ? ProgramOf(material.shader, *text)
                           : !call.texture ? ProgramOf("plain", plain)
                           : call.isWhite  ? ProgramOf("untinted", untinted)
                                           : ProgramOf("tinted", tinted);
        glUseProgram(program.id);
        const float upwards = target.texture ? -1 : 1;
        if (std::exchange(program.lastUpwards, upwards) != upwards) glUniform1f(program.upwards, upwards);
        if (text) SetUniforms(program, call, target);
        // After SetUniforms, whose Prepare may have left another texture in unit 0. A shader with
        // its own text gets white if the call has no texture.
        if (text || call.texture) {
            const GLuint id = textures.Prepare(call.texture ? *call.texture : *Texture::White());
            glActiveTexture(GL_TEXTURE0);
            glBindTexture(GL_TEXTURE_2D, id);
        }
        // Colours come multiplied by alpha. Normal puts half-covering red, 0.5 0 0 0.5, over white
        // as 1 0.5 0.5. Multiply keeps the ground where alpha is 0 and gives the product where it
        // is 1. Screen makes 0.75 of 0.5 on 0.5.
        switch (material.blend) {
            case Blend::Normal:
                glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
                break;
            case Blend::Multiply:
                glBlendFunc(GL_DST_COLOR, GL_ONE_MINUS_SRC_ALPHA);
                break;
            case Blend::Screen:
                glBlendFunc(GL_ONE, GL_ONE_MINUS_SRC_COLOR);
                break;
            case Blend::None:
                glBlendFunc(GL_ONE, GL_ZERO);
                break;
        }
        // Upright calls go out in portions: 2400 indices as 1020, 1020 and 360. The portions end
        // between quads, so none is torn. Others go out whole.
        const int most = call.isUpright ? mostIndices : call.indexCount;
        for (int done = 0; done < call.indexCount; done += most)
            glDrawElements(GL_TRIANGLES, std::min(most, call.indexCount - done), GL_UNSIGNED_INT,
                           reinterpret_cast<void*>((call.firstIndex + done) * sizeof(uint32_t)));
    }

    // Draws a tiny square in the lower left corner whose pixels come out as 0 in every part. In
    // normal, multiply and screen blending that leaves the target as it was, while the driver
    // still has to build the program.
    void WarmUp(const Variant& variant) {
        const Pixel tint = variant.isWhite ? Pixel() : Pixel{0, 0, 0, 0};
        const ScreenVertex corners[] = {{{-1, -1}, tint, {0, 0}},
                                        {{-0.99f, -1}, tint, {1, 0}},
                                        {{-0.99f, -0.99f}, tint, {1, 1}},
                                        {{-1, -0.99f}, tint, {0, 1}}};
        const uint32_t indices[] = {0, 1, 2, 2, 3, 0};
        const int side = variant.isPowerOfTwo ? 4 : 5;
        Texture picture(side, side), into(64, 64, true);
        picture.Change(0, side, [](auto& pixels) { std::ranges::fill(pixels, Pixel{0, 0, 0, 0}); });
        Material material;
        material.blend = variant.blend;
        const DrawCall call{&material, nullptr, variant.isTextured ? &picture : nullptr, 0, 6, variant.isWhite, true};
        DrawNow({.texture = variant.intoTexture ? Handle<Texture>(into) : nullptr}, corners, indices, {&call, 1});
    }

    Small small;
    GlTextures textures;
    bool isSoftware = false;
    size_t warmed = 0;
    int frame = -1;
    GLuint arrays = 0, buffers[2] = {0, 0};
    std::map<std::string, Program> programs;
    std::map<unsigned, GLuint> frames;  // framebuffers by texture
};

}  // namespace

// The context must be current before this is called, since the constructor already talks to the
// driver. With a useSecond, arriving pictures can come over on another thread with a second
// context; without it, they come in pieces on this one.
std::unique_ptr<Device> MakeGlDevice(std::function<void(bool)> useSecond) {
    return std::make_unique<GlDevice>(std::move(useSecond));
}

}  // namespace engine
