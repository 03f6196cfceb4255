#pragma once

// What a task asks the player besides the looks of things: to find something on the map, and how the story goes on.
//
//     MultiTap prompt="Where do we dig?" condition=OneCorrectMustBeTapped
//         Tap by=Swing "Juno: Only a boot."
//         Tap by=Picnic isCorrect "Juno happy: It rattles!"
//
//     StoryChoices from=Cake question="What becomes of the cake?"   # the titles of the tasks in Story_Cake_01; the chosen one plays at once
//
// Whatever he is asked, the camera rests. A search brings its right places into the picture; what can't be seen there is left out.
//
// What was chosen stands in the record of that storyline. What the garden shall remember of it, the chosen task does to it. For
// whoever was not asked, since he finished a whole day or left, the first choice counts.

#include "game/story/Actions.h"

namespace engine {
class Template;
}
namespace map {
class MapAreasService;
class MapCamera;
}  // namespace map
namespace views {
class IViewPresentation;
}

namespace story {

class DialogPlayer;
class MapActionLogicRegistry;
class StoryProps;
class StoryScreens;
class StorylineProgressionCollection;
class TaskRunner;
struct StoryEvents;

enum class MultiTapCondition { AllCorrectMustBeTapped, OneCorrectMustBeTapped };

struct TapChangePropInfo {
    FIELD("prop") std::string decorationObjectId;
    FIELD("look") int decorationID = 0;
    FIELD() bool waitForAnimation = true;
};
struct SingleTapInfo {
    FIELD("at") Vec2 tapLocation{0, 0};  // x and z on the ground
    FIELD("by") std::string thing;       // or the middle of what is seen of it,
    FIELD("off") Vec2 offset{0, 0};      // and so far from there, to the right and up
    FIELD("size") Vec2 area{0, 0};       // else as large as a finger needs it
    FIELD() Vec2 sparks{0, 0};           // so far from its middle
    FIELD() bool isCorrect = false;
    FIELD() std::string speaker;
    FIELD() std::string pose;
    FIELD() std::string text;
    FIELD() std::string listener;  // this and the following: as in a dialog
    FIELD() std::string listenerPose;
    FIELD() bool noSpeakerArrow = false;
    FIELD("view") Handle<engine::Template> dialogOverlayViewTemplate;
    FIELD() std::vector<TapChangePropInfo> changePropInfos;
    FIELD("effects") std::vector<std::string> tapVisualEffects;  // ids
};
class COMPONENT() MapActionMultiTap : public MapActionAlways {
public:
    FIELD() std::vector<SingleTapInfo> taps;
    FIELD() MultiTapCondition condition = MultiTapCondition::AllCorrectMustBeTapped;
    FIELD() std::string prompt = "Tap to reveal";
    bool ResetsSkipping() const override { return true; }
    std::vector<std::string> Names() const override;
    std::vector<std::string> Texts() const override;
};

class COMPONENT() MultiTapView : public views::UIView {
public:
    FIELD() Handle<ui::UIButton> buttonTemplate;
    FIELD() Handle<ui::UILabel> promptLabel;
    FIELD() Handle<Object> tutorialAnimationParent;
    FIELD() engine::Curve scaleCurve;  // of the sparks, by the width of their place; none: they grow along with it
    Event<const SingleTapInfo&> TapLocationPressed;

    void Initialize(const MapActionMultiTap& action, std::string prompt);
    void AddTap(const SingleTapInfo& tap, Vec2 place);  // on the map's pictures
    // Where they are when this part of the pictures is on screen.
    void PlaceTaps(const Rect& seen);
    void ShowTutorialAnimation();  // at the first one
    bool IsDone() const;           // enough has been tapped
    Routine<> Leave();             // closes it, once the last sparks have burnt out

private:
    struct Spot {
        const SingleTapInfo* tap;
        Vec2 place;
        Handle<ui::UIButton> button;
        On clicked;
        bool wasPressed = false;
    };
    void Press(size_t index);
    void Remove(const Spot& spot) const;
    std::vector<Spot> spots;
    MultiTapCondition condition = MultiTapCondition::AllCorrectMustBeTapped;
};

class COMPONENT() MapActionStoryChoices : public MapActionAlways {
public:
    FIELD("from") std::string choiceStoryLineId;
    FIELD("chapter") int choiceChapter = 1;
    FIELD() std::string question;
    bool ResetsSkipping() const override { return true; }
    std::vector<std::string> Texts() const override { return {question}; }
};
class COMPONENT() StoryChoiceSelectionView : public views::UIView {
public:
    FIELD() Handle<ui::UILabel> question;
    FIELD() Handle<ui::UIButton> choiceSelectionBoxTemplate;  // with a label below it
    FIELD() Handle<Object> choicesLayoutGroup;
    // Closes with the index of the one that was taken.
    void Initialize(std::string asked, const std::vector<std::string>& choices);

private:
    std::vector<On> clicks;
};

class StoryChoices {
public:
    struct Services {
        MapActionLogicRegistry& logics;
        map::MapAreasService& areas;
        views::IViewPresentation& views;
        DialogPlayer& dialogs;
        StoryScreens& screens;
        StorylineProgressionCollection& storylines;
        TaskRunner& runner;
        StoryEvents& events;
        StoryProps& garden;
    };
    explicit StoryChoices(const Services& services);

private:
    Routine<> MultiTap(const MapActionMultiTap* action, TaskRunContext* run);
    Vec2 PlaceOf(const SingleTapInfo& tap) const;
    static Routine<> BringIntoPicture(std::vector<Vec2> places, map::MapCamera* camera);
    Routine<> Answer(const SingleTapInfo* tap, TaskRunContext* run);
    Routine<> Change(TapChangePropInfo change, TaskRunContext run) const;
    Routine<> Choose(const MapActionStoryChoices* action, TaskRunContext* run);
    bool IsAnswered(const StorylineChapter& question) const;
    const ITaskInfo* TakeFirst(const StorylineChapter& question) const;
    void AnswerAll(const ITaskInfo& task, std::set<StorylineChapter>& answered) const;
    void CatchUp() const;
    const Services on;
    std::vector<const ITaskInfo*> chosen;  // they count as soon as the task is over that has asked
    std::vector<Fiber> changing;           // what found places change; the task goes on meanwhile
    On ending, ended, began;
};

}  // namespace story
