#include "engine/graphics/Device.h"
#include "game/map/MapCamera.h"
#include "game/map/MapTestTypes.h"
#include "game/map/spare/CameraTools.h"

using namespace map;

namespace {

struct CameraTest : testing::Test {
    CameraTest() { engine::Device::SetScreenSize({720, 1280}); }
    static MapBoundsInfo Land(const std::string& id) { return {id, {-2000, -1200, 4000, 2400}}; }
    TestMap world;
    MapCamera& camera = world.map.Camera;
    const ClientGameSetup& view = ClientGameSetup::Get();
};

}  // namespace

TEST_F(CameraTest, SizesStayWithinLimitsAndTheMap) {
    camera.SwitchMap(Land("Main"));
    EXPECT_FLOAT_EQ(camera.OrthoSize(), 250) << "the usual size, on a map that is new to the player";
    camera.SetOrthoSize(1000);
    EXPECT_FLOAT_EQ(camera.OrthoSize(), 350);
    EXPECT_FLOAT_EQ(camera.NormalizedZoom(), 0);
    camera.LimitsEnabled = false;
    camera.SetOrthoSize(5000);
    EXPECT_NEAR(camera.CachedCamera()->orthographicSize, 1200, 1) << "half of what there is";
    camera.LimitsEnabled = true;
    world.Pass(0.1f);
    EXPECT_FLOAT_EQ(camera.OrthoSize(), 350);

    camera.fixedWidthAspectHandling = true;
    camera.SetOrthoSize(200);
    EXPECT_FLOAT_EQ(camera.OrthoSize(), 200);
    EXPECT_NEAR(camera.View().width, 400 * MapCameraSettings::Get().camGlobalScale, 0.1f);
}

TEST_F(CameraTest, GlidesOnAndStopsAtTheEdge) {
    camera.SwitchMap(Land("Main"));
    camera.Velocity = {600, 50, 0};
    world.Pass(0.1f, 0.1f);
    EXPECT_NEAR(camera.Position().x, 44.5f, 0.1f);
    EXPECT_EQ(camera.Position().y, 0);
    EXPECT_NEAR(camera.Velocity.x, 319, 1);
    for (const float frame : {1 / 60.f, 0.3f}) {
        camera.SetPosition({0, 0, 0});
        camera.Velocity = {600, 0, 0};
        world.Pass(3, frame);
        EXPECT_NEAR(camera.Position().x, 95, 1) << "however many frames that takes";
    }
    camera.Velocity = {1e6f, 0, 0};
    world.Pass(0.5f);
    const Rect seen = camera.View();
    EXPECT_NEAR(seen.Right(), 2000, 1);
    EXPECT_NEAR(seen.y, -1200, 1);
}

// While a task leads it, nobody looks after the limits of its zoom.
TEST_F(CameraTest, TremblesAlsoWithoutLimits) {
    for (const bool hasLimits : {true, false}) {
        camera.LimitsEnabled = hasLimits;
        const auto seenFrom = [&] {
            world.Pass(0.1f);
            return camera.CachedCamera()->GetTransform().Position();
        };
        const Vec3 still = seenFrom();
        camera.Trembling = {3, -4};
        EXPECT_NEAR(glm::distance(seenFrom(), still), 5, 0.01f) << hasLimits;
        camera.Trembling = {0, 0};
        EXPECT_NEAR(glm::distance(seenFrom(), still), 0, 0.01f) << hasLimits;
    }
}

TEST_F(CameraTest, RemembersEachMap) {
    int moves = 0;
    camera.SwitchMap(Land("Main"));
    world.Pass(0.1f);
    On moved{camera.Moved, [&] { ++moves; }};
    camera.SetPosition({100, 0, -40});
    camera.SetNormalizedZoom(1);
    world.Pass(0.1f);
    EXPECT_EQ(moves, 1);
    camera.SwitchMap(Land("Hotel"));
    EXPECT_EQ(camera.Position(), Vec3(0));
    EXPECT_EQ(world.storage.texts["MapCamera.x"], "100");
    EXPECT_EQ(world.storage.texts["PersistedNormalizedZoom"], "1");
    camera.SwitchMap(Land("Main"));
    EXPECT_EQ(camera.Position(), Vec3(100, 0, -40));
    EXPECT_FLOAT_EQ(camera.OrthoSize(), 150);
    camera.ResetPersistedLocationValuesForMap("Main");
    EXPECT_FALSE(world.storage.texts.contains("MapCamera.x"));
}

