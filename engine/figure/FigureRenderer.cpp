/*
 * Draws figures into cells of one shared texture and shows each as a flat quad cut from it.
 * Renderers enter the page when enabled and leave it when disabled. Once a frame, in the late
 * updates, Draw picks who is due, lets Shape turn pose and parts into flat triangles, finds room
 * if cells have become too small, and submits the lot. Place then fits the quad to the new
 * picture, and Collect hands that quad to the scene. Poses are plain numbers that clips reach
 * through FindNumber; they show when Shape next runs.
 */
#include "engine/figure/FigureRenderer.h"

#include <glm/gtc/matrix_transform.hpp>

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/PictureFile.h"
#include "engine/render/Camera.h"
#include "engine/scene/Application.h"

namespace engine {

// ---- The page on which all figures are drawn ----

class FigurePage {
public:
    static FigurePage& Get() {
        // Not deleted, so that a renderer disabled late in the shutdown still finds its page.
        static auto& page = *new FigurePage();
        return page;
    }

    void Add(FigureRenderer& figure) { figures.push_back(&figure); }
    void Remove(FigureRenderer& figure) { std::erase(figures, &figure); }
    Handle<Material> PageMaterial() { return material.get(); }

    // Those that nobody sees keep their last picture; so do the others in every second frame.
    void Draw() {
        // Enlarged looks at the first figure, so there has to be one.
        if (figures.empty() || !Device::Current()) return;
        const float before = std::exchange(enlarged, Enlarged());
        bool needsRoom = enlarged != before;
        std::vector<FigureRenderer*> due;
        for (size_t i = 0; i < figures.size(); ++i) {
            if (auto& figure = figures[i]->figure; figure && figure->shade.texture)
                ExpectPicture(*figure->shade.texture);
            const bool isNew = figures[i]->cell.width == 0;
            // Figures take turns: numbers 0, 2, 4 in even frames, the others in odd ones. After a
            // time without anybody looking, all visible ones are due at once.
            const bool isItsTurn = Device::IsScreenSeen && (isBehind || (Clock::FrameCount() + i) % 2 == 0);
            if (isNew || (figures[i]->IsVisible() && isItsTurn)) due.push_back(figures[i]);
        }
        // Set after the loop, which still needs the answer of the frame before.
        isBehind = !Device::IsScreenSeen;
        for (auto* figure : due) {
            figure->Shape();
            const Vec2 size = SizeOf(*figure);
            needsRoom |= size.x > figure->cell.width || size.y > figure->cell.height;
        }
        if (needsRoom) {
            // New cells make the pictures of all figures stale, not just of those due. The rest
            // need their shape too, since Arrange goes by its size.
            for (auto* figure : figures)
                if (std::ranges::find(due, figure) == due.end()) figure->Shape();
            due = figures;
            Arrange();
        }
        if (!due.empty()) Submit(due);
    }

private:
    static constexpr int side = 1024;

    // Pixels for a unit: twice as many as on the screen, in steps, so that zooming rarely draws all anew.
    float Enlarged() const {
        // Pixels a unit on the screen, by the last camera that shows the first figure's layer. A
        // target 1080 high with an orthographicSize of 400 gives 1.35, doubled 2.7, rounded 3.
        // Without such a camera it is 2.
        float shown = 1;
        for (auto* camera : Camera::All())
            if (camera->cullingMask >> figures[0]->GetObject().layer & 1)
                shown = camera->TargetSize().y / 2 / camera->orthographicSize;
        return std::clamp(std::round(shown * 2), 2.f, 4.f);
    }

    // Two pixels more than needed: one stays free on either side, so that neighbours do not bleed
    // in.
    Vec2 SizeOf(const FigureRenderer& figure) const { return glm::ceil((figure.high - figure.low) * enlarged) + 2.f; }

    // Rows from the top, with some room for poses that reach further.
    void Arrange() {
        float x = 0, y = 0, row = 0;
        for (auto* figure : figures) {
            // At least 12 spare pixels, rounded up to steps of 16: a size of 123 by 202 gets a
            // cell of 144 by 224. Until a pose outgrows that, nothing has to be arranged anew.
            const Vec2 size = glm::ceil((SizeOf(*figure) + 12.f) / 16.f) * 16.f;
            if (x + size.x > side) x = 0, y += row, row = 0;
            figure->cell = {x, y, size.x, size.y};
            x += size.x;
            row = std::max(row, size.y);
        }
        int height = 1024;
        while (static_cast<float>(height) < y + row) height *= 2;
        // Also smaller again, after a close look; but not whenever a window with somebody in it opens and closes.
        if (page && page->height >= height && page->height <= 2 * height) return;
        // The new page is empty; Draw has already made all figures due. The material has to
        // follow, as its texture was the old page.
        page = std::make_unique<Texture>(side, height, true);
        material->texture = page.get();
    }

