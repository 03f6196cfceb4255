#pragma once

// The story plays on the map while that is on screen. An intro begins with the map, or once the map is quiet, and comes before
// any pop-up. Meanwhile people and animals belong to it.

#include "game/composition/LifeCycle.h"
#include "game/home/HomeScreen.h"
#include "game/home/MapButtons.h"
#include "game/map/AnimationPersistence.h"
#include "game/map/Locations.h"
#include "game/story/StartChapter.h"
#include "game/story/StoryController.h"
#include "game/story/WholeDay.h"

namespace home {

struct HomeStory : composition::SystemComposer {
    struct Needs {
        FlowStack& flows;
        MainMapStateFactory& maps;
        story::StorylineProgressionCollection& storylines;
        story::StartChapter& start;
        story::StoryEvents& events;
        story::TaskRunner& runner;
        map::MapPersistence& lastMap;
        map::MapAnimationPersistence& animations;
        map::IMapLoader& loader;
        story::StoryMaps& places;
        story::StoryProps& props;
        story::WholeDay& day;
        PlayButton& playButton;
        views::UIViewManager& screen;
        composition::IApplicationLifeCycleEvents& life;
    } needs;
    std::optional<story::StoryController> controller;  // while the map has the screen
    On created{needs.maps.StateCreated, [this](auto& state) { Join(state); }};
    On completed{needs.events.TaskCompleted, [this](auto& task) {
                     if (task.StorylineId == story::StorylineDatabase::Main) needs.lastMap.Save();
                     needs.animations.Save();
                 }};

    On lacksStars{needs.events.PlayLevelClicked, [this] { needs.playButton.Pressed.Raise(); }};
    // One beside the story's own course, such as an event's greeting: the file's name without its place. It changes nothing
    // in how far the player is. Without the map on screen, or without such a task, nothing plays.
    Routine<> PlayTask(std::string storyline, std::string name);
    void SkipTask(const std::string& storyline, const std::string& name);  // the garden is as if it had played

    bool hasNewTasks = false;
    bool wasCutOff = false;  // the map lost the screen in the middle of a story
    Fiber restoring{FiberBucket::Update}, homecoming{FiberBucket::Update};
    On acquired, lost, stepped, bought, unlocked, loaded, returned, quitting;
    void Join(MainMapState& state);
    void Restore(MainMapState& state);
    void Step(MainMapState& state);
    const story::ITaskInfo* FindTask(const std::string& storyline, const std::string& name) const;
    Routine<> ComeHome(map::Map* map) const;
};

}  // namespace home
