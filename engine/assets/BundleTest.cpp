/*
 * Tests bundles against real files in a temporary folder, which is set up and deleted around each
 * test. They cover finding and loading assets, damaged entries, what stays after unloading, the
 * thread on which a bundle ends, and requests with their cache. The web is replaced by a function
 * that packs a small bundle itself, so the number of downloads can be counted.
 */
#include "engine/assets/Bundle.h"

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Threads.h"

namespace engine {
namespace {

class BundleTest : public testing::Test {
protected:
    void SetUp() override {
        Files::SetAssetFolder(folder + "/packed");
        Files::SetDataFolder(folder + "/data");
        Files::Write(folder + "/packed/resources/Note.txt", "from the resources");
        // After the folders are set and the note is written, so that nothing found earlier is
        // used.
        Resources::Reset();
        // "B" stands before "a" to tell the order of the archive from that of the alphabet. "Note"
        // exists in the resources too.
        PackBundle(folder + "/packed/bundles/Notes.assetbundle", {{"Texts/B.txt", "bee"},
                                                                  {"Texts/a.txt", "ant"},
                                                                  {"Note.txt", "from the bundle"},
                                                                  {"Scenes/Hall.json", "{}"}});
    }
    void TearDown() override {
        Files::SetAssetFolder("");
        Files::SetDataFolder("");
        Resources::Reset();
        Files::Delete(folder);
    }
    // The process id keeps runs at the same time apart.
    const std::string folder = fmt::format("/tmp/bundle-test-{}", getpid());
};

TEST_F(BundleTest, GivesItsAssetsByBareNameAndInOrder) {
    auto bundle = Bundle::Open(Bundle::Packaged("Notes.assetbundle"));
    ASSERT_TRUE(bundle);
    EXPECT_EQ(bundle->Load<TextAsset>("A")->text, "ant");
    // Bare name and whole path lead to one entry, hence to one object.
    EXPECT_EQ(bundle->Load<TextAsset>("A"), bundle->Load<TextAsset>("texts/a"));
    EXPECT_FALSE(bundle->Load<TextAsset>("C"));
    EXPECT_EQ(bundle->Scenes(), std::vector<std::string>{"Scenes/Hall"});
    std::string texts;
    for (auto& text : bundle->LoadAll<TextAsset>()) texts += text->name + " ";
    EXPECT_EQ(texts, "B a Note Hall ");

    // LoadAll has loaded it already, so this request is done without reading on another thread.
    auto request = bundle->LoadAsync<TextAsset>("b");
    while (!request->IsDone()) std::this_thread::yield();
    EXPECT_EQ(request->Get<TextAsset>()->text, "bee");
}

// Short texts lie as they are, or grow by being packed; long ones shrink.
TEST_F(BundleTest, GivesBackWhatWasPackedOrNothing) {
    const std::string file = folder + "/Texts.assetbundle", word = "notice SystemChatMessage\n", many(100'000, 'a');
    // An empty text, a long one and a short one, to cover different ways of storing them.
    const std::vector<std::pair<std::string, std::string>> entries{
        {"Empty.txt", ""}, {"Long.txt", many}, {"Word.txt", word}};
    PackBundle(file, entries);
    EXPECT_EQ(Bundle::Open(file)->ReadAll(), entries);

    std::string bytes = *Files::Read(file);
    // In a zip the name stands before the data of its file and once more in the directory at the
    // end. The first find is the former, so the changed bit lies in the contents: the bundle still
    // opens, and the checksum tells.
    bytes[bytes.find("Word.txt") + strlen("Word.txt") + 5] ^= 1;
    Files::Write(file, bytes);
    auto damaged = Bundle::Open(file);
    ASSERT_TRUE(damaged);
    EXPECT_FALSE(damaged->Load<TextAsset>("Word"));
    EXPECT_EQ(damaged->Load<TextAsset>("Long")->text, many);
}

TEST_F(BundleTest, UnloadingReachesOnlyItsOwnObjects) {
    auto one = Bundle::Open(Bundle::Packaged("Notes.assetbundle")),
         two = Bundle::Open(Bundle::Packaged("Notes.assetbundle"));
    auto a = one->Load<TextAsset>("a"), b = one->Load<TextAsset>("b"), other = two->Load<TextAsset>("a");
    EXPECT_NE(a, other);
    one->Unload(true);
    EXPECT_FALSE(a);
    // The bundle is closed, so it has no files to load again.
    EXPECT_FALSE(one->Load<TextAsset>("a"));
    two->Unload(false);
    two.reset();
    ASSERT_TRUE(other);
    // The asset has outlived its bundle as an orphan, because this handle still uses it.
    EXPECT_EQ(other->text, "ant");
    EXPECT_EQ(Resources::UnloadUnused(), 0);
    other = nullptr;
    EXPECT_EQ(Resources::UnloadUnused(), 1);

    // Who opens one again and again leaves nothing behind but the last.
    for (int i = 0; i < 3; ++i) {
        // Each round takes the handle from the asset of the round before, and closing then drops
        // that orphan. So one is left after the loop, not three.
        auto again = Bundle::Open(Bundle::Packaged("Notes.assetbundle"));
        other = again->Load<TextAsset>("a");
        again->Unload(false);
    }
    other = nullptr;
    EXPECT_EQ(Resources::UnloadUnused(), 1);
}

// Who doesn't wait for an asset any more leaves the bundle to the thread that reads it.
TEST_F(BundleTest, IsClosedByTheMainThreadWhoeverHeldItLast) {
    // Static, since a local class can't use the other variables of the function.
    static bool wasMain;
    struct Petal : Asset {
        ~Petal() override { wasMain = MainThread::IsCurrent(); }
    };
    AssetSource::AddReader(TypeOf<Asset>, {".petal"}, [](auto&, auto&) { return std::make_unique<Petal>(); });
    PackBundle(folder + "/Petals.assetbundle", {{"One.petal", ""}});
    auto bundle = Bundle::Open(folder + "/Petals.assetbundle");
    // Through the base class, because the template of Bundle hides this Load. The asset stays in
    // the bundle with no handle to it.
    ASSERT_TRUE(static_cast<AssetSource&>(*bundle).Load(TypeOf<Asset>, "One"));
    wasMain = false;
    // The thread gives up the last share, which only posts the deletion; RunPosted carries it out
    // here.
    std::thread([held = std::move(bundle)]() mutable { held.reset(); }).join();
    MainThread::RunPosted();
    EXPECT_TRUE(wasMain);
}

TEST_F(BundleTest, RequestsNeedNoFramesAndKeepWhatTheyFetched) {
    // Static, because a lambda that becomes a plain function pointer can't capture anything.
    static int fetched;
    fetched = 0;
    BundleRequest::SetFetch([](const std::string& address, const std::string& file) -> BundleRequest::Fetching {
        ++fetched;
        return [=, steps = 0](BundleRequest::Download& download) mutable {
            download = {0.5f, 50};
            // Says no twice and is done or fails at the third call.
            if (++steps < 3) return false;
            if (address.contains("missing")) throw std::runtime_error("HTTP 404");
            PackBundle(file, {{"Far.txt", "far"}});
            download = {1, 100};
            return true;
        };
    });
    const std::string address = "https://a.example/v1/../Far.assetbundle?key=1";
    auto get = [](const std::string& from) {
        BundleRequest request(from);
        request.Send();
        while (!request.IsDone()) std::this_thread::yield();
        return std::pair(request.TakeBundle(), request.Error());
    };
    EXPECT_FALSE(BundleCache::Contains(address));
    EXPECT_EQ(get(address).first->Load<TextAsset>("far")->text, "far");
    EXPECT_TRUE(BundleCache::Contains("Far.assetbundle"));
    // Another host, but the same last part: it comes from the cache, and the count stays 1.
    EXPECT_TRUE(get("https://other.example/Far.assetbundle").first);
    EXPECT_EQ(fetched, 1);

    EXPECT_EQ(get("https://a.example/missing.assetbundle"),
              std::pair(std::shared_ptr<Bundle>(), std::string("HTTP 404")));
    // Only Far.assetbundle; the failed download has left nothing.
    EXPECT_EQ(Files::List(Files::CacheFolder() + "/bundles").size(), 1u);
    EXPECT_FALSE(get("https://a.example/").second.empty());
    EXPECT_EQ(get("http://a.example/Far.assetbundle").second, "Bundles come over https only");
    EXPECT_EQ(BundleCache::FileOf("https://a.example/.."), Files::CacheFolder() + "/bundles/%2E.");

    EXPECT_TRUE(get("jar:file:///data/game.apk!/assets/Notes.assetbundle").first);
    EXPECT_FALSE(get("Unknown.assetbundle").second.empty());

    BundleRequest first("https://a.example/Two.bundle"), second("https://a.example/Two.bundle");
    first.Send();
    second.Send();
    // The first of three steps of the shared download. Progress of the second request makes the
    // next one, and the loop the last.
    EXPECT_FALSE(first.IsDone());
    EXPECT_EQ(second.Progress(), 0.5f);
    while (!first.IsDone()) continue;
    EXPECT_TRUE(second.IsDone() && second.TakeBundle() && first.TakeBundle()) << "both want the same file";
    // Whichever asks first after the end gets the 100 bytes, the other 0.
    EXPECT_EQ(first.ReceivedBytes() + second.ReceivedBytes(), 100) << "which came once";
    // Far, the missing one and Two, which was fetched once for both.
    EXPECT_EQ(fetched, 3);
    // So that only Far counts for the sizes below.
    Files::Delete(BundleCache::FileOf("Two.bundle"));

    // A damaged file does not stay in the way.
    Files::Write(BundleCache::FileOf(address), "no bundle");
    // Can't be opened, so TakeBundle deletes it, and the next request fetches it again.
    EXPECT_FALSE(get(address).first);
    EXPECT_TRUE(get(address).first);

    BundleCache::DropUnused(60, {});
    // The limit lies a minute ahead, so even a new file is too old; only being wanted keeps it.
    BundleCache::DropUnused(-60, {address});
    EXPECT_GT(BundleCache::Size(), 0);
    BundleCache::DropUnused(-60, {});
    EXPECT_EQ(BundleCache::Size(), 0);
    BundleRequest::SetFetch(nullptr);
}

}  // namespace
}  // namespace engine
