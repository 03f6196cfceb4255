/*
 * Follows figures from their text to what the device is told to draw, on a virtual clock and a
 * screen of 200 by 200, with nothing really drawn. The fixture writes an atlas, its texture and
 * one figure into a folder, and takes all of it down again. The tests but the last make that
 * figure as an object; they step the application so that clips and renderers run, or set a number
 * of the pose by hand and ask for a bone. The last one gives bad texts to the parser alone.
 */
#include <gmock/gmock.h>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/figure/FigureRenderer.h"
#include "engine/graphics/Device.h"
#include "engine/render/Camera.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"

namespace engine {
namespace {

using testing::HasSubstr;

// A key of a clip is a time, then x, y and z: Wave holds Arm.turn.z at 90, Walk lifts the hips to
// y 10 at second 1 and lowers them by second 2. The tests count on these numbers, and on Wave
// being first.
constexpr auto person = R"(
bone Hips at 0 30 0
bone Head in Hips at 0 40 0        # the neck
bone Arm in Hips at 20 20 0
ball red Hips at 0 0 0 size 20 30 20
ball red Head at 0 10 0 size 10 10 10
limb red Arm from 0 0 0 to 0 -20 0 r 5 4
Wave 1 {
    Arm.turn [0 0 0 90]
}
Walk 2 {
    Hips.move [0 0 0 0, 1 0 10 0, 2 0 0 0]
}
)";

class FigureTest : public testing::Test {
protected:
    FigureTest() {
        Clock::MakeVirtual();
        Device::SetScreenSize({200, 200});
        auto made = std::make_unique<RecordingDevice>();
        device = made.get();
        Device::SetCurrent(std::move(made));
        Files::Delete(folder);
        Files::Write(folder + "/resources/Atlases/Balls.json",
                     R"({"textures": ["Atlases/Balls"], "sprites": [{"name": "red", "outer": [0, 0, 4, 4]},
                                                                   {"name": "Shade", "outer": [4, 0, 4, 4]}]})");
        Files::Write(folder + "/resources/Atlases/Balls.texture", Texture(8, 4).EncodePacked());
        Files::Write(folder + "/resources/Figures/Pat.figure", person);
        Files::SetAssetFolder(folder);
        // After the folder is set, so that nothing loaded for an earlier test answers for the
        // files just written.
        Resources::Reset();
    }
    ~FigureTest() override {
        // Objects go before the resources they use, and the device last; `device` points to
        // nothing from then on.
        Scene::Clear();
        Resources::Reset();
        Files::Delete(folder);
        Device::SetCurrent(nullptr);
    }
    const std::string folder = testing::TempDir() + "/figure-assets";
    RecordingDevice* device;
};

TEST_F(FigureTest, StandsOnTheMapAsOneQuadAndLooksWhereItsObjectDoes) {
    auto& camera = Object::Create("camera").Add<Camera>();
    camera.orthographicSize = 100;
    camera.GetTransform().SetLocalAngles({36.87f, -45, 0});
    auto& pat = Create("Figures/Pat");
    auto& figure = *pat.Get<FigureRenderer>();
    figure.tint = {1, 1, 1, 0.5f};
    pat.transform.SetLocalAngles({0, 135, 0});  // towards the camera
    // Cleared before each step, so only what the second frame drew is left.
    for (int i = 0; i < 2; ++i) device->records.clear(), Application::Step(0.01f);
    ASSERT_EQ(device->records.size(), 2u);  // its page, then the map
    const auto& corners = device->records.back().vertices;
    ASSERT_EQ(corners.size(), 4u);
    EXPECT_TRUE(device->records.back().calls[0].isUpright);
    // White at half alpha, with the colour multiplied by it: 0.5 * 255 is rounded to 128 in all
    // four.
    EXPECT_EQ(corners[0].color, (Pixel{128, 128, 128, 128}));
    // 82 units of height are seen from above, 0.8 of them; its feet are a little below the middle of the picture.
    EXPECT_NEAR(corners[3].position.y, 0.75f, 0.08f);
    EXPECT_NEAR(corners[0].position.y, -0.15f, 0.08f);
    // Its left arm is to our right.
    EXPECT_GT(camera.WorldToScreen(figure.BonePosition("Arm")).x, 110);
    // Half a turn from 135, so it looks the way the camera does, and the same arm is left of the
    // middle, x 100.
    pat.transform.SetLocalAngles({0, -45, 0});
    EXPECT_LT(camera.WorldToScreen(figure.BonePosition("Arm")).x, 90);
}

