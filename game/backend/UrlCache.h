#pragma once

// Files from the web that are worth keeping for a while, mostly pictures: portraits, offers. Each feature has a folder
// of its own.
//
//     UrlCacher portraits = urlCachers.Create("Portraits");
//     if (co_await portraits.Cache(url)) picture = portraits.LoadTextureFromCache(url);
//
// What nobody has asked for in 15 days goes at the next start.

#include "engine/base/DateTime.h"
#include "engine/graphics/Graphics.h"
#include "game/analytics/Events.h"
#include "game/composition/Prerequisites.h"
#include "game/persistence/Saved.h"

namespace foundation {
class ILocalStorage;
class ILocalStorageString;
}  // namespace foundation

namespace backend {

// When each file was used last.
class FileTimestamps {
public:
    explicit FileTimestamps(ILocalStorage& storage);
    void Touch(const std::string& path);
    void Remove(const std::string& path);
    void DeleteFiles(std::optional<int> unusedForDays);  // or all
    // Files that are being fetched. Whoever is ended while he fetches one may outlive the rest.
    const std::shared_ptr<std::set<std::string>> arriving = std::make_shared<std::set<std::string>>();

private:
    struct Record {
        KEY("timestamps") std::map<std::string, engine::DateTime> timestamps;
    };
    void Save();
    std::shared_ptr<ILocalStorageString> stored;
    Record record;
};

class UrlCacher {
public:
    static constexpr int64_t mostBytesOfAny = 64 << 20;
    UrlCacher(std::string domain, FileTimestamps& timestamps, analytics::IAnalytics& analytics,
              int64_t mostBytes = mostBytesOfAny);

    Routine<bool> Cache(std::string url);  // true: it is there; only https
    bool IsCached(const std::string& url) const;
    std::string GetCachePath(const std::string& url);
    // None if it is no picture, or a larger one.
    std::unique_ptr<engine::Texture> LoadTextureFromCache(const std::string& url, int largestSide = 16384);
    std::vector<std::string> GetAllCached() const;  // paths
    void Delete(const std::string& path);
    void DeleteCache();

private:
    std::string PathOf(const std::string& url) const;
    void ReportError(const std::string& url, const std::string& name, const std::string& message) const;

    const std::string domain, folder;
    FileTimestamps& timestamps;
    analytics::IAnalytics& analytics;
    const int64_t mostBytes;
};

class UrlCachingService {
public:
    UrlCachingService(ILocalStorage& storage, analytics::IAnalytics& analytics)
        : timestamps(storage), analytics(analytics) {}
    UrlCacher Create(std::string domain, int64_t mostBytes = UrlCacher::mostBytesOfAny) {
        return {std::move(domain), timestamps, analytics, mostBytes};
    }
    void DeleteExpiredFiles() { timestamps.DeleteFiles(15); }
    void DeleteAllCachedFiles() { timestamps.DeleteFiles(std::nullopt); }

private:
    FileTimestamps timestamps;
    analytics::IAnalytics& analytics;
};

// A file that must be there before a feature shows; its identifier is the address.
struct UrlCacherPrerequisite : composition::Prerequisite {
    using Prerequisite::Prerequisite;
};

class UrlCachingPrerequisiteResolver final : public composition::IPrerequisiteResolver {
public:
    explicit UrlCachingPrerequisiteResolver(UrlCacher cacher) : cacher(std::move(cacher)) {}
    bool IsResolved(const composition::Prerequisite& wanted) const override {
        return !wanted.identifier.empty() && cacher.IsCached(wanted.identifier);
    }
    Routine<> Resolve(std::shared_ptr<composition::Prerequisite> wanted,
                      std::function<void(float)> onProgress) override;

private:
    UrlCacher cacher;
};

// ---- What is told of it ----

struct EVENT() UrlCachingEvent {
    std::string Url, Domain;
};
struct EVENT("urlCachingStarted", "UrlCaching") UrlCachingStartedEvent : UrlCachingEvent {};
struct EVENT("urlCachingCompleted", "UrlCaching") UrlCachingCompletedEvent : UrlCachingEvent {
    int CachedFileSize = 0;
};
struct EVENT("urlCachingWriteAllBytesStarted", "UrlCaching") UrlCachingWriteAllBytesStartedEvent : UrlCachingEvent {};
struct EVENT("urlCachingWriteAllBytesCompleted", "UrlCaching") UrlCachingWriteAllBytesCompletedEvent : UrlCachingEvent {
};
struct EVENT("urlCachingError", "UrlCaching") UrlCachingErrorEvent : UrlCachingEvent {
    std::string errorName, errorMessage;
    std::optional<std::string> exception;
};

}  // namespace backend
