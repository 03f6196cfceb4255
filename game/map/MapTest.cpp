#include "engine/base/Clock.h"
#include "engine/base/DateTime.h"
#include "engine/device/Phone.h"
#include "game/map/AnimationPersistence.h"
#include "game/map/MapTestTypes.h"
#include "game/map/Pictures.h"
#include "game/map/spare/LookParts.h"
#include "game/map/spare/Themes.h"
#include "game/ui/Sprite.h"

using namespace map;

namespace {

constexpr auto garden = R"(object area
    object Fountain +MapObjectID +MapProp defaultVariationID=1
        object Stone +MapPropVariation id=1 icon=Stone
        object Can +MapPropVariation id=2 icon=Can objects=["Lilies"]
        object Well +MapPropVariation id=3 theme=Autumn icon=Well
        object Ruin +MapPropVariation id=4
        object Lilies
        object Base
    object Bench +MapObjectID)";

std::string Shown(const MapProp& prop) {
    std::string names;
    for (auto& child : prop.GetObject().Children())
        if (child->IsActive()) names += (names.empty() ? "" : " ") + child->name;
    return names;
}

}  // namespace

TEST(MapTest, ObjectsAreFoundByTheirIds) {
    TestMap world;
    auto& areas = world.map.AreasService;
    EXPECT_EQ(areas.GetMapComponent<MapObjectID>("Bench"), nullptr);
    Object& first = world.AddArea("Garden", garden);
    auto* bench = areas.GetMapComponent<MapObjectID>("Bench");
    ASSERT_TRUE(bench);
    EXPECT_EQ(bench->OwnerMap, &world.map);
    EXPECT_EQ(areas.GetMapComponent<MapProp>("Bench"), nullptr);
    EXPECT_EQ(areas.GetMapComponent<MapObjectID>(""), nullptr);

    Object& second = world.AddArea("Orchard", "object area\n    object Bench +MapObjectID");
    EXPECT_EQ(areas.GetMapComponent<MapObjectID>("Bench"), bench) << "who was there first";
    world.map.RemoveArea(first);
    EXPECT_EQ(areas.GetMapComponent<MapObjectID>("Bench"), second.FindBelow<MapObjectID>());
}

TEST(MapTest, TheGroundIsAskedForAgainOnceThereIsANetwork) {
    TestMap world;
    auto& line = engine::Phone::Get().reachability;
    OnExit restore{[&, before = line] { line = before; }};
    line = 0;
    MapLoader loader{world.map, world.assets, world.bundles};
    Fiber loading(loader.LoadMap("Moon"), FiberBucket::Update);
    world.Pass(60);
    EXPECT_EQ(world.bundles.downloads, 1);
    line = 2;
    world.Pass(6);
    EXPECT_EQ(world.bundles.downloads, 2);
}

TEST(MapTest, APropShowsWhatThePlayerHasChosen) {
    TestMap world;
    world.AddArea("Garden", garden);
    auto& fountain = world.Get<MapProp>("Fountain");
    int changes = 0;
    On changed{fountain.VariationChanged, [&] { ++changes; }};
    EXPECT_EQ(Shown(fountain), "Stone Base");
    EXPECT_TRUE(fountain.SetCurrentVariation(2));
    EXPECT_EQ(Shown(fountain), "Can Lilies Base");
    EXPECT_TRUE(fountain.SetCurrentVariation(2));
    EXPECT_FALSE(fountain.SetCurrentVariation(9));
    EXPECT_EQ(changes, 1);

    auto offered = [&] {
        std::string names;
        for (auto* one : fountain.GetAllSelectableVariations(world.props)) names += one->Name() + " ";
        return names;
    };
    EXPECT_EQ(offered(), "Stone Can ");
    world.props.UnlockVariation("Fountain", 3);
    EXPECT_EQ(offered(), "Stone Can Well ");

    world.props.SetPropSkin("Fountain", 3);
    world.AddArea("Again", "object area\n    object Other id=Other +MapObjectID +MapProp");
    EXPECT_FALSE(world.Get<MapProp>("Other").GetObject().IsActive()) << "it has no look";
    world.props.NotifyPropStateChanged();
    EXPECT_EQ(Shown(fountain), "Well Base");
    world.props.SetPropSkin("Fountain", 77);  // of a version that is not here any more
    world.props.NotifyPropStateChanged();
    EXPECT_EQ(Shown(fountain), "Stone Base");
}

