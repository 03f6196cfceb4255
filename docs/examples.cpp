// The examples of feature.md in their order, as they are printed there: whoever changes what they use finds them here. They
// get the headers that the page names, and no others: a reader has no others either.

// clang-format off
#include "1.h"
namespace features::daily_gift {
#include "2.h"
}  // namespace features::daily_gift

#include "game/economy/Inventory.h"
#include "game/feature/testing/TestGame.h"
namespace features::daily_gift {
#include "3.h"
}  // namespace features::daily_gift

#include "4.h"
#include "game/backend/LiveContent.h"
namespace features::acorns {
#include "5.h"
#include "6.h"
}  // namespace features::acorns

#include "game/features/contests/league/LeagueScreens.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"

namespace levelplay {
struct StreakState {
    int Streak = 0;
};
struct Streak {
    struct Needs {
        LevelResults& results;
        LevelPlaces& places;
    } needs;
    persistence::Saved<StreakState> state;
#include "7.h"
};
}  // namespace levelplay

namespace features::contests {
#include "9.h"
}  // namespace features::contests
