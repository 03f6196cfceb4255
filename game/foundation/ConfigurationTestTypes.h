#pragma once

#include "engine/types/Marks.h"

namespace foundationtest {

struct CONFIG("A") ConfigA {
    KEY("x") int X = -1;
};
struct CONFIG("B") ConfigB {
    KEY("y") int Y = -1;
};
struct CONFIG("C") ConfigC {
    KEY("z") int Z = 9;
};

}  // namespace foundationtest
