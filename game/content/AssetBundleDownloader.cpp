#include "game/content/AssetBundleDownloader.h"

#include <filesystem>

#include "engine/assets/Bundle.h"
#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Threads.h"
#include "engine/device/WebRequest.h"
#include "game/content/AssetIdentifier.h"
#include "game/content/BundleDatabases.h"
#include "game/content/BundleSystems.h"
#include "game/content/DiskRoom.h"
#include "game/foundation/Logging.h"

namespace content {

using engine::BundleCache;
using engine::BundleRequest;
using Kind = DownloadReport::Kind;

// ---- Numbers ----

void DownloadStatsTracker::DownloadStarted() {
    ++started;
    OnDownloadStarted.Raise();
}

void DownloadStatsTracker::DownloadCompleted(int bytesDownloaded) {
    ++completed;
    bytes += bytesDownloaded;
    OnDownloadCompleted.Raise(bytesDownloaded);
}

void DownloadStatsTracker::DownloadFailed() {
    ++failed;
    OnDownloadFailed.Raise();
}

// ---- Downloads ----

struct AssetBundleDownloader::Session {
    std::string url, id, session;  // no session: it was in the cache, and nobody is told
};

AssetBundleDownloader::Session AssetBundleDownloader::Begin(std::string url, std::string id) {
    Session session{std::move(url), std::move(id), ""};
    if (IsAssetBundleCached(session.url)) return session;
    UnderWay& download = underWay[session.url];
    if (download.waiting++ > 0) {
        session.session = download.session;
        return session;
    }
    session.session = download.session = engine::NewUuid();
    Reported.Raise({Kind::Started, session.url, session.id, session.session, "", 0});
    stats.DownloadStarted();
    return session;
}

AssetBundleDownloader::UnderWay* AssetBundleDownloader::Find(const Session& session) {
    const auto found = underWay.find(session.url);
    return found != underWay.end() && found->second.session == session.session ? &found->second : nullptr;
}

bool AssetBundleDownloader::IsFirstToEnd(const Session& session) {
    return Find(session) && underWay.erase(session.url) > 0;
}

void AssetBundleDownloader::Complete(const Session& session, int64_t bytes) {
    if (!IsFirstToEnd(session)) return;
    const int count = static_cast<int>(bytes);
    stats.DownloadCompleted(count);
    Reported.Raise({Kind::Completed, session.url, session.id, session.session, "", count});
}

void AssetBundleDownloader::Fail(const Session& session, const std::string& error) {
    if (!IsFirstToEnd(session)) return;
    Reported.Raise({Kind::Failed, session.url, session.id, session.session, error, 0});
    stats.DownloadFailed();
}

void AssetBundleDownloader::GiveUp(const Session& session) {
    auto* download = Find(session);
    if (!download || --download->waiting > 0) return;
    underWay.erase(session.url);
    stats.DownloadGivenUp();
}

bool AssetBundleDownloader::IsAssetBundleCached(std::string_view url) const {
    return !url.empty() && BundleCache::Contains(url);
}

Routine<DownloadResult> AssetBundleDownloader::DownloadAssetBundle(std::string url, std::string id,
                                                                   OnProgress onProgress, BundleLoadStrategy strategy) {
    const Session session = Begin(url, id);
    BundleRequest request(url, strategy == BundleLoadStrategy::Asynchronous);
    bool isOver = false;
    OnExit end{[&] {
        if (!isOver) GiveUp(session);
    }};
    request.Send();
    for (; !request.IsDone(); co_await Frame{})
        if (onProgress) onProgress(request.Progress());
    isOver = true;
    if (onProgress) onProgress(1);
    if (!request.Error().empty()) {
        Fail(session, request.Error());
        co_return DownloadResult{
            nullptr, fmt::format("Failed to download asset bundle. Url: {}. Error: {}", url, request.Error())};
    }
    auto bundle = request.TakeBundle();
    if (!bundle) {
        Fail(session, "No asset bundle in result");
        co_return DownloadResult{nullptr,
                                 fmt::format("Failed to download asset bundle. Url: {}. AssetBundle is null!", url)};
    }
    Complete(session, request.ReceivedBytes());
    co_return DownloadResult{bundle, ""};
}

Routine<bool> AssetBundleDownloader::DownloadAssetBundleIntoCache(std::string url, std::string id,
                                                                  OnProgress onProgress) {
    const Session session = Begin(url, id);
    BundleRequest request(url, false);
    bool isOver = false;
    OnExit end{[&] {
        if (!isOver) GiveUp(session);
    }};
    request.Send();
    for (; !request.IsDone(); co_await Frame{})
        if (onProgress) onProgress(request.Progress());
    isOver = true;
    const bool success = request.Error().empty();
    success ? Complete(session, request.ReceivedBytes()) : Fail(session, request.Error());
    co_return success;
}

DownloadResult AssetBundleDownloader::LoadAssetBundle(const std::string& url, const std::string& id) {
    auto fail = [&](const std::string& error) {
        Reported.Raise({Kind::LoadFromCacheFailed, url, id, "", error, 0});
        return DownloadResult{nullptr, error};
    };
    if (!IsAssetBundleCached(url))
        return fail(fmt::format("AssetBundle '{}' failed to load, because it was not cached.", url));
    BundleRequest request(url, false);
    request.Send();  // is done at once for what is in the cache
    if (!request.Error().empty())
        return fail(fmt::format("Failed to download asset bundle. Url: {}. Error: {}", url, request.Error()));
    if (auto bundle = request.TakeBundle()) return {bundle, ""};
    fail(fmt::format("Asset bundle is null. Url: {}.", url));
    return fail("Failed to download asset bundle. AssetBundle was null.");
}

std::shared_ptr<engine::Bundle> AssetBundleDownloader::LoadAssetBundleFromCache(const std::string& url,
                                                                                const std::string& id) {
    const Session session = Begin(url, id);
    BundleRequest request(url);
    request.Send();
    while (!request.IsDone()) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    if (!request.Error().empty()) {
        if (session.session.empty()) Reported.Raise({Kind::LoadFromCacheFailed, url, id, "", request.Error(), 0});
        Fail(session, request.Error());
        throw std::runtime_error("Error loading asset bundle from cache. " + request.Error());
    }
    Complete(session, request.ReceivedBytes());
    return request.TakeBundle();
}

static bool IsWhole(const std::string& file, const std::string& digest) {
    if (engine::ToHex(engine::Sha256(engine::Files::Read(file).value_or(""))).starts_with(digest)) return true;
    engine::Files::Delete(file);  // or else the next try would go on with it
    return false;
}

void CheckAgain(const std::string& file) {
    const std::string digest(DigestIn(file));
    if (!digest.empty() && !IsWhole(file, digest))
        Log::Warning("Content", "'{}' was damaged on the disk and is fetched anew", file);
}

bool HasRoomForDownloads() {
    std::error_code unknown;
    const auto space = std::filesystem::space(engine::Files::DataFolder(), unknown);
    return unknown || space.available >= static_cast<uintmax_t>(keptFree);
}

namespace {

// A phone that changes its network may never hear that the line has gone.
struct Silence {
    static constexpr double longest = 30;  // seconds of the game
    int64_t received = 0;
    double since = engine::Clock::Time();

