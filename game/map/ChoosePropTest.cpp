#include "game/map/ChooseProp.h"

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "engine/scene/Colliders.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/analytics/Analytics.h"
#include "game/audio/InterfaceSounds.h"
#include "game/feature/testing/Heard.h"
#include "game/feature/testing/TestGame.h"
#include "game/home/HomeScreen.h"
#include "game/liveops/Placements.h"
#include "game/map/Lighting.h"
#include "game/map/MapCamera.h"

using namespace map;

namespace {

struct ChoosePropTest : testing::Test {
    // The middle of the screen shows a fountain, with a bench beside it that has only one look.
    void Enter() {
        constexpr auto text = R"(object Garden +MapArea atlas=Atlases/Main
    object Fountain 0,0,0 +MapObjectID +MapProp defaultVariationID=1
        object Coin +MapPropVariation id=1 icon=Coin +MapProjectedImage offset=[-35,45]
        object Chest +MapPropVariation id=2 icon=Chest +MapProjectedImage offset=[-35,45]
        object Life +MapPropVariation id=3 icon=Life theme=Autumn +MapProjectedImage offset=[-35,45]
    object Bench 200,0,200 +MapObjectID +MapProp defaultVariationID=1
        object Star +MapPropVariation id=1 icon=Star +MapProjectedImage offset=[-35,45]
    object Well -200,0,-200 +MapObjectID +MapProp defaultVariationID=0
        object Ruin +MapPropVariation id=0
        object Star +MapPropVariation id=1 icon=Star +MapProjectedImage offset=[-35,45]
    object Door -160,0,160 +MapObjectID +MapDoor mapID=House +MapProjectedImage sprite=Coin offset=[-35,45]
    object Hat 0,0,340 +MapObjectID +MapProp defaultVariationID=6
        object Star +MapPropVariation id=1 icon=Star +MapProjectedImage offset=[-35,45]
        object Life +MapPropVariation id=2 icon=Life +MapProjectedImage offset=[-35,45]
        object Coin +MapPropVariation id=3 icon=Coin +MapProjectedImage offset=[-35,45]
        object Chest +MapPropVariation id=4 icon=Chest +MapProjectedImage offset=[-35,45]
        object Star5 +MapPropVariation id=5 icon=Star +MapProjectedImage sprite=Star offset=[-35,45]
        object Life6 +MapPropVariation id=6 icon=Life +MapProjectedImage sprite=Life offset=[-35,45]
    object Rug 0,0,-340 +MapObjectID +MapProp defaultVariationID=1
        object Star +MapPropVariation id=1 icon=Star +MapProjectedImage zLayer=Flat offset=[-35,45]
        object Life +MapPropVariation id=2 icon=Life +MapProjectedImage zLayer=Flat offset=[-35,45]
    object Sofa 160,0,-160 +MapObjectID +MapProp defaultVariationID=0 isFree=true
        object Sheet +MapPropVariation id=0 +MapProjectedImage sprite=Coin offset=[-35,45]
        object Star +MapPropVariation id=1 icon=Star +MapProjectedImage offset=[-35,45]
        object Life +MapPropVariation id=2 icon=Life +MapProjectedImage offset=[-35,45]
    object Fence 2000,0,2000 +MapObjectID +MapProp defaultVariationID=1
        object Star +MapPropVariation id=1 icon=Star +MapProjectedImage offset=[-35,45]
        object Life +MapPropVariation id=2 icon=Life +MapProjectedImage offset=[-35,45]
        object Left +MapProjectedImage sprite=Coin offset=[-635,45]
        object Right +MapProjectedImage sprite=Coin offset=[565,45])";
        garden = engine::Template::Read(engine::ReadOutline(text, "Garden"), "Garden");
        game.ShowMap();
        auto& world = game.Get<Map>();
        world.AddArea(garden->Create());
        world.Camera.SwitchMap({"Main", {-9000, -9000, 18000, 18000}});
        world.Camera.SetPosition({0, 0, 0});
        game.Seconds(0.5f);
    }
    MapProp& Fountain() { return *game.Get<Map>().AreasService.GetMapComponent<MapProp>("Fountain"); }
    int Kept() { return game.Get<PropsModel>().GetPropSkin("Fountain"); }
    IChoosePropController& Chooser() { return *static_cast<IMapController&>(game.ShowMap()).GetChoosePropController(); }

    features::TestGame game;
    std::unique_ptr<engine::Template> garden;
};

}  // namespace

