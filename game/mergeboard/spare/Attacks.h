#pragma once

// Merge pieces that take several hits. Whatever hits opens a scope, so that one blow meets a piece once:
//
//     AttackSystem attacks(board, cells, life, [](auto& piece) { return HitRules{.Accepts = Click | Power}; });
//     auto blow = attacks.CreateAttackScope();
//     blow->AttackCell({2, 3}, Power);      // resolved at the next Tick, to the topmost piece that accepts it
//
// A piece with hit points dies when they are used up; its HealthState is saved with the board.

#include <deque>

#include "game/mergeboard/spare/Cells.h"
#include "game/mergeboard/spare/PieceLife.h"

namespace mergeboard {

enum HitType { Click = 1, Power = 2, Neighbor = 4 };  // flags; 0: no kind, which everybody accepts

struct JSONTYPE("HealthState") HealthState : RuntimeState {
    KEY("hp") int HitPoints = 1;
    std::shared_ptr<RuntimeState> CreateCopy() const override { return std::make_shared<HealthState>(*this); }
};

class AttackScope;
struct CellAttackInfo {
    int damage = 1;
    int hitType = 0;
    Coord at;
    int matchColours = 0;  // the scope's, for whoever listens
    std::shared_ptr<AttackScope> attackScope;
    PiecePtr attacker;
};
struct HitInfo {
    PiecePtr piece;
    CellAttackInfo attackInfo;
};
struct HitRules {
    int Accepts = 0;
    bool MultipleHitsPerScope = false;
    std::optional<int> HitPoints;  // with which it begins; none: it only dies if it was made with a HealthState
    // None: always. What is not allowed meets the piece below; who can't be hit stops it.
    std::function<bool(const Piece&, const CellAttackInfo&)> IsAttackAllowed;
    std::function<bool(const HitInfo&)> CanBeHit;
};

class AttackSystem {
public:
    using Rules = std::function<HitRules(const PieceDefinition&)>;
    AttackSystem(Board& board, const OpenCells& cells, PieceLife& life, Rules rules)
        : board(board), cells(cells), life(life), rules(std::move(rules)) {}
    Event<const CellAttackInfo&> CellAttacked;  // just before it is resolved
    Event<const HitInfo&> PieceHit;
    std::shared_ptr<AttackScope> CreateAttackScope(int matchColours = 0);
    void Tick();  // attacks that others cause meanwhile wait for the next one

private:
    friend class AttackScope;
    void Resolve(const CellAttackInfo& attack);
    bool CanAttackPiece(const Piece& piece, const CellAttackInfo& attack) const;
    void Hit(const HitInfo& hit);

    Board& board;
    const OpenCells& cells;  // no blow reaches a closed one
    PieceLife& life;
    const Rules rules;
    std::deque<CellAttackInfo> enqueuedAttacks;
};

class AttackScope : public std::enable_shared_from_this<AttackScope> {
public:
    AttackScope(AttackSystem& system, int matchColours) : system(system), matchColours(matchColours) {}
    void AttackCell(Coord at, int hitType, PiecePtr attacker = nullptr);
    void DirectHitCell(Coord at, int hitType, PiecePtr attacker = nullptr);               // at once
    void DirectHit(const PiecePtr& piece, int hitType = 0, PiecePtr attacker = nullptr);  // whatever it accepts

private:
    friend class AttackSystem;
    CellAttackInfo CreateCellAttackInfo(Coord at, int hitType, PiecePtr attacker);
    AttackSystem& system;
    const int matchColours;
    std::set<int> met;  // by the pieces' numbers
};

}  // namespace mergeboard
