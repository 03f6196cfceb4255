#include "game/performance/Overlay.h"

#include "engine/base/Clock.h"
#include "engine/device/Phone.h"
#include "engine/graphics/Device.h"
#include "engine/scene/Application.h"
#include "game/performance/DeviceTier.h"

namespace performance {

using engine::Application;
using engine::Clock;
using engine::Color;
using engine::Overlay;
using engine::Phone;

constexpr Color background{0.2f, 0.2f, 0.2f, 0.5f};
constexpr double megabyte = 1 << 20;

void PerformanceCounter::AddSample(double sample) {
    highest = std::max(highest, sample);
    samples.pop_front();
    samples.push_back(sample);
}

double PerformanceCounter::Average() const {
    double sum = 0;
    int count = 0;
    for (const double sample : samples)
        if (sample > 0) sum += sample, ++count;
    return count ? sum / count : 0;
}

Color PerformanceCounter::GetColour(double value) const {
    if (medium <= 0 && high <= 0) return {1, 1, 1, 1};
    if (value >= high) return {1, 0, 0, 1};
    return value >= medium ? Color{1, 0.92f, 0.016f, 1} : Color{0, 1, 0, 1};
}

double PerformanceCounter::GetBarHeightNormalized(double value) const {
    const double top = high > 0 ? high * 1.5 : highest;
    return top > 0 ? std::clamp(value / top, 0., 1.) : 0;
}

static double SystemMegabytes() { return static_cast<double>(Phone::GetMemory().total) / megabyte; }

FPSOverlay::FPSOverlay(content::DownloadStatsTracker& downloads)
    : downloads(downloads),
      frameTime("Frame Time", 1 / 30., 1 / 15., 3),
      belowTarget("BelowTarget Frames", 0.02, 0.05, 3),
      textureMemory("Texture Memory (MB)", GraphicsMegabytes() * 0.5, GraphicsMegabytes() * 0.75, 1),
      heapMemory("Mono Memory (MB)", 0, 0, 1),
      appMemory("App Memory (MB)", SystemMegabytes() * 0.4, SystemMegabytes() * 0.6, 1),
      activeDownloads("Active Downloads", 5, 10, 0),
      downloaded("KB Downloaded", 30000, 100000, 0) {
    instance = this;
}

void FPSOverlay::Show(bool shown, bool minimal) {
    isShown = shown;
    isMinimal = minimal;
    frame = shown ? On(Application::FrameBegan, [this] { Measure(); }) : On();
    drawing = shown ? On(Overlay::Drawing, [this] { isMinimal ? DrawRate() : Draw(); }) : On();
}

void FPSOverlay::Measure() {
    constexpr double secondsToMemory = 0.3;
    const double seconds = Clock::UnscaledFrameTime();
    frameTime.AddSample(seconds);
    belowTarget.AddSample(std::clamp(seconds - 1. / Application::TargetFrameRate, 0., 60.));
    activeDownloads.AddSample(downloads.NumActiveDownloads());
    downloaded.AddSample(static_cast<double>(downloads.TotalBytesDownloaded()) / 1024);
    sinceMemory += seconds;
    if (sinceMemory <= secondsToMemory) return;
    sinceMemory = 0;
    const Phone::GameMemory memory = Phone::GetGameMemory();
    textureMemory.AddSample(static_cast<double>(engine::Texture::TotalBytes()) / megabyte);
    heapMemory.AddSample(static_cast<double>(memory.heap) / megabyte);
    appMemory.AddSample(static_cast<double>(memory.resident) / megabyte);
}

static std::string RateOf(const PerformanceCounter& frameTime) {
    const double seconds = frameTime.Average();
    return fmt::format("{:04.1f}", seconds > 0 ? 1 / seconds : 0);
}

void FPSOverlay::DrawRate() const {
    Overlay::Box({25, 25, 90, 50}, background);
    Overlay::Text({32, 30}, RateOf(frameTime), 34, frameTime.GetColour(frameTime.Average()));
}

void FPSOverlay::Draw() const {
    const engine::Vec2 screen = engine::Device::ScreenSize();
    constexpr float textHeight = 20, gap = 4;
    const float left = screen.x * 0.05f, width = screen.x * 0.3f, height = screen.y * 0.03f;
    float y = 10;
    auto line = [&](const std::string& text, const Color& color = {}) {
        Overlay::Box({left, y, std::max(width, Overlay::Measure(text, textHeight).x + gap), textHeight + gap},
                     background);
        Overlay::Text({left + 2, y + 2}, text, textHeight, color);
        y += textHeight + gap;
    };
    if (showFPS)
        line(fmt::format("FPS:{} Target:{} / {}", RateOf(frameTime), Application::TargetFrameRate,
                         Application::DrawingInterval));
    for (auto [counter, isWanted] : {std::pair(&frameTime, showFPS),
                                     {&belowTarget, showFramesBelowTarget},
                                     {&textureMemory, showTextureMemory},
                                     {&heapMemory, showMonoMemory},
                                     {&appMemory, showAppMemory},
                                     {&activeDownloads, showActiveDownloads},
                                     {&downloaded, showTotalDownloads}}) {
        if (!isWanted) continue;
        line(counter->Title());
        Overlay::Box({left, y, width, height}, background);
        const float bar = width / static_cast<float>(counter->Samples().size());
        float x = left;
        for (const double sample : counter->Samples()) {
            const float part = height * static_cast<float>(counter->GetBarHeightNormalized(sample));
            if (part >= 1) Overlay::Box({x, y + height - part, bar, part}, counter->GetColour(sample));
            x += bar;
        }
        y += height + gap;
    }
    if (!info.empty()) line(info, infoColor);
}

void ToggleOverlay(const std::string& form) {
    if (form == "all")
        for (bool* shown : {&FPSOverlay::showFPS, &FPSOverlay::showFramesBelowTarget, &FPSOverlay::showTextureMemory,
                            &FPSOverlay::showMonoMemory, &FPSOverlay::showAppMemory, &FPSOverlay::showActiveDownloads,
                            &FPSOverlay::showTotalDownloads})
            *shown = true;
    if (auto* overlay = FPSOverlay::instance) overlay->Show(!overlay->IsShown() || !form.empty(), form == "small");
}

}  // namespace performance
