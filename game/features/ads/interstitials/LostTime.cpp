#include "game/features/ads/interstitials/LostTime.h"

namespace features::ads {

void LostTime::Begin(AdFormat format) {
    began = engine::Clock::RealTime();
    isSeen = format == AdFormat::Interstitial;
    running.clear();
    for (const char* item : {InventoryItem::UnlimitedLives, InventoryItem::BoosterBomb_Unlimited,
                             InventoryItem::BoosterCross_Unlimited, InventoryItem::BoosterHelperMissile_Unlimited,
                             InventoryItem::BoosterMagic_Unlimited, InventoryItem::BoosterRocket_Unlimited})
        if (needs.unlimitedItems.Exists(item)) running.emplace_back(item);
}

// Of what nobody has asked for, half a minute comes back whatever is configured.
void LostTime::End(AdFormat format) {
    constexpr int atLeast = 30;
    const auto* interstitial = interstitials->Interstitial.get();
    const int most = format == AdFormat::RewardedVideo ? films->RewardedVideo.MaxUnlimitedItemsRestoreSeconds
                     : interstitial ? std::max(interstitial->MaxUnlimitedItemsRestoreSeconds, atLeast)
                                    : atLeast;
    const int seconds = std::min(static_cast<int>(std::ceil(engine::Clock::RealTime() - began)), most);
    for (auto& item : std::exchange(running, {}))
        if (seconds > 0) needs.unlimitedItems.Add(item, seconds, "AdsRestored");
}

}  // namespace features::ads
