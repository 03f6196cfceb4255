#pragma once

// Signs that belong together, each group as one character of a private area: the same one each time, until the game ends.

namespace engine {

class JoinedSigns {
public:
    JoinedSigns(char32_t first, char32_t last) : first(first), last(last) {}

    std::optional<char32_t> Join(const std::u32string& signs) {  // none once the area is full
        const auto index = static_cast<size_t>(std::ranges::find(known, signs) - known.begin());
        if (first + index > last) return {};
        if (index == known.size()) known.push_back(signs);
        return static_cast<char32_t>(first + index);
    }
    std::u32string_view SignsOf(char32_t joined) const {  // empty for other characters
        return joined >= first && joined - first < known.size() ? known[joined - first] : std::u32string_view();
    }

private:
    const char32_t first, last;
    std::vector<std::u32string> known;  // in the order of their characters
};

}  // namespace engine
