#pragma once

// Fetches what does not come with the game before the player gets there: one bundle after the other, in the order of the
// build's list, from the moment when he can play. A line that breaks costs a pause, and the next try goes on from there. So
// does a level, which nothing shall disturb, and a player who waits for something else. What can't be had keeps nothing else
// waiting. What was fetched stays for as long as it is listed: who has no line misses nothing of it.
//
// A newer manifest of the story brings newer versions of what he has. Those are fetched before it takes over, so that nothing is
// missing then; and who plays in another language than English gets the newest texts first, for up to a day. One that this game
// can't read never takes over: the former one stays.

#include "game/analytics/Events.h"
#include "game/backend/WebQueue.h"
#include "game/composition/LifeCycle.h"
#include "game/content/BundleDatabases.h"
#include "game/content/ContentManifest.h"
#include "game/content/ListedBundles.h"
#include "game/content/RequiredDownloads.h"

namespace content {

struct ContentAhead : composition::SystemComposer {
    struct Needs {
        AssetBundleDownloader& downloader;
        UrlDatabaseRegistry& databases;
        AssetIdentifierUrlGetter& urls;
        ExistenceQuerier& existence;
        ManualAssetBundlesHandler& listed;
        BundleLocator& manifests;
        composition::IApplicationLifeCycleEvents& life;
        backend::CloudRequestBlocker& levels;
        RequiredDownloads& required;
        LocalizationRuntime& texts;
    } needs;
    Fiber fetching{};
    On newer{};  // content that names further bundles
    On booted{needs.life.BootCompleted, [this] {
                  newer = On(needs.databases.RegisteredUrlsChanged, [this] { Begin(); });
                  Begin();
              }};
    On returned{needs.life.ApplicationWillEnterForeground, [this] { Return(); }};
    composition::Step preparation{[this] {
        needs.listed.PrepareWith(BundleLocator::DownloadedBundle,
                                 [this](AssetBundleInfo manifest) { return FetchReplaced(std::move(manifest)); });
    }};

    void Begin() { fetching.Start(FetchAll()); }
    void Return();
    void DropOld() const;
    Routine<> FetchAll() const;
    std::optional<AssetBundleDatabaseEntry> FindMissing(const std::set<std::string>& failed) const;
    bool IsOfUse(engine::Bundle& manifest) const;
    Routine<bool> FetchReplaced(AssetBundleInfo manifest) const;
    bool HasItsTexts() const;
    Routine<bool> Fetch(AssetBundleDatabaseEntry bundle) const;  // true if it is there already
    bool IsPaused() const { return needs.levels.ShouldRequestsBeBlocked() || needs.required.IsPlayerWaiting(); }
};

// What was fetched from the web, and when.
struct EVENT() DownloadEventBase {
    std::string AssetBundleUrl;  // This is the URL for downloading the asset bundle.
    DESCRIPTION("This is an external Id received from the server. It is used for analytics purposes.")
    std::string AssetBundleId;
    DESCRIPTION(
        "This is an identifier that is unique to an asset bundle download session. The identifier will be created when "
        "an asset bundle download begins and will be send with any corresponding event such as "
        "'assetBundleDownloadStarted', 'assetBundleDownloadCompleted' and 'assetBundleDownloadFailed'")
    std::string AssetBundleDownloadSessionId;
};
// This event is sent when an asset bundle is about to start downloading.
struct EVENT("assetBundleDownloadStarted") AssetBundleDownloadStartedEvent : DownloadEventBase {};
// This event is sent when an asset bundle has been successfully downloaded.
struct EVENT("assetBundleDownloadCompleted") AssetBundleDownloadCompletedEvent : DownloadEventBase {
    int BytesDownloaded = 0;  // The amount of bytes that was downloaded
};
// This event is sent when an asset bundle failed to be downloaded.
struct EVENT("assetBundleDownloadFailed") AssetBundleDownloadFailedEvent : DownloadEventBase {
    std::string DownloadError;  // This contains detailed information about the fail reason
};
// It is a requirement that the asset bundle is cached (on disk) when trying to load it. This event is sent when an asset
// bundle could not be loaded from cache. It can happen in 3 ways: 1: If the asset bundle is not cached when trying to load
// it. 2: If the asset bundle is cached but loading gives an error. 3: If the asset bundle is cached, and no error occurs,
// but the asset bundled loaded is null.
struct EVENT("assetBundleLoadFromCacheFailed") AssetBundleLoadFromCacheFailedEvent : DownloadEventBase {
    std::string DownloadError;  // This contains detailed information about the fail reason.
};

struct DownloadReports : composition::SystemComposer {
    struct Needs {
        AssetBundleDownloader& downloader;
        ManualAssetBundlesHandler& listed;
        analytics::IAnalytics& analytics;
    } needs;
    On reported{needs.downloader.Reported, [this](const DownloadReport& report) { Tell(report); }};

    void Tell(const DownloadReport& report) const;
    std::string IdOf(const DownloadReport& report) const;
};

}  // namespace content
