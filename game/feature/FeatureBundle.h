#pragma once

// What a feature shows, if it is not packed with the game but arrives later, in a bundle of its own:
//
//     FeatureBundle assets{needs.bundles, needs.life, "PiggyBankAssets"};           // assets/bundles/PiggyBankAssets
//     FeatureLook<PiggyBankView> view{assets, "Views/PiggyBankView"};
//
//     if (assets.AreAssetsReady()) co_await Show(view.Create());
//
// Until it is there the feature does nothing; MapButton waits for it by itself. It fetches itself when the player's day for it
// has come (assets/fetched-bundles.txt). What is for an event only comes with the event, also if that begins while he plays:
//
//     FeatureBundle assets{needs.bundles, needs.life, [this] { return event.IsOn() ? "WheelOfFortuneAssets" : ""; }};
//
// With SkinnedBundle.h the service chooses among several such bundles.
//
// A bundle may be newer than the game: one that lacks a look of the feature is refused, and so is one whose views have components
// that only a newer game knows, or lack what its components refer to. Then the one serves that the game was made with. What
// components can do without is marked:
//
//     FIELD(0) Handle<Object> badge;

#include "engine/scene/Template.h"
#include "game/foundation/Routine.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace content {
class DownloadRequestFactory;
class RequiredDownloads;
}  // namespace content
namespace engine {
class Bundle;
}

namespace features {

class FeatureBundle {
public:
    using Choice = std::function<std::string()>;  // which one is needed now, or empty; asked again and again
    FeatureBundle(
        const content::DownloadRequestFactory& requests, composition::ApplicationLifeCycleEvents& life, Choice chosen,
        std::function<bool()> isNeeded = [] { return true; });
    FeatureBundle(const content::DownloadRequestFactory& requests, composition::ApplicationLifeCycleEvents& life,
                  std::string id)
        : FeatureBundle(requests, life, [id = std::move(id)] { return id; }, [] { return false; }) {}
    ~FeatureBundle() { Close(); }

    Event<> AssetsDownloaded;
    bool AreAssetsReady() const { return bundle && openId == chosen(); }
    float DownloadProgress() const { return AreAssetsReady() ? 1 : progress; }  // 0 to 1
    void StartDownload();  // at once, unless it is there or under way
    // For a player who stands before it: he sees how much has come, and may try again or give up.
    Routine<bool> FetchNow(content::RequiredDownloads& downloads);

    void Require(std::string look) const { required.push_back(std::move(look)); }  // as FeatureLook and MapButton do

    // Throws if the bundle has not arrived, or has no such template.
    Handle<engine::Template> GetTemplate(const std::string& path) const;
    template <class T> T& Create(const std::string& path) const { return GetTemplate(path)->Create<T>(); }
    template <class T> Handle<T> Load(const std::string& path) const {  // any other asset; none if it isn't there
        return dynamic_cast<T*>(Find(engine::TypeOf<T>, path));
    }

private:
    engine::Asset* Find(const engine::Type& type, const std::string& path) const;
    Routine<> Download();
    Routine<> Follow();
    bool IsMissing() const;
    void Close();
    const content::DownloadRequestFactory& requests;
    const Choice chosen;
    const std::function<bool()> isNeeded;  // else it has time until its day
    mutable std::vector<std::string> required;
    std::string openId, refused;
    std::shared_ptr<engine::Bundle> bundle;
    float progress = 0;
    Fiber download, following;
    On boot, foreground;
};

// What this game lacks in a bundle of another version; empty if it can use it. What was made with the game needs no such look.
Routine<std::string> WhyUnusable(std::shared_ptr<engine::Bundle> bundle, std::vector<std::string> required);

template <class T> class FeatureLook {
public:
    FeatureLook(const FeatureBundle& bundle, std::string path) : bundle(bundle), path(std::move(path)) {
        bundle.Require(this->path);
    }
    T& Create() const { return bundle.Create<T>(path); }

private:
    const FeatureBundle& bundle;
    const std::string path;
};

}  // namespace features
