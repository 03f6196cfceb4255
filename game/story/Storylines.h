#pragma once

// How far the player is in each story. Read Tasks.h first.
//
// A storyline is a row of chapters, shown as days; "Main" is the one that every player has. StorylineProgression knows
// the tasks of its present chapter and the state of each: a task becomes active once all its parents are completed, an
// intro then waits to be played, and with the chapter's final task the next chapter begins. A final task stays locked
// until the next chapter has been released.

#include "engine/base/DateTime.h"
#include "game/composition/SystemComposer.h"
#include "game/content/VistelAssetLoader.h"
#include "game/map/PropsModel.h"
#include "game/persistence/Saved.h"
#include "game/story/StoryEvents.h"
#include "game/story/Tasks.h"

namespace story {

using engine::DateTime;
using persistence::UserSettings;

// ---- What is authored ----

struct StorylineData {
    FIELD() std::string storylineId;
    FIELD() std::vector<std::string> chapterAssetBundleIDs;  // the first is chapter 1
    int ChapterCount() const { return static_cast<int>(chapterAssetBundleIDs.size()); }
    const std::string* BundleOf(int chapter) const {  // none if there is no such chapter
        return chapter < 1 || chapter > ChapterCount() ? nullptr : &chapterAssetBundleIDs[chapter - 1];
    }
};
struct StorylinesInMap {
    FIELD() std::string MapId;
    FIELD() std::vector<std::string> StorylineIds;
};

class ASSET() StorylineDatabase : public engine::DataAsset {
public:
    static constexpr auto Main = "Main";
    FIELD() StorylineData mainStorylineData;
    FIELD() std::vector<StorylineData> extraStorylineData;
    FIELD() std::vector<StorylinesInMap> storylinesInZones;

    std::vector<std::string> GetStorylineIds() const;  // the main one first
    bool HasStoryline(std::string_view id) const;
    const StorylineData& GetStoryline(std::string_view id) const;  // throws if there is none
    std::vector<std::string> GetStorylinesInMap(std::string_view mapId) const;
    std::string GetMapForStoryline(std::string_view storylineId) const;  // "Main" if none is named
};

// ---- What the player has reached ----

struct StorylinePersistableState {
    KEY("ch") int CurrentChapter = 0;                       // 0: never begun
    KEY("ta") std::map<std::string, TaskState> TaskStates;  // of the current chapter
    KEY("lct") std::string ClaimableTaskId;  // the latest that was bought; the panel shows its completion
    KEY("lctid") std::string LastCompletedTaskId;
    KEY("lcr") float LastClaimedReward = 0;  // chapter and progress of the latest gift
    KEY("lctt") DateTime LastCompletedTaskTime;

    TaskState GetTaskState(const std::string& id) const;
    // The farther chapter wins; within one, the farther state of each task. Gifts are never given again.
    void Merge(const StorylinePersistableState& other);
};
struct RECORD("st") MainStorylinePersistableState : StorylinePersistableState {
    // Gifts between these were given on two phones, and are taken back once.
    KEY("ptf") float PaidTwiceFrom = 0;
    KEY("ptt") float PaidTwiceUpTo = 0;
    KEY("gc") int GiftsChecksum = 0;  // of the settings from which he had the latest; 0: not known
    void MergeFromOther(const MainStorylinePersistableState& newest, const MainStorylinePersistableState* last) {
        const float both = std::min(LastClaimedReward, newest.LastClaimedReward);
        if (last && both > last->LastClaimedReward && GiftsChecksum == newest.GiftsChecksum) {
            PaidTwiceFrom = std::max(last->LastClaimedReward, static_cast<float>(last->CurrentChapter));  // days over
            PaidTwiceUpTo = both;
        }
        if (newest.LastClaimedReward >= LastClaimedReward) GiftsChecksum = newest.GiftsChecksum;
        Merge(newest);
    }
};
struct RECORD("thst") ExtraStorylinesPersistableState {
    KEY("ss") std::map<std::string, StorylinePersistableState> StorylineStates;
    void MergeFromOther(const ExtraStorylinesPersistableState& newest, const ExtraStorylinesPersistableState* last);
};

// How many chapters players may enter.
class IAvailableChapters {
public:
    virtual ~IAvailableChapters() = default;
    Event<> OnAvailableChaptersUpdated;
    virtual int GetMaxAvailableChapter(const std::string& storylineId) = 0;
    virtual bool CanRead(const StorylineChapter&) { return true; }  // else this game is too old for it
};

class StorylineProgression {
public:
    struct Services {
        UserSettings& settings;
        content::IVistelAssetLoader& assets;
        map::PropsModel& props;
        StoryEvents& events;
        IAvailableChapters& chapters;
    };
    using Record = std::function<StorylinePersistableState&()>;
    // Where a feature keeps how far its own story is; none: with those of all others.
    StorylineProgression(std::string storylineId, Services services, Record ownRecord = {});

    static constexpr int FirstPlayableChapter = 1;
    const std::string StorylineId;
    std::function<bool()> IsStorylineActive;  // may it be played now? Only the main one is, until a feature says so
    Event<> Initialized;
    void Initialize();

