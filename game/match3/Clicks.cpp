#include "game/match3/Clicks.h"

namespace match3 {

void ClickSystem::Click(Point position) {
    LocationClicked.Raise(position);
    for (size_t i = 0; i < entities.size(); ++i) {
        Entity& piece = *entities[i];
        if (piece.GetComponent<BoardPosition>()->Position() != position || (Predicate && !Predicate(piece))) continue;
        piece.GetComponent<Clickable>()->Click();
        if (Clicked) Clicked();
    }
}

void InputBlockerSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<InputBlocker>()->BlockInput,
           [this](InputBlocker& blocker) { board.BlockInputForDuration(blocker.BlockDurationWhenRemoved); });
}

void InputBlockerSystem::EntityRemoved(Entity& entity) {
    board.BlockInputForDuration(entity.GetComponent<InputBlocker>()->BlockDurationWhenRemoved);
}

}  // namespace match3
