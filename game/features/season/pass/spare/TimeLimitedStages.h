#pragma once

// Where a season has gifts that don't wait for ever, for a screen that announces them.

#include "game/features/season/pass/SeasonData.h"

namespace features::season {

inline std::vector<int> TimeLimitedStages(const Stages& stages, Side side) {
    std::vector<int> numbers;
    for (auto& stage : stages)
        if (stage.Of(side).IsTimeLimited()) numbers.push_back(stage.Stage);
    return numbers;
}

}  // namespace features::season