    void Check(int64_t now) {
        const double time = engine::Clock::Time();
        if (std::exchange(received, now) != now) since = time;
        if (time - since > longest) throw std::runtime_error("Nothing comes any more");
    }
};

}  // namespace

BundleRequest::Fetching FetchFromWeb(const std::string& address, const std::string& file) {
    if (!HasRoomForDownloads())
        return [](BundleRequest::Download&) -> bool { throw std::runtime_error("The disk is full"); };
    auto request = std::make_shared<engine::WebRequest>(address);
    request->file = file;
    request->mostBytes = 512 << 20;
    request->Send();
    return [=, digest = std::string(DigestIn(address)), silence = Silence(),
            check = std::shared_ptr<engine::Background>()](BundleRequest::Download& download) mutable {
        download = {request->Progress(), request->ReceivedBytes()};
        if (!request->IsDone()) return silence.Check(download.received), false;
        if (!request->Error().empty()) throw std::runtime_error(request->Error());
        if (digest.empty()) return true;
        if (!check)
            check = engine::Background::Run([=] {
                if (!IsWhole(file, digest)) throw std::runtime_error("What has arrived is damaged");
            });
        if (!check->IsDone()) return false;
        check->Check();
        return true;
    };
}

// ---- By identifier ----

Routine<DownloadResult> DownloadRequest::Download(AssetBundleDownloader::OnProgress onProgress) const {
    if (onProgress) onProgress(0);
    return downloader.DownloadAssetBundle(url, id, std::move(onProgress));
}

Routine<bool> DownloadRequest::DownloadIntoCache(AssetBundleDownloader::OnProgress onProgress) const {
    return downloader.DownloadAssetBundleIntoCache(url, id, std::move(onProgress));
}

Routine<bool> DownloadRequest::IsStillWhole() const {
    if (!url.starts_with("https://")) co_return true;  // it came with the game
    const std::string file = BundleCache::FileOf(url);
    const auto look = engine::Background::Run([file] { CheckAgain(file); });
    while (!look->IsDone()) co_await Frame{};
    co_return engine::Files::Exists(file);
}

bool ExistenceQuerier::IsThere(const AssetBundleDatabaseEntry& bundle) const {
    return localBundles.IsBundleLocal(bundle) || BundleCache::Contains(bundle.Filename);
}

DownloadRequest::DownloadRequest(AssetBundleDownloader& downloader, const AssetIdentifier& asset, std::string url)
    : downloader(downloader), id(asset.GetFilenameId()), url(std::move(url)) {}

DownloadRequest DownloadRequestFactory::CreateRequest(const AssetIdentifier& asset) const {
    return {downloader, asset, urls.GetUrl(asset)};
}
bool DownloadRequestFactory::IsDue(const AssetIdentifier& asset) const { return urls.IsDue(asset); }
bool DownloadRequestFactory::IsMadeWithGame(const AssetIdentifier& asset) const { return urls.IsMadeWithGame(asset); }

Routine<bool> DownloadRequestFactory::Refuse(AssetIdentifier asset) const {
    const DownloadRequest request = CreateRequest(asset);
    if (!co_await request.IsStillWhole() || !urls.Refuse(asset)) co_return false;
    Log::Warning("Content", "'{}' has come in a version that this game can't use. Its own serves", asset.id);
    co_return true;
}

bool ExistenceQuerier::DoesAssetBundleExist(const AssetIdentifier& asset) const { return databases.IdExists(asset); }
bool ExistenceQuerier::IsAssetBundleCached(const AssetIdentifier& asset) const {
    return IsThere(databases.GetEntry(asset));
}

}  // namespace content
