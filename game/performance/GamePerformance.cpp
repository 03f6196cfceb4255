/*
 * Turns the phone's strength into settings for the engine and the views. Apply judges it in two
 * ways: the configured list of models governs resolution and texture levels, while the tier
 * governs fades.
 */
#include "game/performance/GamePerformance.h"

#include <malloc.h>

#include "engine/assets/Resources.h"
#include "engine/device/Phone.h"
#include "engine/graphics/Device.h"
#include "engine/graphics/Graphics.h"
#include "game/views/ViewAnimators.h"

namespace performance {

bool IsLowEndDevice(const GamePerformanceConfig& config, std::string_view makerAndModel) {
    // A blank entry would stand for every device.
    return std::ranges::any_of(config.LowEndDevicesList,
                               [&](const std::string& part) { return !part.empty() && makerAndModel.contains(part); });
}

// 75 gives 0.75; 0, 100 and anything outside that range leave the full resolution.
float ResolutionScaleOf(const GamePerformanceConfig& config, bool isLowEnd) {
    const int percent = config.LowEndDevicesScreenResolutionScale;
    return isLowEnd && percent > 0 && percent < 100 ? static_cast<float>(percent) / 100 : 1;
}

void GamePerformanceSystem::Apply() const {
    const engine::Phone& phone = engine::Phone::Get();
    const bool isLowEnd = IsLowEndDevice(*config, phone.manufacturer + " " + phone.model);
    engine::Device::ResolutionScale = ResolutionScaleOf(*config, isLowEnd);
    // A negative setting counts as 0, so no level is skipped.
    engine::Texture::skippedLevels = isLowEnd ? std::max(config->SkipTextureLODLowMemoryDevices, 0) : 0;

    const bool isLowTier = needs.tier.GetTier().CurrentTier == TierType::Low;
    // The tier is fixed when this is set, but the configuration is read at each call.
    views::ViewAnimatorFade::ShouldSkipFadeAnimators = [isLowTier, config = config] {
        return isLowTier && config->DisableViewAnimatorFadeOnLowEndDevices;
    };
}

void GiveMemoryBack() { malloc_trim(0); }

std::string UnloadUnused() { return fmt::format("{} assets", engine::Resources::UnloadUnused()); }

}  // namespace performance
