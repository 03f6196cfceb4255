#include "engine/base/Clock.h"
#include "game/feature/testing/TestGame.h"
#include "game/liveops/FeaturesTestTypes.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Notifications.h"

namespace liveops::testtypes {
namespace {

constexpr int hour = 3600, day = 86'400;

class FeaturesTest : public testing::Test {
protected:
    FeaturesTest() { Begin(); }
    void Begin(IFeatureTypeHandler::Facts facts = {.type = "race", .metaVersion = 2}) {
        activation.reset();
        handler = std::make_unique<RaceHandler>(game.Get<FeatureManager>(), std::move(facts));
        activation = std::make_unique<RaceActivation>(*handler);
        game.Frames(3);
    }
    void Away(int seconds) {
        activation.reset();
        handler.reset();
        game.Away(seconds);
        Begin();
    }
    backend::FeatureDTO Race(std::string id, int secondsLeft, Json meta = Json::Object{{"goal", 20}}) {
        return {.Id = std::move(id),
                .Type = "race",
                .EndAt = game.Now() + secondsLeft,
                .Meta = std::move(meta),
                .MetaVersion = 2};
    }
    FeatureManager& Manager() { return game.Get<FeatureManager>(); }
    bool Reported(const char* event) { return game.Get<analytics::Analytics>().Last(event); }

