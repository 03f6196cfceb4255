#pragma once

// Where features may show something of theirs around a level (game/views/ContentAreas.h), and who stands there otherwise.
//
//     LevelStartView      "Bottom", below the boosters
//     OutOfMovesView      "Top", above the panel
//     LevelCompletedView  "Bottom"

#include "game/views/ContentAreas.h"

namespace levelplay {

struct ContentAreaSelectorClientSystem : composition::SystemComposer {
    struct Needs {
        views::ContentAreas& areas;
    } needs;
    composition::Step figures{[this] {
        needs.areas.Offer("OutOfMovesView", {.id = "Figure", .look = "LevelPlaying/MainOutOfMovesCharacter"});
        needs.areas.Offer("LevelCompletedView", {.id = "Figure", .look = "LevelPlaying/MainLevelCompletedCharacter"});
    }};
};

}  // namespace levelplay
