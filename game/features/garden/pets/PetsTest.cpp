#include "engine/assets/Bundle.h"
#include "engine/assets/Resources.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Scene.h"
#include "game/content/BundleDatabases.h"
#include "game/economy/RewardGrid.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/GiftSales.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/garden/pets/MapPets.h"
#include "game/features/garden/pets/PetPrizes.h"
#include "game/map/MapCamera.h"
#include "game/map/Opening.h"
#include "game/map/Pictures.h"
#include "game/persistence/UserSettings.h"
#include "game/story/Actions.h"
#include "game/ui/Element.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UICamera.h"

namespace features::pets {

TEST(PetsTest, AnAnimalGoesAroundOthers) {
    struct Case {
        const char* what;
        Vec3 destination, other, way;
    };
    const Vec3 ahead(0, 0, 1);
    for (auto& [what, destination, other, way] :
         std::vector<Case>{{"nobody there", {0, 0, 100}, {0, 0, 500}, ahead},
                           {"far enough away", {0, 0, 100}, {0, 0, 80}, ahead},
                           {"in the way", {0, 0, 100}, {0, 0, 60}, {1, 0, 0}},
                           {"it is nearly there", {0, 0, 40}, {0, 0, 60}, ahead},
                           {"behind it", {0, 0, 100}, {0, 0, -60}, ahead}})
        EXPECT_LT(glm::distance(Steer(Vec3(0), destination, {&other, 1}), way), 0.01f) << what;
}

TEST(PetsTest, TheySpreadOverTheGardenAsLongAsThereIsRoom) {
    using Places = std::vector<size_t>;
    EXPECT_EQ(GetPetAreaSpawnOrder({2, 1, 2}, 5), Places({0, 1, 2, 0, 2}));
    EXPECT_EQ(GetPetAreaSpawnOrder({2}, 3), Places({0, 0}));
    EXPECT_EQ(GetPetAreaSpawnOrder({-1, 0}, 1), Places());
}

TEST(PetsTest, AsAPrizeAnAnimalFillsItsFrameAndComesToRestAfterItsTrick) {
    TestGame game;
    game.Get<PetPrizes>();
    auto& prizes = game.Get<Prizes>();
    EXPECT_FALSE(prizes.Find("Coin"));
    EXPECT_FALSE(prizes.Find("Fox")->isOwned);
    Fiber celebration(prizes.Celebrate("Fox"));
    auto& view = game.Await<FinalPrizeView>();
    auto* figure = view.GetObject().FindBelow<engine::FigureRenderer>();
    auto* player = view.GetObject().FindBelow<engine::ClipPlayer>();
    EXPECT_TRUE(player->IsPlaying("Pounce"));
    EXPECT_LT(player->Find("Pounce")->time, 0.2f) << "from its beginning";
    auto& still = ShowPrize(*prizes.Find("Fox"), *view.prizePresenterPivot, PrizeMoves::Still);
    EXPECT_EQ(still.FindBelow<engine::ClipPlayer>()->Find("Idle")->time, 0) << "in its first pose";
    still.Destroy();
    game.Seconds(3);
    EXPECT_TRUE(player->IsPlaying("Idle"));
    for (const bool isShown : {false, true}) view.GetObject().SetActive(isShown);
    EXPECT_TRUE(player->IsPlaying("Idle")) << "it does its trick once";
    const auto extent = figure->Measure();
    const Vec2 room = ui::GetElementSize(*view.prizePresenterPivot);
    EXPECT_LE(extent.height, room.y);
    EXPECT_GT(std::max(extent.height / room.y, extent.width / room.x), 0.7f);
    view.Closed.Raise();
    game.Seconds(1);
    EXPECT_TRUE(celebration.IsTerminated());
}

TEST(PetsTest, AsAPrizeAnAnimalMayDoWhatItNeverDoesInTheGarden) {
    TestGame game;
    const auto database = game.Get<content::IVistelAssetLoader>().LoadAsset<PetDatabase>();
    OnExit restore{[&, known = database->petDefinitions] { database->petDefinitions = known; }};
    for (auto& [own, clips] : {std::pair<std::string, std::string>("", "Idle Pounce"),
                               {"+PetMetaData shopViewAnimation=Sit", "Sit Sit"},
                               {"+PetMetaData shopReactionAnimation=Bow", "Idle Bow"},
                               {"+PetMetaData shopViewAnimation=Sit shopReactionAnimation=Bow", "Sit Bow"}}) {
        const auto badger = engine::Template::Read(
            engine::ReadOutline("object PetBadger " + own + "\n    pet Badger idleAnimations=[Pounce]", "PetBadger"),
            "PetBadger");
        database->petDefinitions = {{.petType = "Badger", .petTemplate = *badger}};
        const auto art = game.Get<PetPrizes>().ArtOf("Badger").at(0);
        EXPECT_EQ(art.defaultAnimation + " " + art.reactionAnimation, clips);
    }
}

TEST(PetsTest, WhatIsWrittenOfANewOneIsNoLargerOnABroadScreen) {
    TestGame game;
    std::vector<float> sizes;
    for (const float width : {576.f, 1600.f}) {
        const Fiber shown(map::ShowOnBoard("Clover will now stay in your garden!", {0, 0}, {0, 0, width, 1024}));
        game.Seconds(1);
        sizes.push_back(engine::Scene::Find("PlaceOpened(Clone)")->transform.LocalScale().x);
    }
    EXPECT_FLOAT_EQ(sizes[0], sizes[1]);
}

TEST(PetsTest, AnAreaIsAsLargeAsItsObject) {
    auto& lawn = Object::Create("Lawn").Add<map::MapPetArea>();
    lawn.outline = {{10, 20}};
    lawn.GetTransform().SetLocalScale({3, 1, 2});
    EXPECT_EQ(lawn.Geometry().corners.at(0), Vec3(30, 0, 40));
}

class PetsAtHomeTest : public testing::Test {
protected:
    PetsAtHomeTest() { Begin(); }
    void Begin() {
        game.Get<PetInventorySystem>();
        auto& world = game.Get<map::Map>();
        pets = &game.Get<MapPetController>();
        game.ShowMap();
        // A meadow.
        world.CurrentMap = "Meadow";
        map::MapCollisionsAsset ground;
        ground.ground = {{-500, -500}, {500, -500}, {500, 500}, {-500, 500}};
        world.Navigation.Load(ground);
        meadow = engine::Template::Read(engine::ReadOutline(R"(object Meadow
            object Lawn +MapPetArea outline=[[-200,0],[0,-200],[200,0],[0,200]])",
                                                            "Meadow"),
                                        "Meadow");
        world.AddArea(meadow->Create());
        while (world.Navigation.IsBuildingMesh()) game.Frames(1);
        game.Get<map::IMapLoader>().MapLoaded.Raise("Meadow");
    }
    void Give(const char* item) { game.Get<InventoryService>().Add(item, 1, "dayGift"); }
    bool IsOut(const char* type) {
        auto* pet = pets->GetPetByType(type);
        return pet && pet->GetObject().IsActiveInHierarchy();
    }
    TestGame game;
    MapPetController* pets;
    std::unique_ptr<engine::Template> meadow;
};

