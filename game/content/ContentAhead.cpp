#include "game/content/ContentAhead.h"

namespace content {

Routine<> ContentAhead::FetchAll() const {
    constexpr float pause = 30;  // seconds, after a failure
    for (auto& entry : needs.databases.Entries()) {
        const std::string url = entry.IsLocal ? "" : needs.urls.GetCloudUrl(entry.Filename);
        while (!url.empty() && !needs.downloader.IsAssetBundleCached(url))
            if (!co_await Fetch(url, entry.Filename)) co_await Wait{pause};
    }
}

// False if the download has failed. One that is interrupted goes on where it was.
Routine<bool> ContentAhead::Fetch(std::string url, std::string name) const {
    while (IsPaused()) co_await Frame{};
    bool isFetched = false;
    Fiber download([](this auto, AssetBundleDownloader& downloader, std::string url, std::string name,
                      bool* isFetched) -> Routine<> {
        *isFetched = co_await downloader.DownloadAssetBundleIntoCache(url, name);
    }(needs.downloader, url, name, &isFetched));
    while (!download.IsTerminated() && !IsPaused()) co_await Frame{};
    co_return isFetched || !download.IsTerminated();
}

void DownloadReports::Tell(const DownloadReport& report) const {
    using enum DownloadReport::Kind;
    const DownloadEventBase base{report.url, report.id.empty() ? "UnavailableId" : report.id, report.session};
    if (report.kind == LoadFromCacheFailed)
        return needs.analytics.LogEvent(AssetBundleLoadFromCacheFailedEvent{base, report.error});
    if (!report.url.starts_with("https:")) return;  // it came with the game
    if (report.kind == Started) needs.analytics.LogEvent(AssetBundleDownloadStartedEvent{base});
    if (report.kind == Completed) needs.analytics.LogEvent(AssetBundleDownloadCompletedEvent{base, report.bytes});
    if (report.kind == Failed) needs.analytics.LogEvent(AssetBundleDownloadFailedEvent{base, report.error});
}

}  // namespace content
