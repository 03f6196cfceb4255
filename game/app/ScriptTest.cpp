#include "game/app/Script.h"

#include "game/feature/testing/TestGame.h"
#include "game/levelplay/LevelFlows.h"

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

TEST(ScriptTest, AComplaintTellsWhatHasTakenTheLastTap) {
    features::TestGame game;
    game.ShowMap();
    game.Get<levelplay::LevelFlows>().StartNextLevelFlow();
    auto script = Script::Read("until LevelStartView\nwait 1\ntap MainMapButtonsView(Clone)/Play\nuntil GameView");
    while (script.BeforeFrame()) game.Frames(1);
    EXPECT_TRUE(script.Complaint().contains("The last tap, on 'Play', was taken by")) << script.Complaint();
}

}  // namespace app
