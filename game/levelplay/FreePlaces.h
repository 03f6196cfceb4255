#pragma once

// Who stands in the free places around a level (AroundLevel.h) where no feature does.

#include "game/levelplay/AroundLevel.h"
#include "game/views/ContentAreas.h"

namespace levelplay {

struct ContentAreaSelectorClientSystem : composition::SystemComposer {
    struct Needs {
        views::ContentAreas& areas;
        LevelCompletedSequenceFactory& wonLevels;
    } needs;
    PROVIDES LevelPlaces places{needs.areas, needs.wonLevels};
    composition::Step figures{[this] {
        needs.areas.Offer("OutOfMovesView", {.id = "Figure", .look = "LevelPlaying/MainOutOfMovesCharacter"});
        needs.areas.Offer("LevelCompletedView", {.id = "Figure",
                                                 .look = "LevelPlaying/MainLevelCompletedCharacter",
                                                 .isThere = [this] { return !places.AnySteps(); }});
    }};
};

}  // namespace levelplay
