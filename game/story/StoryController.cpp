/*
 * Carries a story task from a purchase or a waiting intro to its end on the map. A purchase event
 * has two listeners: one notes the task and its price, the other starts its run in a fiber that
 * the per-frame step advances. The run loads the task, lets features prepare, plays its actions
 * and, on ending, raises the event upon which the noted price is paid and the task completed.
 * Touch and buttons are taken away around the run.
 */
#include "game/story/StoryController.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "game/economy/Inventory.h"
#include "game/foundation/LiveProfilerHooks.h"
#include "game/foundation/Logging.h"
#include "game/map/Map.h"
#include "game/map/MapCamera.h"
#include "game/map/MapController.h"
#include "game/story/Storylines.h"

namespace story {

// ---- TaskRunner ----

Routine<LoadedTask> TaskRunner::Load(const ITaskInfo* task) {
    LoadedTask loaded = co_await loader.LoadTask(task);
    if (!loaded.task) TaskFailed.Raise(*task, loaded.error);
    co_return loaded;
}

Routine<> TaskRunner::RunTask(const ITaskInfo* task, map::IMapController& map, std::function<void()> preEnded) {
    const std::string label = fmt::format("{}:{}", task->Chapter, task->Title);
    const ProfiledStretch playing{"StoryTask", label, label};
    // A start that comes to nothing also forgets FirstLine, or the next task would begin in its
    // middle.
    const auto callOff = [this] { FirstLine = 0; };
    if (co_await TaskRequested.InvokeAll(task)) co_return callOff();
    LoadedTask loaded = co_await Load(task);
    if (!loaded.task) co_return callOff();
    Present = task;
    // Covers a throw from the hooks below, before the second guard exists. The comparison leaves
    // Present alone if it has come to point to another task.
    OnExit over{[&] {
        if (Present == task) Present = nullptr;
    }};
    co_await PreTaskStarted.InvokeAll(&storylines.GetStorylineForTask(*task), task);

    events.TaskStarted.Raise(*task);
    // Also runs when Play throws, after TaskFailed, so a bought task that breaks off midway is
    // still paid for and completed. Present is cleared first, so listeners no longer see a running
    // task.
    OnExit ended{[&] {
        Present = nullptr;
        if (engine::Application::IsQuitting()) return;  // he plays it again next time, and chooses himself
        if (preEnded) preEnded();
        TaskWillEnd.Raise(*task);
        events.TaskEnded.Raise(*task);
    }};
    try {
        co_await Play(std::move(loaded), task, &map);
    } catch (const std::exception&) {
        TaskFailed.Raise(*task, engine::CurrentExceptionText());
        throw;
    }
}

// Raises neither TaskWillEnd nor TaskEnded and leaves Present alone, so the surrounding task stays
// the current one.
Routine<bool> TaskRunner::RunWithinTask(const ITaskInfo* task, map::IMapController& map) {
    LoadedTask loaded = co_await Load(task);
    if (!loaded.task) co_return false;
    co_await Play(std::move(loaded), task, &map);
    co_return true;
}

Routine<> TaskRunner::Play(LoadedTask loaded, const ITaskInfo* task, map::IMapController* map) {
    auto context = std::make_shared<TaskRunContext>(*loaded.task, *task, *map);
    context->Content = loaded.content;
    runEvents.TaskRunStarted.Raise(*context);
    while (context->IsBlocked()) co_await Frame{};

    ActionsRunner runner(context, logics, runEvents, skipping);
    auto actions = loaded.task->GetActions();
    if (const int line = std::exchange(FirstLine, 0)) {
        auto later = std::ranges::find_if(actions, [=](auto* one) { return one->line >= line; });
        if (later == actions.end()) later = actions.begin();  // there is no such line
        std::vector before(actions.begin(), later);
        std::erase_if(before, [](auto* one) { return !one->IsSetUp(); });
        runner.SimulateActions(before);
        actions.erase(actions.begin(), later);
    }
    co_await runner.RunActions(std::move(actions));
}

// ---- TaskCompletion ----

TaskCompletion::TaskCompletion(StoryEvents& events, TaskRunner& runner, StorylineProgressionCollection& storylines,
                               economy::InventoryService& inventory)
    : storylines(storylines),
      inventory(inventory),
      buying(events.TaskCompletedByCurrency, [this](auto& task, auto price) { Buy(task, std::move(price)); }),
      ending(runner.TaskWillEnd, [this](auto& task) { TaskWillEnd(task); }) {}

void TaskCompletion::Buy(const ITaskInfo& task, std::optional<TaskCost> price) {
    bought = &task;
    cost = std::move(price);
}

void TaskCompletion::TaskWillEnd(const ITaskInfo& task) {
    // Compares addresses, so the end of an intro or another task leaves the noted purchase
    // waiting.
    if (&task != bought) return;
    bought = nullptr;
    Complete(task, cost);
}

// What has come from the player's other phone meanwhile may have it done already, and paid for.
void TaskCompletion::Complete(const ITaskInfo& task, const std::optional<TaskCost>& price) {
    auto& story = storylines.GetStorylineForTask(task);
    // With the story in chapter 4, a task of chapter 3 returns here, before anything is paid.
    if (task.Chapter < story.CurrentChapter() || story.IsTaskCompleted(task.ID)) return;
    if (price) inventory.PayOnce(task.ID, price->Currency, price->Amount, price->AnalyticsTag);
    story.CompleteTask(task);
}

// ---- StoryController ----

StoryController::StoryController(StoryEvents& events, TaskRunner& runner, map::IMapController& map,
                                 std::vector<StorylineProgression*> storylines)
    : runner(runner),
      map(map),
      storylines(std::move(storylines)),
      bought(events.TaskCompletedByCurrency, [this](auto& task, auto) { Start(&task); }) {}

Routine<> StoryController::PlayTask(const ITaskInfo* task, std::function<void()> onComplete) {
    co_await Perform(runner.RunTask(task, map, std::move(onComplete)), task);
}

Routine<> StoryController::Perform(Routine<> story, const ITaskInfo* task) {
    auto allowTouch = [this](bool allowed) {
        map.GetMap().SetInteractionEnabled(allowed);
        map.GetMap().Camera.LimitsEnabled = allowed;
        map.GetMap().Camera.IsLed = !allowed;
    };
    // Made before the lock, so touch comes back even if the story throws.
    OnExit done{[&] { allowTouch(true); }};
    allowTouch(false);
    co_await map.GetUI().HideUI();
    co_await std::move(story);
    // An intro that was called off is still pending here; comparing with `task` brings the buttons
    // back then.
    if (auto* next = PendingIntro(); next && next != task) co_return;  // the buttons stay away until it has played
    co_await map.GetUI().ShowUI();
}

const ITaskInfo* StoryController::PendingIntro() const {
    for (auto* story : storylines)
        if (auto* intro = story->IsStorylineActive() ? story->GetFirstPendingIntroTask() : nullptr) return intro;
    return nullptr;
}

bool StoryController::TryPlayPendingIntro() {
    auto* intro = IsStoryInProgress() ? nullptr : PendingIntro();
    if (!intro) return false;
    // The search can't miss: PendingIntro took the intro from this same list.
    auto* story = *std::ranges::find(storylines, intro->StorylineId, &StorylineProgression::StorylineId);
    logic.Start(PlayTask(intro, [=] {  // unless the player's other phone turns out to be further
        if (story->GetFirstPendingIntroTask() == intro) story->SetTaskActive(*intro);
    }));
    return true;
}

// A fault in one task must not end the map's own flow, nor leave the player without buttons.
bool StoryController::Step() {
    const int frame = engine::Clock::FrameCount();
    // A repeated call in one frame only reports whether a story runs.
    if (std::exchange(steppedInFrame, frame) == frame) return IsStoryInProgress();
    try {
        return logic.Step();
    } catch (const std::exception& error) {
        Log::Error("Story", "A task ended early: {}", error.what());
        // The throw skipped the end of Perform, so the buttons are brought back by a routine of
        // their own, which later steps carry on.
        logic.Start(map.GetUI().ShowUI());
        return true;
    }
}

}  // namespace story
