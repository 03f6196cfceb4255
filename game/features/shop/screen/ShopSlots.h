#pragma once

// What the shop offers, as the service configures it. A page lists its slots by their ids: big ones, a row each, and
// small ones, two a row. Players who have spent more may get other pages.

#include "game/economy/Shop.h"
#include "game/foundation/Proposed.h"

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
struct SeasonPassAssetsPerSeason {
    KEY("SeasonId") std::string SeasonId;
    KEY("TextureUrl") std::string TextureUrl;
};
struct SeasonPassSlot {
    static constexpr auto FixedId = "SeasonPass";
    KEY("Id") std::string Id = FixedId;  // another one hides the ticket
    // Where there is none, it has the season's own pictures.
    KEY("DefaultTextureUrl") DESCRIPTION("Default texture used in the shop card.") std::string DefaultTextureUrl;
    DESCRIPTION("Use this to override the texture used in the shop for an specific instance of Season Pass")
    KEY("SeasonPassAssetsPerSeasons") std::vector<SeasonPassAssetsPerSeason> AssetsPerSeasons;

    const std::string& TextureOf(const std::string& seasonId) const;
};
struct BigSlotsConfig {
    KEY("BundleSlotsConfig") TITLE("BundleSlots") BundleSlotsConfig BundleSlots;
    KEY("SeasonPassSlot") SeasonPassSlot SeasonPass;
};
struct FreeRewardsSlot {
    static constexpr auto FixedId = "FreeRewards";
    KEY("Id") std::string Id = FixedId;  // another one hides the gift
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
    DESCRIPTION("Max Slots shown. Leave it to -1 to show all.")
    KEY("MaxSlots") PROPOSED(-1) int MaxSlots = 0;
    DESCRIPTION("Slots that are shown. This determine also the order they are shown")
    KEY("Slots") std::vector<Slot> Slots;
};
struct ViewSlotsConfig {
    DESCRIPTION("Big slots that are shown")
    KEY("BigSlotsToShow") SlotsToShow BigSlotsToShow;
    DESCRIPTION("Small slots that are shown")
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
    DESCRIPTION("Default Front View slots configuration")
    KEY("FrontViewConfig") ViewSlotsConfig FrontViewConfig;
    DESCRIPTION("Default Complete View slots configuration")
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
    DESCRIPTION("Segment Id")
    KEY("Id") std::string Id;
    DESCRIPTION("Min transaction value in the threshold.")
    KEY("MinTransactionValue") float MinTransactionValue = 0;
    DESCRIPTION("Max transaction value in the threshold.")
    KEY("MaxTransactionValue") float MaxTransactionValue = 0;  // 0: no end
    KEY("FrontViewConfig") ViewSlotsOverride FrontViewConfig;
    KEY("CompleteViewConfig") ViewSlotsOverride CompleteViewConfig;
    KEY("VisualTagSetup") VisualTagOverride VisualTagSetup;
};
struct ShopSegmentationConfig {
    DESCRIPTION("Number of days to check max purchase done by the user")
    KEY("DaysThreshold") PROPOSED(30) int DaysThreshold = 0;
    DESCRIPTION("Slots that are shown based on transactions")
    KEY("ShopSegments") std::vector<ShopSegment> ShopSegments;
};
struct TutorialsConfig {
    KEY("TutorialsEnabled") PROPOSED(true) bool TutorialsEnabled = false;
    DESCRIPTION("Level threshold for existing player")
    KEY("MinimumLevelForExistingPlayers") PROPOSED(24) int MinimumLevelForExistingPlayers = 0;
};

struct CONFIG("ShopViewConfig") ShopViewConfig {
    KEY("ShopSlots") shop::ShopSlots ShopSlots;
    DESCRIPTION("Slots configurations based on segmentation")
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
