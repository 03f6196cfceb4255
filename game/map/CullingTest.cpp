#include "game/map/spare/Culling.h"

#include "game/map/MapCamera.h"
#include "game/map/MapTestTypes.h"
#include "game/map/SpinningWheels.h"

using namespace map;

TEST(CullingTest, WhatLeavesTheScreenIsTold) {
    TestMap world;
    const MapAreaObjectCulling culling(world.map);
    auto& stall = *world
                       .AddArea("Garden", R"(object Garden +MapArea
    object Stall +RestsUnseen seenAt=[0,0,10,10]
        object Baker)")
                       .FindBelow<RestsUnseen>();
    world.map.Camera.SwitchMap({"Main", {-9000, -9000, 18000, 18000}});
    world.map.Camera.SetPosition({4000, 0, 4000});
    world.Pass(0.1f);
    EXPECT_TRUE(stall.IsCulled());
    EXPECT_FALSE(stall.GetObject().FindChild("Baker")->IsActive());
    world.map.Camera.SetPosition({0, 0, 0});
    world.Pass(0.1f);
    EXPECT_FALSE(stall.IsCulled());
}

TEST(SpinningWheelsTest, TheyTurnAsFarAsTheCartHasMoved) {
    TestMap world;
    Object& cart = world.AddArea("Garden", R"(object Cart +SpinningWheels radius=10 wheels=["/wheel"]
    object wheel)");
    auto& wheel = cart.FindChild("wheel")->transform;
    const auto angle = [&] { return glm::degrees(2 * std::acos(std::min(1.f, std::abs(wheel.LocalRotation().w)))); };
    world.Pass(0.1f);
    EXPECT_NEAR(angle(), 0, 0.1f) << "it stands";
    for (int i = 0; i < 10; ++i) {
        cart.transform.SetPosition(cart.transform.Position() + Vec3(1, 0, 0));
        world.Pass(1 / 60.f);
    }
    world.Pass(0.2f);
    EXPECT_NEAR(angle(), glm::degrees(1.f), 1) << "10 units over a radius of 10";
}
