#include "game/liveops/ComesUp.h"

#include "engine/base/Collections.h"
#include "game/liveops/Placements.h"

namespace liveops {

bool ComesUpOnMap(const Placements& placements, std::string_view popUp) {
    using enum PlacementBehavior;
    return std::ranges::any_of(std::array{Unskippable, Skippable}, [&](auto behavior) {
        return Contains(placements.GetRunnables(PlacementIdentifier::MapIdle, behavior), popUp,
                        &Placements::Runnable::ID);
    });
}

}  // namespace liveops
