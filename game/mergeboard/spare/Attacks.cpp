#include "game/mergeboard/spare/Attacks.h"

namespace mergeboard {

std::shared_ptr<AttackScope> AttackSystem::CreateAttackScope(int matchColours) {
    return std::make_shared<AttackScope>(*this, matchColours);
}

void AttackSystem::Tick() {
    for (auto& attack : std::exchange(enqueuedAttacks, {})) Resolve(attack);
}

void AttackSystem::Resolve(const CellAttackInfo& attack) {
    CellAttacked.Raise(attack);
    for (int layer = Layer::Count - 1; layer >= 0; --layer) {
        const PiecePtr piece = board.Get(attack.at, layer);
        if (!piece || !CanAttackPiece(*piece, attack)) continue;
        attack.attackScope->met.insert(piece->Number);
        return Hit({piece, attack});
    }
}

bool AttackSystem::CanAttackPiece(const Piece& piece, const CellAttackInfo& attack) const {
    const HitRules piecesOwn = rules(*piece.Definition);
    if (attack.hitType & ~piecesOwn.Accepts) return false;
    if (!piecesOwn.MultipleHitsPerScope && attack.attackScope->met.contains(piece.Number)) return false;
    return !piecesOwn.IsAttackAllowed || piecesOwn.IsAttackAllowed(piece, attack);
}

void AttackSystem::Hit(const HitInfo& hit) {
    if (!hit.piece || life.IsBusy(*hit.piece)) return;
    const HitRules piecesOwn = rules(*hit.piece->Definition);
    if (piecesOwn.CanBeHit && !piecesOwn.CanBeHit(hit)) return;
    auto* health = hit.piece->FindState<HealthState>();
    if (!health && piecesOwn.HitPoints) {
        const auto full = std::make_shared<HealthState>();
        full->HitPoints = *piecesOwn.HitPoints;
        hit.piece->Others.push_back(full);
        health = full.get();
    }
    if (health && health->HitPoints > 0) health->HitPoints -= hit.attackInfo.damage;
    PieceHit.Raise(hit);
    if (health && health->HitPoints == 0) life.Die(hit.piece);
}

CellAttackInfo AttackScope::CreateCellAttackInfo(Coord at, int hitType, PiecePtr attacker) {
    return {1, hitType, at, matchColours, shared_from_this(), std::move(attacker)};
}
void AttackScope::AttackCell(Coord at, int hitType, PiecePtr attacker) {
    if (!system.cells.IsClosed(at))
        system.enqueuedAttacks.push_back(CreateCellAttackInfo(at, hitType, std::move(attacker)));
}
void AttackScope::DirectHitCell(Coord at, int hitType, PiecePtr attacker) {
    if (!system.cells.IsClosed(at)) system.Resolve(CreateCellAttackInfo(at, hitType, std::move(attacker)));
}
void AttackScope::DirectHit(const PiecePtr& piece, int hitType, PiecePtr attacker) {
    if (!system.cells.IsClosed(piece->At))
        system.Hit({piece, CreateCellAttackInfo(piece->At, hitType, std::move(attacker))});
}

}  // namespace mergeboard
