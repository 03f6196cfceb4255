/*
 * Turns one count of milliseconds into calendar dates and texts, and back. The constructor and the
 * factories keep the count between 0 and lastValue, and the sums are clamped to the same range, so
 * the arithmetic on days and times can rely on a count that is not negative. Format and Parse both
 * cut their format into pieces with NextPiece and switch on the letter, so a new letter has to be
 * added to NextPiece and to both switches. ParseAny works without a format and finds the order of
 * the fields from the separators. Texts that don't fit give nullopt, while impossible numbers
 * handed to the constructor throw.
 */
#include "engine/base/DateTime.h"

#include "engine/base/Clock.h"

namespace engine {

namespace {

constexpr int64_t dayLength = 86'400'000;
// 719162 days of dayLength; adding or subtracting it changes between this count and Unix time.
constexpr int64_t unixStart = 62'135'596'800'000;   // 1970, counted from the year 1
constexpr int64_t lastValue = 315'537'897'599'999;  // the end of the year 9999

// In calendar order, since month - 1 is the index and Rest::Name answers index + 1.
constexpr std::array<std::string_view, 12> months{"January",   "February", "March",    "April",
                                                  "May",       "June",     "July",     "August",
                                                  "September", "October",  "November", "December"};
// Sunday has to come first, as the weekday's C encoding gives 0 for it.
constexpr std::array<std::string_view, 7> days{"Sunday",   "Monday", "Tuesday", "Wednesday",
                                               "Thursday", "Friday", "Saturday"};

// Integer division rounds toward zero, so moments before 1970 are first moved back by almost a day
// to round down. One millisecond before 1970 gives (-1 - 86399999) / 86400000 = -1, the last day
// of 1969; without the shift it would be day 0.
std::chrono::sys_days DayOf(int64_t value) {
    return std::chrono::sys_days(
        std::chrono::days((value - unixStart - (value < unixStart ? dayLength - 1 : 0)) / dayLength));
}

// The next piece of a format: a run of one letter, a text in quotes, or a single other character.
struct Piece {
    char letter = 0;  // 0 for plain text
    int length = 0;
    std::string_view text;
};
// The format must not be empty, because its first character is read at once. At least one
// character is removed per call, which ends the callers' loops. The text of a piece points into
// the format and lives no longer than that.
Piece NextPiece(std::string_view& format) {
    const char first = format[0];
    if (first == '\'') {
        // Without a closing quote the text runs to the end of the format. For 'at' the end is 3,
        // the text is the two characters from 1 on, and four characters are removed.
        const size_t end = std::min(format.find('\'', 1), format.size());
        Piece piece{0, 0, format.substr(1, end - 1)};
        format.remove_prefix(std::min(end + 1, format.size()));
        return piece;
    }
    if (!std::string_view("dMyHhmsftz").contains(first)) {
        Piece piece{0, 0, format.substr(0, 1)};
        format.remove_prefix(1);
        return piece;
    }
    // Equal letters belong together: yyyy-MM gives y with length 4, a plain dash, then M with
    // length 2.
    size_t length = 1;
    while (length < format.size() && format[length] == first) ++length;
    format.remove_prefix(length);
    return {first, static_cast<int>(length), {}};
}

}  // namespace

DateTime::DateTime(int year, int month, int day, int hour, int minute, int second) {
    const std::chrono::year_month_day date{std::chrono::year(year), std::chrono::month(month), std::chrono::day(day)};
    // The check comes before the date is converted, since the conversion doesn't refuse a day that
    // its month lacks: 30 February 2024 would quietly become 1 March.
    if (year < 1 || year > 9999 || !date.ok() || hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 ||
        second > 59) {
        throw std::out_of_range(fmt::format("no such date: {}-{}-{} {}:{}:{}", year, month, day, hour, minute, second));
    }
    value = unixStart + std::chrono::sys_days(date).time_since_epoch().count() * dayLength +
            ((hour * 60 + minute) * 60 + second) * int64_t{1000};
}

DateTime DateTime::UtcNow() { return FromUnixMilliseconds(Clock::UtcMilliseconds()); }
// The offset goes into the count itself, so ToUnix of this date is off by as much.
DateTime DateTime::LocalNow() { return UtcNow().AddSeconds(Clock::UtcOffsetSeconds()); }

DateTime DateTime::FromUnixMilliseconds(int64_t milliseconds) {
    // Compared before adding, because the sum could overflow for numbers near the limits of
    // int64_t.
    if (milliseconds < -unixStart || milliseconds > lastValue - unixStart)
        throw std::out_of_range("a date outside of the years 1 to 9999");
    DateTime date;
    date.value = milliseconds + unixStart;
    return date;
}
int64_t DateTime::ToUnixMilliseconds() const { return value - unixStart; }

// Not beyond the first and the last moment: a date that stands for "never" goes on to do so.
DateTime DateTime::AddSeconds(double seconds) const {
    // How far the date may move each way. Both are whole numbers far below 2^53, so a double holds
    // them exactly, and clamping before llround keeps huge sums such as 1e300 seconds from
    // overflowing.
    const auto earliest = static_cast<double>(-value), latest = static_cast<double>(lastValue - value);
    DateTime sum;
    sum.value = value + std::llround(std::clamp(seconds * 1000, earliest, latest));
    return sum;
}

DateTime DateTime::Date() const {
    DateTime date;
    date.value = value - value % dayLength;
    return date;
}

DateTime::Parts DateTime::GetParts() const {
    const auto day = DayOf(value);
    const std::chrono::year_month_day date(day);
    // The time of day, which fits an int. At 18:05:09 it is 65109000: divided by 3600000 it gives
    // 18, by 60000 it gives 1085 and thus minute 5, by 1000 it gives 65109 and thus second 9.
    const int rest = static_cast<int>(value % dayLength);
    return {static_cast<int>(date.year()),
            static_cast<int>(static_cast<unsigned>(date.month())),
            static_cast<int>(static_cast<unsigned>(date.day())),
            rest / 3'600'000,
            rest / 60'000 % 60,
            rest / 1000 % 60,
            rest % 1000,
            static_cast<int>(std::chrono::weekday(day).c_encoding())};
}

std::string DateTime::Format(std::string_view format) const {
    const Parts parts = GetParts();
    // Fills up with zeroes on the left but never cuts: 5 with two digits is 05, while 2024 with
    // three stays 2024.
    const auto number = [](int value, int digits) {
        std::string written = std::to_string(value);
        return written.insert(0, std::max(digits - static_cast<int>(written.size()), 0), '0');
    };
    std::string text;
    while (!format.empty()) {
        const Piece piece = NextPiece(format);
        // Longer runs such as HHHH still give two digits.
        const int digits = std::min(piece.length, 2);
        switch (piece.letter) {
            case 0:
                text += piece.text;
                break;
            case 'd':
                text += piece.length <= 2   ? number(parts.day, digits)
                        : piece.length == 3 ? days[parts.weekday].substr(0, 3)
                                            : days[parts.weekday];
                break;
            case 'M':
                text += piece.length <= 2   ? number(parts.month, digits)
                        : piece.length == 3 ? months[parts.month - 1].substr(0, 3)
                                            : months[parts.month - 1];
                break;
            case 'y':
                text += piece.length <= 2 ? number(parts.year % 100, digits) : number(parts.year, piece.length);
                break;
            case 'H':
                text += number(parts.hour, digits);
                break;
            case 'h':
                // Hours 0 and 12 are both written as 12: (0 + 11) % 12 + 1 = 12, and 18 gives 29 %
                // 12 + 1 = 6.
                text += number((parts.hour + 11) % 12 + 1, digits);
                break;
            case 'm':
                text += number(parts.minute, digits);
                break;
            case 's':
                text += number(parts.second, digits);
                break;
            case 'f':
                // Padded to three digits first, then cut and not rounded: 45 milliseconds are 045,
                // and ff gives 04.
                text += number(parts.millisecond, 3).substr(0, piece.length);
                break;
            case 't':
                text += std::string_view(parts.hour < 12 ? "AM" : "PM").substr(0, piece.length);
                break;
            case 'z':
                text += piece.length <= 2 ? "+00" : "+00:00";
                break;
        }
    }
    return text;
}

namespace {

// What is left of a text: each function takes what it reads from the front, and gives whether it was there.
struct Rest {
    std::string_view text;

