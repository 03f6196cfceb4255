#pragma once

// Over the game's picture: which service it asks, if that is not the build's own (`service.address`).
//
//     const On address = DrawCloudUrl(needs.changedUrl);    // as long as this lives

#include "engine/graphics/Device.h"
#include "engine/render/Overlay.h"
#include "game/backend/CloudRequestRunner.h"

namespace devtools {

inline engine::On DrawCloudUrl(const backend::PersistableCloudUrlCache& addresses) {
    using engine::Overlay;
    if (addresses.GetCloudUrl().empty()) return {};
    return engine::On(Overlay::Drawing, [title = "Current cloud url: " + addresses.GetCloudUrl()] {
        constexpr float height = 16;
        const engine::Vec2 screen = engine::Device::ScreenSize(), size = Overlay::Measure(title, height);
        const engine::Vec2 place{screen.x * 0.05f, screen.y * 0.2f + 10};
        Overlay::Box({place.x, place.y, size.x, size.y}, {0.2f, 0.2f, 0.2f, 0.5f});
        Overlay::Text(place, title, height, {1, 0, 0, 1});
    });
}

}  // namespace devtools
