#include "game/map/spare/PropMarkers.h"

#include "game/map/Definitions.h"
#include "game/map/MapTestTypes.h"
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

TEST(TransformModifierTest, AThingStandsElsewhereWithAnotherLook) {
    TestMap world;
    Object& area = world.AddArea("Garden", R"(object area
    object Bench +MapObjectID +MapProp defaultVariationID=1 +TransformMapPropModifier targetProp=/Cat storedTransforms=[{"variationName":"Long","localPosition":[30,0,0],"localScale":[2,2,2]}]
        object Short +MapPropVariation id=1
        object Long +MapPropVariation id=2
    object Cat 10,0,0 +MapObjectID +MapProp)");
    const auto place = [&] { return area.FindChild("Cat")->transform.LocalPosition().x; };
    EXPECT_EQ(place(), 10);
    world.Get<MapProp>("Bench").SetCurrentVariation(2);
    EXPECT_EQ(place(), 30);
    EXPECT_EQ(area.FindChild("Cat")->transform.LocalScale(), Vec3(2));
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
