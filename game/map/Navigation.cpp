#include "game/map/Navigation.h"

#include <recastnavigation/DetourNavMeshBuilder.h>
#include <recastnavigation/DetourNavMeshQuery.h>
#include <recastnavigation/Recast.h>

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"

namespace map {

namespace {

// In units of the map.
constexpr float cell = 10, climb = 20, height = 200, radius = 20, smallestRegion = 100;
constexpr float reach = 500;  // how far a place may be from where one can walk
constexpr int mostCorners = 256;

template <class T, void (*Free)(T*)> struct Freed {
    void operator()(T* object) const { Free(object); }
};
template <class T, void (*Free)(T*)> using Owned = std::unique_ptr<T, Freed<T, Free>>;

std::vector<float> AtGround(std::span<const Vec2> outline) {
    std::vector<float> corners;
    for (auto& corner : outline) corners.insert(corners.end(), {corner.x, 0, corner.y});
    return corners;
}

unsigned char AreaOf(const MapCollisionData& one) { return one.IsNavigable() ? one.layerIndex : RC_NULL_AREA; }

// The ground as cells, without those that are taken or too near to them.
Owned<rcCompactHeightfield, rcFreeCompactHeightfield> FreeCells(rcContext& context,
                                                                const MapCollisionsAsset& collisions) {
    const std::vector<float> ground = AtGround(collisions.ground);
    const int corners = collisions.ground.size();
    float low[3], high[3];
    rcCalcBounds(ground.data(), corners, low, high);
    high[1] += height;
    int width, depth;
    rcCalcGridSize(low, high, cell, &width, &depth);

    Owned<rcHeightfield, rcFreeHeightField> solid(rcAllocHeightfield());
    if (!rcCreateHeightfield(&context, *solid, width, depth, low, high, cell, cell)) return nullptr;
    for (int i = 2; i < corners; ++i)
        rcRasterizeTriangle(&context, &ground[0], &ground[3 * i - 3], &ground[3 * i], RC_WALKABLE_AREA, *solid, 1);

    Owned<rcCompactHeightfield, rcFreeCompactHeightfield> cells(rcAllocCompactHeightfield());
    if (!rcBuildCompactHeightfield(&context, height / cell, climb / cell, *solid, *cells)) return nullptr;
    for (auto& one : collisions.AllData)
        rcMarkConvexPolyArea(&context, AtGround(one.outline).data(), one.outline.size(), -cell, cell, AreaOf(one),
                             *cells);
    rcErodeWalkableArea(&context, radius / cell, *cells);
    return cells;
}

Owned<rcPolyMesh, rcFreePolyMesh> BuildPolygons(const MapCollisionsAsset& collisions) {
    rcContext context(false);
    const auto cells = FreeCells(context, collisions);
    if (!cells || !rcBuildDistanceField(&context, *cells) ||
        !rcBuildRegions(&context, *cells, 0, smallestRegion / (cell * cell), 0))
        return nullptr;
    Owned<rcContourSet, rcFreeContourSet> contours(rcAllocContourSet());
    Owned<rcPolyMesh, rcFreePolyMesh> polygons(rcAllocPolyMesh());
    if (!rcBuildContours(&context, *cells, 1.3f, 0, *contours) ||
        !rcBuildPolyMesh(&context, *contours, DT_VERTS_PER_POLYGON, *polygons))
        return nullptr;
    std::transform(polygons->areas, polygons->areas + polygons->npolys, polygons->flags,
                   [](int area) { return area == RC_WALKABLE_AREA ? 1 : 1 << area; });
    return polygons;
}

// The mesh as the library keeps it; empty if there is no ground.
std::string BuildMesh(const MapCollisionsAsset& collisions) {
    if (collisions.ground.size() < 3) return {};
    const auto polygons = BuildPolygons(collisions);
    if (!polygons) return {};
    dtNavMeshCreateParams from{};
    from.verts = polygons->verts;
    from.vertCount = polygons->nverts;
    from.polys = polygons->polys;
    from.polyAreas = polygons->areas;
    from.polyFlags = polygons->flags;
    from.polyCount = polygons->npolys;
    from.nvp = polygons->nvp;
    std::copy_n(polygons->bmin, 3, from.bmin);
    std::copy_n(polygons->bmax, 3, from.bmax);
    from.walkableHeight = height;
    from.walkableRadius = radius;
    from.walkableClimb = climb;
    from.cs = from.ch = cell;
    from.buildBvTree = true;
    unsigned char* data = nullptr;
    int size = 0;
    if (!dtCreateNavMeshData(&from, &data, &size)) return {};
    const OnExit freed{[&] { dtFree(data); }};
    return {reinterpret_cast<const char*>(data), static_cast<size_t>(size)};
}

}  // namespace

std::vector<Vec2> MapObstacle::Outline() const {
    std::vector<Vec2> corners = outline;
    for (auto& corner : corners) corner += Vec2(GetTransform().Position().x, GetTransform().Position().z);
    return corners;
}

// ---- The mesh ----

struct MapNavigationMesh::Mesh {
    bool Take(std::string built);

