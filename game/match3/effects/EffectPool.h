#pragma once

// Whatever bursts, flies or glows for a moment: read this first.
//
//     EffectPool::Instance().SpawnEffect("BombEffect", {place, layer, scale});
//     pool.SpawnEffect("RocketEffect", {place, layer, scale}, {.direction = DirectionType::Up});
//
// An effect is a template in assets/resources/Effects, found by its name, with a SpawnedEffect at its root: most often
// a ParticleEffect, which plays all particles below it. The pool makes copies, runs them, and takes each back by itself
// when its animation has ended. Later effects lie above earlier ones.

#include "engine/base/Asset.h"
#include "engine/scene/SpawnPool.h"
#include "game/match3/Pieces.h"
#include "game/match3/visual/VisualWorld.h"

namespace engine {
class Template;
}

namespace match3 {

struct EffectPlace {
    Vec3 position{0, 0, 0};  // in the world; the pool chooses the depth
    int layer = 0;
    float scale = 1;
};

// What an effect may be told. Each reads what concerns it.
struct EffectParameters {
    std::optional<ColorType> color;
    std::optional<DirectionType> direction;
    std::string text;
    int number = 0;
    float delay = 0, duration = 0;
    float stay = 0;  // seconds that it has hold of its target

    // Pieces that it reaches.
    struct Target {
        Vec3 position{0, 0, 0};
        Renderable* look = nullptr;
        ColorType previousColor = ColorType::Random;
    };
    std::vector<Target> targets;
};

class SpawnedEffect : public engine::Component {
public:
    FIELD() int PrewarmAmount = 0;  // copies made with the pool
    FIELD() float shake = 0;        // by which the board trembles when it begins
    FIELD() float timeWhenHit = 0;  // seconds until it strikes, for whoever changes the board then

    std::function<void()> onFinished;  // once, when the animation has ended by itself

    void StartEffect(bool despawnOnExit, EffectParameters parameters);
    Routine<> WaitUntilFinished();
    void Terminate() { logic.Terminate(); }
    bool IsRunning() const { return !logic.IsTerminated(); }

    HANDLER void OnDespawned();

protected:
    virtual Routine<> AnimationLogic(EffectParameters parameters) = 0;
    void Destroyed() override;

    // Another effect at the same place, as large as this one.
    SpawnedEffect* SpawnHere(const std::string& name, EffectParameters parameters = {}) const;
    EffectPlace Place() const;

private:
    Routine<> AnimateAndDespawn(bool despawnOnExit, EffectParameters parameters);
    Fiber logic;
};

// Plays all particles below it, in the colour that it is given (ShowInColor).
class COMPONENT() ParticleEffect : public SpawnedEffect {
protected:
    Routine<> AnimationLogic(EffectParameters parameters) override;
};
using MagicFailEffect = ParticleEffect;

// Children named after a colour, such as "Red", show only for that colour; one named "tinted" takes it on.
void ShowInColor(const Object& effect, ColorType color);
Color EffectColor(ColorType color);

class ASSET() EffectPoolSettings : public engine::DataAsset {
public:
    FIELD() std::string effectTemplatesFolder = "Effects";
    FIELD() float placementInWorldZ = -10;  // of the first effect; each further one lies 0.1 nearer
};

class EffectPool {
public:
    EffectPool();  // with copies of all effects
    ~EffectPool();
    static EffectPool& Instance();  // the first call makes it

    // None for a name without a template. The effect has made its first step.
    SpawnedEffect* SpawnEffect(std::string_view name, EffectPlace place, EffectParameters parameters = {});
    void DespawnEffect(SpawnedEffect& effect);

    bool AnyEffectsPlaying() const { return !runningEffects.empty(); }
    int CountPlaying(std::string_view name) const;
    Routine<> WaitForNoEffectWithNamePlaying(std::string name);
    void TerminateAllRunningEffects();

    static inline Event<const std::string&, SpawnedEffect&> EffectSpawned;

private:
    void Prepare();
    void Forget(const SpawnedEffect& effect);
    friend class SpawnedEffect;

    struct Running {
        SpawnedEffect* effect;
        const std::string* name;
    };
    Handle<EffectPoolSettings> settings;
    Handle<Object> poolObject;
    std::optional<engine::SpawnPool> pool;
    std::map<std::string, Handle<Template>, std::less<>> templates;
    std::vector<Running> runningEffects;  // in the order of spawning
};

}  // namespace match3
