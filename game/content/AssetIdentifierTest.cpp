#include "game/content/AssetIdentifier.h"

#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "game/composition/Container.h"
#include "game/content/BundleDatabases.h"

using namespace content;

TEST(AssetIdentifierTest, HashesAndFileNames) {
    const struct {
        AssetIdentifier asset;
        int32_t hash;
        const char* file;
    } cases[] = {
        {{"", {}}, 757602046, ""},
        {{"a", {}}, -842352707, "a"},
        {{"abc", {}}, -320589142, "abc"},
        {{"Chapter 3", {"sd", "Hd"}}, 450321091, "Chapter_3-Hd-sd"},
        {{"X", {"b", "a"}}, -842352757, "X-a-b"},
        {{"X", {"a", "b"}}, -842352757, "X-a-b"},
        {{"X", {"a", "a"}}, AssetIdentifier{"X", {}}.GetHashCode(), "X-a-a"},
        {{"level-01.hd", {"b_", "b-"}},
         AssetIdentifier{"level-01.hd", {"b-", "b_"}}.GetHashCode(),
         "level_01_hd-b_-b_"},
        {{"Caffè/あ🍓", {}}, AssetIdentifier{"Caffè/あ🍓", {}}.GetHashCode(), "Caffè_あ__"},
        {{"夜＿庭", {}}, AssetIdentifier{"夜＿庭", {}}.GetHashCode(), "夜＿庭"},
    };
    for (auto& [asset, hash, file] : cases) {
        EXPECT_EQ(asset.GetHashCode(), hash) << asset.id;
        EXPECT_EQ(asset.GetFilenameId(), file);
    }
    EXPECT_TRUE((AssetIdentifier{"X", {"a"}}.IsValid()));
    EXPECT_FALSE((AssetIdentifier{"X", {"a", ""}}.IsValid()));
    EXPECT_FALSE((AssetIdentifier{"", {"a"}}.IsValid()));
}

namespace {

std::unique_ptr<AssetBundleUrlDatabase> Database(std::vector<std::pair<const char*, const char*>> files) {
    auto database = std::make_unique<AssetBundleUrlDatabase>();
    for (auto& [id, file] : files)
        database->entries.push_back({.AssetId = AssetIdentifier{id, {}}.GetHashCode(), .Filename = file});
    return database;
}

}  // namespace

TEST(AssetIdentifierTest, RegisteredDatabasesComeFirst) {
    auto own = Database({{"map", "map0"}, {"pet", "pet0"}});
    own->Initialize();
    auto first = Database({{"map", "map1"}}), second = Database({{"map", "map2"}, {"hat", "hat2"}});
    UrlDatabaseRegistry registry(*own);
    int changes = 0;
    On changed{registry.RegisteredUrlsChanged, [&] { ++changes; }};
    auto fileOf = [&](const char* id) { return registry.GetEntry({id, {}}).Filename; };
    auto all = [&] {
        std::string files;
        for (auto& entry : registry.Entries()) files += entry.Filename + " ";
        return files;
    };

    EXPECT_FALSE(registry.IdExists({"hat", {}}));
    registry.RegisterDatabase(*first);
    registry.RegisterDatabase(*second);
    EXPECT_EQ(fileOf("map"), "map1");
    EXPECT_EQ(fileOf("pet"), "pet0");
    EXPECT_EQ(fileOf("hat"), "hat2");
    EXPECT_EQ(all(), "map2 pet0 hat2 ");
    EXPECT_THROW(registry.RegisterDatabase(*Database({{"a", "1"}, {"a", "2"}})), std::invalid_argument);
    registry.UnregisterDatabase(*first);
    registry.UnregisterDatabase(*first);
    EXPECT_EQ(changes, 4) << "also for one that is not registered";
    EXPECT_EQ(fileOf("map"), "map2");
    EXPECT_FALSE(registry.Refuse({"hat", {}})) << "the game has none of its own";
    EXPECT_TRUE(registry.Refuse({"map", {}}));
    EXPECT_EQ(fileOf("map"), "map0");
    EXPECT_EQ(all(), "map0 pet0 hat2 ") << "nobody fetches the other one any more";
    EXPECT_FALSE(registry.Refuse({"map", {}})) << "there is no third one";
    second.reset();  // its bundle is unloaded
    EXPECT_EQ(all(), "map0 pet0 ");
    try {
        registry.GetEntry({"hat", {}});
        FAIL();
    } catch (const std::out_of_range& error) {
        EXPECT_STREQ(error.what(), "No entry found in any database for asset ID hat");
    }
}

TEST(AssetIdentifierTest, AddressesOfBundles) {
    const std::string folder = fmt::format("/tmp/asset-identifier-test-{}", getpid());
    auto author = [&](const char* name, const std::string& text) {
        engine::Files::Write(folder + "/resources/" + name, text);
        engine::Resources::Reset();
    };
    engine::Files::SetAssetFolder(folder);
    engine::Resources::Reset();
    auto container = [](const char* host) {
        auto made = std::make_unique<composition::DIContainer>();
        made->ForAll().WhenInjecting<AutomaticAssetBundlesParameters>().UseObject(
            AutomaticAssetBundlesParameters{host, "garden"});
        return made;
    };
    EXPECT_ANY_THROW(container("")->Resolve<AssetIdentifierUrlGetter>()) << "there is no database";

    author("AutomaticAssetBundleUrlDatabase.json",
           R"({"class": "AssetBundleUrlDatabase", "entries": [{"AssetId": -320589142, "Filename": "abc.assetbundle"},
               {"AssetId": 938310215, "Filename": "ab.assetbundle"}]})");
    auto addressOf = [&](const char* host, const char* id) {
        return container(host)->Resolve<AssetIdentifierUrlGetter>().GetUrl({id, {}});
    };
    EXPECT_EQ(addressOf("https://content.example", "abc"), "https://content.example/garden/abc.assetbundle");
    author("LocalBundlesDatabase.json", R"({"filenames": ["abc.assetbundle"]})");
    const std::string local = addressOf("https://content.example", "abc");
    EXPECT_EQ(local, "jar:file://" + folder + "!/assets/abc.assetbundle");
    EXPECT_EQ(engine::Bundle::Packaged(local), folder + "/bundles/abc.assetbundle");
    EXPECT_EQ(addressOf("https://content.example", "ab"), "https://content.example/garden/ab.assetbundle");
    EXPECT_EQ(addressOf("http://content.example", "ab"), "");
    EXPECT_THROW(addressOf("", "a"), std::out_of_range);

    engine::Files::SetAssetFolder("");
    engine::Resources::Reset();
    engine::Files::Delete(folder);
}