    struct Place {
        dtPolyRef polygon = 0;
        Vec3 point{0, 0, 0};
    };
    Place Nearest(const Vec3& to, const dtQueryFilter& filter) const {
        Place place;
        const float around[3] = {reach, height, reach};
        if (isReady) query.findNearestPoly(&to.x, around, &filter, &place.polygon, &place.point.x);
        return place;
    }

    std::string data;  // of the mesh
    dtNavMesh mesh;
    dtNavMeshQuery query;
    dtQueryFilter filter;  // also what each kind of ground costs
    bool isReady = false;
};

bool MapNavigationMesh::Mesh::Take(std::string built) {
    data = std::move(built);
    auto* bytes = reinterpret_cast<unsigned char*>(data.data());
    isReady = data.size() > sizeof(dtMeshHeader) &&
              dtStatusSucceed(mesh.init(bytes, static_cast<int>(data.size()), 0)) &&
              dtStatusSucceed(query.init(&mesh, 2048));
    return isReady;
}

std::string MapNavigationMesh::Pack(const MapCollisionsAsset& collisions) {
    return engine::ToBase64(BuildMesh(collisions));
}

void MapNavigationMesh::Load(const MapCollisionsAsset& collisions) {
    Unload();
    if (collisions.ground.size() < 3) {
        building = nullptr;  // nothing is to come
        return;
    }
    // The player comes back to the same few maps after each level.
    static std::vector<std::pair<std::shared_ptr<MapCollisionsAsset>, MapNavigationMesh>> known;
    auto isSame = [&](auto& one) {
        return one.first->ground == collisions.ground && one.first->AllData == collisions.AllData;
    };
    if (auto found = std::ranges::find_if(known, isSame); found != known.end()) {
        *this = found->second;
        return;
    }
    auto copy = std::make_shared<MapCollisionsAsset>();
    copy->ground = collisions.ground;
    copy->AllData = collisions.AllData;
    copy->mesh = collisions.mesh;
    mesh = std::make_shared<Mesh>();
    for (auto& one : collisions.AllData) mesh->filter.setAreaCost(AreaOf(one), std::max(1.f, one.traversalCost));
    building = engine::Background::Run([copy, mesh = mesh] {
        const std::string packed = std::exchange(copy->mesh, {});
        if (!mesh->Take(engine::FromBase64(packed).value_or(""))) mesh->Take(BuildMesh(*copy));
    });
    constexpr size_t most = 4;
    if (known.size() == most) known.erase(known.begin());
    known.emplace_back(copy, *this);
}

// Who waits for ways waits for those of the next map.
void MapNavigationMesh::Unload() {
    building = std::make_shared<engine::Background>();  // never done
    mesh = nullptr;
}

// ---- Ways ----

std::optional<Vec3> MapNavigationMesh::FindClosestPosition(const Vec3& to) const {
    const auto* ready = Ready();
    const auto place = ready ? ready->Nearest(to, ready->filter) : Mesh::Place{};
    if (!place.polygon) return std::nullopt;
    return Vec3(place.point.x, to.y, place.point.z);
}

std::optional<MapNavigationMesh::Path> MapNavigationMesh::GetPath(const Vec3& start, const Vec3& destination,
                                                                  unsigned areaMask) const {
    const auto* ready = Ready();
    if (!ready) return std::nullopt;
    dtQueryFilter filter = ready->filter;
    filter.setIncludeFlags(static_cast<unsigned short>(areaMask));
    const auto from = ready->Nearest(start, filter), to = ready->Nearest(destination, filter);
    if (!from.polygon || !to.polygon) return std::nullopt;
    dtPolyRef polygons[mostCorners];
    int count = 0;
    ready->query.findPath(from.polygon, to.polygon, &from.point.x, &to.point.x, &filter, polygons, &count, mostCorners);
    if (count == 0 || polygons[count - 1] != to.polygon) return std::nullopt;
    Vec3 corners[mostCorners];
    ready->query.findStraightPath(&from.point.x, &to.point.x, polygons, count, &corners[0].x, nullptr, nullptr, &count,
                                  mostCorners);
    // What stands in the way at either end is left, or entered, straight.
    Path path{start};
    auto add = [&](Vec3 corner) {
        corner.y = start.y;
        if (glm::distance(corner, path.back()) > 1) path.push_back(corner);
    };
    std::ranges::for_each(std::span(corners, count), add);
    add(destination);
    path.back() = destination;
    return path;
}

Routine<> MapNavigationMesh::PathFind(Walk walk) const {
    while (mesh && IsBuildingMesh()) co_await Frame{};
    Path corners{walk.start, walk.destination};
    if (!walk.isStraight) corners = GetPath(walk.start, walk.destination).value_or(corners);
    float length = 0, behind = 0;
    for (size_t i = 1; i < corners.size(); ++i) length += glm::distance(corners[i - 1], corners[i]);
    for (size_t i = 1; i < corners.size(); ++i) {
        const Vec3 from = corners[i - 1], way = corners[i] - from;
        const float distance = glm::length(way);
        for (float walked = 0; walked < distance;) {
            walk.moved(from + way * (walked / distance), way / distance);
            if (walk.progressed) walk.progressed(length, behind + walked);
            walked += walk.speed() * engine::Clock::FrameTime();
            co_await Frame{};
        }
        behind += distance;
    }
    if (walk.targetDirection) walk.moved(corners.back(), *walk.targetDirection);
}

}  // namespace map
