/*
 * Lists the foregrounds that fit the player and the device as makers, and opens a bundle only when
 * its maker is called. Foregrounds does the choosing and Make the loading; a null from Make lets
 * the caller take the built-in foreground instead.
 */
#include "game/app/LoadingScreenRules.h"

#include "engine/assets/Bundle.h"
#include "engine/base/Collections.h"
#include "engine/scene/Template.h"

namespace app {

// Both ends of a range count: with 10 to 20, level 20 suits and 21 needs the flag that lifts the
// maximum. An empty tier list suits no device.
bool ForegroundAssetBundleInfo::Suits(int humanLevel, int chapter, performance::TierType tier) const {
    return Contains(supportedTiers, tier) && humanLevel >= minHumanLevelToShowAt &&
           (alwaysShowAboveMinLevel || humanLevel <= maxHumanLevelToShowAt) && chapter >= minChapterToShowAt &&
           (alwaysShowAboveMinChapter || chapter <= maxChapterToShowAt);
}

static content::AssetIdentifier BundleOf(const std::string& id) { return {"LoadingScreens" + id, {}}; }

std::vector<LoadingScreenForegrounds::Maker> LoadingScreensSystem::Foregrounds() const {
    std::vector<LoadingScreenForegrounds::Maker> all;
    const auto database = needs.assets.LoadAsset<ForegroundsDatabase>();
    // Tested before the main storyline's progression is asked for below.
    if (!database || !needs.storylines.DoesStorylineExist(story::StorylineDatabase::Main)) return all;
    const int level = needs.levels.GetFarthestUnlockedHumanNumber(),
              chapter = needs.storylines.GetMainStorylineProgression().CurrentChapter();
    for (auto& one : database->info) {
        const auto bundle = BundleOf(one.id);
        // Only cached bundles qualify, because Make has to finish without waiting for a download.
        if (one.Suits(level, chapter, needs.tier.GetTier().CurrentTier) &&
            needs.existence.DoesAssetBundleExist(bundle) && needs.existence.IsAssetBundleCached(bundle))
            all.push_back([this, id = one.id] { return Make(id); });
    }
    return all;
}

LoadingScreenElement* LoadingScreensSystem::Make(const std::string& id) const {
    content::DownloadResult opened;
    // Request and result are passed as parameters, not captured, because a coroutine's captures
    // would die with the temporary lambda.
    Fiber opening([](this auto, content::DownloadRequest request, content::DownloadResult& opened) -> Routine<> {
        opened = co_await request.Download();
    }(needs.bundles.CreateRequest(BundleOf(id)), opened));  // takes no frame, since it is there
    if (!opened.Success()) return nullptr;
    const auto made = opened.assetBundle->Load<engine::Template>(id + "LoadingScreenForeground");
    auto* element = made ? &made->Create<LoadingScreenForeground>() : nullptr;
    opened.assetBundle->Unload(false);  // what is shown stays
    return element;
}

}  // namespace app
