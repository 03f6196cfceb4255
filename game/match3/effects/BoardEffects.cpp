#include "game/match3/effects/BoardEffects.h"

#include "game/match3/LockAndKey.h"
#include "game/match3/visual/PieceLooks.h"
#include "game/match3/visual/PieceMotion.h"
#include "game/match3/visual/VisualGravity.h"

namespace match3 {

void BoardEffects::LogicInitialize() {
    EffectPool::Instance().TerminateAllRunningEffects();
    spawned = On(EffectPool::Instance().EffectSpawned,
                 [this](const std::string&, SpawnedEffect& effect) { shake = std::max(shake, effect.shake); });
    const Object& board = *GetObject().Parent();
    if (auto* shuffler = board.Get<VisualShufflerAnimator>())
        shuffling = On(shuffler->ShuffleAnimationStarted, [this, &board] {
            const Object& middle = board.Parent() ? *board.Parent() : board;
            EffectPool::Instance().SpawnEffect(shuffleEffect,
                                               {middle.transform.Position(), board.layer, board.transform.Scale().x});
        });
    auto* gravity = board.FindBelow<BlastVisualGravitySystem>();
    if (!gravity) return;
    const auto flash = [this, &board](Point cell) {
        EffectPool::Instance().SpawnEffect(teleportEffect, {board.transform.PointToWorld({LogicToVisual(cell), 0}),
                                                            board.layer, board.transform.Scale().x});
    };
    teleportingIn = On(gravity->PieceTeleportingInAt, flash);
    teleportingOut = On(gravity->PieceTeleportingOutAt, flash);
}

void BoardEffects::VisualStep(float dt) {
    if (shake == 0) return;
    time += dt;
    shake = shake > 0.3f ? shake * std::exp(-9 * dt) : 0;
    MoveBoard(shake * Vec2(std::sin(time * 83), std::cos(time * 67)));
}

void BoardEffects::Disabled() {
    EffectPool::Instance().TerminateAllRunningEffects();
    shake = 0;
    MoveBoard({0, 0});
}

void BoardEffects::MoveBoard(Vec2 to) {
    auto& transform = GetObject().Parent()->transform;
    transform.SetLocalPosition(transform.LocalPosition() + Vec3(to - std::exchange(moved, to), 0));
}

// ---- Exits ----

void CollectableIndicatorSystem::VisualStep(float dt) {
    time += dt;
    const float height = std::abs(std::sin(time * 4)) * bobbing - cellSize * 0.55f;
    for (auto& indicator : indicators)
        if (indicator) indicator->Children()[0]->transform.SetLocalPosition({0, height, 0});
    if (timeToRebuild <= 0 || (timeToRebuild -= dt) > 0) return;

    for (auto& indicator : indicators)
        if (indicator) indicator->Destroy();
    indicators.clear();
    Object& board = *GetObject().Parent();
    for (Point point : FindIndicatorLocations()) {
        Object& indicator = visualIndicator->Create(&board);
        indicator.transform.SetLocalPosition({LogicToVisual(point), -10});
        indicator.SetLayerBelow(board.layer);
        indicators.push_back(&indicator);
    }
}

std::unordered_set<Point> CollectableIndicatorSystem::FindIndicatorLocations() const {
    std::unordered_set<Point> places;
    for (Entity* piece : LogicEntities()) {
        const auto* element = piece->GetComponent<CellElement>();
        if (!element->Cell()) continue;
        Entity* cell = element->Cell()->entity;
        for (int column = 0; cell && column < element->Size.x; ++column) {
            Entity* bottom = cell;
            while (Entity* below = bottom->GetComponent<Cell>()->GetGravityNeighbor(false)) bottom = below;
            places.insert(bottom->GetComponent<Cell>()->Position());
            cell = cell->GetComponent<Cell>()->GetNeighbor({1, 0});
        }
    }
    return places;
}

// ---- Hits ----

void AttackCellIndicatorSystem::LogicEntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Attacker>()->TargetAttacked, [this](const CellAttack& attack) {
        auto* position = attack.Hittable->entity->GetComponent<BoardPosition>();
        if (!position || attack.HitType != HitType::Power ||
            dynamic_cast<const AllCellsTargetGroup*>(attack.FromTarget) ||
            dynamic_cast<const AllOfColorTargetGroup*>(attack.FromTarget))
            return;
        Runner().Run([this, cell = LogicToVisual(position->Position())] {
            const Object& board = *GetObject().Parent();
            EffectPool::Instance().SpawnEffect(
                effectToSpawn, {board.transform.PointToWorld({cell, 0}), board.layer, board.transform.Scale().x});
        });
    });
}

// ---- Gathering ----

void GathererAnimator::LogicEntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Gatherer>()->GatheredEntity,
           [this, &entity](Entity& piece) { Gather(entity, piece); });
}

void GathererAnimator::Gather(Entity& entity, Entity& piece) {
    Entity *from = EntityReference::Of(piece), *to = EntityReference::Of(entity);
    if (!from || !to) return;
    Vec2 middle{0, 0};
    if (auto* lock = entity.GetComponent<LockAndKey>()) {
        const auto* group = lock->LockAndKeyGroup;
        if (!group || group->StartPosition != lock) return;  // one of them speaks for all
        middle = Vec2(group->Size.x - 1, group->Size.y - 1) * cellSize / 2.0f;
    }
    if (std::exchange(logicStep, Runner().LogicStep) != Runner().LogicStep) flights = 0;
    const auto atlas = Resources::Load<ui::UIAtlas>("Atlases/Pieces");
    EffectParameters parameters{.text = VisualPieceSprite::SpriteName(*atlas, piece),
                                .delay = 0.05f * static_cast<float>(flights++)};
    Runner().Run([this, parameters, middle, gatherer = entity.GetComponent<Gatherer>(),
                  start = from->GetComponent<Transform2d>(), end = to->GetComponent<Transform2d>()]() mutable {
        const Object& board = *GetObject().Parent();
        const auto place = [&](Vec2 at) { return board.transform.PointToWorld({at, 0}); };
        parameters.targets.push_back({place(end->Position + middle)});
        auto* effect = EffectPool::Instance().SpawnEffect(
            flyingPiece, {place(start->Position), board.layer, board.transform.Scale().x}, parameters);
        if (effect)
            effect->onFinished = [gatherer] { gatherer->OnHitted.Raise(); };
        else
            gatherer->OnHitted.Raise();
    });
}

}  // namespace match3
