#include "game/content/UpdateableBundle.h"

#include "engine/assets/Resources.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/feature/testing/TestGame.h"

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
