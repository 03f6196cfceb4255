#pragma once

// Gets bundles, from the game's package or the web. What came from the web is kept and need not be fetched again.
//
//     if (!existence.IsAssetBundleCached(chapter)) …                                     // ask DoesAssetBundleExist first
//     DownloadResult result = co_await requests.CreateRequest(chapter).Download(showProgress);
//     if (result.Success()) Use(*result.assetBundle);                                    // whoever gets it unloads it
//
// Nothing here tries twice: a failure is told once, and the caller decides.

#include "engine/base/Event.h"
#include "game/content/AssetIdentifier.h"
#include "game/foundation/Routine.h"

namespace engine {
class Bundle;
}

namespace content {

class AssetIdentifierUrlGetter;
class LocalBundles;
class UrlDatabaseRegistry;
struct AssetBundleDatabaseEntry;

struct DownloadResult {
    std::shared_ptr<engine::Bundle> assetBundle;
    std::string error;  // why there is none

    bool Success() const { return error.empty() && assetBundle; }
};

// Whether a bundle is opened when it is taken, or already as a part of its download.
enum class BundleLoadStrategy { Synchronous, Asynchronous };

// Since the game was started. What was in the cache does not count.
class DownloadStatsTracker {
public:
    Event<> OnDownloadStarted;
    Event<int> OnDownloadCompleted;  // bytes
    Event<> OnDownloadFailed;

    int64_t TotalBytesDownloaded() const { return bytes; }
    int TotalDownloadsCompleted() const { return completed; }
    int TotalFailedDownloads() const { return failed; }
    int NumActiveDownloads() const { return started - completed - failed - givenUp; }
    int NumDownloadsStarted() const { return started; }

    void DownloadStarted();
    void DownloadCompleted(int bytesDownloaded);
    void DownloadFailed();
    void DownloadGivenUp() { ++givenUp; }  // nobody waits for it any more, or it makes way for a level

private:
    int started = 0, completed = 0, failed = 0, givenUp = 0;
    int64_t bytes = 0;
};

struct DownloadReport {
    enum class Kind { Started, Completed, Failed, LoadFromCacheFailed } kind;
    std::string url, id;
    std::string session;  // the same in all reports of one download
    std::string error;
    int bytes = 0;
};

// The id is only a label for reports.
class AssetBundleDownloader {
public:
    using OnProgress = std::function<void(float)>;  // 0 to 1; always ends with 1, also after a failure

    explicit AssetBundleDownloader(DownloadStatsTracker& stats) : stats(stats) {}

    Event<const DownloadReport&> Reported;  // for analytics

    bool IsAssetBundleCached(std::string_view url) const;  // by the last part of the address alone
    Routine<DownloadResult> DownloadAssetBundle(std::string url, std::string id = {}, OnProgress onProgress = {},
                                                BundleLoadStrategy strategy = BundleLoadStrategy::Synchronous);
    // Without opening it.
    Routine<bool> DownloadAssetBundleIntoCache(std::string url, std::string id, OnProgress onProgress = {});

    // At once and without the web: fails if it is not in the cache.
    DownloadResult LoadAssetBundle(const std::string& url, const std::string& id = {});
    // At once, but downloads what is not in the cache, while everything else stands still. Throws if that fails.
    std::shared_ptr<engine::Bundle> LoadAssetBundleFromCache(const std::string& url, const std::string& id);

private:
    struct Session;
    struct UnderWay {
        std::string session;
        int waiting = 0;
    };
    Session Begin(std::string url, std::string id);
    UnderWay* Find(const Session& session);  // none: it has ended, or was in the cache
    bool IsFirstToEnd(const Session& session);
    void GiveUp(const Session& session);
    void Complete(const Session& session, int64_t bytes);
    void Fail(const Session& session, const std::string& error);
    DownloadStatsTracker& stats;
    std::map<std::string, UnderWay> underWay;  // by address: however many wait for a download, it is told once
};

class DownloadRequest {
public:
    DownloadRequest(AssetBundleDownloader& downloader, const AssetIdentifier& asset, std::string url);

    Routine<DownloadResult> Download(AssetBundleDownloader::OnProgress onProgress = {}) const;
    Routine<bool> DownloadIntoCache(AssetBundleDownloader::OnProgress onProgress = {}) const;
    // What was fetched long ago may be damaged. Then it has gone afterwards, and the next download fetches it anew.
    Routine<bool> IsStillWhole() const;

private:
    AssetBundleDownloader& downloader;
    const std::string id, url;
};

class DownloadRequestFactory {
public:
    DownloadRequestFactory(AssetBundleDownloader& downloader, const AssetIdentifierUrlGetter& urls)
        : downloader(downloader), urls(urls) {}

    DownloadRequest CreateRequest(const AssetIdentifier& asset) const;  // throws if no database knows it
    bool IsDue(const AssetIdentifier& asset) const;                     // to be fetched ahead
    bool IsMadeWithGame(const AssetIdentifier& asset) const;            // and not a later version
    // For who can't use what he has fetched: true if the next request is for another version, the one that the game was made
    // with. What was only damaged on the disk comes anew.
    Routine<bool> Refuse(AssetIdentifier asset) const;

private:
    AssetBundleDownloader& downloader;
    const AssetIdentifierUrlGetter& urls;
};
using IDownloadRequestFactory = DownloadRequestFactory;

class ExistenceQuerier {
public:
    ExistenceQuerier(const UrlDatabaseRegistry& databases, LocalBundles& localBundles)
        : databases(databases), localBundles(localBundles) {}

    bool DoesAssetBundleExist(const AssetIdentifier& asset) const;
    // Or comes with the game. Throws if no database knows it.
    bool IsAssetBundleCached(const AssetIdentifier& asset) const;
    bool IsThere(const AssetBundleDatabaseEntry& bundle) const;

private:
    const UrlDatabaseRegistry& databases;
    LocalBundles& localBundles;
};
using IExistenceQuerier = ExistenceQuerier;

}  // namespace content
