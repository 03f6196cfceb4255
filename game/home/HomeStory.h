#pragma once

// The story plays on the map while that is on screen. Its intros come before any pop-up.

#include "game/home/MapIdle.h"
#include "game/story/Story.h"

namespace home {

struct HomeStory : composition::SystemComposer {
    struct Needs {
        MainMapStateFactory& maps;
        MapIdleHandler& idle;
        story::StorylineProgressionCollection& storylines;
        story::StoryEvents& events;
        story::TaskRunner& runner;
    } needs;
    std::optional<story::StoryController> controller;  // while the map has the screen
    On created{needs.maps.StateCreated, [this](auto& state) { Join(state); }};
    composition::Step popUps{
        [this] { needs.idle.RegisterRunChecker([this] { return !controller || !controller->IsStoryInProgress(); }); }};

    On acquired, lost, stepped;
    void Join(MainMapState& state);
};

}  // namespace home
