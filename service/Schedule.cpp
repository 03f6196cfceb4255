#include "service/Schedule.h"

namespace service {

double ReadDuration(std::string_view text) {
    double seconds = 0;
    bool isRead = false;
    for (const char *at = text.data(), *end = at + text.size(); at < end; ++at) {
        if (*at == ' ') continue;
        double count = 0;
        const auto [behind, problem] = std::from_chars(at, end, count);
        constexpr std::string_view units = "smhdw";
        const size_t unit = behind < end ? units.find(*behind) : units.npos;
        if (problem != std::errc() || unit == units.npos || count < 0)
            throw std::invalid_argument(fmt::format("'{}' is no time such as 2d, 3h, 20m or 45s", text));
        seconds += count * std::array{1, 60, 3600, 86400, 7 * 86400}[unit];
        isRead = true;
        at = behind;
    }
    if (!isRead) throw std::invalid_argument("A time is missing, such as 2d, 3h, 20m or 45s");
    return seconds;
}

}  // namespace service
