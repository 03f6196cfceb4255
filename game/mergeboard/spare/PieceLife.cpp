#include "game/mergeboard/spare/PieceLife.h"

namespace mergeboard {

void PieceLife::SetBusy(const Piece& piece, const std::string& state) {
    if (IsBusy(piece)) throw std::logic_error("Already busy with " + GetBusyReason(piece));
    busy[piece.Number] = state;
    BusynessChanged.Raise(piece.Number);
}
void PieceLife::ClearBusy(const Piece& piece, const std::string& state) {
    const auto found = busy.find(piece.Number);
    if (found == busy.end()) throw std::logic_error("Busy state already cleared");
    if (found->second != state)
        throw std::logic_error(
            fmt::format("Cannot clear busy state {} with current busy state {}", state, found->second));
    busy.erase(found);
    BusynessChanged.Raise(piece.Number);
}
std::string PieceLife::GetBusyReason(const Piece& piece) const {
    if (const auto found = busy.find(piece.Number); found != busy.end()) return "BusyState:" + found->second;
    const auto lock = owners.find(piece.Number);
    return lock == owners.end() ? "" : "Lock:" + lock->second.kind;
}

bool PieceLife::Lock(const Piece& piece, Owner owner) {
    if (!IsLocked(piece) && IsBusy(piece)) return false;
    const auto [place, isNew] = owners.try_emplace(piece.Number, owner);
    const bool isHis = place->second.who == owner.who;
    if (isNew) BusynessChanged.Raise(piece.Number);
    return isHis;
}
void PieceLife::Unlock(const Piece& piece, const void* owner) {
    const auto found = owners.find(piece.Number);
    if (found == owners.end() || found->second.who != owner) return;
    owners.erase(found);
    BusynessChanged.Raise(piece.Number);
}
void PieceLife::UnlockAll(const void* owner) {
    std::vector<int> free;
    for (auto& [piece, its] : owners)
        if (its.who == owner) free.push_back(piece);
    for (const int piece : free) owners.erase(piece);
    for (const int piece : free) BusynessChanged.Raise(piece);
}

void PieceLife::UnlockAt(Coord at, const void* owner) {
    for (int layer = 0; layer < Layer::Count; ++layer)
        if (const PiecePtr piece = board.Get(at, layer)) Unlock(*piece, owner);
}

void PieceLife::Die(PiecePtr piece) {
    if (dying.contains(piece->Number)) return;
    dying[piece->Number].Start(PlayDeath(piece));
}
bool PieceLife::IsAnyDying() const {
    return std::ranges::any_of(dying, [](auto& one) { return !one.second.IsTerminated(); });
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