TEST_F(ChoosePropTest, WhoHoldsAPropMayChooseAndFindsItAgain) {
    Enter();
    game.Play("tap Fountain");
    game.Play("hold Bench");
    EXPECT_FALSE(game.View<ChoosePropView>());

    game.Play("hold Fountain");
    ASSERT_TRUE(game.View<ChoosePropView>());
    game.Play("tap 2");
    EXPECT_EQ(Fountain().CurrentVariationId(), 2) << "he sees what he would get";
    EXPECT_EQ(Kept(), -1);
    game.Play("tap build");
    game.Seconds(1);
    EXPECT_FALSE(game.View<ChoosePropView>());
    EXPECT_EQ(Kept(), 2);

    game.Away(60);
    Enter();
    EXPECT_EQ(Fountain().CurrentVariationId(), 2);
}

TEST_F(ChoosePropTest, NobodyGoesThroughADoorWhileHeChooses) {
    Enter();
    std::string entered;
    On opened{game.Get<Map>().DoorEntered, [&](auto& map) { entered = map; }};
    game.Play("hold Fountain\ntap Door");
    game.Seconds(1);
    EXPECT_FALSE(game.View<ChoosePropView>()) << "a tap elsewhere says no";
    EXPECT_EQ(entered, "");
    const audio::SoundService<audio::InterfaceSound> sounds(audio::Sounds::Find);
    const features::Heard knock("Button");
    game.Play("tap Door");
    EXPECT_EQ(entered, "House");
    game.Frames(2);
    EXPECT_TRUE(knock.Was());
}

TEST_F(ChoosePropTest, WhoHasLookedElsewhereSeesWhatHeChanges) {
    Enter();
    game.Play("hold Fountain");
    auto& camera = game.Get<Map>().Camera;
    const Vec2 fountain(ClientGameSetup::Get().FromWorld(Fountain().GetTransform().Position()));
    game.Play("drag 0.9 0.5 0.1 0.5\ndrag 0.9 0.5 0.1 0.5");
    ASSERT_FALSE(camera.View().Contains(fountain));
    game.Play("tap 2\nwait 1");
    EXPECT_TRUE(camera.View().Contains(fountain));
}

TEST_F(ChoosePropTest, WhoLooksAtOneEndOfALongThingStaysThere) {
    Enter();
    auto& camera = game.Get<Map>().Camera;
    camera.SetPosition({2000, 0, 2000});
    game.Seconds(0.5f);
    game.Play("hold Fence\nwait 1\ndrag 0.7 0.6 0.5 0.6\nwait 1");
    const float place = camera.View().x;
    game.Play("tap 2\nwait 1");
    EXPECT_EQ(game.Get<Map>().AreasService.GetMapComponent<MapProp>("Fence")->CurrentVariationId(), 2);
    EXPECT_NEAR(camera.View().x, place, 1);
}

TEST_F(ChoosePropTest, AFingerOnAButtonEndsWhatTheOtherOneHolds) {
    Enter();
    Object& button = Object::Create("Button", engine::Scene::Find("MainMapButtonsView(Clone)"));
    button.layer = button.Parent()->layer;
    button.transform.SetLocalPosition({0, -300, 0});
    button.Add<engine::BoxCollider>().size = {100, 100, 1};
    game.Play("touch 1 Fountain\nwait 0.4\ntouch 2 Button\nwait 1");
    EXPECT_FALSE(game.View<ChoosePropView>()) << "the level's window would open above it";
}

TEST_F(ChoosePropTest, WhatIsNotConfirmedIsNotKept) {
    Enter();
    game.Play("hold Fountain\ntap 2\ntap cancel");
    game.Seconds(1);
    EXPECT_EQ(Fountain().CurrentVariationId(), 1);
    const float zoom = game.Get<Map>().Camera.OrthoSize();
    game.Play("hold Fountain\ntap 2\nwait 1");
    EXPECT_LT(game.Get<Map>().Camera.OrthoSize(), zoom - 1);
    game.Kill();
    Enter();
    EXPECT_FLOAT_EQ(game.Get<Map>().Camera.OrthoSize(), zoom) << "he had not come nearer himself";
    EXPECT_EQ(Fountain().CurrentVariationId(), 1);
    EXPECT_EQ(Kept(), -1);
}

