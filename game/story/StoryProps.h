#pragma once

// What tasks do to the garden, for those who can't play them: somebody finishes a whole day at once, a developer jumps to
// another one, or newer tasks have come than those that were played. The build gathers it from all tasks.

#include "game/map/PropsModel.h"
#include "game/story/Staging.h"
#include "game/story/Storylines.h"

namespace story {

struct TaskPropInfo {
    FIELD() std::string taskId;
    FIELD() std::string storylineId;
    FIELD() int chapter = 0;
    FIELD() std::vector<TaskPropChange> propChanges;
    FIELD() float darknessModification = -1;           // -1: it leaves the hour alone
    FIELD() std::optional<std::string> lightingTheme;  // likewise, the colours of the light; empty: the usual ones
    FIELD() std::vector<StagedPlace> places;
    FIELD() std::vector<StorylineChapter> questions;  // among whose tasks the player chooses
};
class ASSET() TaskPropInfoDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<TaskPropInfo> tasks;  // in the order in which they are played
    const TaskPropInfo* Find(std::string_view taskId) const;
};

// Whatever theme it belongs to.
const map::PropVariationInfo* FirstPickableOfAll(const map::PropInfo& prop);
// One thing looks like another if theirs have the same name.
const map::PropVariationInfo* LookCalled(const map::PropInfo& prop, std::string_view name);

class StoryProps {
public:
    StoryProps(map::PropsModel& props, content::IVistelAssetLoader& assets, StoryEvents& events)
        : props(props),
          assets(assets),
          jumped(events.TaskJumpedTo, [this] { this->props.NotifyPropStateChanged(); }),
          chosen(props.PropSkinChosen, [this](auto& change) { LetOthersFollow(change); }),
          ended(events.TaskEnded, [this](auto& task) { ApplyPropStateForTask(task); }) {}

    // As if all that is completed had been played. What the player has chosen himself stays.
    void ApplyPropStateForStorylineProgress(const StorylineProgression& story);
    void ResetPropStateForStorylineProgress(const StorylineProgression& story);  // his choices go first
    void ApplyPropStateForTask(const ITaskInfo& task);
    std::vector<TaskPropChange> ChangesOf(const ITaskInfo& task) const;
    std::vector<StorylineChapter> QuestionsOf(const ITaskInfo& task) const;
    std::vector<StorylineChapter> QuestionsBehind(const StorylineProgression& story) const;  // of all that is completed

    struct Light {
        float darkness = 0;
        std::string theme;
    };
    // What the latest task has left, or else those that the player has played before it on that day.
    Light LightAfter(const ITaskInfo& task, const StorylineProgression& story) const;

    // At a start. Whatever the player could choose shows something that he may choose, and has all looks he has earned. What
    // he has chosen in a task that was lost on its way is not built yet; what he builds himself is.
    void EnsureAllUnlockedPropsArePickable(const std::vector<StorylineProgression*>& stories);

private:
    std::vector<const TaskPropInfo*> PlayedTasks(const StorylineProgression& story) const;
    bool ResetUnbuilt(const std::map<std::string, const TaskPropChange*>& built, const map::PropsDatabase& things);
    bool Apply(const TaskPropInfo& task, const map::PropsDatabase& database);
    const map::PropVariationInfo* Shown(const map::PropInfo& prop) const;
    void LetOthersFollow(const map::PropChangeInfo& change);

    map::PropsModel& props;
    content::IVistelAssetLoader& assets;
    On jumped, chosen;
    On ended;  // a task may have been cut off before it had built anything
};

}  // namespace story
