#include "game/map/AnimationPersistence.h"

#include "game/foundation/LocalStorage.h"
#include "game/map/Map.h"
#include "game/persistence/Saved.h"

namespace map {

static std::unique_ptr<ILocalStorageString> TextIn(ILocalStorage& storage) {
    return storage.Unsigned("VistelMap", "MapAnimationPrefsState");
}

MapAnimationPrefsState MapAnimationPersistence::Load() const {
    MapAnimationPrefsState state;
    const bool isRead =
        persistence::ReadRecord(*TextIn(needs.storage), TypeOf<MapAnimationPrefsState>, &state, "VistelMap");
    return isRead ? state : MapAnimationPrefsState();
}

void MapAnimationPersistence::Save() {
    auto state = Load();
    for (auto* thing : needs.map.AreasService.IterateComponents<MapAnimationPersistable>()) {
        auto& told = thing->GetObject().Get<MapAnimationPlayer>()->GetCurrentPlayingAnimationId();
        auto& stored = state.StoredMapAnimations[IdOf(*thing)];
        if (!told.empty()) stored.ClipName = told;  // else it has not been shown since the start
    }
    persistence::WriteRecord(*TextIn(needs.storage), TypeOf<MapAnimationPrefsState>, &state);
}

// What it has been told in this run is newer.
void MapAnimationPersistence::Restore(MapAnimationPersistable& thing) const {
    auto& player = *thing.GetObject().Get<MapAnimationPlayer>();
    if (!player.GetCurrentPlayingAnimationId().empty()) return;
    const auto stored = Load().StoredMapAnimations;
    const auto found = stored.find(IdOf(thing));
    if (found != stored.end() && found->second.ClipName)
        FiberCtrl::Pool.Run(player.PlayAnimation(*found->second.ClipName, {.SuppressTransitions = true}), true);
}

}  // namespace map
