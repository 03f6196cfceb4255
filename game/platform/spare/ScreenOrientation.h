#pragma once

// How the screen is held. The game itself looks the same either way, as tall as its window lets it.

#include "engine/graphics/Device.h"

namespace platform {

enum class ScreenOrientation { Portrait = 1, PortraitUpsideDown, LandscapeLeft, LandscapeRight };

inline ScreenOrientation GetOrientation() {
    const engine::Vec2 size = engine::Device::ScreenSize();
    return size.x > size.y ? ScreenOrientation::LandscapeLeft : ScreenOrientation::Portrait;
}
inline ScreenOrientation GetOppositeOrientation(ScreenOrientation now = GetOrientation()) {
    return now >= ScreenOrientation::LandscapeLeft ? ScreenOrientation::Portrait : ScreenOrientation::LandscapeLeft;
}

}  // namespace platform
