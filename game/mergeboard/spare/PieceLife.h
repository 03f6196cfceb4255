#pragma once

// What may happen to a piece beside the rules of merging: it is busy or somebody's for a while, it dies with a show of
// its own, or another one like it is made.

#include "engine/base/ClassName.h"
#include "game/foundation/Routine.h"
#include "game/mergeboard/Board.h"

namespace mergeboard {

using foundation::Fiber;
using foundation::Routine;

class PieceLife {
public:
    explicit PieceLife(Board& board) : board(board) {}

    Event<int> BusynessChanged;  // of the piece with this number: it is busy, or somebody's, or no longer
    // With one thing at a time, such as "Eating"; whoever begins or ends another one is told so by an exception.
    void SetBusy(const Piece& piece, const std::string& state);
    void ClearBusy(const Piece& piece, const std::string& state);
    std::string GetBusyReason(const Piece& piece) const;  // empty: it is not busy
    bool IsBusy(const Piece& piece) const { return IsLocked(piece) || busy.contains(piece.Number); }
    template <class T> bool Lock(const Piece& piece, const T* owner) {  // false: it is busy, or somebody else's
        return Lock(piece, {owner, engine::ClassName(typeid(*owner))});
    }
    void Unlock(const Piece& piece, const void* owner);
    void UnlockAll(const void* owner);
    void UnlockAt(Coord at, const void* owner);  // whatever of his lies there, on all layers
    bool IsLocked(const Piece& piece) const { return owners.contains(piece.Number); }

    Event<const PiecePtr&> DeathSequenceStarted, PieceCollectedForGoal;
    std::function<Routine<>(PiecePtr)> DeathSequence;  // none: it is gone at once
    void Die(PiecePtr piece);
    bool IsAnyDying() const;
    PiecePtr ClonePieceAt(const Piece& piece, Coord at);  // none if its place is taken

private:
    struct Owner {
        const void* who;
        std::string kind;
    };
    bool Lock(const Piece& piece, Owner owner);
    Routine<> PlayDeath(PiecePtr piece);
    Board& board;
    std::map<int, std::string> busy;
    std::map<int, Owner> owners;
    std::map<int, Fiber> dying;
};

}  // namespace mergeboard
