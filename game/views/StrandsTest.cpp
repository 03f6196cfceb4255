#include "game/views/spare/SkeletalColorPulsator.h"
#include "game/views/spare/SkeletalEvents.h"
#include "game/views/spare/SplineMesh.h"
#include "game/views/spare/SpringRope.h"

#include "engine/base/Clock.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/views/SkeletalRoutines.h"

namespace views {
namespace {

class DecorationTest : public testing::Test {
protected:
    DecorationTest() { engine::Clock::MakeVirtual(); }
    ~DecorationTest() override { engine::Scene::Clear(); }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) engine::Application::Step(1 / 60.f);
    }
};

TEST_F(DecorationTest, ARibbonFollowsItsPoints) {
    auto& ribbon = Object::Create("ribbon").Add<SplineMesh>();
    const engine::Mesh& mesh = ribbon.GetObject().Get<engine::MeshRenderer>()->mesh;
    ribbon.length = 1;
    ribbon.nodePositions = {{0, 0, 0}, {100, 0, 0}, {200, 0, 0}};
    ribbon.UpdateMesh();
    ASSERT_EQ(mesh.vertices.size(), 5u * 2);
    EXPECT_EQ(mesh.indices.size(), 4u * 6);
    EXPECT_LT(glm::distance(mesh.vertices[2].position, Vec3(50, -4, 0)), 0.01f);
    EXPECT_LT(glm::distance(mesh.vertices[9].position, Vec3(200, 4, 0)), 0.01f);
    EXPECT_FLOAT_EQ(mesh.vertices[9].uv.y, 4);

    ribbon.nodePositions = {{0, 0, 0}};
    ribbon.UpdateMesh();
    EXPECT_EQ(mesh.vertices.size(), 10u);
    ribbon.nodePositions = {{0, 0, 0}, {0, 50, 0}};
    ribbon.length = 0;
    ribbon.UpdateMesh();
    EXPECT_TRUE(mesh.vertices.empty());
}

TEST_F(DecorationTest, ARopeHangsBetweenItsEnds) {
    Object& anchor = Object::Create("anchor");
    anchor.transform.SetPosition({100, 0, 0});
    auto& rope = Object::Create("rope").Add<SpringSegmentPath>();
    rope.otherAnchor = &anchor;
    rope.gravity = {0, -3000};
    Frames(600);
    auto points = rope.GetPoints();
    ASSERT_EQ(points.size(), 11u);
    EXPECT_EQ(points.front(), Vec3(0, 0, 0));
    EXPECT_EQ(points.back(), Vec3(100, 0, 0));
    EXPECT_LT(points[5].y, -0.1f);
    EXPECT_GT(points[5].y, -100);
    EXPECT_NEAR(points[5].x, 50, 10);
    std::vector<engine::Submesh> drawn;
    rope.GetObject().Get<CurvedMesh>()->Collect(drawn);
    EXPECT_EQ(drawn[0].mesh->vertices.front().color.a, 0);
    EXPECT_EQ(drawn[0].mesh->vertices.back().color.a, 255);

    rope.AddForce({50, -1000}, 1e6f);
    Frames(2);
    EXPECT_GT(rope.GetPoints()[5].y, points[5].y);

    anchor.transform.SetPosition({0, 0, 0});  // all in one place: no direction to pull in
    rope.BuildPath();
    Frames(5);
    for (auto& point : rope.GetPoints()) EXPECT_TRUE(std::isfinite(point.y));

    anchor.Destroy();
    Frames(2);
    EXPECT_TRUE(rope.GetPoints().empty());
}

class FigureTest : public DecorationTest {
protected:
    FigureTest() {
        figure.data = data.get();
        figure.Initialize();
    }
    float Time() const {
        const auto entry = figure.GetTracks().Current(0);
        return entry ? entry->Time() : -1;
    }
    const std::unique_ptr<engine::SkeletonData> data = engine::SkeletonData::Parse(
        "Throw 1 { Aim 0.25, Release 0.5, Hum_Start 0.25, Hum_End 0.75 }; Idle 2; bone Hand; slot Glove on Hand",
        "Test.skeleton");
    engine::SkeletalAnimation& figure = Object::Create("figure").Add<engine::SkeletalAnimation>();
};

