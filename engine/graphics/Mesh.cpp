/*
 * Reads shader texts, works out a material's tint, decides which materials may share a draw call
 * and appends quads to meshes. DrawsLike asks ShaderText which materials use the standard shader,
 * as only those may differ in their values and still go together. The current device and the
 * screen size are kept here too, as state that the whole program shares.
 */
#include "engine/assets/Resources.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"

namespace engine {

ShaderValues& ShaderValues::Global() {
    static ShaderValues global;
    return global;
}

const std::string* ShaderText(const std::string& name) {
    static std::unordered_map<std::string, std::optional<std::string>> texts;
    // A missing text is remembered like a found one, so a name is not looked up again. Pointers
    // given out stay valid as the map grows, since its elements do not move.
    auto [place, isNew] = texts.try_emplace(name);
    if (isNew) place->second = Resources::ReadFile("Shaders/" + name, ".glsl");
    return place->second ? &*place->second : nullptr;
}

Pixel Material::Tint(const ShaderValues* block) const {
    Pixel tint;
    for (const ShaderValues* values : {block, static_cast<const ShaderValues*>(this)}) {
        if (!values) continue;
        if (auto color = values->vectors.find("_Color"); color != values->vectors.end()) {
            const Vec4& c = color->second;
            tint = tint * Premultiplied({c.x, c.y, c.z, c.w});
        }
        if (auto alpha = values->floats.find("_Alpha"); alpha != values->floats.end())
            tint = tint * Premultiplied({1, 1, 1, alpha->second});
        // A block that sets either value replaces both of the material's: with only `_Alpha` 0.5
        // in the block, the material's own `_Color` does not count.
        if (values == block && (block->vectors.contains("_Color") || block->floats.contains("_Alpha"))) break;
    }
    return tint;
}

bool Material::DrawsLike(const Material& other) const {
    if (this == &other) return true;
    if (blend != other.blend) return false;
    const bool isStandard = !ShaderText(shader);
    if (isStandard != !ShaderText(other.shader)) return false;
    // Other shaders read their values by name, so all of these must be equal, textures and
    // keywords included.
    return isStandard || (shader == other.shader &&
                          static_cast<const ShaderValues&>(*this) == static_cast<const ShaderValues&>(other));
}

void Mesh::AddQuad(const Rect& place, const Rect& area, Pixel color, float z) {
    const auto first = static_cast<uint16_t>(vertices.size());
    vertices.push_back({{place.x, place.y, z}, color, {area.x, area.Top()}});
    vertices.push_back({{place.Right(), place.y, z}, color, {area.Right(), area.Top()}});
    vertices.push_back({{place.Right(), place.Top(), z}, color, {area.Right(), area.y}});
    vertices.push_back({{place.x, place.Top(), z}, color, {area.x, area.y}});
    // With 4 vertices there before, this adds 4 5 6 6 7 4.
    for (int i : {0, 1, 2, 2, 3, 0}) indices.push_back(static_cast<uint16_t>(first + i));
}

namespace {
std::unique_ptr<Device> current;
Vec2 screenSize{720, 1280};
}  // namespace

Device* Device::Current() { return current.get(); }
// The former device is destroyed here, so pointers to it from Current() end with this call.
void Device::SetCurrent(std::unique_ptr<Device> device) { current = std::move(device); }
Vec2 Device::ScreenSize() { return screenSize; }
void Device::SetScreenSize(Vec2 size) { screenSize = size; }

void RecordingDevice::Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t>,
                           std::span<const DrawCall> calls) {
    // The spans only view the caller's memory, so the record takes copies. Indices are not
    // recorded.
    if (keeps) records.push_back({target, {vertices.begin(), vertices.end()}, {calls.begin(), calls.end()}});
}

}  // namespace engine