    int CurrentChapter() const { return State().CurrentChapter; }
    int ChapterCount() const;
    bool IsReleased(int chapter) const;
    StorylineChapter Chapter() const { return {StorylineId, CurrentChapter()}; }
    float GetChapterProgressionNormalized() const { return Progress(0); }
    float GetPreviousChapterProgressionNormalized() const { return Progress(-1); }  // before the latest task
    float GetLastClaimedReward() const { return State().LastClaimedReward; }
    void SetLastClaimedReward(float value) { State().LastClaimedReward = value; }  // saved with what it gave
    DateTime GetLastCompletedTaskTime() const { return State().LastCompletedTaskTime; }
    bool NoTasksCompleted() const;
    bool FirstIntroCompleted() const;
    bool IsFirstNonIntroTaskActive() const;
    bool IsOutOfContent() const;  // nothing is left to do until the next chapter is released
    // It has not been fetched yet.
    bool IsChapterMissing() const { return tasks.empty() && IsReleased(CurrentChapter()); }

    // Tasks of the current chapter, in the order of its flowchart.
    const std::vector<const ITaskInfo*>& AllTasks() const { return tasks; }
    std::vector<const ITaskInfo*> TasksOf(int chapter) const;  // none if it is not open yet
    std::vector<const ITaskInfo*> GetTasks(TaskState state, std::optional<TaskType> type = {}) const;
    std::vector<const ITaskInfo*> GetActiveTasks(std::optional<TaskType> type = {}) const {
        return GetTasks(TaskState::Active, type);
    }
    std::vector<const ITaskInfo*> GetActiveAndCompletedTasks() const;
    const ITaskInfo* GetFirstPendingIntroTask() const;
    const ITaskInfo* GetClaimableTask() const;
    const ITaskInfo* GetTaskOfNextDay() const;      // all before it is done, and it opens with that day
    const ITaskInfo* GetLastCompletedTask() const;  // of any chapter; none if the content does not know it
    bool IsTaskCompleted(const std::string& id) const { return State().GetTaskState(id) == TaskState::Completed; }

    void CompleteTask(const ITaskInfo& task, bool invokeCompleteChapter = true);
    void SetTaskActive(const ITaskInfo& task);  // an intro that has been played counts as completed
    void ResetClaiming();

    // After the record, the content or the releases have changed. True if that changed something here.
    bool CheckAndApplyChanges();
    void TakeNewContent();  // the tasks are read again, how far the player is stays

    // For jumps: no event of completion, and nothing is saved.
    // It is open, what follows is not, all else is done. False if the chapter has no such task: they stay as they are.
    bool JumpTo(int chapter, const ITaskInfo* task = nullptr);
    void GotoChapter(int chapter);
    void UnlockTask(const ITaskInfo& task, bool checkForIntro);
    void SetTaskStateCompleted(const ITaskInfo& task);

private:
    StorylinePersistableState& State() const;
    bool WaitsForNextDay(const ITaskInfo& task) const;
    void LoadTasks();
    void StartChapter(int chapter);
    bool IsReady(const ITaskInfo& task) const;
    bool CompleteChapterIfDone();
    bool ActivateReadyTasks();
    bool LockUnreleasedTasks();
    float Progress(int more) const;

    const Services services;
    const Record ownRecord;
    std::vector<const ITaskInfo*> tasks;
    int loadedChapter = 0;
    On released;
};

class StorylineProgressionCollection {
public:
    explicit StorylineProgressionCollection(StorylineProgression::Services services);

    // Filled while features are composed, before stories are built: each gives the record of a story that is its own, or none.
    // The latest one counts.
    std::vector<std::function<StorylineProgression::Record(const std::string& storylineId)>> OwnRecords;

    Event<> StorylinesInitialized;
    void BuildStorylines();  // those of the database that are not there yet
    void InitializeStorylines();

    bool DoesStorylineExist(const std::string& id) const { return Find(id); }
    StorylineProgression& GetStorylineByIdentifier(const std::string& id) const;  // throws if there is none
    StorylineProgression& GetMainStorylineProgression() const {
        return GetStorylineByIdentifier(StorylineDatabase::Main);
    }
    StorylineProgression& GetStorylineForTask(const ITaskInfo& task) const {
        return GetStorylineByIdentifier(task.StorylineId);
    }
    std::vector<StorylineProgression*> GetAllStorylines() const;
    // Those that may be played now, in the order of the database.
    std::vector<StorylineProgression*> GetActiveStorylines(const std::vector<std::string>* among = nullptr) const;
    StorylineProgression* GetLastPlayedStorylineProgression(const std::vector<std::string>* among = nullptr) const;

private:
    StorylineProgression* Find(const std::string& id) const;
    void TakeMergedProgress();  // the player was further on another phone
    const StorylineProgression::Services services;
    std::vector<std::unique_ptr<StorylineProgression>> progressions;
    On synced;
};

}  // namespace story
