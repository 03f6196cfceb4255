/*
 * Turns events of the board and its pieces into passing effects, signs and flights. The systems
 * subscribe to events or are told of entities added and removed; several of them only note what
 * happened and do the visible work in their visual step. Places on the board are worked out in its
 * local space with LogicToVisual, then either set on children of the board or turned into world
 * points for the effect pool. Signs and arrows are kept as handles, so that they can be destroyed
 * and built anew.
 */
#include "game/match3/effects/BoardEffects.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/scene/Template.h"
#include "game/match3/Explosives.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/visual/PieceLooks.h"
#include "game/match3/visual/PieceMotion.h"
#include "game/match3/visual/VisualGravity.h"
#include "game/match3/visual/VisualSimulation.h"

namespace match3 {

void BoardEffects::LogicWorldCleared() { EffectPool::Instance().TerminateAllRunningEffects(); }

void BoardEffects::LogicInitialize() {
    // The strongest shake wins instead of adding up: with 5 still running, an effect of 3 changes
    // nothing.
    spawned = On(EffectPool::EffectSpawned,
                 [this](const std::string&, SpawnedEffect& effect) { shake = std::max(shake, effect.shake); });
    const Object& board = *GetObject().Parent();
    // The offset is forgotten, not undone: once the board has been placed anew it no longer
    // contains it, and the next MoveBoard would otherwise subtract it from the fresh position.
    if (auto* shown = board.Get<BlastVisualLevelSimulation>())
        framed = On(shown->AreaFilled, [this] { moved = {0, 0}; });  // it stands where it belongs again
    if (auto* shuffler = board.Get<VisualShufflerAnimator>())
        shuffling = On(shuffler->ShuffleAnimationStarted, [this, &board] {
            const Object& middle = board.Parent() ? *board.Parent() : board;
            EffectPool::Instance().SpawnEffect(shuffleEffect,
                                               {middle.transform.Position(), board.layer, board.transform.Scale().x});
        });
    auto* wobbler = board.FindBelow<PieceClickWobblerSystem>();
    if (wobbler && !uselessTapEffect.empty())
        tapped = On(wobbler->Wobbled, [this, &board](Entity& piece) {
            const Vec2 place = LogicToVisual(piece.GetComponent<BoardPosition>()->Position());
            EffectPool::Instance().SpawnEffect(
                uselessTapEffect, {board.transform.PointToWorld({place, 0}), board.layer, board.transform.Scale().x});
        });
    auto* gravity = board.FindBelow<BlastVisualGravitySystem>();
    // The portal subscriptions need the gravity system, so they come last; anything that can do
    // without it belongs above this line.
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
    // Fades by the time passed, not by the frame: 6 falls to about 5.2 after a sixtieth of a
    // second and reaches 0.3 after a third of one. From there it is set to exactly zero, so that
    // the next line takes the last offset back and later steps return early.
    shake = shake > 0.3f ? shake * std::exp(-9 * dt) : 0;
    MoveBoard(shake * Vec2(std::sin(time * 83), std::cos(time * 67)));
}

void BoardEffects::Disabled() {
    // The shake may be cut off halfway here, so the offset is taken back at once instead of being
    // left to a later step.
    EffectPool::Instance().TerminateAllRunningEffects();
    shake = 0;
    MoveBoard({0, 0});
}

void BoardEffects::MoveBoard(Vec2 to) {
    auto& transform = GetObject().Parent()->transform;
    // Adds only the difference between the new offset and the one already applied, so other moves
    // of the board are kept. With (2, 0) applied and (-1, 1) wanted, it moves by (-3, 1). Offsets
    // therefore never pile up, as long as every shake goes through here.
    transform.SetLocalPosition(transform.LocalPosition() + Vec3(to - std::exchange(moved, to), 0));
}

// ---- Exits ----

void CollectableIndicatorSystem::VisualStep(float dt) {
    time += dt;
    // Counts down only while it runs and marks the arrows once when it reaches zero. A removal
    // sets it back to a full second, whereas a logic step starts it only when it stands still, so
    // quick taps can't put off the rebuilding.
    if (timeToRebuild > 0 && (timeToRebuild -= dt) <= 0) isDirty = true;
    if (std::exchange(isDirty, false)) Rebuild();
    // The absolute sine makes a bounce: the arrow rises by up to the bobbing distance from 0.55 of
    // a cell below the middle and never sinks lower. Only the first child moves, while the
    // indicator itself stays on its cell.
    const float height = std::abs(std::sin(time * 4)) * bobbing - cellSize * 0.55f;
    for (auto& indicator : indicators)
        if (indicator) indicator->Children()[0]->transform.SetLocalPosition({0, height, 0});
}

void CollectableIndicatorSystem::Rebuild() {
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
        // A wide piece needs an arrow for each column it covers: with a width of 2, its own cell
        // and the right neighbour are both followed down to the last cell gravity leads to. A
        // missing neighbour ends the walk. Pieces above one another end at the same cell, which
        // the set keeps once.
        for (int column = 0; cell && column < element->Size.x; ++column) {
            Entity* bottom = cell;
            while (Entity* below = bottom->GetComponent<Cell>()->GetGravityNeighbor(false)) bottom = below;
            places.insert(bottom->GetComponent<Cell>()->Position());
            cell = cell->GetComponent<Cell>()->GetNeighbor({1, 0});
        }
    }
    return places;
}

