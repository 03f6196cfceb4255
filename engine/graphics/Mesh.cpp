#include "engine/graphics/Graphics.h"

namespace engine {

bool Material::DrawsLike(const Material& other) const {
    return this == &other || (texture == other.texture && blend == other.blend && shader == other.shader &&
                              floats == other.floats && vectors == other.vectors && textures == other.textures);
}

void Mesh::AddQuad(const Rect& place, const Rect& area, Pixel color, float z) {
    const auto first = static_cast<uint16_t>(vertices.size());
    vertices.push_back({{place.x, place.y, z}, color, {area.x, area.Top()}});
    vertices.push_back({{place.Right(), place.y, z}, color, {area.Right(), area.Top()}});
    vertices.push_back({{place.Right(), place.Top(), z}, color, {area.Right(), area.y}});
    vertices.push_back({{place.x, place.Top(), z}, color, {area.x, area.y}});
    for (int i : {0, 1, 2, 2, 3, 0}) indices.push_back(static_cast<uint16_t>(first + i));
}

namespace {
std::unique_ptr<Device> current;
Vec2 screenSize{720, 1280};
}  // namespace

Device* Device::Current() { return current.get(); }
void Device::SetCurrent(std::unique_ptr<Device> device) { current = std::move(device); }
Vec2 Device::ScreenSize() { return screenSize; }
void Device::SetScreenSize(Vec2 size) { screenSize = size; }

void RecordingDevice::Draw(const Target& target, std::span<const ScreenVertex> vertices, std::span<const uint32_t>,
                           std::span<const DrawCall> calls) {
    if (keeps) records.push_back({target, {vertices.begin(), vertices.end()}, {calls.begin(), calls.end()}});
}

}  // namespace engine
