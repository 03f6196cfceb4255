#include "game/foundation/FiberHelper.h"
#include "game/foundation/LogTestTypes.h"
#include "game/foundation/spare/AssetPaths.h"
#include "game/foundation/spare/Comparison.h"
#include "game/foundation/spare/CorvanePath.h"
#include "game/foundation/spare/DateDifferences.h"
#include "game/foundation/spare/FiberLog.h"
#include "game/foundation/spare/FileLists.h"
#include "game/foundation/spare/FixedOrder.h"
#include "game/foundation/spare/JoinableEvent.h"
#include "game/foundation/spare/ListHelpers.h"
#include "game/foundation/spare/ListedHooks.h"
#include "game/foundation/spare/LogAbout.h"
#include "game/foundation/spare/SingleInstance.h"
#include "game/foundation/spare/StopWatch.h"

using namespace foundation;

TEST(SpareFoundationTest, DaysAndHoursAreWhole) {
    const DateTime first(2026, 1, 1, 12, 0, 0), later(2026, 1, 4, 11, 0, 0);
    EXPECT_EQ(DifferenceInDays(first, later), 2);
    EXPECT_EQ(DifferenceInDays(later, first), 2);
    EXPECT_EQ(DifferenceInDays(later, first, false), -2);
}

static std::string Logged(const std::function<void()>& action) {
    const LogLines log;
    action();
    return log.Text();
}

TEST(SpareFoundationTest, AStopWatchTellsTheLogHowLongItTook) {
    const std::string text = Logged([] { CorvaneStopWatch::StartNew("Boot").End(); });
    constexpr std::string_view start = "RuntimeTools: StopWatch: Boot ";
    ASSERT_TRUE(text.starts_with(start)) << text;
    EXPECT_NEAR(std::stod(text.substr(start.size())), 500, 500) << "milliseconds";
}

static Routine<> WaitsForever() {
    for (;;) co_await Frame{};
}

TEST(SpareFoundationTest, TheLogShowsWhereRoutinesWait) {
    const Fiber fiber(WaitsForever());
    for (const std::string& text : {Logged([&] { WriteLog(fiber); }), Logged(&WriteLogOfAllFibers)}) {
        EXPECT_TRUE(text.starts_with("Fibers: ")) << text;
        EXPECT_TRUE(text.contains("WaitsForever()")) << text;
    }
    EXPECT_TRUE(Logged([] { WriteLog(Fiber()); }).contains("code:empty"));
    Fiber two(WaitsForever());
    two.Push(FiberHelper::WaitForFrames(1));
    const std::string names = ToShortString(two);
    EXPECT_LT(names.find("WaitsForever()"), names.find("WaitForFrames(")) << names;
    EXPECT_FALSE(names.contains(".cpp")) << names;
    EXPECT_EQ(ToShortString(Fiber()), "");
}

TEST(SpareFoundationTest, ALineInTheLogMaySayWhichObjectItIsAbout) {
    auto& map = Object::Create("Map");
    auto& tree = Object::Create("Tree", &map);
    EXPECT_EQ(Logged([&] { LogAbout(tree, Log::Warning, "Map", [] { return "no leaves"; }); }),
              fmt::format("Map: no leaves ({})\n", tree.Path()));
    map.Destroy();
}

TEST(SpareFoundationTest, WhoJoinsAnEventLatePlaysUntilItsEnd) {
    Clock::MakeVirtual(DateTime(2026, 5, 7, 1, 0, 0).ToUnixMilliseconds());
    const JoinableEvent event{"2026-05-07"};
    EXPECT_TRUE(event.JoinWindowOpen(3600));
    EXPECT_FALSE(event.JoinWindowOpen(3599));
    EXPECT_FALSE(JoinableEvent{"2026-05-08"}.JoinWindowOpen(3600)) << "it has not begun";
    EXPECT_FALSE(JoinableEvent{"soon"}.JoinWindowOpen(3600));
    const DateTime joined = DateTime::UtcNow().AddSeconds(-600);
    EXPECT_EQ(event.SecondsLeft(joined, 86400, 7200), 6600) << "his own time";
    EXPECT_EQ(event.SecondsLeft(joined, 5400, 7200), 1800) << "the event's";
}

TEST(SpareFoundationTest, HooksStandInTheOrderInWhichTheyCame) {
    Listed<HookList<int>> list;
    std::string called;
    const auto note = [&called](const char* name) {
        return [&called, name](int number) {
            called += name + std::to_string(number);
            return Routine<>();
        };
    };
    const On first = list.Register(note("a"));
    On second = list.Register(note("b"));
    const On third = list.Register(note("c"));
    second.End();
    for (auto& hook : list.Hooks()) EXPECT_TRUE(hook(7));
    EXPECT_EQ(called, "a7c7");
}

TEST(SpareFoundationTest, WhatTheFixedOrderDoesNotNameComesLast) {
    struct Step {
        virtual ~Step() = default;
    };
    struct First : Step {};
    struct Second : Step {};
    struct Other : Step {};
    First first;
    Second second;
    Other other;
    const FixedOrderTypeSorter<Step> sorter({typeid(First), typeid(Second)});
    EXPECT_EQ(sorter.Sort({&second, &other, &first}), (std::vector<Step*>{&first, &second, &other}));
    EXPECT_TRUE(sorter.Sort({}).empty());
}

