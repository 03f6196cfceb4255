#include "game/features/shop/screen/ShopSlots.h"

#include "engine/base/Collections.h"

namespace features::shop {

std::vector<GameItem> PurchasableSlot::AllRewards() const {
    auto rewards = Purchase->Rewards;
    for (auto& extra : ExtraRewards)
        rewards.push_back({InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE, extra.ItemId, extra.Amount});
    return rewards;
}

const std::string& SeasonPassSlot::TextureOf(const std::string& seasonId) const {
    const auto own = std::ranges::find(AssetsPerSeasons, seasonId, &SeasonPassAssetsPerSeason::SeasonId);
    const bool hasOwn = !seasonId.empty() && own != AssetsPerSeasons.end() && !own->TextureUrl.empty();
    return hasOwn ? own->TextureUrl : DefaultTextureUrl;
}

const ShopSegment* ShopViewConfig::SegmentOf(float largestPurchase) const {
    const ShopSegment* found = nullptr;
    for (auto& segment : ShopSegmentationConfig.ShopSegments) {
        const float most = segment.MaxTransactionValue;
        if (largestPurchase >= segment.MinTransactionValue && (most == 0 || largestPurchase <= most)) found = &segment;
    }
    return found;
}

const ViewSlotsConfig& ShopViewConfig::Page(const ShopSegment* segment, bool isComplete) const {
    if (segment) {
        auto& own = isComplete ? segment->CompleteViewConfig : segment->FrontViewConfig;
        if (!own.UseDefault && own.OverridenValues) return *own.OverridenValues;
    }
    return isComplete ? DefaultViewConfig.CompleteViewConfig : DefaultViewConfig.FrontViewConfig;
}

BundleVisualSetup ShopViewConfig::LookOf(const std::string& slot, const ShopSegment* segment) const {
    const bool hasOwn = segment && !segment->VisualTagSetup.UseDefault && segment->VisualTagSetup.OverridenValues;
    auto& tags = (hasOwn ? *segment->VisualTagSetup.OverridenValues : DefaultViewConfig.VisualTagSetup).VisualTags;
    const auto tag = std::ranges::find(tags, slot, [](auto& one) { return one.Slot.Id; });
    if (tag == tags.end()) return {};
    auto& looks = ShopSlots.BigSlots.BundleSlots.BundleVisualSetups;
    const auto look = std::ranges::find(looks, tag->Tag, &BundleVisualSetup::Tag);
    return look == looks.end() ? BundleVisualSetup{} : *look;
}

std::vector<std::string> Choose(const SlotsToShow& slots, const std::function<bool(const std::string& id)>& isVisible) {
    std::vector<std::string> chosen;
    for (auto& slot : slots.Slots) {
        if (slots.MaxSlots >= 0 && std::ssize(chosen) >= slots.MaxSlots) break;
        if (isVisible(slot.Id) && !Contains(chosen, slot.Id)) chosen.push_back(slot.Id);
    }
    return chosen;
}

}  // namespace features::shop
