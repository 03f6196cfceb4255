#include "engine/graphics/Device.h"
#include "game/map/Lights.h"
#include "game/map/MapTestTypes.h"
#include "game/map/Pictures.h"
#include "game/map/Profiles.h"
#include "game/map/spare/DayNightToggle.h"

using namespace map;
using engine::RecordingDevice;

namespace {

constexpr auto moon = "object area\n    object Moon +MapLightQuad radius=10 lightTexture=\"VistelMap/Light\"";

struct LightingTest : testing::Test {
    LightingTest() {
        auto made = std::make_unique<RecordingDevice>();
        device = made.get();
        engine::Device::SetCurrent(std::move(made));
        engine::Device::SetScreenSize({720, 1280});
    }
    ~LightingTest() override {
        MapLighting::SetDarkness(0);
        MapLightingSetup::Get().SetTheme("");
        engine::Device::SetCurrent(nullptr);
    }

    // What is drawn in a frame: into textures by their width, or to the screen, and how.
    std::string Frame() {
        device->records.clear();
        TestMap::Pass(1 / 60.f);
        std::string drawn;
        for (auto& record : device->records) {
            const auto& texture = record.target.texture;
            drawn += texture ? fmt::format("{}:", texture->width) : "screen:";
            for (auto& call : record.calls)
                drawn += call.material->blend == engine::Blend::Multiply ? "multiply" : call.material->shader;
            drawn += " ";
        }
        return drawn;
    }

    RecordingDevice* device;
};

}  // namespace

TEST_F(LightingTest, WhatShinesFollowsTheHour) {
    TestMap world;
    Object& area = world.AddArea("Garden", R"(object area
    object Lamp +MapLightQuad radius=10 +MapSetLightLayer
    object Glow +MapLightQuad radius=10 +MapSetLightLayer isAdditiveLight=true +DayCycle cycleMode=OffByDayOnByNight
    object Owl +MapLightQuad radius=10 +MapDayNightToggle onRangeStart=0.9 onRangeEnd=0.5)");
    world.Pass(0.1f);
    EXPECT_EQ(area.FindChild("Lamp")->layer, MapLightingSetup::LightingLayer);
    EXPECT_EQ(area.FindChild("Glow")->layer, MapLightingSetup::LightingAdditiveLayer);

    auto seen = [&](const char* name) {
        auto& light = *area.FindChild(name)->Get<MapLightQuad>();
        return light.IsEnabled() ? light.block ? light.block->floats["_Alpha"] : 1 : 0;
    };
    EXPECT_EQ(seen("Glow"), 0);
    EXPECT_EQ(seen("Owl"), 0);
    MapLighting::SetDarkness(0.4f);
    EXPECT_NEAR(seen("Glow"), 0.5f, 0.01f);
    MapLighting::SetDarkness(0.9f);
    EXPECT_EQ(seen("Glow"), 1);
    EXPECT_EQ(seen("Owl"), 1);
}

TEST_F(LightingTest, TheHourMovesAnyValueOfAShader) {
    TestMap world;
    Object& area = world.AddArea("Garden", R"(object area
    object Pond +MapLightQuad radius=10 +DayCycle cycleMode=OffByDayOnByNight shaderPropertyName=_Ripples
    object Lamp +MapLightQuad radius=10 +DayCycle cycleMode=OffByDayOnByNight shaderPropertyName=_Color)");
    auto& lamp = *area.FindChild("Lamp")->Get<MapLightQuad>();
    lamp.block.emplace().vectors["_Color"] = {1, 0, 0, 1};
    MapLighting::SetDarkness(0.4f);
    const auto& pond = *area.FindChild("Pond")->Get<MapLightQuad>()->block;
    EXPECT_NEAR(pond.floats.at("_Ripples"), 0.5f, 0.01f);
    EXPECT_FALSE(pond.floats.contains("_Alpha"));
    EXPECT_NEAR(glm::distance(lamp.block->vectors["_Color"], Vec4(1, 0, 0, 0.5f)), 0, 0.01f);
}

// There it is a part of the map.
TEST_F(LightingTest, OnAWeakPhoneALampDoesNotHideItsOwnGlow) {
    MapLightingSetup::Get().SetLod(TierType::Low);
    OnExit usual{[] { MapLightingSetup::Get().SetLod(TierType::None); }};
    TestMap world;
    Object& area = world.AddArea("Garden", R"(object area
    object Lamp +MapProjectedImage
        object Glow +MapLightQuad radius=10 +MapSetLightLayer isAdditiveLight=true)");
    world.Pass(0.1f);
    Object& glow = *area.FindAnywhereBelow("Glow");
    EXPECT_EQ(glow.layer, Map::Layer);
    EXPECT_GT(glow.Get<MapLightQuad>()->sortingLayer, GetSortingLayer(MapZLayer::Upright, false));
}

