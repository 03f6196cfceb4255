#include "game/backend/Appearance.h"

namespace backend {

bool SeemsToBeTheTeam(std::string_view name) {
    std::string lower(name);
    std::ranges::transform(lower, lower.begin(), [](unsigned char c) { return std::tolower(c); });
    return std::ranges::any_of(std::array{"admin", "moderator", "support", "official"},
                               [&](auto* word) { return lower.contains(word); });
}

bool IsPictureOfGoogle(std::string_view url) {
    constexpr std::string_view begin = "https://", end = ".googleusercontent.com";
    if (!url.starts_with(begin)) return false;
    const std::string_view host = url.substr(begin.size(), url.find('/', begin.size()) - begin.size());
    return host.size() < url.size() - begin.size() && host.ends_with(end) &&
           std::ranges::all_of(host, [](unsigned char c) { return std::isalnum(c) || c == '-' || c == '.'; });
}

}  // namespace backend
