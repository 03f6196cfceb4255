#include "game/content/ManagedBundles.h"

#include "engine/assets/Resources.h"
#include "game/content/ListedBundlesTestTypes.h"
#include "game/feature/testing/TestGame.h"

using namespace content;

TEST(ManagedBundlesTest, EachNewerVersionIsHandedOverAfterTheLevel) {
    features::TestGame game;
    ListedSite site;
    for (const char* name : {"one", "two"}) site.files[name] = ListedSite::Pack({{"Words.txt", name}});
    auto& listed = game.Get<ManualAssetBundlesHandler>();
    bool isPlaying = false;
    ManagedAssetBundleManager managed{[&] { return isPlaying; }, game.Get<AssetBundleDownloader>(), listed};
    std::string told;
    struct User {
        ManagedAssetBundleManager::Bundle bundle;
        On registration;
    };
    const auto use = [&](User& user) {
        user.registration = managed.Register("Words", [&](auto& newest) {
            user.bundle = newest;
            told += (newest ? newest->template Load<engine::TextAsset>("Words")->text : "none") + " ";
        });
    };
    const auto after = [&](const std::map<std::string, std::string>& names) {
        site.List(listed, names);
        game.Seconds(1);
        return std::exchange(told, "");
    };
    User first, second, third;
    use(first);
    use(second);
    EXPECT_EQ(after({{"Others", "one"}}), "");
    EXPECT_EQ(after({{"Words", "one"}}), "one one ");
    EXPECT_EQ(first.bundle, second.bundle);
    EXPECT_EQ(after({{"Words", "one"}}), "") << "nothing is new";
    managed.ReloadAll();
    game.Seconds(1);
    EXPECT_EQ(std::exchange(told, ""), "one one ") << "but somebody wants it again";

    isPlaying = true;
    EXPECT_EQ(after({{"Words", "two"}}), "");
    isPlaying = false;
    game.Seconds(1);
    EXPECT_EQ(std::exchange(told, ""), "two two ");

    const std::weak_ptr two = first.bundle;
    first = {};
    use(third);
    EXPECT_EQ(std::exchange(told, ""), "two ") << "whoever comes later gets what is open";
    EXPECT_EQ(after({}), "none none ");
    EXPECT_TRUE(two.expired());
}
