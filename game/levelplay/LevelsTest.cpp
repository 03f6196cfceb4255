/*
 * Tests databases, proxies, lessons and filters against a small asset folder that the fixture
 * writes anew for each of its tests. Main lists a folder of four levels, Garden holds odd and
 * damaged entries, and Gated has a gate with levels of its own. The fixture points the file system
 * at this folder and resets the resources, then undoes both, since they are shared by the whole
 * process. The last test needs no files and builds its story tasks in code.
 */
#include "game/levelplay/Levels.h"

#include "engine/assets/Resources.h"
#include "engine/base/Files.h"
#include "game/levelplay/LevelLimit.h"
#include "game/levelplay/Tutorial.h"
#include "game/levelplay/spare/LevelGates.h"
#include "game/match3/Level.h"

namespace levelplay {
namespace {

using engine::Files;
using match3::LevelDifficulty;

struct LevelsTest : testing::Test {
    // The process id keeps test programs that run side by side out of each other's folder.
    const std::string folder = fmt::format("{}/levels-assets-{}", testing::TempDir(), getpid());

    LevelsTest() {
        const auto write = [&](const std::string& path, const std::string& text) {
            Files::Write(folder + "/resources/" + path + ".json", text);
        };
        // Holds the closing brace as well, so each text below opens an object and lets this end
        // it.
        const std::string board = R"("colors": ["Red"], "board": ["..", ".."]})";
        // Removes what an earlier run with the same process id may have left.
        Files::Delete(folder);
        write("Mainleveldatabase", R"({"class": "LevelDatabase", "folder": "Levels"})");
        write("Levels/001", R"({"moves": 11, )" + board);
        write("Levels/002", R"({"moves": 12, "difficulty": "Hard", )" + board);
        // Moves as text can't be read as a number: this is the level that is listed but can't be
        // loaded.
        write("Levels/003", R"({"moves": "many"})");
        write("Levels/004", R"({"difficulty": "SuperHard", )" + board);
        write("Tutorials/001", R"({"class": "TutorialAsset", "steps": [{"message": "Tap"}]})");
        // A lesson without steps: the second level must still count as having no tutorial.
        write("Tutorials/002", R"({"class": "TutorialAsset"})");
        // In order: a level; a gate with the path of that same level; a gate whose index is a list
        // instead of a number; and an entry of an unknown class whose path lies outside a resource
        // folder.
        write("Gardenleveldatabase", R"({"class": "LevelDatabase", "levelStubs": [
            {"humanNumber": 7, "assetResourcePath": "assets/resources/Levels/002.json",
             "metaClassType": "NormalLevelMetaData", "metaDataAsJson": "{\"difficulty\": 1}"},
            {"humanNumber": 7, "assetResourcePath": "assets/resources/Levels/002.json",
             "metaClassType": "GateMetaData", "metaDataAsJson": "{\"gateIndex\": 3, \"levelCount\": 5}"},
            {"metaClassType": "GateMetaData", "metaDataAsJson": "{\"gateIndex\": []}"},
            {"metaClassType": "Stranger", "metaDataAsJson": "{}", "assetResourcePath": "elsewhere/002.json"}]})");
        write("Gates/1", R"({"class": "LevelGroupAsset", "levelStubs": [{"humanNumber": 21}, {"humanNumber": 22}]})");
        write("Gatedleveldatabase", R"({"class": "LevelDatabase", "levelStubs": [{"humanNumber": 1},
            {"metaClassType": "GateMetaData", "metaDataAsJson": "{\"gateIndex\": 4}", "group": "Gates/1"},
            {"metaClassType": "RewardLevelMetaData"}, {"humanNumber": 2}]})");
        // The folder is set before the reset, so that what is loaded afterwards comes from it. The
        // destructor keeps the same order.
        Files::SetAssetFolder(folder);
        engine::Resources::Reset();
    }
    ~LevelsTest() override {
        Files::SetAssetFolder("");
        engine::Resources::Reset();
    }

    // Checks both ways to load: one must give nothing, the other must throw. If nothing is thrown,
    // the empty text fails the caller's comparison.
    static std::string FailureOf(const LevelProxy& level) {
        EXPECT_FALSE(level.GetLevelAsset());
        try {
            level.LevelAsset();
        } catch (const std::exception& error) {
            return error.what();
        }
        return "";
    }
};

