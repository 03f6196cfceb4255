#include "game/views/Animators.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"

namespace views {

using engine::Clock;

constexpr float turn = 2 * std::numbers::pi_v<float>;

void ScalePulsator::Enabled() {
    originalScale = GetTransform().LocalScale();
    if (randomPhase) randomPhaseInSeconds = engine::GlobalRandom::Float() * turn;
}

void ScalePulsator::Update() {
    const double cycle = 1 / static_cast<double>(speed);
    const bool isShared = timeDomain == TimeDomain::TimeSinceLevelLoaded;
    const auto time = static_cast<float>(std::fmod(isShared ? Clock::SceneTime() : elapsed, cycle));
    elapsed = static_cast<float>(std::fmod(elapsed + Clock::FrameTime(), cycle));
    const float size = std::pow(0.5f + 0.5f * std::sin((time + randomPhaseInSeconds) * speed * turn), power);
    GetTransform().SetLocalScale((Vec3(1) + scaleInfluence * size) * originalScale);
}

void RotationAnimation::Update() {
    const Quaternion step(glm::radians(Vec3(xDegreesPerSecond, yDegreesPerSecond, zDegreesPerSecond)) *
                          Clock::FrameTime());
    if (localSpace) {
        GetTransform().SetLocalRotation(GetTransform().LocalRotation() * step);
    } else {
        GetTransform().SetRotation(GetTransform().Rotation() * step);
    }
}

void StepRotator::Update() {
    zrotate = std::fmod(zrotate + speed * Clock::FrameTime(), 360.f);
    const float step = steps > 0 ? 360.f / static_cast<float>(steps) : 0;
    GetTransform().SetLocalAngles({0, 0, step > 0 ? step * std::nearbyint(zrotate / step) : zrotate});
}

}  // namespace views