TEST_F(LightingTest, OfTwoFadesTheLaterOneHoldsAlsoIfItIsOverFirst) {
    Fiber dusk(FadeDarkness(0.7f, 3)), dawn(FadeDarkness(0.2f, 0));
    dusk.Terminate();
    EXPECT_FLOAT_EQ(MapLighting::Darkness(), 0.2f);
}

TEST_F(LightingTest, AThemeThatIsNotThereGivesTheUsualColours) {
    auto& setup = MapLightingSetup::Get();
    const Color usual = setup.GetColourLerpValue(1);
    int changes = 0;
    On changed{MapLighting::OnDarknessChanged, [&] { ++changes; }};
    setup.SetTheme("Moonlight");
    EXPECT_EQ(setup.CurrentTheme(), "Moonlight");
    EXPECT_NE(setup.GetColourLerpValue(1).r, usual.r);
    setup.SetTheme("Nowhere");
    EXPECT_EQ(setup.CurrentTheme(), "");
    EXPECT_EQ(setup.GetColourLerpValue(1).r, usual.r);
    EXPECT_EQ(changes, 2);
}

TEST_F(LightingTest, TheMapGoesThroughATextureOnlyForMoreThanLight) {
    TestMap world;
    world.AddArea("Garden", moon);
    auto& post = world.map.PostProcess;
    const std::string day = Frame();
    EXPECT_FALSE(day.contains("720:")) << day;
    MapLighting::SetDarkness(1);
    EXPECT_TRUE(Frame().contains("128: screen:multiply")) << Frame();

    post.Blur = true;
    Frame();
    EXPECT_TRUE(Frame().contains("720:")) << Frame();
    post.Blur = false;
    world.Pass(0.3f);
    EXPECT_FALSE(Frame().contains("720:")) << "it has gone";

    MapPostProcessingProfile memory;
    post.SetPostProcessingProfile(memory);
    EXPECT_FALSE(Frame().contains("720:")) << "nothing in it is switched on";
    memory.saturationSettings.enabled = true;
    EXPECT_TRUE(Frame().contains("720:")) << Frame();
}

TEST_F(LightingTest, AMapWithoutALookOfItsOwnHasTheUsualOne) {
    TestMap world;
    MapLoader loader{world.map, world.assets, world.bundles};
    PostProcessingProfileStack profiles;
    const MapPostProcessingSystemComposer looks{.needs = {profiles, loader, world.map}};
    auto& setup = SingletonAsset<MapPostProcessingSetup>::Instance();
    MapPostProcessingProfile grey, none;
    grey.saturationSettings.enabled = true;
    setup.defaultPostProcessingProfile = grey;
    OnExit usual{[&] { setup.defaultPostProcessingProfile = nullptr; }};
    loader.MapLoaded.Raise("Main");
    EXPECT_TRUE(Frame().contains("720:"));
    profiles.Push(none);
    EXPECT_FALSE(Frame().contains("720:"));
    profiles.Pop();
    EXPECT_TRUE(Frame().contains("720:"));
}

TEST_F(LightingTest, APausedMapShowsItsLastPicture) {
    TestMap world;
    world.AddArea("Garden", moon);
    auto& post = world.map.PostProcess;
    post.PauseCamera(true);
    const std::string last = Frame(), still = Frame();
    EXPECT_TRUE(last.starts_with("720:Unlit")) << last;
    EXPECT_EQ(still, "screen: ");
    post.PauseCamera(false);
    const std::string moving = Frame();
    EXPECT_TRUE(moving.starts_with("screen:Unlit")) << moving;
}

TEST(PostProcessingProfileStackTest, ShowsTheLatest) {
    PostProcessingProfileStack profiles;
    MapPostProcessingProfile first, second;
    int updates = 0;
    On updated{profiles.OnProfileUpdated, [&] { ++updates; }};
    profiles.Push(first);
    profiles.Push(second);
    profiles.Pop();
    EXPECT_EQ(profiles.PostProcessingProfile(), &first);
    profiles.Pop();
    profiles.Pop();
    EXPECT_EQ(profiles.PostProcessingProfile(), nullptr);
    EXPECT_EQ(updates, 5);
}