TEST_F(FigureTest, RoutinesEndAtTheirMoment) {
    const auto framesOf = [](Routine<> routine) {
        Fiber fiber(std::move(routine), FiberBucket::Manual);
        int frames = 0;
        for (; frames < 200 && fiber.Step(); ++frames) Frames(1);
        return frames;
    };
    EXPECT_NEAR(framesOf(PlayUntilEnd(&figure, "Throw")), 60, 2);
    EXPECT_NEAR(framesOf(PlayUntilEvent(&figure, "Throw", "Release")), 30, 2);
    EXPECT_NEAR(framesOf(PlayUntilEvent(&figure, "Throw", "Missing")), 61, 3);  // not for ever
    EXPECT_NEAR(framesOf(PlayLoopBetweenEvents(&figure, "Throw", "Hum_Start", "Hum_End", 1.5f)), 90, 2);
    EXPECT_EQ(framesOf(PlayLoopBetweenEvents(&figure, "Throw", "Hum_Start", "Missing")), 0);
    EXPECT_EQ(framesOf(PlayUntilEnd(nullptr, "Throw")), 0);

    figure.GetTracks().Set(0, "Idle", true);
    EXPECT_EQ(PlayStartingFromEvent(&figure, "Throw", "Missing"), 0);
    EXPECT_EQ(figure.AnimationName(), "Idle");
    EXPECT_EQ(PlayStartingFromEvent(&figure, "Throw", "Release"), 0.5f);
    EXPECT_FLOAT_EQ(Time(), 0.5f);
}

TEST_F(FigureTest, EventsCanBeLookedUpByTheLoopsThatTheyName) {
    const auto strange = engine::SkeletonData::Parse(
        "Play 2 { Scratch_Start 0.25, Scratch_End 0.5, Scratch_End 1, Hit 0.5, Hit 1.5 }; bone Hand; slot Hat on Hand",
        "Cat.skeleton");
    auto& cat = Object::Create("cat").Add<engine::SkeletalAnimation>();
    cat.data = strange.get();
    cat.Initialize();
    EXPECT_EQ(GetEventTimings(&cat, "Play", "Hit"), (std::vector{0.5f, 1.5f}));
    EXPECT_EQ(GetRandomStartOfLoopEventName(&cat, "Play"), "Scratch_Start");
    EXPECT_EQ(GetEndOfLoopEventName(&cat, "Play", "Scratch_Start"), "Scratch_End");
    EXPECT_EQ(GetEndOfLoopEventName(&cat, "Play", "Hum_Start"), "");

    cat.GetTracks().Set(0, "Play", false);
    float told = 0;
    Fiber wait(WaitUntilEvent(&cat, "Play", "Scratch_Start", [&](float left) { told = left; }), FiberBucket::Manual);
    wait.Step();
    EXPECT_FLOAT_EQ(told, 0.25f) << "at once";
    int frames = 0;
    while (wait.Step() && frames < 100) Frames(1), ++frames;
    EXPECT_NEAR(frames, 15, 2);

    EXPECT_TRUE(Fiber(WaitForEnd(cat.GetTracks().Set(0, "Fly", false))).IsTerminated());
    for (const bool isReplaced : {false, true}) {
        Fiber end(WaitForEnd(cat.GetTracks().Set(0, "Play", true)), FiberBucket::Manual);
        for (frames = 0; end.Step() && frames < 200; ++frames) {
            if (isReplaced && frames == 20) cat.GetTracks().Clear(0);
            Frames(1);
        }
        EXPECT_NEAR(frames, isReplaced ? 21 : 120, 2);
    }

    TryShowSlot(cat.GetSkeleton(), "Hat", false);
    EXPECT_EQ(cat.GetSkeleton().FindSlot("Hat")->color.a, 0);
    TryShowSlot(cat.GetSkeleton(), "Shoe", false);
}

TEST_F(FigureTest, APulsingFigureGetsItsColourBack) {
    figure.GetSkeleton().color = {1, 0, 0, 1};
    auto& pulse = figure.GetObject().Add<SkeletalColorPulsator>();
    const auto colorAfter = [&](int frames) {
        Frames(frames);
        return figure.GetSkeleton().slots.front().color;
    };
    pulse.phase = -0.25f;  // it begins with the first colour
    EXPECT_EQ(colorAfter(1), (Color{1, 0, 0, 1}));
    EXPECT_LT(colorAfter(30).a, 0.1f);
    pulse.colorA = {0, 1, 0, 1};
    EXPECT_GT(colorAfter(30).g, 0.9f);
    pulse.SetEnabled(false);
    EXPECT_EQ(figure.GetSkeleton().color, (Color{1, 0, 0, 1}));
}

TEST_F(FigureTest, ATimelineRunsInItsOwnTimeAndALoopStaysWithinItsEvents) {
    Fiber timeline(PlayTimeline(&figure, "Throw", 0.25f, 0.75f, 2), FiberBucket::Manual);
    timeline.Step();
    for (int i = 0; i < 60; ++i) {
        Frames(1);
        timeline.Step();
    }
    EXPECT_NEAR(Time(), 0.5f, 0.02f);
    timeline.Terminate();

    Fiber loop(PlayLoopBetweenEvents(&figure, "Throw", "Hum_Start", "Hum_End"), FiberBucket::Manual);
    for (int i = 0; i < 100; ++i) {
        loop.Step();
        Frames(1);
        EXPECT_GE(Time(), 0.25f);
        EXPECT_LE(Time(), 0.75f);
    }
    loop.Terminate();
    Frames(45);
    EXPECT_TRUE(Time() > 0.75f || Time() < 0.25f) << "nobody holds it any more";
}

}  // namespace
}  // namespace views
