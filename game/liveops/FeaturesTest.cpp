#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/scene/Application.h"
#include "game/analytics/Analytics.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/LiveContent.h"
#include "game/feature/testing/TestGame.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/FeatureReports.h"
#include "game/liveops/FeaturesTestTypes.h"
#include "game/liveops/spare/MainMapFeatures.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Notifications.h"
#include "game/views/FadedToBlack.h"

namespace liveops::testtypes {
namespace {

constexpr int hour = 3600, day = 86'400;

class FeaturesTest : public testing::Test {
protected:
    FeaturesTest() { Begin(); }
    // Its metadata has two versions: the first calls the goal "g".
    void Begin(int metaVersion = 2) {
        race.reset();
        race.emplace(game.Get<FeatureManager>(),
                     RaceEvent::Options{.type = "race",
                                        .metaVersion = metaVersion,
                                        .endsAtLogout = true,
                                        .moment = Moment::Own,
                                        .conditions = {{"LevelReached", [this] { return level >= 1; }}},
                                        .begun = [this](auto&) { heard += "+" + race->Id() + " "; },
                                        .ended = [this](auto& over) { heard += "-" + over.id + " "; },
                                        .remindAt = [this] { return reminders; },
                                        .reminder = [](int seconds, auto&) { return fmt::format("{} left", seconds); },
                                        .upgrade = [](Json json, int) -> std::optional<Json> {
                                            if (!json.Has("g")) return std::nullopt;
                                            return Json::Object{{"goal", json["g"]}};
                                        }});
        game.Frames(3);
    }
    void Away(int seconds) {
        race.reset();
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
    using RaceEvent = LiveFeature<RaceMetaData, RaceData, RaceTypeData>;
    std::optional<RaceEvent> race;
    int level = 1;
    std::vector<int> reminders{3600, 600};
    std::string heard;
};

}  // namespace

TEST_F(FeaturesTest, AScheduledFeatureBeginsAndEndsAtQuietMomentsAndKeepsItsData) {
    race->EndOrBegin();
    game.Schedule({Race("r1", 2 * day)});
    level = 0;
    race->EndOrBegin();
    EXPECT_EQ(heard, "");
    EXPECT_TRUE(Manager().Describe().contains("r1 (race): LevelReached")) << Manager().Describe();
    level = 1;
    race->EndOrBegin();
    race->EndOrBegin();
    EXPECT_EQ(heard, "+r1 ");
    game.Get<analytics::Analytics>().LogEvent(FeatureFacts{});
    EXPECT_EQ(game.Get<analytics::Analytics>().Last("FeatureGlobalState")->Write(),
              R"({"AllActiveFeatureTypes":"race","AllActiveFeatureInstances":"r1"})");
    EXPECT_EQ(GetAllMainMapActiveFeatureTypes(Manager(), {"race", "offer"}), std::vector<std::string>{"race"});
    EXPECT_EQ(race->Meta()->Goal, 20);
    race->Data()->Progress = 7;
    race->Always().Won = 3;
    race->Save();

    const auto answers = std::exchange(game.backend.answers, {});  // no network, and another start
    Away(day);
    ASSERT_TRUE(race->Data());
    EXPECT_EQ(race->Data()->Progress, 7);
    EXPECT_EQ(race->Meta()->Goal, 20);
    EXPECT_NEAR(race->SecondsLeft(), day, 5);
    Away(day);
    EXPECT_TRUE(race->Data()) << "nothing ends by itself";
    EXPECT_EQ(race->SecondsLeft(), 0);
    race->EndOrBegin();
    EXPECT_TRUE(race->Data()) << "only this phone's clock says so";
    game.backend.answers = answers;
    game.Seconds(16);
    race->EndOrBegin();
    EXPECT_FALSE(race->Data());
    EXPECT_EQ(race->Always().Won, 3);
    race->EndOrBegin();
    EXPECT_EQ(heard, "+r1 -r1 ") << "it never begins again";
    EXPECT_TRUE(Reported("featureEnded"));
}

TEST_F(FeaturesTest, WhatEarlierVersionsHaveEndedStaysOver) {
    using State = FeatureManagerPersistableState;
    auto& state = *game.Get<persistence::UserSettings>().GetSettings<State>();
    state.DeactivatedFeatures = {"y"};
    state.DeactivatedFeaturesPermanent = {"x", "y"};
    Away(1);
    const auto& now = *game.Get<persistence::UserSettings>().GetSettings<State>();
    EXPECT_EQ(now.DeactivatedFeatures, (std::vector<std::string>{"y", "x"}));
    EXPECT_TRUE(now.DeactivatedFeaturesPermanent.empty());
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
        EXPECT_EQ(Manager().CanActivateFeature(*race), std::string_view(one.why).empty()) << one.why;
    }
}

TEST_F(FeaturesTest, ADateInMillisecondsEndsNoGame) {
    game.backend.answers[backend::FeaturesGet.path] = [](auto&) {
        return Json::Parse(R"({"available": [{"id": "r1", "type": "race", "startAt": 1767225600000}]})");
    };
    Manager().UpdateFeatureLists();
    game.Frames(3);
    EXPECT_TRUE(Reported("featureReceived"));
}

TEST_F(FeaturesTest, WhyOneCantBeginIsReported) {
    std::string told;
    On logged{game.Get<analytics::Analytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                  if (event.Name == "featureUnavailable") told += event.Parameters["Reason"].Text() + " ";
              }};
    auto unreadable = Race("r1", day, Json::Object{{"odd", 1}}), tooNew = Race("r2", day);
    unreadable.MetaVersion = 1;
    tooNew.MetaVersion = 3;
    game.Schedule({unreadable, tooNew});
    game.ShowMap();
    EXPECT_EQ(told, "other metaDataVersionIncompatible ");
}