TEST_F(ChoosePropTest, WhoSaysNoSeesWhatHisOtherPhoneHasChosenMeanwhile) {
    Enter();
    game.Play("hold Fountain\ntap 2");
    auto& props = game.Get<PropsModel>();
    props.NotifyPropStateChanged();
    EXPECT_EQ(Fountain().CurrentVariationId(), 2) << "nothing is new, and he still looks at it";
    props.SetPropSkinNoSave("Fountain", 3);
    for (int times = 0; times < 2; ++times) {
        props.NotifyPropStateChanged();
        EXPECT_EQ(Fountain().CurrentVariationId(), 3);
    }
    game.Play("tap cancel\nwait 1");
    EXPECT_EQ(Fountain().CurrentVariationId(), 3);
}

TEST_F(ChoosePropTest, WhatLiesOnTheGroundIsSeenAsNearAsAnythingElse) {
    Enter();
    const float zoom = game.Get<Map>().Camera.OrthoSize();
    game.Play("hold Rug\nwait 1");
    ASSERT_TRUE(game.View<ChoosePropView>());
    EXPECT_LT(game.Get<Map>().Camera.OrthoSize(), zoom - 1);
}

TEST_F(ChoosePropTest, AfterHisChoiceItIsAsLateAsBeforeUnlessHeHasSleptOverIt) {
    Enter();
    for (const int hours : {0, 24}) {
        MapLighting::SetDarkness(1);
        game.Play("hold Fountain\nwait 1");
        EXPECT_EQ(MapLighting::Darkness(), 0);
        engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + hours * 3'600'000);
        game.Play("tap cancel\nwait 1");
        EXPECT_EQ(MapLighting::Darkness(), hours == 0 ? 1 : 0);
    }
}

// As by a link, or somebody who logs in.
TEST_F(ChoosePropTest, WhoIsCalledAwayWhileHeChoosesKeepsWhatHeHad) {
    Enter();
    const float zoom = game.Get<Map>().Camera.OrthoSize();
    game.Play("hold Fountain\ntap 2");
    Fiber comesBack(game.Get<foundation::FullScreenManager>().ChangeToSameScreen());
    game.Seconds(2);
    EXPECT_FALSE(game.View<ChoosePropView>());
    EXPECT_NEAR(game.Get<Map>().Camera.OrthoSize(), zoom, 1);
    EXPECT_EQ(Kept(), -1);
}

// The map does not hear any more that he lets go.
TEST_F(ChoosePropTest, AStoryThatBeginsUnderHisFingerEndsWhatHeWasDoing) {
    Enter();
    auto& world = game.Get<Map>();
    for (const Vec3 place : {Vec3(0), Vec3(160, 0, -160)}) {  // the fountain, and the sofa that one tap builds
        world.Camera.SetPosition(place);
        game.Seconds(0.5f);
        engine::Input::PointerDown(0, engine::Device::ScreenSize() / 2.f);
        game.Seconds(0.1f);
        ASSERT_TRUE(world.ClickableManager.FindTopClickableAtLocation(engine::Device::ScreenSize() / 2.f));
        world.SetInteractionEnabled(false);
        engine::Input::PointerUp(0, engine::Device::ScreenSize() / 2.f);
        game.Seconds(2);
        EXPECT_FALSE(game.View<ChoosePropView>());
        world.SetInteractionEnabled(true);
        game.Seconds(1);
        EXPECT_FALSE(game.View<ChoosePropView>());

        engine::Input::PointerDown(0, engine::Device::ScreenSize() / 2.f);
        game.Seconds(0.1f);
        engine::Input::PointerUp(0, engine::Device::ScreenSize() / 2.f, true);
        game.Seconds(1);
        EXPECT_FALSE(game.View<ChoosePropView>()) << "somebody calls him";
    }
}

TEST_F(ChoosePropTest, WhatShinesTakesNoTaps) {
    Enter();
    auto& taps = game.Get<Map>().ClickableManager;
    auto& picture = Fountain().CurrentVariation()->GetObject();
    for (const int layer : {Map::Layer, MapLightingSetup::LightingLayer, MapLightingSetup::LightingAdditiveLayer}) {
        picture.layer = layer;
        MapLighting::SetDarkness(1);
        game.Seconds(0.1f);
        EXPECT_EQ(taps.FindTopClickableAtLocation(engine::Device::ScreenSize() / 2.f) != nullptr, layer == Map::Layer);
    }
    MapLighting::SetDarkness(0);
}

