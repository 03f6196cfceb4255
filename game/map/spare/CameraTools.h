#pragma once

// For tools that want to look at a part of the map.
//
//     if (auto* camera = GetMapCamera()) FocusBounds(*camera, place.Bounds());

#include "engine/scene/Scene.h"
#include "game/map/MapCamera.h"

namespace map {

inline MapCamera* GetMapCamera() { return engine::Scene::FindFirst<MapCamera>(); }  // or none

inline void FocusBounds(MapCamera& camera, const engine::Bounds& bounds) {
    const auto atItsEnd = engine::Curve::Constant(1);
    Fiber look(camera.AnimateToBounds(bounds, 1, atItsEnd, atItsEnd), FiberBucket::Manual);
    look.Step();
}

}  // namespace map
