/*
 * Computes bounds from collected vertices, gives a renderer a material copy to change by itself,
 * and builds a strip of triangles along a line's points. Bounds come from the same Collect that
 * supplies the meshes for drawing. The submeshes of a line point into its renderer, so their
 * contents hold until the next Collect rebuilds the mesh.
 */
#include "engine/render/Renderer.h"

namespace engine {

Bounds Renderer::WorldBounds() {
    std::vector<Submesh> submeshes;
    Collect(submeshes);
    const Matrix& toWorld = GetTransform().ToWorld();
    // Empty until the first vertex, since a box that began with zeros would take in the world's
    // origin as well.
    std::optional<Bounds> bounds;
    for (auto& submesh : submeshes)
        for (auto& vertex : submesh.mesh->vertices) {
            const Vec3 place((submesh.toWorld ? *submesh.toWorld : toWorld) * Vec4(vertex.position, 1));
            if (bounds)
                bounds->Add(place);
            else
                bounds = Bounds{place, place};
        }
    return bounds.value_or(Bounds{Vec3(toWorld[3]), Vec3(toWorld[3])});
}

Material& MeshRenderer::OwnMaterial() {
    // Copies again if another material has been assigned since the last copy. The copy replaces
    // the shared one in material, so that Collect hands it out.
    if (!own || material != own.get()) {
        own = material ? std::make_unique<Material>(*material) : std::make_unique<Material>();
        material = own.get();
    }
    return *own;
}

float* MeshRenderer::FindNumber(std::string_view name) {
    constexpr std::string_view prefix = "material.", parts = "rgba";
    if (!name.starts_with(prefix)) return nullptr;
    name.remove_prefix(prefix.size());
    const size_t dot = name.find('.');
    if (dot == name.npos) return &OwnMaterial().floats[std::string(name)];
    // Exactly one letter may follow the dot: in "_Color.a" the dot is at 6, the size is 8, and a
    // is part 3. An ending such as ".rgb" gives null before OwnMaterial has made a copy.
    const size_t part = dot + 2 == name.size() ? parts.find(name[dot + 1]) : parts.npos;
    if (part == parts.npos) return nullptr;
    return &OwnMaterial()
                .vectors.try_emplace(std::string(name.substr(0, dot)), 1)
                .first->second[static_cast<int>(part)];
}

void LineRenderer::Collect(std::vector<Submesh>& submeshes) {
    static const Matrix inWorld{1};
    mesh.Clear();
    const Pixel pixel = Premultiplied(color);
    const int count = static_cast<int>(points.size());
    for (int i = 0; count > 1 && i < count; ++i) {
        // Across the middle direction of the two pieces that meet here, so that they join.
        Vec2 along(points[std::min(i + 1, count - 1)] - points[std::max(i - 1, 0)]);
        // Points that coincide have no direction, and normalizing a zero length would give NaN.
        along = glm::length(along) > 0 ? glm::normalize(along) : Vec2(1, 0);
        const float part = i / static_cast<float>(count - 1), half = glm::mix(startWidth, endWidth, part) / 2;
        const Vec3 across(-along.y * half, along.x * half, 0);
        mesh.vertices.push_back({points[i] - across, pixel, {part, 1}});
        mesh.vertices.push_back({points[i] + across, pixel, {part, 0}});
        if (i == 0) continue;
        // Each point has two vertices, so point 1 starts at vertex 2, and the piece leading to it
        // becomes the triangles 0 2 3 and 3 1 0.
        const int last = i * 2;
        for (int index : {last - 2, last, last + 1, last + 1, last - 1, last - 2})
            mesh.indices.push_back(static_cast<uint16_t>(index));
    }
    submeshes.push_back({&mesh, material, &inWorld});
}

}  // namespace engine
