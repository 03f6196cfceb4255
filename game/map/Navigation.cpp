#include "game/map/Navigation.h"

#include "engine/base/Clock.h"

namespace map {

std::optional<MapNavigationMesh::Path> MapNavigationMesh::GetPath(const Vec3& start, const Vec3& destination,
                                                                  int) const {
    return Path{start, destination};
}

Routine<> MapNavigationMesh::PathFind(Walk walk) const {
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
