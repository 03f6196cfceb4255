#include "game/content/ContentAhead.h"

namespace content {

// The first one that is not here; empty if there is none.
std::string ContentAhead::FindMissing(const std::set<std::string>& failed) {
    for (auto& entry : needs.databases.Entries()) {
        const bool isHere = own.IsBundleLocal(entry) || engine::BundleCache::Contains(entry.Filename);
        if (!isHere && !failed.contains(entry.Filename)) return entry.Filename;
    }
    return "";
}

Routine<> ContentAhead::FetchAll() {
    constexpr float pause = 30;  // seconds, after a failure
    if (needs.urls.GetCloudUrl("").empty()) co_return;
    for (std::set<std::string> failed;;) {  // they come last
        const std::string name = FindMissing(failed);
        if (name.empty()) {
            if (failed.empty()) co_return;
            failed.clear();
        } else if (!co_await Fetch(name)) {
            failed.insert(name);
            co_await Wait{pause};
        }
    }
}

// False if the download has failed. One that is interrupted goes on where it was.
Routine<bool> ContentAhead::Fetch(std::string name) const {
    while (IsPaused()) co_await Frame{};
    bool isFetched = false;
    Fiber download([](this auto, AssetBundleDownloader& downloader, std::string url, std::string name,
                      bool* isFetched) -> Routine<> {
        *isFetched = co_await downloader.DownloadAssetBundleIntoCache(url, name);
    }(needs.downloader, needs.urls.GetCloudUrl(name), name, &isFetched));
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
