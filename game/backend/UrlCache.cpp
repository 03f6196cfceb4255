#include "game/backend/UrlCache.h"

#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Threads.h"
#include "engine/device/WebRequest.h"
#include "engine/graphics/Scaling.h"
#include "game/analytics/CrashReports.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"

namespace backend {

using engine::Background;
using engine::DateTime;
using engine::Files;
using engine::WebRequest;

static const Category category = "UrlCaching";

// ---- When files were used ----

FileTimestamps::FileTimestamps(ILocalStorage& storage)
    : stored(storage.Unsigned("UrlCaching", "FileAccessTimestamps")) {
    try {
        if (auto known = JsonSerializer::Decode<Record>(stored->Load())) record = std::move(*known);
    } catch (const JsonException& error) {
        Log::Error(category, "Nobody knows how old the cached files are: {}", error.what());
    }
}

void FileTimestamps::Save() { stored->Save(JsonSerializer::Encode(record)); }

void FileTimestamps::Touch(const std::string& path) {
    record.timestamps[path] = DateTime::UtcNow();
    Save();
}

void FileTimestamps::Remove(const std::string& path) {
    if (record.timestamps.erase(path)) Save();
}

void FileTimestamps::DeleteFiles(std::optional<int> unusedForDays) {
    const DateTime oldest = DateTime::UtcNow().AddDays(-unusedForDays.value_or(0));
    const size_t gone = std::erase_if(record.timestamps, [&](auto& one) {
        if (unusedForDays && one.second >= oldest) return false;
        Files::Delete(one.first);
        return true;
    });
    if (gone) Save();
}

// ---- A feature's files ----

UrlCacher::UrlCacher(std::string name, FileTimestamps& timestamps, analytics::IAnalytics& analytics, int64_t mostBytes)
    : domain(std::move(name)),
      folder(Files::CacheFolder() + "/" + domain),
      timestamps(timestamps),
      analytics(analytics),
      mostBytes(mostBytes) {
    if (domain.empty() || domain.contains('/') || domain.starts_with('.'))
        throw std::invalid_argument("A cache is named by a single word, and lies in the cache folder: " + domain);
}

std::string UrlCacher::PathOf(const std::string& url) const {
    constexpr size_t longestExtension = 32;  // it may have a long query
    std::string digest = engine::ToHex(engine::Md5(url));
    std::ranges::transform(digest, digest.begin(), [](unsigned char c) { return std::toupper(c); });
    const size_t dot = url.rfind('.'), slash = url.rfind('/');
    const bool hasExtension = dot != url.npos && dot + 1 < url.size() && (slash == url.npos || dot > slash);
    return folder + "/" + digest + (hasExtension ? url.substr(dot, longestExtension) : "");
}

// Where a phone's battery died just after a file had come, it may be empty.
bool UrlCacher::IsCached(const std::string& url) const { return Files::Length(PathOf(url)) > 0; }

std::string UrlCacher::GetCachePath(const std::string& url) {
    std::string path = PathOf(url);
    timestamps.Touch(path);
    return path;
}

void UrlCacher::ReportError(const std::string& url, const std::string& name, const std::string& message) const {
    Log::Error(category, "{}: {}: {}", name, url.substr(0, url.find('?')), message);
    analytics.LogEvent(UrlCachingErrorEvent{{url, domain}, name, message});
}

Routine<bool> UrlCacher::Cache(std::string url) {
    const std::string path = PathOf(url);
    while (timestamps.arriving->contains(path)) co_await Frame{};  // such as a face that two rows of a list show
    if (IsCached(url)) co_return true;
    if (!engine::ToLower(url.substr(0, 8)).starts_with("https://")) {
        ReportError(url, "IsValidUrl error", "URL not using HTTPS!");
        co_return false;
    }
    timestamps.arriving->insert(path);
    OnExit arrived{[arriving = timestamps.arriving, path] { arriving->erase(path); }};
    analytics.LogEvent(UrlCachingStartedEvent{{url, domain}});
    auto request = std::make_shared<WebRequest>(url);
    request->mostBytes = mostBytes;
    request->Send();
    while (!request->IsDone()) co_await Frame{};
    if (!request->Error().empty() || request->Body().empty()) {
        ReportError(url, "WWW Request error", request->Error().empty() ? "File is null" : request->Error());
        co_return false;
    }
    analytics.LogEvent(UrlCachingCompletedEvent{{url, domain}, static_cast<int>(request->Body().size())});
    analytics.LogEvent(UrlCachingWriteAllBytesStartedEvent{{url, domain}});
    timestamps.Touch(path);  // before it is there: who is ended now leaves a file that still goes in its time
    auto writing = Background::Run([=] { Files::Write(path, request->Body()); });
    while (!writing->IsDone()) co_await Frame{};
    try {
        writing->Check();
    } catch (const std::exception& error) {
        Log::Error(category, "Failed to write file to disk: {}", error.what());
        analytics.LogEvent(UrlCachingErrorEvent{{url, domain},
                                                "WriteAllBytes error",
                                                "Failed to write file to disk",
                                                analytics::WithoutFolders(error.what())});
        co_return false;
    }
    analytics.LogEvent(UrlCachingWriteAllBytesCompletedEvent{{url, domain}});
    co_return true;
}

std::unique_ptr<engine::Texture> UrlCacher::LoadTextureFromCache(const std::string& url, int largestSide) {
    const auto bytes = Files::Read(PathOf(url));
    if (!bytes) return nullptr;
    timestamps.Touch(PathOf(url));
    const int side = engine::LargestSideOf(*bytes);  // 0: neither PNG nor JPEG
    return side < 1 || side > largestSide ? nullptr : engine::Texture::Decode(*bytes);
}

std::vector<std::string> UrlCacher::GetAllCached() const {
    std::vector<std::string> paths = Files::List(folder);
    for (auto& path : paths) path = folder + "/" + path;
    return paths;
}

void UrlCacher::Delete(const std::string& path) {
    timestamps.Remove(path);
    Files::Delete(path);
}

void UrlCacher::DeleteCache() { Files::Delete(folder); }

Routine<> UrlCachingPrerequisiteResolver::Resolve(std::shared_ptr<composition::Prerequisite> wanted,
                                                  std::function<void(float)> onProgress) {
    if (wanted->identifier.empty()) co_return;
    onProgress(0);
    co_await cacher.Cache(wanted->identifier);
    onProgress(1);
}

}  // namespace backend
