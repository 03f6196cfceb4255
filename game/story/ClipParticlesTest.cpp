/*
 * Checks that events in a clip start particle systems: one by its id, or all that the component
 * lists. A template gives a figure with a clip player and two particle systems, and two clips then
 * call the component's methods by name at set times. The clock is virtual and stepped by hand, so
 * what plays can be compared before and after an event.
 */
#include "game/story/spare/ClipParticles.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Application.h"
#include "engine/scene/Clip.h"
#include "engine/scene/Outline.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"

using namespace story;

TEST(ClipParticlesTest, AClipPlaysThoseOfItsIdOrAll) {
    engine::Clock::MakeVirtual();
    // Neither system starts by itself, and 60 seconds outlast the whole test, so one that plays
    // was started by an event and is still seen at the last check.
    const auto figure = engine::Template::Read(engine::ReadOutline(R"(object Odrin +ClipPlayer playAutomatically=false
    object Dust +ParticleSystem playOnStart=false duration=60
    object Leaves +ParticleSystem playOnStart=false duration=60)",
                                                                   "Odrin"),
                                               "Odrin");
    auto& odrin = figure->Create();
    const auto system = [&](const char* name) { return odrin.FindChild(name)->Get<engine::ParticleSystem>(); };
    odrin.Add<PlayParticleEffectAnimationEvent>().particleEffectsWithIds = {{"Step", system("Dust")},
                                                                            {"Fall", system("Leaves")}};
    const auto isPlaying = [&] { return std::pair(system("Dust")->IsPlaying(), system("Leaves")->IsPlaying()); };
    auto& player = *odrin.Get<engine::ClipPlayer>();
    engine::Clip walk, storm;
    walk.length = storm.length = 1;
    walk.AddEvent({.time = 0.5f, .method = "PlayParticleEffectWithId", .text = "Step"});
    storm.AddEvent({.time = 0.1f, .method = "PlayAllParticleEffects"});
    player.AddClip(walk, "Walk");
    player.AddClip(storm, "Storm");
    player.Play("Walk");
    // Four steps of 0.1 reach 0.4, before the event at 0.5; four more reach 0.8, past it.
    for (int i = 0; i < 4; ++i) engine::Application::Step(0.1f);
    EXPECT_EQ(isPlaying(), std::pair(false, false));
    for (int i = 0; i < 4; ++i) engine::Application::Step(0.1f);
    EXPECT_EQ(isPlaying(), std::pair(true, false));
    player.Play("Storm");
    for (int i = 0; i < 4; ++i) engine::Application::Step(0.1f);
    EXPECT_EQ(isPlaying(), std::pair(true, true));
    engine::Scene::Clear();
}
