#pragma once

// For boards whose free cells get more than the empty piece. Their files bring the spawners along (MergeBoardSpawner in
// LevelData.h), each with the states that its pieces begin with; this is what all of them share.

#include "engine/base/Collections.h"
#include "game/mergeboard/LevelData.h"

namespace mergeboard {

struct MergeBoardSpawningSettings {
    KEY("canSpawnAfterGoalsComplete") std::vector<std::string> CanSpawnAfterGoalsComplete;
    KEY("forcedBlockerLimit") int ForcedBlockerLimit = 5;
    bool CanPieceSpawnAfterGoalsComplete(const std::string& id) const {
        return engine::Contains(CanSpawnAfterGoalsComplete, id);
    }
};

// A consumer's state is no spawner's.
template <class T> std::shared_ptr<T> FindState(const MergeBoardSpawner& spawner) {
    for (auto& state : spawner.PieceStates) {
        const RuntimeState* one = state.get();
        if (one && typeid(*one) == typeid(T)) return std::static_pointer_cast<T>(state);
    }
    return nullptr;
}

}  // namespace mergeboard
