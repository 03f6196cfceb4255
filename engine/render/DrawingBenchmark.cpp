// What a camera costs the main thread, and what a frame like a full board costs altogether on this machine's driver.
// LP_PERF=no_rast_linear in the environment shows what Mesa's software renderer takes off its fast path.

#include <benchmark/benchmark.h>

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "engine/window/Window.h"

namespace {

using namespace engine;

// Colours are multiplied by the opacity, so that no channel exceeds it. Unless opaque, squares of
// 20 pixels alternate between opacity 90, beginning at the corner, and 255.
std::unique_ptr<Texture> Picture(int width, int height, bool isOpaque) {
    auto texture = std::make_unique<Texture>(width, height);
    texture->Change(0, height, [&](auto& pixels) {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const auto a = static_cast<uint8_t>(isOpaque || (x / 20 + y / 20) % 2 ? 255 : 90);
                pixels[y * width + x] = {static_cast<uint8_t>(x * a / width), static_cast<uint8_t>(y * a / height), a,
                                         a};
            }
    });
    return texture;
}

// 800 quads in widgets of ten, whose materials change eight times: background, board, text, effects …
struct Board {
    std::vector<std::unique_ptr<Texture>> textures;
    std::vector<std::unique_ptr<Material>> materials;

    explicit Board(int turned) {
        Clock::MakeVirtual();
        Object::Create("camera").Add<Camera>().orthographicSize = 640;
        for (int i = 0; i < 8; ++i) {
            textures.push_back(Picture(i == 0 ? 720 : 512, i == 0 ? 1280 : 512, i == 0));
            materials.push_back(std::make_unique<Material>());
            materials.back()->texture = *textures.back();
        }
        Add(0, {-360, -640, 720, 1280}, 0, 1, {});
        for (int i = 1; i < 80; ++i) {
            const float x = -340.f + (i % 9) * 78, y = -400.f + (i / 9) * 78;
            // Spreads the widgets over materials 1 to 7: i = 11 gives 1 + 77 / 80 = 1, i = 12
            // gives 1 + 84 / 80 = 2, and i = 79 gives 7. From i = 69 on the widgets have material
            // 7 and take the turn.
            const int material = 1 + i * 7 / 80;
            Add(material, {x, y, 60, 60}, material == 7 ? turned : 0, 10,
                material % 2 ? Color() : Color{1, 0.8f, 0.6f, 0.9f});
        }
        Application::Step(0.016f);
    }
    // Empties the scene before the members go, so that renderers don't outlive the materials and
    // textures they refer to.
    ~Board() { Scene::Clear(); }

    void Add(int material, const Rect& place, float turn, int quads, Color color) {
        Object& object = Object::Create("widget");
        object.transform.SetLocalAngles({0, 0, turn});
        auto& renderer = object.Add<MeshRenderer>();
        renderer.material = *materials[material];
        // Widgets of one material become neighbours in the drawing order, which lets the material
        // change just once per group.
        renderer.sortingOrder = material;
        for (int i = 0; i < quads; ++i)
            renderer.mesh.AddQuad({place.x + i, place.y, place.width, place.height}, {0, 0, 0.125f, 0.125f},
                                  Premultiplied(color));
    }
};

void MainThread(benchmark::State& state) {
    // No window is opened and the calls end in a recorder, which keeps the driver's work out of
    // the time.
    auto device = std::make_unique<RecordingDevice>();
    device->keeps = false;
    Device::SetCurrent(std::move(device));
    Device::SetScreenSize({720, 1280});
    Board board(0);
    for (auto _ : state) Application::Drawing.Raise();
}
BENCHMARK(MainThread)->Unit(benchmark::kMillisecond);

void WholeFrame(benchmark::State& state) {
    Window::Open({.title = "benchmark", .width = 720, .height = 1280, .visible = false});
    {
        // The block ends the board, with its textures, while the window is still open.
        Board board(static_cast<int>(state.range(0)));
        for (auto _ : state) {
            Application::Drawing.Raise();
            // Counts the wait for the drawing itself into the frame; hence real time is measured,
            // not the main thread's processor time.
            Device::Current()->Finish();
        }
    }
    Window::Close();
}
BENCHMARK(WholeFrame)->Arg(0)->Arg(30)->ArgName("turned")->Unit(benchmark::kMillisecond)->UseRealTime();

}  // namespace
