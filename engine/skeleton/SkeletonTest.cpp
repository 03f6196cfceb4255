#include <gmock/gmock.h>

#include "engine/assets/Resources.h"
#include "engine/base/Log.h"
#include "engine/scene/Application.h"
#include "engine/scene/Template.h"
#include "engine/skeleton/SkeletalAnimation.h"
#include "engine/skeleton/spare/UtilityBone.h"

namespace engine {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;

std::unique_ptr<SkeletonData> Parse(std::string_view text) { return SkeletonData::Parse(text, "Test.skeleton"); }

// Writes down all that a state tells, as "track animation what".
struct Told {
    explicit Told(Tracks& tracks)
        : started(tracks.Started, [this](auto& entry) { Add(entry, "start"); }),
          completed(tracks.Completed, [this](auto& entry) { Add(entry, "complete"); }),
          ended(tracks.Ended, [this](auto& entry) { Add(entry, "end"); }),
          fired(tracks.Fired, [this](auto& entry, auto& event) { Add(entry, event.name); }) {}
    void Add(const Tracks::Entry& entry, const std::string& what) {
        all.push_back(entry->animation->name + " " + what);
    }
    std::vector<std::string> Take() { return std::exchange(all, {}); }
    std::vector<std::string> all;
    On started, completed, ended, fired;
};

class TracksTest : public testing::Test {
protected:
    std::unique_ptr<SkeletonData> data =
        Parse("A 1 { Early 0, Late 1, Middle 0.5 }; B 2 { Half 1 }; Loop 0.5 { Tick 0.25 }; Pose 0; bone Tip");
    Skeleton skeleton{*data};
    Tracks tracks{*data};
    Told told{tracks};
    void Update(float seconds) { tracks.Update(seconds, skeleton); }
};

TEST_F(TracksTest, TellsEverythingInOrderAndLeavesOneUpdateAfterCompletion) {
    auto a = tracks.Set(0, "A", false);
    Update(0.5f);
    EXPECT_THAT(told.Take(), ElementsAre("A start", "A Early", "A Middle"));
    Update(0.6f);
    EXPECT_THAT(told.Take(), ElementsAre("A Late", "A complete"));
    EXPECT_EQ(tracks.Current(0), a);
    On last{a->Ended, [&] { EXPECT_EQ(tracks.Current(0), a); }};
    Update(0.1f);
    EXPECT_THAT(told.Take(), ElementsAre("A end"));
    EXPECT_EQ(tracks.Current(0), nullptr);
    EXPECT_FLOAT_EQ(a->Time(), 1.1f);
}

TEST_F(TracksTest, QueuedOnesTakeOverAfterAllWasTold) {
    tracks.Set(0, "A", false);
    auto b = tracks.Add(0, "B", false);
    Update(1.2f);
    EXPECT_THAT(told.Take(), ElementsAre("A start", "A Early", "A Middle", "A Late", "A complete"));
    Update(0.1f);
    EXPECT_THAT(told.Take(), ElementsAre("A end", "B start"));
    EXPECT_FLOAT_EQ(b->Time(), 0.3f);  // nothing of the time is lost

    // A loop is left at the end of its cycle, or where the delay says.
    tracks.Set(0, "Loop", true);
    Update(0.6f);
    tracks.Add(0, "A", false);
    tracks.Set(1, "Loop", true);
    tracks.Add(1, "B", false, 0.2f);
    told.Take();
    Update(0.3f);
    EXPECT_THAT(told.Take(), ElementsAre("Loop Tick", "Loop Tick"));
    Update(0.15f);
    EXPECT_THAT(told.Take(), ElementsAre("Loop end", "B start", "Loop complete"));
    Update(0.1f);
    EXPECT_THAT(told.Take(), ElementsAre("Loop end", "A start", "A Early"));
}

TEST_F(TracksTest, LoopsCompleteAtEachCycleAndTheirTimeRunsOn) {
    auto loop = tracks.Set(0, "Loop", true);
    Update(1.3f);
    EXPECT_THAT(told.Take(),
                ElementsAre("Loop start", "Loop Tick", "Loop Tick", "Loop Tick", "Loop complete", "Loop complete"));
    EXPECT_FLOAT_EQ(loop->Time(), 1.3f);
    loop->SetTime(5.3f);  // tells nothing of what is skipped
    Update(0.1f);
    EXPECT_THAT(told.Take(), ElementsAre());
    loop->timeScale = 0;
    Update(9);
    EXPECT_FLOAT_EQ(loop->Time(), 5.4f);
}

TEST_F(TracksTest, ALoopGoesOnAfterDays) {
    auto loop = tracks.Set(0, "Loop", true);
    loop->SetTime(1'000'000);
    told.Take();
    for (int i = 0; i < 61; ++i) Update(1 / 60.f);
    EXPECT_THAT(told.Take(), ElementsAre("Loop Tick", "Loop complete", "Loop Tick", "Loop complete"));
}

TEST_F(TracksTest, WhatFollowsAPoseBeginsAtItsBeginning) {
    tracks.Set(0, "Pose", true)->SetTime(4000);
    Update(1);
    tracks.Add(0, "A", false);
    told.Take();
    Update(0.6f);
    EXPECT_THAT(told.Take(), ElementsAre("Pose end", "A start", "A Early", "A Middle"));
}

TEST_F(TracksTest, AnEndlessEndTimeHoldsThePose) {
    auto a = tracks.Set(0, "A", false);
    a->endTime = std::numeric_limits<float>::max();
    for (int i = 0; i < 5; ++i) Update(10);
    EXPECT_EQ(tracks.Current(0), a);
    EXPECT_THAT(told.Take(), ElementsAre("A start", "A Early", "A Middle", "A Late"));
}

TEST_F(TracksTest, HandlersMayChangeWhatPlays) {
    On mirrored{tracks.Started, [&](auto& entry) {
                    if (entry->animation->name == "A") tracks.Set(1, "B", false);
                }};
    auto a = tracks.Set(0, "A", false);
    EXPECT_EQ(a->animation->name, "A");
    EXPECT_THAT(told.Take(), ElementsAre("A start", "B start"));
    On cut{a->Fired, [&] { tracks.Set(0, "Loop", true); }};
    Update(2);
    EXPECT_THAT(told.Take(), ElementsAre("A end", "Loop start", "A Early", "B Half", "B complete"));

    // One that begins anew whenever it ends can still be replaced.
    mirrored.End();
    tracks.ClearAll();
    On stubborn{tracks.Ended, [&](auto& entry) { tracks.Set(2, entry->animation->name, false); }};
    tracks.Set(2, "A", false);
    tracks.Set(2, "B", false);
    EXPECT_EQ(tracks.Current(2)->animation->name, "B");
}

TEST_F(TracksTest, UnknownAnimationsChangeNothing) {
    EngineLog::SetTerminal(false);
    auto a = tracks.Set(0, "A", false);
    for (auto* name : {"a", "", "Missing"}) {
        EXPECT_EQ(tracks.Set(0, name, false), nullptr);
        EXPECT_EQ(tracks.Add(0, name, false), nullptr);
    }
    EXPECT_EQ(tracks.Current(0), a);
    EXPECT_EQ(a->Queued(), nullptr);
    tracks.Clear(7);
    EngineLog::SetTerminal(true);
}

TEST(SkeletonTest, PosesBonesSlotsAndConstraints) {
    auto data = Parse(R"(
        bone Body; bone Upper in Body at 10 0 length 10
        bone Lower in Upper at 10 0 length 10
        bone Hand in Body at 10 20
        slot Front on Upper shows Sleeve at 5 0; slot Back on Body
        picture Bare on Front skin Summer
        picture Sleeve on Front skin Summer at 7 0
        ik Arm Upper Lower to Hand mix 0
        Turn 2 {
            Upper.turn [0 0 even, 1 90 hold, 2 0]
            Front.tint [0 #FFFFFF even, 2 #FFFFFF00]
            Front.show [1 -, 2 Bare]
            Body.move [0 0 0, 2 0 8]
        })");
    Skeleton skeleton(*data);
    auto& turn = *data->FindAnimation("Turn");
    turn.Apply(skeleton, 0.5f);
    skeleton.UpdateWorld();
    EXPECT_FLOAT_EQ(skeleton.FindBone("Upper")->rotation, 45);
    EXPECT_NEAR(skeleton.FindBone("Lower")->origin.x, 10 + std::sqrt(50.f), 1e-4);
    EXPECT_FLOAT_EQ(skeleton.FindSlot("Front")->color.a, 0.75f);
    EXPECT_EQ(skeleton.FindSlot("Front")->attachment->name, "Sleeve");
    turn.Apply(skeleton, 1.5f);
    EXPECT_FLOAT_EQ(skeleton.FindBone("Upper")->rotation, 90);
    EXPECT_EQ(skeleton.FindSlot("Front")->attachment, nullptr);
    turn.Apply(skeleton, 2);
    EXPECT_EQ(skeleton.FindSlot("Front")->attachment, nullptr);  // only summer has it bare
    EXPECT_FLOAT_EQ(skeleton.FindBone("Body")->position.y, 8);

    skeleton.SetToSetupPose();
    skeleton.SetSkin("Summer");
    EXPECT_EQ(skeleton.FindSlot("Front")->attachment->position.x, 7);

    // The arm's end reaches the hand, bent either way.
    for (int bend : {1, -1}) {
        skeleton.SetToSetupPose();
        skeleton.FindBone("Hand")->position = {22, 9};
        skeleton.constraints[0] = {1, bend};
        skeleton.UpdateWorld();
        EXPECT_LT(glm::distance(skeleton.FindBone("Lower")->ToSkeleton({10, 0}), Vec2(22, 9)), 0.01f);
        EXPECT_EQ(skeleton.FindBone("Lower")->rotation > 0, bend > 0);
    }
}

TEST(SkeletonTest, TextsTellWhereTheyAreWrong) {
    const std::pair<const char*, const char*> cases[] = {
        {"A 1\nbone B\nbone B", "Test.skeleton:3: there is another bone 'B'"},
        {"bone B in C", "1: there is no bone 'C' above"},
        {"A 1 {\n Late 2 }", "a key comes later"},
        {"bone B\nA 1 { \nB.turn [0 x] }", "3: expected a number"},
        {"A 1 {", "has no end"},
        {"A", "expected a number, found ''"},
        {"bone R; bone A; bone B; ik X A B to R", "a bone and its child"},
        {"A 1 { C.fly [0 1] }", "can't be animated"},
    };
    for (auto& [text, message] : cases) {
        try {
            Parse(text);
            ADD_FAILURE() << text;
        } catch (const std::exception& error) {
            EXPECT_THAT(error.what(), HasSubstr(message));
        }
    }
}

TEST(SkeletonTest, FiguresStepInFramesAndBonesTieObjects) {
    auto data = Parse("bone Body; bone Arm in Body at 10 0; Lift 1 { Arm.move [0 0 0 even, 1 0 10] }");
    Object& figure = Object::Create("figure");
    auto& animation = figure.Add<SkeletalAnimation>();
    animation.data = *data;
    animation.Initialize();
    Object& lamp = Object::Create("lamp", &figure);
    auto& tie = lamp.Add<UtilityBone>();
    tie.boneName = "Arm";
    animation.SetAnimationName("Lift");
    EXPECT_EQ(animation.AnimationName(), "Lift");

    // A handler may hold the time; it is not called within itself.
    int posed = 0;
    {
        On held{animation.Posed, [&](SkeletalAnimation& one) {
                    ++posed;
                    one.GetTracks().Current(0)->SetTime(0.3f);
                    one.Step(0);
                }};
        Application::Step(0.05f);
    }
    EXPECT_EQ(posed, 1);
    EXPECT_LT(glm::distance(lamp.transform.Position(), Vec3(10, 3, 0)), 1e-4f);

    tie.SetMode(UtilityBone::Mode::Override);
    lamp.transform.SetPosition({-4, 6, 0});
    Application::Step(0.05f);
    EXPECT_LT(glm::distance(animation.BonePosition("Arm"), Vec2(-4, 6)), 1e-4f);

    On gone{animation.Posed, [&] { figure.DestroyNow(); }};
    Application::Step(0.05f);
    Application::Step(0.05f);
}

}  // namespace
}  // namespace engine
