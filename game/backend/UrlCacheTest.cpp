#include "game/backend/UrlCache.h"

#include <unistd.h>

#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/device/WebRequest.h"
#include "engine/device/WebTrouble.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace backend;
using engine::Application;
using engine::Clock;
using engine::Files;
using engine::WebRequest;

namespace {

struct UrlCacheTest : testing::Test {
    UrlCacheTest() {
        Clock::MakeVirtual();
        engine::EngineLog::SetTerminal(false);
        Files::SetDataFolder(data);
    }
    ~UrlCacheTest() override {
        engine::WebOk();
        engine::EngineLog::SetTerminal(true);
        Files::Delete(data);
        Files::SetDataFolder("");
        Clock::MakeReal();
    }
    static Routine<> Keep(UrlCacher& cacher, std::string url, bool& success) {
        success = co_await cacher.Cache(std::move(url));
    }
    bool Cache(UrlCacher& cacher, const std::string& url) {
        bool success = false;
        Fiber fiber(Keep(cacher, url, success));
        while (!fiber.IsTerminated()) Application::Step(0.1f);
        return success;
    }
    std::string LastError() const { return (*analytics.Last("urlCachingError"))["errorMessage"].Text(); }

    const std::string data = fmt::format("{}/cache-{}", testing::TempDir(), getpid());
    MemoryStorage storage;
    analytics::Analytics analytics;
    int asked = 0;
    std::shared_ptr<void> site = WebRequest::Serve("https://test.garden", [this](auto& question) {
        ++asked;
        return engine::WebAnswer{.body = question.path};
    });
};

}  // namespace

TEST_F(UrlCacheTest, KeepsWhatIsUsed) {
    const std::string url = "https://test.garden/a.png?size=2", other = "https://test.garden/b.png";
    UrlCachingService service(storage, analytics);
    UrlCacher portraits = service.Create("Portraits"), offers = service.Create("Offers");
    EXPECT_TRUE(Cache(portraits, url));
    EXPECT_TRUE(Cache(portraits, url));
    EXPECT_TRUE(Cache(portraits, other));
    EXPECT_EQ(asked, 2);
    EXPECT_FALSE(offers.IsCached(url));
    EXPECT_EQ(Files::Read(portraits.GetCachePath(url)), "/a.png?size=2");
    EXPECT_TRUE(portraits.GetCachePath(url).ends_with(".png?size=2"));
    EXPECT_EQ(portraits.GetAllCached().size(), 2u);
    EXPECT_EQ(portraits.LoadTextureFromCache(url), nullptr) << "it is no picture";
    Files::Write(portraits.GetCachePath(url), std::string("BGRA1\n\0\x10\0\0\0\x10\0\0", 14));
    EXPECT_EQ(portraits.LoadTextureFromCache(url), nullptr) << "the head of a huge one of the game's own kind";

    auto daysPass = [&](int days) { Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + days * 86'400'000LL); };
    daysPass(10);
    portraits.GetCachePath(url);
    daysPass(6);
    UrlCachingService next(storage, analytics);
    next.DeleteExpiredFiles();
    EXPECT_TRUE(portraits.IsCached(url));
    EXPECT_FALSE(portraits.IsCached(other));
    next.DeleteAllCachedFiles();
    EXPECT_TRUE(portraits.GetAllCached().empty());
}

TEST_F(UrlCacheTest, AFileThatNobodyWaitedForGoesInItsTime) {
    const std::string url = "https://test.garden/a.png";
    UrlCachingService service(storage, analytics);
    UrlCacher cacher = service.Create("Portraits");
    bool success = false;
    Fiber fiber(Keep(cacher, url, success));
    while (!analytics.Last("urlCachingWriteAllBytesStarted")) Application::Step(0.1f);
    fiber.Terminate();
    while (!cacher.IsCached(url)) std::this_thread::yield();
    Clock::SetUtcMilliseconds(Clock::UtcMilliseconds() + 16 * 86'400'000LL);
    UrlCachingService(storage, analytics).DeleteExpiredFiles();
    EXPECT_FALSE(cacher.IsCached(url));
}

TEST_F(UrlCacheTest, WhatAPhoneHasEmptiedIsFetchedAnew) {
    const std::string url = "https://test.garden/a.png";
    UrlCachingService service(storage, analytics);
    UrlCacher cacher = service.Create("Portraits");
    EXPECT_TRUE(Cache(cacher, url));
    Files::Write(cacher.GetCachePath(url), "");
    EXPECT_FALSE(cacher.IsCached(url));
    EXPECT_TRUE(Cache(cacher, url));
    EXPECT_EQ(Files::Read(cacher.GetCachePath(url)), "/a.png");
}

TEST_F(UrlCacheTest, WhatTwoAskForAtOnceIsFetchedOnce) {
    UrlCachingService service(storage, analytics);
    UrlCacher one = service.Create("Portraits"), other = service.Create("Portraits");
    bool hasOne = false, hasOther = false;
    engine::WebSlow(1);
    Fiber first(Keep(one, "https://test.garden/a.png", hasOne)),
        second(Keep(other, "https://test.garden/a.png", hasOther));
    while (!first.IsTerminated() || !second.IsTerminated()) Application::Step(0.1f);
    EXPECT_TRUE(hasOne && hasOther);
    EXPECT_EQ(asked, 1);
}

TEST_F(UrlCacheTest, SaysWhyThereIsNone) {
    UrlCachingService service(storage, analytics);
    UrlCacher cacher = service.Create("Offers");
    EXPECT_FALSE(Cache(cacher, "http://test.garden/a?u=https"));
    EXPECT_EQ(LastError(), "URL not using HTTPS!");
    engine::WebFail(404);
    EXPECT_FALSE(Cache(cacher, "HTTPS://test.garden/a"));
    EXPECT_EQ(LastError(), "The server answers 404");
    engine::WebOk();
    Files::Write(data + "/cache/Offers", "a file where the folder should be");
    EXPECT_FALSE(Cache(cacher, "https://test.garden/a"));
    EXPECT_EQ(LastError(), "Failed to write file to disk");
    EXPECT_FALSE(analytics.Last("urlCachingError")->Write().contains(data)) << "it may name the player";
    EXPECT_FALSE(cacher.IsCached("https://test.garden/a"));
    EXPECT_THROW(service.Create("../Offers"), std::invalid_argument);
}
