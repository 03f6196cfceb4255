#pragma once

// What can be done next says so on the map: after a task a bubble shows each new one, with its picture and its price. A press
// opens the list of tasks.
//
// Usually it comes and goes. To a new player it stays until he presses it, or begins his first task in another way.

#include "game/story/TaskPanel.h"

namespace engine {
class ParticleSystem;
}

namespace story {

class COMPONENT() NewTaskBubble : public engine::Component {
public:
    FIELD() Handle<Object> pivot;
    FIELD() Handle<ui::UITextureQuad> icon;
    FIELD() Handle<Object> iconless;  // in its place for tasks that build nothing
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> starPrice;
    FIELD() Handle<Object> starPivot;
    FIELD() Handle<engine::ParticleSystem> particles;
    FIELD() engine::Curve appearing;
    FIELD() float shownFor = 3.5f;

    const ITaskInfo* CurrentTask = nullptr;  // while one is shown
    std::vector<const ITaskInfo*> Tasks;     // this one, and those that come after it
    void StartAnimatingNewTasks(std::vector<const ITaskInfo*> tasks, TaskPanelView::Pictures pictures, bool stays);
    void StopAnimating();

protected:
    void Update() override;

private:
    Routine<> AnimateNewTasks(TaskPanelView::Pictures pictures, bool stays);
    void Show(const ITaskInfo& task, const TaskPanelView::Pictures& pictures);
    float size = 0, room = 1;
    Fiber pictured{FiberBucket::Manual}, fiber{FiberBucket::Manual};
};

struct NewTaskButton : composition::SystemComposer {
    struct Needs {
        StorylineProgressionCollection& storylines;
        StoryEvents& events;
        liveops::ButtonAreaRegistration& buttons;
        TaskPanel& panel;
    } needs;
    features::MapButton button{needs.buttons,
                               {.area = liveops::ButtonAreaCategory::None,
                                .look = "Story/NewTaskBubble",
                                .clicked = [this] { return Pressed(); },
                                .created = [this](auto&) { Remind(); }}};

    NewTaskBubble* Bubble() const;  // none while the buttons are not on screen

    std::vector<const ITaskInfo*> unlockedTasks;  // since the last task has ended
    On unlocked{needs.events.NewTaskUnlocked, [this](auto& task) {
                    if (IsForMain(task)) unlockedTasks.push_back(&task);
                }};
    On ended{needs.events.TaskEnded, [this](auto& task) { TaskEnded(task); }};
    On moved{needs.events.NewTasksUnlocked, [this] { DropOutdated(); }};
    On opened{needs.events.BrowseTasksStarted, [this] {
                  if (auto* bubble = Bubble()) bubble->StopAnimating();
              }};

private:
    static bool IsForMain(const ITaskInfo& task) { return task.StorylineId == StorylineDatabase::Main; }
    bool HasBegun() const;  // his first task is done
    void Remind();
    void TaskEnded(const ITaskInfo& task);
    std::vector<const ITaskInfo*> StillToDo(std::vector<const ITaskInfo*> tasks) const;
    void Show(std::vector<const ITaskInfo*> tasks);
    void DropOutdated();  // the story went on elsewhere, such as on another phone
    Routine<> Pressed();
};

}  // namespace story
