/*
 * Tracks how far the player has come in the main story and the extra ones, and opens, completes
 * and locks tasks as chapters are released or saves are merged. StorylineProgressionCollection
 * builds one StorylineProgression per id in StorylineDatabase, so BuildStorylines has to run
 * before InitializeStorylines. A progression writes its saved record through State() and holds the
 * tasks of the current chapter, which LoadTasks must refresh when CurrentChapter changes.
 * CompleteTask carries normal play forward, while CheckAndApplyChanges brings a record changed by
 * a merge, or a newly released chapter, back in line with those tasks.
 */
#include "game/story/Storylines.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "game/persistence/UserSettings.h"

namespace story {

// ---- StorylineDatabase ----

std::vector<std::string> StorylineDatabase::GetStorylineIds() const {
    std::vector<std::string> ids{Main};
    for (auto& extra : extraStorylineData) ids.push_back(extra.storylineId);
    return ids;
}

bool StorylineDatabase::HasStoryline(std::string_view id) const {
    return id == Main || Contains(extraStorylineData, id, &StorylineData::storylineId);
}

const StorylineData& StorylineDatabase::GetStoryline(std::string_view id) const {
    if (id == Main) return mainStorylineData;
    for (auto& extra : extraStorylineData)
        if (extra.storylineId == id) return extra;
    // An unknown id throws, so callers that can't be sure of it ask HasStoryline first, as
    // ChapterCount does.
    throw std::out_of_range(fmt::format("Trying to find storyline with non-existent id {}", id));
}

std::vector<std::string> StorylineDatabase::GetStorylinesInMap(std::string_view mapId) const {
    for (auto& entry : storylinesInZones)
        if (entry.MapId == mapId) return entry.StorylineIds;
    return {};
}

std::string StorylineDatabase::GetMapForStoryline(std::string_view storylineId) const {
    for (auto& entry : storylinesInZones)
        if (Contains(entry.StorylineIds, storylineId)) return entry.MapId;
    // A storyline that no map lists, even one with an unknown id, falls back to Main.
    return Main;
}

// ---- The records ----

TaskState StorylinePersistableState::GetTaskState(const std::string& id) const {
    auto found = TaskStates.find(id);
    return found == TaskStates.end() ? TaskState::Inactive : found->second;
}

// The record in the further chapter wins whole: chapter 5 over chapter 3 brings its own task
// states along, since those of an earlier chapter mean nothing there. Within the same chapter the
// higher state of each task is kept, so Active here and Completed there gives Completed. This
// relies on the order of the TaskState values.
void StorylinePersistableState::Merge(const StorylinePersistableState& other) {
    // Rewards are compared before the chapters, so a claim made on a record that is behind still
    // counts and isn't offered again.
    LastClaimedReward = std::max(LastClaimedReward, other.LastClaimedReward);
    if (other.CurrentChapter < CurrentChapter) return;
    if (other.CurrentChapter > CurrentChapter) {
        CurrentChapter = other.CurrentChapter;
        TaskStates = other.TaskStates;
        LastCompletedTaskTime = other.LastCompletedTaskTime;
        LastCompletedTaskId = other.LastCompletedTaskId;
        return;
    }
    for (auto& [id, state] : other.TaskStates) TaskStates[id] = std::max(TaskStates[id], state);
    if (other.LastCompletedTaskTime > LastCompletedTaskTime) {
        LastCompletedTaskTime = other.LastCompletedTaskTime;
        LastCompletedTaskId = other.LastCompletedTaskId;
    }
}

void ExtraStorylinesPersistableState::MergeFromOther(const ExtraStorylinesPersistableState& newest,
                                                     const ExtraStorylinesPersistableState*) {
    // A storyline missing here is taken over as it is, one known to both is merged, and one that
    // is only here stays untouched.
    for (auto& [id, state] : newest.StorylineStates)
        if (const auto [mine, isNew] = StorylineStates.try_emplace(id, state); !isNew) mine->second.Merge(state);
}

// ---- StorylineProgression ----

StorylineProgression::StorylineProgression(std::string storylineId, Services services, Record ownRecord)
    : StorylineId(std::move(storylineId)),
      IsStorylineActive([isMain = StorylineId == StorylineDatabase::Main] { return isMain; }),
      services(services),
      ownRecord(std::move(ownRecord)),
      released(services.chapters.OnAvailableChaptersUpdated, [this] { CheckAndApplyChanges(); }) {
    LoadTasks();  // how far he is counts before all stories are there
}

// An own record goes before the shared settings. For an extra storyline the lookup creates an
// empty entry on first use, so even a mere read can add one.
StorylinePersistableState& StorylineProgression::State() const {
    if (ownRecord) return ownRecord();
    if (StorylineId == StorylineDatabase::Main) return *services.settings.GetSettings<MainStorylinePersistableState>();
    return services.settings.GetSettings<ExtraStorylinesPersistableState>()->StorylineStates[StorylineId];
}

bool StorylineProgression::IsReleased(int chapter) const {
    return chapter >= 1 && chapter <= services.chapters.GetMaxAvailableChapter(StorylineId) &&
           services.chapters.CanRead({StorylineId, chapter});
}

int StorylineProgression::ChapterCount() const {
    const auto database = services.assets.LoadAsset<StorylineDatabase>();
    return database && database->HasStoryline(StorylineId) ? database->GetStoryline(StorylineId).ChapterCount() : 0;
}

// Such a task closes the gap to the next day: in chapter 4 it is held back until chapter 5 is
// released.
bool StorylineProgression::WaitsForNextDay(const ITaskInfo& task) const {
    return task.RequiresNextDay && !IsReleased(CurrentChapter() + 1);
}

std::vector<const ITaskInfo*> StorylineProgression::TasksOf(int chapter) const {
    if (!IsReleased(chapter)) return {};
    const auto database = services.assets.LoadAsset<TaskInfoDatabase>();
    if (!database) return {};
    return database->GetTasksInChapter({StorylineId, chapter});
}

// loadedChapter remembers which chapter the list belongs to, so that ActivateReadyTasks notices
// when a merge has moved CurrentChapter. An unreleased chapter leaves the list empty.
void StorylineProgression::LoadTasks() {
    loadedChapter = CurrentChapter();
    tasks = TasksOf(loadedChapter);
}

void StorylineProgression::Initialize() {
    if (CurrentChapter() < 1) {
        StartChapter(1);
    } else {
        LoadTasks();
        CheckAndApplyChanges();
    }
    Initialized.Raise();
}

// States of the former chapter are dropped, then the tasks without parents are opened. If the
// chapter isn't released yet nothing opens here; ActivateReadyTasks loads and opens its tasks once
// it is.
void StorylineProgression::StartChapter(int chapter) {
    State().CurrentChapter = chapter;
    State().TaskStates.clear();
    LoadTasks();
    for (auto* task : tasks)
        if (task->ParentTaskIds.empty()) UnlockTask(*task, true);
}

// Unlike StartChapter this keeps the task states, so only tasks without parents that are still
// Inactive are opened.
void StorylineProgression::GotoChapter(int chapter) {
    State().CurrentChapter = chapter;
    LoadTasks();
    for (auto* task : GetTasks(TaskState::Inactive))
        if (task->ParentTaskIds.empty()) UnlockTask(*task, true);
}

// Rewrites the chapter as if play had just reached the given task, or the first one for null. With
// A before B before C and a separate D, a jump to B leaves A and D Completed, B open and C
// Inactive. It returns false for a task outside the chapter, but CurrentChapter has been changed
// by then.
bool StorylineProgression::JumpTo(int chapter, const ITaskInfo* task) {
    State().CurrentChapter = chapter;
    LoadTasks();
    if (!task && !tasks.empty()) task = tasks.front();
    if (!Contains(tasks, task)) return false;
    std::set<std::string> later;
    auto follow = [&](this auto& self, const ITaskInfo& from) -> void {
        // A task reached by two paths is followed once, which also ends the walk if the children
        // form a ring.
        if (!later.insert(from.ID).second) return;
        for (auto* next : tasks)
            if (Contains(from.ChildTaskIds, next->ID)) self(*next);
    };
    follow(*task);
    for (auto* one : tasks)
        State().TaskStates[one->ID] = later.contains(one->ID) ? TaskState::Inactive : TaskState::Completed;
    State().ClaimableTaskId.clear();
    // Written after the loop, which has just set this task to Inactive because it is part of later
    // itself.
    State().TaskStates[task->ID] = task->ActionType == TaskType::Intro ? TaskState::IntroPending : TaskState::Active;
    CheckAndApplyChanges();
    return true;
}

// A task that waits for the next day stays Inactive without an error. An intro is merely marked as
// pending and raises no event; it is finished through SetTaskActive.
void StorylineProgression::UnlockTask(const ITaskInfo& task, bool checkForIntro) {
    if (WaitsForNextDay(task)) return;
    const bool isIntro = checkForIntro && task.ActionType == TaskType::Intro;
    State().TaskStates[task.ID] = isIntro ? TaskState::IntroPending : TaskState::Active;
    if (!isIntro) services.events.NewTaskUnlocked.Raise(task);
}

void StorylineProgression::SetTaskStateCompleted(const ITaskInfo& task) {
    auto& state = State();
    state.TaskStates[task.ID] = TaskState::Completed;
    state.LastCompletedTaskId = task.ID;
    state.LastCompletedTaskTime = DateTime::UtcNow();
    if (task.ActionType == TaskType::Default) state.ClaimableTaskId = task.ID;
}

// Whatever a later build has put above a task that is done already is asked for as well, before the day goes on.
bool StorylineProgression::IsReady(const ITaskInfo& task) const {
    return std::ranges::all_of(task.ParentTaskIds, [&](auto& id) {
        const auto parent = std::ranges::find(tasks, id, &ITaskInfo::ID);
        return IsTaskCompleted(id) && (parent == tasks.end() || IsReady(**parent));
    });
}

// Its last task lies below all others; an older build on his other phone may have opened it before its time.
bool StorylineProgression::CompleteChapterIfDone() {
    if (tasks.empty() || !IsTaskCompleted(tasks.back()->ID) || !IsReady(*tasks.back())) return false;
    // Read before StartChapter moves CurrentChapter on. Listeners of ChapterCompleted get the
    // finished number while the record is already in the next chapter.
    const int completed = CurrentChapter();
    StartChapter(completed + 1);
    services.events.ChapterCompleted.Raise(StorylineId, completed);
    return true;
}

void StorylineProgression::CompleteTask(const ITaskInfo& task, bool invokeCompleteChapter) {
    SetTaskStateCompleted(task);
    services.events.TaskCompleted.Raise(task);
    // Tasks without parents are left out, as starting or checking the chapter opens those.
    for (auto* next : GetTasks(TaskState::Inactive))
        if (!next->ParentTaskIds.empty() && IsReady(*next)) UnlockTask(*next, true);
    if (invokeCompleteChapter) CompleteChapterIfDone();
    // Saved after the chapter step, so one save holds the finished task together with everything
    // it opened.
    services.settings.SaveLocalSettings();
    services.events.NewTasksUnlocked.Raise();
}

void StorylineProgression::SetTaskActive(const ITaskInfo& task) {
    if (task.ActionType == TaskType::Intro) return CompleteTask(task);
    UnlockTask(task, false);
    services.events.NewTasksUnlocked.Raise();
    services.settings.SaveLocalSettings();
}

void StorylineProgression::ResetClaiming() {
    State().ClaimableTaskId.clear();
    services.settings.SaveLocalSettings();
}

bool StorylineProgression::ActivateReadyTasks() {
    bool isChanged = loadedChapter != CurrentChapter();
    // The empty case matters when the chapter number has stayed the same but the chapter was
    // unreleased at the last load.
    if (isChanged || tasks.empty()) LoadTasks();  // a day that has just been released had none before
    for (auto* task : GetTasks(TaskState::Inactive)) {
        if (!IsReady(*task)) continue;
        isChanged = true;
        UnlockTask(*task, true);
    }
    if (isChanged) services.events.NewTasksUnlocked.Raise();
    return isChanged;
}

// Merge and JumpTo write states without asking whether the next chapter is released, so a waiting
// task can be open or even Completed. It is set back to Inactive here.
bool StorylineProgression::LockUnreleasedTasks() {
    bool isChanged = false;
    for (auto* task : tasks) {
        if (!WaitsForNextDay(*task) || State().GetTaskState(task->ID) == TaskState::Inactive) continue;
        State().TaskStates[task->ID] = TaskState::Inactive;
        isChanged = true;
    }
    return isChanged;
}

// The order counts: ActivateReadyTasks first reloads the list if the chapter has moved, and
// CompleteChapterIfDone then judges by that list. True tells the caller there may be something to
// save, as nothing is saved here.
bool StorylineProgression::CheckAndApplyChanges() {
    const bool activated = ActivateReadyTasks();
    // Two phones may each have done a part of the day.
    const bool isNextDay = StorylineId == StorylineDatabase::Main && CompleteChapterIfDone();
    if (isNextDay) services.events.NewTasksUnlocked.Raise();
    const bool removed = services.props.TryRemoveEmptyKeys();
    // The call stands first because || would skip it once another flag is true. Running last, it
    // also covers the tasks of a chapter started just above.
    return LockUnreleasedTasks() || isNextDay || activated || removed;
}

void StorylineProgression::TakeNewContent() {
    if (CurrentChapter() < 1) return Initialize();  // the whole story is new
    // Loaded even though the chapter is the same, since ActivateReadyTasks wouldn't notice new
    // tasks in a list that is already filled.
    LoadTasks();
    CheckAndApplyChanges();
}

// Without a type each task is compared with its own type, so that test passes.
std::vector<const ITaskInfo*> StorylineProgression::GetTasks(TaskState state, std::optional<TaskType> type) const {
    std::vector<const ITaskInfo*> found;
    for (auto* task : tasks)
        if (State().GetTaskState(task->ID) == state && task->ActionType == type.value_or(task->ActionType))
            found.push_back(task);
    return found;
}

// Relies on the order of TaskState, where Active and what follows it come after Inactive and
// IntroPending.
std::vector<const ITaskInfo*> StorylineProgression::GetActiveAndCompletedTasks() const {
    std::vector<const ITaskInfo*> found;
    for (auto* task : tasks)
        if (State().GetTaskState(task->ID) >= TaskState::Active) found.push_back(task);
    return found;
}

const ITaskInfo* StorylineProgression::GetFirstPendingIntroTask() const {
    const auto pending = GetTasks(TaskState::IntroPending);
    return pending.empty() ? nullptr : pending.front();
}

// Searches the loaded chapter alone, so an id from an earlier chapter gives null, as does a
// cleared one.
const ITaskInfo* StorylineProgression::GetClaimableTask() const {
    auto found = std::ranges::find(tasks, State().ClaimableTaskId, &ITaskInfo::ID);
    return found == tasks.end() ? nullptr : *found;
}

// Asks the whole database rather than the loaded list, because the last completed task may belong
// to the chapter before.
const ITaskInfo* StorylineProgression::GetLastCompletedTask() const {
    auto database = services.assets.LoadAsset<TaskInfoDatabase>();
    const std::string& id = State().LastCompletedTaskId;
    return database && database->DoesTaskExist(id) ? &database->GetTaskInfo(id) : nullptr;
}

// Looks at the direct parents only, not up the whole chain as IsReady does.
const ITaskInfo* StorylineProgression::GetTaskOfNextDay() const {
    for (auto* task : GetTasks(TaskState::Inactive))
        if (WaitsForNextDay(*task) &&
            std::ranges::all_of(task->ParentTaskIds, [&](auto& id) { return IsTaskCompleted(id); }))
            return task;
    return nullptr;
}

bool StorylineProgression::NoTasksCompleted() const {
    return !tasks.empty() && CurrentChapter() < 2 && State().GetTaskState(tasks.front()->ID) == TaskState::IntroPending;
}

bool StorylineProgression::FirstIntroCompleted() const {
    return CurrentChapter() > 1 || (!tasks.empty() && State().GetTaskState(tasks.front()->ID) >= TaskState::Active);
}

bool StorylineProgression::IsFirstNonIntroTaskActive() const {
    return CurrentChapter() == FirstPlayableChapter && GetChapterProgressionNormalized() <= 0.0001f;
}

// Also true while the current chapter is unreleased, because its list is empty.
bool StorylineProgression::IsOutOfContent() const { return GetActiveTasks().empty() && !GetFirstPendingIntroTask(); }

// The final task leads on to the next chapter, so the others make the whole.
float StorylineProgression::Progress(int more) const {
    const auto completed = static_cast<int>(GetTasks(TaskState::Completed, TaskType::Default).size()) + more;
    const auto count = static_cast<int>(std::ranges::count(tasks, TaskType::Default, &ITaskInfo::ActionType)) - 1;
    if (count == 0) return completed > 0 ? 1 : 0;
    return std::clamp(static_cast<float>(completed) / static_cast<float>(count), 0.f, 1.f);
}

// ---- StorylineProgressionCollection ----

StorylineProgressionCollection::StorylineProgressionCollection(StorylineProgression::Services services)
    : services(services), synced(services.settings.SettingsSynced, [this] { TakeMergedProgress(); }) {}

// Can be called again when storylines are added: those already built are kept, and new ones join
// at the end.
void StorylineProgressionCollection::BuildStorylines() {
    auto database = services.assets.LoadAsset<StorylineDatabase>();
    if (!database) return;
    for (auto& id : database->GetStorylineIds()) {
        if (Find(id)) continue;
        StorylineProgression::Record own;
        // If several suppliers know the id, the last one wins; if none does, the record in the
        // settings is used.
        for (auto& recordOf : OwnRecords)
            if (auto record = recordOf(id)) own = std::move(record);
        // Held by pointer because the progression's subscription captures its address, which must
        // not move when the vector grows.
        progressions.push_back(std::make_unique<StorylineProgression>(id, services, std::move(own)));
    }
}

void StorylineProgressionCollection::InitializeStorylines() {
    for (auto& progression : progressions) progression->Initialize();
    StorylinesInitialized.Raise();
}

void StorylineProgressionCollection::TakeMergedProgress() {
    bool isChanged = false;
    // The check stands before isChanged so that || doesn't skip the remaining storylines after the
    // first change.
    for (auto& progression : progressions) isChanged = progression->CheckAndApplyChanges() || isChanged;
    if (isChanged) services.settings.SaveLocalSettings();
    services.props.NotifyPropStateChanged();
}

StorylineProgression* StorylineProgressionCollection::Find(const std::string& id) const {
    auto found = std::ranges::find(progressions, id, [](auto& one) { return one->StorylineId; });
    return found == progressions.end() ? nullptr : found->get();
}

StorylineProgression& StorylineProgressionCollection::GetStorylineByIdentifier(const std::string& id) const {
    if (auto* found = Find(id)) return *found;
    throw std::out_of_range("Trying to access non-existent storyline by identifier " + id);
}

std::vector<StorylineProgression*> StorylineProgressionCollection::GetAllStorylines() const {
    std::vector<StorylineProgression*> all;
    for (auto& progression : progressions) all.push_back(progression.get());
    return all;
}

std::vector<StorylineProgression*> StorylineProgressionCollection::GetActiveStorylines(
    const std::vector<std::string>* among) const {
    auto found = GetAllStorylines();
    // Null for among means no restriction, while an empty list leaves no storyline at all.
    std::erase_if(
        found, [&](auto* one) { return !one->IsStorylineActive() || (among && !Contains(*among, one->StorylineId)); });
    return found;
}

StorylineProgression* StorylineProgressionCollection::GetLastPlayedStorylineProgression(
    const std::vector<std::string>* among) const {
    StorylineProgression* latest = nullptr;
    DateTime time;  // no date: a story that was never played
    for (auto* one : GetActiveStorylines(among)) {
        // On equal times the earlier storyline in the list stays. If none has a completed task the
        // result is null.
        if (one->GetLastCompletedTaskTime() <= time) continue;
        time = one->GetLastCompletedTaskTime();
        latest = one;
    }
    return latest;
}

}  // namespace story