    void Submit(const std::vector<FigureRenderer*>& due) {
        static std::vector<ScreenVertex> vertices;
        static std::vector<uint32_t> indices;
        vertices.clear();
        indices.clear();
        // Page pixels count from the upper left: (0, 0) becomes (-1, 1), and the lower right
        // corner (1, -1).
        const Vec2 pixel = 2.f / Vec2(page->width, page->height);
        auto onPage = [&](Vec2 pixels) { return Vec2(pixels.x * pixel.x - 1, 1 - pixels.y * pixel.y); };
        // Cell by cell, because the other cells hold pictures that are still shown.
        for (auto* figure : due) {  // what was there before goes
            const Rect& cell = figure->cell;
            const auto first = static_cast<uint32_t>(vertices.size());
            const Pixel nothing{0, 0, 0, 0};
            for (auto corner : {Vec2(cell.x, cell.Top()), Vec2(cell.Right(), cell.Top()), Vec2(cell.Right(), cell.y),
                                Vec2(cell.x, cell.y)})
                vertices.push_back({onPage(corner), nothing, {0, 0}});
            for (uint32_t i : {0, 1, 2, 2, 3, 0}) indices.push_back(first + i);
        }
        const int cleared = static_cast<int>(indices.size());
        Texture* balls = nullptr;
        for (auto* figure : due) {
            const auto first = static_cast<uint32_t>(vertices.size());
            // Top() is the larger y and so the lower edge on the page. In a cell of 144 by 224 at
            // 0 0 this is (1, 223); at 2 pixels a unit, a corner 5 right of low and 10 above it
            // lands on (11, 203).
            const Vec2 lowerLeft(figure->cell.x + 1, figure->cell.Top() - 1);
            for (auto& corner : figure->corners) {
                const Vec2 up = (corner.place - figure->low) * enlarged;
                vertices.push_back({onPage({lowerLeft.x + up.x, lowerLeft.y - up.y}), Pixel(), corner.uv});
            }
            for (auto index : figure->indices) indices.push_back(first + index);
            // One texture serves the whole call, which works as long as all figures take their
            // pictures from the same atlas.
            if (figure->figure) balls = figure->figure->shade.texture.Get();
            Place(*figure);
        }
        const DrawCall calls[] = {
            {&clearing, nullptr, nullptr, 0, cleared, false, true},
            {&drawing, nullptr, balls, cleared, static_cast<int>(indices.size()) - cleared, true, false}};
        Device::Current()->Draw({.texture = page.get()}, vertices, indices, calls);
    }

    // Cuts out just the used part of the cell and gives the quad the size of the figure in units.
    // It runs for those drawn in this round; the others keep the quad that matches their older
    // picture. The tint lies on the quad, not in the picture.
    void Place(FigureRenderer& figure) const {
        const Rect& cell = figure.cell;
        const Vec2 size = (figure.high - figure.low) * enlarged;
        figure.quad.Clear();
        figure.quad.AddQuad({figure.low.x, figure.low.y, size.x / enlarged, size.y / enlarged},
                            {(cell.x + 1) / page->width, (cell.Top() - 1 - size.y) / page->height, size.x / page->width,
                             size.y / page->height},
                            Premultiplied(figure.tint));
    }

