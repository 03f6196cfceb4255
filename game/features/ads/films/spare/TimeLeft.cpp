#include "game/features/ads/films/spare/TimeLeft.h"

namespace features::ads {

std::string TimeLeft(int seconds) {
    if (seconds < 1) return "";
    const int hours = seconds / 3600 % 24;
    const std::string rest = fmt::format("{:02}:{:02}", seconds / 60 % 60, seconds % 60);
    return hours < 1 ? rest : fmt::format("{:02}:{}", hours, rest);
}

}  // namespace features::ads