TEST(SpareFoundationTest, ListHelpersLeaveAloneWhatIsNotThere) {
    std::vector<std::string> list{"a", "b", "c"};
    Swap<std::string>(list, "a", "c");
    Swap<std::string>(list, "a", "none");
    EXPECT_EQ(list, (std::vector<std::string>{"c", "b", "a"}));
    EXPECT_EQ(Last(list), "a");
    EXPECT_THROW(Last(std::vector<int>()), std::out_of_range);

    std::map<std::string, int> won;
    IncreaseSafely(won, "Coin", 3);
    IncreaseSafely(won, "Coin", -1);
    EXPECT_EQ(GetValueOrDefault(won, "Coin"), 2);
    EXPECT_EQ(GetValueOrDefault(won, "Life"), 0);
    EXPECT_EQ(won.size(), 1u);

    const auto odd = Filter(Range(5, 3), [](int number) { return number % 2 == 1; });
    EXPECT_EQ(Map(odd, [](int number) { return fmt::format("{}", number); }), (std::vector<std::string>{"5", "7"}));
    EXPECT_TRUE(std::isnan(Average(Range(5, 0))));
    EXPECT_EQ(RandomString(3, 4, "a"), "aaa");
    EXPECT_EQ(RandomPortrait(list, -4), "b");
    EXPECT_EQ(RandomPortrait(std::vector<std::string>()), "");
}

TEST(SpareFoundationTest, OfSomeClassesThereIsOneObject) {
    struct Gardener : SingleInstance<Gardener> {};
    std::optional<Gardener> first(std::in_place);
    EXPECT_THROW(Gardener(), std::logic_error);
    EXPECT_EQ(Gardener::Instance(), &*first);
    Gardener::ResetInstance();
    const Gardener second;
    first.reset();
    EXPECT_EQ(Gardener::Instance(), &second) << "the first one doesn't take it along";
}

TEST(SpareFoundationTest, PathsOfAssetsAndFiles) {
    EXPECT_EQ(AssetPathUtility::AssetPathToResourcePath("Art/Resources/Effects/Spark.asset"), "Effects/Spark");
    EXPECT_EQ(AssetPathUtility::AssetPathToResourcePath("Art/Resources/Views/Main"), "Views/Main");
    EXPECT_EQ(AssetPathUtility::AssetPathToUniqueIdentifier("C:\\Art/Spark.asset"), "C__Art_Spark");
    EXPECT_THROW(AssetPathUtility::AssetPathToUniqueIdentifier("Spark"), std::out_of_range);
    EXPECT_EQ(CorvanePath::Combine("a\\b", "c"), "a/b/c");
    EXPECT_EQ(CorvanePath::Combine("a", "/b"), "/b");
    EXPECT_EQ(CorvanePath::Combine({"a", "/b"}), "a//b");
    EXPECT_EQ(CorvanePath::GetPathRoot("/a/b"), "/");

    const std::string first = CorvanePath::GetTempFileName(), second = CorvanePath::GetTempFileName();
    EXPECT_NE(first, second);
    EXPECT_TRUE(std::filesystem::remove(first) && std::filesystem::remove(second)) << "both are there";
}

TEST(SpareFoundationTest, FilesAreNamedAsToolsWantThem) {
    const std::string folder = testing::TempDir() + "listed";
    Files::Write(folder + "/Views/Shop.view", "");
    Files::Write(folder + "/Main.view", "");
    Files::SetAssetFolder(folder);
    using Names = std::vector<std::string>;
    EXPECT_EQ(EnumerateFiles(folder, "*.view"), Names{folder + "/Main.view"});
    EXPECT_EQ(EnumerateFiles(folder, "*.view", PathMode::NameOnly, true), (Names{"Main.view", "Shop.view"}));
    EXPECT_EQ(EnumerateFiles(folder + "/Views", "*", PathMode::EnginePath), Names{"Assets/Views/Shop.view"});
    EXPECT_EQ(EnumerateDirectories(folder, "V*", PathMode::EnginePath), Names{"Assets/Views"});
    EXPECT_EQ(EnumerateDirectories(folder, "*.view"), Names{});
    EXPECT_NEAR(CreatedAt(folder + "/Main.view"), Files::WrittenAt(folder + "/Main.view"), 2);
    Files::SetAssetFolder("");
    Files::Delete(folder);
}

TEST(SpareFoundationTest, RecordsThatSayTheSame) {
    auto equal = [](const char* one, const char* other) {
        return AreObjectsEqual(Json::Parse(one), Json::Parse(other));
    };
    EXPECT_TRUE(equal(R"({"name": "Abc", "levels": [1, 2]})", R"({"name": "aBC", "levels": [1, 2, 3]})"));
    EXPECT_FALSE(equal(R"({"levels": [1, 2]})", R"({"levels": [1]})"));
    EXPECT_FALSE(equal(R"({"levels": [1, 2]})", R"({"levels": [1, 3]})"));
    EXPECT_FALSE(equal(R"({"name": null})", R"({"name": null})")) << "what holds nothing equals nothing";
    EXPECT_FALSE(equal("1", R"("1")"));
}
