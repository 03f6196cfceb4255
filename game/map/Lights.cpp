#include "game/map/Lights.h"

#include <glm/gtc/matrix_transform.hpp>

#include "game/map/Definitions.h"
#include "game/map/Map.h"
#include "game/map/Pictures.h"

namespace map {

void MapLightQuad::Collect(std::vector<engine::Submesh>& submeshes) {
    if (!lightTexture || radius <= 0) return;
    engine::Pixel pixel = Premultiplied(color);
    const bool isLight = GetObject().layer == MapLightingSetup::LightingLayer;
    if (!isLight) pixel.a = 0;  // added to the map
    mesh.Clear();
    mesh.AddQuad({-radius, -radius, radius * 2, radius * 2}, {0, 0, 1, 1}, pixel);
    material.texture = lightTexture;
    material.blend = isLight ? engine::Blend::Screen : engine::Blend::Normal;
    auto& transform = GetTransform();
    toWorld = transform.ToWorld();
    if (cameraAlignment)
        toWorld = glm::scale(
            glm::translate(engine::Matrix(1), transform.Position()) * glm::mat4_cast(ClientGameSetup::Get().Rotation()),
            transform.Scale());
    submeshes.push_back({&mesh, material, &toWorld});
}

int MapSetLightLayer::GetLayer() const {
    if (!isAdditiveLight) return MapLightingSetup::LightingLayer;
    return MapLightingSetup::Get().CurrentLod().additiveLightingEnabled ? MapLightingSetup::LightingAdditiveLayer
                                                                        : Map::Layer;  // dimmed with the map
}

void MapSetLightLayer::Started() {
    const int layer = GetLayer();
    GetObject().SetLayerBelow(layer);
    if (layer != Map::Layer) return;
    const int above = GetSortingLayer(MapZLayer::Overlay, false);  // else a lamp would hide its own glow
    for (auto* renderer : GetObject().FindAllBelow<engine::Renderer>(engine::Inactive::Include))
        renderer->sortingLayer = std::max(renderer->sortingLayer, above);
}

void DayCycle::Enabled() {
    changed = On{MapLighting::OnDarknessChanged, [this] { Refresh(); }};
    Refresh();
}

float DayCycle::Alpha() const {
    const auto& cycles = DayCycleSetup::Get();
    const auto& cycle = cycleMode == CycleMode::Custom              ? customCycle
                        : cycleMode == CycleMode::OnByDayOffByNight ? cycles.onByDayOffByNight
                                                                    : cycles.offByDayOnByNight;
    const Color color = cycle.Evaluate(MapLighting::Darkness());
    return 0.299f * color.r + 0.587f * color.g + 0.114f * color.b;
}

void DayCycle::Refresh() {
    const float alpha = Alpha();
    for (auto* renderer : GetObject().FindAllBelow<engine::Renderer>()) {
        renderer->SetEnabled(alpha > 0);
        if (!renderer->block) renderer->block.emplace();
        if (shaderPropertyName.contains("_Color"))
            renderer->block->vectors.try_emplace(shaderPropertyName, 1, 1, 1, 1).first->second.w = alpha;
        else
            renderer->block->floats[shaderPropertyName] = alpha;
    }
}

}  // namespace map
