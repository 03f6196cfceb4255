#pragma once

// Where the player sees what can be done next, and buys it with stars.
//
// What he has done since he was here last comes first: the task is ticked off and goes, the others close up, the day's bar
// moves on, and the gifts that it reaches are his.
//
// Below the tasks stands what all that is left of the day costs together. Whoever takes that says next what he wants to see of
// it (WholeDay.h).

#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/economy/Shop.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/MapButton.h"
#include "game/foundation/FiberRunner.h"
#include "game/story/Gifts.h"
#include "game/story/WholeDay.h"
#include "game/views/Buttons.h"
#include "game/views/Progress.h"
#include "game/views/Tooltips.h"

namespace story {

class DayContent;
class StartChapter;

class COMPONENT() TaskRow : public engine::Component {
public:
    FIELD() Handle<ui::UITextureQuad> picture;  // of what it is about
    FIELD() Handle<Object> pictureless;         // in its place, until it has come
    FIELD() Handle<ui::UILabel> title;
    FIELD() Handle<ui::UILabel> price;
    FIELD() Handle<views::AnimatedButton> buy;
    FIELD() Handle<views::AnimatedButton> take;  // in place of `buy`, when it costs nothing
    FIELD() Handle<Object> tick;                 // in place of both, when it is done
    int stars = 0;
};

// Of what a task is about; `without` stands in its place. A day's pictures may arrive while the player looks at its tasks.
Routine<> ShowPicture(Handle<ui::UITextureQuad> place, Handle<Object> without,
                      std::function<Handle<engine::Texture>()> find);

// A gift on the day's bar. A tap on it says what is in there.
class COMPONENT() StoryRewardIndicator : public economy::RewardIndicatorBase {
public:
    FIELD() Handle<ui::UISprite> rewardSprite;
    FIELD() std::vector<std::string> spriteNames;  // by the gift's type
    FIELD() Handle<economy::RewardGrid> rewardGrid;
    void Initialize(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory);
    float Place = 0;  // on the bar
    Event<> Opened;

protected:
    void OnTooltipShown() override { Opened.Raise(); }
};

// What the player wants to pay for.
struct TaskOrder {
    const ITaskInfo* task = nullptr;  // none: all that is left of the day
    int stars = 0;
    Handle<Object> button;  // to which they fly: it may still move up
    DayShow day = DayShow::NoStoryOrCustomization;
};

class COMPONENT() TaskPanelView : public views::UIView {
public:
    FIELD() Handle<ui::UIElement> dialog;  // as high as its tasks
    FIELD() Handle<TaskRow> rowTemplate;
    FIELD() Handle<engine::Template> giftTemplate;  // a StoryRewardIndicator
    FIELD() Handle<Object> rows;
    FIELD() Handle<ui::UILabel> day;
    FIELD() Handle<views::AnimatedProgressBar> progress;  // of the day
    FIELD() Handle<ui::UILabel> noTasks;                  // in their place: why there are none
    FIELD() float distance = 138;                         // from task to task
    // How a done task leaves, and then the others close up: in so many seconds, and each so long after the one above it.
    FIELD() float completedDuration = 0.3f, realignDuration = 0.3f, realignDelay = 0.15f;
    FIELD() Vec2 scaleMultiplier{1.05f, 1.05f};       // their size on the way
    FIELD() bool animateProgressBar = true;           // else it has moved on already
    FIELD() Handle<views::AnimatedButton> dayButton;  // for all of them at once
    FIELD() Handle<ui::UILabel> dayPrice;
    FIELD() Handle<views::HideableTooltip> dayTooltip;  // while he holds the button
    FIELD() Handle<Object> dayOptions;                  // in place of the tasks
    BUTTON(Closed) Event<> Closed;
    Event<const TaskOrder&> Chose;
    Event<int, int> GiftLookedAt;  // see StoryEvents

    using Pictures = std::function<Handle<engine::Texture>(const ITaskInfo&)>;
    void Fill(const StorylineProgression& story, const Pictures& pictures, float progressBefore);
    void AddGift(const IStoryRewardDefinition& gift, const economy::InventoryService& inventory);
    void RemoveGifts(float upTo);
    void OfferDay(int stars);
    void ShowWhatCanBePaid(int stars);             // with so many
    Routine<> ShowWhatWasDone(float progressNow);  // ends at once if that was nothing

    HANDLER void DayClicked();
    HANDLER void BackToTasks() { ShowDayOptions(false); }
    HANDLER void DayOptionClicked(ui::UIEvent option);  // its payload is one of DayShow

private:
    void ShowDayOptions(bool shown);
    TaskRow& AddRow(const ITaskInfo& task, const Pictures& pictures);
    void Arrange(float part);  // of closing up, one after the other; 0: the done one still has its room
    float TimeToCloseUp() const;
    Vec3 SizeOnItsWay(float part) const;
    std::vector<Handle<TaskRow>> open;
    Handle<TaskRow> done;
    std::vector<Handle<StoryRewardIndicator>> gifts;
    std::vector<On> clicks;
    FiberRunner pictured;
    int dayStars = 0;
    double optionsSince = 0;
    bool canPayDay = false;
    Fiber holding;
};

// While the player waits for the next day: what it brings.
std::string WordsBetweenDays(const StorylineProgression& story);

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
        StoryRewards& gifts;
        WholeDay& day;
        DayContent& content;
        StartChapter& start;
        economy::PurchasingSystem& purchasing;
        persistence::UserSettings& settings;
    } needs;
    composition::Step starsForOthers{
        // whatever else costs stars
        [this] { needs.purchasing.stars.TryGetMore = [this](int) { return WinStars(); }; }};
    features::MapButton button{
        needs.buttons,
        {.area = liveops::ButtonAreaCategory::Tasks,
         .look = "Story/TasksButton",
         .isThere = [this] { return needs.storylines.DoesStorylineExist(StorylineDatabase::Main); },
         .clicked = [this] { return Show(); },
         .badge = {.greenSign = [this] { return CanBuySomething() || HasGift(); }}}};
    Routine<> Show();
    Event<> FinishedGivingRewards;                                   // he has seen what was done, and chooses now
    Handle<engine::Texture> PictureOf(const ITaskInfo& task) const;  // "Story/Tasks/Bench" of its day, or of the game

    StorylineChapter seenChapter{};  // when the player was here last,
    float seenProgress = 0;          // and how far he was then

private:
    TaskPanelView& CreateView(const StorylineProgression& story) const;
    float ProgressBefore() const;
    bool CanBuySomething() const;
    bool HasGift() const;  // to be taken there
    int Stars() const { return needs.inventory.GetAmount("star"); }
    Routine<> Greet(Handle<TaskPanelView> view, StorylineProgression* story);
    Routine<> Pay(TaskOrder order);
    Routine<bool> AskToPlay();  // he has too few stars
    Routine<> WinStars();
    void Begin(const TaskOrder& order);
};

}  // namespace story