    features::TestGame game;
    std::unique_ptr<RaceHandler> handler;
    std::unique_ptr<RaceActivation> activation;
};

}  // namespace

TEST_F(FeaturesTest, AScheduledFeatureBeginsAndEndsAtQuietMomentsAndKeepsItsData) {
    std::string heard;
    On begun{activation->FeatureActivated, [&](auto& running) { heard += "+" + running.Id() + " "; }};
    On ended{activation->FeatureDeactivated, [&](auto& running) { heard += "-" + running.Id() + " "; }};
    activation->EndOrBegin();
    game.Schedule({Race("r1", 2 * day)});
    activation->level = 0;
    activation->EndOrBegin();
    EXPECT_EQ(heard, "");
    EXPECT_TRUE(Manager().Describe().contains("r1 (race): LevelReached")) << Manager().Describe();
    activation->level = 1;
    activation->EndOrBegin();
    activation->EndOrBegin();
    EXPECT_EQ(heard, "+r1 ");
    game.Get<analytics::Analytics>().LogEvent(FeatureFacts{});
    EXPECT_EQ(game.Get<analytics::Analytics>().Last("FeatureGlobalState")->Write(),
              R"({"AllActiveFeatureTypes":"race","AllActiveFeatureInstances":"r1"})");
    EXPECT_EQ(handler->GetMetaData()->Goal, 20);
    handler->Data()->Progress = 7;
    handler->Type().Won = 3;
    handler->Save();

    const auto answers = std::exchange(game.backend.answers, {});  // no network, and another start
    Away(day);
    ASSERT_TRUE(handler->Data());
    EXPECT_EQ(handler->Data()->Progress, 7);
    EXPECT_EQ(handler->GetMetaData()->Goal, 20);
    EXPECT_NEAR(activation->GetSecondsLeft(), day, 5);
    Away(day);
    EXPECT_TRUE(activation->HasActiveFeature()) << "nothing ends by itself";
    EXPECT_EQ(activation->GetSecondsLeft(), 0);
    activation->EndOrBegin();
    EXPECT_TRUE(handler->Data()) << "only this phone's clock says so";
    game.backend.answers = answers;
    game.Seconds(16);
    activation->EndOrBegin();
    EXPECT_FALSE(handler->Data());
    EXPECT_EQ(handler->Type().Won, 3);
    EXPECT_FALSE(activation->ShouldActivateFeature()) << "it never begins again";
    EXPECT_TRUE(Reported("featureEnded"));
}

TEST_F(FeaturesTest, WhenAFeatureCanBegin) {
    struct Case {
        const char* why;
        backend::FeatureDTO feature;
    };
    const int64_t now = game.Now();
    const std::vector<Case> cases{
        {"", {.Id = "a", .Type = "race"}},
        {"", {.Id = "a", .Type = "race", .EndAt = now + 700, .MinDuration = 600}},
        {"its time is over", {.Id = "a", .Type = "race", .EndAt = now + 590, .MinDuration = 600}},
        {"it has not begun", {.Id = "a", .Type = "race", .StartAt = now + 60}},
        {"it is for a newer version", {.Id = "a", .Type = "race", .MetaVersion = 3}},
        {"its metadata is missing", {.Id = "a", .Type = "race", .Meta = Json::Object{{"odd", 1}}, .MetaVersion = 1}},
        {"", {.Id = "a", .Type = "race", .Meta = Json::Object{{"g", 4}}, .MetaVersion = 1}},
        {"this version has no such feature", {.Id = "a", .Type = "chess"}},
    };
    for (auto& one : cases) {
        auto feature = one.feature;
        if (feature.MetaVersion == 0) feature.MetaVersion = 2;
        game.Schedule({feature});
        FeatureData data{feature.Id, feature.Type,       feature.StartAt ? feature.StartAt : now - 1, feature.EndAt,
                         0,          feature.MinDuration};
        EXPECT_EQ(Manager().WhyUnavailable(data), one.why);
        EXPECT_EQ(activation->ShouldActivateFeature(), std::string_view(one.why).empty()) << one.why;
    }
}

TEST_F(FeaturesTest, TheNextOneIsAskedForOnceItHasBegun) {
    auto later = Race("r2", day);
    later.StartAt = game.Now() + 30;
    game.Schedule({later});
    const size_t asked = game.backend.asked.size();
    game.Seconds(38);
    EXPECT_EQ(game.backend.asked.size(), asked);
    game.Seconds(5);
    EXPECT_EQ(game.backend.asked.size(), asked + 1);
    EXPECT_TRUE(activation->ShouldActivateFeature());
}

TEST_F(FeaturesTest, WhatTheServiceTakesAwayEndsAsItsTypeWants) {
    game.Schedule({Race("r1", day)});
    activation->EndOrBegin();
    auto longer = Race("r1", 2 * day);
    game.Schedule({longer});
    EXPECT_NEAR(activation->GetSecondsLeft(), 2 * day, 5) << "it follows the schedule";
    EXPECT_TRUE(game.Get<platform::LocalNotifications>().Contains("r1_expires_3600"));
    game.Schedule({});
    EXPECT_TRUE(activation->ShouldDeactivateFeature());
    EXPECT_TRUE(Reported("featureRemovedFromDashboard"));
    EXPECT_FALSE(game.Get<platform::LocalNotifications>().Contains("r1_expires_3600"));
}

TEST_F(FeaturesTest, WhatRunsIsNotDisturbedByWhatIsScheduledLater) {
    game.Schedule({Race("r1", day)});
    activation->EndOrBegin();
    auto earlier = Race("r0", day), newer = Race("r1", day, Json::Object{{"aim", 20}});
    earlier.StartAt = game.Now() - day;
    newer.StartAt = game.Now() - hour;
    newer.MetaVersion = 3;
    game.Schedule({earlier, newer});
    activation->EndOrBegin();
    EXPECT_EQ(activation->FeatureID(), "r1") << "another of its type comes before it, and its metadata is too new";
    EXPECT_EQ(handler->GetMetaData()->Goal, 20);
}

TEST_F(FeaturesTest, OfTwoAtTheSameTimeTheSecondBeginsWhenTheFirstIsOver) {
    game.Schedule({Race("r1", day), Race("r2", 2 * day)});
    activation->EndOrBegin();
    EXPECT_EQ(activation->FeatureID(), "r1");
    activation->DeactivateFeature();  // the player is through with it
    activation->EndOrBegin();
    EXPECT_EQ(activation->FeatureID(), "r2");
    EXPECT_EQ(handler->GetMetaData()->Goal, 20);
}

TEST_F(FeaturesTest, TheGameMayBeginOneByItself) {
    EXPECT_FALSE(activation->ShouldActivateLocalFeature(4));
    ASSERT_TRUE(activation->ShouldActivateLocalFeature(5));
    activation->ActivateLocalFeature();
    const std::string first = activation->FeatureID();
    EXPECT_TRUE(first.starts_with("local-"));
    game.Schedule({});
    EXPECT_NEAR(activation->GetSecondsLeft(), hour, 5) << "the service does not know it, so it can't take it away";
    activation->DeactivateFeature();
    activation->ActivateLocalFeature();
    EXPECT_NE(activation->FeatureID(), first) << "both have begun in the same second";
}

TEST_F(FeaturesTest, TheClockOfTheDeviceChangesLittle) {
    game.Schedule({Race("r1", 2 * day)});
    activation->EndOrBegin();
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 5000ll * day);
    game.Seconds(1);
    EXPECT_NEAR(activation->GetSecondsLeft(), 2 * day, 5) << "no countdown jumps while somebody looks";
}

