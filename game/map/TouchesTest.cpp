#include "engine/graphics/Device.h"
#include "engine/input/Input.h"
#include "game/map/MapCamera.h"
#include "game/map/MapTestTypes.h"

using namespace map;
using engine::Input;

namespace {

struct TouchesTest : testing::Test {
    TouchesTest() {
        engine::Device::SetScreenSize({720, 1280});
        Input::Reset();
        camera.SwitchMap({"Main", {-20000, -20000, 40000, 40000}});
        world.map.SetInteractionEnabled(true);
        world.Pass(0.1f);
    }
    ~TouchesTest() override { Input::Reset(); }
    // The point of the map's pictures that is seen there.
    Vec2 Seen(Vec2 pixel) const {
        const Rect view = camera.View();
        return Vec2(view.x, view.y) + pixel / Vec2(720, 1280) * Vec2(view.width, view.height);
    }
    TestMap world;
    MapCamera& camera = world.map.Camera;
};

}  // namespace

TEST_F(TouchesTest, TheMapStaysUnderTheFingers) {
    Input::PointerDown(0, {300, 600});
    world.Pass(1 / 60.f);
    Input::PointerMoved(0, {320, 600});  // now he drags
    world.Pass(1 / 60.f);
    const Vec2 held = Seen({320, 600});
    for (int i = 1; i <= 10; ++i) {
        const Vec2 finger(320 + 9 * i, 600 + 14 * i);
        Input::PointerMoved(0, finger);
        world.Pass(1 / 60.f);
        EXPECT_LT(glm::distance(Seen(finger), held), 1.5f) << "step " << i;
    }

    // A second finger comes, spreads, and goes again: no step of the way is a jump.
    Vec2 first(410, 740), second(200, 400);
    Input::PointerDown(1, second);
    const float size = camera.OrthoSize();
    Vec2 middle = Seen({360, 640});
    for (int i = 0; i < 40; ++i) {
        if (i < 25) first += Vec2(3, 4), second -= Vec2(3, 4);
        if (i == 30) Input::PointerUp(1, second);
        Input::PointerMoved(0, first);
        if (i < 30) Input::PointerMoved(1, second);
        world.Pass(1 / 60.f);
        const Vec2 now = Seen({360, 640});
        EXPECT_LT(glm::distance(now, middle), 12) << "step " << i;
        middle = now;
    }
    EXPECT_LT(camera.OrthoSize(), size) << "nearer";
}

TEST_F(TouchesTest, WhoDragsTheMapBeyondItsEdgeAndComesBackHoldsTheSamePoint) {
    camera.SwitchMap({"Main", {-2000, -1200, 4000, 2400}});
    Input::PointerDown(0, {100, 600});
    world.Pass(1 / 60.f);
    auto drag = [&](int from, int to) {
        for (int x = from; x != to; x += from < to ? 20 : -20) {
            Input::PointerMoved(0, {x, 600});
            world.Pass(1 / 60.f);
        }
    };
    drag(120, 140);
    const Vec2 held = Seen({120, 600});
    drag(120, 3600);
    EXPECT_NEAR(camera.View().x, -2000, 1);
    drag(3600, 100);
    EXPECT_LT(glm::distance(Seen({120, 600}), held), 1.5f);
}

TEST_F(TouchesTest, AFingerStopsTheGlidingMap) {
    camera.Velocity = {900, 0, 0};
    world.Pass(1 / 60.f);
    EXPECT_GT(camera.Position().x, 5);
    Input::PointerDown(0, {300, 600});
    world.Pass(1 / 60.f);
    const Vec3 held = camera.Position();
    world.Pass(0.5f);
    EXPECT_EQ(camera.Position(), held);
}

TEST_F(TouchesTest, AfterAStoryTheMapDoesNotGlideAsItDidBefore) {
    Input::PointerDown(0, {300, 600});
    for (int i = 0; i < 10; ++i) {
        Input::PointerMoved(0, {300 + 15 * i, 600});
        world.Pass(1 / 60.f);
    }
    world.map.SetInteractionEnabled(false);
    Input::PointerUp(0, {435, 600});
    world.Pass(1);
    const Vec3 place = camera.Position();
    world.map.SetInteractionEnabled(true);
    world.Pass(0.5f);
    EXPECT_LT(glm::distance(camera.Position(), place), 1);
}

TEST_F(TouchesTest, TwoFingersOnOnePixelLeaveTheMapWhereItIs) {
    Input::PointerDown(0, {300, 600});
    Input::PointerDown(1, {300, 600});
    for (int i = 0; i < 10; ++i) {
        Input::PointerMoved(0, {300 + 4 * i, 600});
        Input::PointerMoved(1, {300 + 4 * i, 600});
        world.Pass(1 / 60.f);
    }
    EXPECT_TRUE(std::isfinite(camera.OrthoSize()) && std::isfinite(camera.Position().x));
    EXPECT_LT(glm::length(camera.Position()), 200);
}

TEST_F(TouchesTest, WhoseFingersMeetSeesAsMuchAsHeMay) {
    camera.LimitsEnabled = false;  // then that is all of the map
    Input::PointerDown(0, {336, 600});
    Input::PointerDown(1, {440, 600});
    world.Pass(1 / 60.f);
    for (int x : {400, 336}) {
        Input::PointerMoved(1, {x, 600});
        world.Pass(1 / 60.f);
    }
    EXPECT_NEAR(camera.View().height, 40000, 1);
}

TEST_F(TouchesTest, OnlyWhoTouchesAndLetsGoHasTapped) {
    camera.SwitchMap({"Main", {-2000, -1200, 4000, 2400}});
    int taps = 0;
    On tapped{world.map.ClickableManager.Clicked, [&] { ++taps; }};
    auto touch = [&](Vec2 from, Vec2 to, bool hasSecond = false) {
        taps = 0;
        for (int i = 0; i <= 10; ++i) {
            const Vec2 now = glm::mix(from, to, static_cast<float>(i) / 10), other = Vec2(720, 1280) - now;
            i == 0 ? Input::PointerDown(0, now) : Input::PointerMoved(0, now);
            if (hasSecond) i == 0 ? Input::PointerDown(1, other) : Input::PointerMoved(1, other);
            world.Pass(1 / 60.f);
        }
        Input::PointerUp(0, to);
        if (hasSecond) Input::PointerUp(1, Vec2(720, 1280) - to);
        world.Pass(0.1f);
        return taps;
    };
    EXPECT_EQ(touch({300, 600}, {304, 603}), 1);
    EXPECT_EQ(touch({300, 500}, {200, 300}, true), 0) << "he looks at it from nearer";
    camera.Velocity = {900, 0, 0};
    world.Pass(1 / 60.f);
    EXPECT_EQ(touch({300, 600}, {300, 600}), 0) << "he stops the map";
    EXPECT_EQ(touch({300, 600}, {300, 600}), 1);
    camera.SetPosition({-9000, 0, 0});
    world.Pass(0.1f);
    EXPECT_EQ(touch({300, 600}, {600, 600}), 0) << "it ends there";
}
