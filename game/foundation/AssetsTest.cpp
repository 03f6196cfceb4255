#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "game/foundation/AssetLoader.h"
#include "game/foundation/AssetsTestTypes.h"
#include "game/foundation/Collections.h"

using namespace foundation;
using foundationtest::HintSetup;

TEST(AssetsTest, SingleAssetsAndFolders) {
    const std::string folder = testing::TempDir() + "assets";
    Files::Write(folder + "/resources/Tests/Setup.json", R"({"class": "HintSetup", "hints": 3})");
    Files::Write(folder + "/resources/Tests/Other.json", R"({"class": "OtherSetup"})");
    Files::SetAssetFolder(folder);
    Resources::Reset();

    EXPECT_EQ(SingletonAsset<HintSetup>::Instance().hints, 3);
    SingletonAsset<HintSetup>::Instance().hints = 4;
    EXPECT_EQ(SingletonAsset<HintSetup>::Instance().hints, 4) << "always the same one";
    EXPECT_THROW(SingletonAsset<foundationtest::OtherSetup>::Instance(), std::runtime_error);

    const ManagerWithMetaData<DataAsset> items("Tests");
    EXPECT_EQ(items.MetaDataCount(), 2);
    EXPECT_TRUE(items.GetMetaData("Setup"));
    EXPECT_TRUE(items.GetMetaData<HintSetup>("Setup"));
    EXPECT_FALSE(items.GetMetaData<HintSetup>("Other"));
    EXPECT_FALSE(items.GetMetaData("Missing"));
    EXPECT_EQ(items.GetAllMetaDataOf<HintSetup>().size(), 1u);

    EXPECT_EQ(AssetPathToResourcePath("Assets/[Settings]/Resources/Pets/PetDatabase.asset"), "Pets/PetDatabase");
    EXPECT_EQ(AssetPathToResourcePath("Assets/Resources/Views.new/Main"), "Views.new/Main");
    Files::Delete(folder);
    Files::SetAssetFolder("");
    Resources::Reset();
}

TEST(AssetsTest, OutOfBundles) {
    using namespace foundationtest;
    const std::string file = testing::TempDir() + "shop.assetbundle";
    const std::string view = R"({"name": "Shop", "components": [
        {"class": "ShopDecoration"}, {"class": "ShopView", "coins": 5}, {"class": "ShopView", "coins": 6}]})";
    engine::PackBundle(file, {{"Views/ShopView.json", view}, {"Words.txt", "ten"}});
    auto bundle = Bundle::Open(file);
    ASSERT_TRUE(bundle);

    EXPECT_EQ(AssetLoader::GetAsset<ShopView>(*bundle, "Old/Folder/ShopView.prefab")->coins, 5);
    EXPECT_EQ(AssetLoader::GetAssetImplementingType<IShop>(*bundle, "ShopView")->Coins(), 5);
    EXPECT_EQ(AssetLoader::GetAsset<TextAsset>(*bundle, "Words.txt")->text, "ten");
    EXPECT_FALSE(AssetLoader::GetAsset<MissingComponent>(*bundle, "ShopView"));
    EXPECT_THROW(AssetLoader::GetAsset<ShopView>(*bundle, "Missing"), std::runtime_error);
    EXPECT_THROW(AssetLoader::GetAssetImplementingType<IShop>(*bundle, "Words"), std::runtime_error);

    Fiber fiber(FiberBucket::Manual);
    int coins = 0;
    fiber.Start([](this auto, std::shared_ptr<Bundle> bundle, int& coins) -> Routine<> {
        auto change = [](Object& shop) { shop.Get<ShopView>()->coins *= 2; };
        auto shop = co_await AssetLoader::GetAssetImplementingTypeAsync<IShop>(bundle, "ShopView", change);
        coins = shop->Coins();
        co_await AssetLoader::GetAssetAsync<TextAsset>(bundle, "Missing");
    }(bundle, coins));
    EXPECT_THROW(fiber.StepUntilTerminated(), std::runtime_error);
    EXPECT_EQ(coins, 10);
    bundle.reset();
    Files::Delete(file);
}

TEST(AssetsTest, Lists) {
    std::vector<std::string> list{"a1", "b1"};
    AddNewAndPruneOld(list, {"b2", "c2", "c3"}, [](auto& a, auto& b) { return a[0] == b[0]; });
    EXPECT_EQ(list, (std::vector<std::string>{"b1", "c2"}));
    EXPECT_EQ(GetItemsNotIn<int>({1, 2, 2, 3}, {2}), (std::vector{1, 3}));
    EXPECT_EQ(GetItemsNotIn<int>({1, 2, 3}, {5}, [](int a, int b) { return a % 2 == b % 2; }), std::vector{2});
    std::vector<int> numbers{1, 2, 3};
    MoveUp(numbers, 1);
    MoveDown(numbers, 3);
    MoveDown(numbers, 9);
    MoveUp(numbers, 3);
    EXPECT_EQ(numbers, (std::vector{1, 3, 2}));
}
