#pragma once

// Where the player sees what can be done next, and buys it with stars.

#include "game/feature/MapButton.h"
#include "game/story/Story.h"
#include "game/ui/Button.h"

namespace story {

class COMPONENT() TaskRow : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> price;
    FIELD() Handle<ui::UIButton> buy;
};

class COMPONENT() TaskPanelView : public views::UIView {
public:
    FIELD() Handle<TaskRow> rowTemplate;
    FIELD() Handle<Object> rows;
    FIELD() Handle<ui::UILabel> day;
    FIELD() Handle<Object> nothing;  // shown when there is nothing to do
    BUTTON(Closed) Event<> Closed;
    const ITaskInfo* Chosen = nullptr;
    Event<> Chose;

    void Fill(const StorylineProgression& story);

private:
    std::vector<On> clicks;
};

struct TaskPanel : composition::SystemComposer {
    struct Needs {
        StorylineProgressionCollection& storylines;
        StoryEvents& events;
        economy::InventoryService& inventory;
        views::IViewPresentation& views;
        liveops::ButtonAreaRegistration& buttons;
    } needs;
    features::MapButton button{
        needs.buttons,
        {.area = liveops::ButtonAreaCategory::Tasks,
         .look = "Story/TasksButton",
         .isThere = [this] { return needs.storylines.DoesStorylineExist(StorylineDatabase::Main); },
         .clicked = [this] { return Show(); }}};
    Routine<> Show();
};

}  // namespace story
