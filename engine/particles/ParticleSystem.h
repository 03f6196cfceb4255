#pragma once

// Sparks, leaves, dust: many small pictures that fly for a moment.
//
//     {"class": "ParticleSystem", "atlas": "Atlases/Effects", "sprites": ["LeafGold", "LeafRed"],
//      "bursts": [{"time": 0, "count": 12}], "startLifetime": [0.5, 0.9], "startSpeed": [200, 380], "startSize": [18,
//      30], "shape": "Circle", "gravity": 700, "colorOverLife": [[0.6, "#FFFFFF"], [1, "#FFFFFF00"]]}
//
//     sparks.Clear();
//     sparks.Play();                                              // and all systems below it
//     co_await Wait{sparks.TotalTime()};                          // until the last one has gone out
//
// Sizes and speeds are in units of the emitter's object and scale with it. Particles stay behind when the emitter
// moves, unless space says otherwise. They keep moving while their object is active, and are forgotten when it is not.

#include "engine/graphics/Atlas.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Curve.h"

namespace engine {

// A number or colour by chance between two. Authored as one value, or as a list of two.
struct NumberRange {
    float from = 0, to = 0;
    float Pick() const;
};
struct ColorRange {
    Color from, to;
    Color Pick() const;
};

enum class ParticleShape {
    Point,
    Circle,  // from a disc, away from its middle
    Cone,    // upwards, within `angle` degrees to both sides
    Box      // from a rectangle, upwards
};
enum class ParticleSpace { World, Local };

class COMPONENT() ParticleSystem : public Renderer {
public:
    struct Burst {
        FIELD() float time = 0;
        FIELD() int count = 10;
    };
    FIELD() std::string atlas = "Atlases/Effects";
    FIELD() std::vector<std::string> sprites{"Dot"};  // each particle is one of them
    FIELD() Handle<Material> material;                // in place of the atlas
    FIELD() bool additive = false;                    // glows
    FIELD() bool playOnStart = true;

    FIELD() float duration = 1;  // of emission
    FIELD() bool looping = false;
    FIELD() float startDelay = 0;
    FIELD() float rate = 0;  // a second
    FIELD() std::vector<Burst> bursts;
    FIELD() int maxParticles = 500;
    FIELD() ParticleShape shape = ParticleShape::Point;
    FIELD() Vec2 shapeSize{0, 0};  // of the disc or rectangle
    FIELD() float angle = 20;
    FIELD() ParticleSpace space = ParticleSpace::World;
    FIELD() Handle<Object> customSpace;  // particles move along with this object

    FIELD() NumberRange startLifetime{1, 1};
    FIELD() NumberRange startSpeed{100, 100};
    FIELD() NumberRange startSize{20, 20};
    FIELD() NumberRange startRotation{0, 0};  // degrees
    FIELD() NumberRange turning{0, 0};        // degrees a second
    FIELD() ColorRange startColor;
    FIELD() float gravity = 0;  // units a second, each second, downwards
    FIELD() float drag = 0;     // part of the speed that is lost in a second, roughly
    FIELD() Curve sizeOverLife;
    FIELD() Gradient colorOverLife;

    FIELD() float trailTime = 0;    // seconds of its way that a particle shows; 0: no trail
    FIELD() float trailWidth = 10;  // at the particle, and none at the end
    FIELD() std::string trailSprite = "Trail";
    FIELD() Handle<Material> trailMaterial;  // in place of that sprite

    // Each for this system alone, or for those below it too.
    enum class Below { Include, Leave };
    void Play(Below below = Below::Include);  // goes on if it was paused
    void Pause(Below below = Below::Include);
    void Stop(Below below = Below::Include);  // lets the last ones die out
    void Clear(Below below = Below::Include);
    void StopAndClear(Below below = Below::Include) {
        Stop(below);
        Clear(below);
    }
    void Emit(int count);                                        // at once, playing or not
    void Simulate(float seconds, Below below = Below::Include);  // moves it by hand, paused or not
    void SetEmission(bool emits) { isEmissionOn = emits; }       // switched off, it plays without new particles
    bool IsEmissionOn() const { return isEmissionOn; }

    bool IsPlaying() const;  // until the last particle has died; never on an inactive object
    bool IsAlive(Below below = Below::Include) const;
    int Count() const { return static_cast<int>(particles.size()); }

    // Start delay, duration and longest lifetime together: of the slowest among this system and those below it.
    float TotalTime(Inactive inactive = Inactive::Skip) const;

    void Collect(std::vector<Submesh>& submeshes) override;

protected:
    void AfterLoad() override;
    void Created() override;
    void Enabled() override;
    void Disabled() override;

private:
    friend class ParticleStepper;
    struct Footprint {
        Vec3 position;
        float age;  // of the particle, when it was there
    };
    struct Particle {
        Vec3 position;
        Vec2 velocity;
        float age, lifetime, size, rotation, turning, scale;
        Color color;
        size_t picture;
        std::vector<Footprint> trail;
    };
    enum class State { Stopped, Playing, Paused };

    void ForEach(Below below, const std::function<void(ParticleSystem&)>& call);
    void Advance(float seconds);
    void Move(Particle& particle, float seconds) const;
    void EmitDue(float from, float to);
    void Spawn(int count, float part, float age);
    void BuildMeshes();
    const Matrix& SpaceToWorld() const;
    void FindPictures();

    State state = State::Stopped;
    bool isEmissionOn = true, isEmitting = false;
    float time = 0;  // since the start, the delay included
    float owed = 0;  // part of a particle that the rate has still to give
    Vec3 lastPlace{0, 0, 0};
    std::vector<Particle> particles;
    std::vector<AtlasSprite> pictures;
    AtlasSprite trailPicture;
    Mesh mesh, trailMesh;
    Material own;
};

}  // namespace engine
