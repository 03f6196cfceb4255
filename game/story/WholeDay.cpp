#include "game/story/WholeDay.h"

#include "game/story/Choices.h"
#include "game/story/StoryMaps.h"

namespace story {

namespace {

bool AsksForLook(const MapAction& action) {
    const auto change = action.PropChange();
    return change && change->wasChoice && change->sourcePropID.empty();
}

bool IsZoom(const MapAction& action) { return dynamic_cast<const MapActionZoom*>(&action); }

}  // namespace

std::function<CustomSkipMapActionOption(const MapAction&)> OnlyChoices(const MapTask& task) {
    const auto actions = task.GetActions();
    return [left = std::ranges::count_if(actions, [](auto* one) { return AsksForLook(*one); }), hasBegun = false,
            looksAtIt = false](const MapAction& action) mutable {
        using enum CustomSkipMapActionOption;
        if (AsksForLook(action)) {
            hasBegun = looksAtIt = true;
            --left;
        }
        if (action.PropChange()) return Default;
        // What he has just built he sees for as long as in the story.
        if (dynamic_cast<const MapActionWait*>(&action) && std::exchange(looksAtIt, false)) return Default;
        return hasBegun && left > 0 && IsZoom(action) ? SkipIfPossible : ForceSkip;
    };
}

std::vector<const ITaskInfo*> WholeDay::GetTasks() const {
    auto tasks = Story().AllTasks();
    std::erase_if(tasks, [&](auto* task) {
        return task->ChildTaskIds.empty() || task->RequiresNextDay || Story().IsTaskCompleted(task->ID);
    });
    return tasks;
}

int WholeDay::GetStars() const {
    int stars = 0;
    for (auto* task : GetTasks()) stars += task->StarsRequired;
    return stars;
}

TaskCost WholeDay::CostOf(const ITaskInfo& task) const {
    return {"star", task.StarsRequired, fmt::format("CompleteStoryChapter '{}'", task.Chapter)};
}

Routine<> WholeDay::Darken(bool isDark) {
    constexpr float fading = 0.5f;
    const float fill = isDark ? 1 : 0;
    if (needs.screen.FrontFill() != fill) co_await needs.screen.FadeCameraFrontFill(fill, fading);
}

// Whoever passes over a task has it as if he had played it.
void WholeDay::PassOver(const ITaskInfo& task) {
    needs.completion.Complete(task, CostOf(task));
    needs.events.TaskJumpedTo.Raise();
    needs.events.TaskPassedOver.Raise(task);
    needs.events.TaskEnded.Raise(task);
}

static CustomSkipMapActionOption LeaveOut(const MapAction&) { return CustomSkipMapActionOption::ForceSkip; }

void WholeDay::SkipAll() {
    isAllSkipped = true;
    needs.runs.CustomSkipMapActionCriteria = LeaveOut;
    needs.runs.SkipClicked.Raise();
}

Routine<> WholeDay::PlayTask(const ITaskInfo* task, map::IMapController* map) {
    needs.completion.Buy(*task, CostOf(*task));
    co_await needs.runner.RunTask(task, *map);
}

// Nobody sees how the camera gets to what he is asked about.
Routine<> WholeDay::AskAbout(LoadedTask loaded, const ITaskInfo* task, map::IMapController* map) {
    co_await Darken(true);
    co_await needs.maps.SetUp(task, map, [hasAsked = false](auto& action) mutable {
        hasAsked |= AsksForLook(action);
        return !hasAsked && IsZoom(action);
    });
    co_await Darken(false);
    needs.runs.CustomSkipMapActionCriteria = OnlyChoices(*loaded.task);
    co_await PlayTask(task, map);
}

Routine<> WholeDay::TalkAbout(const ITaskInfo* task, map::IMapController* map) {
    needs.runs.CustomSkipMapActionCriteria = [=, this](auto& action) {
        if (!AsksForLook(action) && !dynamic_cast<const MapActionStoryChoices*>(&action))
            return CustomSkipMapActionOption::Default;
        needs.props.ApplyPropStateForTask(*task);
        for (auto& name : action.Names())  // it is built before his eyes
            if (auto* built = needs.areas.GetMapComponent<map::MapProp>(name))
                FiberCtrl::Pool.Run(built->WaitForBuildAnimation(), true);
        return CustomSkipMapActionOption::ForceSkip;
    };
    co_await PlayTask(task, map);
}

Routine<> WholeDay::Play(DayShow shown, map::IMapController* map) {
    const auto tasks = GetTasks();
    if (tasks.empty()) co_return;
    const Run run{shown, Story().CurrentChapter(), GetStars()};
    Began.Raise(run);
    isPlaying = true;
    isAllSkipped = shown == DayShow::NoStoryOrCustomization;
    OnExit done{[&] {
        isPlaying = false;
        needs.runs.CustomSkipMapActionCriteria = {};
        needs.screen.SetFrontFill(0);
    }};
    if (isAllSkipped) co_await Darken(true);

    for (auto* task : tasks) {
        if (isAllSkipped) {
            PassOver(*task);
        } else if (shown == DayShow::DialoguesOnly) {
            co_await TalkAbout(task, map);
        } else {
            needs.runs.CustomSkipMapActionCriteria = LeaveOut;  // its films need not come
            if (co_await needs.runner.TaskRequested.InvokeAll(task))
                break;  // he would rather not wait for what it needs
            const LoadedTask loaded = co_await needs.runner.Load(task);
            if (!loaded.task) break;
            if (std::ranges::any_of(loaded.task->GetActions(), [](auto* one) { return AsksForLook(*one); }))
                co_await AskAbout(loaded, task, map);
            else
                PassOver(*task);
        }
        if (!Story().IsTaskCompleted(task->ID))
            break;  // it was not there: it stays open and free, and so do the others
    }

    if (shown != DayShow::DialoguesOnly || isAllSkipped) {
        co_await Darken(true);
        if (auto* last = Story().GetLastCompletedTask()) co_await needs.maps.SetUp(last, map, IsZoom);
        co_await needs.maps.Restore(map);
        co_await Darken(false);
    }
    Ended.Raise(run);
}

}  // namespace story