TEST_F(PetsAtHomeTest, AGiftMovesInAndStays) {
    Give("Rabbit");
    Give("Rabbit");
    game.Seconds(1);
    ASSERT_TRUE(IsOut("Rabbit"));
    EXPECT_EQ(game.Get<persistence::UserSettings>().GetSettings<PetInventoryPersistableState>()->Pets.size(), 1u);
    const Vec3 before = pets->GetPetByType("Rabbit")->Position();
    game.Seconds(20);
    EXPECT_GT(glm::distance(pets->GetPetByType("Rabbit")->Position(), before), 10);

    game.Away(3600);
    Begin();
    game.Seconds(1);
    EXPECT_TRUE(IsOut("Rabbit"));
    EXPECT_FALSE(pets->GetPetByType("Fox"));
}

TEST_F(PetsAtHomeTest, ANewOneIsSeenAlsoByWhoReachesForAButton) {
    game.Seconds(2);
    Give("Rabbit");
    int frames = 0;  // in which nothing can be opened
    for (int frame = 0; frame < 180; ++frame) {
        game.Frames(1);
        frames += ui::UICamera::InputDisabled();
    }
    EXPECT_GT(frames, 15);
    EXPECT_FALSE(ui::UICamera::InputDisabled());
}

TEST_F(PetsAtHomeTest, ANewOneIsWelcomedAfterWhatAWinHasGivenAndBeforeAnythingComesUp) {
    bool areCoinsFlying = true, mayComeUp = false;
    auto& quiet = game.Get<home::MapIdleHandler>();
    quiet.WaitWhile([&] { return areCoinsFlying; });
    quiet.RegisterRunChecker([&] { return !(mayComeUp = true); });
    Give("Rabbit");
    game.ShowMap().FullScreenReady.Raise();
    game.Seconds(3);
    EXPECT_FALSE(engine::Scene::Find("PlaceOpened(Clone)"));
    areCoinsFlying = false;
    game.Play("until PlaceOpened\nwait 1");
    EXPECT_FALSE(mayComeUp);
    game.Play("gone PlaceOpened\nwait 0.5");
    EXPECT_TRUE(mayComeUp);
}

