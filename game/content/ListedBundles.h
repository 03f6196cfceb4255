#pragma once

// Bundles that the service lists by name, and may replace at any time: texts, levels, the story's content. A game that was
// installed long ago gets what is new by them.
//
//     bundles.RegisterForAutomaticDownload("LocalizedTranslations", [this] { TakeOver(); });    // it has come, or has gone
//     if (auto texts = bundles.GetAssetBundle("LocalizedTranslations")) Read(*texts->EngineBundle);
//
// The list is asked for with each new session. While a newer version is on its way the former one serves; whoever gets a
// bundle unloads it.

#include "game/analytics/Events.h"
#include "game/backend/LiveContent.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetBundleDownloader.h"
#include "game/content/AssetIdentifier.h"
#include "game/foundation/Localization.h"
#include "game/foundation/NewLanguage.h"
#include "game/persistence/Saved.h"

namespace content {

struct AvailableBundlesState {
    KEY("AvailableAssetBundles") std::map<std::string, AssetBundleInfo> AvailableAssetBundles;
    KEY("AvailableAssetBundlesVersion") int AvailableAssetBundlesVersion = 0;
    KEY("LastSeenBundleVersion") int LastSeenBundleVersion = 0;  // of the game: an update begins with an empty list
};
// The version of each that was last fetched: the one that serves.
struct RememberedAssetBundlesState {
    KEY("bundles") std::map<std::string, AssetBundleInfo> RememberedAssetBundles;
};

struct ManualAssetBundle {
    std::shared_ptr<engine::Bundle> EngineBundle;
    AssetBundleInfo Info;
};

class ManualAssetBundlesHandler {
public:
    ManualAssetBundlesHandler(AssetBundleDownloader& downloader, ILocalStorage& storage, int gameVersion);

    // ---- The list ----
    Event<> AvailableAssetBundlesUpdated;
    const std::map<std::string, AssetBundleInfo>& AvailableAssetBundles() const { return list.AvailableAssetBundles; }
    int ListVersion() const { return list.AvailableAssetBundlesVersion; }
    std::vector<std::string> Addresses() const;  // of all that is listed, and of what serves until it has come
    void TakeOver(const backend::AssetBundlesGetResult& newest);

    // ---- Single bundles ----
    void RegisterForAutomaticDownload(const std::string& id, std::function<void()> onChange);  // one listener for each
    // One that leads to others: it takes over only once this has fetched what has to come with it. False: it has failed.
    using Preparation = std::function<Routine<bool>(AssetBundleInfo info)>;
    void PrepareWith(const std::string& id, Preparation preparation) { preparations[id] = std::move(preparation); }
    void CheckForDownloads();
    std::optional<AssetBundleInfo> GetCachedAssetBundleInfo(const std::string& id) const;
    std::optional<ManualAssetBundle> GetAssetBundle(const std::string& id);  // at once; none if it can't be read either

private:
    Routine<> Fetch(std::string id, AssetBundleInfo info);
    void Remember(const std::string& id, const AssetBundleInfo* info);
    void Tell(const std::string& id) const;

    AssetBundleDownloader& downloader;
    const persistence::DeviceRecord<AvailableBundlesState> storedList;
    const std::shared_ptr<ILocalStorageString> storedRemembered;
    AvailableBundlesState list;
    std::map<std::string, AssetBundleInfo> remembered;
    std::map<std::string, std::function<void()>> listeners;
    std::map<std::string, Preparation> preparations;
    std::set<std::string> onTheirWay;  // addresses
};

struct ManualAssetBundlesSystem : composition::SystemComposer {
    struct Needs {
        AssetBundleDownloader& downloader;
        ILocalStorage& storage;
    } needs;
    PROVIDES ManualAssetBundlesHandler manualAssetBundles{needs.downloader, needs.storage, GameVersion()};
    static int GameVersion();
};

// The translations in a bundle, for LocalizationRuntime::UpdateTranslations while it is open.
LocalizationRuntime::TextReader TextsOf(engine::Bundle& bundle);

// Texts that were translated or mended after the game was built.
struct LocalizationClientSystem : composition::SystemComposer {
    static constexpr auto Bundle = "LocalizedTranslations";
    struct Needs {
        ManualAssetBundlesHandler& bundles;
        LocalizationRuntime& texts;
        analytics::IAnalytics& analytics;
    } needs;
    composition::Step registration{[this] {
        needs.bundles.RegisterForAutomaticDownload(Bundle, [this] { TakeOver(); });
        TakeOver();
    }};
    On otherLanguage{foundation::TranslationsLoaded(), [this] { TakeOver(); }};
    void TakeOver() const;
    void Complain(const AssetBundleInfo& bundle) const;
};

}  // namespace content