TEST(MapTest, AThingWhoseLooksComeWithTwoPlacesShowsOneOfThem) {
    TestMap world;
    world.AddArea("Garden", R"(object area
    object Fountain +MapObjectID +MapProp defaultVariationID=1
        object Stone +MapPropVariation id=1 icon=Stone)");
    world.AddArea("Feast", R"(object area
    object Fountain 50,0,0 +MapObjectID +MapProp
        object Ice +MapPropVariation id=2 icon=Ice)");
    const auto& fountain = world.Get<MapProp>("Fountain");
    EXPECT_EQ(Shown(fountain), "Stone");
    world.props.SetPropSkin("Fountain", 2);
    world.props.NotifyPropStateChanged();
    EXPECT_EQ(Shown(fountain), "Ice");
    EXPECT_EQ(fountain.GetObject().FindChild("Ice")->transform.Position(), Vec3(50, 0, 0)) << "where its place has it";
    const Object& again = world.AddArea("Frost", R"(object area
    object Fountain +MapObjectID +MapProp
        object Snow +MapPropVariation id=3 icon=Snow)");
    EXPECT_TRUE(again.FindBelow<MapProp>(engine::Inactive::Include)->GetObject().IsActive()) << "with what lies on it";
}

TEST(MapTest, WhatIsHiddenForWantOfALookComesWithTheFirstOne) {
    TestMap world;
    world.AddArea("Garden", R"(object area
    object Swing +MapObjectID +MapProp defaultVariationID=0
        object Wood +MapPropVariation id=1 icon=Wood)");
    const auto& swing = world.Get<MapProp>("Swing").GetObject();
    EXPECT_FALSE(swing.IsActive());
    world.props.SetPropSkin("Swing", 1);
    world.props.NotifyPropStateChanged();
    EXPECT_TRUE(swing.IsActive());
}

// After a start the story sets the map up before its places are there, and a place may go for want of memory.
TEST(MapTest, WhatTheStoryHasSwitchedOnIsThereWheneverItsPlaceComes) {
    TestMap world;
    const auto come = [&] {
        return Handle<Object>(world.AddArea("Gate", R"(object area
    object Frost +MapObjectID +MapDisablable disableByDefault=true)"));
    };
    const auto isThere = [&] {
        world.Pass(0.1f);
        return world.Get<MapDisablable>("Frost").GetObject().IsActive();
    };
    world.map.Switch("Frost", true);
    auto area = come();
    EXPECT_TRUE(isThere());
    world.map.RemoveArea(*area);
    area->DestroyNow();
    area = come();
    EXPECT_TRUE(isThere());
    world.map.Switch("Frost", false);
    EXPECT_FALSE(isThere());
}

TEST(MapTest, LooksAreFoundByTheirThemes) {
    TestMap world;
    world.AddArea("Garden", garden);
    const auto& fountain = world.Get<MapProp>("Fountain");
    EXPECT_TRUE(ContainsAllThemes(fountain, {"", "Autumn"}));
    EXPECT_FALSE(ContainsAllThemes(fountain, {"Autumn", "Winter"}));
    EXPECT_EQ(GetFirstPropVariationMatchingTheme(fountain, "Autumn")->Name(), "Well");
    EXPECT_TRUE(IsVariationPickable(fountain, 3) && !IsVariationPickable(fountain, 4));
    EXPECT_EQ(GetNextVariationId(fountain), 5);
}

TEST(MapTest, WhatBelongsToLooksIsFoundOnceEach) {
    TestMap world;
    world.AddArea("Garden", R"(object area
    object Fountain +MapObjectID +MapProp
        object Stone +MapPropVariation id=1 objects=[Lilies] +MapProjectedImage
        object Moss +MapPropVariation id=2 objects=[Lilies]
        object Can +MapPropVariation id=2 icon=Can +MapProjectedImage
        object Lilies
            object leaf +MapProjectedImage
        object Base +MapProjectedImage)");
    const auto& fountain = world.Get<MapProp>("Fountain");
    EXPECT_EQ(FindInAllLooks<MapProjectedImage>(fountain).size(), 3u);
    EXPECT_EQ(FindInLook<MapProjectedImage>(fountain, *fountain.GetVariation(2)).size(), 1u);
    EXPECT_TRUE(IsVariationPickable(fountain, 2)) << "the second of this id";
}

// Either place may go for want of memory, and come back.
TEST(MapTest, AThingInTwoPlacesHasThePicturesOfBoth) {
    TestMap world;
    std::map<std::string, ui::UIAtlas> atlases;
    const auto add = [&](const std::string& name, int id) {
        atlases[name].sprites = {{.name = name, .outer = {0, 0, 10, 10}}};
        Object& area = world.AddArea(name, fmt::format(R"(object area +MapArea
    object Swing +MapObjectID +MapProp
        object {} +MapPropVariation id={} +MapProjectedImage)",
                                                       name, id));
        area.Get<MapArea>()->atlas = atlases[name];
        return Handle<Object>(area);
    };
    const auto remove = [&](Handle<Object> area) {
        world.map.RemoveArea(*area);
        area->DestroyNow();
    };
    const auto seen = [&] {
        std::string names;
        for (auto* one :
             world.Get<MapProp>("Swing").GetObject().FindAllBelow<MapProjectedImage>(engine::Inactive::Include))
            if (one->PicturePlace().width > 0) names += one->SpriteName() + " ";
        return names;
    };
    auto pond = add("Pond", 1);
    add("Woods", 2);
    EXPECT_EQ(seen(), "Pond Woods ");
    remove(pond);
    EXPECT_EQ(seen(), "Woods ");
    pond = add("Pond", 1);
    EXPECT_EQ(seen(), "Woods Pond ");
    remove(pond);
    EXPECT_EQ(seen(), "Woods ");
}