    std::vector<FigureRenderer*> figures;
    bool isBehind = false;  // nobody has looked for a while
    float enlarged = 2;
    std::unique_ptr<Texture> page;
    std::unique_ptr<Material> material = std::make_unique<Material>();
    Material clearing, drawing;
    // Without blending, the transparent quads replace what was in a cell; blended, they would
    // leave it as it was.
    FigurePage() { clearing.blend = Blend::None; }
};

namespace {
const On drawn{Application::LateUpdates, [](Late phase) {
                   if (phase == Late::SkeletonMeshes) FigurePage::Get().Draw();
               }};
}  // namespace

void FigureRenderer::Enabled() {
    Renderer::Enabled();
    FigurePage::Get().Add(*this);
}

void FigureRenderer::Disabled() {
    FigurePage::Get().Remove(*this);
    // A width of 0 marks the figure as new for the next Draw. The quad goes as well, since the
    // cell may soon hold somebody else.
    cell = {};
    quad.Clear();
    Renderer::Disabled();
}

void FigureRenderer::Collect(std::vector<Submesh>& submeshes) {
    if (quad.vertices.empty()) return;
    // Position alone: rotation and scale are already in the picture. The matrix is a member
    // because the submesh keeps a pointer to it.
    toWorld = glm::translate(Matrix(1), GetTransform().Position()) * glm::mat4_cast(FromAngles(seenFrom));
    submeshes.push_back({&quad, FigurePage::Get().PageMaterial(), &toWorld});
}

// ---- Poses ----

std::vector<FigureRenderer::Pose>& FigureRenderer::Poses() {
    // Sized in one go and not again, as FindNumber hands out addresses within it.
    if (figure && poses.empty()) poses.resize(figure->bones.size());
    return poses;
}

float* FigureRenderer::FindNumber(std::string_view name) {
    const size_t dot = name.find('.');
    // "ArmL.turn.x" leaves "turn.x". Without a dot this is empty, and the checks below turn it
    // down.
    const std::string_view kind = name.substr(std::min(dot, name.size() - 1) + 1);
    const int bone = figure ? figure->FindBone(name.substr(0, dot)) : -1;
    if (bone < 0 || kind.size() != 6 || kind[4] != '.' || kind[5] < 'x' || kind[5] > 'z') return nullptr;
    Pose& pose = Poses()[bone];
    return kind.starts_with("turn")   ? &pose.turn[kind[5] - 'x']
           : kind.starts_with("move") ? &pose.move[kind[5] - 'x']
                                      : nullptr;
}

std::vector<Matrix> FigureRenderer::BonePlaces() {
    std::vector<Matrix> places;
    const auto& now = Poses();
    for (size_t i = 0; i < now.size(); ++i) {
        const Figure::Bone& bone = figure->bones[i];
        Matrix local = glm::mat4_cast(FromAngles(now[i].turn));
        local[3] = Vec4(bone.place + now[i].move, 1);
        // One pass is enough because a parent comes before its children. Without turns, Hips at 0
        // 34 0 and Head at 0 40 0 in it put the head at 0 74 0.
        places.push_back(bone.parent < 0 ? local : places[bone.parent] * local);
    }
    return places;
}

namespace {
// Who looks at us has his left hand to our right.
const Matrix towardsUs = glm::scale(Matrix(1), Vec3(-1, 1, 1));
}  // namespace

Vec3 FigureRenderer::BonePosition(std::string_view name) {
    const int bone = figure ? figure->FindBone(name) : -1;
    if (bone < 0) return GetTransform().Position();
    return Vec3(GetTransform().ToWorld() * towardsUs * BonePlaces()[bone][3]);
}

float FigureRenderer::BoneTurn(std::string_view name) {
    const int bone = figure ? figure->FindBone(name) : -1;
    if (bone < 0) return 0;
    const Matrix seen = glm::mat4_cast(glm::inverse(FromAngles(seenFrom)) * GetTransform().Rotation());
    // Column 1 is the bone's own upward direction. Seen straight up it gives 0 degrees, pointing
    // to the left 90.
    const Vec4 up = seen * towardsUs * BonePlaces()[bone][1];
    return glm::degrees(std::atan2(-up.x, up.y));
}

// ---- Light and outlines ----

void FigureRenderer::Shape() {
    corners.clear();
    indices.clear();
    // Starting from 0 keeps the figure's origin within the bounds.
    low = high = {0, 0};
    if (!figure) return;
    const Figure& drawn = isCloseUp ? figure->ForCloseUps() : *figure;
    Matrix seen = glm::mat4_cast(glm::inverse(FromAngles(seenFrom)));
    seen = seen * glm::scale(glm::mat4_cast(GetTransform().Rotation()), GetTransform().Scale()) * towardsUs;
    std::vector<Matrix> places = BonePlaces();
    for (auto& place : places) place = seen * place;

    struct Layer {
        float nearness;
        const Figure::Part* part;
    };
    std::vector<Layer> layers;
    float below = 0;  // what a drawn part lies on
    for (auto& part : drawn.parts) {
        // A smaller z is nearer. A drawn part takes the value of the last other part before it in
        // the text, plus 0.01, so a face has to be written after its head and before the next
        // shape.
        const float nearness = part.over - (places[part.bones[0]] * Vec4(part.middle, 1)).z;
        if (!part.isDrawn) below = nearness;
        layers.push_back({part.isDrawn ? below + part.over + 0.01f : nearness, &part});
    }
    // Stable, so that parts equally near keep the order of the text.
    std::ranges::stable_sort(layers, {}, &Layer::nearness);

    const float size = GetTransform().Scale().y;
    if (figure->shadow > 0) {
        // A shadow of 30 at scale 1 reaches 42 to either side and 16.8 up and down, around a point
        // 4 right of the origin and 1 below. Its corners come first, so everything else covers it.
        const Vec2 half = Vec2(1.4f, 0.56f) * figure->shadow * size;
        const Rect& area = figure->shade.area;
        for (auto side : {Vec2(-1, -1), Vec2(1, -1), Vec2(1, 1), Vec2(-1, 1)})
            corners.push_back({side * half + Vec2(4, -1) * size,
                               {area.x + area.width * (side.x + 1) / 2, area.y + area.height * (1 - side.y) / 2}});
        indices = {0, 1, 2, 2, 3, 0};
    }

    // Kept between calls for their memory and shared by all figures: one Shape at a time.
    static std::vector<Vec3> spots, normals;
    for (auto& [_, part] : layers) {
        const Matrix &first = places[part->bones[0]], &second = places[part->bones[1]];
        const Vec3 joint = figure->bones[part->bones[1]].place;
        const bool bends = part->bones[0] != part->bones[1];
        spots.clear();
        normals.clear();
        for (auto& vertex : part->vertices) {
            Vec3 spot(first * Vec4(vertex.position, 1)), normal(first * Vec4(vertex.normal, 0));
            if (bends && vertex.second > 0) {
                // Vertices are stored in the space of the first bone; taking off the joint brings
                // them into that of the second. This holds when the second is a child of the
                // first, because its place is relative to its parent.
                spot = glm::mix(spot, Vec3(second * Vec4(vertex.position - joint, 1)), vertex.second);
                normal = glm::mix(normal, Vec3(second * Vec4(vertex.normal, 0)), vertex.second);
            }
            spots.push_back(spot);
            normals.push_back(glm::normalize(normal));
        }
        // The part in the dark of its tint, a little larger, and then itself.
        const Rect& area = part->picture.area;
        for (const float grown : {figure->rim * size, 0.f}) {
            const bool isRim = grown > 0;
            if (isRim && part->isDrawn) continue;
            const auto start = static_cast<uint32_t>(corners.size());
            for (size_t i = 0; i < spots.size(); ++i) {
                const Vec3& n = normals[i];
                const Vec2 flat(n);
                const float length = glm::length(flat);
                // The normal picks the light from the picture of a ball: facing us takes the
                // middle, 0.5, and facing right 0.96, still within the picture. A rim takes a
                // single spot near the corner.
                const Vec2 uv = part->isDrawn ? part->vertices[i].uv
                                : isRim       ? Vec2(0.03f)
                                              : Vec2(0.5f + 0.46f * n.x, 0.5f - 0.46f * n.y);
                // A normal that points straight at us has no direction on the page, so such a
                // vertex stays where it is.
                corners.push_back({Vec2(spots[i]) + (length > 1e-4f ? flat / length * grown : Vec2(0)),
                                   {area.x + uv.x * area.width, area.y + uv.y * area.height}});
            }
            for (size_t i = 0; i < part->indices.size(); i += 3) {
                const uint16_t* k = &part->indices[i];
                const Vec2 a(spots[k[0]]), b = Vec2(spots[k[1]]) - a, c = Vec2(spots[k[2]]) - a;
                // Kept if counter-clockwise as seen, which also drops the empty triangles at the
                // poles of a ball. The rim is judged by the same ungrown spots, so both rounds
                // keep the same triangles.
                if (b.x * c.y - b.y * c.x <= 0) continue;  // its back
                for (int j = 0; j < 3; ++j) indices.push_back(start + k[j]);
            }
        }
    }
    for (auto& corner : corners) low = glm::min(low, corner.place), high = glm::max(high, corner.place);
}

}  // namespace engine
