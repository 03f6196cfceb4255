#pragma once

// The player finishes all that is left of a day at once, for the stars of all its tasks. He says what he wants to see of it:
//
//     NoStoryOrCustomization    the screen turns black, and then the garden stands as the day leaves it
//     CustomizationOnly         he chooses how things look, and nobody talks
//     DialoguesOnly             everybody talks, and things get their first look
//
// In the last two a button goes over all that is still to come. Each task is paid for and completed for itself, when it is
// over: whoever leaves in the middle keeps the stars of those that are left. The task that ends the day is not among them; it
// is bought and played as ever.

#include "game/composition/ComponentLifecycle.h"
#include "game/story/Storylines.h"
#include "game/ui/Button.h"

namespace map {
class IMapController;
class MapAreasService;
}  // namespace map
namespace views {
class UIViewManager;
}

namespace story {

class StoryProps;
class TaskCompletion;
class TaskRunner;
struct LoadedTask;
struct StoryMaps;

// Stands beside what the player is asked or told, and is there while a whole day plays.
class COMPONENT() REQUIRES(ui::UIButton) SkipAllButton : public engine::Component {
public:
    On clicked;
};

struct WholeDay : composition::SystemComposer {
    struct Needs {
        StorylineProgressionCollection& storylines;
        StoryProps& props;
        StoryEvents& events;
        TaskRunEvents& runs;
        TaskRunner& runner;
        TaskCompletion& completion;
        StoryMaps& maps;
        map::MapAreasService& areas;
        views::UIViewManager& screen;
    } needs;

    struct Run {
        DayShow shown;
        int chapter, stars;
    };
    Event<const Run&> Began, Ended;  // not if it was cut off

    std::vector<const ITaskInfo*> GetTasks() const;  // those that are left, also if they are still locked
    int GetStars() const;                            // of all of them
    Routine<> Play(DayShow shown, map::IMapController* map);

    bool isPlaying = false, isAllSkipped = false;
    composition::OnComponent<SkipAllButton> buttons{composition::Timing::Created, [this](auto& button) {
                                                        button.GetObject().SetActive(isPlaying);
                                                        button.clicked =
                                                            On(ui::GetButton(button)->Clicked, [this] { SkipAll(); });
                                                    }};

private:
    StorylineProgression& Story() const { return needs.storylines.GetMainStorylineProgression(); }
    TaskCost CostOf(const ITaskInfo& task) const;
    Routine<> PlayTask(const ITaskInfo* task, map::IMapController* map);
    Routine<> AskAbout(LoadedTask loaded, const ITaskInfo* task, map::IMapController* map);
    Routine<> TalkAbout(const ITaskInfo* task, map::IMapController* map);
    void PassOver(const ITaskInfo& task);
    void SkipAll();
    Routine<> Darken(bool isDark);
};

// Plays what the player is asked about a task's things, and goes over the rest. Only between two questions the camera moves.
std::function<CustomSkipMapActionOption(const MapAction&)> OnlyChoices(const MapTask& task);

}  // namespace story