TEST_F(PetsAtHomeTest, ThoseOfHisOtherPhoneAreThereWithoutAWord) {
    auto& settings = game.Get<persistence::UserSettings>();
    settings.GetSettings<PetInventoryPersistableState>()->MergeFromOther({{{"Fox0", "Fox"}}}, nullptr);
    settings.SettingsSynced.Raise();
    for (int frame = 0; frame < 120; ++frame) {
        game.Frames(1);
        ASSERT_FALSE(engine::Scene::Find("PlaceOpened(Clone)"));
    }
    EXPECT_TRUE(IsOut("Fox"));
}

TEST_F(PetsAtHomeTest, WhoHasReadThatOneStaysDoesNotReadItAgain) {
    game.Get<PetPrizes>();
    for (const bool hasRead : {false, true}) {
        const char* animal = hasRead ? "Fox" : "Rabbit";
        Give(animal);
        if (hasRead) {
            const Fiber celebration(game.Get<Prizes>().Celebrate(animal));
            game.Await<FinalPrizeView>().Closed.Raise();
            game.Seconds(1);
        }
        int frames = 0;
        for (int frame = 0; frame < 240; ++frame) {
            game.Frames(1);
            frames += std::ranges::any_of(engine::Scene::FindAll<ui::UILabel>(),
                                          [](auto* label) { return label->text.contains("will now stay"); });
        }
        EXPECT_EQ(frames == 0, hasRead);
    }
}

TEST_F(PetsAtHomeTest, OneThatIsOutCanBeSentElsewhereAndStaysThere) {
    Give("Rabbit");
    game.Seconds(1);
    const Vec3 place(400, 0, 400);
    auto& corner = Object::Create("Corner").Add<map::MapPetArea>();
    corner.outline = {{-30, -30}, {30, -30}, {30, 30}, {-30, 30}};
    corner.GetTransform().SetPosition(place);
    EXPECT_FALSE(pets->PlaceIn(corner, "Fox"));
    pets->TaskStarted();
    ASSERT_TRUE(pets->PlaceIn(corner, "Rabbit"));
    EXPECT_FALSE(IsOut("Rabbit")) << "a story plays";
    pets->TaskEnded();
    game.Seconds(20);
    EXPECT_TRUE(IsOut("Rabbit"));
    EXPECT_LT(glm::distance(pets->GetPetByType("Rabbit")->Position(), place), 50);
}

