/*
 * Turns what the enabled renderers collect into draw calls, camera by camera. RenderLoop calls
 * Camera::Draw in order of depth; it gathers submeshes from the layers the camera shows, sorts
 * them and passes them to Submit, where vertices are brought into clip space and neighbours that
 * draw alike are joined. Submit also sets wasDrawn, which RenderLoop reads and resets after the
 * last camera to tell components what came into view or left it. The lists of renderers and
 * cameras hold raw pointers that Enabled adds and Disabled removes.
 */
#include "engine/render/Camera.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/PictureFile.h"
#include "engine/render/Overlay.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Application.h"
#include "engine/scene/Crop.h"
#include "engine/scene/Scene.h"

namespace engine {

namespace {
std::vector<Renderer*> renderers;
std::vector<Camera*> cameras;

// Then all that counts is what would be seen, and that its pictures are there when somebody looks again.
bool IsUnseen(const Handle<Texture>& target) { return !target && !Device::IsScreenSeen; }
}  // namespace

void Renderer::Enabled() { renderers.push_back(this); }
void Renderer::Disabled() {
    std::erase(renderers, this);
    // Once off the list, a renderer is no longer checked by RenderLoop, so its components have to
    // be told here that it can't be seen.
    if (std::exchange(isVisible, false))
        for (auto& component : GetObject().Components()) component->VisibilityChanged(false);
}

void Camera::Enabled() { cameras.push_back(this); }
void Camera::Disabled() { std::erase(cameras, this); }

std::vector<Camera*> Camera::All() {
    auto sorted = cameras;
    // The id settles equal depths, so the order doesn't depend on which camera was enabled first.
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
    if (projection) return *projection;
    const Vec2 size = TargetSize() * Vec2(viewport.width, viewport.height);
    // A set aspect goes before the shape of the viewport; a viewport without height gives 1
    // instead of a division by zero.
    const float ratio = aspect > 0 ? aspect : size.y > 0 ? size.x / size.y : 1;
    const float halfHeight = std::max(orthographicSize, 1e-6f);
    return orthographic
               ? glm::orthoLH_ZO(-halfHeight * ratio, halfHeight * ratio, -halfHeight, halfHeight, nearPlane, farPlane)
               : glm::perspectiveLH_ZO(glm::radians(fieldOfView), ratio, std::max(nearPlane, 0.01f), farPlane);
}

Vec3 Camera::WorldToViewport(const Vec3& point) const {
    const Vec4 seen = View() * Vec4(point, 1), clip = Projection() * seen;
    // Dividing by w gives -1 to 1 across the view, which becomes 0 to 1. The z is not the depth of
    // the projection but the distance ahead of the camera, as ViewportToWorld expects it.
    return {clip.x / clip.w / 2 + 0.5f, clip.y / clip.w / 2 + 0.5f, seen.z};
}

Vec3 Camera::ViewportToWorld(const Vec3& point) const {
    const Matrix projection = Projection();
    // A point straight ahead at the wanted distance supplies the clip depth and w. Scaling x and y
    // by that w undoes the perspective division beforehand, so the result of the inverse needs no
    // division of its own.
    const Vec4 ahead = projection * Vec4(0, 0, point.z, 1);
    const Vec4 clip(Vec2(point.x * 2 - 1, point.y * 2 - 1) * ahead.w, ahead.z, ahead.w);
    return Vec3(glm::inverse(projection * View()) * clip);
}

Vec3 Camera::WorldToScreen(const Vec3& point) const {
    const Vec3 seen = WorldToViewport(point);
    const Vec2 size = TargetSize();
    // The viewport is a part of the target: with x and width both 0.5 on a target 800 wide, the
    // middle of the view, 0.5, lands on pixel 600.
    return {(viewport.x + seen.x * viewport.width) * size.x, (viewport.y + seen.y * viewport.height) * size.y, seen.z};
}

Vec3 Camera::ScreenToWorld(const Vec3& point) const {
    const Vec2 size = TargetSize();
    return ViewportToWorld(
        {(point.x / size.x - viewport.x) / viewport.width, (point.y / size.y - viewport.y) / viewport.height, point.z});
}

Camera::Ray Camera::ScreenRay(Vec2 pixel) const {
    // The same lower bound for the near plane as in Projection, so that a perspective ray starts
    // on the plane really used.
    const Vec3 from = ScreenToWorld({pixel, orthographic ? nearPlane : std::max(nearPlane, 0.01f)}),
               to = ScreenToWorld({pixel, farPlane});
    return {from, glm::normalize(to - from)};
}

// Borrows all it points to, so it must not be kept beyond the Submit it is made for. Parts are
// drawn by rising order, compared from its first entry to its last.
struct Camera::Part {
    std::tuple<int, int, int, float, int, int> order;
    const Mesh* mesh;
    const Material* material;
    const Matrix* toWorld;
    Renderer* renderer;
    std::optional<Rect> crop;  // in the world
};

// What lies equally deep is told apart by the hierarchy, also where a window that grows or shrinks has rounded its depth
// differently.
template <class Parts> static void SortByDepth(Parts& parts) {
    // The first sort brings nearly equal depths together; each is then set to that of its
    // predecessor, and a second sort lets the hierarchy decide. The comparison uses the depth
    // already changed, so small steps don't add up: of 0, 0.00015 and 0.0003 the second becomes 0,
    // while the third stays.
    constexpr float error = 2e-4f;
    const auto sort = [&] { std::ranges::stable_sort(parts, {}, [](auto& part) -> auto& { return part.order; }); };
    sort();
    bool areEqual = false;
    for (size_t i = 1; i < parts.size(); ++i) {
        const auto& [queue, layer, order, depth, place, index] = parts[i - 1].order;
        auto& [nextQueue, nextLayer, nextOrder, nextDepth, nextPlace, nextIndex] = parts[i].order;
        if (std::tie(queue, layer, order) != std::tie(nextQueue, nextLayer, nextOrder) || nextDepth == depth ||
            nextDepth - depth > error)
            continue;
        nextDepth = depth;
        areEqual = true;
    }
    if (areEqual) sort();
}

void Camera::Draw() {
    Drawing.Raise(*this);
    static std::vector<Submesh> submeshes;
    static std::vector<std::pair<Renderer*, size_t>> ends;
    static std::vector<Part> parts;
    submeshes.clear();
    ends.clear();
    parts.clear();
    for (auto* renderer : renderers) {
        // Bit n of the mask stands for layer n: a mask of 5 shows layers 0 and 2.
        if (!(cullingMask >> renderer->GetObject().layer & 1)) continue;
        renderer->Collect(submeshes);
        ends.emplace_back(renderer, submeshes.size());
    }
    const Matrix view = View();
    // The third row of the view matrix is the camera's forward direction in the world. The dot
    // product leaves out the camera's own place, which shifts these distances alike and doesn't
    // change their order. They are negated below, so that the farthest comes first.
    const Vec3 axis = sortingAxis ? *sortingAxis : Vec3(view[0][2], view[1][2], view[2][2]);
    size_t i = 0;
    for (auto& [renderer, end] : ends) {
        const Matrix& toWorld = renderer->GetTransform().ToWorld();
        const float distance = renderer->sortingDistance.value_or(glm::dot(axis, Vec3(toWorld[3])));
        const int place = Scene::PlaceInHierarchy(renderer->GetObject());
        const auto crop = Crop::Around(renderer->GetObject());
        for (int index = 0; i < end; ++i, ++index) {
            const Submesh& submesh = submeshes[i];
            if (submesh.mesh->indices.empty() || !submesh.material) continue;
            parts.push_back(
                {{submesh.material->queue, renderer->sortingLayer, renderer->sortingOrder, -distance, place, index},
                 submesh.mesh,
                 submesh.material.Get(),
                 submesh.toWorld ? submesh.toWorld : &toWorld,
                 renderer,
                 crop});
        }
    }
    // For an unseen screen Submit only marks renderers and textures, for which order doesn't
    // matter.
    if (!IsUnseen(target)) SortByDepth(parts);
    Submit(parts, true);
    Drawn.Raise(*this);
}

void Camera::DrawMesh(const Mesh& mesh, const Material& material, const Matrix& toWorld) {
    // Without a renderer there are no shader values of its own, no crop and nothing to mark as
    // drawn.
    const Part one[] = {{{}, &mesh, &material, &toWorld, nullptr}};
    Submit(one, false);
}

namespace {

struct Lent {
    std::unique_ptr<Texture> texture;
    int frame;
};
std::vector<Lent> lent;

// What is lent for a frame shows only in that frame's picture.
bool IsNeeded(const Handle<Texture>& target) {
    // While the screen is unseen, a target that isn't lent is still drawn, since its picture may
    // be used later. Callers also rely on this test before they use the device.
    if (!Device::Current()) return false;
    return !target || Device::IsScreenSeen ||
           std::ranges::none_of(lent, [&](auto& one) { return target == one.texture.get(); });
}

// Gone has no area within the view, Upright lies inside it with sides along the axes, and Other is
// left as it was.
enum class Shape { Gone, Upright, Other };

// A quad whose sides are those of the screen is drawn fast by software, unless it crosses the edge of the view: then
// its whole draw call is slow. So it is cut there.
Shape CutToView(ScreenVertex* corners) {
    constexpr float tolerance = 1e-5f;  // of the view: far below a pixel
    auto near = [](float x, float y) { return std::abs(x - y) < tolerance; };
    const Vec2 from = corners[0].position, to = corners[2].position;
    Vec2 &second = corners[1].position, &fourth = corners[3].position;
    bool isAcrossFirst = true;  // from the first corner to the second
    // The corners run around the quad, so its first side may go across or up. Those that fit
    // within the tolerance are set exactly, which rids them of rounding from the matrices.
    if (near(second.y, from.y) && near(second.x, to.x) && near(fourth.x, from.x) && near(fourth.y, to.y)) {
        second = {to.x, from.y};
        fourth = {from.x, to.y};
    } else if (near(second.x, from.x) && near(second.y, to.y) && near(fourth.y, from.y) && near(fourth.x, to.x)) {
        second = {from.x, to.y};
        fourth = {to.x, from.y};
        isAcrossFirst = false;
    } else {
        return Shape::Other;
    }
    const Vec2 low = glm::min(from, to), high = glm::max(from, to);
    if (high.x <= -1 || high.y <= -1 || low.x >= 1 || low.y >= 1 || low.x == high.x || low.y == high.y)
        return Shape::Gone;
    if (low.x >= -1 && low.y >= -1 && high.x <= 1 && high.y <= 1) return Shape::Upright;
    const Pixel color = corners[0].color;
    // Only uvs are worked out anew at a cut, so a quad with a colour gradient has to stay whole.
    if (corners[1].color != color || corners[2].color != color || corners[3].color != color) return Shape::Other;
    const Vec2 start = corners[0].uv, alongX = corners[isAcrossFirst ? 1 : 3].uv - start,
               alongY = corners[isAcrossFirst ? 3 : 1].uv - start;
    for (int i = 0; i < 4; ++i) {
        Vec2& place = corners[i].position;
        place = glm::clamp(place, Vec2(-1), Vec2(1));
        // The share of the uncut quad at which the corner now lies. A quad from x = -2 to 0 is cut
        // at -1, so part is 0.5 and the uv there is halfway. Sides without length have already
        // returned Gone.
        const Vec2 part = (place - from) / (to - from);
        corners[i].uv = start + alongX * part.x + alongY * part.y;
    }
    return Shape::Upright;
}

bool AreQuads(const std::vector<uint16_t>& indices) {
    // Each quad must be listed as a, a+1, a+2, a+2, a+3, a. CutToView depends on it, as it takes
    // the four vertices from a on as the corners. The strips of particle trails are listed
    // differently and so are not cut.
    if (indices.size() % 6) return false;
    for (size_t i = 0; i < indices.size(); i += 6) {
        const int a = indices[i];
        if (indices[i + 1] != a + 1 || indices[i + 2] != a + 2 || indices[i + 3] != a + 2 || indices[i + 4] != a + 3 ||
            indices[i + 5] != a)
            return false;
    }
    return true;
}

// A crop of the world in clip space.
std::optional<Rect> SeenThrough(const std::optional<Rect>& crop, const Matrix& toClip) {
    if (!crop) return std::nullopt;
    const Vec4 low = toClip * Vec4(crop->x, crop->y, 0, 1), high = toClip * Vec4(crop->Right(), crop->Top(), 0, 1);
    const Vec2 from = Vec2(low) / low.w, size = Vec2(high) / high.w - from;
    return Rect{from.x, from.y, size.x, size.y};
}

}  // namespace

void Camera::Submit(std::span<const Part> parts, bool clears) {
    static std::vector<ScreenVertex> vertices;
    static std::vector<uint32_t> indices;
    static std::vector<DrawCall> calls;
    vertices.clear();
    indices.clear();
    calls.clear();
    const Matrix toClip = Projection() * View();
    const bool isUnseen = IsUnseen(target);
    for (const Part& part : parts) {
        const Material& material = *part.material;
        const Mesh& mesh = *part.mesh;
        const ShaderValues* block = part.renderer && part.renderer->block ? &*part.renderer->block : nullptr;
        // For materials without shader text the tint goes into the vertex colours; others get it
        // through their block. Unseen parts need no shader, so they count as standard.
        const bool isStandard = isUnseen || !ShaderText(material.shader);
        const Pixel tint = isStandard ? material.Tint(block) : Pixel();
        const bool isTinted = tint != Pixel();
        const bool movesTexture = material.textureOffset != Vec2(0) || material.textureScale != Vec2(1);

        const Matrix whole = toClip * *part.toWorld;
        const size_t firstVertex = vertices.size(), firstIndex = indices.size();
        bool isWhite = true, isBehind = false;
        // Starts inside out, so a mesh without vertices fails the test against the view below.
        Vec2 low(1e9f), high(-1e9f);
        for (auto& vertex : mesh.vertices) {
            const Vec4 place = whole * Vec4(vertex.position, 1);
            const Vec2 position = Vec2(place) / place.w;
            isBehind |= place.w <= 0;
            low = glm::min(low, position);
            high = glm::max(high, position);
            if (isUnseen) continue;
            ScreenVertex& made = vertices.emplace_back(position, vertex.color, vertex.uv);
            if (isTinted) made.color = made.color * tint;
            if (movesTexture)  // counted from the lower left, while uvs begin at the top
                made.uv = {made.uv.x * material.textureScale.x + material.textureOffset.x,
                           1 - ((1 - made.uv.y) * material.textureScale.y + material.textureOffset.y)};
            isWhite &= made.color == Pixel();
        }
        const auto crop = SeenThrough(part.crop, toClip);
        const Rect seen = crop.value_or(Rect{-1, -1, 2, 2});
        // A single vertex at or behind the camera drops the whole part, because its division by w
        // would give a meaningless place.
        if (isBehind || high.x < std::max(seen.x, -1.f) || high.y < std::max(seen.y, -1.f) ||
            low.x > std::min(seen.Right(), 1.f) || low.y > std::min(seen.Top(), 1.f)) {
            vertices.resize(firstVertex);
            continue;
        }
        // Set before the exit for unseen screens, so that components hear of visibility even while
        // nothing is drawn.
        if (part.renderer) part.renderer->wasDrawn = true;
        Texture* texture = material.texture.Get();
        if (block)
            if (auto own = block->textures.find("_MainTex"); own != block->textures.end()) texture = own->second.Get();
        if (isUnseen) {
            if (texture) ExpectPicture(*texture);
            continue;
        }

        bool isUpright = AreQuads(mesh.indices);
        if (isUpright) {
            for (size_t i = 0; i < mesh.indices.size(); i += 6) {
                const Shape shape = CutToView(&vertices[firstVertex + mesh.indices[i]]);
                // Its vertices stay in the list without an index that uses them, which keeps the
                // numbering of the others.
                if (shape == Shape::Gone) continue;
                isUpright &= shape == Shape::Upright;
                for (int k = 0; k < 6; ++k) indices.push_back(static_cast<uint32_t>(firstVertex + mesh.indices[i + k]));
            }
        } else {
            for (auto index : mesh.indices) indices.push_back(static_cast<uint32_t>(firstVertex + index));
        }
        const int count = static_cast<int>(indices.size() - firstIndex);
        if (count == 0) continue;
        // Only the last call can take the part in, or it would be drawn before something it should
        // cover. Its indices follow directly on those of that call, so raising the count is
        // enough. Blocks may differ for standard materials, whose tint is in the vertices and
        // whose texture is compared.
        if (!calls.empty()) {
            DrawCall& last = calls.back();
            if (last.texture == texture && last.material->DrawsLike(material) && last.crop == crop &&
                (isStandard || last.block == block)) {
                last.indexCount += count;
                last.isWhite &= isWhite;
                last.isUpright &= isUpright;
                continue;
            }
        }
        calls.push_back({&material, block, texture, static_cast<int>(firstIndex), count, isWhite, isUpright, crop});
    }
    Target where{target, viewport, clears && clear == Clear::Color ? std::optional(background) : std::nullopt,
                 glm::inverse(target ? glm::scale(Matrix(1), Vec3(1, -1, 1)) * toClip : toClip)};
    // With nothing to draw, the device is still called when the target has to be cleared.
    if ((!calls.empty() || where.clear) && IsNeeded(target)) Device::Current()->Draw(where, vertices, indices, calls);
}

void DrawPicture(const Handle<Texture>& target, const Material& material) {
    if (!IsNeeded(target)) return;
    const Pixel tint = material.Tint(nullptr);
    // The whole target in clip space, with v = 0 at the top.
    const ScreenVertex corners[] = {
        {{-1, -1}, tint, {0, 1}}, {{1, -1}, tint, {1, 1}}, {{1, 1}, tint, {1, 0}}, {{-1, 1}, tint, {0, 0}}};
    const uint32_t indices[] = {0, 1, 2, 2, 3, 0};
    const DrawCall call{&material, nullptr, material.texture.Get(), 0, 6, tint == Pixel(), true};
    Device::Current()->Draw({.texture = target}, corners, indices, {&call, 1});
}

Handle<Texture> FrameTarget(int width, int height) {
    const int frame = Clock::FrameCount();
    std::erase_if(lent, [&](auto& one) { return one.frame < frame - 60; });
    // A texture lent in frame 10 is free again from frame 12 on, so the picture of the frame
    // before stays untouched. One that nobody has asked for in more than 60 frames is released
    // above.
    for (auto& one : lent)
        if (one.frame < frame - 1 && one.texture->width == width && one.texture->height == height) {
            one.frame = frame;
            return *one.texture;
        }
    // Each texture is allocated by itself, so its address stays valid when the list grows or loses
    // others.
    lent.push_back({std::make_unique<Texture>(std::max(width, 1), std::max(height, 1), true), frame});
    return *lent.back().texture;
}

// Draws all cameras in each frame and reports what has come into view or left it.
class RenderLoop {
public:
    static void Frame() {
        // Handles instead of pointers, as drawing one camera raises events that may remove
        // another.
        std::vector<Handle<Camera>> all;
        for (auto* camera : Camera::All()) all.push_back(camera);
        for (auto& camera : all)
            if (camera) camera->Draw();
        Overlay::Draw();
        // Collected first and told afterwards: a component that reacts by switching renderers on
        // or off would otherwise change the list during the loop.
        std::vector<std::pair<Handle<Component>, bool>> changes;
        for (auto* renderer : renderers) {
            const bool isSeen = std::exchange(renderer->wasDrawn, false);  // also by cameras that drew before
            if (std::exchange(renderer->isVisible, isSeen) != isSeen)
                for (auto& component : renderer->GetObject().Components())
                    changes.emplace_back(component.get(), isSeen);
        }
        for (auto& [component, visible] : changes)
            if (component) component->VisibilityChanged(visible);
    }
    static inline On drawing{Application::Drawing, &RenderLoop::Frame};
};

}  // namespace engine