TEST_F(FeaturesTest, WhatCanBeginIsToldWhileNobodySeesTheScreen) {
    game.Schedule({Race("r1", day)});
    EXPECT_FALSE(Reported("featureAvailable"));
    Fiber dark(views::FadedToBlack().InvokeAll());  // in the story, which stays on the same screen
    game.Frames(3);
    EXPECT_TRUE(Reported("featureAvailable"));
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
    EXPECT_TRUE(Manager().CanActivateFeature(*race));
}

TEST_F(FeaturesTest, WithoutANetworkTheScheduleIsNotAskedForAgainAndAgain) {
    const auto timesAsked = [&] {
        return std::ranges::count(game.backend.asked, std::string(backend::FeaturesGet.path),
                                  &backend::CloudRequest::endpoint);
    };
    auto& line = engine::Phone::Get().reachability;
    const auto answers = std::exchange(game.backend.answers, {});
    line = 0;
    Manager().UpdateFeatureLists();
    game.Seconds(1);
    const auto before = timesAsked();
    game.Seconds(60);
    EXPECT_EQ(timesAsked(), before);
    line = 2;
    game.backend.answers = answers;
    game.Seconds(1);
    EXPECT_EQ(timesAsked(), before + 1);
}

TEST_F(FeaturesTest, WhatTheServiceTakesAwayEndsAsItsTypeWants) {
    game.Schedule({Race("r1", day)});
    race->EndOrBegin();
    auto longer = Race("r1", 2 * day);
    game.Schedule({longer});
    EXPECT_NEAR(race->SecondsLeft(), 2 * day, 5) << "it follows the schedule";
    EXPECT_TRUE(game.Get<platform::LocalNotifications>().Contains("r1_expires_3600"));
    game.Schedule({});
    EXPECT_TRUE(race->IsOver());
    EXPECT_TRUE(Reported("featureRemovedFromDashboard"));
    EXPECT_FALSE(game.Get<platform::LocalNotifications>().Contains("r1_expires_3600"));
}

TEST_F(FeaturesTest, RemindersFollowThePhonesClockAndTheSettings) {
    const auto isPlanned = [&](const char* id) { return game.Get<platform::LocalNotifications>().Contains(id); };
    game.Schedule({Race("r1", day)});
    const int64_t now = game.Now();
    engine::Clock::SetUtcMilliseconds((now + 3 * day) * 1000);  // it is three days ahead
    game.backend.ServerTimeUpdated.Raise(static_cast<int>(now));
    race->EndOrBegin();
    EXPECT_TRUE(isPlanned("r1_expires_3600"));
    reminders.clear();
    race->End();
    EXPECT_FALSE(isPlanned("r1_expires_3600")) << "nobody wants them any more";

    reminders = {3600};
    game.Schedule({Race("r2", day)});
    race->EndOrBegin();
    EXPECT_TRUE(isPlanned("r2_expires_3600"));
    game.Get<persistence::UserSettings>().ReplaceByCloud({.UserId = "bob"});
    Away(60);
    game.Schedule({Race("r2", day)});
    EXPECT_FALSE(isPlanned("r2_expires_3600")) << "Bob takes no part";
}

