#pragma once

// A camera that places itself, for whoever looks at a scene from outside: it is known by an id, and says what it is for.
//
//     object Above +Camera +McpManagedCamera id=above mode=OrthographicTopDown center=[0,0,40] distance=50
//
//     garden --ask cameras                          # which there are

#include "engine/render/Camera.h"

namespace devtools {

using engine::Vec3;

enum class CameraMode { Free, OrthographicTopDown, FixedPerspective, Follow };

class COMPONENT() REQUIRES(engine::Camera) McpManagedCamera : public engine::Component {
public:
    FIELD() std::string id;           // Stable identifier to address this camera. Auto-assigned if empty.
    FIELD() std::string description;  // Free-form, so that who looks knows what this camera is for.
    FIELD() CameraMode mode = CameraMode::Free;
    FIELD() Vec3 center{0, 0, 0};        // World point the camera is centered on / looking at.
    FIELD() float distance = 10;         // OrthographicTopDown: height above center. FixedPerspective: from it.
    FIELD() float orthographicSize = 5;  // Half-height of the orthographic projection.
    FIELD() float fieldOfView = 60;      // Field of view for perspective modes.
    FIELD() bool orthographic = false;   // Follow mode only; other modes set this implicitly.
    FIELD() float pitchDegrees = 45;     // Degrees down from horizontal, -89 to 89. 0 = horizon.
    FIELD() float yawDegrees = 0;        // Degrees around the vertical.
    FIELD() engine::Handle<engine::Object> followTarget, lookAtTarget;
    FIELD() Vec3 followOffset{0, 10, -10};
    FIELD() float smoothing = 0;  // Damping factor, up to 0.99 (0 = snap, 1 = very smooth).

    void Apply();

protected:
    void Created() override;
    void LateUpdate() override { Apply(); }

private:
    void MoveTo(const Vec3& position, const Vec3& direction, const Vec3& up);
};

COMMAND("cameras", "The cameras that place themselves, and what they are for") std::string ListCameras();

}  // namespace devtools
