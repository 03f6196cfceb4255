#include "game/foundation/LogTestTypes.h"
#include "game/map/AnimationTemplates.h"
#include "game/map/MapTestTypes.h"
#include "game/map/Residents.h"
#include "game/map/spare/AnimationCategories.h"

using namespace map;
using engine::Clip;
using engine::ClipPlayer;
using engine::Wrap;

namespace {

struct FiguresTest : testing::Test {
    FiguresTest() {
        world.AddArea("People", R"(object area
    object Pemmet +MapObjectID +MapMoveable movementSpeed=10 +Map3DModel TemplateCharacter=Nobody +MapResident
    object Odrin 100,0,0 +MapObjectID +MapMoveable movementSpeed=10 +Map3DModel TemplateCharacter=Nobody
    object Bench 0,0,200 +MapIdlepoint IdlePointTag="Belinda Pemmet" IdlePointActions=[Sit])");
    }
    MapMoveable& pemmet() { return world.Get<MapMoveable>("Pemmet"); }
    TestMap world;
};

}  // namespace

TEST_F(FiguresTest, WhoWalksMovesHisLegsAndRestsAsHeArrives) {
    ClipPlayer& player = engine::Object::Create("Figure").Add<ClipPlayer>();
    std::vector<std::unique_ptr<Clip>> clips;
    for (auto [name, wrap] :
         {std::pair("Walk", Wrap::Loop), {"Idle", Wrap::Loop}, {"Wave", Wrap::Once}, {"Jump", Wrap::Loop}}) {
        auto& clip = clips.emplace_back(std::make_unique<Clip>());
        clip->length = 2;
        clip->wrap = wrap;
        player.AddClip(clip.get(), name);
    }
    const std::string walk = "Walk", idle = "Idle";
    const float walkSpeed = 1.5f;
    MoveableAnimationController controller({walk, idle, walkSpeed});
    auto& odrin = world.Get<MapMoveable>("Odrin");
    odrin.GetObject().SetActive(true);
    controller.InitializeMapMoveable(odrin);

    odrin.SetOut({110, 0, 0}, {1, 0, 0});
    controller.InitializeAnimation(&player);  // comes while he is on his way
    EXPECT_TRUE(player.IsPlaying("Walk"));
    EXPECT_EQ(player.Find("Walk")->speed, walkSpeed);
    world.Pass(0.7f);
    EXPECT_EQ(controller.CurrentAnimation(), "Walk");
    world.Pass(0.2f);
    EXPECT_TRUE(odrin.IsMoving());
    EXPECT_EQ(controller.CurrentAnimation(), "Idle");

    controller.PlayAnimation("Wave", "Idle");
    world.Pass(1.7f);
    EXPECT_TRUE(player.IsPlaying("Wave"));
    EXPECT_EQ(controller.CurrentAnimation(), "Wave");
    world.Pass(0.2f);
    EXPECT_EQ(controller.CurrentAnimation(), "Idle");
    for (const int rounds : {1, 2, -1}) {
        controller.PlayAnimation("Jump", "Idle", false, rounds);
        world.Pass(1.7f + 2 * static_cast<float>(std::abs(rounds) - 1));
        EXPECT_EQ(controller.CurrentAnimation(), "Jump");
        world.Pass(0.2f);
        EXPECT_EQ(controller.CurrentAnimation(), rounds > 0 ? "Idle" : "Jump") << rounds;
    }
    controller.StopAnimation();
    controller.PlayAnimation("Somersault");
    EXPECT_EQ(controller.CurrentAnimation(), "Idle") << "what he can't do changes nothing";
    controller.InitializeAnimation(nullptr);
    controller.PlayAnimation("Somersault");
    const foundation::LogLines log;
    controller.InitializeAnimation(&player);
    EXPECT_TRUE(player.IsPlaying("Idle")) << "nor does it if he was not there yet";
    EXPECT_TRUE(log.Text().contains("Somersault was not found for: Figure"));
}

TEST_F(FiguresTest, WhatACharacterPlaysIsListedInItsGroups) {
    auto& odrin = world.Get<Map3DModel>("Odrin");
    EXPECT_EQ(DescribeAnimations(odrin), odrin.GetAvailableAnimations()) << "there are none";
    auto& groups = engine::Object::Create("Figure", &odrin.GetObject()).Add<AnimationsCategorizer>();
    EXPECT_EQ(DescribeAnimations(odrin), std::vector<std::string>{"Animation categorizer is empty"});
    Clip wave, jump;
    wave.name = "Wave";
    jump.name = "Jump";
    groups.clipsByCategories = {{"Greetings", {&wave, nullptr}}, {"", {&jump}}};
    EXPECT_EQ(DescribeAnimations(odrin), (std::vector<std::string>{"Greetings/Wave", "Jump"}));
}

TEST_F(FiguresTest, WhoStaysInHisPlaceIsIdleToo) {
    world.AddArea("Field", R"(object area
    object Scarecrow +MapObjectID +Map3DModel TemplateCharacter=Nobody)");
    EXPECT_EQ(world.Get<Map3DModel>("Scarecrow").CurrentAnimation(), "Idle");
}

