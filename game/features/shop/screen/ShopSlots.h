#pragma once

// What the shop offers, as the service configures it. A page lists its slots by their ids: big ones, a row each, and
// small ones, two a row. Players who have spent more may get other pages.

#include "game/economy/Shop.h"

namespace features::shop {

using namespace economy;

enum class ItemTag { None, MostPopular, BestValue };
enum class BundleFrame { Regular, Gold, Purple };
enum class BundleTopImage { Bundle1, Bundle2, Bundle3, Bundle4, Bundle5, Bundle6 };
enum class BundleTitle { SpecialPack, MasterPack, SuperPack, PremiumPack, DeluxePack, MegaPack };
enum class CoinPackCoinStackImage { CoinStack1, CoinStack2, CoinStack3, CoinStack4, CoinStack5, CoinStack6 };

struct PurchasableSlot {
    KEY("Id") std::string Id;
    KEY("Purchase") std::shared_ptr<economy::Purchase> Purchase;
    KEY("ExtraRewards") std::vector<ItemAmount> ExtraRewards;  // on top
    std::vector<GameItem> AllRewards() const;
};
struct BundlePurchasableSlot : PurchasableSlot {
    KEY("TopImage") BundleTopImage TopImage = BundleTopImage::Bundle1;
    KEY("Title") BundleTitle Title = BundleTitle::SpecialPack;
};
struct CoinPackPurchasableSlot : PurchasableSlot {
    KEY("CoinStackImage") CoinPackCoinStackImage CoinStackImage = CoinPackCoinStackImage::CoinStack1;
};
struct BundleVisualSetup {  // how a bundle with this tag looks
    KEY("ItemTag") ItemTag Tag = ItemTag::None;
    KEY("Frame") BundleFrame Frame = BundleFrame::Regular;
    KEY("BadgeType") ItemTag BadgeType = ItemTag::None;
};
struct BundleSlotsConfig {
    KEY("Bundles") std::vector<BundlePurchasableSlot> Bundles;
    KEY("BundleVisualSetups") std::vector<BundleVisualSetup> BundleVisualSetups;
};
struct BigSlotsConfig {
    KEY("BundleSlotsConfig") BundleSlotsConfig BundleSlots;
};
struct FreeRewardsSlot {
    static constexpr auto FixedId = "FreeRewards";
    KEY("CooldownSeconds") int CooldownSeconds = 86'400;
    KEY("Freebies") std::vector<ItemAmount> Freebies;  // one after the other, then from the start
};
struct SmallSlotsConfig {
    KEY("CoinPackSlots") std::vector<CoinPackPurchasableSlot> CoinPackSlots;
    KEY("FreeRewardsSlotConfig") FreeRewardsSlot FreeRewards;
};
struct ShopSlots {
    KEY("BigSlots") BigSlotsConfig BigSlots;
    KEY("SmallSlots") SmallSlotsConfig SmallSlots;
};

struct Slot {
    KEY("Id") std::string Id;
};
struct SlotsToShow {
    KEY("MaxSlots") int MaxSlots = 0;  // below 0: all
    KEY("Slots") std::vector<Slot> Slots;
};
struct ViewSlotsConfig {
    KEY("BigSlotsToShow") SlotsToShow BigSlotsToShow;
    KEY("SmallSlotsToShow") SlotsToShow SmallSlotsToShow;
};
struct VisualTag {
    KEY("Tag") ItemTag Tag = ItemTag::None;
    KEY("Slot") shop::Slot Slot;
};
struct VisualTagSetup {
    KEY("VisualTags") std::vector<VisualTag> VisualTags;
};
struct ViewConfig {
    KEY("FrontViewConfig") ViewSlotsConfig FrontViewConfig;
    KEY("CompleteViewConfig") ViewSlotsConfig CompleteViewConfig;
    KEY("VisualTagSetup") shop::VisualTagSetup VisualTagSetup;
};

struct ViewSlotsOverride {
    KEY("UseDefault") bool UseDefault = false;
    KEY("OverridenValues") std::optional<ViewSlotsConfig> OverridenValues;
};
struct VisualTagOverride {
    KEY("UseDefault") bool UseDefault = false;
    KEY("OverridenValues") std::optional<VisualTagSetup> OverridenValues;
};
struct ShopSegment {  // of players, by the most that they have paid at once
    KEY("Id") std::string Id;
    KEY("MinTransactionValue") float MinTransactionValue = 0;
    KEY("MaxTransactionValue") float MaxTransactionValue = 0;  // 0: no end
    KEY("FrontViewConfig") ViewSlotsOverride FrontViewConfig;
    KEY("CompleteViewConfig") ViewSlotsOverride CompleteViewConfig;
    KEY("VisualTagSetup") VisualTagOverride VisualTagSetup;
};
struct ShopSegmentationConfig {
    KEY("DaysThreshold") int DaysThreshold = 0;
    KEY("ShopSegments") std::vector<ShopSegment> ShopSegments;
};
struct TutorialsConfig {
    KEY("TutorialsEnabled") bool TutorialsEnabled = false;
    KEY("MinimumLevelForExistingPlayers") int MinimumLevelForExistingPlayers = 0;
};

struct CONFIG("ShopViewConfig") ShopViewConfig {
    KEY("ShopSlots") shop::ShopSlots ShopSlots;
    KEY("ShopSegmentationConfig") shop::ShopSegmentationConfig ShopSegmentationConfig;
    KEY("DefaultViewConfig") ViewConfig DefaultViewConfig;
    KEY("TutorialsConfig") shop::TutorialsConfig TutorialsConfig;

    // Of a player whose largest purchase was this one. The last segment that fits decides.
    const ShopSegment* SegmentOf(float largestPurchase) const;
    const ViewSlotsConfig& Page(const ShopSegment* segment, bool isComplete) const;
    BundleVisualSetup LookOf(const std::string& slot, const ShopSegment* segment) const;
};

// Those that exist and are visible, each once, in the configured order.
std::vector<std::string> Choose(const SlotsToShow& slots, const std::function<bool(const std::string& id)>& isVisible);

}  // namespace features::shop
