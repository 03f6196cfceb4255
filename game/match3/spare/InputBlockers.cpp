#include "game/match3/spare/InputBlockers.h"

namespace match3 {

void InputBlockerSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<InputBlocker>()->BlockInput,
           [this](InputBlocker& blocker) { board.BlockInputForDuration(blocker.BlockDurationWhenRemoved); });
}

void InputBlockerSystem::EntityRemoved(Entity& entity) {
    board.BlockInputForDuration(entity.GetComponent<InputBlocker>()->BlockDurationWhenRemoved);
}

}  // namespace match3
