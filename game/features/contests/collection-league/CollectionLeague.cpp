#include "game/features/contests/collection-league/CollectionLeague.h"

#include "game/foundation/Localization.h"

namespace features::contests {

std::string CollectionLeague::Invitation() const { return L::Format("Collect {0} to join!", league.QualifyingGoal()); }

}  // namespace features::contests
