#include "game/content/ContentAhead.h"

namespace content {

Routine<> ContentAhead::FetchAll() const {
    constexpr float pause = 30;  // seconds, after a failure
    for (auto& entry : needs.databases.Entries()) {
        const std::string url = entry.IsLocal ? "" : needs.urls.GetCloudUrl(entry.Filename);
        while (!url.empty() && !needs.downloader.IsAssetBundleCached(url))
            if (!co_await needs.downloader.DownloadAssetBundleIntoCache(url, entry.Filename)) co_await Wait{pause};
    }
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
