#include "engine/assets/Resources.h"
#include "engine/base/Durations.h"
#include "game/economy/Inventory.h"
#include "game/economy/ItemDefinitions.h"
#include "game/feature/testing/TestGame.h"
#include "game/liveops/FeatureManager.h"
#include "service/Schedule.h"

namespace app {

TEST(ScheduleTest, FeaturesUnderstandWhatIsScheduledForThem) {
    features::TestGame game;
    game.GetAll();
    auto& manager = game.Get<liveops::FeatureManager>();
    const Json files = Json::Parse(*engine::Resources::ReadFile("Schedule/schedule", ".json"));
    for (auto& [name, entry] : files.Entries()) {
        const auto feature = JsonSerializer::FromJson<service::ScheduledFeature>(entry);
        auto* handler = manager.FindHandler(feature.Type);
        ASSERT_TRUE(handler) << name << ": the game has no '" << feature.Type << "'";
        game.Schedule({{.Id = name,
                        .Type = feature.Type,
                        .EndAt = game.Now() + oneDay,
                        .Meta = feature.Meta,
                        .MetaVersion = feature.MetaVersion.value_or(handler->facts.metaVersion)}});
        const std::string told = manager.Describe();
        EXPECT_TRUE(told.contains(name)) << told;
        EXPECT_FALSE(told.contains("ReadableMetaData")) << told;
    }
}

TEST(ScheduleTest, WhatNamesNoVersionIsRead) {
    features::TestGame game;
    game.GetAll();
    for (auto* type : {"season-pass-double-tokens", "merge-board", "find-the-difference", "wheel-of-fortune",
                       "shop-coins-multiplier", "endless-offer"}) {
        liveops::IFeatureTypeHandler& handler = *game.Get<liveops::FeatureManager>().FindHandler(type);
        EXPECT_TRUE(handler.UpgradeMetaData(Json::Object{}, 0, 1)) << type;
    }
}

TEST(ScheduleTest, NobodyWinsABoosterThatHasNoButton) {
    features::TestGame game;
    const std::string schedule = *engine::Resources::ReadFile("Schedule/schedule", ".json");
    const auto& items = game.Get<economy::InventoryService>().Definitions();
    for (auto* booster : items.GetAllItemsMetaData<economy::BoosterMetaData>())
        EXPECT_TRUE(booster->ShouldBeVisible() || !schedule.contains('"' + booster->Id() + '"')) << booster->Id();
}

}  // namespace app
