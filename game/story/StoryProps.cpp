/*
 * Works out from the gathered task data what completed tasks have done to props and light, and
 * writes it to the props model. PlayedTasks gives the tasks in the order of the database, so that
 * later ones overwrite earlier ones. Apply carries out the changes of one task and serves both a
 * whole storyline and a single task that has ended. Skins are set without saving, and the public
 * methods save once at the end if something has changed. Throughout, a look that can be picked
 * counts as the player's choice, and one that can't as the story's.
 */
#include "game/story/StoryProps.h"

#include "game/map/Lighting.h"

namespace story {

using map::PropInfo;
using map::PropVariationInfo;

const TaskPropInfo* TaskPropInfoDatabase::Find(std::string_view taskId) const {
    auto found = std::ranges::find(tasks, taskId, &TaskPropInfo::taskId);
    // Points into the asset's own list, so it must not be kept beyond it.
    return found == tasks.end() ? nullptr : &*found;
}

const PropVariationInfo* FirstPickableOfAll(const PropInfo& prop) {
    // The order of the variations decides; null if none can be picked.
    const auto found = std::ranges::find_if(prop.variations, &PropVariationInfo::isPickable);
    return found == prop.variations.end() ? nullptr : &*found;
}

const PropVariationInfo* LookCalled(const PropInfo& prop, std::string_view name) {
    const auto found = std::ranges::find(prop.variations, name, &PropVariationInfo::name);
    return found == prop.variations.end() ? nullptr : &*found;
}

std::vector<const TaskPropInfo*> StoryProps::PlayedTasks(const StorylineProgression& story) const {
    std::vector<const TaskPropInfo*> played;
    auto database = assets.LoadAsset<TaskPropInfoDatabase>();
    if (!database) return played;
    // Earlier days count as a whole, and only the current one is asked task by task. On day 3,
    // everything of days 1 and 2 is in, and of day 3 what is completed.
    for (auto& task : database->tasks)
        if (task.storylineId == story.StorylineId &&
            (task.chapter < story.CurrentChapter() ||
             (task.chapter == story.CurrentChapter() && story.IsTaskCompleted(task.taskId))))
            played.push_back(&task);
    return played;
}

StoryProps::Light StoryProps::LightAfter(const ITaskInfo& last, const StorylineProgression& story) const {
    float darkness = -1;
    std::optional<std::string> theme;
    // The first value to arrive stays, so the order of the calls below is the order of precedence.
    // Darkness and theme are filled separately and may come from different tasks.
    auto add = [&](const TaskPropInfo& task) {
        if (darkness < 0) darkness = task.darknessModification;
        if (!theme) theme = task.lightingTheme;
    };
    const auto infos = assets.LoadAsset<TaskInfoDatabase>();
    std::vector<const TaskPropInfo*> before, beside;  // beside it: what stands further on in the same row
    bool isPast = false;
    for (auto* task : PlayedTasks(story)) {
        if (task->taskId == last.ID) {
            isPast = true;
            add(*task);
        } else if (task->chapter == last.Chapter && infos->DoesTaskExist(task->taskId)) {
            const int row = infos->GetTaskInfo(task->taskId).Row();
            if (row <= last.Row()) (isPast ? beside : before).push_back(task);
        }
    }
    for (auto* task : beside) add(*task);
    // The nearest earlier task goes first. If the last one leaves the hour alone and those before
    // it have set 0.4 and then 0.8, the result is 0.8. A last task that sets 0 keeps its 0, as
    // only negative values are open.
    for (auto* task : std::views::reverse(before)) add(*task);
    // If no task has set the hour, the -1 becomes full daylight.
    return {std::max(darkness, 0.f), theme.value_or("")};
}

const PropVariationInfo* StoryProps::Shown(const PropInfo& prop) const {
    return prop.GetVariation(props.GetPropSkin(prop.id));
}

bool StoryProps::Apply(const TaskPropInfo& task, const map::PropsDatabase& database) {
    bool isChanged = false;
    // A task may break a thing before the player chooses how it is built anew: then his choice holds.
    const auto isChosenLater = [&](const TaskPropChange& change) {
        // Starts right behind the given change, so that must be an element of the task's own list
        // and not a copy; the loop below therefore goes by reference.
        const auto* end = task.propChanges.data() + task.propChanges.size();
        return std::any_of(&change + 1, end,
                           [&](auto& later) { return later.wasChoice && later.propID == change.propID; });
    };
    // Takes over the look's name, not its id: if the other thing shows "Oak", this one gets its
    // own "Oak". If it has none, the result is null and the prop stays as it is. Only when the
    // other thing or its look is unknown does the first pickable one step in.
    const auto lookLike = [&](const PropInfo& prop, const std::string& other) {
        const auto* known = database.GetProp(other);
        const auto* its = known ? Shown(*known) : nullptr;
        return its ? LookCalled(prop, its->name) : FirstPickableOfAll(prop);
    };
    for (auto& change : task.propChanges) {
        auto* prop = database.GetProp(change.propID);
        if (!prop) continue;
        // Stands before the skip below, so that a change which gives way to a later choice still
        // unlocks its theme.
        for (auto& one : prop->variations)
            if (!change.themeToUnlock.empty() && one.theme == change.themeToUnlock)
                props.UnlockVariation(prop->id, one.id);
        if (!change.wasChoice && isChosenLater(change)) continue;

        auto* target = !change.wasChoice             ? prop->GetVariation(change.variation)
                       : change.sourcePropID.empty() ? prop->GetFirstPickableVariation(change.themeToUnlock)
                                                     : lookLike(*prop, change.sourcePropID);
        auto* shown = Shown(*prop);
        // If both looks can be picked, the present one stays: a chosen "Birch" is not replaced by
        // "Oak". A broken look gives way to a pickable one, and a target that can't be picked,
        // such as a broken one, replaces whatever is there.
        const bool isHisChoice = target && target->isPickable && shown && shown->isPickable;
        if (target && !isHisChoice) isChanged |= props.SetPropSkinNoSave(prop->id, target->id);
    }
    return isChanged;
}

// What a task has made like another thing stays so when the player chooses that one anew.
void StoryProps::LetOthersFollow(const map::PropChangeInfo& change) {
    const auto tasks = assets.LoadAsset<TaskPropInfoDatabase>();
    const auto database = assets.LoadAsset<map::PropsDatabase>();
    const auto* leader = database ? database->GetProp(change.PropId) : nullptr;
    const auto* before = leader ? leader->GetVariation(change.PreviousVariationId) : nullptr;
    const auto* now = leader ? leader->GetVariation(change.NewVariationId) : nullptr;
    // A look that could not be picked was the story's, so there is no likeness to carry on from
    // it.
    if (!tasks || !before || !before->isPickable || !now) return;
    bool isChanged = false;
    for (auto& task : tasks->tasks)
        for (auto& one : task.propChanges) {
            const auto* follower = one.sourcePropID == change.PropId ? database->GetProp(one.propID) : nullptr;
            const auto* shown = follower ? Shown(*follower) : nullptr;
            // Follows only while it still looks the same. When the leader goes from "Oak" to
            // "Birch", a follower in "Oak" turns to "Birch" if it has that look, and one that was
            // given "Pine" keeps it.
            const auto* next = shown && shown->name == before->name ? LookCalled(*follower, now->name) : nullptr;
            if (next) isChanged |= props.SetPropSkinNoSave(follower->id, next->id);
        }
    if (isChanged) props.NotifyPropStateChanged();
}

void StoryProps::ApplyPropStateForStorylineProgress(const StorylineProgression& story) {
    auto database = assets.LoadAsset<map::PropsDatabase>();
    if (!database) return;
    bool isChanged = false;
    for (auto* task : PlayedTasks(story)) {
        // Each task that sets the hour overwrites the one before, so the last of them decides.
        if (task->darknessModification >= 0) map::MapLighting::SetDarkness(task->darknessModification);
        isChanged |= Apply(*task, *database);
    }
    if (isChanged) props.Save();
}

void StoryProps::ResetPropStateForStorylineProgress(const StorylineProgression& story) {
    // Must come first: Apply would take the old pickable looks for the player's choices and keep
    // them.
    props.ClearSetVariations();
    ApplyPropStateForStorylineProgress(story);
}

static const TaskPropInfo* Find(content::IVistelAssetLoader& assets, const ITaskInfo& info) {
    const auto database = assets.LoadAsset<TaskPropInfoDatabase>();
    // Null if the database is not there or does not know the task; the callers treat both alike.
    return database ? database->Find(info.ID) : nullptr;
}

std::vector<TaskPropChange> StoryProps::ChangesOf(const ITaskInfo& info) const {
    auto* task = Find(assets, info);
    return task ? task->propChanges : std::vector<TaskPropChange>();
}

std::vector<StorylineChapter> StoryProps::QuestionsOf(const ITaskInfo& info) const {
    auto* task = Find(assets, info);
    return task ? task->questions : std::vector<StorylineChapter>();
}

std::vector<StorylineChapter> StoryProps::QuestionsBehind(const StorylineProgression& story) const {
    std::vector<StorylineChapter> all;
    // Chapters that several tasks ask about appear several times.
    for (auto* task : PlayedTasks(story)) all.insert(all.end(), task->questions.begin(), task->questions.end());
    return all;
}

void StoryProps::ApplyPropStateForTask(const ITaskInfo& info) {
    auto database = assets.LoadAsset<map::PropsDatabase>();
    auto* task = Find(assets, info);
    // If Apply reports no change, nothing is saved and nobody is told.
    if (!database || !task || !Apply(*task, *database)) return;
    props.Save();
    props.NotifyPropStateChanged();
}

// Goes through the tasks of all storylines and forgets the skin of each prop that no played task
// has touched. On day 3, a gate that only a task of day 5 changes loses its skin. Free props are
// spared, and so are those that an intro outside the main story changes.
bool StoryProps::ResetUnbuilt(const std::map<std::string, const TaskPropChange*>& built,
                              const map::PropsDatabase& things) {
    bool isChanged = false;
    const auto database = assets.LoadAsset<TaskPropInfoDatabase>();
    const auto infos = assets.LoadAsset<TaskInfoDatabase>();
    // Without the task list an intro can't be told from other tasks, so nothing is forgotten.
    if (!database || !infos) return false;
    // Such as an event's greeting: nobody notes that it was played, and what it has laid out stays.
    const auto isBesideStory = [&](const TaskPropInfo& task) {
        return task.storylineId != StorylineDatabase::Main && infos->DoesTaskExist(task.taskId) &&
               infos->GetTaskInfo(task.taskId).ActionType == TaskType::Intro;
    };
    const auto isHisToBuild = [&](const std::string& id) {
        auto* thing = things.GetProp(id);
        return thing && thing->isFree;
    };
    for (auto& task : database->tasks)
        for (auto& change : task.propChanges)
            if (!isBesideStory(task) && !built.contains(change.propID) && !isHisToBuild(change.propID))
                isChanged |= props.ForgetPropSkin(change.propID);
    return isChanged;
}

void StoryProps::EnsureAllUnlockedPropsArePickable(const std::vector<StorylineProgression*>& stories) {
    auto database = assets.LoadAsset<map::PropsDatabase>();
    if (!database) return;
    std::map<std::string, const TaskPropChange*> latest;
    bool isChanged = false;
    for (auto* story : stories)
        for (auto* task : PlayedTasks(*story))
            for (auto& change : task->propChanges) {
                // A later task replaces an earlier one here, and a later storyline in the list an
                // earlier one. What remains is the last word on each prop.
                latest[change.propID] = &change;
                auto* prop = database->GetProp(change.propID);
                if (!prop || change.themeToUnlock.empty()) continue;
                for (auto& one : prop->variations) {
                    // Skipping what is unlocked already keeps a start without news from saving.
                    if (one.theme != change.themeToUnlock || props.IsVariationUnlocked(prop->id, one.id)) continue;
                    props.UnlockVariation(prop->id, one.id);
                    isChanged = true;
                }
            }
    // Forgets only props that are not in latest, while the loop below sets only those that are, so
    // the two don't undo each other.
    isChanged |= ResetUnbuilt(latest, *database);
    for (auto& [id, change] : latest) {
        auto* prop = database->GetProp(id);
        if (!prop) continue;
        auto* shown = Shown(*prop);
        // For a choice, any pickable look will do as a start, whatever its theme.
        auto* due = change->wasChoice ? FirstPickableOfAll(*prop) : prop->GetVariation(change->variation);
        // What he has chosen stays, unless the story has broken it since.
        const bool mayStay = shown && shown->isPickable && (change->wasChoice || !due || due->isPickable);
        if (due && !mayStay) isChanged |= props.SetPropSkinNoSave(id, due->id);
    }
    if (isChanged) props.Save();
}

}  // namespace story
