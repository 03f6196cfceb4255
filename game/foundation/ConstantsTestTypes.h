#pragma once

#include "engine/types/Marks.h"

namespace testtypes {

struct CONSTANTS NoConstants {};
struct CONSTANTS OtherConstants {
    inline static const std::string GAME_ID = "other";
};
struct CONSTANTS NumberConstant {
    inline static const int ANSWER = 42;
};

}  // namespace testtypes
