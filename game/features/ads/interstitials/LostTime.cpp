/*
 * Gives unlimited items back the time that an advertisement took from them. Begin notes the clock
 * and which items are running, and End turns the time since then into seconds and adds them to
 * those items, so it relies on a Begin before it.
 */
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

// For what nobody has asked for, up to half a minute comes on top of what is configured.
void LostTime::End(AdFormat format) {
    constexpr int onTop = 30;
    const int passed = static_cast<int>(std::ceil(engine::Clock::RealTime() - began));
    const auto upTo = [passed](int most) { return std::max(0, std::min(passed, most)); };
    const auto* interstitial = interstitials->Interstitial.get();
    // With 20 configured, an interstitial of 12.2 seconds counts as 13 and gives 13 + 13 = 26; one
    // of 45 seconds gives 30 + 20 = 50.
    const int seconds = format == AdFormat::RewardedVideo
                            ? upTo(films->RewardedVideo.MaxUnlimitedItemsRestoreSeconds)
                            : upTo(onTop) + (interstitial ? upTo(interstitial->MaxUnlimitedItemsRestoreSeconds) : 0);
    // The list is emptied as it is read, so a second end without a new beginning adds nothing.
    for (auto& item : std::exchange(running, {}))
        if (seconds > 0) needs.unlimitedItems.Add(item, seconds, "AdsRestored");
}

}  // namespace features::ads
