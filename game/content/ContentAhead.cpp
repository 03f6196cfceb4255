#include "game/content/ContentAhead.h"

#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/base/Durations.h"
#include "engine/base/Files.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"

namespace content {

// What nobody lists any more, such as the former version of a place.
void ContentAhead::DropOld() const {
    constexpr int64_t longestUnused = 28 * oneDay;  // seconds
    if (needs.listed.ListVersion() == 0) return;    // the service hasn't said yet what it has
    auto wanted = needs.listed.Addresses();
    for (auto& entry : needs.databases.Entries()) wanted.push_back(entry.Filename);
    engine::BundleCache::DropUnused(longestUnused, wanted);
}

// The first one that is not here.
std::optional<AssetBundleDatabaseEntry> ContentAhead::FindMissing(const std::set<std::string>& failed) const {
    for (auto& entry : needs.databases.Entries())
        if (needs.urls.IsDue(entry) && !needs.existence.IsThere(entry) && !failed.contains(entry.Filename))
            return entry;
    return std::nullopt;
}

void ContentAhead::Return() {
    const bool isOnline = engine::Phone::Get().Reachability() != 0;  // else it waits for that already
    if (isOnline || fetching.IsTerminated()) Begin();
}

Routine<> ContentAhead::FetchAll() const {
    constexpr float pause = 30;  // seconds, after a failure, and while nothing is missing
    DropOld();
    if (needs.urls.GetCloudUrl("").empty()) co_return;
    for (std::set<std::string> failed;;) {  // they come last
        const auto missing = FindMissing(failed);
        if (missing && co_await Fetch(*missing)) continue;
        if (missing) {
            failed.insert(missing->Filename);
        } else if (!failed.empty()) {
            failed.clear();
            continue;
        }
        do {  // then a day may have come, or something was damaged and has gone
            co_await Wait{pause};
        } while (engine::Phone::Get().Reachability() == 0);  // it could only fail again, and each failure is told
    }
}

bool ContentAhead::IsOfUse(engine::Bundle& manifest) const {
    try {
        needs.manifests.Check(manifest);
        return true;
    } catch (const std::exception& error) {
        Log::Error("Content", "The newest story can't be used, the former one stays: {}", error.what());
        return false;
    }
}

Routine<bool> ContentAhead::FetchReplaced(AssetBundleInfo manifest) const {
    const DownloadResult opened = needs.downloader.LoadAssetBundle(manifest.Url, BundleLocator::DownloadedBundle);
    if (!opened.Success() || !IsOfUse(*opened.assetBundle)) co_return false;
    std::set<int32_t> owned;
    for (auto& entry : needs.databases.Entries())
        if (needs.existence.IsThere(entry)) owned.insert(entry.AssetId);
    const auto newer = opened.assetBundle->Load<AssetBundleUrlDatabase>(TypeOf<AssetBundleUrlDatabase>.Name());
    const auto entries = newer ? newer->entries : std::vector<AssetBundleDatabaseEntry>();
    opened.assetBundle->Unload(true);
    for (auto& entry : entries)
        if (owned.contains(entry.AssetId) && !co_await Fetch(entry)) co_return false;

    // They come side by side with it. If they fail they are tried again with it, until it is old enough to be read in English.
    constexpr double patience = 60, longest = oneDay;  // seconds
    const double start = engine::Clock::Time();
    while (!HasItsTexts() && engine::Clock::Time() - start < patience) co_await Frame{};
    const auto published = DateTime::ParseAny(manifest.UpdatedAt);
    co_return HasItsTexts() || !published || DateTime::UtcNow() - *published > longest;
}

bool ContentAhead::HasItsTexts() const {
    constexpr auto texts = LocalizationClientSystem::Bundle;
    const auto& listed = needs.listed.AvailableAssetBundles();
    const auto newest = listed.find(texts);
    if (newest == listed.end() || needs.texts.CurrentLanguageCode() == LanguageCode::EN) return true;
    const auto known = needs.listed.GetCachedAssetBundleInfo(texts);
    return known && known->Url == newest->second.Url;
}

// A download that has to make way for something goes on where it was.
Routine<bool> ContentAhead::Fetch(AssetBundleDatabaseEntry bundle) const {
    const std::string url = needs.urls.GetCloudUrl(bundle.Filename);
    const std::string id = bundle.Filename.substr(0, bundle.Filename.find('.'));  // as GetFilenameId, for reports
    while (!url.empty() && !needs.existence.IsThere(bundle)) {
        while (IsPaused()) co_await Frame{};
        Fiber download([](this auto, AssetBundleDownloader& downloader, std::string url, std::string id) -> Routine<> {
            co_await downloader.DownloadAssetBundleIntoCache(url, id);
        }(needs.downloader, url, id));
        while (!download.IsTerminated() && !IsPaused()) co_await Frame{};
        if (download.IsTerminated() && !needs.existence.IsThere(bundle)) co_return false;
    }
    co_return true;
}

// A bundle that came with the game, or lies on this phone, is no download.
static bool IsFromElsewhere(std::string_view url) {
    const std::string scheme = engine::ToLower(url.substr(0, url.find(':')));
    if (Contains(std::array{"http", "https", "ftp"}, scheme)) return true;
    if (Contains(std::array{"content", "assets-library", "file", "jar", "data"}, scheme)) return false;
    const size_t start = url.find("://");
    if (start == url.npos) return false;
    const std::string_view host = url.substr(start + 3, url.find_first_of("/?#", start + 3) - start - 3);
    return !host.starts_with("localhost") && !host.starts_with("127.") && !host.starts_with("[::1]");
}

// Who fetches it may not know what the service calls it.
std::string DownloadReports::IdOf(const DownloadReport& report) const {
    std::string id = report.id;
    if (id.empty())
        for (auto& [_, bundle] : needs.listed.AvailableAssetBundles())
            if (bundle.Url == report.url && id.empty()) id = bundle.ExternalId;
    return id.empty() ? "UnavailableId" : id;
}

void DownloadReports::Tell(const DownloadReport& report) const {
    using enum DownloadReport::Kind;
    const DownloadEventBase base{report.url, IdOf(report), report.session};
    if (report.kind == LoadFromCacheFailed)
        return needs.analytics.LogEvent(AssetBundleLoadFromCacheFailedEvent{base, report.error});
    if (!IsFromElsewhere(report.url)) return;
    if (report.kind == Started) needs.analytics.LogEvent(AssetBundleDownloadStartedEvent{base});
    if (report.kind == Completed) needs.analytics.LogEvent(AssetBundleDownloadCompletedEvent{base, report.bytes});
    if (report.kind == Failed) needs.analytics.LogEvent(AssetBundleDownloadFailedEvent{base, report.error});
}

}  // namespace content