TEST_F(LevelsTest, AFolderOfLevelsIsPlayedInItsOrder) {
    EXPECT_EQ(LevelDatabaseCollection::Get("Main").NumberOfAvailableLevels(), 4);
    const LevelProxy first("Main", 0), second = first.NextLevel();
    EXPECT_EQ(first.LevelAsset().Moves, 11);
    EXPECT_EQ(first.Difficulty(), LevelDifficulty::Normal);
    EXPECT_EQ(second.LevelAsset().Moves, 12);
    EXPECT_EQ(second.Difficulty(), LevelDifficulty::Hard);
    // The folder's entries are numbered from 1, so index 1 is shown as "2".
    EXPECT_EQ(second.DisplayName(), "2");
    EXPECT_EQ(second.LevelAssetName(), "002");
    EXPECT_EQ(second.LocationData().Identifier, "Main");
    EXPECT_EQ(second.LocationData().Name, "Mainleveldatabase");
}

TEST_F(LevelsTest, WhatIsNoLevelSaysWhy) {
    // No database at all, an index below the range, one just past the last of four levels, and an
    // unknown database.
    for (const LevelProxy& level :
         {LevelProxy(), LevelProxy("Main", -1), LevelProxy("Main", 4), LevelProxy("Missing", 0)}) {
        EXPECT_FALSE(level.IsValid());
        EXPECT_EQ(level.HumanNumber(), -1);
        EXPECT_EQ(level.LevelAssetName(), "Invalid");
        EXPECT_EQ(level.Difficulty(), LevelDifficulty::Normal);
        EXPECT_EQ(FailureOf(level), "Level Proxy is invalid, unable to load!");
    }
    // From here on the entries exist, so the proxies are valid and the failure comes from loading:
    // first unreadable contents, then an empty path, then a path outside the resources.
    EXPECT_EQ(FailureOf({"Main", 2}), "Failed loading level!");
    EXPECT_EQ(FailureOf({"Garden", 2}),
              "AssetResourcePath is empty. Something went wrong during serialization of the related ILevelCollection.");
    EXPECT_EQ(FailureOf({"Garden", 3}),
              "Trying to resource load a level asset which is not located within a resource folder! "
              "path=elsewhere/002.json");
    EXPECT_THROW(LevelDatabaseCollection::Get("Missing"), std::runtime_error);
}

TEST_F(LevelsTest, ADatabaseTellsWhatItsEntriesAre) {
    const LevelProxy level("Garden", 0), gate("Garden", 1);
    EXPECT_EQ(level.HumanNumber(), 7);
    EXPECT_EQ(level.Difficulty(), LevelDifficulty::Hard);
    // Its path leads to the hard level 002, but as a gate it is normal.
    EXPECT_EQ(gate.Difficulty(), LevelDifficulty::Normal);
    ASSERT_TRUE(std::holds_alternative<GateMetaData>(gate.MetaData()));
    EXPECT_EQ(std::get<GateMetaData>(gate.MetaData()).levelCount, 5);
    // One has JSON that doesn't fit its class, the other a class nobody knows; both end as no
    // metadata.
    for (int unreadable : {2, 3})
        EXPECT_TRUE(std::holds_alternative<std::monostate>(LevelProxy("Garden", unreadable).MetaData()));
}

TEST_F(LevelsTest, LevelsOfAGateLieAmongTheOthers) {
    const LevelDatabase& gated = LevelDatabaseCollection::Get("Gated");
    std::string told;
    for (auto& stub : gated.levelStubs)
        told += fmt::format("{}{}#{} ", stub.humanNumber, stub.collectionPath, stub.placeInCollection);
    // Each entry reads as human number, path and place. The gate's levels follow it with places 0
    // and 1 of their own, while the outer entries keep 0 to 3. Gate and reward have no human
    // number, hence -1.
    EXPECT_EQ(told, "1#0 -1#1 21gate#0 22gate#1 -1#2 2#3 ");
    EXPECT_EQ(GetGateIndex(gated, 1), 4);
    EXPECT_EQ(GetGateIndex(gated, 0), -1);
    for (auto [entry, index] : {std::pair{0, 1}, {2, 0}, {4, 0}, {5, 1}})
        EXPECT_EQ(GetRewardAssetIndex(gated, entry), index) << entry;
    // The two conversions must undo each other for entries that are levels, before, within and
    // after the gate.
    for (int i : {0, 2, 5}) EXPECT_EQ(NonGateIndexToDotIndex(gated, DotIndexToNonGateIndex(gated, i)), i);
    LevelDatabaseCollection::OverrideId("Garden", "Gated");
    // Gated has four entries of its own and two from the group, so six; index 2 is the first level
    // in the gate.
    EXPECT_EQ(LevelDatabaseCollection::Get("Garden").NumberOfAvailableLevels(), 6);
    EXPECT_EQ(LevelProxy("Garden", 2).HumanNumber(), 21);
    // Overrides are static and would otherwise reach into later tests.
    LevelDatabaseCollection::ClearOverrides();
}

