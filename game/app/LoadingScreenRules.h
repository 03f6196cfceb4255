#pragma once

// Which loading screens a device gets, and which foregrounds of them a player; there are none while a task of the story fades
// the screen itself. The content's ForegroundsDatabase lists the foregrounds that are fetched: "Roses" lies in the bundle
// LoadingScreensRoses, as the template RosesLoadingScreenForeground.

#include "game/app/ScreenTransition.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/ContentManifest.h"
#include "game/levelplay/MainLevels.h"
#include "game/performance/GamePerformance.h"
#include "game/story/StoryEvents.h"
#include "game/story/Storylines.h"

namespace app {

struct ForegroundAssetBundleInfo {
    FIELD() std::string id;
    FIELD() int minHumanLevelToShowAt = 0;
    FIELD() int maxHumanLevelToShowAt = 0;
    FIELD() bool alwaysShowAboveMinLevel = false;  // whatever the highest level is
    FIELD() int minChapterToShowAt = 0;
    FIELD() int maxChapterToShowAt = 0;
    FIELD() bool alwaysShowAboveMinChapter = false;
    FIELD() std::vector<performance::TierType> supportedTiers;

    bool Suits(int humanLevel, int chapter, performance::TierType tier) const;
};

class ASSET() ForegroundsDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<ForegroundAssetBundleInfo> info;
};

struct LoadingScreensSystem : composition::SystemComposer {
    struct Needs {
        ClientFullScreenTransition& transition;
        ConfigurationService& configuration;
        performance::DeviceTier& tier;
        content::IVistelAssetLoader& assets;
        content::ExistenceQuerier& existence;
        content::DownloadRequestFactory& bundles;
        levelplay::MainLevelsManager& levels;
        story::StorylineProgressionCollection& storylines;
        story::StoryEvents& story;
    } needs;
    On taskStarted{needs.story.TaskStarted, [this](auto&) { needs.transition.StoryControlsFades = true; }};
    On taskEnded{needs.story.TaskEnded, [this](auto&) { needs.transition.StoryControlsFades = false; }};
    composition::Step rules{[this] {
        needs.transition.Foregrounds.IsSlowDevice = needs.tier.GetTier().CurrentTier == performance::TierType::Low;
        needs.transition.Foregrounds.Fetched = [this] { return Foregrounds(); };
        needs.transition.UseSimpleLoadingScreen =
            [config = needs.configuration.GetConfiguration<performance::GamePerformanceConfig>()] {
                return config->UseSimpleLoadingScreens;
            };
    }};
    std::vector<LoadingScreenForegrounds::Maker> Foregrounds() const;
    LoadingScreenElement* Make(const std::string& id) const;
};

}  // namespace app
