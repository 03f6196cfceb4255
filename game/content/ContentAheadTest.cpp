#include "game/content/ContentAhead.h"

#include "engine/base/Files.h"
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

TEST(ContentAheadTest, LittleIsFetchedBeforeTheThirdDay) {
    int64_t bytes = 0;
    for (auto& bundle : AssetBundleUrlDatabase::Load("AutomaticAssetBundleUrlDatabase").entries)
        if (!bundle.IsLocal && bundle.FromDay < 3)
            bytes += engine::Files::Length(engine::Files::AssetFolder() + "/fetched/" + bundle.Filename);
    EXPECT_GT(bytes, 1'000'000);
    EXPECT_LT(bytes, 15'000'000);
}