TEST_F(LevelsTest, ALessonOutsideTheMainLevelsEndsWithTheProgressInThem) {
    TutorialAsset lesson;
    const LevelProxy main("Main", 0), other("Garden", 0);
    // The last argument is the progress in the main levels; without the skippable flag even 500
    // doesn't end the lesson.
    EXPECT_TRUE(TutorialFlow::IsStillNeeded(lesson, other, 500)) << "it says nothing of an end";
    lesson.skippableBasedOnMainLevelProgress = true;
    lesson.skipAfterThisMainLevelHumanNumber = 30;
    // The limit itself already ends it: at 29 it is still needed, at 30 no longer. In a main level
    // the same 30 changes nothing.
    EXPECT_TRUE(TutorialFlow::IsStillNeeded(lesson, other, 29));
    EXPECT_FALSE(TutorialFlow::IsStillNeeded(lesson, other, 30));
    EXPECT_TRUE(TutorialFlow::IsStillNeeded(lesson, main, 30));
    EnableGameboardTutorials(false);
    EXPECT_FALSE(TutorialFlow::IsStillNeeded(lesson, main, 30));
    EXPECT_TRUE(main.HasTutorial()) << "it has one, though nobody wants to see it";
    // The switch is global, so it is turned on again for the tests that follow.
    EnableGameboardTutorials(true);
}

TEST_F(LevelsTest, StatisticsTellTheVersionOfALevel) {
    const auto data = LevelAnalyticsData::Create({"Main", 1});
    EXPECT_EQ(data.levelDatabaseName, "Mainleveldatabase");
    EXPECT_EQ(data.levelFilename, "002");
    EXPECT_EQ(data.levelNumber, 2);
    EXPECT_EQ(data.levelDifficulty, "Hard");
    EXPECT_TRUE(data.isHard);
    EXPECT_FALSE(LevelAnalyticsData::Create({"Main", 0}).isHard);
    EXPECT_NE(data.levelHash, LevelAnalyticsData::Create({"Main", 0}).levelHash);
    // Both entries lead to the file 002, so the hash must be the same whichever database names it.
    EXPECT_EQ(data.levelHash, LevelAnalyticsData::Create({"Garden", 0}).levelHash);

    // Only the text of the lesson changes below, while the board stays the same; the new hash must
    // show without a reset in between.
    const std::string taught = LevelAnalyticsData::Create({"Main", 0}).levelHash;
    Files::Write(folder + "/resources/Tutorials/001.json",
                 R"({"class": "TutorialAsset", "steps": [{"message": "Tap here"}]})");
    EXPECT_NE(taught, LevelAnalyticsData::Create({"Main", 0}).levelHash) << "another lesson is another level";
}

TEST_F(LevelsTest, FiltersChooseLevels) {
    const auto chosen = [](const ILevelProxyFilter& filter) {
        std::vector<int> indices;
        for (int index = 0; index < 4; ++index)
            if (filter({"Main", index})) indices.push_back(index);
        return indices;
    };
    // The first level is the only one whose lesson has steps.
    EXPECT_EQ(chosen(LevelIsNotTutorialFilter()), (std::vector{1, 2, 3}));
    EXPECT_EQ(chosen(MinimumLevelIndexFilter(2)), (std::vector{2, 3}));
    EXPECT_EQ(chosen(MaximumLevelIndexFilter(2)), (std::vector{0, 1, 2}));
    // Index 3 is SuperHard and so left out; index 2 can't be loaded and counts as normal.
    EXPECT_EQ(chosen(DifficultLevelFilter()), (std::vector{1}));
}

TEST(LevelLimitTest, AsManyLevelsAreOpenAsTheStoryHasUseFor) {
    story::TaskInfoDatabase database;
    for (int chapter : {1, 2})
        for (const bool waits : {false, true, false})
            database.tasks.push_back({.ID = fmt::format("{} {}", chapter, database.tasks.size()),
                                      .StarsRequired = 2,
                                      .RequiresNextDay = waits,
                                      .StorylineId = "Main",
                                      .Chapter = chapter});
    // Called by hand, because this database is built here and not loaded.
    database.AfterLoad();
    EXPECT_EQ(CountStarsRequired(database, "Main", 0), 0);
    EXPECT_EQ(CountStarsRequired(database, "Main", 1), 4);  // the third comes with the next day
    // Each task costs 2 stars. All three of chapter 1 make 6, and the first two of chapter 2 add
    // 4; the last one again waits for the next day.
    EXPECT_EQ(CountStarsRequired(database, "Main", 2), 10);
}

}  // namespace
}  // namespace levelplay
