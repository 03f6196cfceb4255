/*
 * Checks the calendar by writing dates, reading them back and comparing with known results. The
 * first test uses one date with several formats, the second reads texts without a format, and the
 * third covers the arithmetic and the ends of the calendar. Most cases sit in tables, so a new one
 * is usually just another row.
 */
#include "engine/base/DateTime.h"

#include "engine/base/Clock.h"
#include "engine/base/Durations.h"

using namespace engine;

TEST(DateTimeTest, TextAndBack) {
    // A leap day in the afternoon, with one-digit minutes and seconds, shows errors in padding, in
    // the twelve-hour clock and in February.
    const DateTime date(2024, 2, 29, 18, 5, 9);
    const std::pair<const char*, const char*> cases[] = {
        {"yyyy-MM-dd HH:mm:ss", "2024-02-29 18:05:09"},
        {"MM/dd/yyyy HH:mm:ss", "02/29/2024 18:05:09"},
        {"d/M/yy h:m:s tt", "29/2/24 6:5:9 PM"},
        {"ddd MMM d HH:mm:ss 'GMT'zzz yyyy", "Thu Feb 29 18:05:09 GMT+00:00 2024"},
        {"dddd, dd MMMM yyyy 'at' HH:mm:ss.fff", "Thursday, 29 February 2024 at 18:05:09.000"},
    };
    for (auto [format, text] : cases) {
        EXPECT_EQ(date.Format(format), text);
        EXPECT_EQ(DateTime::Parse(text, format), date) << text;
    }
    // Two hours ahead of UTC, so the same moment as the date above.
    EXPECT_EQ(DateTime::Parse("2024-02-29T20:05:09+02:00", "yyyy-MM-dd'T'HH:mm:sszzz"), date);
    // In turn: one digit for MM, no leap year, a space left over, month 13, no text, and year 0.
    for (auto wrong : {"2024-2-29", "2023-02-29", "2024-02-29 ", "2024-13-01", "", "0000-01-01"})
        EXPECT_EQ(DateTime::Parse(wrong, "yyyy-MM-dd"), std::nullopt) << wrong;
}

TEST(DateTimeTest, DatesOfOtherSystems) {
    for (auto [text, expected] : std::vector<std::pair<std::string_view, std::string_view>>{
             {"2026-05-07", "2026-05-07 00:00:00.000"},
             {"2026-05-07T13:04", "2026-05-07 13:04:00.000"},
             {"2026-05-07 13:04:09Z", "2026-05-07 13:04:09.000"},
             {"2026-05-07T13:04:09.1239999Z", "2026-05-07 13:04:09.123"},
             {"2026-05-07T01:04:09,5+02:00", "2026-05-06 23:04:09.500"},
             {"2026-05-07T23:34-0230", "2026-05-08 02:04:00.000"},
             {"2026-05-07T13:04+02", "2026-05-07 11:04:00.000"},
             {"05/07/2026 13:04:09", "2026-05-07 13:04:09.000"},
             {"5/7/2026", "2026-05-07 00:00:00.000"},
             {"0001-01-01T00:00:00+01:00", "0001-01-01 00:00:00.000"},
             {"9999-12-31T23:59:59.9999999-05:00", "9999-12-31 23:59:59.999"}}) {
        // Written with milliseconds, so that dropped digits and clamped moments show.
        const auto date = DateTime::ParseAny(text);
        EXPECT_EQ(date ? date->Format("yyyy-MM-dd HH:mm:ss.fff") : "none", expected) << text;
    }
    // Among them hours without minutes, a colon or sign without digits after it, letters after the
    // Z, hour 24 and a year of two digits.
    for (auto wrong : {"", "soon", "2026", "2026-13-01", "2026-05-07T", "2026-05-07T13", "2026-05-07T13:04:",
                       "-5-07-2026", "2026-05-07T13:04Zulu", "2026-05-07T13:04+", "2026-05-07T24:00", "05/07/26"})
        EXPECT_EQ(DateTime::ParseAny(wrong), std::nullopt) << wrong;
}

TEST(DateTimeTest, Numbers) {
    EXPECT_EQ(DateTime().Format("MM/dd/yyyy HH:mm:ss"), "01/01/0001 00:00:00");
    EXPECT_EQ(DateTime(1970, 1, 1).ToUnix(), 0);
    // Before 1970 the day has to be rounded down, not toward zero.
    EXPECT_EQ(DateTime::FromUnix(-1.5).Format("yyyy-MM-dd HH:mm:ss.fff"), "1969-12-31 23:59:58.500");
    // Two days, as 29 February lies between them.
    EXPECT_EQ(DateTime(2024, 3, 1) - DateTime(2024, 2, 28), 2 * engine::oneDay);
    EXPECT_EQ(DateTime(2024, 2, 28, 23).AddDays(1.5).Date(), DateTime(2024, 3, 1));
    // 1e15 milliseconds are beyond the year 9999; a factory throws where AddSeconds would stop at
    // the end.
    EXPECT_THROW(DateTime::FromUnix(1e12), std::out_of_range);
    const DateTime never(9999, 12, 31, 23, 59, 59);
    EXPECT_EQ(never.AddDays(1e300), never.AddSeconds(0.999)) << "it stays within the calendar";
    EXPECT_EQ(DateTime().AddSeconds(-8 * 3600), DateTime()) << "no date is none in America, too";
    // The virtual clock stands at 1000 milliseconds, so the result is exactly one second.
    Clock::MakeVirtual(1'000);
    EXPECT_EQ(DateTime::UtcNow().ToUnix(), 1);
}
