#include "game/foundation/Dates.h"

#include "engine/base/Durations.h"
#include "game/foundation/Localization.h"

namespace foundation {

std::optional<DateTime> ParseDateTimeCultureSafe(std::string_view value, std::string_view format) {
    constexpr std::string_view letters = "dfFgHhKMmstyz";
    const auto isDigit = [&](size_t i) { return i < value.size() && value[i] >= '0' && value[i] <= '9'; };
    std::string neutralFormat, neutralValue;
    size_t place = 0;
    for (char c : format) {
        if (letters.contains(c)) {
            neutralFormat += c;
            while (isDigit(place)) neutralValue += value[place++];
        } else {
            neutralFormat += '_';
            neutralValue += '_';
            ++place;
        }
    }
    return DateTime::Parse(neutralValue, neutralFormat);
}

std::string GetPrettyDate(DateTime date) {
    const double span = DateTime::UtcNow() - date;
    const int days = static_cast<int>(span / oneDay), seconds = static_cast<int>(std::min<double>(span, oneDay));
    if (days < 0 || days > 30) return {};
    if (days > 7) return L::Format("{0} weeks ago", (days + 6) / 7);
    if (days == 7) return L::Get("1 week ago");
    if (days >= 2) return L::Format("{0} days ago", days);
    if (days == 1) return L::Get("yesterday");
    if (seconds < 60) return L::Get("just now");
    if (seconds < 120) return L::Get("1 minute ago");
    if (seconds < 3600) return L::Format("{0} minutes ago", seconds / 60);
    if (seconds < 7200) return L::Get("1 hour ago");
    return L::Format("{0} hours ago", seconds / 3600);
}

namespace {
const DateTime firstDay(2014, 1, 1);
}

int GetDayID() { return GetDayIDFromDate(DateTime::LocalNow()); }
int GetDayIDFromDate(DateTime date) { return static_cast<int>((date - firstDay) / oneDay); }
DateTime DateTimeFromDayId(int dayId) { return firstDay.AddDays(dayId); }

}  // namespace foundation
