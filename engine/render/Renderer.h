#pragma once

// What cameras draw: components that hand out meshes with materials, in the space of their object if they don't say
// otherwise.

#include "engine/graphics/Graphics.h"
#include "engine/scene/Object.h"

namespace engine {

struct Submesh {
    const Mesh* mesh;
    Handle<Material> material;
    const Matrix* toWorld = nullptr;  // in place of the object's, for what does not move with it
};

struct Bounds {
    Vec3 min{0, 0, 0}, max{0, 0, 0};
    Vec3 Size() const { return max - min; }
    Vec3 Center() const { return (min + max) / 2.f; }
    void Add(const Vec3& point) { min = glm::min(min, point), max = glm::max(max, point); }
};

class Renderer : public Component {
public:
    FIELD() int sortingLayer = 0;
    FIELD() int sortingOrder = 0;
    std::optional<float> sortingDistance;  // along the camera's sorting axis, in place of its object's
    std::optional<ShaderValues> block;  // hold over the material's, for this renderer alone; "_MainTex" is its texture

    virtual void Collect(std::vector<Submesh>& submeshes) = 0;
    bool IsVisible() const { return isVisible; }  // some camera drew it in the last frame
    Bounds WorldBounds();                         // its object's place if it has no mesh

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

// A line through points of the world, whatever the place of its object.
class COMPONENT() LineRenderer : public Renderer {
public:
    FIELD() Handle<Material> material;
    FIELD() float startWidth = 1;
    FIELD() float endWidth = 1;
    FIELD() Color color;
    std::vector<Vec3> points;
    void Collect(std::vector<Submesh>& submeshes) override;

private:
    Mesh mesh;
};

}  // namespace engine