TEST_F(FigureTest, WhatIsHeldTurnsWithTheHand) {
    auto& pat = Create("Figures/Pat");
    auto& figure = *pat.Get<FigureRenderer>();
    pat.transform.SetLocalAngles({0, 135, 0});  // towards us
    // Points into the pose itself: a new value counts at the next question, without a step.
    float& arm = *figure.FindNumber("Arm.turn.z");
    arm = 0;
    EXPECT_NEAR(figure.BoneTurn("Arm"), 0, 0.1f);
    arm = 30;
    const float raised = figure.BoneTurn("Arm");
    EXPECT_GT(std::abs(raised), 25);
    arm = -30;
    EXPECT_NEAR(figure.BoneTurn("Arm"), -raised, 0.1f);
    EXPECT_EQ(figure.BoneTurn("Wing"), 0);
}

TEST_F(FigureTest, AClipLeavesNothingOfTheOneBefore) {
    auto& pat = Create("Figures/Pat");
    auto& player = *pat.Get<ClipPlayer>();
    auto& arm = *pat.Get<FigureRenderer>()->FindNumber("Arm.turn.z");
    Application::Step(0.01f);
    EXPECT_TRUE(player.IsPlaying("Wave"));  // the first one
    EXPECT_FLOAT_EQ(arm, 90);
    player.CrossFade("Walk", 1);
    for (int i = 0; i < 2; ++i) Application::Step(0.25f);
    // Half of the fade of one second is over: 90 from Wave and nothing from Walk make 45.
    EXPECT_NEAR(arm, 45, 1);
    for (int i = 0; i < 2; ++i) Application::Step(0.25f);
    EXPECT_FLOAT_EQ(arm, 0);
    // Walk has run for four steps of 0.25, so it is at its key of second 1, and the fade no longer
    // lessens it.
    EXPECT_NEAR(*pat.Get<FigureRenderer>()->FindNumber("Hips.move.y"), 10, 0.1f);
    EXPECT_EQ(pat.Get<FigureRenderer>()->FindNumber("Tail.turn.x"), nullptr);
}

TEST_F(FigureTest, WhoIsSeenInACloseUpGoesOnWhileOthersLeaveMemory) {
    auto& pat = Create("Figures/Pat");
    auto& figure = *pat.Get<FigureRenderer>();
    figure.isCloseUp = true;
    EXPECT_GT(figure.Measure().height, 50);
    Resources::UnloadUnused();
    Application::Step(0.01f);
    // 90 comes from Wave, so its clip still drives the pose after the unloading.
    EXPECT_FLOAT_EQ(*figure.FindNumber("Arm.turn.z"), 90);
}

TEST_F(FigureTest, SaysWhatIsWrongAndWhere) {
    // The number before a colon is the line in the text, from 1. The case of 'mauve' needs the
    // fixture's atlas.
    const std::pair<const char*, const char*> cases[] = {
        {"", "it has no bones"},
        {"bone A\nball red B", "2: there is no bone 'B' above"},
        {"bone A in B", "1: there is no bone 'B' above"},
        {"bone A\nball mauve A", "2: 'Atlases/Balls' has no 'mauve'"},
        {"bone A\nball red A at 1 2", "2: expected a number"},
        {"bone A\nball red A colour 3", "2: a ball has no 'colour'"},
        {"bone A\nlimb red A from 1 1 1 to 1 1 1", "2: a limb needs two ends"},
        {"bone A\nturned red A profile 3 4", "2: expected 'profile'"},
        {"bone A\nWalk 1 {\nA.size [0 1 1 1]\n}", "3: expected turn or move"},
        {"bone A\nWalk 1 {\nA.turn [0 1 1]\n}", "3: expected a number"},
        {"bone A\nWalk 1 {", "the last clip has no '}'"},
    };
    for (auto& [text, message] : cases) {
        try {
            Figure::Parse(text, "F.figure");
            ADD_FAILURE() << text;
        } catch (const std::exception& error) {
            EXPECT_THAT(error.what(), HasSubstr(message)) << text;
        }
    }
}

}  // namespace
}  // namespace engine
