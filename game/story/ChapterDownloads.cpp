/*
 * Finds out which bundles and assets a chapter needs, and fetches them before a task begins.
 * Content lists what the baked databases say of one chapter, while PresentChapters, NextChapters
 * and Fetch ask StoryPrerequisites, which joins the lists of its sources. CallsOff is the gate
 * before a task: it fetches the task's own day, then through FetchOwn the scenes and films to
 * which it leads, and last the next day if the task waits for it.
 */
#include "game/story/ChapterDownloads.h"

#include "engine/base/Clock.h"
#include "game/analytics/Analytics.h"
#include "game/content/StreamingAsset.h"
#include "game/content/StreamingAssetsSystem.h"
#include "game/foundation/Collections.h"
#include "game/map/AreaScenes.h"
#include "game/map/Definitions.h"
#include "game/map/Tiles.h"
#include "game/story/Story.h"
#include "game/story/StoryProps.h"
#include "game/video/Video.h"

namespace story {

using content::PrerequisiteList;

// The sources are asked in their order, and what two of them name is in the list twice.
PrerequisiteList StoryPrerequisites::Get(const StorylineChapter& chapter) const {
    PrerequisiteList all;
    for (auto& source : sources)
        for (auto& one : source(chapter)) all.push_back(one);
    return all;
}

// ---- What a day needs ----

static auto IsOf(const StorylineChapter& chapter) {
    // The view refers to the chapter and doesn't copy it, so it has to be used up while the
    // chapter still lives.
    return std::views::filter([&](auto& one) { return StorylineChapter{one.storylineId, one.chapter} == chapter; });
}

static Handle<map::MapAreaSceneDatabase> AreasOf(const std::string& mapId, content::IVistelAssetLoader& assets) {
    return assets.LoadAsset<map::MapAreaSceneDatabase>(content::NameOf<map::MapAreaSceneDatabase>(mapId));
}

// The map that has this place: one of these, or else any.
static std::optional<std::string> FindMap(const std::string& areaName, const std::set<std::string>& likely,
                                          content::IVistelAssetLoader& assets) {
    const auto hasIt = [&](auto& mapId) {
        const auto areas = AreasOf(mapId, assets);
        return areas && areas->GetAreaByName(areaName);
    };
    // Each try loads that map's areas, so the likely maps go first and the search ends at the
    // first one that has the place.
    if (const auto found = std::ranges::find_if(likely, hasIt); found != likely.end()) return *found;
    const auto setup = assets.LoadAsset<map::MapsSetup>();
    const auto all = setup ? setup->MapIDs() : std::vector<std::string>();
    const auto found = std::ranges::find_if(all, hasIt);
    return found == all.end() ? std::nullopt : std::optional(*found);
}

// Where the things stand that its tasks change, and those beside which they play.
static std::vector<std::string> PlacesOf(const StorylineChapter& chapter, content::IVistelAssetLoader& assets) {
    std::vector<std::string> bundles;
    auto add = [&](const std::string& bundle) {
        if (!Contains(bundles, bundle)) bundles.push_back(bundle);
    };
    // The ground is added even if none of the map's areas is needed. Bundles that come up again
    // are dropped by add, which keeps the order in which they were first named.
    auto addAreas = [&](const std::string& mapId, auto isNeeded) {
        add(map::GroundOf(mapId));
        if (const auto areas = AreasOf(mapId, assets))
            for (auto& area : areas->areaScenes)
                if (isNeeded(area)) add(area.assetBundleId.id);
    };
    const auto tasks = assets.LoadAsset<TaskInfoDatabase>();
    // Takes both databases: one says which props a task changes, the other on which map it plays.
    // An area is needed as soon as it holds one of those props.
    if (const auto changes = assets.LoadAsset<TaskPropInfoDatabase>(); tasks && changes)
        for (auto& task : changes->tasks | IsOf(chapter))
            addAreas(tasks->GetTaskInfo(task.taskId).MapId, [&](auto& area) {
                return std::ranges::any_of(task.propChanges,
                                           [&](auto& one) { return Contains(area.props, one.propID); });
            });
    // The default map is in the set from the start, so its ground is added for each chapter that
    // has an entry for areas, wherever its tasks play.
    std::set<std::string> maps{map::MapsSetup::DefaultMapID};
    if (tasks)
        for (auto* task : tasks->GetTasksInChapter(chapter)) maps.insert(task->MapId);
    // Only the chapter's first entry is read. A map found for one place joins the set, so it is
    // searched early for the next name, and its ground and areas are added in the loop after that.
    if (const auto listed = assets.LoadAsset<RequiredDownloadsDatabase>())
        for (auto& one : listed->areasRequiredByChapters | IsOf(chapter) | std::views::take(1)) {
            for (auto& name : one.areaNames)
                if (const auto mapId = FindMap(name, maps, assets))
                    maps.insert(*mapId);
                else
                    add(name);  // whoever wants to fetch it is told that nobody has it
            for (auto& mapId : maps)
                addAreas(mapId, [&](auto& area) { return Contains(one.areaNames, area.areaName); });
        }
    return bundles;
}

PrerequisiteList ChapterDownloads::Content(const StorylineChapter& chapter) const {
    PrerequisiteList all;
    const auto storylines = needs.assets.LoadAsset<StorylineDatabase>();
    if (!storylines || !storylines->HasStoryline(chapter.StorylineId)) return all;
    // May be null, and then the list just goes without the tasks' bundle.
    const auto* tasks = storylines->GetStoryline(chapter.StorylineId).BundleOf(chapter.Chapter);
    if (tasks) all.push_back(content::BundlePrerequisite(*tasks));
    for (auto& place : PlacesOf(chapter, needs.assets)) all.push_back(content::BundlePrerequisite(place));
    if (const auto listed = needs.assets.LoadAsset<RequiredDownloadsDatabase>())
        for (auto& one : listed->assetsRequiredByChapters | IsOf(chapter) | std::views::take(1))
            for (auto& asset : one.assets)
                all.push_back(std::make_shared<content::StreamingAssetPrerequisite>(asset.assetGuid));
    return all;
}

// Their tasks are listed, with pictures, before the player begins one.
PrerequisiteList ChapterDownloads::PresentChapters() const {
    PrerequisiteList all;
    for (auto* story : needs.storylines.GetActiveStorylines())
        for (auto& one : storyPrerequisites.Get(story->Chapter())) all.push_back(one);
    return all;
}

// Looks ahead only when few tasks are left: with RemainingTasksToPreload at 2, a storyline with 3
// left is passed over, and one with 2 left gets its next chapter. Only tasks of TaskType::Default
// count, so intros don't hold it back.
PrerequisiteList ChapterDownloads::NextChapters() const {
    PrerequisiteList all;
    if (!config->Enabled) return all;
    for (auto* story : needs.storylines.GetActiveStorylines()) {
        const size_t left = story->GetTasks(TaskState::Active, TaskType::Default).size() +
                            story->GetTasks(TaskState::Inactive, TaskType::Default).size();
        if (static_cast<int>(left) > config->RemainingTasksToPreload) continue;
        for (auto& one : storyPrerequisites.Get({story->StorylineId, story->CurrentChapter() + 1})) all.push_back(one);
    }
    return all;
}

// ---- Before a task ----

Routine<bool> ChapterDownloads::Fetch(StorylineChapter chapter) const {
    // Set by started and read by completed, which counts on started having run before. Both
    // lambdas refer to locals of this coroutine, and these live on until the awaited fetch is
    // done.
    double began = 0;
    auto describe = [&](auto event, const PrerequisiteList& bundles) {
        Json ids{Json::Array{}};
        for (auto& one : bundles) ids.Append(one->identifier);
        event.StorylineID = chapter.StorylineId;
        event.Chapter = chapter.Chapter;
        event.AssetBundleIdList = ids.Write();
        event.NumberAssetBundles = static_cast<int>(bundles.size());
        return event;
    };
    co_return co_await needs.downloads.Fetch(
        storyPrerequisites.Get(chapter),
        {.started =
             [&](auto& missing) {
                 needs.analytics.LogEvent(describe(RequiredAssetBundlesDownloadStartedEvent(), missing));
                 began = engine::Clock::RealTime();
             },
         .completed =
             [&](auto& all, int there) {
                 auto event = describe(RequiredAssetBundlesDownloadCompletedEvent(), all);
                 event.CompletedNumberAssetBundles = there;
                 event.SecondsSpent = static_cast<int>(engine::Clock::RealTime() - began);
                 needs.analytics.LogEvent(event);
             }});
}

// Gives false only if a chapter to which a choice leads could not be fetched. It calls itself for
// each scene of such a chapter; asked is shared by all these calls and keeps them from going round
// for ever when scenes lead back to one another. Both pointers must stay good until the routine
// ends.
Routine<bool> ChapterDownloads::FetchOwn(const ITaskInfo* task, std::set<StorylineChapter>* asked) const {
    const LoadedTask loaded = co_await needs.tasks.LoadTask(task);
    if (!loaded.task) co_return true;  // it won't begin
    for (auto* choice : loaded.task->GetActionsOfType<MapActionStoryChoices>()) {
        const StorylineChapter chapter{choice->choiceStoryLineId, choice->choiceChapter};
        if (!asked->insert(chapter).second) continue;
        // The chapter has to be fetched before its scenes are loaded, which the calls below do to
        // look for further choices.
        if (!co_await Fetch(chapter)) co_return false;
        if (const auto tasks = needs.assets.LoadAsset<TaskInfoDatabase>())
            for (auto* scene : tasks->GetTasksInChapter(chapter))
                if (!co_await FetchOwn(scene, asked)) co_return false;
    }
    PrerequisiteList films;
    // A film that will be skipped in any case is not worth a download.
    for (auto* shown : loaded.task->GetActionsOfType<MapActionPlayVideo>())
        if (!shown->video.empty() &&
            needs.runs.CheckForCustomSkipMapActionCriteria(*shown) != CustomSkipMapActionOption::ForceSkip)
            films.push_back(content::BundlePrerequisite(video::BundleOf(shown->video)));
    co_await needs.downloads.Fetch(std::move(films));  // whoever would rather not wait plays the task without
    co_return true;
}

// The last task of a day leads into the next one.
Routine<bool> ChapterDownloads::CallsOff(const ITaskInfo* task) const {
    // True means that the task must not begin, so a failed fetch of today or of a chosen scene
    // ends with true.
    const StorylineChapter today = needs.storylines.GetStorylineForTask(*task).Chapter();
    std::set<StorylineChapter> asked;
    if (!co_await Fetch(today) || !co_await FetchOwn(task, &asked)) co_return true;
    // Without RequiresNextDay the && stops before the fetch and the task goes on. With it, the
    // task is called off only if the next day can't be had.
    co_return task->RequiresNextDay && !co_await Fetch({today.StorylineId, today.Chapter + 1});
}

}  // namespace story
