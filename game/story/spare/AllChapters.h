#pragma once

// For tools and trials that know no release: every day of every story is open.

#include "game/story/Storylines.h"

namespace story {

class NullAvailableChapters final : public IAvailableChapters {
public:
    int GetMaxAvailableChapter(const std::string&) override { return std::numeric_limits<int>::max(); }
};

}  // namespace story
