#include "game/match3/effects/EffectSpawners.h"

#include "engine/base/Clock.h"
#include "game/match3/Health.h"
#include "game/match3/visual/PieceLooks.h"

namespace match3 {

EffectSpawner::Piece EffectSpawner::Self() const {
    return {GetObject().Parent(), visualEntity->GetComponent<Transform2d>(), GetObject().layer};
}

EffectPlace EffectSpawner::Piece::Place(const Object* at) const {
    if (!board) return {};
    const Vec3 position = at ? at->transform.Position() : board->transform.PointToWorld({transform->Position, 0});
    return {position, layer, board->transform.Scale().x};
}

Vec3 EffectSpawner::WorldPosition(const Entity& piece) const {
    auto* position = piece.GetComponent<BoardPosition>();
    return GetObject().Parent()->transform.PointToWorld({position ? LogicToVisual(position->Position()) : Vec2(0), 0});
}

Renderable* EffectSpawner::LookOf(const Entity& piece) {
    Entity* twin = EntityReference::Of(piece);
    return twin ? twin->GetComponent<Renderable>() : nullptr;
}

std::optional<ColorType> EffectSpawner::ColorOf(const Entity& piece) {
    auto* colorable = piece.GetComponent<Colorable>();
    return colorable ? std::optional(colorable->Color()) : std::nullopt;
}

std::optional<DirectionType> EffectSpawner::DirectionOf(const Entity& piece) {
    auto* rotatable = piece.GetComponent<Rotatable>();
    return rotatable ? std::optional(rotatable->Direction()) : std::nullopt;
}

// ---- What happens to the piece ----

void VisualHitSpawner::Create(Entity& piece) {
    auto* health = piece.GetComponent<Health>();
    auto* hittable = piece.GetComponent<Hittable>();
    if (trigger == Trigger::Damage && health) {
        React(health->Damaged,
              [this, &piece](Health& damaged, bool fromMerge) { SpawnAll(piece, damaged.Hitpoints(), fromMerge); });
    } else if (trigger == Trigger::Hit && hittable) {
        React(hittable->Hitted, [this, &piece, health] {
            auto* blocker = piece.GetComponent<DamageBlocker>();
            if (!blocker || !blocker->IsBlockingDamage) SpawnAll(piece, health ? health->Hitpoints() : 1, false);
        });
    } else if (trigger == Trigger::Creation && !GetRenderable()->ComesFromAbove) {
        SpawnAll(piece, health ? health->Hitpoints() : 1, false);
    }
}

void VisualHitSpawner::SpawnAll(const Entity& piece, int hitpoints, bool fromMerge) {
    if (IsFirstFrame()) return;
    const bool isUpright =
        trigger != Trigger::Creation && !IsHorizontal(DirectionOf(piece).value_or(DirectionType::Left));
    for (auto& effect : effects) {
        if ((effect.NumHitpoints >= 0 && effect.NumHitpoints != hitpoints) || (effect.dontSpawnOnMerge && fromMerge))
            continue;
        const auto spawn = [self = Self(), location = effect.location,
                            name = effect.EffectName.empty() ? "Particles" + piece.Id() : effect.EffectName,
                            color = ColorOf(piece), isUpright] {
            auto* spawned = Spawn(name, self.Place(location.Get()), {.color = color});
            if (spawned && isUpright) spawned->GetTransform().SetLocalAngles({0, 0, 90});
        };
        // A piece that is still falling vanishes only after it has landed. When the whole board goes, nothing plays
        // any more.
        if (hitpoints > 0)
            Run(spawn);
        else
            React(visualEntity->Removed, [spawn, playback = runner] {
                if (playback->AnyRunning()) spawn();
            });
    }
}

// ---- What it does to others ----

void VisualAttackEffectSpawner::Create(Entity& piece) {
    auto* attacker = piece.GetComponent<Attacker>();
    if (!attacker) return;
    React(attacker->Attacked, [this, &piece](Attacker& attacking, float time) {
        if (attacking.PowerAttackDisabled) return;
        std::vector<std::string> names{EffectToSpawn};
        names.insert(names.end(), addtionalEffects.begin(), addtionalEffects.end());
        const EffectParameters parameters{.color = ColorOf(piece),
                                          .direction = DirectionOf(piece).value_or(wantedDirection)};
        for (auto& name : names)
            Run(
                [=, self = Self(), follows = follows, maxTime = maxTimeToFollowEffect, diagonal = diagonal] {
                    auto* effect = Spawn(name, self.Place(), parameters);
                    if (effect && diagonal) effect->GetTransform().SetLocalAngles({0, 0, 45});
                    if (effect && follows) FiberCtrl::Pool.Run(Follow(self, effect, maxTime), false);
                },
                attacking.Delay + time + delayOffset);
    });
}

Routine<> VisualAttackEffectSpawner::Follow(Piece self, Handle<match3::SpawnedEffect> effect, float maxTime) {
    for (float time = 0; effect && effect->IsRunning() && self.board && (maxTime <= 0 || time < maxTime);
         time += engine::Clock::FrameTime()) {
        const float depth = effect->GetTransform().Position().z;
        effect->GetTransform().SetPosition({Vec2(self.Place().position), depth});
        co_await Frame{};
    }
}

void VisualHelperMissileEffectSpawner::Create(Entity& piece) {
    auto* attacker = piece.GetComponent<Attacker>();
    if (!attacker) return;
    numMissile = 0;
    if (missileRenderer) missileRenderer->SetActive(true);
    React(attacker->TargetAttacked, [this, &piece](const CellAttack& attack) {
        // The tap itself hits what the piece has become together with others.
        if (attack.Hittable->entity == &piece || attack.HitType == HitType::Cluster ||
            attack.DamageType == AttackDamageType::Impact || !attack.FromTarget)
            return;
        const float delay = delayBetweenMultiple * static_cast<float>(numMissile++);
        EffectParameters parameters{.delay = delay, .duration = flightTime};
        parameters.targets.push_back({WorldPosition(*attack.Hittable->entity)});
        Run(
            [self = Self(), name = missileTravelEffect, parameters, own = missileRenderer,
             look = visualEntity->GetComponent<Renderable>(), shown = Handle(&GetObject())] {
                if (own && look->SceneObject == shown) own->SetActive(false);  // it may be another piece's by now
                Spawn(name, self.Place(), parameters);
            },
            -flightTime - delay);
    });
}

void VisualMagicEffect::Create(Entity& piece) {
    auto* attacker = piece.GetComponent<Attacker>();
    if (!attacker) return;
    // The hits come in the same run of the rules, before the effect is played.
    auto parameters = std::make_shared<EffectParameters>();
    React(attacker->Attacked, [this, &piece, parameters](Attacker& attacking, float time) {
        if (attacking.PowerAttackDisabled) return;
        parameters->color = ColorOf(piece);
        Run([self = Self(), name = EffectToSpawn, parameters] { Spawn(name, self.Place(), *parameters); },
            attacking.Delay + time);
    });
    React(attacker->TargetAttacked, [this, &piece, parameters](const CellAttack& attack) {
        Entity& hit = *attack.Hittable->entity;
        Renderable* look = LookOf(hit);
        if (&hit != &piece && look && ColorOf(hit) == parameters->color)
            parameters->targets.push_back({WorldPosition(hit), look});
    });
}

void VisualColorChangerEffect::Create(Entity& piece) {
    auto* changer = piece.GetComponent<ColorChanger>();
    if (!changer) return;
    auto count = std::make_shared<int>(0);
    React(changer->ColorChangerRemoved, [count] { *count = 0; });
    React(changer->EntityColored, [this, count](const ColorChanger::ColorChangeData& data) {
        Renderable* look = LookOf(*data.Entity);
        if (!look) return;
        const bool isFirst = *count == 0;
        EffectParameters parameters{.color = data.NewColor, .delay = delayBetween * static_cast<float>((*count)++)};
        parameters.targets.push_back({WorldPosition(*data.Entity), look, data.PreviousColor});
        const EffectPlace place = Self().Place(effectSpawnPosition.Get());
        if (isFirst && !removedEffectName.empty())
            Run([name = removedEffectName, place, color = data.NewColor] { Spawn(name, place, {.color = color}); });
        // The piece keeps its old colour as long as this is there: until the effect begins, which then sees to it.
        const auto old = std::make_shared<const ColorType>(data.PreviousColor);
        if (auto* shown = VisualNormalPiece::Of(*data.Entity)) shown->KeepColor(old);
        Run([name = effectName, place, parameters, old] { Spawn(name, place, parameters); });
    });
}

void VisualHittableSpawner::Create(Entity& piece) {
    auto* spawner = piece.GetComponent<HittableSpawner>();
    if (!spawner) return;
    React(spawner->EntitySpawned, [this](Entity& spawned) {
        Renderable* look = LookOf(spawned);
        if (!look) return;
        EffectParameters parameters;
        parameters.targets.push_back({WorldPosition(spawned), look});
        Run([self = Self(), name = effectName, parameters] { Spawn(name, self.Place(), parameters); });
    });
}

}  // namespace match3
