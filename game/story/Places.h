#pragma once

// Which places of the map are open. The story opens them, one after the other; before that they are overgrown.
//
// AreaUnlockDatabase, in the content's manifest, has the rules: a place opens with the task that unlocks it, and is open in all
// chapters after a given one. Before that task begins to play, the player sees how the place opens (map/Opening.h).

#include "game/feature/RewardTrack.h"
#include "game/map/Map.h"
#include "game/story/StoryController.h"

namespace story {

enum class AreaUnlockCondition { Always, Never, Task };

struct AreaUnlockInfo {
    FIELD() std::string areaId;  // a place's name, or a part of several names
    FIELD() AreaUnlockCondition condition = AreaUnlockCondition::Always;
    FIELD() std::string unlocksAtTask;
    FIELD() int unlocksAtChapter = 0;  // open in all chapters after this one
    FIELD() std::string unlocksPetsAtTask;

    bool IsReached(const std::string& taskId, const StorylineProgression& main, const ITaskInfo* playing) const;
};

class ASSET() AreaUnlockDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<AreaUnlockInfo> unlockInfos;

    // Places without a rule are open.
    bool IsAreaIdUnlocked(std::string_view areaId, const StorylineProgression& main, const ITaskInfo* playing) const;
    bool IsPetAreaUnlocked(std::string_view areaId, const StorylineProgression& main, const ITaskInfo* playing) const;

private:
    const AreaUnlockInfo* Find(std::string_view areaId, bool isWholeNameFirst) const;
};

// It is played, or plays now; tasks of former chapters count too.
bool HasBegun(const ITaskInfo& task, const StorylineProgression& main, const ITaskInfo* playing);

struct AreaUnlockSystem : composition::SystemComposer {
    struct Needs {
        map::Map& map;
        map::IMapLoader& loader;
        StorylineProgressionCollection& storylines;
        StoryEvents& events;
        TaskRunner& runner;
        content::IVistelAssetLoader& assets;
        persistence::UserSettings& settings;
    } needs;
    std::vector<std::string> closed{};  // of the present map, as the player sees it
    bool isShowing = false;             // how some of them open, one after the other
    On mapLoaded{needs.loader.MapLoaded, [this] { Refresh(); }};
    On areaLoaded{needs.map.AreaSceneController.SceneDidLoad, [this](engine::Object& area) { Arrived(area); }};
    On jumped{needs.events.TaskJumpedTo, [this] { Refresh(); }};
    On synced = features::WhenMerged(needs.settings, [this] { Refresh(); });  // he was further on another phone
    On starting{needs.runner.PreTaskStarted.Register([this](auto*, auto*) { return ShowNew(); })};

    bool IsOpen(const std::string& areaName) const;
    void Refresh();  // without a show
    void Arrived(engine::Object& area);
    void ClearForPets(engine::Object& area) const;
    void LetPeopleIn() const;
    Routine<> ShowNew();
};

}  // namespace story
