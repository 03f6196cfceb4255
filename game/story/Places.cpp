#include "game/story/Places.h"

#include "game/foundation/Collections.h"
#include "game/map/Locations.h"
#include "game/map/Opening.h"
#include "game/map/PetAreas.h"
#include "game/map/Pictures.h"
#include "game/map/Residents.h"
#include "game/story/Storylines.h"

namespace story {

bool AreaUnlockInfo::IsReached(const std::string& taskId, const StorylineProgression& main,
                               const ITaskInfo* playing) const {
    if (taskId.empty()) return false;
    return (playing && playing->ID == taskId) || unlocksAtChapter < main.CurrentChapter() ||
           main.IsTaskCompleted(taskId);
}

const AreaUnlockInfo* AreaUnlockDatabase::Find(std::string_view areaId, bool isWholeNameFirst) const {
    auto whole = std::ranges::find(unlockInfos, areaId, &AreaUnlockInfo::areaId);
    if (isWholeNameFirst && whole != unlockInfos.end()) return &*whole;
    auto part = std::ranges::find_if(unlockInfos, [=](auto& one) { return areaId.find(one.areaId) != areaId.npos; });
    return part == unlockInfos.end() ? nullptr : &*part;
}

bool AreaUnlockDatabase::IsAreaIdUnlocked(std::string_view areaId, const StorylineProgression& main,
                                          const ITaskInfo* playing) const {
    auto* rule = Find(areaId, true);
    if (!rule || rule->condition == AreaUnlockCondition::Always) return true;
    return rule->condition == AreaUnlockCondition::Task && rule->IsReached(rule->unlocksAtTask, main, playing);
}

bool AreaUnlockDatabase::IsPetAreaUnlocked(std::string_view areaId, const StorylineProgression& main,
                                           const ITaskInfo* playing) const {
    if (!IsAreaIdUnlocked(areaId, main, playing)) return false;
    auto* rule = Find(areaId, false);
    return !rule || rule->IsReached(rule->unlocksPetsAtTask, main, playing);
}

bool HasBegun(const ITaskInfo& task, const StorylineProgression& main, const ITaskInfo* playing) {
    return (playing && playing->ID == task.ID) || task.Chapter < main.CurrentChapter() || main.IsTaskCompleted(task.ID);
}

// ---- On the map ----

bool AreaUnlockSystem::IsOpen(const std::string& areaName) const {
    const auto rules = needs.assets.LoadAsset<AreaUnlockDatabase>();
    if (!rules || !needs.storylines.DoesStorylineExist(StorylineDatabase::Main)) return true;
    return rules->IsAreaIdUnlocked(areaName, needs.storylines.GetMainStorylineProgression(), needs.runner.Present);
}

void AreaUnlockSystem::Refresh() {
    if (isShowing) return;  // each has its turn, and at the end comes what is new besides
    closed.clear();
    if (auto* database = needs.map.AreaSceneController.Database())
        for (auto& area : database->areaScenes)
            if (!IsOpen(area.areaName)) closed.push_back(area.areaName);
    for (auto* area : needs.map.AreasService.IterateComponents<map::MapArea>()) Arrived(area->GetObject());
}

// The garden fills as the story goes on, and further ways lead out of it.
void AreaUnlockSystem::LetPeopleIn() const {
    const auto tasks = needs.assets.LoadAsset<TaskInfoDatabase>();
    if (!tasks || !needs.storylines.DoesStorylineExist(StorylineDatabase::Main)) return;
    const auto& main = needs.storylines.GetMainStorylineProgression();
    auto show = [&](map::MapComponent& one, const std::string& since) {
        if (!since.empty())
            one.GetObject().SetActive(!tasks->DoesTaskExist(since) ||
                                      HasBegun(tasks->GetTaskInfo(since), main, needs.runner.Present));
    };
    for (auto* one : needs.map.AreasService.IterateComponents<map::MapResident>()) show(*one, one->comesWith);
    for (auto* door : needs.map.AreasService.IterateComponents<map::MapDoor>()) {
        show(*door, door->opensWith);
        door->isShut = main.CurrentChapter() < door->opensOnDay;
    }
}

void AreaUnlockSystem::Arrived(engine::Object& area) {
    const bool isOpen = !Contains(closed, map::NameOfArea(area));
    if (auto* place = area.Get<map::MapArea>(); place && place->isOpen != isOpen) place->SetOpen(isOpen);
    LetPeopleIn();
    ClearForPets(area);
}

// What keeps animals away goes with the task that opens a place for them.
void AreaUnlockSystem::ClearForPets(engine::Object& area) const {
    const auto rules = needs.assets.LoadAsset<AreaUnlockDatabase>();
    if (!rules || !needs.storylines.DoesStorylineExist(StorylineDatabase::Main)) return;
    const auto& main = needs.storylines.GetMainStorylineProgression();
    const bool isLocked = !rules->IsPetAreaUnlocked(map::NameOfArea(area), main, needs.runner.Present);
    for (auto* blocker : area.FindAllBelow<map::MapPetAreaBlocker>(engine::Inactive::Include)) {
        const auto* above = blocker->GetObject().Parent();
        const auto* prop = above ? above->Get<map::MapProp>() : nullptr;
        const auto* look = prop ? prop->CurrentVariation() : nullptr;
        if (!look || look->Name() != "PetBlockerTempOn") blocker->UpdateState(isLocked);  // else the thing decides
    }
}

Routine<> AreaUnlockSystem::ShowNew() {
    std::vector<std::string> opening;
    for (auto& name : closed)
        if (IsOpen(name)) opening.push_back(name);
    {
        isShowing = true;
        OnExit shown{[this] { isShowing = false; }};
        for (auto& name : opening) {
            co_await map::ShowOpening(needs.map, name);
            std::erase(closed, name);
        }
    }
    Refresh();
}

}  // namespace story