TEST(MapTest, ThePlayersChoicesMeetThoseFromAnotherDevice) {
    using engine::DateTime;
    const DateTime nine(2026, 5, 7, 9), ten(2026, 5, 7, 10);
    struct Case {
        std::optional<DateTime> theirs, ours;
        bool hasOurs = true;
        int expected;
    };
    for (auto& [theirs, ours, hasOurs, expected] : std::vector<Case>{{ten, ten, true, 5},
                                                                     {nine, ten, true, 3},
                                                                     {ten, nine, true, 5},
                                                                     {{}, {}, true, 5},
                                                                     {ten, {}, true, 5},
                                                                     {{}, ten, true, 3},
                                                                     {{}, ten, false, 5}}) {
        PropsPersistableState local, incoming;
        if (hasOurs) local.PropSkins["F"] = 3;
        if (ours) local.PropChangeTimestamps["F"] = *ours;
        incoming.PropSkins["F"] = 5;
        if (theirs) incoming.PropChangeTimestamps["F"] = *theirs;
        local.PropStates["F"].UnlockedVariations = {2, 4};
        incoming.PropStates["F"].UnlockedVariations = {4, 7, 1};
        local.MergeFromOther(incoming, nullptr);
        EXPECT_EQ(local.PropSkins["F"], expected);
        EXPECT_EQ(local.PropStates["F"].UnlockedVariations, (std::vector{2, 4, 7, 1}));
    }
}

TEST(MapTest, TheNextChoiceIsTheLaterOneAlsoWhenTheClockHasBeenSetBack) {
    TestMap world;
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 30ll * 86'400'000);
    world.props.SetPropSkin("F", 3);
    auto& saved = *world.settings.GetSettings<PropsPersistableState>();
    const PropsPersistableState otherPhone = saved;
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() - 30ll * 86'400'000);
    world.props.SetPropSkin("F", 5);
    saved.MergeFromOther(otherPhone, nullptr);
    EXPECT_EQ(world.props.GetPropSkin("F"), 5);
}

TEST(MapTest, WhatTheStoryHasLastToldAThingItPlaysAgain) {
    TestMap world;
    MapAnimationPersistence kept{{}, {world.storage, world.map}};
    const auto add = [&](const char* outline) { return Handle<Object>(world.AddArea("Hill", outline)); };
    const auto remove = [&](Handle<Object> area) {
        world.map.RemoveArea(*area);
        area->DestroyNow();
    };
    const auto played = [&](const char* id) {
        return world.Get<MapAnimationPlayer>(id).GetCurrentPlayingAnimationId();
    };
    constexpr auto hill = R"(object area
    object Windsock +MapObjectID +MapAnimationPersistable
    object Swing +MapObjectID +MapAnimationPersistable)";
    auto area = add(hill);
    EXPECT_EQ(played("Windsock"), "");
    Fiber told(world.Get<MapAnimationPlayer>("Windsock").PlayAnimation("West"));
    kept.Save();
    remove(area);
    area = add("object area\n    object Wheel +MapObjectID +MapAnimationPersistable");
    kept.Save();  // on another map
    remove(area);
    area = add(hill);
    EXPECT_EQ(played("Windsock"), "West");
    EXPECT_EQ(played("Swing"), "");
    remove(area);
    area = add("object area\n    object Windsock active=false +MapObjectID +MapAnimationPersistable");
    kept.Save();  // before it has been seen
    remove(area);
    area = add(hill);
    EXPECT_EQ(played("Windsock"), "West");

    remove(area);
    world.storage.Unsigned("VistelMap", "MapAnimationPrefsState")->Save(R"({"sma": 3)");
    add(hill);
    EXPECT_EQ(played("Windsock"), "");
}
