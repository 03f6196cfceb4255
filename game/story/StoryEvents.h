#pragma once

// What happens in the story, for the rest of the game. The hubs decide nothing; the story system makes one of each.

#include "engine/base/Event.h"
#include "game/foundation/HookList.h"

namespace story {

struct ITaskInfo;
class MapAction;
class TaskRunContext;

struct TaskCost {
    std::string Currency;
    int Amount = 0;
    std::string AnalyticsTag;
};

// What the player sees of a day that he finishes at once; see WholeDay.h.
enum class DayShow { NoStoryOrCustomization, CustomizationOnly, DialoguesOnly };

struct StoryEvents {
    Event<const ITaskInfo&, std::optional<TaskCost>> TaskCompletedByCurrency;  // bought: now it plays
    Event<DayShow> DayBought;                                                  // and now all that is left of it
    Event<> NewTasksUnlocked;  // after each completion, also if none was
    Event<const ITaskInfo&> NewTaskUnlocked;
    Event<> TaskJumpedTo;  // states were set without playing
    Event<const ITaskInfo&> TaskStarted, TaskEnded;
    Event<const ITaskInfo&> TaskPassedOver;    // in place of TaskStarted: it was completed without being played
    Event<std::string, int> ChapterCompleted;  // the storyline, and the chapter that is over
    Event<> BrowseTasksStarted;
    Event<const ITaskInfo&> TaskClicked;  // he wants to do it, also if he lacks the stars
    Event<int, int> GiftLookedAt;         // one of those that the day still has, counted from 1; and how many they are
    Event<const ITaskInfo&> TaskCompleted;
    Event<const ITaskInfo&> NewTaskButtonClicked;
    Event<> OutOfStoryContent;  // the player wants to go on, and all that is released is done
    Event<> PlayLevelClicked;   // he lacks stars, and would win some
};

enum class CustomSkipMapActionOption { Default, SkipIfPossible, ForceSkip };

struct TaskRunEndedInfo {
    std::shared_ptr<TaskRunContext> Context;
    const ITaskInfo* Task = nullptr;
    bool Skipped = false;
};

// One run of a task.
struct TaskRunEvents {
    Event<TaskRunContext&> TaskRunStarted;
    Event<> SkipClicked;
    Event<TaskRunContext&> TaskSkipped;
    Event<TaskRunContext&, const MapAction*, bool> TaskSkippedToAction;  // the last says: to the end of the task
    Event<const TaskRunEndedInfo&> ActionsEnded;  // just before the hooks, which may take their time
    HookList<TaskRunEndedInfo> TaskRunEnded;      // not all are called if the task around it is left

    // How a flow that plays a task only in part decides on each action.
    std::function<CustomSkipMapActionOption(const MapAction&)> CustomSkipMapActionCriteria;
    CustomSkipMapActionOption CheckForCustomSkipMapActionCriteria(const MapAction& action) const {
        return CustomSkipMapActionCriteria ? CustomSkipMapActionCriteria(action) : CustomSkipMapActionOption::Default;
    }
};

enum class FadeType { FadeToBlack, FadeToMap, InstantBlack, RemoveBlack };
inline bool IsDark(FadeType after) { return after == FadeType::FadeToBlack || after == FadeType::InstantBlack; }
struct StoryFadeEvents {
    Event<FadeType> FadeCompleted;
};

}  // namespace story
