#pragma once

// Where the player sees what can be done next, and buys it with stars.

#include "game/feature/MapButton.h"
#include "game/story/Story.h"
#include "game/ui/Button.h"
#include "game/ui/SpriteVariants.h"
#include "game/views/Progress.h"

namespace story {

class COMPONENT() TaskRow : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> picture;  // of what the task puts there
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> price;
    FIELD() Handle<ui::UIButton> buy;
};

class COMPONENT() TaskPanelView : public views::UIView {
public:
    FIELD() Handle<TaskRow> rowTemplate;
    FIELD() Handle<Object> rows;
    FIELD() Handle<ui::UILabel> day;
    FIELD() Handle<views::AnimatedProgressBar> progress;  // of the day
    FIELD() Handle<Object> nothing;                       // shown when there is nothing to do
    BUTTON(Closed) Event<> Closed;
    const ITaskInfo* Chosen = nullptr;
    Event<> Chose;

    using Pictures = std::function<Handle<engine::Texture>(const ITaskInfo&)>;
    void Fill(const StorylineProgression& story, const Pictures& pictures);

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
        StoryProps& props;
        map::MapAreasService& areas;
    } needs;
    features::MapButton button{
        needs.buttons,
        {.area = liveops::ButtonAreaCategory::Tasks,
         .look = "Story/TasksButton",
         .isThere = [this] { return needs.storylines.DoesStorylineExist(StorylineDatabase::Main); },
         .clicked = [this] { return Show(); }}};
    Routine<> Show();
    Handle<engine::Texture> PictureOf(const ITaskInfo& task) const;  // none while the place is not there
};

}  // namespace story
