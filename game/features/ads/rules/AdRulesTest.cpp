#include "engine/base/Clock.h"
#include "engine/base/Durations.h"
#include "game/feature/testing/TestGame.h"
#include "game/features/ads/rules/AdConfiguration.h"
#include "game/features/ads/rules/spare/UnlockLevels.h"
#include "game/foundation/JsonSerializer.h"
#include "game/persistence/UserSettings.h"

namespace features::ads {
namespace {

TEST(AdRulesTest, TheLastEntryWhoseRuleIsMetCounts) {
    TestGame game;
    const auto& rules = game.Get<AdConfigurationProvider>();
    game.Frames(1);
    int changes = 0;
    On changed{game.Get<AdConfigurationProvider>().OnConfigurationChanged, [&] { ++changes; }};
    game.Configure(R"({"AdConfig": {"configName": "test", "configurationSelectionRules": [
            {"ruleId": "ten", "RequirementsConfiguration": {"levelRequired": 10}},
            {"ruleId": "thirty", "RequirementsConfiguration": {"levelRequired": 30}},
            {"ruleId": "dayOrFar", "RequirementsConfiguration":
                {"requirementsType": 1, "levelRequired": 50, "minimumSecondsBeforeFirstAd": 86400}},
            {"ruleId": "strange", "RequirementsConfiguration": {"requirementsType": 7}}],
        "InterstitialConfigurations": [
            {"ruleId": "ten", "DailyLimit": 1}, {"ruleId": "thirty", "DailyLimit": 3},
            {"ruleId": "strange", "DailyLimit": 9}, {"ruleId": "unknown", "DailyLimit": 9}],
        "BannerConfiguration": [{"ruleId": "dayOrFar"}]}})");
    EXPECT_EQ(changes, 1);
    const auto at = [&](int level) {
        game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(level - 1);
        const auto* active = rules.GetActiveInterstitialConfig();
        return active ? active->DailyLimit : 0;
    };
    EXPECT_EQ(at(5), 0);
    EXPECT_EQ(at(20), 1);
    EXPECT_EQ(at(29), 1);
    EXPECT_EQ(at(30), 3);
    EXPECT_EQ(changes, 3);
    EXPECT_FALSE(rules.GetBannerConfig());
    game.Away(oneDay);
    EXPECT_TRUE(game.Get<AdConfigurationProvider>().GetBannerConfig()) << "the first start is a day ago";
    persistence::Saved<AdsPersistableState>(game.Get<persistence::UserSettings>())->PersistedInstallTime = "soon";
    EXPECT_TRUE(game.Get<AdConfigurationProvider>().GetBannerConfig()) << "it is as if there were none";
    game.Away(60);
    EXPECT_TRUE(game.Get<AdConfigurationProvider>().GetBannerConfig()) << "what can't be read is no first start";
    engine::Clock::SetUtcMilliseconds(engine::Clock::UtcMilliseconds() - int64_t{2 * oneDay} * 1000);
    EXPECT_TRUE(game.Get<AdConfigurationProvider>().GetActiveInterstitialConfig()) << "the phone's clock was ahead";
}

TEST(AdRulesTest, OfTwoPhonesTheFirstStartCountsThatCanBeRead) {
    AdsPersistableState here{"soon"};
    for (auto [there, merged] : {std::pair("2026-01-02 00:00:00", "2026-01-02 00:00:00"),
                                 {"", "2026-01-02 00:00:00"},
                                 {"0", "2026-01-02 00:00:00"},
                                 {"2026-01-03 00:00:00", "2026-01-02 00:00:00"},
                                 {"2026-01-01 00:00:00", "2026-01-01 00:00:00"}}) {
        here.MergeFromOther({there}, nullptr);
        EXPECT_EQ(here.PersistedInstallTime, merged) << there;
    }
}

