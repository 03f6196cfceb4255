/*
 * Compares the tapped point with each clickable piece's position and clicks those that match.
 */
#include "game/match3/Clicks.h"

namespace match3 {

void ClickSystem::Click(Point position) {
    LocationClicked.Raise(position);
    // Goes by index, since listeners may change the list meanwhile.
    for (size_t i = 0; i < entities.size(); ++i) {
        Entity& piece = *entities[i];
        if (piece.GetComponent<BoardPosition>()->Position() != position || (Predicate && !Predicate(piece))) continue;
        piece.GetComponent<Clickable>()->Click();
        if (Clicked) Clicked();
    }
}

}  // namespace match3
