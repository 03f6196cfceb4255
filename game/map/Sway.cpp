/*
 * Moves a picture's offset, width and glow in sine waves around the offset and scale it had when
 * it was created.
 */
#include "game/map/Sway.h"

#include "engine/base/Clock.h"

namespace map {

void MapSway::Created() {
    middle = GetObject().Get<MapProjectedImage>()->offset;
    scale = GetTransform().LocalScale();
}

void MapSway::Update() {
    auto& image = *GetObject().Get<MapProjectedImage>();
    if (!image.IsVisible()) return;
    constexpr float wingBeat = 0.22f;  // seconds
    // Shifts the waves by 0 to 96 seconds, depending on the object's id.
    const double time = engine::Clock::Time() + static_cast<double>(GetObject().id % 97);
    auto wave = [&](float period) { return static_cast<float>(std::sin(time * 2 * std::numbers::pi / period)); };
    // Two rounds of unequal length: the way never quite repeats.
    image.offset = middle + way * Vec2(wave(seconds), wave(seconds / 1.7f));
    image.FieldsChanged();
    // The factor goes from 1 down to 1 - flap: with 0.5 the width swings between whole and half.
    if (flap > 0)
        GetTransform().SetLocalScale({scale.x * (1 - flap * (0.5f + 0.5f * wave(wingBeat))), scale.y, scale.z});
    // The weights 0.3 and 0.2 add up to 0.5, so the glow stays between 0 and flicker.
    if (flicker > 0) image.SetGlow(flicker * (0.5f + 0.3f * wave(0.9f) + 0.2f * wave(0.37f)));
}

}  // namespace map