// ---- What comes from above ----

std::vector<EntityType> VisualBlockedSpawnSystem::TypesShownAt(Point spawner, const Level& level) {
    std::vector<EntityType> shown;
    // A type that is disabled nowhere may drop from all spawners, so a sign for it would tell the
    // player nothing. One disabled only at column 0 is shown at the spawner of column 3, but not
    // at that of column 0.
    for (auto& type : level.SpawnTypes())
        if (level.IsSpawnTypeVisuallyExplicit(type.Type) && !type.disabledLocations.empty() &&
            !type.IsDisabledAt(spawner))
            shown.push_back(type.Type);
    return shown;
}

void VisualBlockedSpawnSystem::LogicEntityAdded(Entity& spawner) {
    const Point place = spawner.GetComponent<BoardPosition>()->Position();
    // Each place is queued once until the world is cleared, even if a spawner is added there
    // again; otherwise signs would lie on top of one another.
    if (known.insert(place).second) waiting.push_back(place);
}

void VisualBlockedSpawnSystem::LogicWorldCleared() {
    for (auto& sign : indicators)
        if (sign) sign->Destroy();
    indicators.clear();
    waiting.clear();
    known.clear();
}

void VisualBlockedSpawnSystem::VisualStep(float) {
    const auto& simulation = GetObject().FindAbove<BlastVisualLevelSimulation>()->Simulation();
    const auto* level = simulation.Level();
    // Returns before the queue is emptied, so the places wait for a step in which there is a
    // level.
    if (!level) return;
    for (Point place : std::exchange(waiting, {})) {
        // What falls through that cell is soon gone from there.
        const auto* cell = simulation.FindCellFromPosition(place);
        if (cell && cell->FindComponentInCell<AllowGravityDropThrough>()) continue;
        if (const auto types = TypesShownAt(place, *level); !types.empty()) Show(place, types);
    }
}

void VisualBlockedSpawnSystem::Show(Point spawner, const std::vector<EntityType>& types) {
    Object& board = *GetObject().Parent();
    Object& sign = indicator->Create(&board);
    sign.SetLayerBelow(board.layer);
    sign.transform.SetLocalPosition({LogicToVisual(spawner) + Vec2(0, 0.6f * cellSize), -11});
    indicators.push_back(&sign);
    Object& first = *sign.FindChild("piece");
    for (size_t i = 0; i < types.size(); ++i) {
        Object& picture = i == 0 ? first : first.Copy(&sign);
        auto& sprite = *picture.Get<ui::UISprite>();
        sprite.SetSprite(VisualPieceSprite::SpriteName(*sprite.Atlas, *types[i].GetEntity()));
        // Spreads the pictures evenly over the width of a cell: a single one stands in the middle,
        // two stand a sixth of a cell to its left and right. Each also gets its own depth, so that
        // overlapping ones keep a fixed order.
        const float part = static_cast<float>(i + 1) / static_cast<float>(types.size() + 1);
        picture.transform.SetLocalPosition(
            {cellSize * (part - 0.5f), first.transform.LocalPosition().y, -0.1f * static_cast<float>(i + 1)});
    }
}

// ---- Hits ----