TEST_F(PetsAtHomeTest, WhoIsAnnouncedStandsBehindNobody) {
    Give("Rabbit");
    Give("Fox");
    game.Seconds(1);
    auto &rabbit = *pets->GetPetByType("Rabbit"), &fox = *pets->GetPetByType("Fox");
    for (int i = 0; i < 20; ++i) {
        fox.WarpTo(rabbit.Position());
        fox.StepIntoSight();
        EXPECT_GT(glm::distance(fox.Position(), rabbit.Position()), MapPet::spacing);
    }
}

TEST_F(PetsAtHomeTest, WhoIsAnnouncedStandsBehindNothing) {
    Give("Fox");
    game.Seconds(1);
    auto& board = Object::Create("Board").Add<map::MapProjectedImage>();
    board.atlas = engine::Resources::Load<ui::UIAtlas>("Atlases/Main");
    board.sprite = "ButtonWood";
    board.offset = {0, 150};
    board.GetTransform().SetPosition({-100, 0, -100});
    game.Get<map::Map>().AddArea(board.GetObject());
    const auto& view = map::ClientGameSetup::Get();
    const Vec2 body(0, 30), behind = board.SeenAt().Center();
    ASSERT_TRUE(board.IsOpaqueAt(behind));
    auto& fox = *pets->GetPetByType("Fox");
    for (int i = 0; i < 10; ++i) {
        fox.WarpTo(view.OnGround(behind - body));
        fox.StepIntoSight();
        EXPECT_FALSE(board.IsOpaqueAt(Vec2(view.FromWorld(fox.Position())) + body));
    }
}

TEST_F(PetsAtHomeTest, ADeveloperSendsOneToWhereHePoints) {
    Give("Rabbit");
    game.Seconds(1);
    auto& camera = game.Get<map::Map>().Camera;
    camera.SwitchMap({"Meadow", {-9000, -9000, 18000, 18000}});
    const auto point = [&](Vec3 place) {
        camera.SetPosition(place);
        engine::Input::PointerMoved(engine::Input::Mouse, engine::Device::ScreenSize() / 2.f);
        game.Frames(1);
    };
    auto& rabbit = *pets->GetPetByType("Rabbit");
    const Vec3 spot(300, 0, -250);
    point(spot);
    const Vec3 before = rabbit.Position();
    EXPECT_TRUE(pets->SendToPointer("Rabbit", true));
    EXPECT_LT(glm::distance(rabbit.Position(), before), 5) << "on foot";
    game.Seconds(12);
    EXPECT_LT(glm::distance(rabbit.Position(), spot), 20);
    point({-300, 0, 0});
    EXPECT_TRUE(pets->SendToPointer("Rabbit", false));
    EXPECT_LT(glm::distance(rabbit.Position(), {-300, 0, 0}), 20);
    EXPECT_FALSE(pets->SendToPointer("Fox", true));
    point({4000, 0, 0});
    EXPECT_FALSE(pets->SendToPointer("Rabbit", true)) << "no meadow there";
}

TEST_F(PetsAtHomeTest, WhileAStoryPlaysOnlyThoseInItAreThere) {
    Give("Rabbit");
    Give("Fox");
    game.Seconds(1);
    pets->TaskStarted();
    EXPECT_FALSE(IsOut("Rabbit"));
    auto scene = engine::Template::Make("Scene");
    auto& task = scene->Root().Add<story::MapTask>();
    for (auto* animal : {"Fox", "Hedgehog"}) scene->Root().Add<story::MapActionPlace>().moveableId = animal;
    pets->CallWhoPlays(task);
    EXPECT_TRUE(IsOut("Fox")) << "from the task's first line on";
    Give("Hedgehog");
    EXPECT_TRUE(IsOut("Hedgehog")) << "as on a map that has just come";
    pets->TaskStarted();
    Give("Owl");
    pets->TaskEnded();
    game.Seconds(1);
    EXPECT_FALSE(IsOut("Rabbit") || IsOut("Fox") || IsOut("Owl"));  // another one still plays
    pets->TaskEnded();
    game.Seconds(1);
    EXPECT_TRUE(IsOut("Rabbit") && IsOut("Fox") && IsOut("Hedgehog"));
    EXPECT_TRUE(IsOut("Owl")) << "a new one comes, however full the lawn is";
}

