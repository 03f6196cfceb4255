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
    FIELD() std::string id;  // made up if there is none
    FIELD() std::string description;
    FIELD() CameraMode mode = CameraMode::Free;
    FIELD() Vec3 center{0, 0, 0};        // what it looks at, unless it follows something
    FIELD() float distance = 10;         // from there
    FIELD() float orthographicSize = 5;  // half the height of what is seen
    FIELD() float fieldOfView = 60;      // degrees
    FIELD() bool orthographic = false;   // when it follows; the other modes know by themselves
    FIELD() float pitchDegrees = 45;     // down from the horizon
    FIELD() float yawDegrees = 0;        // around the vertical
    FIELD() engine::Handle<engine::Object> followTarget, lookAtTarget;
    FIELD() Vec3 followOffset{0, 10, -10};
    FIELD() float smoothing = 0;  // the part of the way that is left after a frame

    void Apply();

protected:
    void Created() override;
    void LateUpdate() override { Apply(); }

private:
    void MoveTo(const Vec3& position, const Vec3& direction, const Vec3& up);
};

COMMAND("cameras", "The cameras that place themselves, and what they are for") std::string ListCameras();

}  // namespace devtools
