#include "engine/scene/Curve.h"
#include "game/map/MapTestTypes.h"
#include "game/map/Moveables.h"

using namespace map;

namespace {

struct MoveableTest : testing::Test {
    MoveableTest() {
        world.AddArea("People", R"(object area
    object Pemmet id=Pemmet +MapObjectID +MapMoveable movementSpeed=10
    object Cat id=Cat +MapObjectID +MapMoveable)");
        world.map.Navigation.Load({});
        world.Pass(0.125f, 0.125f);
        started = On(pemmet().MovementStarted, [this] { heard += "started "; });
        stopped = On(pemmet().MovementStopped, [this] { heard += "stopped "; });
        terminated = On(pemmet().MovementTerminated, [this] { heard += "terminated "; });
    }
    MapMoveable& pemmet() { return world.Get<MapMoveable>("Pemmet"); }
    TestMap world;
    std::string heard;
    On started, stopped, terminated;
    Fiber order, other;
};

}  // namespace

TEST_F(MoveableTest, WalksAndLooksWhereItIsTold) {
    std::vector<float> walked;
    On moved{pemmet().Moved, [&](IMapMoveable3D&, float length, float behind) {
                 EXPECT_EQ(length, 10);
                 walked.push_back(behind);
             }};
    order.Start(pemmet().MoveToPos({10, 0, 0}, {0, 0, -1}));
    world.Pass(1.25f, 0.125f);
    EXPECT_EQ(walked, (std::vector<float>{0, 1.25f, 2.5f, 3.75f, 5, 6.25f, 7.5f, 8.75f}));
    EXPECT_EQ(pemmet().Position(), Vec3(10, 0, 0));
    EXPECT_EQ(pemmet().Direction(), Vec3(0, 0, -1));
    EXPECT_EQ(heard, "started stopped ");
    EXPECT_TRUE(order.IsTerminated());
}

TEST_F(MoveableTest, AWalkThatIsCutShortArrives) {
    order.Start(pemmet().MoveToPos({10, 0, 0}, {0, 0, -1}));
    world.Pass(0.5f, 0.125f);
    pemmet().StopMoving();
    EXPECT_EQ(pemmet().Position(), Vec3(10, 0, 0));
    EXPECT_EQ(heard, "started stopped terminated ");
    world.Pass(0.1f);
    EXPECT_TRUE(order.IsTerminated());
}

TEST_F(MoveableTest, ANewOrderBeginsWhereItStands) {
    order.Start(pemmet().MoveToPos({10, 0, 0}, {0, 0, 1}));
    world.Pass(0.5f, 0.125f);
    const Vec3 place = pemmet().Position();
    other.Start(pemmet().MoveToPos({place.x, 0, 10}, {0, 0, 1}));
    EXPECT_EQ(pemmet().Position(), place);
    EXPECT_EQ(heard, "started stopped terminated started ");
    world.Pass(2);
    EXPECT_TRUE(order.IsTerminated() && other.IsTerminated());
    EXPECT_EQ(pemmet().Position(), Vec3(place.x, 0, 10));
}

TEST_F(MoveableTest, AWayThroughCornersEndsAlsoOnWhatIsTurned) {
    Object& raft = Object::Create("Raft");
    raft.transform.SetPosition({37.3f, 0, 11.9f});
    raft.transform.SetLocalAngles({0, 33.3f, 0});
    raft.transform.SetLocalScale({0.7f, 0.7f, 0.7f});
    pemmet().GetObject().SetParent(&raft, engine::Keep::World);
    order.Start(pemmet().FollowPath({{10.1f, 0, 3.3f}, {7.7f, 0, -4.9f}, {-12.4f, 0, 5.5f}}));
    world.Pass(6);
    EXPECT_TRUE(order.IsTerminated());
    EXPECT_NEAR(glm::distance(pemmet().Position(), Vec3(-12.4f, 0, 5.5f)), 0, 0.01f);
}

TEST_F(MoveableTest, FollowsAtADistanceOrAtOnce) {
    using Follow = MapMoveable::FollowBehaviour;
    auto& cat = world.Get<MapMoveable>("Cat");
    auto after = [&](Follow behaviour, float distance, float seconds) {
        cat.SetPosition({0, 0, 0});
        pemmet().SetPosition({distance, 0, 0});
        cat.Follow(&pemmet(), 0, {}, behaviour);
        world.Pass(seconds, 0.1f);
        return cat.Position().x;
    };
    EXPECT_NEAR(after(Follow::SmoothAccelerate, 2000, 0.1f), 100, 0.1f);
    EXPECT_NEAR(after(Follow::SmoothAccelerate, 500, 0.1f), 50, 0.1f);
    EXPECT_NEAR(after(Follow::Radius, 500, 10), 350, 1);
    EXPECT_EQ(after(Follow::RadiusThenCentre, 140, 1), 0);
    EXPECT_NEAR(after(Follow::RadiusThenCentre, 160, 10), 160, 0.01f);
    EXPECT_EQ(after(Follow::TeleportThenStop, 40, 0.3f), 40);
    pemmet().GetObject().DestroyNow();
    cat.Follow(nullptr, 0, {}, Follow::Radius);
    world.Pass(0.1f);
}

TEST_F(MoveableTest, WhoFollowsWalksAndLooksWhereHeGoes) {
    auto& cat = world.Get<MapMoveable>("Cat");
    cat.SetPosition({500, 0, 0});
    pemmet().Follow(&cat, 0, {}, MapMoveable::FollowBehaviour::Radius);
    world.Pass(0.5f);
    EXPECT_EQ(heard, "started ");
    EXPECT_EQ(pemmet().Direction(), Vec3(1, 0, 0));
    world.Pass(5);
    EXPECT_EQ(heard, "started stopped ") << "he is near enough";
    cat.SetPosition({1000, 0, 0});
    world.Pass(0.5f);
    pemmet().StopFollow();
    EXPECT_EQ(heard, "started stopped started stopped ");
}

TEST_F(MoveableTest, WhoFollowsIsBoundForWhereTheOtherGoesUnlessThatOneFollowsHim) {
    using Follow = MapMoveable::FollowBehaviour;
    auto& cat = world.Get<MapMoveable>("Cat");
    cat.SetPosition({500, 0, 0});
    cat.Follow(&pemmet(), 0, {}, Follow::Radius);
    order.Start(pemmet().MoveToPos({10, 0, 0}, {0, 0, 1}));
    EXPECT_EQ(cat.TargetPosition(), Vec3(10, 0, 0));
    pemmet().Follow(&cat, 0, {}, Follow::Radius);
    EXPECT_EQ(cat.TargetPosition(), cat.Position());
}
