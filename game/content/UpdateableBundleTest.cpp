#include "game/content/UpdateableBundle.h"

#include "engine/assets/Resources.h"
#include "engine/device/WebTrouble.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace content;

TEST(UpdateableBundleTest, TheNewestServesFromTheMomentItsOwnerChooses) {
    features::TestGame game;
    ListedSite site;
    site.files = {{"one", ListedSite::Pack({{"Words.txt", "one"}})},
                  {"two", ListedSite::Pack({{"Words.txt", "two"}})},
                  {"rubbish", "rubbish"}};
    auto& listed = game.Get<ManualAssetBundlesHandler>();
    UpdateableBundle words{listed, game.Get<AssetBundleDownloader>(), "Words", "ShopViewAssets.assetbundle"};
    const auto read = [&] {
        const auto text = words.Open()->Load<engine::TextAsset>("Words");
        return text ? text->text : "the game's own";
    };
    std::string before = "the game's own";
    EXPECT_EQ(read(), before);
    for (auto& [file, expected] : {std::pair{"one", "one"},
                                   {"two", "two"},
                                   {"", "the game's own"},
                                   {"rubbish", "the game's own"},
                                   {"two", "two"}}) {
        site.List(listed, {{"Words", file}});
        game.Seconds(1);
        EXPECT_TRUE(words.IsChangePending()) << file;
        EXPECT_EQ(read(), before) << file;
        EXPECT_TRUE(words.ApplyChange()) << file;
        EXPECT_FALSE(words.ApplyChange()) << file;
        EXPECT_EQ(read(), expected) << file;
        before = expected;
    }
}

TEST(ListedBundlesTest, OnlyWhatIsListedNowTakesOver) {
    features::TestGame game;
    ListedSite site;
    for (const char* name : {"late", "next", "newest"}) site.files[name] = ListedSite::Pack({{"Words.txt", name}});
    std::unique_ptr<ManualAssetBundlesHandler> listed;
    const auto begin = [&](int gameVersion) {
        listed =
            std::make_unique<ManualAssetBundlesHandler>(game.Get<AssetBundleDownloader>(), game.storage, gameVersion);
        listed->RegisterForAutomaticDownload("Words", [] {});
    };
    const auto serving = [&](const char* file, float seconds) {
        site.List(*listed, {{"Words", file}});
        game.Seconds(seconds);
        const auto info = listed->GetCachedAssetBundleInfo("Words");
        return info ? info->Filename : "";
    };
    begin(1);
    engine::WebSlow(3, "/late");
    EXPECT_EQ(serving("late", 1), "");
    EXPECT_EQ(serving("next", 1), "next");
    EXPECT_EQ(serving("next", 4), "next") << "the older one has come after it";

    begin(2);  // an update, with content of its own
    engine::WebOffline("/newest");
    EXPECT_EQ(serving("newest", 1), "");
    begin(2);
    EXPECT_FALSE(listed->GetCachedAssetBundleInfo("Words")) << "what served before the update";
    engine::WebOk();
}
