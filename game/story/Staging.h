#pragma once

// Where people stand while a task plays. Its text says beside what; the build finds the place, so that whoever talks is seen,
// whatever the things around him may look like.

#include "engine/base/Json.h"
#include "game/story/Tasks.h"

namespace map {
class Stage;
}

namespace story {

class DialogCharacterDatabase;

struct StagedPlace {
    FIELD() int line = 0;   // of the action, in its file
    FIELD() Vec2 at{0, 0};  // x and z
};

// So much to the right of a thing as we see it, and a little before it.
Vec3 PlaceBeside(const Vec3& thing, float aside);

// What the camera shows of the map's pictures when it looks at a thing: there is room for a title above it, and for those who
// talk beside it. A small thing stays among its neighbours.
Rect FrameOf(const Rect& thing);
constexpr float belowMiddle = 0.7f;  // so much of it is under the thing's middle
constexpr float portraits = 0.65f;   // so much of it those who talk may cover

using Standing = std::map<std::string, Vec3>;  // people, by their ids

struct Staged {
    std::vector<StagedPlace> places;
    std::map<StorylineChapter, Standing>
        asked;  // who is there while it asks how the story goes on: also in the chosen scene
};
Staged FindPlaces(const MapTask& task, const map::Stage& stage, const Json& propsOnMap, DialogCharacterDatabase& people,
                  Standing standing = {});

}  // namespace story
