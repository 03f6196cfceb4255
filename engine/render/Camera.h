#pragma once

// Cameras, and what they draw. A renderer hands out meshes with materials; a camera takes those of the layers it sees,
// puts them in order, transforms them and gives them to the device.
//
// Order inside a camera: the material's queue, sorting layer, sorting order, then distance, far first, then the place
// in the hierarchy, so that what comes later there lies on top.

#include "engine/graphics/Graphics.h"
#include "engine/scene/Object.h"

namespace engine {

struct Submesh {
    const Mesh* mesh;
    Handle<Material> material;
};

class Renderer : public Component {
public:
    FIELD() int sortingLayer = 0;
    FIELD() int sortingOrder = 0;

    virtual void Collect(std::vector<Submesh>& submeshes) = 0;  // in the object's space
    bool IsVisible() const { return isVisible; }                // some camera drew it in the last frame

protected:
    void Enabled() override;
    void Disabled() override;

private:
    friend class Camera;
    friend class RenderLoop;
    bool isVisible = false, wasDrawn = false;
};

// A mesh made by code or by a neighbour on the same object.
class COMPONENT() MeshRenderer : public Renderer {
public:
    Mesh mesh;
    FIELD() Handle<Material> material;
    void Collect(std::vector<Submesh>& submeshes) override { submeshes.push_back({&mesh, material}); }

    Material& OwnMaterial();                            // a copy of the shared one, from the first call on
    float* FindNumber(std::string_view name) override;  // "material._Alpha", "material._Color.a", of its own material

private:
    std::unique_ptr<Material> own;
};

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

    Event<Camera&> Drawn;  // right after it has drawn; handlers may draw into its target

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
    void Submit(std::span<const std::pair<const Submesh*, const Matrix*>> submeshes, bool clears);
};

}  // namespace engine
