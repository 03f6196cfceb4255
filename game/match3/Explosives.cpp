/*
 * Three systems make pieces attack untapped. An explosive counts its hits in a listener, is queued
 * by the last one, attacks in an update and loses its hit points in the following one. Auto
 * attackers fire in updates without falling pieces, spaced by a growing delay. Hits of
 * piece-creating attackers are gathered by a listener and turned into new pieces in the next
 * update; these get an AutoAttacker, which hands them on to the second system.
 */
#include "game/match3/Explosives.h"

#include "game/match3/Blockers.h"
#include "game/match3/Clicks.h"
#include "game/match3/Health.h"

namespace match3 {

void ExplosiveSystem::Initialize() {
    gravity = &GetWorld().Find<GravitySystem>();
    spawner = &GetWorld().Find<SpawnerSystem>();
}

void ExplosiveSystem::EntityAdded(Entity& entity) {
    entity.GetComponent<DamageBlocker>()->IsBlockingDamage = true;
    Listen(entity, entity.GetComponent<Hittable>()->Hitted, [this, &entity](const Hittable::HitInfo& hit) {
        auto& explosive = *entity.GetComponent<Explosive>();
        // With Hits at 2, the first hit leaves 1 and returns, the second leaves 0 and queues the
        // piece. Later hits find 0 and return, so a piece is queued once; one that starts at 0
        // never is.
        if (explosive.Hits < 1 || --explosive.Hits > 0) return;
        (hit.Type == HitType::Neighbor ? settledQueue : immediateQueue).push_back(&entity);
    });
}

void ExplosiveSystem::Update(float) {
    auto setOff = [this](std::vector<Entity*>& queue, bool delayed) {
        // The queue is swapped out first, so a piece queued during the loop lands in the emptied
        // member and not in the vector being walked.
        for (Entity* piece : std::exchange(queue, {})) {
            auto* attacker = piece->GetComponent<Attacker>();
            if (!attacker) continue;  // taken off the board meanwhile
            attacker->Attack(delayed ? piece->GetComponent<Explosive>()->MatchExplosionDelay : 0);
            toBeRemoved.push_back(piece);
        }
    };
    // Comes before the queues are worked off, so a piece that attacks in this update keeps its hit
    // points until the next one.
    for (Entity* piece : std::exchange(toBeRemoved, {}))
        if (auto* health = piece->GetComponent<Health>()) health->SetHitpoints(0);
    setOff(immediateQueue, false);
    if (!gravity->AnyFalling() && !spawner->AnySpawning()) setOff(settledQueue, true);
}

void AutoAttackSystem::Initialize() { gravity = &GetWorld().Find<GravitySystem>(); }

void AutoAttackSystem::Update(float) {
    if (gravity->AnyFalling()) return;
    int attacks = 0;
    // An index stays usable if the list changes size during an attack; an iterator might not.
    for (size_t i = 0; i < entities.size(); ++i) {
        auto& own = *entities[i]->GetComponent<AutoAttacker>();
        // Its own attack takes it off the board, unless something in its cell, such as a bubble, has caught the hit.
        if (auto* health = own.HasFired ? entities[i]->GetComponent<Health>() : nullptr) health->SetHitpoints(0);
        if (own.HasFired || own.WaitForGravity > 0) continue;
        own.HasFired = true;
        // The first attack of the update has no delay, the second waits one DelayBetweenAttacks,
        // the third two.
        entities[i]->GetComponent<Attacker>()->Attack(DelayBetweenAttacks * static_cast<float>(attacks));
        // The count is at least 1 here, so a maximum of 0 never matches. Pieces cut off by the
        // break still have HasFired false and get their turn in a later update.
        if (++attacks == MaximumAttacksPerCycle) break;
    }
    // Runs after the check above: a piece with 2 is passed over in two settled updates and fires
    // in the third. Values below 0 count as due too.
    for (Entity* entity : entities) --entity->GetComponent<AutoAttacker>()->WaitForGravity;
}

void TargetAttackedPieceCreatorSystem::Initialize() { gravity = &GetWorld().Find<GravitySystem>(); }

void TargetAttackedPieceCreatorSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Attacker>()->TargetAttacked, [this, &entity](const CellAttack& attack) {
        if (attack.FromTarget && attack.FromTarget->BlockPieceCreation) return;
        Entity& piece = *attack.Hittable->entity;
        if (auto* position = piece.GetComponent<BoardPosition>()) {
            attackHits.push_back({&entity, &piece, position->Position()});
            PieceHit.Raise(piece);
        }
        gravity->DisableNextStep();  // the new pieces appear before anything falls
    });
}

void TargetAttackedPieceCreatorSystem::Update(float) {
    if (attackHits.empty()) return;
    auto hits = std::exchange(attackHits, {});
    // From the top row down, and from right to left.
    std::ranges::stable_sort(hits, std::greater(),
                             [](const AttackHit& hit) { return std::pair(hit.position.y, hit.position.x); });
    std::vector<Entity*> attackers;
    std::map<Entity*, int> groups;  // from 1 on
    for (const AttackHit& hit : hits) {
        // A known attacker keeps its number: hits by A, B, A give groups 1, 2, 1.
        const int group = groups.try_emplace(hit.attacker, static_cast<int>(groups.size()) + 1).first->second;
        Replacing.Raise(*hit.piece);
        // Ungrouped, the priority is the number of hits handled before: 0, 1, 2. A hit that
        // creates nothing uses up its number as well.
        CreatePiece(hit, GroupPriorityByAttacker ? group : static_cast<int>(attackers.size()));
        Replaced.Raise(*hit.piece);
        attackers.push_back(hit.attacker);
    }
    PiecesCreatedFromAttackHit.Raise(attackers);
}

void TargetAttackedPieceCreatorSystem::CreatePiece(const AttackHit& hit, int priority) {
    auto* creator = hit.attacker->GetComponent<AttackHitPieceCreator>();
    auto* hitElement = hit.piece->GetComponent<CellElement>();
    if (!creator || !hitElement) return;
    if (hit.piece->HasComponent<Cage>() && !IncludeCages && !hit.attacker->HasComponent<IgnoreCagesOnSpawning>())
        return;
    Entity* created = simulation.CreatePieceAt(creator->TypeToCreate.id, hit.position);
    if (!created) return;
    auto* color = hit.attacker->GetComponent<Colorable>();
    if (auto* own = created->GetComponent<Colorable>(); own && color) own->SetColor(color->Color());
    if (auto* rotatable = created->GetComponent<Rotatable>()) {
        auto* from = hit.attacker->GetComponent<Rotatable>();
        rotatable->SetDirection(from && creator->InheritRotation ? from->Direction() : simulation.RandomDirection());
    }
    auto* attack = created->GetComponent<AutoAttacker>();
    if (!attack) attack = created->AddComponent<AutoAttacker>();
    attack->FromAttackPieceCreator = !creator->AllowMultipleHits;
    // The priority becomes the number of settled updates to wait, which is what makes the new
    // pieces go off in turn.
    if (creator->UseWaitForGravity) attack->WaitForGravity = priority;
    if (creator->Attackable) attack->AttackableFromNormalHit = true;
    if (auto* element = created->GetComponent<CellElement>()) element->SetCell(hitElement->Cell());
    if ((creator->RemoveGravity || RemoveGravityComponentsOnCreated) && created->HasComponent<Gravity>())
        created->RemoveComponent<Gravity>();
    if (auto* z = created->GetComponent<ZModifier>()) z->Foreground();
}

}  // namespace match3