TEST_F(FeaturesTest, WhatRunsIsNotDisturbedByWhatIsScheduledLater) {
    game.Schedule({Race("r1", day)});
    race->EndOrBegin();
    auto earlier = Race("r0", day), newer = Race("r1", day, Json::Object{{"aim", 20}});
    earlier.StartAt = game.Now() - day;
    newer.StartAt = game.Now() - hour;
    newer.MetaVersion = 3;
    game.Schedule({earlier, newer});
    race->EndOrBegin();
    EXPECT_EQ(race->Id(), "r1") << "another of its type comes before it, and its metadata is too new";
    EXPECT_EQ(race->Meta()->Goal, 20);
    game.Schedule({Race("r1", 2 * day, Json::Object{})});
    EXPECT_EQ(race->Meta()->Goal, 20) << "the entry has none any more";
    game.Schedule({Race("r1", 2 * day, Json::Object{{"goal", Json::Array{}}})});
    ASSERT_TRUE(race->Meta()) << "the entry can't be read";
    EXPECT_EQ(race->Meta()->Goal, 20);
    EXPECT_TRUE(game.Get<platform::LocalNotifications>().Contains("r1_expires_3600"));
}

TEST_F(FeaturesTest, OfTwoAtTheSameTimeTheSecondBeginsWhenTheFirstIsOver) {
    game.Schedule({Race("r1", day), Race("r2", 2 * day)});
    race->EndOrBegin();
    EXPECT_EQ(race->Id(), "r1");
    race->End();  // the player is through with it
    race->EndOrBegin();
    EXPECT_EQ(race->Id(), "r2");
    EXPECT_EQ(race->Meta()->Goal, 20);
}

TEST_F(FeaturesTest, TheGameMayBeginOneByItself) {
    ASSERT_TRUE(race->BeginLocal(hour));
    EXPECT_FALSE(race->BeginLocal(hour)) << "there is one";
    const std::string first = race->Id();
    const int metaData = Manager().MetaDataRevision();
    EXPECT_FALSE(Manager().ActivateLocalFeature(*race, hour));
    EXPECT_EQ(Manager().MetaDataRevision(), metaData) << "what can't begin leaves nothing behind";
    EXPECT_TRUE(first.starts_with("local-"));
    game.Schedule({});
    EXPECT_NEAR(race->SecondsLeft(), hour, 5) << "the service does not know it, so it can't take it away";
    race->End();
    ASSERT_TRUE(race->BeginLocal(hour));
    EXPECT_NE(race->Id(), first) << "both have begun in the same second";
}

TEST_F(FeaturesTest, TheClockOfTheDeviceChangesLittle) {
    game.Schedule({Race("r1", 2 * day)});
    race->EndOrBegin();
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() + 5000ll * day);
    game.Seconds(1);
    EXPECT_NEAR(race->SecondsLeft(), 2 * day, 5) << "no countdown jumps while somebody looks";
}

TEST_F(FeaturesTest, AVersionWithNewerMetadataLiftsWhatRuns) {
    race.reset();
    game.Away(0);
    Begin(1);
    game.Schedule({{.Id = "r1", .Type = "race", .EndAt = game.Now() + day, .Meta = Json::Object{{"g", 8}}}});
    race->EndOrBegin();
    Away(0);
    EXPECT_EQ(race->Meta()->Goal, 8);
}

TEST_F(FeaturesTest, WhatRunsGoesOnWithWhatItHadIfTheScheduleCantBeRead) {
    game.Schedule({Race("r1", day)});
    race->EndOrBegin();
    game.Schedule({{.Id = "r1", .Type = "race", .EndAt = game.Now() + day, .Meta = Json::Object{{"old", 8}}}});
    ASSERT_TRUE(race->Meta());
    EXPECT_EQ(race->Meta()->Goal, 20);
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
    EXPECT_EQ(race->Id(), "r2");
    EXPECT_EQ(race->Meta()->Goal, 20);
}

