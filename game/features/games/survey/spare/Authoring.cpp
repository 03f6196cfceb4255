#include "game/features/games/survey/spare/Authoring.h"

#include "engine/base/Files.h"
#include "engine/base/Json.h"
#include "engine/base/Random.h"

namespace features::survey {

std::vector<std::string> AvailableLanguages(const std::string& file) {
    const auto text = engine::Files::Read(file);
    const auto list = text ? engine::Json::Parse(*text) : engine::Json();
    if (!list.IsArray()) throw std::runtime_error("There is no list of languages in " + file);
    std::vector<std::string> languages;
    for (auto& language : list.Items()) languages.push_back(language.Text());
    return languages;
}

std::vector<int> RandomOrder(int count) {
    std::vector<int> order(static_cast<size_t>(std::max(count, 0)));
    std::iota(order.begin(), order.end(), 0);
    for (int i = 0; i + 1 < count; ++i)
        std::swap(order[static_cast<size_t>(i)], order[static_cast<size_t>(engine::GlobalRandom::Int(i, count))]);
    return order;
}

}  // namespace features::survey
