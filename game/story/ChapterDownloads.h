#pragma once

// What a day of the story needs on the device: its tasks, and the places where they play. A task begins once all of that is
// there, with what it lets the player choose from; the next day's is fetched when the present one draws to its end.
//
//     needed.Register([this](auto& chapter) { return PicturesOf(chapter); });               // something more

#include "game/content/RequiredDownloads.h"
#include "game/content/VistelAssetLoader.h"
#include "game/foundation/Configuration.h"
#include "game/story/StoryController.h"

namespace story {

class ChapterTaskLoader;

// What the tasks do not say by themselves; of each chapter the first entry counts. The content may come without it.
struct ChapterAssetInfo {
    FIELD() std::string assetName;  // for people
    FIELD() std::string assetGuid;  // of a streaming asset
};
struct ChapterAssetsInfo {
    FIELD() std::string storylineId;
    FIELD() int chapter = 0;
    FIELD() std::vector<ChapterAssetInfo> assets;
};
struct ChapterAreasInfo {
    FIELD() std::string storylineId;
    FIELD() int chapter = 0;
    FIELD() std::vector<std::string> areaNames;
};
class ASSET() RequiredDownloadsDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<ChapterAssetsInfo> assetsRequiredByChapters;
    FIELD() std::vector<ChapterAreasInfo> areasRequiredByChapters;
};

class StoryPrerequisites {
public:
    using Source = std::function<content::PrerequisiteList(const StorylineChapter& chapter)>;
    void Register(Source source) { sources.push_back(std::move(source)); }
    content::PrerequisiteList Get(const StorylineChapter& chapter) const;

private:
    std::vector<Source> sources;
};

struct CONFIG("ChapterPreloading") ChapterPreloadingConfig {
    DESCRIPTION("Whether or not the chapter preloading is enabled")
    KEY("Enabled") bool Enabled = true;
    DESCRIPTION(
        "Required remaining tasks to complete the current chapter before starting the download of the next chapter")
    KEY("RemaininTaskToPreload") int RemainingTasksToPreload = 5;
};

struct EVENT() RequiredDownloadsEvent {
    std::string StorylineID;        // The storyline for which downloads are required.
    std::string AssetBundleIdList;  // The list of asset bundle IDs to be downloaded (JSON).
    int Chapter = 0;                // The chapter for which downloads are required.
    int NumberAssetBundles = 0;     // How many asset bundles are required to download.
};
// Sent when the user is shown the loading screen for required downloads.
struct EVENT("requiredAssetBundlesDownloadStarted") RequiredAssetBundlesDownloadStartedEvent : RequiredDownloadsEvent {
};
// Sent when the user reaches the end of the required downloads flow, either by successfully downloading all bundles or
// failing to download some and being shown a retry screen, or by giving up.
struct EVENT("requiredAssetBundlesDownloadCompleted") RequiredAssetBundlesDownloadCompletedEvent
    : RequiredDownloadsEvent {
    int CompletedNumberAssetBundles = 0;  // How many asset bundles successfully downloaded.
    int SecondsSpent = 0;                 // The amount of time spent waiting for all downloads, in seconds.
};

struct ChapterDownloads : composition::SystemComposer {
    struct Needs {
        content::IVistelAssetLoader& assets;
        content::RequiredDownloads& downloads;
        composition::Prerequisites& prerequisites;
        ConfigurationService& configuration;
        StorylineProgressionCollection& storylines;
        TaskRunner& runner;
        TaskRunEvents& runs;
        ChapterTaskLoader& tasks;
        analytics::IAnalytics& analytics;
    } needs;
    PROVIDES StoryPrerequisites storyPrerequisites;
    const ConfigGetter<ChapterPreloadingConfig> config{needs.configuration.GetConfiguration<ChapterPreloadingConfig>()};
    composition::Step sources{[this] {
        storyPrerequisites.Register([this](auto& chapter) { return Content(chapter); });
        needs.prerequisites.RegisterProvider([this] { return PresentChapters(); });
        needs.prerequisites.RegisterProvider([this] { return NextChapters(); });
    }};
    On starting{needs.runner.TaskRequested.Register([this](const ITaskInfo* task) { return CallsOff(task); })};

    content::PrerequisiteList Content(const StorylineChapter& chapter) const;
    content::PrerequisiteList PresentChapters() const;
    content::PrerequisiteList NextChapters() const;
    Routine<bool> Fetch(StorylineChapter chapter) const;  // false: the player would rather not wait
    // The stories that it asks about, and its films, also for whatever he may choose there. `asked` keeps those that have come.
    Routine<bool> FetchOwn(const ITaskInfo* task, std::set<StorylineChapter>* asked) const;
    Routine<bool> CallsOff(const ITaskInfo* task) const;
};

}  // namespace story
