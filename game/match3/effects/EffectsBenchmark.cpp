// What a frame costs while a full board falls and thirty effects play at once: everything but the graphics driver.

#include <benchmark/benchmark.h>

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "engine/graphics/Device.h"
#include "engine/render/Camera.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/match3/Headless.h"
#include "game/match3/effects/EffectPool.h"
#include "game/match3/visual/VisualSimulation.h"

namespace {

using namespace match3;

void FrameOfABusyBoard(benchmark::State& state) {
    engine::Files::SetAssetFolder(PACKED_ASSETS);
    engine::Clock::MakeVirtual();
    auto device = std::make_unique<engine::RecordingDevice>();
    device->keeps = false;
    engine::Device::SetCurrent(std::move(device));
    auto& camera = Object::Create("camera").Add<engine::Camera>();
    camera.orthographicSize = 640;
    camera.GetTransform().SetLocalPosition({0, 0, -500});

    const auto pieces = EntityTemplateDatabase::FromResources();
    const auto level = Resources::Load<Level>("Levels/001");
    LevelSimulation simulation(pieces);
    auto& board = Create<BlastVisualLevelSimulation>("Board/Board");
    board.Initialize(simulation);
    simulation.LoadLevel(*level, 1, 0);
    Random random(1);
    const auto effects = state.range(0);
    for (int frame = 0; auto unused : state) {
        if (frame++ % 20 == 0)
            if (const auto tap = ChooseTap(simulation, random)) simulation.Simulate(*tap);
        while (EffectPool::Instance().CountPlaying("BombEffect") < effects)
            EffectPool::Instance().SpawnEffect("BombEffect", {{frame % 7 * 40, frame % 9 * 40, 0}});
        board.Step(1 / 60.0f);
        engine::Application::Step(1 / 60.0f);
    }
    board.GetObject().DestroyNow();
    engine::Scene::Clear();
}
BENCHMARK(FrameOfABusyBoard)->Arg(0)->Arg(10)->Arg(30)->Unit(benchmark::kMillisecond);

}  // namespace