TEST_F(FeaturesTest, WhoLogsInOnANewPhoneHearsAtOnceWhatIsOnForHim) {
    auto& settings = game.Get<persistence::UserSettings>();
    persistence::CloudUserSettings account{.UserId = "ann"};
    settings.UserSettingsToHashTable(account.Private, account.Public);
    const auto timesAsked = [&] {
        return std::ranges::count(game.backend.asked, std::string(backend::FeaturesGet.path),
                                  &backend::CloudRequest::endpoint);
    };
    const auto before = timesAsked();
    for (int pass = 0; pass < 2; ++pass) {
        settings.MergeFromCloud(account, nullptr);
        game.Frames(4);
        EXPECT_EQ(timesAsked(), before + 1);
    }
}

// The service tells of it only to who runs it.
TEST_F(FeaturesTest, WhatIsOverOnTheOtherPhoneEndsHereWithItsMetadataAlsoIfTheServiceIsJustAnswering) {
    game.Schedule({});
    const auto nothing = game.backend.answers[backend::FeaturesGet.path];
    game.backend.answers[backend::FeaturesGet.path] = [&, over = Race("r1", -hour)](const Json& asked) {
        Json answer = nothing(asked);
        if (!asked["running"].Items().empty()) answer["unavailable"] = Json::Array{JsonSerializer::ToJson(over)};
        return answer;
    };
    int goal = 0;
    On ended{Manager().OnFeatureEnded, [&](FeatureEnded& over) { goal = over.MetaData.MetaData["goal"].Int(); }};
    auto state = game.Get<persistence::UserSettings>().GetSettings<FeatureManagerPersistableState>();
    auto cloud = *state;
    ActivatedFeatureInstanceData there;
    there.Feature() = {"r1", "race", game.Now() - day, game.Now() - hour};
    cloud.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas = {there};
    Manager().UpdateFeatureLists();
    state->MergeFromOther(cloud, nullptr);
    EXPECT_TRUE(Manager().IsUpdatingFeatureLists()) << "the map waits for it";
    game.Frames(6);
    race->EndOrBegin();
    EXPECT_EQ(heard, "-r1 ");
    EXPECT_EQ(goal, 20);
}

TEST_F(FeaturesTest, WhoComesBackAsksAnewAlsoIfAnAnswerIsOnItsWay) {
    game.Schedule({});
    Manager().UpdateFeatureLists();
    const size_t asked = game.backend.asked.size();
    engine::Application::SetHidden(true);
    engine::Application::SetHidden(false);
    EXPECT_GT(std::ranges::count(game.backend.asked | std::views::drop(asked), backend::FeaturesGet.path,
                                 [](auto& one) { return one.endpoint; }),
              0);
}

TEST_F(FeaturesTest, TheServiceHearsOnlyOfWhatItHasListed) {
    game.Schedule({Race("r1", day)});
    race->EndOrBegin();
    for (auto& [source, count] : {std::pair("", 1u), {"cloud", 1u}, {"debug", 0u}}) {
        Manager().GetAllActivatedFeaturesUnfiltered().front()->Feature().Source = source;
        Manager().UpdateFeatureLists();
        EXPECT_EQ(game.backend.asked.back().parameters["running"].Items().size(), count) << source;
        game.Frames(4);
    }
    EXPECT_EQ(race->Id(), "r1");
}

// No list of the service has it.
TEST_F(FeaturesTest, WhatTheGameHasBegunByItselfGoesOnOnTheOtherPhoneToo) {
    game.Schedule({});
    auto& settings = game.Get<persistence::UserSettings>();
    auto state = settings.GetSettings<FeatureManagerPersistableState>();
    auto cloud = *state;
    ActivatedFeatureInstanceData there;
    there.Feature() = {"local-7", "race", game.Now() - hour, game.Now() + day};
    cloud.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas = {there};
    state->MergeFromOther(cloud, nullptr);
    settings.SettingsMerged.Raise();
    EXPECT_EQ(race->Id(), "local-7");
    EXPECT_TRUE(game.Get<platform::LocalNotifications>().Contains("local-7_expires_3600"));
}

