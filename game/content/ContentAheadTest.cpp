#include "game/content/ContentAhead.h"

#include "engine/device/WebTrouble.h"
#include "game/feature/testing/TestGame.h"

using namespace content;

TEST(ContentAheadTest, WhatCannotBeHadKeepsNothingElseWaiting) {
    features::TestGame game;
    auto isHere = [&](const char* bundle) { return game.Get<ExistenceQuerier>().IsAssetBundleCached({bundle, {}}); };
    engine::WebFail(404, "*/House_Ground*");
    game.Get<ContentAhead>();
    game.Seconds(60);
    EXPECT_FALSE(isHere("House_Ground"));
    EXPECT_TRUE(isHere("Woods_Clearing")) << "the last but one";
    engine::WebOk();
    game.Seconds(60);
    EXPECT_TRUE(isHere("House_Ground"));
}
