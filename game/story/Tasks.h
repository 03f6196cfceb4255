#pragma once

// What the story is made of. A task is what the player buys with stars: a list of actions that play on the map, one
// after the other. It is authored as text (TaskText.h) and loaded as a template whose root carries a MapTask and its
// actions. What a kind of action does stands apart from it (ActionLogic.h).
//
// Which task follows which is known without loading any: the build gathers all tasks in a TaskInfoDatabase. Within a
// chapter they lie in a flowchart, each as a box in a row; a task comes after the nearest ones above it.

#include "engine/base/Asset.h"
#include "engine/scene/Object.h"
#include "game/foundation/Names.h"

namespace story {

using engine::Object;

enum class TaskType { Default, Intro };  // an intro costs nothing and plays by itself
enum class TaskState { Inactive, IntroPending, Active, Completed };

// What a task does to one thing that has several looks.
struct TaskPropChange {
    FIELD() std::string propID;
    FIELD() std::string sourcePropID;   // a choice that follows this other one
    FIELD() bool wasChoice = false;     // the player decides
    FIELD() int variation = -1;         // else: this one
    FIELD() std::string themeToUnlock;  // further looks that he may choose from now on
};

class COMPONENT() MapAction : public engine::Component {
public:
    FIELD() bool dontWait = false;  // the next action begins at once
    FIELD() int line = 0;           // of its file

    virtual std::optional<TaskPropChange> PropChange() const { return {}; }
    virtual std::optional<float> Darkness() const { return {}; }     // that it leaves behind
    virtual std::optional<std::string> Theme() const { return {}; }  // of the light, likewise; empty: the usual colours

    // While the player skips, an action is left out, or, if this is true, begun and ended at once, which must leave the
    // map as if it had played.
    virtual bool IsAllowedWhenSkipping() const { return false; }
    virtual bool ResetsSkipping() const { return false; }  // from here on the task plays again
    // Whoever begins the task further down finds this done. Of an action that asks the player, only the look that a thing gets.
    virtual bool IsSetUp() const { return IsAllowedWhenSkipping() && (!ResetsSkipping() || PropChange()); }
    virtual std::vector<std::string> Names() const { return {}; }  // who and what has to be there; the first always
    virtual std::vector<std::string> Texts() const { return {}; }  // that the player reads, in English
    virtual std::string MoveableId() const { return {}; }          // whom it is about
    virtual bool IsRestored() const { return false; }  // what it did to the map is done again after a restart
};

class MapActionHeld : public MapAction {  // there until the task ends, or says otherwise
public:
    bool IsSetUp() const override { return true; }
};

class COMPONENT() MapTask : public engine::Component {
public:
    FIELD() std::string id;  // unique among all tasks, and never changed once players have it
    FIELD() std::string title;
    FIELD() TaskType actionType = TaskType::Default;
    FIELD("stars") int starsRequired = 1;
    FIELD("map") std::string mapID = "Main";
    FIELD() std::optional<bool> requiresNextDay;  // else: whether nothing comes after it

    std::string StorylineId;  // set by who loads it
    int Chapter = 0;
    std::string FileName;  // without .task

    std::string TextContext() const;                               // of its texts: "Chapter 05/3a-Bench"
    std::vector<MapAction*> GetActions() const;                    // in the order of their lines
    template <class T> std::vector<T*> GetActionsOfType() const {  // also of an interface
        std::vector<T*> found;
        for (auto* action : GetActions())
            if (auto* one = dynamic_cast<T*>(action)) found.push_back(one);
        return found;
    }
};

// What is known of a task without loading it.
struct ITaskInfo {
    FIELD() std::string ID;
    FIELD() std::string TemplateFileName;
    FIELD() std::string Title;  // in English
    FIELD() int StarsRequired = 0;
    FIELD() TaskType ActionType = TaskType::Default;
    FIELD() bool RequiresNextDay = false;  // waits until the next chapter is released
    FIELD() std::vector<std::string> ChildTaskIds, ParentTaskIds;
    FIELD() std::string StorylineId;
    FIELD() std::string MapId;
    FIELD() int Chapter = 0;

    std::string GetLocalizedTitle() const;
    int Row() const { return atoi(TemplateFileName.c_str()); }  // in its flowchart
};

struct StorylineChapter {
    FIELD() std::string StorylineId;
    FIELD() int Chapter = 0;
    friend auto operator<=>(const StorylineChapter&, const StorylineChapter&) = default;
};
// "Chapter 05", or "Wedding Chapter 05" in another storyline than the main one: what translators see of a text's place.
std::string ChapterContext(const StorylineChapter& chapter);

// The tasks of all chapters, each chapter's in the order of its flowchart: a root first, the final task last.
class ASSET() TaskInfoDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<ITaskInfo> tasks;
    void AfterLoad() override;

    bool DoesTaskExist(const std::string& taskId) const { return tasksById.contains(taskId); }
    const ITaskInfo& GetTaskInfo(const std::string& taskId) const;  // throws if there is none
    const std::vector<const ITaskInfo*>& GetTasksInChapter(const StorylineChapter& chapter) const;

private:
    std::map<std::string, const ITaskInfo*> tasksById;
    std::map<StorylineChapter, std::vector<const ITaskInfo*>> taskListsByChapter;
};

// A task's box in its chapter's flowchart.
struct FlowchartBox {
    int x = 0, y = 0, width = 4;
};
// Gives each task of a chapter its parents and children, and sorts them by row and column. `boxes` go along.
void CalculateHierarchy(std::vector<std::pair<FlowchartBox, ITaskInfo>>& tasks);

}  // namespace story
