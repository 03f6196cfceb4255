#pragma once

// Where the story is, and how it has left the map.
//
// After a start, and when the player comes back from another map, people stand where the last task has put them, and it is
// as late as it was then. A task that plays on another map than the one on screen takes the player there: in its first dark
// moment, or before it begins if it has none. People whom the task does not name fade meanwhile, and in the dark all others go
// away, too.

#include "game/map/Locations.h"
#include "game/story/Story.h"

namespace story {

// Where the player has done his last task, or will do his first one.
std::string MapOfLatestTask(const StorylineProgression& story);

struct StoryMaps : composition::SystemComposer {
    struct Needs {
        map::Map& map;
        map::IMapLoader& loader;
        map::MainMapLocationSwitch& locations;
        StorylineProgressionCollection& storylines;
        ChapterTaskLoader& tasks;
        MapActionLogicRegistry& logics;
        StoryEvents& events;
        TaskRunEvents& runs;
        SkipController& skipping;
        StoryFadeEvents& fades;
        StoryProps& props;
        views::UIViewManager& screen;
    } needs;
    Routine<> Restore(map::IMapController* shown);  // as the last completed task has left it
    void LetMorningCome() const;                    // if that was yesterday: a day ends at night
    // In the dark: goes to the task's map, and sets it up as if these actions had been played.
    using Chosen = std::function<bool(const MapAction&)>;
    Routine<> SetUp(const ITaskInfo* task, map::IMapController* shown, Chosen isPlayed);

    std::string awaited{};  // the running task's map, until it is there
    std::vector<std::shared_ptr<void>> holds{};
    std::set<std::string> cast{};    // who speaks, listens or does something in it
    std::set<std::string> actors{};  // who does something: in the dark he comes, if he was away
    std::vector<Handle<engine::Object>> away{};
    Fiber change{FiberBucket::Update};
    On started{needs.runs.TaskRunStarted, [this](TaskRunContext& run) { Prepare(run); }};
    On faded{needs.fades.FadeCompleted, [this](FadeType how) {
                 if (!IsDark(how)) return;
                 Go(true);
                 ChangeCast();
             }};
    On arrived{needs.loader.MapLoaded, [this] { ClearStage(); }};
    On ended{needs.events.TaskEnded, [this] { End(); }};
    Routine<> Replay(const ITaskInfo* task, map::IMapController* shown, Chosen isPlayed);
    void Prepare(TaskRunContext& run);
    void Go(bool isDark);
    void ClearStage();
    void ChangeCast();
    void End();
    Routine<> Switch(std::string mapId, bool isDark);
};

}  // namespace story
