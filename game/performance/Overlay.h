#pragma once

// Frame rate and memory over the running game, for developers: `fps` in the console shows and hides it, `fps small` leaves
// only the rate, `fps all` shows all that it knows. Each value has a line with its mean and, below it, a chart of the last
// moments: green, yellow, red.

#include "engine/render/Overlay.h"
#include "game/composition/SystemComposer.h"
#include "game/content/AssetBundleDownloader.h"

namespace performance {

class PerformanceCounter {
public:
    // From these values on it is yellow, and red. None: white, and the chart is as high as the highest value.
    PerformanceCounter(std::string name, double medium, double high, int decimals)
        : name(std::move(name)), medium(medium), high(high), highest(high), decimals(decimals) {}

    void AddSample(double sample);
    double Average() const;  // of those above zero
    engine::Color GetColour(double value) const;
    double GetBarHeightNormalized(double value) const;
    const std::deque<double>& Samples() const { return samples; }
    std::string Title() const { return fmt::format("{} {:.{}f}", name, Average(), decimals); }

private:
    const std::string name;
    const double medium, high;
    double highest;
    const int decimals;
    std::deque<double> samples = std::deque<double>(32);
};

class FPSOverlay {
public:
    explicit FPSOverlay(content::DownloadStatsTracker& downloads);
    ~FPSOverlay() { instance = nullptr; }
    static inline FPSOverlay* instance = nullptr;
    static inline bool showFPS = true, showFramesBelowTarget = false, showTextureMemory = true, showMonoMemory = false,
                       showAppMemory = true, showActiveDownloads = false, showTotalDownloads = false;

    void Show(bool isShown, bool isMinimal = false);
    bool IsShown() const { return isShown; }
    void SetInfoText(std::string text, engine::Color color = {}) {
        info = std::move(text);
        infoColor = color;
    }

private:
    void Measure();
    void Draw() const;
    void DrawRate() const;

    content::DownloadStatsTracker& downloads;
    bool isShown = false, isMinimal = false;
    std::string info;
    engine::Color infoColor;
    double sinceMemory = 0;
    PerformanceCounter frameTime, belowTarget, textureMemory, heapMemory, appMemory, activeDownloads, downloaded;
    engine::On frame, drawing;
};

struct FPSOverlaySystem : composition::SystemComposer {
    struct Needs {
        content::DownloadStatsTracker& downloads;
    } needs;
    FPSOverlay overlay{needs.downloads};
};

COMMAND("fps", "Shows frame rate and memory, or hides them: fps [small or all]") void ToggleOverlay(
    const std::string& form = {});

}  // namespace performance
