#include <GLES3/gl3.h>

#include "engine/base/Log.h"
#include "engine/graphics/Graphics.h"

#ifndef GL_BGRA_EXT
#define GL_BGRA_EXT 0x80E1
#endif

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
void main() {
    colour = vertexColour.bgra;  // as pixels lie in memory
    uv = vertexUv;
    gl_Position = vec4(position, 0.0, 1.0);
}
)";

constexpr const char* fragmentStart = R"(#version 300 es
precision highp float;
in vec4 colour;
in vec2 uv;
out vec4 o;
uniform highp sampler2D tex;
)";

// A draw call may hold at most this many indices to stay on the fast path; a multiple of 6.
constexpr int mostIndices = 1020;

struct ShaderText {
    std::string uniforms, body;
};
std::map<std::string, ShaderText>& Shaders() {
    static std::map<std::string, ShaderText> shaders{
        {"Unlit/Transparent Colored", {"", "o = texture(tex, uv) * colour;"}},
        {"White", {"", "o = texture(tex, uv);"}},
        {"Plain", {"", "o = colour;"}},
    };
    return shaders;
}

struct Program {
    GLuint id = 0;
    std::map<std::string, GLint> uniforms;
    GLint Uniform(const std::string& name) {
        auto [place, isNew] = uniforms.try_emplace(name, -1);
        if (isNew) place->second = glGetUniformLocation(id, name.c_str());
        return place->second;
    }
};

GLuint Compile(GLenum kind, const std::string& text) {
    const GLuint shader = glCreateShader(kind);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint done = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &done);
    if (!done) {
        char log[1000] = "";
        glGetShaderInfoLog(shader, sizeof(log), nullptr, log);
        LogError("A shader does not compile: {}\n{}", log, text);
    }
    return shader;
}

class GlDevice final : public Device {
public:
    GlDevice() {
        glGenVertexArrays(1, &arrays);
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
        WarmUp();
    }

    void Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t> indices,
              std::span<const DrawCall> calls) override {
        for (auto& call : calls) {
            Prepare(call.material->texture);
            for (auto& [_, texture] : call.material->textures) Prepare(texture);
        }
        const Vec2 size = Bind(target.texture);
        const Rect& part = target.viewport;
        glViewport(std::lround(part.x * size.x), std::lround(part.y * size.y), std::lround(part.width * size.x),
                   std::lround(part.height * size.y));
        if (target.clear) {
            const Color& c = *target.clear;
            glClearColor(c.r * c.a, c.g * c.a, c.b * c.a, c.a);
            glClear(GL_COLOR_BUFFER_BIT);
        }
        if (vertices.empty()) return;
        glBufferData(GL_ARRAY_BUFFER, vertices.size_bytes(), vertices.data(), GL_STREAM_DRAW);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, indices.size_bytes(), indices.data(), GL_STREAM_DRAW);
        for (auto& call : calls) DrawOne(call);
    }

    void Free(unsigned textureId) override {
        glDeleteTextures(1, &textureId);
        if (auto found = frames.find(textureId); found != frames.end()) {
            glDeleteFramebuffers(1, &found->second);
            frames.erase(found);
        }
    }

    std::unique_ptr<Texture> ReadScreen() override {
        const Vec2 size = Bind(nullptr);
        auto picture = std::make_unique<Texture>(static_cast<int>(size.x), static_cast<int>(size.y));
        std::vector<Pixel> rows(picture->width * picture->height);
        glReadPixels(0, 0, picture->width, picture->height, GL_BGRA_EXT, GL_UNSIGNED_BYTE, rows.data());
        picture->Change(0, picture->height, [&](auto& pixels) {
            for (int y = 0; y < picture->height; ++y)
                std::copy_n(rows.begin() + (picture->height - 1 - y) * picture->width, picture->width,
                            pixels.begin() + y * picture->width);
            for (auto& pixel : pixels) pixel.a = 255;
        });
        return picture;
    }

