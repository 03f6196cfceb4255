/*
 * Turns wheels about their z axis by the way their cart has gone since the last frame, averaged
 * over up to five frames.
 */
#include "game/map/SpinningWheels.h"

#include "engine/scene/Object.h"

namespace map {

void SpinningWheels::Update() {
    constexpr size_t most = 5;
    const auto& cart = movementTransform ? movementTransform->transform : GetTransform();
    // The first frame has no earlier place, so it counts as no way.
    const Vec3 now = cart.Position(), way = now - before.value_or(now);
    before = now;
    samples.push_back(glm::length(way) * (way.x < 0 ? -1.f : 1.f));
    if (samples.size() > most) samples.pop_front();
    const float mean = std::accumulate(samples.begin(), samples.end(), 0.f) / static_cast<float>(samples.size());
    // Way over radius is the angle in radians: 5 units to the right at radius 20 give -14.3
    // degrees.
    const float turn = -glm::degrees(mean / radius) * movementToRotationSpeedRatio;
    if (turn != 0)
        for (auto& wheel : wheels)
            if (wheel)
                wheel->transform.SetLocalRotation(wheel->transform.LocalRotation() * engine::FromAngles({0, 0, turn}));
}

}  // namespace map