TEST_F(CameraTest, AWiderWindowLetsTheMapCome) {
    camera.SwitchMap(Land("Main"));
    world.Pass(0.1f);
    int moves = 0;
    On moved{camera.Moved, [&] { ++moves; }};
    engine::Device::SetScreenSize({1600, 1280});
    world.Pass(0.1f);
    EXPECT_EQ(moves, 1) << "whoever fetches what is seen listens to it";
}

TEST_F(CameraTest, KnowsWhetherItMaySeeABox) {
    camera.SwitchMap(Land("Main"));
    const Rect seen = camera.View();
    const auto at = [&](Vec2 onPicture, float half) {
        const Vec3 middle = view.OnGround(onPicture);
        return camera.Intersects({middle - Vec3(half, 0, half), middle + Vec3(half, 0, half)});
    };
    EXPECT_TRUE(at(seen.Center(), 10));
    EXPECT_TRUE(at({seen.Right() + 50, seen.Center().y}, 100)) << "a corner of it";
    EXPECT_FALSE(at({seen.Right() + 150, seen.Center().y}, 100));
    EXPECT_FALSE(at({seen.Right() + 120, seen.Top() + 60}, 100)) << "it points past the corner of the view";
    const Vec3 behind = camera.CachedCamera()->GetTransform().Position() - 50.f * view.Forward();
    EXPECT_FALSE(camera.Intersects({behind - Vec3(1), behind + Vec3(1)}));
}

TEST_F(CameraTest, ANewerZoomEndsTheOneBefore) {
    camera.SwitchMap(Land("Main"));
    Fiber first, second;
    first.Start(camera.ZoomAndPanCustom(1, {300, 100, 200, 900}, false, true));
    world.Pass(0.5f);
    EXPECT_FALSE(first.IsTerminated());
    second.Start(camera.ZoomIn(1, false));
    EXPECT_FLOAT_EQ(camera.OrthoSize(), 450 / 2.56f) << "the first arrives where it was bound for";
    const Vec2 middle = camera.View().Center();
    EXPECT_NEAR(middle.x, 400, 0.1f);
    EXPECT_NEAR(middle.y, 550, 0.1f);
    world.Pass(1.1f);
    EXPECT_TRUE(first.IsTerminated() && second.IsTerminated());
    EXPECT_FLOAT_EQ(camera.OrthoSize(), 150);
}

TEST_F(CameraTest, WhoOnlyWantsAnotherSizeStaysWhereHeIs) {
    camera.SwitchMap(Land("Main"));
    const Vec3 place = camera.Position();
    for (bool teleport : {false, true}) {
        Fiber zoom(camera.ZoomAndPanCustom(0.5f, {300, 100, 200, teleport ? 900.f : 1000.f}, teleport, false));
        world.Pass(0.7f);
        EXPECT_TRUE(zoom.IsTerminated());
        EXPECT_FLOAT_EQ(camera.OrthoSize(), (teleport ? 450 : 500) / 2.56f);
        EXPECT_EQ(camera.Position(), place);
    }
}

TEST_F(CameraTest, AToolLooksAtAPlaceAtOnce) {
    camera.SwitchMap(Land("Main"));
    ASSERT_EQ(GetMapCamera(), &camera);
    FocusBounds(camera, {{300, 0, 300}, {600, 100, 600}});
    const Rect seen = camera.View();
    EXPECT_TRUE(seen.Contains(Vec2(view.FromWorld({450, 50, 450}))));
    EXPECT_FALSE(seen.Contains(Vec2(view.FromWorld({0, 0, 0}))));
}