private:
    void Prepare(const Handle<Texture>& texture) {
        if (!texture || (texture->deviceId && texture->changedFrom >= texture->changedTo)) return;
        const bool isNew = !texture->deviceId;
        if (isNew) glGenTextures(1, &texture->deviceId);
        glBindTexture(GL_TEXTURE_2D, texture->deviceId);
        if (isNew) {
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
            const GLint wrap = texture->repeats ? GL_REPEAT : GL_CLAMP_TO_EDGE;
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, wrap);
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, wrap);
            glTexImage2D(GL_TEXTURE_2D, 0, GL_BGRA_EXT, texture->width, texture->height, 0, GL_BGRA_EXT,
                         GL_UNSIGNED_BYTE, texture->isTarget ? nullptr : texture->Pixels().data());
        } else if (!texture->isTarget) {
            glTexSubImage2D(GL_TEXTURE_2D, 0, 0, texture->changedFrom, texture->width,
                            texture->changedTo - texture->changedFrom, GL_BGRA_EXT, GL_UNSIGNED_BYTE,
                            texture->Pixels().data() + texture->changedFrom * texture->width);
        }
        texture->changedFrom = texture->height;
        texture->changedTo = 0;
    }

    Vec2 Bind(const Handle<Texture>& target) {
        if (!target) {
            glBindFramebuffer(GL_FRAMEBUFFER, 0);
            return ScreenSize();
        }
        Prepare(target);
        GLuint& frame = frames[target->deviceId];
        if (!frame) {
            glGenFramebuffers(1, &frame);
            glBindFramebuffer(GL_FRAMEBUFFER, frame);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, target->deviceId, 0);
        }
        glBindFramebuffer(GL_FRAMEBUFFER, frame);
        return {target->width, target->height};
    }

    Program& ProgramOf(const std::string& wanted) {
        const std::string& name = Shaders().contains(wanted) ? wanted : "Unlit/Transparent Colored";
        Program& program = programs[name];
        if (program.id) return program;
        const ShaderText& text = Shaders()[name];
        program.id = glCreateProgram();
        glAttachShader(program.id, Compile(GL_VERTEX_SHADER, vertexShader));
        glAttachShader(program.id, Compile(GL_FRAGMENT_SHADER,
                                           fragmentStart + text.uniforms + "\nvoid main() { " + text.body + " }\n"));
        glLinkProgram(program.id);
        return program;
    }

    void DrawOne(const DrawCall& call) {
        const Material& material = *call.material;
        const bool isStandard = !Shaders().contains(material.shader) || material.shader == "Unlit/Transparent Colored";
        Program& program = ProgramOf(!isStandard         ? material.shader
                                     : !material.texture ? "Plain"
                                     : call.isWhite      ? "White"
                                                         : "Unlit/Transparent Colored");
        glUseProgram(program.id);
        glActiveTexture(GL_TEXTURE0);
        if (material.texture) glBindTexture(GL_TEXTURE_2D, material.texture->deviceId);
        for (auto& [name, value] : material.floats) glUniform1f(program.Uniform(name), value);
        for (auto& [name, value] : material.vectors)
            glUniform4f(program.Uniform(name), value.x, value.y, value.z, value.w);
        for (int unit = 1; auto& [name, texture] : material.textures) {
            if (!texture) continue;
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(GL_TEXTURE_2D, texture->deviceId);
            glUniform1i(program.Uniform(name), unit++);
        }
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
        for (int done = 0; done < call.indexCount; done += mostIndices)
            glDrawElements(GL_TRIANGLES, std::min(mostIndices, call.indexCount - done), GL_UNSIGNED_INT,
                           reinterpret_cast<void*>((call.firstIndex + done) * sizeof(uint32_t)));
    }

    // A program costs 30 to 90 ms at its first use: better now than in the middle of a cascade.
    void WarmUp() {
        const ScreenVertex corners[] = {{{-1, -1}, {0, 0, 0, 0}, {0, 0}},
                                        {{-0.99f, -1}, {0, 0, 0, 0}, {1, 0}},
                                        {{-0.99f, -0.99f}, {0, 0, 0, 0}, {1, 1}},
                                        {{-1, -0.99f}, {0, 0, 0, 0}, {0, 1}}};
        const uint32_t indices[] = {0, 1, 2, 2, 3, 0};
        Material textured, plain;
        textured.texture = Texture::White();
        const DrawCall calls[] = {{&textured, 0, 6, true}, {&textured, 0, 6, false}, {&plain, 0, 6, false}};
        Draw({}, corners, indices, calls);
    }

    GLuint arrays = 0, buffers[2] = {0, 0};
    std::map<std::string, Program> programs;
    std::map<unsigned, GLuint> frames;  // framebuffers by texture
};

}  // namespace

std::unique_ptr<Device> MakeGlDevice() { return std::make_unique<GlDevice>(); }

bool AddShader(std::string name, std::string uniforms, std::string body) {
    Shaders()[std::move(name)] = {std::move(uniforms), std::move(body)};
    return true;
}

}  // namespace engine