TEST_F(ChoosePropTest, WhoHasMadeWayForAThingTakesNoTaps) {
    Enter();
    auto& world = game.Get<Map>();
    const auto people = engine::Template::Read(
        engine::ReadOutline("object People\n    object Pemmet 10,0,-10 +MapObjectID +MapResident", "People"), "People");
    world.AddArea(people->Create());
    game.Seconds(0.5f);
    const auto* seen = world.ClickableManager.FindTopClickableAtLocation(engine::Device::ScreenSize() / 2.f);
    ASSERT_TRUE(seen);
    ASSERT_EQ(IdOf(*seen), "Pemmet");
    Fiber choice(Chooser().ChooseProp({.prop = Fountain()}));
    game.Seconds(1);
    ASSERT_TRUE(game.View<ChoosePropView>());
    game.Play("tap Fountain\nwait 0.5");
    EXPECT_TRUE(game.View<ChoosePropView>()) << "he has touched the fountain";
}

TEST_F(ChoosePropTest, WhatNoTaskBuildsHeBuildsWithATap) {
    Enter();
    game.Play("tap Sofa\nuntil ChoosePropView\ntap 2\ntap build");
    game.Seconds(2);
    EXPECT_EQ(game.Get<PropsModel>().GetPropSkin("Sofa"), 2);
    game.Play("tap Sofa\nwait 0.3");
    EXPECT_FALSE(game.View<ChoosePropView>()) << "from now on he holds it, as any other thing";
}

TEST_F(ChoosePropTest, WhoTurnsToAnotherThingPointsAtALookBeforeHeBuildsIt) {
    Enter();
    game.Play("hold Fountain\ntap 2");
    ASSERT_TRUE(game.View<ChoosePropView>());
    EXPECT_TRUE(game.View<ChoosePropView>()->confirmButton->IsActive());
    game.Play("tap Sofa");
    EXPECT_FALSE(game.View<ChoosePropView>()->confirmButton->IsActive()) << "it still lies under its sheet";
    game.Play("tap 1\ntap build");
    game.Seconds(2);
    EXPECT_EQ(game.Get<PropsModel>().GetPropSkin("Sofa"), 1);
    EXPECT_EQ(Kept(), -1);
}

TEST_F(ChoosePropTest, MoreCardsThanFitAreScrolled) {
    Enter();
    ChoosePropFlow* flow = nullptr;
    auto& chooser = static_cast<ChoosePropController&>(Chooser());
    On begun{chooser.OnChoosePropFlowCreated, [&](ChoosePropFlow& one) { flow = &one; }};
    game.Play("hold Hat");
    ASSERT_TRUE(game.View<ChoosePropView>());
    auto isSeen = [&](const char* card) {
        auto* found = game.View<ChoosePropView>()->scrollContainer->ScrollRoot->FindChild(card);
        return found && found->IsActive();
    };
    EXPECT_TRUE(isSeen("6")) << "what it looks like now";
    EXPECT_FALSE(isSeen("1"));
    flow->SelectVariation(2);
    game.Seconds(0.5f);
    EXPECT_TRUE(isSeen("2")) << "also if he did not point at it himself";
    flow->SelectVariation(6);
    game.Seconds(0.5f);
    game.Play("drag 0.2 0.2 0.9 0.2\ndrag 0.2 0.2 0.9 0.2\nwait 1\ntap 1\ntap build");
    game.Seconds(1);
    EXPECT_EQ(game.Get<PropsModel>().GetPropSkin("Hat"), 1);
}

TEST_F(ChoosePropTest, ATaskAsksAndMayOfferMore) {
    Enter();
    auto& chooser = Chooser();
    std::string heard;
    On chosen{chooser.OnPropSelected, [&](const PropSelectedInfo& info) {
                  heard += fmt::format("{} {} {} ", info.FirstPick, info.ConfirmedChoice, info.ContextId);
              }};
    Fiber task;
    task.Start(chooser.ChooseProp(
        {.prop = Fountain(), .isForced = true, .contextId = "Task", .accepts = [](const MapPropVariation& one) {
             return one.theme == "Autumn";
         }}));
    game.Seconds(1);
    ASSERT_TRUE(game.View<ChoosePropView>());
    EXPECT_FALSE(game.View<ChoosePropView>()->confirmButton->IsActive()) << "he has not chosen yet";
    game.Play("tap 0.5 0.6\ntap 3");
    ASSERT_TRUE(game.View<ChoosePropView>()) << "he can't say no";
    EXPECT_FALSE(game.View<ChoosePropView>()->confirmButton->IsActive()) << "it is offered, but not his";
    game.Get<PropsModel>().UnlockVariation("Fountain", 3);
    game.Play("tap 1\ntap 3\ntap build");
    game.Seconds(2);
    EXPECT_TRUE(task.IsTerminated());
    EXPECT_EQ(heard, "true true Task ");
    EXPECT_EQ(Kept(), 3);

    game.Get<PropsModel>().ClearAll();
    task.Start(chooser.ChooseProp({.propId = "Nowhere"}));
    game.Seconds(0.1f);
    EXPECT_TRUE(task.IsTerminated());
}