void AttackCellIndicatorSystem::LogicEntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Attacker>()->TargetAttacked, [this, &entity](const CellAttack& attack) {
        // What an attack has left behind, such as a flame, shows its hits by itself.
        auto* automatic = entity.GetComponent<AutoAttacker>();
        auto* position = attack.Hittable->entity->GetComponent<BoardPosition>();
        if ((automatic && automatic->FromAttackPieceCreator) || !position || attack.HitType != HitType::Power ||
            dynamic_cast<const AllCellsTargetGroup*>(attack.FromTarget) ||
            dynamic_cast<const AllOfColorTargetGroup*>(attack.FromTarget))
            return;
        // The place is worked out now and copied, so the action needs neither the attack nor the
        // piece when it runs.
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

// A piece that is still falling is taken only when it has landed.
static Routine<> WhenGone(const Entity& twin, std::function<void(float waited)> action) {
    // Adds up the frame time until the twin is removed and hands it on, so that the flight can
    // make up for the wait. If it is already gone, the action runs at once with 0. The twin is
    // held by reference and must outlast its own removal.
    float waited = 0;
    for (; !twin.IsRemoved(); waited += engine::Clock::FrameTime()) co_await Frame{};
    action(waited);
}

void GathererAnimator::Gather(Entity& entity, Entity& piece) {
    Entity *from = EntityReference::Of(piece), *to = EntityReference::Of(entity);
    if (!from || !to) return;
    Vec2 middle{0, 0};
    std::shared_ptr<const void> coming;  // a lock opens when the last one has arrived
    if (auto* lock = entity.GetComponent<LockAndKey>()) {
        const auto* group = lock->LockAndKeyGroup;
        if (!group || group->StartPosition != lock) return;  // one of them speaks for all
        // From the start position to the middle of the group: for 2 by 1 cells, half a cell to the
        // right.
        middle = Vec2(group->Size.x - 1, group->Size.y - 1) * cellSize / 2.0f;
        // All flights to one lock share this token, and the members' Awaited only watches it. It
        // expires when the last flight lets go of it, so every flight has to hold a copy until it
        // ends.
        coming = to->GetComponent<Renderable>()->Awaited.lock();
        if (!coming) coming = std::make_shared<char>();
        for (const LockAndKey* part : group->Members)
            if (Entity* twin = EntityReference::Of(*part->entity)) twin->GetComponent<Renderable>()->Awaited = coming;
    }
    // They leave as one reads a page, like those that fly to the goals.
    auto order = std::make_shared<CollectGoalAnimator::CollectedPieceOrder>(from->GetComponent<Transform2d>()->Position,
                                                                            Runner().LogicStep);
    auto& flying = flights[&entity];
    // Only pieces of the same logic step are ordered together. The flights own their orders too,
    // so dropping older ones here doesn't harm those still waiting.
    std::erase_if(flying, [&](auto& other) { return other->LogicStep != order->LogicStep; });
    flying.push_back(order);
    CollectGoalAnimator::Order(flying);
    const auto atlas = Resources::Load<ui::UIAtlas>("Atlases/Pieces");
    EffectParameters parameters{.text = VisualPieceSprite::SpriteName(*atlas, piece)};
    const auto own = flyingPieces.find(piece.Id());
    const std::string& effectName = own == flyingPieces.end() ? flyingPiece : own->second;
    const auto fly = [this, &effectName, parameters, middle, order, coming, gatherer = entity.GetComponent<Gatherer>(),
                      start = from->GetComponent<Transform2d>(),
                      end = to->GetComponent<Transform2d>()](float waited) mutable {
        const Object& board = *GetObject().Parent();
        const auto place = [&](Vec2 at) { return board.transform.PointToWorld({at, 0}); };
        // Read only at the start, because pieces gathered later in the same step may have changed
        // the order and with it the delay.
        parameters.delay = order->Delay;
        if (gatherer->GoalAmountLeft() <= 0 && gatherer->GathererAttackDelay > 0) {
            // Until it sets out, full as it is.
            const float time = std::max(gatherer->GathererAttackDelay - 0.1f - waited, 0.1f);
            parameters.delay = std::min(order->Delay, time / 2);
            parameters.duration = time - parameters.delay;
        }
        parameters.targets.push_back({place(end->Position + middle)});
        auto* effect = EffectPool::Instance().SpawnEffect(
            effectName, {place(start->Position), board.layer, board.transform.Scale().x}, parameters);
        // The gatherer hears of the hit either way: on arrival, or at once when no effect was
        // spawned. The callback also keeps the lock's token alive during the flight.
        if (effect)
            effect->onFinished = [gatherer, coming] { gatherer->OnHitted.Raise(); };
        else
            gatherer->OnHitted.Raise();
    };
    Runner().Run(WhenGone(*from, fly));
}

}  // namespace match3
