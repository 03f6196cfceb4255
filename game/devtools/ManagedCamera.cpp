/*
 * Computes each frame where a camera stands and what it looks at, from its mode, targets and
 * angles. Apply sets the lens first, then picks a position, direction and up vector for the mode,
 * and MoveTo eases the transform towards them. In Free mode Apply leaves the camera as it is.
 */
#include "game/devtools/ManagedCamera.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/scene/Scene.h"

namespace devtools {

static constexpr float nearest = 0.01f;
static constexpr Vec3 vertical{0, 1, 0};

void McpManagedCamera::Created() {
    if (id.empty()) id = engine::NewUuid().substr(0, 8);
}

void McpManagedCamera::Apply() {
    if (mode == CameraMode::Free) return;
    auto& camera = *GetObject().Get<engine::Camera>();
    camera.orthographic = mode == CameraMode::OrthographicTopDown || (mode == CameraMode::Follow && orthographic);
    camera.orthographicSize = std::max(orthographicSize, nearest);
    camera.fieldOfView = std::clamp(fieldOfView, 1.f, 179.f);

    const float yaw = glm::radians(yawDegrees), pitch = glm::radians(std::clamp(pitchDegrees, -89.f, 89.f));
    const Vec3 ahead{std::sin(yaw), 0, std::cos(yaw)};
    const Vec3 base = followTarget ? followTarget->transform.Position() : center;
    const Vec3 seen = lookAtTarget ? lookAtTarget->transform.Position() : base;
    if (mode == CameraMode::OrthographicTopDown) {
        // Looking straight down is parallel to the vertical, so the yaw direction serves as up and
        // turns the picture.
        MoveTo(base + vertical * std::max(distance, nearest), -vertical, ahead);
    } else if (mode == CameraMode::FixedPerspective) {
        const Vec3 direction = ahead * std::cos(pitch) - vertical * std::sin(pitch);
        // Pitch 45, yaw 0 and distance 10 put the camera about 7.07 above and 7.07 behind base.
        const Vec3 place = base - direction * std::max(distance, nearest);
        MoveTo(place, seen - place, vertical);
    } else if (followTarget) {
        MoveTo(base + followOffset, seen - base - followOffset, vertical);
    }
}

void McpManagedCamera::MoveTo(const Vec3& position, const Vec3& direction, const Vec3& up) {
    constexpr float mostSmoothing = 0.99f;  // with 1 it would never arrive
    // The exponent makes easing independent of the frame rate: smoothing 0.9 leaves 0.9 of the way
    // after a frame of 1/60 s and 0.81 after one of 1/30 s.
    const float left = std::pow(std::clamp(smoothing, 0.f, mostSmoothing), engine::Clock::FrameTime() * 60);
    // Without this case, smoothing 0 in a frame of no length would give pow(0, 0) = 1 and no
    // movement.
    const float part = smoothing > 0 ? 1 - left : 1;
    auto& transform = GetTransform();
    transform.SetPosition(glm::mix(transform.Position(), position, part));
    if (direction == Vec3(0, 0, 0)) return;  // it stands in what it looks at
    const Vec3 ahead = glm::normalize(direction);
    const bool isAlongUp = std::abs(glm::dot(ahead, up)) > 0.9999f;
    const auto rotation = glm::quatLookAtLH(ahead, isAlongUp ? Vec3(0, 0, 1) : up);
    transform.SetRotation(glm::slerp(transform.Rotation(), rotation, part));
}

std::string ListCameras() {
    std::string text;
    for (auto* camera : engine::Scene::FindAll<McpManagedCamera>())
        text += fmt::format("{}  {}\n", camera->id, camera->description);
    return text.empty() ? "There is none." : text;
}

}  // namespace devtools
