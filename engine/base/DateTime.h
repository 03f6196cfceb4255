#pragma once

// A moment in the calendar, in steps of a millisecond. The game's moments are UTC; local time is for showing only.
//
//     const DateTime end = DateTime::UtcNow().AddSeconds(3600);
//     if (auto start = DateTime::Parse("2026-05-07 13:04:09", "yyyy-MM-dd HH:mm:ss")) …
//     const double left = end - DateTime::UtcNow();                  // seconds
//
// Formats, English everywhere: d dd ddd dddd M MM MMM MMMM yy yyyy H HH h hh m mm s ss f… tt zzz (the offset, always
// +00:00), texts in '…'; every other character stands for itself. Reading is exact: MM wants two digits.

namespace engine {

class DateTime {
public:
    DateTime() = default;  // 1 January of the year 1: no date
    DateTime(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);

    static DateTime UtcNow();
    static DateTime LocalNow();
    static DateTime FromUnix(double seconds) { return FromUnixMilliseconds(std::llround(seconds * 1000)); }
    static DateTime FromUnixMilliseconds(int64_t milliseconds);
    double ToUnix() const { return static_cast<double>(ToUnixMilliseconds()) / 1000; }
    int64_t ToUnixMilliseconds() const;

    struct Parts {
        int year, month, day, hour, minute, second, millisecond, weekday;  // Sunday is 0
    };
    Parts GetParts() const;
    DateTime Date() const;  // its midnight

    DateTime AddSeconds(double seconds) const;
    DateTime AddDays(double days) const { return AddSeconds(days * 86400); }
    friend double operator-(DateTime a, DateTime b) { return static_cast<double>(a.value - b.value) / 1000; }
    friend auto operator<=>(const DateTime&, const DateTime&) = default;

    std::string Format(std::string_view format) const;
    static std::optional<DateTime> Parse(std::string_view text, std::string_view format);
    // As other systems write it: 2026-05-07, 2026-05-07T13:04+02:00, 05/07/2026 13:04:09.1234567. What lies beyond the
    // first or last moment, as "never" does with an offset, is that moment.
    static std::optional<DateTime> ParseAny(std::string_view text);

private:
    int64_t value = 0;  // milliseconds since the default
};

}  // namespace engine
