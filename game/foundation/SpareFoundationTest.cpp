#include "game/foundation/spare/DateDifferences.h"
#include "game/foundation/spare/StopWatch.h"

using namespace foundation;

TEST(SpareFoundationTest, DaysAndHoursAreWhole) {
    const DateTime first(2026, 1, 1, 12, 0, 0), later(2026, 1, 4, 11, 0, 0);
    EXPECT_EQ(DifferenceInDays(first, later), 2);
    EXPECT_EQ(DifferenceInDays(later, first), 2);
    EXPECT_EQ(DifferenceInDays(later, first, false), -2);
}

TEST(SpareFoundationTest, AStopWatchTellsTheLogHowLongItTook) {
    struct Lines : ITransport {
        std::string text;
        void Log(Log::Level, const std::string&, const std::string& message) override { text += message; }
    };
    const auto lines = std::make_shared<Lines>();
    Log::AddTransport(lines);
    CorvaneStopWatch::StartNew("Boot").End();
    Log::RemoveTransport(lines);
    EXPECT_TRUE(lines->text.starts_with("StopWatch: Boot 0")) << lines->text;
}