TEST_F(FeaturesTest, TwoDevicesBecomeOne) {
    game.Schedule({Race("r1", day)});
    race->EndOrBegin();
    race->Data()->Progress = 4;
    const auto state = [&] {
        return *game.Get<persistence::UserSettings>().GetSettings<FeatureManagerPersistableState>();
    };
    auto cloud = state();
    auto& there = cloud.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas.front();
    there.CustomData.As<RaceData>().Progress = 9;
    const int64_t begunThere = there.FeatureInstanceActivationData.ActivationServerTimeStamp -= 60;
    cloud.DeactivatedFeatures = {"b", "d"};
    auto merged = state();
    merged.DeactivatedFeatures = {"a", "b", "c"};
    merged.MergeFromOther(cloud, nullptr);
    EXPECT_EQ(merged.DeactivatedFeatures, (std::vector<std::string>{"a", "b", "d", "c"}));
    const auto running = [&] { return merged.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas; };
    ASSERT_EQ(running().size(), 1u);
    EXPECT_EQ(running()[0].CustomData.As<RaceData>().Progress, 9);
    EXPECT_EQ(running()[0].FeatureInstanceActivationData.ActivationServerTimeStamp, begunThere);

    // There another race is running, for longer: it is kept, and this one is over.
    there.Feature().Id = "r9";
    there.Feature().EndUnixTime += day;
    merged = state();
    merged.MergeFromOther(cloud, nullptr);
    EXPECT_EQ(running()[0].Id(), "r9");
    EXPECT_TRUE(merged.IsDeactivated("r1"));
    const Json told = *game.Get<analytics::Analytics>().Last("clientError");
    EXPECT_EQ(told["data1"].Text() + told["data2"].Text(), "r1r9") << told.Write();

    // One that is over here does not come back from there.
    merged = state();
    merged.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas.clear();
    merged.DeactivatedFeatures = {"r9"};
    merged.MergeFromOther(cloud, nullptr);
    EXPECT_TRUE(running().empty());
    EXPECT_EQ((*game.Get<analytics::Analytics>().Last("featureEndedFromMerge"))["FeatureInstanceId"].Text(), "r9");

    // Nor does it once the service has forgotten its end, and in the end this device too.
    merged.DeactivatedFeatures.clear();
    merged.MergeFromOther(cloud, &cloud);
    EXPECT_TRUE(running().empty());
    merged.FeatureTypeDatas["race"] = {};
    merged.MergeFromOther(cloud, &cloud);
    EXPECT_TRUE(running().empty());

    // A phone that is new to the player does not begin it, either.
    const auto account = merged;
    merged.FeatureTypeDatas["race"] = {};
    merged.MergeFromOther(account, nullptr);
    EXPECT_TRUE(running().empty());
}

TEST_F(FeaturesTest, WhatCantBeReadBeginsAnewAndIsToldAsItWasSaved) {
    game.Schedule({Race("r1", day)});
    race->EndOrBegin();
    auto& saved = *game.Get<persistence::UserSettings>().GetSettings<FeatureManagerPersistableState>();
    saved.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas[0].SetSerializedCustomData(
        Json::Parse(R"({"p": [7]})"));
    EXPECT_EQ(race->Data()->Progress, 0);
    const auto* told = game.Get<analytics::Analytics>().Last("errorReportingFixedIncompatibleFeatureDataTypes");
    ASSERT_TRUE(told);
    EXPECT_EQ((*told)["FeatureTypeData"].Text(), R"({"p":[7]})");
}

TEST_F(FeaturesTest, WhatTwoDevicesHaveEndedIsNotRememberedWithoutEnd) {
    auto& settings = game.Get<persistence::UserSettings>();
    const auto ended = [&] -> auto& {
        return settings.GetSettings<FeatureManagerPersistableState>()->DeactivatedFeatures;
    };
    for (int i = 0; i < 400; ++i) ended().push_back(fmt::format("there {}", i));
    persistence::CloudUserSettings account{.UserId = "ann"};
    settings.UserSettingsToHashTable(account.Private, account.Public);
    for (int i = 0; i < 400; ++i) ended()[i] = fmt::format("here {}", i);
    settings.MergeFromCloud(account, nullptr);
    EXPECT_EQ(ended().size(), FeatureManagerPersistableState::MAX_DEACTIVATED_FEATURES);
    EXPECT_TRUE(Reported("DeactivatedFeatureTrimmed"));
}

