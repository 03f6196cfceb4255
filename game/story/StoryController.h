#pragma once

// From the wish to play a task to its end on the map.
//
//     StoryController       while the map is on screen: plays what was bought, and intros that wait, one at a time
//     TaskRunner            one run of a task; features join in before it starts, and hear when it ends
//     TaskCompletion        pays for a bought task and completes it when its run ends, however it ends
//
// A task that can't be loaded is not begun: it stays open and costs nothing.

#include "game/story/ActionLogic.h"

namespace economy {
class InventoryService;
}

namespace story {

class StorylineProgression;
class StorylineProgressionCollection;

struct LoadedTask {
    MapTask* task = nullptr;  // none: it is not there
    std::shared_ptr<const void> content;
    std::string error;  // and why
};
class ITaskLoader {
public:
    virtual ~ITaskLoader() = default;
    virtual Routine<LoadedTask> LoadTask(const ITaskInfo* task) = 0;  // with its texts
};

class TaskRunner {
public:
    TaskRunner(StorylineProgressionCollection& storylines, ITaskLoader& loader, const MapActionLogicRegistry& logics,
               SkipController& skipping, StoryEvents& events, TaskRunEvents& runEvents)
        : storylines(storylines),
          loader(loader),
          logics(logics),
          skipping(skipping),
          events(events),
          runEvents(runEvents) {}

    Event<const ITaskInfo&> TaskWillEnd;
    Event<const ITaskInfo&, const std::string&> TaskFailed;  // it can't be loaded, or not be played to its end; and why
    BreakableHookList<const ITaskInfo*> TaskRequested;  // a hook that answers true calls it off: it stays open and free
    HookList<StorylineProgression*, const ITaskInfo*> PreTaskStarted;

    int FirstLine = 0;  // of the next task, for who works on it: what stands before is set up at once

    const ITaskInfo* Present = nullptr;  // while one runs, or features prepare it

    Routine<LoadedTask> Load(const ITaskInfo* task);
    // `preEnded` is called when the run ends, before all others hear of it.
    Routine<> RunTask(const ITaskInfo* task, map::IMapController& map, std::function<void()> preEnded = {});
    // As a part of the one that runs. False: it can't be loaded.
    Routine<bool> RunWithinTask(const ITaskInfo* task, map::IMapController& map);

private:
    Routine<> Play(LoadedTask loaded, const ITaskInfo* task, map::IMapController* map);
    StorylineProgressionCollection& storylines;
    ITaskLoader& loader;
    const MapActionLogicRegistry& logics;
    SkipController& skipping;
    StoryEvents& events;
    TaskRunEvents& runEvents;
};

class TaskCompletion {
public:
    TaskCompletion(StoryEvents& events, TaskRunner& runner, StorylineProgressionCollection& storylines,
                   economy::InventoryService& inventory);
    void Buy(const ITaskInfo& task, std::optional<TaskCost> price);  // as soon as its run ends
    void Complete(const ITaskInfo& task, const std::optional<TaskCost>& price);

private:
    void TaskWillEnd(const ITaskInfo& task);
    StorylineProgressionCollection& storylines;
    economy::InventoryService& inventory;
    const ITaskInfo* bought = nullptr;
    std::optional<TaskCost> cost;
    On buying, ending;
};

class StoryController {
public:
    StoryController(StoryEvents& events, TaskRunner& runner, map::IMapController& map,
                    std::vector<StorylineProgression*> storylines);

    // The map can't be touched meanwhile, and its buttons are away.
    void Start(const ITaskInfo* task) { logic.Start(PlayTask(task)); }
    void Start(Routine<> story) { logic.Start(Perform(std::move(story))); }
    bool TryPlayPendingIntro();  // unless something plays; true if one begins
    bool IsStoryInProgress() const { return !logic.IsTerminated(); }
    bool Step();  // once a frame, while the map runs; a second call in the same frame does nothing

private:
    Routine<> PlayTask(const ITaskInfo* task, std::function<void()> onComplete = {});
    Routine<> Perform(Routine<> story, const ITaskInfo* task = nullptr);
    const ITaskInfo* PendingIntro() const;
    TaskRunner& runner;
    map::IMapController& map;
    const std::vector<StorylineProgression*> storylines;
    Fiber logic{FiberBucket::Manual};
    int steppedInFrame = -1;
    On bought;
};

}  // namespace story