TEST_F(FiguresTest, WhatBelongsToAnAnimationIsThereWhileItPlays) {
    engine::Object& odrin = world.Get<MapMoveable>("Odrin").GetObject();
    auto& figure = odrin.Add<engine::FigureRenderer>();
    ClipPlayer& player = odrin.Add<ClipPlayer>();
    Clip water, idle, fall;
    water.length = idle.length = fall.length = 4;
    fall.tracks = {{.field = "scale.x", .curve = engine::Curve::Linear(0, 10, 4, 14)}};
    player.AddClip(&idle, "Idle");
    player.AddClip(&water, "Water");
    const auto drops = engine::Template::Read(engine::ReadOutline("object Drops", "Drops"), "Drops");
    drops->Root().Add<engine::ClipPlayer>().clips = {{"Fall", &fall}};  // they play it by themselves
    const auto feathers = engine::Template::Read(engine::ReadOutline("object Feathers", "Feathers"), "Feathers");
    odrin.Add<AnimationTemplateSpawner>().spawnInfos = {
        {.animation = "Water", .spawned = drops.get(), .templateAnimation = "Fall"},
        {.animation = "Water", .spawned = feathers.get(), .bone = "Wing"}};
    odrin.SetActive(true);
    auto areThere = [&] { return odrin.FindChild("Drops(Clone)") != nullptr; };

    world.Pass(0.1f);
    EXPECT_FALSE(areThere());
    player.CrossFade("Water", 1);
    world.Pass(0.4f);
    EXPECT_FALSE(areThere());
    for (int i = 0; i < 18 && !areThere(); ++i) world.Pass(1 / 60.f);
    ASSERT_TRUE(areThere());
    EXPECT_NEAR(odrin.FindChild("Drops(Clone)")->transform.LocalScale().x, 10.5f, 0.1f)
        << "in step from its first picture on";
    EXPECT_FALSE(odrin.FindChild("Feathers(Clone)")) << "he has no wings";
    for (const float opacity : {0, 1}) {
        figure.tint.a = opacity;
        world.Pass(0.1f);
        EXPECT_EQ(areThere(), opacity > 0) << "he has no part in what the story plays";
    }
    player.Play("Idle");
    world.Pass(0.1f);
    EXPECT_FALSE(areThere());
}

TEST_F(FiguresTest, WhoHasNoPartInTheStoryDoesNotFlashUpAsTheMapComesBack) {
    world.AddArea("Guests", "object area\n    object Tomas +MapObjectID +Map3DModel");
    auto& tomas = world.Get<Map3DModel>("Tomas");
    for (const bool isOffstage : {true, false}) {
        tomas.isOffstage = isOffstage;
        tomas.GetObject().SetActive(false);
        tomas.GetObject().SetActive(true);
        ASSERT_TRUE(tomas.Figure());
        EXPECT_EQ(tomas.Figure()->tint.a, isOffstage ? 0 : 1);
    }
}

TEST_F(FiguresTest, OnlyResidentsAreThereByThemselves) {
    EXPECT_TRUE(pemmet().GetObject().IsActive());
    EXPECT_FALSE(world.Get<MapMoveable>("Odrin").GetObject().IsActive());
}

TEST_F(FiguresTest, ResidentsGoAboutTheirDayWhileNoStoryNeedsThem) {
    world.Pass(10);
    EXPECT_TRUE(pemmet().IsMoving());
    const Vec3 onHisWay = pemmet().Position();
    EXPECT_GT(onHisWay.z, 1);

    world.map.IsStoryPlaying = true;
    world.Pass(0.1f);
    EXPECT_NEAR(pemmet().Position().z, onHisWay.z, 1) << "he stays where he was";
    pemmet().MovementSpeedMultiplier = 4;
    pemmet().SetOut({30, 0, 0}, {0, 0, 1});  // the story moves him
    world.Pass(10);
    EXPECT_EQ(pemmet().Position(), Vec3(30, 0, 0));

    world.map.IsStoryPlaying = false;
    for (int i = 0; i < 60 && world.Get<Map3DModel>("Pemmet").CurrentAnimation() != "Sit"; ++i) world.Pass(0.5f);
    EXPECT_EQ(pemmet().Position(), Vec3(0, 0, 200));
    EXPECT_EQ(pemmet().MovementSpeed(), 10) << "he no longer hurries";

    world.map.IsStoryPlaying = true;
    world.Pass(0.1f);
    EXPECT_EQ(world.Get<Map3DModel>("Pemmet").CurrentAnimation(), "Idle") << "nor does he go on with what he was doing";
}

TEST_F(FiguresTest, WhoIsSentSomewhereWhileHeWalksGetsThere) {
    world.Pass(10);
    ASSERT_TRUE(pemmet().IsMoving());
    world.map.IsStoryPlaying = true;
    pemmet().SetOut({30, 0, 0}, {0, 0, 1});  // before he has noticed that a story plays
    world.Pass(10);
    EXPECT_EQ(pemmet().Position(), Vec3(30, 0, 0));
}
