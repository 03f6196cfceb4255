#pragma once

// Where the player sees what can be done next, and buys it with stars.
//
// What he has done since he was here last comes first: the task is ticked off and goes, the others close up, the day's bar
// moves on, and the gifts that it reaches are his.

#include "game/economy/RewardGrid.h"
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
    FIELD() Handle<ui::UIButton> take;  // in place of `buy`, when it costs nothing
    FIELD() Handle<Object> tick;        // in place of both, when it is done
};

// A gift on the day's bar. A tap on it says what is in there.
class COMPONENT() StoryRewardIndicator : public economy::RewardIndicatorBase {
public:
    FIELD() Handle<ui::UISprite> rewardSprite;
    FIELD() std::vector<std::string> spriteNames;  // by the gift's type
    FIELD() Handle<economy::RewardGrid> rewardGrid;
    void Initialize(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory);
    float Place = 0;  // on the bar
};

class COMPONENT() TaskPanelView : public views::UIView {
public:
    FIELD() Handle<ui::UIElement> dialog;  // as high as its tasks
    FIELD() Handle<TaskRow> rowTemplate;
    FIELD() Handle<engine::Template> giftTemplate;  // a StoryRewardIndicator
    FIELD() Handle<Object> rows;
    FIELD() Handle<ui::UILabel> day;
    FIELD() Handle<views::AnimatedProgressBar> progress;  // of the day
    FIELD() float distance = 138;                         // from task to task
    BUTTON(Closed) Event<> Closed;
    Event<const ITaskInfo&, Vec3> Chose;  // and where its stars fly to

    using Pictures = std::function<Handle<engine::Texture>(const ITaskInfo&)>;
    void Fill(const StorylineProgression& story, const Pictures& pictures);
    void AddGift(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory);
    void RemoveGifts(float upTo);
    Routine<> ShowWhatWasDone(float progressNow);  // ends at once if that was nothing

private:
    TaskRow& AddRow(const ITaskInfo& task, const Pictures& pictures);
    void Arrange(float part);  // 0: there is room for the done one; 1: the others have closed up
    std::vector<Handle<TaskRow>> open;
    Handle<TaskRow> done;
    std::vector<Handle<StoryRewardIndicator>> gifts;
    std::vector<On> clicks;
};

class COMPONENT() NotEnoughStarsView : public views::UIView {
public:
    BUTTON(Closed) Event<> Closed;
    BUTTON(PlayClicked) Event<> PlayClicked;
};

struct TaskPanel : composition::SystemComposer {
    struct Needs {
        StorylineProgressionCollection& storylines;
        StoryEvents& events;
        economy::InventoryService& inventory;
        economy::VisualInventory& visualInventory;
        views::IViewPresentation& views;
        liveops::ButtonAreaRegistration& buttons;
        StoryProps& props;
        StoryRewards& gifts;
        map::MapAreasService& areas;
    } needs;
    features::MapButton button{
        needs.buttons,
        {.area = liveops::ButtonAreaCategory::Tasks,
         .look = "Story/TasksButton",
         .isThere = [this] { return needs.storylines.DoesStorylineExist(StorylineDatabase::Main); },
         .clicked = [this] { return Show(); },

         .badge = {.greenSign = [this] { return CanBuySomething(); }}}};
    Routine<> Show();
    Handle<engine::Texture> PictureOf(const ITaskInfo& task) const;  // none while the place is not there

private:
    bool CanBuySomething() const;
    int Stars() const { return needs.inventory.GetAmount("star"); }
    Routine<> Greet(Handle<TaskPanelView> view, StorylineProgression* story);
};

}  // namespace story
