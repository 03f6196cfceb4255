#include "game/mergeboard/spare/PieceLife.h"

namespace mergeboard {

bool PieceLife::Lock(const Piece& piece, const void* owner) {
    if (!IsLocked(piece) && IsBusy(piece)) return false;
    return owners.try_emplace(piece.Number, owner).first->second == owner;
}
void PieceLife::Unlock(const Piece& piece, const void* owner) {
    if (const auto found = owners.find(piece.Number); found != owners.end() && found->second == owner)
        owners.erase(found);
}

void PieceLife::Die(PiecePtr piece) {
    if (dying.contains(piece->Number)) return;
    dying[piece->Number].Start(PlayDeath(piece));
}
Routine<> PieceLife::PlayDeath(PiecePtr piece) {
    DeathSequenceStarted.Raise(piece);
    if (DeathSequence) co_await DeathSequence(piece);
    PieceCollectedForGoal.Raise(piece);
    board.Remove(piece);
}

PiecePtr PieceLife::ClonePieceAt(const Piece& piece, Coord at) {
    if (!board.HasCell(at) || (piece.IsMain() && !board.IsEmpty(at))) return nullptr;
    if (piece.IsMain()) board.Remove(board.Get(at), false);
    return board.Create(piece.Id(), at, piece.States());
}

}  // namespace mergeboard