TEST(AdRulesTest, WhoHasKnownTheGameForLongEnoughIsToldOfAtOnce) {
    TestGame game;
    auto& rules = game.Get<AdConfigurationProvider>();
    game.Frames(1);
    game.Configure(R"({"AdConfig": {"configurationSelectionRules": [
            {"ruleId": "hour", "RequirementsConfiguration": {"minimumSecondsBeforeFirstAd": 3600}},
            {"ruleId": "two", "RequirementsConfiguration": {"levelRequired": 9, "minimumSecondsBeforeFirstAd": 7200}}],
        "InterstitialConfigurations": [{"ruleId": "hour"}, {"ruleId": "two"}], "BannerConfiguration": [{"ruleId": "none"}]}})");
    const auto levels = LevelsToUnlock(*game.Get<ConfigurationService>().GetConfiguration<AdConfiguration>());
    EXPECT_EQ(levels.Interstitials, 0);
    EXPECT_EQ(levels.Banners, UnlockLevels::never);
    game.Get<levelplay::MainLevelsManager>().SetCurrentLevel(20);
    std::vector<std::string> told;
    On changed{rules.OnConfigurationChanged, [&] { told.push_back(rules.GetActive().InterstitialsRuleId); }};
    game.frameTime = 1;
    game.Seconds(3590);
    EXPECT_TRUE(told.empty());
    game.Seconds(20);
    EXPECT_EQ(told, (std::vector<std::string>{"hour"}));
    game.Seconds(3600);
    EXPECT_EQ(told, (std::vector<std::string>{"hour", "two"}));
}

TEST(AdRulesTest, AFilmGivesWhatThePlaceSays) {
    const auto choices = [](const char* rewards, int film, int watchedToday = 0) {
        const auto read = JsonSerializer::DecodeShared<PlacementTypeRewards>(rewards);
        std::string text;
        if (const auto* today = read->Today(watchedToday))
            for (auto& one : today->Choices(film)) text += fmt::format("{}{}:{} ", one.Amount, one.ItemId, one.Weight);
        return text;
    };
    const char* simple = R"({"_type_": "SimplePlacementRewards", "Reward": {"ItemId": "A", "Amount": 5}})";
    EXPECT_EQ(choices(simple, 0), "5A:1 ");
    EXPECT_EQ(choices(R"({"_type_": "SimplePlacementRewards"})", 0), "");
    const std::string random = R"({"_type_": "RandomRewardPlacementRewards", "Rewards": [
        {"ItemId": "A", "Amount": 1, "weight": 1}, {"ItemId": "B", "Amount": 2, "weight": 3}]})";
    EXPECT_EQ(choices(random.c_str(), 0), "1A:1 2B:3 ");
    const std::string inARow = fmt::format(
        R"({{"_type_": "ConsecutivePlacementRewards", "RewardsPerAd": [{{"Rewards": {}}}, {{"Rewards": {}}}]}})",
        simple, random);
    EXPECT_EQ(choices(inARow.c_str(), 0), "5A:1 ");
    EXPECT_EQ(choices(inARow.c_str(), 1), "1A:1 2B:3 ");
    EXPECT_EQ(choices(inARow.c_str(), 2), "1A:1 2B:3 ");
    EXPECT_EQ(choices(R"({"_type_": "ConsecutivePlacementRewards"})", 0), "");
    const std::string variable = fmt::format(
        R"({{"_type_": "VariablePlacementRewards", "VariableRewardsPerAd": [
            {{"adsWatched": 1, "Rewards": {}}}, {{"adsWatched": 3, "Rewards": {}}}]}})",
        simple, random);
    EXPECT_EQ(choices(variable.c_str(), 0, 0), "");
    EXPECT_EQ(choices(variable.c_str(), 0, 2), "5A:1 ");
    EXPECT_EQ(choices(variable.c_str(), 0, 9), "1A:1 2B:3 ");
}

TEST(AdRulesTest, AWeightThatIsNoneStillLeavesAGift) {
    for (int draw = 0; draw < 100; ++draw) {
        EXPECT_TRUE(SelectOneRewardRandomly({{{"A", 1}, -1}, {{"B", 1}, -1}}));
        EXPECT_EQ(SelectOneRewardRandomly({{{"A", 1}, 3}, {{"B", 1}, -2}})->ItemId, "A");
    }
}

}  // namespace
}  // namespace features::ads
