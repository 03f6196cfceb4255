#include "game/match3/spare/AutoDespawner.h"

#include "game/match3/Regions.h"

namespace match3 {

void AutoDespawnerSystem::Initialize() {
    regionDeactivated = On(GetWorld().Find<RegionSystem>().RegionDeactivated, [this](const Region& region) {
        for (Entity* piece : std::vector(entities)) {
            if (!RegionSystem::IsInRegion(piece->GetComponent<BoardPosition>()->Position(), region)) continue;
            for (int hits = piece->GetComponent<Health>()->Hitpoints(); hits > 0; --hits) {
                piece->GetComponent<Hittable>()->InvokeHit(piece, Hittable::HitType::Piece, 1);
            }
        }
    });
}

}  // namespace match3
