#include "engine/base/Durations.h"
#include "engine/scene/Template.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/foundation/FeatureGuard.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/LiveFeatureTestTypes.h"
#include "game/liveops/spare/FeatureActiveInstantiator.h"
#include "game/persistence/UserSettings.h"

namespace liveops::testtypes {
namespace {

class LiveFeatureTest : public testing::Test {
protected:
    using Acorns = LiveFeature<AcornsMetaData, AcornsData>;
    LiveFeatureTest() { Begin(); }
    void Begin(std::string type = "acorns", Moment moment = Moment::Map, bool many = false) {
        event.emplace(game.Get<FeatureManager>(),
                      Acorns::Options{.type = std::move(type),
                                      .many = many,
                                      .moment = moment,
                                      .conditions = {{"LevelReached", [this] { return level >= 12; }},
                                                     {"GoalInReach", [](auto& meta) { return meta.Goal <= 20; }}},
                                      .begun = [](auto& data) { data.Acorns = 1; },
                                      .ended =
                                          [this](auto& over) {
                                              heard +=
                                                  fmt::format("{} {}/{} ", over.id, over.data.Acorns, over.meta.Goal);
                                          }});
    }
    backend::FeatureDTO Listed(std::string id, int secondsLeft = oneDay, int goal = 20) {
        return {.Id = std::move(id),
                .Type = "acorns",
                .EndAt = game.Now() + secondsLeft,
                .Meta = Json::Object{{"goal", goal}}};
    }

