#pragma once

// Who starts effects: components on the pieces' objects. Each follows one event of its piece and spawns effects when
// playback comes there, as large as the board and on its layer. In a piece's template:
//
//     {"class": "VisualHitSpawner"}                                          "Particles" + its id, whenever it is hit
//     {"class": "VisualHitSpawner", "effects": [{"EffectName": "LanternExplosion", "NumHitpoints": 0}]}
//     {"class": "VisualAttackEffectSpawner", "EffectToSpawn": "RocketEffect"}

#include "game/match3/Attacks.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/effects/EffectPool.h"
#include "game/match3/visual/VisualWorld.h"

namespace match3 {

class EffectSpawner : public VisualComponentBase {
protected:
    // A piece as playback will find it. By then it may have left its world, and its object may show another piece.
    struct Piece {
        Handle<Object> board;
        const Transform2d* transform;
        int layer;
        EffectPlace Place(const Object* at = nullptr) const;
    };
    Piece Self() const;
    Vec3 WorldPosition(const Entity& piece) const;  // of its cell
    static SpawnedEffect* Spawn(const std::string& name, const EffectPlace& place, EffectParameters parameters) {
        return EffectPool::Instance().SpawnEffect(name, place, std::move(parameters));
    }
    static Renderable* LookOf(const Entity& piece);  // none once it is no longer shown
    static std::optional<ColorType> ColorOf(const Entity& piece);
    static std::optional<DirectionType> DirectionOf(const Entity& piece);
};

// When the piece itself is hit, is damaged, or appears.
class COMPONENT() VisualHitSpawner : public EffectSpawner {
public:
    enum class Trigger {
        Damage,   // the last effect waits until the piece vanishes
        Hit,      // also by hits that take no hit point, unless something blocks them
        Creation  // during play, not of the first board
    };
    struct Entry {
        FIELD() std::string EffectName;  // empty: "Particles" and the piece's id
        FIELD() int NumHitpoints = -1;   // with so many left; -1: with any number
        FIELD() Handle<Object> location;
        FIELD() bool dontSpawnOnMerge = true;
    };
    FIELD() Trigger trigger = Trigger::Damage;
    FIELD() std::vector<Entry> effects{{}};

protected:
    void Create(Entity& piece) override;

private:
    void SpawnAll(const Entity& piece, int hitpoints, bool fromMerge);
};

// When the piece attacks.
class COMPONENT() VisualAttackEffectSpawner : public EffectSpawner {
public:
    FIELD() std::string EffectToSpawn;
    FIELD() std::vector<std::string> addtionalEffects;
    FIELD() float delayOffset = 0;
    FIELD() bool follows = false;  // the effect stays with the piece while that moves
    FIELD() float maxTimeToFollowEffect = 0;
    FIELD() DirectionType wantedDirection = DirectionType::Left;  // of a piece without one
    FIELD() bool diagonal = false;

protected:
    void Create(Entity& piece) override;

private:
    static Routine<> Follow(Piece self, Handle<match3::SpawnedEffect> effect, float maxTime);
};

// For every piece that it hits: something flies there, and arrives with the hit.
class COMPONENT() VisualHelperMissileEffectSpawner : public EffectSpawner {
public:
    FIELD() std::string missileTravelEffect;
    FIELD() float flightTime = 0.75f;
    FIELD() float delayBetweenMultiple = 0.1f;
    FIELD() Handle<Object> missileRenderer;  // hidden once the first has left

protected:
    void Create(Entity& piece) override;

private:
    int numMissile = 0;
};

// One effect for all pieces of its colour that it hits.
class COMPONENT() VisualMagicEffect : public EffectSpawner {
public:
    FIELD() std::string EffectToSpawn = "MagicEffect";

protected:
    void Create(Entity& piece) override;
};

// For each piece that it colours, which keeps its old look until the effect has arrived.
class COMPONENT() VisualColorChangerEffect : public EffectSpawner {
public:
    FIELD() std::string effectName;
    FIELD() std::string removedEffectName;  // when it goes off and finds something to colour
    FIELD() Handle<Object> effectSpawnPosition;
    FIELD() float delayBetween = 0.06f;

protected:
    void Create(Entity& piece) override;
};

// For each piece that it creates.
class COMPONENT() VisualHittableSpawner : public EffectSpawner {
public:
    FIELD() std::string effectName;

protected:
    void Create(Entity& piece) override;
};

}  // namespace match3