// His other phone, and the service's copy, go on with it meanwhile.
TEST_F(FeaturesTest, WhoLogsOutLeavesHisContestAndFindsItAgain) {
    const auto settings = [&] -> auto& { return game.Get<persistence::UserSettings>(); };
    const auto state = [&] { return settings().GetSettings<FeatureManagerPersistableState>(); };
    settings().SetCloudCopy(persistence::CloudUserSettings{.UserId = "ann"});
    game.Schedule({Race("r1", 3 * day)});
    race->EndOrBegin();
    race->Data()->Progress = 10;
    const FeatureManagerPersistableState known = *state();
    heard.clear();

    Manager().PlayerLeft("bob");  // has only looked in
    EXPECT_EQ(race->Data()->Progress, 10);
    Manager().PlayerLeft("ann");
    EXPECT_FALSE(race->Data());
    state()->MergeFromOther(known, &known);  // an answer that comes too late
    settings().SettingsMerged.Raise();
    game.Frames(2);
    EXPECT_FALSE(race->Data());
    EXPECT_EQ(heard, "") << "nothing has ended, so nobody is paid";
    Away(60);

    race->EndOrBegin();
    ASSERT_TRUE(race->Data());
    EXPECT_EQ(race->Data()->Progress, 0);
    race->Data()->Progress = 3;
    Manager().PlayerCame("bob");
    EXPECT_EQ(race->Data()->Progress, 3);
    Manager().PlayerCame("ann");
    ASSERT_TRUE(race->Data());
    EXPECT_EQ(race->Data()->Progress, 10);
    auto there = known;
    there.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas[0].CustomData.As<RaceData>().Progress = 15;
    state()->MergeFromOther(there, &known);
    EXPECT_EQ(race->Data()->Progress, 15);

    // It is over before he comes back: also for who has played without him.
    Manager().PlayerLeft("ann");
    race->EndOrBegin();
    race->End();
    heard.clear();
    Away(4 * day);
    Manager().PlayerCame("ann");
    ASSERT_TRUE(race->Data());
    race->EndOrBegin();
    EXPECT_EQ(heard, "-r1 ");
}

// The others have won something on the other phone, too.
TEST_F(FeaturesTest, AMergeRuleThatFailsKeepsNothingElseBack) {
    struct Failing : IFeatureTypeHandler {
        Failing() : IFeatureTypeHandler({.type = "broken"}) {}
        std::optional<Json> UpgradeMetaData(Json meta, int, int) override { return meta; }
        CustomData NewFeatureInstanceCustomData(const FeatureData&) override { return {}; }
        CustomData NewFeatureTypeCustomData() override { return {}; }
        CustomData MergeFeatureInstanceStates(const CustomData&, const CustomData&, const CustomData*) override {
            throw std::runtime_error("no way");
        }
        CustomData MergeFeatureTypeState(const CustomData& current, const CustomData&, const CustomData*) override {
            return current;
        }
    } broken;
    Manager().RegisterFeatureHandler(broken);
    game.Schedule({Race("r1", day)});
    race->EndOrBegin();
    const std::string id = Manager().ActivateLocalFeature(broken, day)->Id();
    std::string told;
    On logged{game.Get<analytics::Analytics>().EventLogged, [&](const analytics::LoggedEvent& event) {
                  if (event.Name != "clientError") return;
                  told += event.Parameters["errorName"].Text() + " ";
                  EXPECT_EQ(event.Parameters["exception"].Text(), "no way");
                  EXPECT_TRUE(event.Parameters["data2"].Text().contains(id)) << "as the other phone has it";
              }};
    auto& state = *game.Get<persistence::UserSettings>().GetSettings<FeatureManagerPersistableState>();
    const FeatureManagerPersistableState last = state;
    auto there = last;
    there.FeatureTypeDatas["race"].ActivatedFeatureInstanceDatas[0].CustomData.As<RaceData>().Progress = 9;
    state.MergeFromOther(there, &last);
    EXPECT_EQ(race->Data()->Progress, 9);
    EXPECT_EQ(told, "MergeSingleFailed MergeMultipleFailed ");
    Manager().Forget(broken);
}

}  // namespace liveops::testtypes