    features::TestGame game;
    std::optional<Acorns> event;
    int level = 12;
    std::string heard;
};

}  // namespace

TEST_F(LiveFeatureTest, ItBeginsAtTheMapAndEndsThereWithItsLastData) {
    game.Schedule({Listed("a1")});
    EXPECT_FALSE(event->IsOn());
    EXPECT_FALSE(event->Data());
    game.ShowMap();
    ASSERT_TRUE(event->IsOn());
    EXPECT_EQ(event->Id(), "a1");
    EXPECT_EQ(event->Meta()->Goal, 20);
    event->Data()->Acorns += 4;
    event->Save();

    event.reset();
    game.Away(oneDay);
    Begin();
    game.Seconds(1);
    EXPECT_FALSE(event->IsOn()) << "its time is over";
    ASSERT_TRUE(event->Data()) << "but nothing ends under a player's finger";
    EXPECT_EQ(heard, "");
    game.ShowMap();
    EXPECT_EQ(heard, "a1 5/20 ");
    EXPECT_FALSE(event->Data());
}

TEST_F(LiveFeatureTest, ATemplateMayHaveAPartOnlyWhileItIsOn) {
    const auto flag = engine::Template::Make("Flag"), view = engine::Template::Make("View");
    auto& place = view->Root().Add<FeatureActiveInstantiator>();
    place.Template = flag.get();
    place.featureType = "acorns";
    const auto hasFlag = [&] { return !view->Create().Children().empty(); };
    EXPECT_FALSE(hasFlag());
    game.Schedule({Listed("a1")});
    game.ShowMap();
    EXPECT_TRUE(hasFlag());
    event->End();
    EXPECT_FALSE(hasFlag());
}

TEST_F(LiveFeatureTest, TheFirstConditionThatDoesNotHoldIsNamed) {
    game.Schedule({Listed("a1", oneDay, 30)});
    const auto why = [&] { return game.Get<FeatureManager>().Describe(); };
    level = 11;
    EXPECT_TRUE(why().contains("a1 (acorns): LevelReached")) << why();
    level = 12;
    EXPECT_TRUE(why().contains("a1 (acorns): GoalInReach")) << why();
    event->EndOrBegin();
    EXPECT_FALSE(event->IsOn());
    game.Schedule({Listed("a1", oneDay, 30), Listed("a2", 2 * oneDay)});
    EXPECT_TRUE(why().contains("a1 (acorns): GoalInReach")) << "also beside one that begins next\n" << why();

    game.Schedule({Listed("a1"), Listed("a2", 2 * oneDay)});
    event->EndOrBegin();
    EXPECT_TRUE(why().contains("a2 (acorns): it waits for the end of a1")) << why();
}

TEST_F(LiveFeatureTest, OneThatHasFailedIsNotAskedAgain) {
    event.reset();
    game.GuardFeatures();
    std::optional<foundation::FeatureGuard::Building> folder{"game/features/acorns"};
    LiveFeature<> failing{
        game.Get<FeatureManager>(),
        {.type = "acorns", .conditions = {{"Fails", []() -> bool { throw std::runtime_error("no"); }}}}};
    folder.reset();
    game.Schedule({Listed("a1")});
    game.ShowMap();
    const std::string told = game.Get<FeatureManager>().Describe();
    EXPECT_TRUE(told.contains("a1 (acorns): Enabled") && told.contains("game/features/acorns has failed")) << told;
}

TEST_F(LiveFeatureTest, OfATypeThatMayHaveSeveralAllBeginAndEachEndsByItself) {
    Begin("offer", Moment::Own, true);
    std::vector scheduled{Listed("a1"), Listed("a2", oneDay, 30), Listed("a3", 2 * oneDay)};
    for (auto& one : scheduled) one.Type = "offer";
    game.Schedule(scheduled);
    game.ShowMap();
    EXPECT_FALSE(event->IsOn()) << "it chooses its moment itself";
    event->EndOrBegin();
    const auto ids = [&] {
        std::string all;
        for (auto& one : event->All()) all += fmt::format("{}:{} ", one.id, one.data.Acorns);
        return all;
    };
    EXPECT_EQ(ids(), "a1:1 a3:1 ");
    const std::string told = game.Get<FeatureManager>().Describe();
    EXPECT_TRUE(told.contains("a2 (offer): ")) << told;
    EXPECT_FALSE(told.contains("a1 (offer): ") || told.contains("a3 (offer): ")) << "what is on can't begin\n" << told;
    EXPECT_TRUE(event->BeginAnyway()) << "for a developer: the one that is not on yet";
    EXPECT_EQ(ids(), "a1:1 a3:1 a2:1 ");
    event->End("a2");
    heard.clear();

    event->All()[1].data.Acorns = 7;
    event->End("a1");
    EXPECT_EQ(ids(), "a3:7 ");
    event->EndOrBegin();
    EXPECT_EQ(ids(), "a3:7 ");
    EXPECT_EQ(heard, "a1 1/20 ");
}

TEST_F(LiveFeatureTest, WhatSeemsOverIsHiddenAndEndsOnceTheServiceHasSaidSo) {
    game.Schedule({Listed("a1")});
    event->EndOrBegin();
    event.reset();
    const auto answers = std::exchange(game.backend.answers, {});
    game.Away(40 * oneDay);  // or the phone's clock is ahead
    Begin();
    game.ShowMap();
    EXPECT_FALSE(event->IsOn());
    EXPECT_EQ(heard, "");
    game.backend.answers = answers;
    game.Seconds(40);
    EXPECT_EQ(heard, "") << "not under the player's finger";
    event->EndOrBegin();
    EXPECT_EQ(heard, "a1 1/20 ") << "it has asked again by itself";
}

// ---- Two phones ----

class TwoPhones : public LiveFeatureTest {
protected:
    TwoPhones() {
        game.Schedule({Listed("a1")});
        event->EndOrBegin();
    }
    FeatureManagerPersistableState& State() {
        return *game.Get<persistence::UserSettings>().GetSettings<FeatureManagerPersistableState>();
    }
    // As another phone, or this one earlier, has it.
    FeatureManagerPersistableState With(int acorns, bool isOver = false) {
        auto copy = State();
        auto& type = copy.FeatureTypeDatas["acorns"];
        if (type.ActivatedFeatureInstanceDatas.empty()) type.ActivatedFeatureInstanceDatas = {type.Ended[0].Instance};
        auto& running = type.ActivatedFeatureInstanceDatas[0];
        running.CustomData.As<AcornsData>().Acorns = acorns;
        type.Ended.clear();
        copy.DeactivatedFeatures.clear();
        if (!isOver) return copy;
        type.Ended = {{running, {Json::Object{{"goal", 20}}, 1}, EndReason::Time, true}};
        type.ActivatedFeatureInstanceDatas.clear();
        copy.MarkAsDeactivated("a1");
        return copy;
    }
    void Meet(const FeatureManagerPersistableState& there, const FeatureManagerPersistableState& last) {
        State().MergeFromOther(there, &last);
        game.Get<persistence::UserSettings>().SettingsMerged.Raise();
    }
};

TEST_F(TwoPhones, WhatBothHaveEarnedAddsUp) {
    event->Data()->Acorns = 13;
    Meet(With(16), With(10));
    EXPECT_EQ(event->Data()->Acorns, 19);
    EXPECT_EQ(heard, "");
}

TEST_F(TwoPhones, WhatBothHaveBegunSinceTheyMetAddsUpToo) {
    event->Data()->Acorns = 13;
    auto last = With(10);
    last.FeatureTypeDatas["acorns"].ActivatedFeatureInstanceDatas.clear();
    Meet(With(16), last);
    EXPECT_EQ(event->Data()->Acorns, 29);
    event->Data()->Acorns = 13;
    Meet(With(16), {});
    EXPECT_EQ(event->Data()->Acorns, 29);
}

TEST_F(TwoPhones, AnEndOnTheOtherIsToldHereWithAllThatWasReached) {
    event->Data()->Acorns = 13;
    const auto there = With(16, true);
    Meet(there, With(10));
    EXPECT_FALSE(event->Data());
    EXPECT_EQ(heard, "a1 19/20 ");
    Meet(there, there);
    game.Frames(2);
    EXPECT_EQ(heard, "a1 19/20 ") << "once";
}

TEST_F(TwoPhones, ProgressThatComesAfterTheEndIsToldToo) {
    event->Data()->Acorns = 13;
    const auto last = With(13);
    event->End();
    EXPECT_EQ(heard, "a1 13/20 ");
    Meet(With(15), last);
    EXPECT_FALSE(event->Data());
    EXPECT_EQ(heard, "a1 13/20 a1 15/20 ");
    Meet(With(15, true), With(15));
    EXPECT_EQ(heard, "a1 13/20 a1 15/20 ") << "nothing new";
}

}  // namespace liveops::testtypes
