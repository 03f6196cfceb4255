#include "game/match3/visual/BoardGround.h"

#include "game/match3/Health.h"
#include "game/match3/visual/VisualSimulation.h"

namespace match3 {

void CellMeshSystem::LogicEntityAdded(Entity& cell) {
    cells.insert(cell.GetComponent<BoardPosition>()->Position());
    MarkDirty();
}

void CellMeshSystem::LogicEntityRemoved(Entity& cell) {
    cells.erase(cell.GetComponent<BoardPosition>()->Position());
    MarkDirty();
}

void CellMeshSystem::VisualStep(float) {
    if (!std::exchange(isDirty, false)) return;
    if (!renderer) {
        Object& object = Object::Create("Mesh", &GetObject());
        object.layer = GetObject().layer;
        object.transform.SetLocalPosition({0, 0, zPos});
        material = std::make_unique<engine::Material>();
        material->texture = texture;
        renderer = &object.Add<engine::MeshRenderer>();
        renderer->material = material.get();
    }
    engine::MeshBuilder builder;
    Build(builder);
    builder.TransformVertices(glm::scale(Matrix(1), Vec3(cellSize, cellSize, 1)));
    renderer->mesh = std::move(builder.mesh);
}

int CellBackgroundSystem::Variation(Point cell) const {
    const int variation = (cell.y + 2 * (cell.x % 2)) % numberOfVariations;
    return variation < 0 ? variation + numberOfVariations : variation;
}

void CellBackgroundSystem::AddTile(engine::MeshBuilder& builder, Point cell, const Color& color) const {
    const float width = 1.0f / static_cast<float>(numberOfVariations);
    builder.AddQuad(glm::translate(Matrix(1), Vec3(cell.x, cell.y, 0)), Vec2(0.5f),
                    {static_cast<float>(Variation(cell)) * width, 0, width, 1}, color);
}

void CellBackgroundSystem::Build(engine::MeshBuilder& builder) {
    for (Point cell : cells) AddTile(builder, cell, Color{1, 1, 1, 1});
}

void CellRegionOverlaySystem::LogicInitialize() {
    regions = LogicWorld().GetSystem<RegionSystem>();
    if (regions) regionChanged = On(regions->RegionChanged, [this] { MarkDirty(); });
}

void CellRegionOverlaySystem::VisualStep(float dt) {
    if (Runner().Instant) return;  // whoever makes a level wants to see all of it
    const auto* board = GetObject().FindAbove<BlastVisualLevelSimulation>();
    const bool moves = board && board->IsScrolling();
    if (std::exchange(isHidden, moves) != moves) MarkDirty();
    CellMeshSystem::VisualStep(dt);
}

void CellRegionOverlaySystem::Build(engine::MeshBuilder& builder) {
    for (Point cell : cells)
        if (!isHidden && regions && !regions->IsInActiveRegion(cell)) AddTile(builder, cell, tint);
}

namespace {

// Clockwise from the right.
constexpr std::array<Point, 8> directions{{{1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}}};
Point Direction(int index) { return directions[static_cast<size_t>((index + 8) % 8)]; }

// The frame's picture is a nine-slice: this much of it is a corner, and so wide is a corner in cells.
constexpr Vec2 cornerPart{24.0f / 137, 46.0f / 167};
constexpr Vec2 cornerSize{0.2f, 0.4f};

// From start to end along one axis, for a piece below (-1), beside (0) or above (1) the middle.
std::pair<float, float> PartOf(int side, float low, float corner, float high) {
    if (side < 0) return {low, low + corner};
    if (side > 0) return {high - corner, high};
    return {low + corner, high - corner};
}

void AddPiece(engine::MeshBuilder& builder, Point cell, int direction) {
    const Point side = Direction(direction);
    const auto [x0, x1] = PartOf(side.x, -0.5f - cornerSize.x, cornerSize.x, 0.5f + cornerSize.x);
    const auto [y0, y1] = PartOf(side.y, -0.5f - cornerSize.y, cornerSize.y, 0.5f + cornerSize.y);
    const auto [s0, s1] = PartOf(side.x, 0, cornerPart.x, 1);
    const auto [t0, t1] = PartOf(side.y, 0, cornerPart.y, 1);
    const Vec3 centre{cell.x + (x0 + x1) / 2, cell.y + (y0 + y1) / 2, 0};
    builder.AddQuad(glm::translate(Matrix(1), centre), Vec2(x1 - x0, y1 - y0) / 2.0f, {s0, t0, s1 - s0, t1 - t0},
                    Color{1, 1, 1, 1});
}

}  // namespace

void BoardEdgeSystem::Build(engine::MeshBuilder& builder) {
    const auto hasCell = [this](Point cell, int direction) { return IsTileAtPosition(cell + Direction(direction)); };
    for (Point cell : cells) {
        std::bitset<8> drawn;  // a corner belongs to two sides
        const auto add = [&](int direction) {
            const size_t index = static_cast<size_t>((direction + 8) % 8);
            if (!drawn[index]) AddPiece(builder, cell, direction);
            drawn.set(index);
        };
        for (int side : {2, 0, 4, 6}) {
            if (hasCell(cell, side)) continue;
            add(side);
            // Where the frame runs straight on into the neighbour's, it needs no corner.
            for (int turn : {-1, 1})
                if (hasCell(cell, side + turn) || !hasCell(cell, side + 2 * turn)) add(side + turn);
        }
    }
}

// ---- Joined pieces ----

// A piece goes with its last hit point. The rules remove it only after all other hits of the same attack.
void JoinedPieceSystem::LogicEntityAdded(Entity& entity) {
    Cover(entity, true);
    if (auto* health = entity.GetComponent<Health>())
        Listen(entity, health->HealthChanged, [this, &entity](Health& changed) {
            if (changed.Hitpoints() < 1) Cover(entity, false);
        });
}

void JoinedPieceSystem::LogicEntityRemoved(Entity& entity) {
    auto* health = entity.GetComponent<Health>();
    if (!health || health->Hitpoints() > 0) Cover(entity, false);
}

void JoinedPieceSystem::Cover(Entity& entity, bool isThere) {
    if (entity.GetComponent<Identifiable>()->Id != piece) return;
    Runner().Run([=, this, cell = entity.GetComponent<BoardPosition>()->Position()] {
        if (isThere)
            cells.insert(cell);
        else
            cells.erase(cell);
        MarkDirty();
    });
}

void JoinedPieceSystem::LogicWorldCleared() {
    cells.clear();
    MarkDirty();
}

void SpreadableVisualSystem::VisualStep(float dt) {
    if (!cells.empty()) {
        waveTime = std::fmod(waveTime + scrollSpeed * dt, 2 * glm::pi<float>());
        MarkDirty();
    }
    JoinedPieceSystem::VisualStep(dt);
}

// Each cell has four quarters. Each takes a corner of the picture where both of its sides are open, a slice of the edge
// where one is, and the plain middle where none is.
void SpreadableVisualSystem::Build(engine::MeshBuilder& builder) {
    constexpr float overhang = 0.125f;  // below the lower edge
    static constexpr std::array<Point, 4> quarters{{{-1, 1}, {1, 1}, {1, -1}, {-1, -1}}};
    for (Point cell : cells) {
        const auto isCorner = [&](Point quarter) {
            return !IsTileAtPosition(cell + Point(quarter.x, 0)) && !IsTileAtPosition(cell + Point(0, quarter.y));
        };
        if (onlyDoCorners && std::ranges::none_of(quarters, isCorner)) continue;
        for (Point quarter : quarters) {
            const bool beside = IsTileAtPosition(cell + Point(quarter.x, 0));
            const bool beyond = IsTileAtPosition(cell + Point(0, quarter.y));
            const auto part = [](int side, bool isCovered, bool isOtherCovered) -> std::pair<float, float> {
                if (!isCovered) return {side < 0 ? 0.0f : 0.5f, 0.5f};
                if (!isOtherCovered) return {0.5f, 0.0f};
                return {side < 0 ? 0.25f : 0.5f, 0.25f};
            };
            const auto [u, width] = part(quarter.x, beside, beyond);
            const auto [v, height] = part(quarter.y, beyond, beside);
            const float low = quarter.y < 0 && !beyond ? overhang : 0;
            builder.AddQuad(
                glm::translate(Matrix(1),
                               Vec3(static_cast<float>(cell.x) + static_cast<float>(quarter.x) / 4,
                                    static_cast<float>(cell.y) + static_cast<float>(quarter.y) / 4 - low / 2, 0)),
                {0.25f, 0.25f + low / 2}, {u, v, width, height}, Color{1, 1, 1, 1});
        }
    }
    // Neighbours share their corners' places, and so they move together.
    for (auto& vertex : builder.mesh.vertices) {
        const float wave = std::sin(waveTime - vertex.position.x * 1.1f - vertex.position.y * 0.7f);
        vertex.position += Vec3(wave, wave * 0.6f, 0) * waveHeight;
        const auto light = static_cast<uint8_t>(255 * (1 - waveShade * (0.5f - 0.5f * wave)));
        vertex.color = {light, light, light, 255};
    }
}

void VisualBubbleSystem::VisualStep(float dt) {
    std::unordered_map<Point, Vec2> now;
    for (const Entity* twin : VisualEntities()) {
        const auto& transform = *twin->GetComponent<Transform2d>();
        const Vec2 push = glm::round(transform.Offset);  // the last bit of the way back is not worth a new mesh
        if (push != Vec2(0) && twin->GetComponent<Renderable>()->TemplateId == piece)
            now[VisualToLogic(transform.Position)] = push / cellSize;
    }
    if (now != pushed) {
        pushed = std::move(now);
        MarkDirty();
    }
    Grow(dt);
    JoinedPieceSystem::VisualStep(dt);
}

void VisualBubbleSystem::Grow(float dt) {
    std::erase_if(ages, [this](auto& bubble) { return !IsTileAtPosition(bubble.first); });
    for (Point cell : cells) {
        if (TouchesOthers(cell)) continue;
        ages[cell] += Runner().LogicStep < 1 ? growsFor : dt;  // those of the level are there from the start
        if (TouchesOthers(cell)) MarkDirty();
    }
}

Vec2 VisualBubbleSystem::PlaceOf(Point bubble) const {
    const auto push = pushed.find(bubble);
    return Vec2(bubble.x, bubble.y) + (push == pushed.end() ? Vec2(0) : push->second);
}

void VisualBubbleSystem::Build(engine::MeshBuilder& builder) {
    for (Point cell : cells)
        for (Point side : {Point(1, 0), Point(0, 1)}) {
            if (!TouchesOthers(cell) || !TouchesOthers(cell + side)) continue;
            const Vec2 from = PlaceOf(cell), way = PlaceOf(cell + side) - from;
            const Matrix place = glm::translate(Matrix(1), Vec3(from + way / 2.0f, 0));
            const Matrix turned = glm::rotate(place, std::atan2(way.y, way.x), Vec3(0, 0, 1));
            const float length = std::max(jointSize.x + glm::length(way) - 1, 0.0f);
            builder.AddQuad(turned, Vec2(length, jointSize.y) / 2.0f, {0, 0, 1, 1}, Color{1, 1, 1, 1});
        }
}

}  // namespace match3
