/*
 * Checks particle systems by stepping the whole application in frames of 0.05 s and looking at
 * counts, states and bounds. The fixture builds each system from JSON as a game file would, with a
 * virtual clock and a fixed random seed, so that the numbers expected follow from rates, delays
 * and lifetimes.
 */
#include "engine/particles/ParticleSystem.h"

#include "engine/base/Clock.h"
#include "engine/base/Random.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"

namespace engine {
namespace {

class Particles : public testing::Test {
protected:
    Particles() {
        Clock::MakeVirtual();
        GlobalRandom::Seed(1);
    }
    ~Particles() override { Scene::Clear(); }
    static ParticleSystem& Add(const std::string& fields, Object* parent = nullptr) {
        const std::string text =
            R"({"name": "sparks", "components": [{"class": "ParticleSystem", "atlas": "", )" + fields + "}]}";
        // Creation also loads and enables the component, so a refused field throws from here, and
        // playOnStart takes effect before the caller can touch the object.
        return Template::Read(Json::Parse(text), "test")->Create<ParticleSystem>(parent);
    }
    static void Frames(int count) {
        for (int i = 0; i < count; ++i) Application::Step(0.05f);
    }
    static Bounds Extent(ParticleSystem& system) { return system.WorldBounds(); }
};

// From a file that is broken, or meant to do harm.
TEST_F(Particles, RefuseWhatWouldTakeAllMemory) {
    // Each entry breaks one limit of AfterLoad; the negative rate tests the lower end.
    for (auto* fields : {R"("rate": 1e30)", R"("rate": -1)", R"("bursts": [{"count": 2000000000}])",
                         R"("maxParticles": 2000000000)", R"("trailTime": 1e9)"})
        EXPECT_THROW(Add(fields), std::runtime_error) << fields;
}

TEST_F(Particles, PlayUntilTheLastHasDied) {
    auto& sparks = Add(R"("bursts": [{"count": 5}, {"time": 0.5, "count": 3}], "startLifetime": [0.2, 0.4],
                          "startDelay": 0.2, "duration": 1)");
    EXPECT_TRUE(sparks.IsPlaying());
    EXPECT_FLOAT_EQ(sparks.TotalTime(), 1.6f);
    // At 0.15 s the delay still runs, at 0.25 the first burst is out. By 0.75 those five have
    // died, at 0.6 at the latest, and the burst due at 0.7 has come. It is gone by 1.1, but
    // emission ends only at 1.2, so the system still plays at 1.15.
    Frames(3);
    EXPECT_EQ(sparks.Count(), 0);
    Frames(2);
    EXPECT_EQ(sparks.Count(), 5);
    Frames(10);
    EXPECT_EQ(sparks.Count(), 3);
    Frames(8);
    EXPECT_EQ(sparks.Count(), 0);
    EXPECT_TRUE(sparks.IsPlaying());
    Frames(3);
    EXPECT_FALSE(sparks.IsPlaying());
    EXPECT_FALSE(sparks.IsAlive());

    sparks.Play();
    Frames(6);
    EXPECT_EQ(sparks.Count(), 5);
    sparks.GetObject().SetActive(false);
    EXPECT_FALSE(sparks.IsPlaying());
    EXPECT_EQ(sparks.Count(), 0);
}

TEST_F(Particles, CallsReachTheSystemsBelow) {
    auto& outer = Add(R"("rate": 20, "looping": true, "startLifetime": 0.3, "playOnStart": false)");
    auto& inner = Add(R"("rate": 20, "looping": true, "startLifetime": 0.3, "playOnStart": false, "duration": 4)",
                      &outer.GetObject());
    Frames(2);
    EXPECT_FALSE(outer.IsPlaying());
    // The inner system is the slowest: 4 s of emission and 0.3 s of life.
    EXPECT_FLOAT_EQ(outer.TotalTime(), 4.3f);
    outer.Play();
    Frames(60);  // past the end of a cycle
    // 20 a second that live 0.3 s make 6 at a time; one more or less depends on where the frame
    // falls.
    EXPECT_NEAR(inner.Count(), 6, 1);
    EXPECT_NEAR(outer.Count(), 6, 1);
    outer.Pause();
    const int count = outer.Count();
    Frames(10);
    EXPECT_EQ(outer.Count(), count);
    outer.Play();
    outer.Stop();
    EXPECT_TRUE(outer.IsPlaying());
    Frames(7);
    EXPECT_FALSE(outer.IsAlive());

    outer.Play(ParticleSystem::Below::Leave);
    outer.SetEmission(false);
    Frames(5);
    EXPECT_TRUE(outer.IsPlaying());
    EXPECT_EQ(outer.Count(), 0);
    EXPECT_FALSE(inner.IsPlaying());
    outer.StopAndClear();
    inner.Emit(4);
    EXPECT_EQ(inner.Count(), 4);
    EXPECT_TRUE(inner.IsPlaying());
    inner.Simulate(0.4f);
    EXPECT_FALSE(inner.IsPlaying());
}

TEST_F(Particles, BurstWhereTheyWereLaidAfterTheyWereMade) {
    auto& sparks = Add(R"("bursts": [{"count": 5}], "startSpeed": 0, "startSize": 2)");
    // The system already plays by now. Without the reset of lastPlace in the first step, a burst
    // at moment 0 would be put where the object was created, at the start of its way.
    sparks.GetTransform().SetPosition({300, 0, 0});
    Frames(1);
    EXPECT_NEAR(Extent(sparks).Center().x, 300, 2);
}

TEST_F(Particles, StayBehindInTheWorldOrMoveAlong) {
    constexpr const char* still =
        R"("bursts": [{"count": 1}], "startLifetime": 9, "startSpeed": 0, "startSize": 10, "space": )";
    auto& world = Add(std::string(still) + R"("World")");
    auto& local = Add(std::string(still) + R"("Local")");
    for (auto* system : {&world, &local}) system->GetTransform().SetLocalScale(2);
    Frames(1);
    for (auto* system : {&world, &local}) system->GetTransform().SetLocalPosition({100, 0, 0});
    Frames(1);
    EXPECT_LT(glm::length(Extent(world).Center()), 0.01f);
    EXPECT_LT(glm::length(Extent(local).Center() - Vec3(100, 0, 0)), 0.01f);
    // Size 10 at scale 2: in the world the particle itself is scaled, in local space the object's
    // matrix does it.
    EXPECT_NEAR(Extent(world).Size().x, 20, 0.01f);
    EXPECT_NEAR(Extent(local).Size().x, 20, 0.01f);

    // A moving emitter leaves an even line, also at few frames a second.
    auto& line = Add(R"("rate": 100, "startLifetime": 9, "startSpeed": 0, "startSize": 0.01)");
    Frames(1);
    line.Clear();
    line.GetTransform().SetLocalPosition({50, 0, 0});
    Frames(1);
    EXPECT_EQ(line.Count(), 5);
    EXPECT_NEAR(Extent(line).Size().x, 40, 1.5f);
}

}  // namespace
}  // namespace engine
