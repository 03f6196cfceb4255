#include "game/map/spare/PropMarkers.h"

#include "engine/scene/Colliders.h"
#include "game/map/Definitions.h"
#include "game/map/MapTestTypes.h"
#include "game/map/Shapes.h"
#include "game/map/spare/OwnPictures.h"
#include "game/map/spare/TransformModifier.h"
#include "game/map/spare/UploadedAreas.h"

using namespace map;

TEST(PropMarkersTest, APartOfAPlaceStaysPaleAlsoWhenThatOpens) {
    TestMap world;
    Object& area = world.AddArea("Orchard", R"(object area +MapArea
    object Tree +MapProjectedImage
    object Ruin +AreaSectionLockComponent
        object Wall +MapProjectedImage tint=#808080
        object Moss active=false +MapProjectedImage)");
    world.Pass(0.1f);
    area.Get<MapArea>()->SetOpen(false);
    area.Get<MapArea>()->SetOpen(true);
    const auto brightness = [&](const char* name) {
        return area.FindBelow<AreaSectionLockComponent>()
            ->GetObject()
            .FindChild(name)
            ->Get<MapProjectedImage>()
            ->tint.g;
    };
    EXPECT_EQ(area.FindChild("Tree")->Get<MapProjectedImage>()->tint.g, 1);
    EXPECT_LT(brightness("Moss"), 0.8f);
    EXPECT_NEAR(brightness("Wall"), brightness("Moss") / 2, 0.01f);
}

TEST(PropMarkersTest, AMarkerHoldsItsBubble) {
    TestMap world;
    Object& mark = world.AddArea("Garden", R"(object Mark +MapPropMarkerWidget bubble=/words
    object words)");
    EXPECT_EQ(mark.Get<MapPropMarkerWidget>()->bubble.Get(), mark.FindChild("words"));
}

TEST(OwnPicturesTest, ThingsOfOneMaterialShowAPictureEach) {
    TestMap world;
    engine::Texture jar(1, 1), cup(1, 1);
    Object& shelf = world.AddArea("Shelf", "object Shelf\n    object cup +MeshRenderer");
    auto& renderer = *shelf.FindBelow<engine::MeshRenderer>();
    shelf.Add<RendererPropertyBlockSetter>().renderersProperties = {{renderer, jar}, {nullptr, jar}, {renderer, cup}};
    for (int i = 0; i < 2; ++i) {
        renderer.block.emplace().floats["_Alpha"] = 0.5f;
        shelf.SetActive(false);
        shelf.SetActive(true);
        EXPECT_EQ(renderer.block->textures["_MainTex"].Get(), &cup) << "the later one";
        EXPECT_TRUE(renderer.block->floats.empty());
    }
}

TEST(ShapesTest, AThingIsAsLargeAsWhatIsSeenOfItOrAsItsBox) {
    TestMap world;
    Object& cart = world.AddArea("Cart", "object Cart 5,0,0 +MeshRenderer");
    engine::Bounds bounds{{1, 1, 1}, {2, 2, 2}};  // of another thing
    EXPECT_FALSE(TryGetRendererBounds(cart, bounds));
    EXPECT_EQ(bounds.Size(), Vec3(0));
    Object& box = Object::Create("box", &cart);
    box.Add<BoundsHelperOverride>();
    box.Add<engine::BoxCollider>().size = {2, 4, 6};
    EXPECT_TRUE(TryGetRendererBounds(cart, bounds));
    EXPECT_EQ(bounds.min, Vec3(4, -2, -3));
}

TEST(TransformModifierTest, AThingStandsElsewhereWithAnotherLook) {
    TestMap world;
    Object& area = world.AddArea("Garden", R"(object area
    object Bench +MapObjectID +MapProp defaultVariationID=1 +TransformMapPropModifier targetProp=/Cat storedTransforms=[{"variationName":"Long","localPosition":[30,0,0],"localScale":[2,2,2]}]
        object Short +MapPropVariation id=1
        object Long +MapPropVariation id=2
        object High +MapPropVariation id=3
    object Cat 10,0,0 +MapObjectID +MapProp)");
    const auto place = [&] { return area.FindChild("Cat")->transform.LocalPosition().x; };
    EXPECT_EQ(place(), 10);
    world.Get<MapProp>("Bench").SetCurrentVariation(2);
    EXPECT_EQ(place(), 30);
    EXPECT_EQ(area.FindChild("Cat")->transform.LocalScale(), Vec3(2));

    auto& modifier = world.Get<TransformMapPropModifier>("Bench");
    area.FindChild("Cat")->transform.SetLocalPosition({50, 0, 0});
    modifier.UpdateVariation(*world.Get<MapProp>("Bench").GetVariation(3));
    area.FindChild("Cat")->transform.SetLocalPosition({70, 0, 0});
    modifier.RefreshVariations();
    for (auto& [look, x] : {std::pair(1, 70), {2, 30}, {3, 50}}) {
        world.Get<MapProp>("Bench").SetCurrentVariation(look);
        EXPECT_EQ(place(), x) << look;
    }
}

TEST(UploadedAreasTest, WhatTheWebLacksIsNamedUnlessItComesWithTheGame) {
    TestMap world;
    world.assets.Add<MapsSetup>().mapIDs = {"Main", "House", "Nowhere"};
    const auto add = [&](const std::string& map, const std::vector<std::string>& areas) {
        auto& database = world.assets.Add<MapAreaSceneDatabase>(content::NameOf<MapAreaSceneDatabase>(map));
        for (auto& name : areas)
            database.areaScenes.push_back({.areaName = name, .assetBundleId = {"Area" + name, {}}});
    };
    add("Main", {"Pond", "Gate", "Orchard"});
    add("House", {"Attic"});
    auto& local = SproutworkSetup::Get().streamingSettings.LocalAreas;
    local = {"Gate"};
    const auto missing = GetNonUploadedAreas(world.assets, [](auto& bundle) { return bundle.id == "AreaPond"; });
    local.clear();
    EXPECT_EQ(missing, (std::vector<std::string>{"AreaOrchard", "AreaAttic"}));
}