TEST(PetInventoryTest, AnAnimalThatIsNewerThanTheGameBringsItsItemAndPicture) {
    TestGame game;
    game.Get<PetInventorySystem>();
    auto& items = game.Get<InventoryService>();
    EXPECT_FALSE(items.DoesItemExist("Badger"));
    ui::UIAtlas pictures;
    InventoryItemMetaData badger;
    badger.IconSpriteName = "PetBadger";
    badger.IconAtlas = pictures;
    const auto database = game.Get<content::IVistelAssetLoader>().LoadAsset<PetDatabase>();
    database->petDefinitions.push_back({.petType = "Badger", .item = badger});
    OnExit restore{[&] { database->petDefinitions.pop_back(); }};

    items.Add("Badger", 1, "dayGift");
    EXPECT_TRUE(game.Get<PetInventory>().IsPetUnlocked("Badger"));
    auto& icon = Object::Create("icon").Add<ui::UISprite>();
    SetSpriteForItem(items, icon, "Badger");
    EXPECT_EQ(icon.Atlas, &pictures);
    EXPECT_EQ(icon.SpriteName, "PetBadger");
}

TEST(PetsTest, AnAnimalThatIsNewerThanTheGameIsAPrizeAsSoonAsItsFigureHasCome) {
    TestGame game;
    game.Get<PetPrizes>();
    game.Get<content::DownloadController>();
    engine::BundleRequest::SetFetch([](const std::string&, const std::string& file) -> engine::BundleRequest::Fetching {
        return [=](engine::BundleRequest::Download& download) {
            engine::PackBundle(file, {{"Badger.figure", *engine::Resources::ReadFile("Figures/Fox", ".figure")}});
            download.received = 100;
            return true;
        };
    });
    content::AssetBundleUrlDatabase figures;
    figures.entries.push_back(
        {.AssetId = content::AssetIdentifier{"Figures/Badger", {}}.GetHashCode(), .Filename = "Badger"});
    figures.Initialize();
    game.Get<content::UrlDatabaseRegistry>().RegisterDatabase(figures);
    const auto badger =
        engine::Template::Read(engine::ReadOutline("object PetBadger\n    pet Badger", "PetBadger"), "PetBadger");
    InventoryItemMetaData item;
    const auto database = game.Get<content::IVistelAssetLoader>().LoadAsset<PetDatabase>();
    database->petDefinitions.push_back({.petType = "Badger", .petTemplate = *badger, .item = item});
    OnExit restore{[&] {
        database->petDefinitions.pop_back();
        engine::BundleRequest::SetFetch(nullptr);
    }};
    int times = 0;
    On came{game.Get<Prizes>().Came, [&] { ++times; }};
    game.Get<Prizes>().Find("Badger");
    game.Seconds(1);
    EXPECT_EQ(times, 1) << "who waits for it is told";
    const auto prize = game.Get<Prizes>().Find("Badger");
    ASSERT_TRUE(prize);
    EXPECT_TRUE(prize->model->Root().Get<engine::FigureRenderer>());
    EXPECT_EQ(game.Get<content::GameItemAssets>().GetPrerequisites("Pet|Badger").at(0)->identifier, "Figures/Badger");
}

