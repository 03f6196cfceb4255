/*
 * Emits, ages and draws flat particles. Once a frame ParticleStepper calls Advance on the systems
 * in the Playing state; it moves the living particles, drops the dead and hands the stretch of
 * time just passed to EmitDue, which calls Spawn for what falls into it. Positions are kept in the
 * space that SpaceToWorld returns, and Collect turns them into two meshes. Two members work
 * together: state says whether time runs, isEmitting whether new particles come, so a stopped
 * system goes on Playing until its last particle has died.
 */
#include "engine/particles/ParticleSystem.h"

#include "engine/base/Clock.h"
#include "engine/base/Cycles.h"
#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/scene/Application.h"
#include "engine/scene/Fields.h"

namespace engine {

namespace {

template <class R, class V> void ReadRange(FieldReader& reader, R& range, const Json& json, V R::* from, V R::* to) {
    // A list of exactly two gives both ends; anything else is read whole into both. So [0.2, 0.4]
    // runs from 0.2 to 0.4, while 0.3 runs from 0.3 to 0.3.
    const bool isPair = json.IsArray() && json.Items().size() == 2;
    reader.ReadValue(TypeOf<V>, &(range.*from), isPair ? json.Items()[0] : json);
    reader.ReadValue(TypeOf<V>, &(range.*to), isPair ? json.Items()[1] : json);
}

const bool specials =
    FieldReader::AddSpecial<NumberRange>([](FieldReader& reader, NumberRange& range, const Json& json) {
        ReadRange(reader, range, json, &NumberRange::from, &NumberRange::to);
    }) &&
    FieldReader::AddSpecial<ColorRange>([](FieldReader& reader, ColorRange& range, const Json& json) {
        ReadRange(reader, range, json, &ColorRange::from, &ColorRange::to);
    });

Vec2 Turned(Vec2 v, float degrees) {
    const float sine = std::sin(glm::radians(degrees)), cosine = std::cos(glm::radians(degrees));
    return {v.x * cosine - v.y * sine, v.x * sine + v.y * cosine};
}

}  // namespace

float NumberRange::Pick() const {
    // Equal ends draw no random number, so fixed values leave the random sequence alone. The ends
    // may come in either order.
    return from == to ? from : GlobalRandom::Float(std::min(from, to), std::max(from, to));
}
Color ColorRange::Pick() const { return from == to ? from : Mix(from, to, GlobalRandom::Float()); }

// Moves all systems in the animation step of a frame.
class ParticleStepper {
public:
    static inline std::vector<ParticleSystem*> running;

private:
    static inline On stepped{Application::Animation, [] {
                                 for (auto* system : running)
                                     if (system->state == ParticleSystem::State::Playing)
                                         system->Advance(Clock::FrameTime());
                             }};
};

// ---- Calls ----

void ParticleSystem::ForEach(Below below, const std::function<void(ParticleSystem&)>& call) {
    if (below == Below::Leave) return call(*this);
    for (auto* system : GetObject().FindAllBelow<ParticleSystem>(Inactive::Include)) call(*system);
}

void ParticleSystem::Play(Below below) {
    ForEach(below, [](ParticleSystem& system) {
        if (system.state == State::Playing && system.isEmitting) return;
        // A paused system goes on where it was, including whether it emitted. One that was only
        // dying out after Stop passes this line and starts anew, with its old particles still
        // flying.
        if (std::exchange(system.state, State::Playing) == State::Paused) return;
        system.isEmitting = true;
        system.time = system.owed = 0;
    });
}

void ParticleSystem::Pause(Below below) {
    ForEach(below, [](ParticleSystem& system) {
        // A stopped system must not become Paused: Play would then resume it without setting
        // isEmitting, and nothing would come out.
        if (system.state == State::Playing) system.state = State::Paused;
    });
}

void ParticleSystem::Stop(Below below) {
    ForEach(below, [](ParticleSystem& system) {
        system.isEmitting = false;
        // What is left has to be moved until it dies, so this also wakes a paused system. Advance
        // sets Stopped after the last one.
        system.state = system.particles.empty() ? State::Stopped : State::Playing;
    });
}

void ParticleSystem::Clear(Below below) {
    ForEach(below, [](ParticleSystem& system) {
        system.particles.clear();
        if (!system.isEmitting) system.state = State::Stopped;
    });
}

void ParticleSystem::Emit(int count) {
    Spawn(count, 1, 0);
    if (state == State::Stopped && !particles.empty()) state = State::Playing;
}

void ParticleSystem::Simulate(float seconds, Below below) {
    constexpr float step = 1 / 30.f;
    ForEach(below, [&](ParticleSystem& system) {
        // The last step takes the rest, so 0.05 s is done as 0.033 and 0.017. Zero or less does
        // nothing.
        for (float left = seconds; left > 0; left -= step) system.Advance(std::min(left, step));
    });
}

bool ParticleSystem::IsPlaying() const { return state == State::Playing && IsActiveAndEnabled(); }

bool ParticleSystem::IsAlive(Below below) const {
    bool isAlive = false;
    const_cast<ParticleSystem*>(this)->ForEach(below, [&](ParticleSystem& system) {
        isAlive |= system.IsActiveAndEnabled() && (system.isEmitting || !system.particles.empty());
    });
    return isAlive;
}

float ParticleSystem::TotalTime(Inactive inactive) const {
    auto own = [](const ParticleSystem& system) {
        return system.startDelay + system.duration + std::max(system.startLifetime.from, system.startLifetime.to);
    };
    float longest = own(*this);
    for (auto* system : GetObject().FindAllBelow<ParticleSystem>(inactive)) longest = std::max(longest, own(*system));
    return longest;
}

// ---- Life ----

// What no screen could show comes from a broken file, and would take all memory.
void ParticleSystem::AfterLoad() {
    auto check = [](std::string_view field, float value, float most) {
        // Written as a negation so that NaN, which fails both comparisons, is refused too.
        if (!(value >= 0 && value <= most))
            throw std::runtime_error(fmt::format("'{}' must be from 0 to {}", field, most));
    };
    check("maxParticles", static_cast<float>(maxParticles), 10'000);
    check("rate", rate, 10'000);
    check("trailTime", trailTime, 60);
    for (auto& burst : bursts) check("count", static_cast<float>(burst.count), 10'000);
}

void ParticleSystem::Created() { FindPictures(); }

void ParticleSystem::Enabled() {
    Renderer::Enabled();
    ParticleStepper::running.push_back(this);
    if (playOnStart) Play(Below::Leave);
}

void ParticleSystem::Disabled() {
    std::erase(ParticleStepper::running, this);
    isEmitting = false;
    particles.clear();
    state = State::Stopped;
    Renderer::Disabled();
}

void ParticleSystem::FindPictures() {
    // Shared by all systems: an atlas is read again only while its texture handle is empty. If
    // reading throws, the entry stays without a texture and the next system tries again.
    static std::map<std::string, std::pair<Handle<Texture>, Atlas>> atlases;
    pictures.clear();
    if (!material && !atlas.empty()) {
        try {
            auto& [texture, all] = atlases[atlas];
            if (!texture) all = ReadAtlas(atlas);
            if (!all.empty()) texture = all.begin()->second.texture;
            for (auto& name : sprites) {
                if (auto found = all.find(name); found != all.end())
                    pictures.push_back(found->second);
                else
                    LogWarning("'{}' wants '{}', which the atlas '{}' lacks", GetObject().Path(), name, atlas);
            }
            if (auto found = all.find(trailSprite); found != all.end()) trailPicture = found->second;
            own.texture = texture;
        } catch (const std::exception& error) {
            LogWarning("'{}' has no pictures: {}", GetObject().Path(), error.what());
        }
    }
    // There must be at least one entry, as Spawn picks an index and BuildMeshes uses it unchecked.
    // This one is square and covers the whole texture.
    if (pictures.empty()) pictures.push_back({nullptr, {0, 0, 1, 1}, {1, 1}});
}

// Collect passes the address of the result on, so the matrix must outlive the call; hence the
// static one for the world. A customSpace takes precedence over space.
const Matrix& ParticleSystem::SpaceToWorld() const {
    static const Matrix world{1};
    if (customSpace) return customSpace->transform.ToWorld();
    return space == ParticleSpace::Local ? GetTransform().ToWorld() : world;
}

void ParticleSystem::Move(Particle& particle, float seconds) const {
    particle.age += seconds;
    particle.velocity.y -= gravity * particle.scale * seconds;
    // The exponential makes the loss independent of how time is cut up: two steps of 0.05 s slow a
    // particle as much as one of 0.1 s.
    if (drag > 0) particle.velocity *= std::exp(-drag * seconds);
    particle.position += Vec3(particle.velocity * seconds, 0);
    particle.rotation += particle.turning * seconds;
    if (trailTime <= 0) return;
    particle.trail.push_back({particle.position, particle.age});
    std::erase_if(particle.trail, [&](auto& print) { return print.age < particle.age - trailTime; });
}

void ParticleSystem::Advance(float seconds) {
    // Before the emission, because Spawn moves new particles by their own part of the step and
    // they would otherwise move twice.
    for (auto& particle : particles) Move(particle, seconds);
    std::erase_if(particles, [](auto& particle) { return particle.age >= particle.lifetime; });
    if (looping && time > startDelay) time -= PassedCycles(time - startDelay, std::max(duration, 0.01f));
    const float from = time - startDelay;
    if (time == 0)
        lastPlace = GetTransform().Position();  // where it was made doesn't count: it is moved there after that
    time += seconds;
    if (isEmitting) {
        EmitDue(from, time - startDelay);
        if (!looping && time - startDelay >= duration) isEmitting = false;
    }
    // Updated only after the emission, since Spawn places particles between the last place and the
    // present one.
    lastPlace = GetTransform().Position();
    if (!isEmitting && particles.empty() && state == State::Playing) state = State::Stopped;
}

// All that falls between two moments of the emission, each at its place on the emitter's way and with its age.
void ParticleSystem::EmitDue(float from, float to) {
    if (!isEmissionOn || to <= 0) return;
    const float step = to - from, start = std::max(from, 0.f), end = looping ? to : std::min(to, duration);
    auto spawnAt = [&](float moment, int count) { Spawn(count, (moment - from) / step, to - moment); };
    for (auto& burst : bursts) {
        const float cycle = looping ? std::max(duration, 0.01f) : 1e9f;
        // A burst belongs to the step where start <= moment < end, so none comes twice at a
        // border. With cycles of 1 s, a step from 0.98 to 1.03 passes over moment 0 and fires at
        // 1, with age 0.03. The test for 0 lets a first burst come even when duration is 0.
        for (float moment = burst.time + std::floor(start / cycle) * cycle; moment < end || moment == 0;
             moment += cycle)
            if (moment >= start) spawnAt(moment, burst.count);
    }
    if (rate <= 0) return;
    // At a rate of 30, a step of 0.05 s makes 1.5: one particle at 0.033, and half a one is owed.
    // The next step makes 2, at 0.017 and 0.05 after its start, so the spacing stays 0.033 across
    // frames.
    const float due = owed + std::max(end - start, 0.f) * rate;
    const int whole = std::min(static_cast<int>(due), maxParticles);
    for (int i = 0; i < whole; ++i) spawnAt(start + (i + 1 - owed) / rate, 1);
    // Only the fraction is carried on; what maxParticles cut off above is dropped, not made up for
    // later.
    owed = due - std::floor(due);
}

void ParticleSystem::Spawn(int count, float part, float age) {
    const Matrix toSpace = glm::inverse(SpaceToWorld()) * GetTransform().ToWorld();
    // part is how much of the step had passed at birth. For an emitter going from 0 to 50 and a
    // part of 0.2 this is (0 - 50) * 0.8 = -40, so the particle starts at 10. The w of 0 leaves
    // translation out.
    const Vec3 back =
        Vec3(glm::inverse(SpaceToWorld()) * Vec4((lastPlace - GetTransform().Position()) * (1 - part), 0));
    const float scale = glm::length(Vec3(toSpace[0]));
    for (int i = 0; i < count && Count() < maxParticles; ++i) {
        Vec2 place{0, 0}, direction{0, 1};
        switch (shape) {
            case ParticleShape::Point:
            case ParticleShape::Circle: {
                // The square root below spreads places evenly over the disc; without it they would
                // crowd in the middle.
                direction = Turned({0, 1}, GlobalRandom::Float(0, 360));
                if (shape == ParticleShape::Circle)
                    place = direction * std::sqrt(GlobalRandom::Float()) * shapeSize / 2.f;
                break;
            }
            case ParticleShape::Cone:
                direction = Turned({0, 1}, GlobalRandom::Float(-angle, angle));
                place = Vec2(GlobalRandom::Float(-0.5f, 0.5f) * shapeSize.x, 0);
                break;
            case ParticleShape::Box:
                place = Vec2(GlobalRandom::Float(-0.5f, 0.5f), GlobalRandom::Float(-0.5f, 0.5f)) * shapeSize;
                break;
        }
        Particle particle{.position = Vec3(toSpace * Vec4(place, 0, 1)) + back,
                          .velocity = Vec2(toSpace * Vec4(direction * startSpeed.Pick(), 0, 0)),
                          .age = 0,
                          .lifetime = startLifetime.Pick(),
                          .size = startSize.Pick() * scale,
                          .rotation = startRotation.Pick(),
                          .turning = turning.Pick(),
                          .scale = scale,
                          .color = startColor.Pick(),
                          .picture = static_cast<size_t>(GlobalRandom::Int(0, static_cast<int>(pictures.size()))),
                          .trail = {}};
        // Catches up on the time since birth. A particle whose life ends within that time is never
        // added.
        if (age > 0) Move(particle, age);
        if (particle.age < particle.lifetime) particles.push_back(std::move(particle));
    }
}

// ---- Drawing ----

void ParticleSystem::BuildMeshes() {
    mesh.Clear();
    trailMesh.Clear();
    const bool hasTrail = trailTime > 0 && (trailMaterial || trailPicture.texture);
    for (auto& particle : particles) {
        const float life = particle.age / particle.lifetime;
        Pixel pixel = Premultiplied(particle.color * colorOverLife.Evaluate(life));
        // With premultiplied colours, an alpha of 0 adds the colour to what is behind without
        // covering it.
        if (additive) pixel.a = 0;
        const float size = particle.size * (sizeOverLife.KeyCount() ? sizeOverLife.Evaluate(life) : 1);
        const AtlasSprite& picture = pictures[particle.picture];
        // The longer side gets the full size: a picture of 20 by 10 at size 30 is drawn 30 by 15.
        const Vec2 half = picture.size / std::max(picture.size.x, picture.size.y) * size / 2.f;
        const size_t first = mesh.vertices.size();
        mesh.AddQuad({-half.x, -half.y, half.x * 2, half.y * 2}, picture.area, pixel);
        for (size_t i = first; i < mesh.vertices.size(); ++i) {
            Vec3& corner = mesh.vertices[i].position;
            // Turned while still around the origin, so that it spins about its own middle, and
            // only then moved.
            if (particle.rotation != 0) corner = Vec3(Turned(Vec2(corner), particle.rotation), 0);
            corner += particle.position;
        }
        if (!hasTrail) continue;
        const Rect area = trailMaterial ? Rect{0, 0, 1, 1} : trailPicture.area;
        for (size_t i = 0; i < particle.trail.size(); ++i) {
            const auto& [place, age] = particle.trail[i];
            // 1 at the particle and 0 at the trail's end: with a trailTime of 0.5, a footprint 0.2
            // s old gets 0.6, and with it 0.6 of the width.
            const float part = std::clamp(1 - (particle.age - age) / trailTime, 0.f, 1.f);
            const Vec2 along = Vec2(particle.trail[std::min(i + 1, particle.trail.size() - 1)].position -
                                    particle.trail[i > 0 ? i - 1 : 0].position);
            const Vec2 across = glm::length(along) > 0 ? Vec2(-along.y, along.x) / glm::length(along) : Vec2(0);
            const Vec3 side(across * trailWidth * particle.scale * part / 2.f, 0);
            const float u = area.x + area.width * part;
            trailMesh.vertices.push_back({place - side, pixel, {u, area.Top()}});
            trailMesh.vertices.push_back({place + side, pixel, {u, area.y}});
            if (i == 0) continue;
            const int last = static_cast<int>(trailMesh.vertices.size()) - 2;
            // Two triangles join this pair to the one before. For the second footprint of the
            // first trail, last is 2, which gives 0, 2, 3 and 3, 1, 0.
            for (int index : {last - 2, last, last + 1, last + 1, last - 1, last - 2})
                trailMesh.indices.push_back(static_cast<uint16_t>(index));
        }
    }
}

void ParticleSystem::Collect(std::vector<Submesh>& submeshes) {
    if (particles.empty()) return;
    BuildMeshes();
    const Matrix* toWorld = &SpaceToWorld();
    // Ahead of the particles, so that with equal sorting the trails lie beneath them. Camera::Draw
    // skips this mesh when it has no indices.
    submeshes.push_back({&trailMesh, trailMaterial ? trailMaterial : Handle<Material>(own), toWorld});
    submeshes.push_back({&mesh, material ? material : Handle<Material>(own), toWorld});
}

}  // namespace engine
