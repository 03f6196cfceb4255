#include "engine/render/Camera.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"

namespace engine {

namespace {
std::vector<Renderer*> renderers;
std::vector<Camera*> cameras;
}  // namespace

void Renderer::Enabled() { renderers.push_back(this); }
void Renderer::Disabled() {
    std::erase(renderers, this);
    if (std::exchange(isVisible, false))
        for (auto& component : GetObject().Components()) component->VisibilityChanged(false);
}

void Camera::Enabled() { cameras.push_back(this); }
void Camera::Disabled() { std::erase(cameras, this); }

std::vector<Camera*> Camera::All() {
    auto sorted = cameras;
    std::ranges::stable_sort(sorted, {}, [](auto* camera) { return std::pair(camera->depth, camera->GetObject().id); });
    return sorted;
}

Camera* Camera::Main() {
    for (auto* camera : All())
        if (camera->isMain) return camera;
    return nullptr;
}

Vec2 Camera::TargetSize() const { return target ? Vec2(target->width, target->height) : Device::ScreenSize(); }

Matrix Camera::View() const {
    // Only place and rotation count: a camera's scale does not stretch what it sees.
    const Matrix place =
        glm::translate(Matrix(1), GetTransform().Position()) * glm::mat4_cast(GetTransform().Rotation());
    return glm::inverse(place);
}

Matrix Camera::Projection() const {
    const Vec2 size = TargetSize() * Vec2(viewport.width, viewport.height);
    const float ratio = aspect > 0 ? aspect : size.y > 0 ? size.x / size.y : 1;
    const float halfHeight = std::max(orthographicSize, 1e-6f);
    return orthographic
               ? glm::orthoLH_ZO(-halfHeight * ratio, halfHeight * ratio, -halfHeight, halfHeight, nearPlane, farPlane)
               : glm::perspectiveLH_ZO(glm::radians(fieldOfView), ratio, std::max(nearPlane, 0.01f), farPlane);
}

Vec3 Camera::WorldToViewport(const Vec3& point) const {
    const Vec4 seen = View() * Vec4(point, 1), clip = Projection() * seen;
    return {clip.x / clip.w / 2 + 0.5f, clip.y / clip.w / 2 + 0.5f, seen.z};
}

Vec3 Camera::ViewportToWorld(const Vec3& point) const {
    const Matrix projection = Projection();
    const Vec4 ahead = projection * Vec4(0, 0, point.z, 1);
    const Vec4 clip(Vec2(point.x * 2 - 1, point.y * 2 - 1) * ahead.w, ahead.z, ahead.w);
    return Vec3(glm::inverse(projection * View()) * clip);
}

Vec3 Camera::WorldToScreen(const Vec3& point) const {
    const Vec3 seen = WorldToViewport(point);
    const Vec2 size = TargetSize();
    return {(viewport.x + seen.x * viewport.width) * size.x, (viewport.y + seen.y * viewport.height) * size.y, seen.z};
}

Vec3 Camera::ScreenToWorld(const Vec3& point) const {
    const Vec2 size = TargetSize();
    return ViewportToWorld(
        {(point.x / size.x - viewport.x) / viewport.width, (point.y / size.y - viewport.y) / viewport.height, point.z});
}

Camera::Ray Camera::ScreenRay(Vec2 pixel) const {
    const Vec3 from = ScreenToWorld({pixel, orthographic ? nearPlane : std::max(nearPlane, 0.01f)}),
               to = ScreenToWorld({pixel, farPlane});
    return {from, glm::normalize(to - from)};
}

void Camera::Draw() {
    struct Entry {
        std::tuple<int, int, int, float, int, int> order;
        const Submesh* submesh;
        const Matrix* toWorld;
    };
    static std::vector<Submesh> submeshes;
    static std::vector<std::pair<Renderer*, size_t>> ends;
    submeshes.clear();
    ends.clear();
    for (auto* renderer : renderers) {
        if (!(cullingMask >> renderer->GetObject().layer & 1)) continue;
        renderer->Collect(submeshes);
        ends.emplace_back(renderer, submeshes.size());
        renderer->wasDrawn = true;
    }
    const Matrix view = View();
    std::vector<Entry> entries;
    entries.reserve(submeshes.size());
    size_t i = 0;
    for (auto& [renderer, end] : ends) {
        const Matrix& toWorld = renderer->GetTransform().ToWorld();
        const float distance = (view * toWorld[3]).z;
        const int place = Scene::PlaceInHierarchy(renderer->GetObject());
        for (int part = 0; i < end; ++i, ++part) {
            if (submeshes[i].mesh->indices.empty() || !submeshes[i].material) continue;
            entries.push_back(
                {{submeshes[i].material->queue, renderer->sortingLayer, renderer->sortingOrder, -distance, place, part},
                 &submeshes[i],
                 &toWorld});
        }
    }
    std::ranges::stable_sort(entries, {}, &Entry::order);
    std::vector<std::pair<const Submesh*, const Matrix*>> sorted;
    sorted.reserve(entries.size());
    for (auto& entry : entries) sorted.emplace_back(entry.submesh, entry.toWorld);
    Submit(sorted, true);
    Drawn.Raise(*this);
}

void Camera::DrawMesh(const Mesh& mesh, const Material& material, const Matrix& toWorld) {
    const Submesh submesh{&mesh, const_cast<Material*>(&material)};
    const std::pair<const Submesh*, const Matrix*> one[] = {{&submesh, &toWorld}};
    Submit(one, false);
}

namespace {

// An upright quad that crosses the edge of the view would slow its whole draw call on the software renderer, so it is
// cut there. False if nothing of it is left.
bool ClipQuad(ScreenVertex* corners) {
    auto [low, high] = std::pair(corners[0].position, corners[2].position);
    const bool isUpright = corners[1].position == Vec2(high.x, low.y) && corners[3].position == Vec2(low.x, high.y) &&
                           low.x < high.x && low.y < high.y;
    if (!isUpright) return true;
    if (high.x <= -1 || high.y <= -1 || low.x >= 1 || low.y >= 1) return false;
    if (low.x >= -1 && low.y >= -1 && high.x <= 1 && high.y <= 1) return true;
    const Vec2 newLow = glm::max(low, Vec2(-1)), newHigh = glm::min(high, Vec2(1));
    const Vec2 alongX = corners[1].uv - corners[0].uv, alongY = corners[3].uv - corners[0].uv, start = corners[0].uv;
    auto uvAt = [&](Vec2 place) {
        const Vec2 part = (place - low) / (high - low);
        return start + alongX * part.x + alongY * part.y;
    };
    const Vec2 places[] = {newLow, {newHigh.x, newLow.y}, newHigh, {newLow.x, newHigh.y}};
    for (int i = 0; i < 4; ++i) {
        corners[i].uv = uvAt(places[i]);
        corners[i].position = places[i];
    }
    return true;
}

bool IsQuads(const std::vector<uint16_t>& indices) {
    if (indices.size() % 6) return false;
    for (size_t i = 0; i < indices.size(); i += 6) {
        const int a = indices[i];
        if (indices[i + 1] != a + 1 || indices[i + 2] != a + 2 || indices[i + 3] != a + 2 || indices[i + 4] != a + 3 ||
            indices[i + 5] != a)
            return false;
    }
    return true;
}

}  // namespace

void Camera::Submit(std::span<const std::pair<const Submesh*, const Matrix*>> submeshes, bool clears) {
    if (!Device::Current()) return;
    static std::vector<ScreenVertex> vertices;
    static std::vector<uint32_t> indices;
    static std::vector<DrawCall> calls;
    vertices.clear();
    indices.clear();
    calls.clear();
    const Matrix toClip = Projection() * View();
    for (auto& [submesh, toWorld] : submeshes) {
        const Matrix whole = toClip * *toWorld;
        const Mesh& mesh = *submesh->mesh;
        const size_t firstVertex = vertices.size(), firstIndex = indices.size();
        bool isWhite = true;
        for (auto& vertex : mesh.vertices) {
            const Vec4 place = whole * Vec4(vertex.position, 1);
            vertices.push_back({Vec2(place) / place.w, vertex.color, vertex.uv});
            isWhite &= vertex.color == Pixel();
        }
        const bool isQuads = IsQuads(mesh.indices);
        if (isQuads) {
            for (size_t i = 0; i < mesh.indices.size(); i += 6)
                if (ClipQuad(&vertices[firstVertex + mesh.indices[i]]))
                    for (int k = 0; k < 6; ++k)
                        indices.push_back(static_cast<uint32_t>(firstVertex + mesh.indices[i + k]));
        } else {
            for (auto index : mesh.indices) indices.push_back(static_cast<uint32_t>(firstVertex + index));
        }
        const int count = static_cast<int>(indices.size() - firstIndex);
        if (count == 0) continue;
        const Material& material = *submesh->material;
        if (!calls.empty() && calls.back().material->DrawsLike(material)) {
            calls.back().indexCount += count;
            calls.back().isWhite &= isWhite;
        } else {
            calls.push_back({&material, static_cast<int>(firstIndex), count, isWhite, isQuads});
        }
    }
    Target where{target, viewport, clears && clear == Clear::Color ? std::optional(background) : std::nullopt};
    if (calls.empty() && !where.clear) return;
    Device::Current()->Draw(where, vertices, indices, calls);
}

// Draws all cameras in each frame and reports what has come into view or left it.
class RenderLoop {
public:
    static void Frame() {
        for (auto* renderer : renderers) renderer->wasDrawn = false;
        std::vector<Handle<Camera>> all;
        for (auto* camera : Camera::All()) all.push_back(camera);
        for (auto& camera : all)
            if (camera) camera->Draw();
        std::vector<std::pair<Handle<Component>, bool>> changes;
        for (auto* renderer : renderers)
            if (std::exchange(renderer->isVisible, renderer->wasDrawn) != renderer->wasDrawn)
                for (auto& component : renderer->GetObject().Components())
                    changes.emplace_back(component.get(), renderer->wasDrawn);
        for (auto& [component, visible] : changes)
            if (component) component->VisibilityChanged(visible);
    }
    static inline On drawing{Application::Drawing, &RenderLoop::Frame};
};

Material& MeshRenderer::OwnMaterial() {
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
    const size_t part = dot + 2 == name.size() ? parts.find(name[dot + 1]) : parts.npos;
    if (part == parts.npos) return nullptr;
    return &OwnMaterial()
                .vectors.try_emplace(std::string(name.substr(0, dot)), 1)
                .first->second[static_cast<int>(part)];
}

}  // namespace engine
