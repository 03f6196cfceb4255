// A screen of 300 widgets, 120 of them texts with an outline: what a frame costs when all of them have changed, and
// when none has. Each run prints the time of a yardstick of the same run beside it, since machines and minutes differ.

#include <benchmark/benchmark.h>

#include "engine/base/Clock.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Font.h"
#include "engine/scene/Application.h"
#include "engine/scene/Scene.h"
#include "game/ui/Fonts.h"
#include "game/ui/Label.h"
#include "game/ui/Layouts.h"
#include "game/ui/SpriteVariants.h"
#include "game/ui/UICamera.h"
#include "game/ui/spare/RoundedRect.h"

namespace {

using namespace ui;
using engine::Application;

struct Screen {
    std::unique_ptr<engine::Font> letters = engine::Font::MakeEven();
    UIDynamicFont font;
    Object& root = Object::Create("screen");
    std::vector<UIElement*> panels;
    std::vector<UIWidget*> widgets;

    Screen() {
        engine::Clock::MakeVirtual();
        engine::Device::SetScreenSize({720, 1280});
        font.engineFont = *letters;
        root.Add<UIElement>().mSize = {720, 1280};
        for (int i = 0; i < 30; ++i) {
            Object& panel = Object::Create("panel", &root);
            panels.push_back(&panel.Add<UIElement>());
            panels.back()->mSize = {200, 100};
            for (int k = 0; k < 10; ++k) {
                Object& object = Object::Create("widget", &panel);
                auto& element = object.Add<UIElement>();
                element.mSize = {40, 40};
                element.autoSizing = UIAutoSizing::AllCorners;
                if (k % 3 != 0) {
                    widgets.push_back(&object.Add<UIRoundedRect>());
                    continue;
                }
                auto& label = object.Add<UILabel>();
                label.font = font;
                label.text = "Next level 42";
                label.effectStyle = LabelEffect::Outline;
                widgets.push_back(&label);
            }
        }
        for (int i = 0; i < 3; ++i) Application::Step(0.016f);
    }
    ~Screen() { engine::Scene::Clear(); }

    double Vertices() const {
        std::vector<engine::Submesh> meshes;
        for (auto* widget : widgets) widget->Collect(meshes);
        double count = 0;
        for (auto& part : meshes) count += static_cast<double>(part.mesh->vertices.size());
        return count;
    }
};

double Yardstick() {
    const double start = engine::Clock::MachineTime();
    std::vector<float> numbers(1 << 16);
    for (int round = 0; round < 20; ++round)
        for (size_t i = 0; i < numbers.size(); ++i) numbers[i] = numbers[i] * 0.5f + static_cast<float>(i ^ round);
    benchmark::DoNotOptimize(numbers.data());
    return (engine::Clock::MachineTime() - start) * 1000;
}

void AllChanged(benchmark::State& state) {
    Screen screen;
    state.counters["yardstick_ms"] = Yardstick();
    state.counters["vertices"] = screen.Vertices();
    float width = 200;
    for (auto _ : state) {
        width = width == 200 ? 220 : 200;
        for (auto* panel : screen.panels) panel->SetSize({width, 100});
        for (auto* widget : screen.widgets) widget->MarkAsChanged();
        Application::Step(0.016f);
    }
}
BENCHMARK(AllChanged)->Unit(benchmark::kMillisecond);

void NothingChanged(benchmark::State& state) {
    Screen screen;
    state.counters["yardstick_ms"] = Yardstick();
    for (auto _ : state) Application::Step(0.016f);
}
BENCHMARK(NothingChanged)->Unit(benchmark::kMillisecond);

}  // namespace
