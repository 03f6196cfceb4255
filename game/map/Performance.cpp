#include "game/map/Performance.h"

#include "engine/device/Phone.h"

namespace map {

static float Gigabytes() { return static_cast<float>(engine::Phone::GetMemory().total) / (1 << 30); }

DeviceTier TierOfDevice() {
    const float memory = Gigabytes();
    return memory < 3 ? DeviceTier::Low : memory < 6 ? DeviceTier::Normal : DeviceTier::High;
}

float GraphicsMegabytes() { return std::clamp(Gigabytes() / 4, 0.25f, 4.f) * 1024; }

}  // namespace map