TEST(PetInventoryTest, AnAnimalMayBeAnItemOfItsOwnKind) {
    TestGame game;
    game.Get<PetInventorySystem>();
    GiftSales sales(game.Get<GameItemsDistributor>(), game.Get<IShop>());  // its feature gives the animal itself
    sales.Tell({{"Rabbit", 1}}, "Gift");
    std::string told;
    On added{game.Get<PetInventory>().PetAdded, [&](const PetAddedParameters& pet) {
                 told +=
                     fmt::format("{} {} {} ", pet.PetType, *pet.ShopItemProduct, pet.PurchaseSessionId.value_or("-"));
             }};
    const std::vector<GameItem> bought{
        {"Pet", "Fox", 1}, {"Inventory", "Owl", 1}, {"Pet", "Fox", 1}, {"Pet", "Cow", 1}};
    game.Get<GameItemsDistributor>().GiveItems(bought, {.AnalyticsTag = "Zoo", .TransactionDataId = "7"});
    EXPECT_EQ(told, "Owl Zoo 7 Fox Zoo 7 ");
    EXPECT_FALSE(game.Get<PetInventory>().IsPetUnlocked("Rabbit"));
    told.clear();
    game.Get<InventoryService>().Add("Rabbit", 1, "UserSupport Gift");
    EXPECT_EQ(told, "Rabbit UserSupport  ") << "it has come with a letter";
}

TEST(PetInventoryTest, WhoHasAnAnimalIsPromisedAndGivenCoinsInItsPlace) {
    TestGame game;
    game.Get<PetInventorySystem>();
    game.Configure(R"({"ItemValues": {"Values": {"Fox": 500}}})");
    game.ShowMap();
    auto& items = game.Get<InventoryService>();
    for (const int coins : {0, 500, 1000}) {
        const bool isFirst = coins == 0;
        EXPECT_EQ(TooltipItems(items, {{"Fox", 1}}).at(0).sprite, isFirst ? "PetFox" : "Coin");
        const auto granted = game.Get<RewardGiver>().Grant({{"Fox", 1}}, "dayGift");
        EXPECT_EQ(granted->GetItems().at(0).ItemId, isFirst ? "Fox" : "Coin") << "what flies";
        EXPECT_EQ(items.Coins(), coins);
        EXPECT_EQ(items.GetAmount("Fox"), 1);
        Fiber show(game.Get<RewardGiver>().Show(granted, economy::DefaultGiftRewardData()));
        game.Seconds(2);
        const auto grids = engine::Scene::FindAll<RewardGrid>();
        ASSERT_EQ(grids.size(), 1u);
        EXPECT_EQ(grids[0]->GetSlotItems().at(0).Item.ItemId, isFirst ? "Fox" : "Coin") << "what he sees";
        game.Play("tap touch\nwait 4");
    }
    game.Get<GameItemsDistributor>().GiveItems({{"Pet", "Fox", 1}}, {});
    EXPECT_EQ(items.Coins(), 1500) << "also to who has paid elsewhere";
}

TEST(PetInventoryTest, AnAnimalFromAnotherDeviceIsToldOnce) {
    TestGame game;
    auto& inventory = game.Get<PetInventory>();
    auto& settings = game.Get<persistence::UserSettings>();
    std::string told;
    On added{inventory.PetAdded, [&](const PetAddedParameters& pet) {
                 told += fmt::format("{} {} ", pet.PetId, pet.ShopItemProduct.value_or("-"));
             }};
    inventory.Add("Fox", std::nullopt, std::nullopt);
    settings.GetSettings<PetInventoryPersistableState>()->MergeFromOther({{{"Rabbit0", "Rabbit"}, {"Fox0", "Fox"}}},
                                                                         nullptr);
    settings.SettingsSynced.Raise();
    settings.SettingsSynced.Raise();
    EXPECT_EQ(told, "Fox0 - Rabbit1 UserDataSync ");
}

}  // namespace features::pets
