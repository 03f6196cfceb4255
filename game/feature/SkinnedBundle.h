#pragma once

// A feature that comes again and again may look different each time. It has several bundles with the same views, its skins,
// and the service names one of them in what it says of an instance:
//
//     struct RaceMetaData : FeatureMetaData { KEY("skin") std::string Skin; };
//     …
//     LiveFeature<RaceMetaData, RaceData> race{needs.features, {.type = "race"}};
//     SkinnedBundle assets{{needs.bundles, needs.life, needs.prerequisites}, "Race", race};
//
// assets/resources/FeatureAssetIdentifiersMap.json says which skins a feature has, and FallbackAssetIds.json which of them it
// shows while the service names none of these. A skin is fetched as soon as its instance could begin. Until it is there the
// feature waits: nothing changes its look on the way.

#include "engine/base/Asset.h"
#include "game/content/RequiredDownloads.h"
#include "game/feature/FeatureBundle.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/LiveFeature.h"

namespace features {

class ASSET() FeatureAssetIdentifiersMap : public engine::DataAsset {
public:
    struct StorageData {
        FIELD() std::string featureName;
        FIELD() std::vector<std::string> ids;
    };
    FIELD() std::vector<StorageData> map;
};

class ASSET() FallbackAssetIdAsset : public engine::DataAsset {
public:
    struct FeatureFallbackId {
        FIELD() std::string FeatureName;
        FIELD() std::string FallbackId;
    };
    FIELD() std::vector<FeatureFallbackId> featureFallbackIds;
};

std::vector<std::string> SkinsOf(std::string_view feature);

// The bundle with a feature's skin: the one that was named if the feature has it, or else its usual one. Empty if it has
// none.
std::string SkinOf(std::string_view feature, const std::string& named);

// The instances of a feature that are on or that the service offers, also while the player must still wait for them.
std::vector<std::string> OfferedIds(const liveops::LiveFeatureBase& feature);

// What those instances need, each by what the service says of it: so it can be there before he meets them.
template <class Live>
composition::PrerequisiteList NeededBy(
    const Live& feature,
    std::type_identity_t<std::function<composition::PrerequisiteList(const typename Live::MetaData&)>> needs) {
    composition::PrerequisiteList all;
    for (auto& id : OfferedIds(feature))
        if (const auto meta = feature.Meta(id)) std::ranges::copy(needs(*meta), std::back_inserter(all));
    return all;
}

class SkinnedBundle : public FeatureBundle {
public:
    struct Services {
        const content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        composition::Prerequisites& prerequisites;
    };
    // While the player is not ready for the feature, none is fetched ahead.
    template <class Live>
    SkinnedBundle(
        Services services, std::string feature, const Live& live,
        std::function<bool()> isPlayerReady = [] { return true; })
        : FeatureBundle(
              services.bundles, services.life,
              [feature, &live] {
                  const auto meta = live.Meta();
                  return SkinOf(feature, meta ? meta->Skin : "");
              },
              [&live] { return live.Meta() != nullptr; }) {
        services.prerequisites.RegisterProvider([feature, &live, isPlayerReady = std::move(isPlayerReady)] {
            composition::PrerequisiteList all;
            if (!isPlayerReady()) return all;
            for (auto& meta : live.AllMetaData())
                all.push_back(content::BundlePrerequisite(SkinOf(feature, meta->Skin)));
            return all;
        });
    }
};

}  // namespace features
