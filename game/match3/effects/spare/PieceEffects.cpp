#include "game/match3/effects/spare/PieceEffects.h"

#include "engine/base/Clock.h"

namespace match3 {

static std::optional<DirectionType> DirectionOfRay(const Attacker& attacker) {
    for (auto& group : attacker.Groups()) {
        const auto* ray = dynamic_cast<const ForwardRayTargetGroup*>(group.get());
        if (!ray) continue;
        const Point way = ray->Direction;
        return way.x < 0   ? DirectionType::Left
               : way.x > 0 ? DirectionType::Right
               : way.y > 0 ? DirectionType::Up
                           : DirectionType::Down;
    }
    return std::nullopt;
}

void VisualColoredAttackRayEffectSpawner::Create(Entity& piece) {
    auto* attacker = piece.GetComponent<Attacker>();
    if (!attacker) return;
    React(attacker->Attacked, [this, &piece](Attacker& attacking, float time) {
        if (attacking.PowerAttackDisabled) return;
        EffectParameters parameters{.color = ColorOf(piece), .direction = DirectionOfRay(attacking)};
        std::vector<std::string> names{EffectToSpawn};
        names.insert(names.end(), addtionalEffects.begin(), addtionalEffects.end());
        for (auto& name : names)
            Run(
                [self = Self(), name, parameters, counter = visualCounter]() mutable {
                    if (counter) parameters.number = std::atoi(counter->counter->text.c_str());  // as it stands then
                    Spawn(name, self.Place(), parameters);
                },
                time);
    });
}

void VisualCreationSpawner::Create(Entity& piece) {
    if (IsFirstFrame()) return;
    const EffectParameters parameters{.color = ColorOf(piece).value_or(ColorType::Yellow)};
    Run([self = Self(), name = effectName, seconds = trackPositionDuration, parameters] {
        if (auto* effect = Spawn(name, self.Place(), parameters))
            FiberCtrl::Pool.Run(Track(self, effect, seconds), false);
    });
}

Routine<> VisualCreationSpawner::Track(Piece self, Handle<SpawnedEffect> effect, float seconds) {
    for (; seconds > 0 && effect && effect->IsRunning() && self.board; seconds -= engine::Clock::FrameTime()) {
        effect->GetTransform().SetPosition({Vec2(self.Place().position), effect->GetTransform().Position().z});
        co_await Frame{};
    }
}

}  // namespace match3
