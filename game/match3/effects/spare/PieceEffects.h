#pragma once

// Further effects that a piece starts (EffectSpawners.h).

#include "engine/particles/ParticleSystem.h"
#include "game/match3/effects/EffectSpawners.h"
#include "game/match3/effects/SpecialPieces.h"

namespace match3 {

// A ray that knows the piece's colour, the way it fires and the number on it.
class COMPONENT() VisualColoredAttackRayEffectSpawner : public EffectSpawner {
public:
    FIELD() std::string EffectToSpawn;
    FIELD() std::vector<std::string> addtionalEffects;
    FIELD() Handle<VisualRocketFillCounter> visualCounter;

protected:
    void Create(Entity& piece) override;
};

// Stays with a new piece for some time. Not for those of the first board.
class COMPONENT() VisualCreationSpawner : public EffectSpawner {
public:
    FIELD() std::string effectName;
    FIELD() float trackPositionDuration = 0;

protected:
    void Create(Entity& piece) override;

private:
    static Routine<> Track(Piece self, Handle<SpawnedEffect> effect, float seconds);
};

// Particles that are there on the board, but not where the piece is only a goal.
class COMPONENT() VisualPlayParticlesOnGameboard : public VisualComponentBase {
public:
    FIELD() std::vector<Handle<engine::ParticleSystem>> particleSystems;

protected:
    void Create(Entity& piece) override {
        for (auto& particles : particleSystems)
            piece.HasComponent<CollectGoal>() ? particles->Stop() : particles->Play();
    }
};

}  // namespace match3