    // Leaves the text as it was if the start differs, so that Name and Offset can try one
    // candidate after the other.
    bool Take(std::string_view start) {
        if (!text.starts_with(start)) return false;
        text.remove_prefix(start.size());
        return true;
    }
    // Stops at the first character that is no digit or after the most digits. On failure the
    // digits read are gone nevertheless, which does no harm as Parse then gives up.
    bool Number(int least, int most, int& to) {  // of so many digits
        int digits = 0;
        for (to = 0; digits < most && !text.empty() && text[0] >= '0' && text[0] <= '9'; ++digits) {
            to = to * 10 + (text[0] - '0');
            text.remove_prefix(1);
        }
        return digits >= least;
    }
    // Upper and lower case matter. The first three letters differ among the months and among the
    // days, so the first match is the right one.
    bool Name(auto& names, int length, int& to) {  // the first is 1
        for (size_t i = 0; i < names.size(); ++i)
            if (Take(length == 3 ? names[i].substr(0, 3) : names[i])) {
                to = static_cast<int>(i) + 1;
                return true;
            }
        return false;
    }
    bool Half(int length, bool& isAfternoon) {  // A, AM, P or PM
        isAfternoon = text.starts_with('P');
        // Removing more characters than are left would be undefined.
        if (text.size() < static_cast<size_t>(length)) return false;
        text.remove_prefix(length);
        return true;
    }
    bool Offset(int length, int& seconds) {  // "+2", "-03", "+05:30"
        int hours = 0, minutes = 0;
        // Noted before Take removes the sign. For -05:30 the result is (5 * 60 + 30) * -60 =
        // -19800 seconds.
        const bool isNegative = text.starts_with('-');
        const bool fits = (Take("-") || Take("+")) && Number(std::min(length, 2), 2, hours) &&
                          (length <= 2 || (Take(":") && Number(2, 2, minutes)));
        seconds = (hours * 60 + minutes) * (isNegative ? -60 : 60);
        return fits;
    }
};

}  // namespace

std::optional<DateTime> DateTime::Parse(std::string_view text, std::string_view format) {
    // What the format doesn't mention keeps these values, so a format with only a time gives a
    // moment on 1 January of the year 1.
    int year = 1, month = 1, day = 1, hour = 0, minute = 0, second = 0, millisecond = 0, offset = 0;
    bool isAfternoon = false, hasHalf = false;
    Rest rest{text};
    while (!format.empty()) {
        const Piece piece = NextPiece(format);
        const int least = std::min(piece.length, 2);
        int ignored = 0;
        bool fits = true;
        switch (piece.letter) {
            case 0:
                fits = rest.Take(piece.text);
                break;
            case 'd':
                // The name of a weekday has to be a known one, but it is not compared with the
                // date.
                fits = piece.length > 2 ? rest.Name(days, piece.length, ignored) : rest.Number(least, 2, day);
                break;
            case 'M':
                fits = piece.length > 2 ? rest.Name(months, piece.length, month) : rest.Number(least, 2, month);
                break;
            case 'y':
                fits = piece.length > 2 ? rest.Number(piece.length, 4, year) : rest.Number(least, 2, year);
                // Two digits mean 1950 to 2049: 49 is 2049 and 50 is 1950.
                if (piece.length <= 2) year += year < 50 ? 2000 : 1900;
                break;
            case 'H':
            case 'h':
                fits = rest.Number(least, 2, hour);
                break;
            case 'm':
                fits = rest.Number(least, 2, minute);
                break;
            case 's':
                fits = rest.Number(least, 2, second);
                break;
            case 'f':
                fits = rest.Number(piece.length, piece.length, millisecond);
                // Brings the digits to thousandths: a single 5 becomes 500, and 1239999 is divided
                // four times down to 123.
                for (int i = piece.length; i < 3; ++i) millisecond *= 10;
                for (int i = 3; i < piece.length; ++i) millisecond /= 10;
                break;
            case 't':
                hasHalf = true;
                fits = rest.Half(piece.length, isAfternoon);
                break;
            case 'z':
                fits = rest.Offset(piece.length, offset);
                break;
        }
        if (!fits) return std::nullopt;
    }
    if (!rest.text.empty()) return std::nullopt;
    // After the loop, because the half may stand before the hour in the format. 12 AM becomes 0,
    // 12 PM stays 12 and 6 PM becomes 18.
    if (hasHalf) hour = hour % 12 + (isAfternoon ? 12 : 0);
    try {
        // The offset is subtracted to reach UTC: 20:05:09+02:00 is 18:05:09. Dates such as 29
        // February 2023 pass the loop and are refused only by the constructor.
        return DateTime(year, month, day, hour, minute, second).AddSeconds(millisecond / 1000.0 - offset);
    } catch (const std::out_of_range&) {
        return std::nullopt;
    }
}

// Reads from the front of the text, field by field. A missing number becomes -1, which the
// constructor refuses later, so only the separators and the offset need checks here.
std::optional<DateTime> DateTime::ParseAny(std::string_view text) {
    const auto take = [&](std::string_view any) {
        if (text.empty() || !any.contains(text[0])) return false;
        text.remove_prefix(1);
        return true;
    };
    const auto number = [&](size_t most) {  // -1 if there is none
        int value = -1;
        // Without a number from_chars leaves the value at -1 and returns the start, so nothing is
        // removed.
        const auto read = std::from_chars(text.data(), text.data() + std::min(most, text.size()), value);
        text.remove_prefix(read.ptr - text.data());
        return value;
    };
    // A separator after four characters means that the year comes first; otherwise it is month,
    // day, year.
    const size_t yearLength = text.find_first_of("-/") == 4 ? 4 : 2;
    int date[3] = {number(yearLength), 0, 0}, time[3] = {0, 0, 0};
    if (!take("-/")) return std::nullopt;
    date[1] = number(2);
    if (!take("-/")) return std::nullopt;
    const size_t before = text.size();
    date[2] = number(6 - yearLength);
    if (yearLength == 2) {  // the month came first
        // The year needs four characters here, so 05/07/26 is refused rather than guessed at.
        if (before - text.size() != 4) return std::nullopt;
        // Moves the year to the front: 5, 7, 2026 becomes 2026, 5, 7.
        std::ranges::rotate(date, date + 2);
    }

    int64_t milliseconds = 0;
    if (take("T ")) {
        time[0] = number(2);
        if (!take(":")) return std::nullopt;
        time[1] = number(2);
        if (take(":")) time[2] = number(2);
        if (take(".,"))
            for (int worth = 100; !text.empty() && isdigit(static_cast<unsigned char>(text[0])); worth /= 10) {
                milliseconds += worth * (text[0] - '0');
                text.remove_prefix(1);
            }
        // Looked at before take removes it. After a Z no offset is read, so one that follows is
        // left over and the text is refused.
        const int sign = text.starts_with('-') ? -1 : 1;
        if (!take("Zz") && take("+-")) {
            const int hours = number(2);
            take(":");
            const int minutes = text.empty() ? 0 : number(2);
            // The offset never reaches the constructor, so a missing number must be caught here.
            if (hours < 0 || minutes < 0) return std::nullopt;
            // 23:34-0230 subtracts -150 minutes and so becomes 02:04 of the next day.
            milliseconds -= sign * (hours * 60 + minutes) * int64_t{60'000};
        }
    }
    if (!text.empty()) return std::nullopt;
    try {
        DateTime read(date[0], date[1], date[2], time[0], time[1], time[2]);
        // An offset can lead out of the calendar: midnight of the first day with +01:00 would be
        // -3600000 and becomes 0.
        read.value = std::clamp<int64_t>(read.value + milliseconds, 0, lastValue);
        return read;
    } catch (const std::out_of_range&) {
        return std::nullopt;
    }
}

}  // namespace engine