TEST_F(ChoosePropTest, WhoIsAskedAlreadyIsNotAskedTwice) {
    Enter();
    Fiber task(Chooser().ChooseProp({.prop = Fountain(), .isForced = true}));
    game.Seconds(1);
    for (auto touch : {"hold Fountain", "tap Sofa"}) {
        game.Play(fmt::format("{}\nwait 1", touch));
        EXPECT_FALSE(Chooser().IsPlayerChoosing()) << touch;
    }
}

TEST_F(ChoosePropTest, EachChoiceIsToldAlsoOfAThingThatShowsNoLookOfItsOwn) {
    Enter();
    const auto told = [&](bool confirms) {
        Fiber choice(Chooser().ChooseProp({.prop = Fountain()}));
        game.Seconds(1);
        if (confirms) game.Play("tap 2");
        game.Play(confirms ? "tap build" : "key escape");
        game.Seconds(2);
        const auto& event = *game.Get<analytics::Analytics>().Last("propChosen");
        return event["PropVariation"].Text() + event["ConfirmedChoice"].Write();
    };
    EXPECT_EQ(told(true), "FountainChesttrue");
    Fountain().SetCurrentVariation(nullptr);
    for (auto& look : Fountain().Variations()) look->GetObject().SetActive(true);
    EXPECT_EQ(told(false), "Fountainfalse");
}

TEST_F(ChoosePropTest, WhatATaskHasPaidForIsBuiltWhateverElseHeChooses) {
    Enter();
    auto& map = game.Get<Map>();
    auto& well = *map.AreasService.GetMapComponent<MapProp>("Well");
    Fiber task(Chooser().ChooseProp({.prop = well, .isForced = true, .contextId = "Task"}));
    game.Seconds(1);
    game.Play("tap Fountain\ntap 2\ntap build");
    game.Seconds(2);
    EXPECT_TRUE(task.IsTerminated());
    EXPECT_EQ(Kept(), 2);
    EXPECT_EQ(game.Get<PropsModel>().GetPropSkin("Well"), 1);
    EXPECT_TRUE(well.IsBuilt());
}

// He drags the map far away, and the phone needs room for what he sees there.
TEST_F(ChoosePropTest, WhatATaskHasPaidForIsBuiltAlsoIfItsPlaceHadToGo) {
    Enter();
    auto& world = game.Get<Map>();
    Fiber task(Chooser().ChooseProp({.prop = world.AreasService.GetMapComponent<MapProp>("Sofa"), .isForced = true}));
    game.Seconds(1);
    auto* area = world.AreasService.GetArea("Garden");
    ASSERT_TRUE(area);
    world.RemoveArea(*area);
    area->DestroyNow();
    game.Seconds(2);
    EXPECT_TRUE(task.IsTerminated());
    EXPECT_FALSE(game.View<ChoosePropView>());
    EXPECT_EQ(game.Get<PropsModel>().GetPropSkin("Sofa"), 1);
}

// It has begun before, and waits for the service.
TEST_F(ChoosePropTest, AWindowThatIsOnItsWayComesUpOnceHeHasChosen) {
    bool isShown = false;
    const liveops::NoBreakPopUp popUp{game.Get<liveops::Placements>(), "Late",
                                      [&](this auto, liveops::PlacementViewMediator&) -> Routine<> {
                                          co_await foundation::Wait{1};
                                          isShown = true;
                                      }};
    Enter();
    game.Play("hold Fountain");
    game.Seconds(3);
    ASSERT_TRUE(game.View<ChoosePropView>());
    EXPECT_FALSE(isShown);
    game.Play("tap cancel");
    game.Seconds(2);
    EXPECT_TRUE(isShown);
}