TEST_F(FeaturesTest, AVersionWithNewerMetadataLiftsWhatRuns) {
    activation.reset();
    handler.reset();
    game.Away(0);
    Begin({.type = "race", .metaVersion = 1});
    game.Schedule({{.Id = "r1", .Type = "race", .EndAt = game.Now() + day, .Meta = Json::Object{{"g", 8}}}});
    activation->EndOrBegin();
    Away(0);
    EXPECT_EQ(handler->GetMetaData()->Goal, 8);
}

TEST_F(FeaturesTest, WhatRunsOnAnotherDeviceGoesOnHereAtOnce) {
    game.Schedule({Race("r1", day), Race("r2", day)});
    auto state = game.Get<persistence::UserSettings>().GetSettings<FeatureManagerPersistableState>();
    auto cloud = *state;
    ActivatedFeatureInstanceData there;
    there.Feature() = {"r2", "race", game.Now() - hour, game.Now() + day};
    cloud.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas = {there};
    state->MergeFromOther(cloud, nullptr);
    game.Frames(4);
    EXPECT_EQ(activation->FeatureID(), "r2");
    EXPECT_EQ(handler->GetMetaData()->Goal, 20);
}

TEST_F(FeaturesTest, TwoDevicesBecomeOne) {
    game.Schedule({Race("r1", day)});
    activation->EndOrBegin();
    handler->Data()->Progress = 4;
    const auto state = [&] {
        return *game.Get<persistence::UserSettings>().GetSettings<FeatureManagerPersistableState>();
    };
    auto cloud = state();
    auto& there = cloud.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas.front();
    there.CustomData.As<RaceData>().Progress = 9;
    cloud.DeactivatedFeatures = {"b", "d"};
    auto merged = state();
    merged.DeactivatedFeatures = {"a", "b", "c"};
    merged.MergeFromOther(cloud, nullptr);
    EXPECT_EQ(merged.DeactivatedFeatures, (std::vector<std::string>{"b", "a", "d", "c"}));
    const auto running = [&] { return merged.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas; };
    ASSERT_EQ(running().size(), 1u);
    EXPECT_EQ(running()[0].CustomData.As<RaceData>().Progress, 9);

    // There another race is running, for longer: it is kept, and this one is over.
    there.Feature().Id = "r9";
    there.Feature().EndUnixTime += day;
    merged = state();
    merged.MergeFromOther(cloud, nullptr);
    EXPECT_EQ(running()[0].Id(), "r9");
    EXPECT_TRUE(merged.IsDeactivated("r1"));

    // One that is over here does not come back from there.
    merged = state();
    merged.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas.clear();
    merged.DeactivatedFeatures = {"r9"};
    merged.MergeFromOther(cloud, nullptr);
    EXPECT_TRUE(running().empty());
}

}  // namespace liveops::testtypes
