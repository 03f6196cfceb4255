#include "game/app/Script.h"

#include "game/feature/testing/TestGame.h"

namespace app {

TEST(ScriptTest, WhatNeverGoesEndsTheWayThroughALevel) {
    features::TestGame game;
    game.Frames(1);
    engine::Object::Create("GameView");
    engine::Object::Create("touch", &engine::Object::Create("BasicRewardView(Clone)"));
    auto script = Script::Read("advance 1");
    int frames = 0;
    for (; frames < 4000 && script.BeforeFrame(); ++frames) game.Frames(1);
    EXPECT_LT(frames, 4000);
    EXPECT_TRUE(script.Complaint().contains("'advance 1' got stuck")) << script.Complaint();
}

}  // namespace app
