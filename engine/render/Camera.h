#pragma once

// Cameras. Each takes what lies on the layers that it sees, puts it in order, transforms it and gives it to the device.
//
// Order inside a camera: the material's queue, sorting layer, sorting order, then distance, far first, then the place
// in the hierarchy, so that what comes later there lies on top. There is no depth buffer.

#include "engine/scene/Component.h"

namespace engine {

class Material;
class Texture;
struct Mesh;

enum class Clear { Color, DepthOnly, Nothing };

class COMPONENT() ORDER(-100) Camera : public Component {
public:
    FIELD() float depth = 0;  // cameras draw in this order, equal ones by age
    FIELD() int cullingMask = -1;
    FIELD() bool orthographic = true;
    FIELD() float orthographicSize = 5;  // half the height of what is seen
    FIELD() float fieldOfView = 60;
    FIELD() float aspect = 0;  // 0: the target's
    FIELD() float nearPlane = -300, farPlane = 300;
    FIELD() Clear clear = Clear::Color;
    FIELD() Color background{0, 0, 0, 1};
    FIELD() Rect viewport{0, 0, 1, 1};
    FIELD() bool isMain = false;
    Handle<Texture> target;
    std::optional<Matrix> projection;  // in place of what the fields above give
    std::optional<Vec3> sortingAxis;   // distance counts along it, not along the view

    Event<Camera&> Drawing;  // right before it draws; handlers may give it another target
    Event<Camera&> Drawn;    // right after it has drawn; handlers may draw into its target

    static std::vector<Camera*> All();  // the enabled ones, in drawing order
    static Camera* Main();

    Matrix View() const;
    Matrix Projection() const;
    Vec2 TargetSize() const;
    Vec3 WorldToViewport(const Vec3& point) const;  // 0 to 1; z is the distance
    Vec3 ViewportToWorld(const Vec3& point) const;
    Vec3 WorldToScreen(const Vec3& point) const;  // pixels
    Vec3 ScreenToWorld(const Vec3& point) const;
    struct Ray {
        Vec3 origin, direction;
    };
    Ray ScreenRay(Vec2 pixel) const;

    void Draw();  // also done each frame for every enabled camera
    void DrawMesh(const Mesh& mesh, const Material& material, const Matrix& toWorld);  // at once, on top

protected:
    void Enabled() override;
    void Disabled() override;

private:
    struct Part;
    void Submit(std::span<const Part> parts, bool clears);
};

// A target to draw into, lent until the end of the next frame's drawing; equal sizes are used again.
Handle<Texture> FrameTarget(int width, int height);

// Covers all of a target with the material's texture.
void DrawPicture(const Handle<Texture>& target, const Material& material);

}  // namespace engine
