#pragma once

// When the garden fair is on, what belongs to the running one, and its energy.

#include "engine/base/Clock.h"
#include "game/economy/Inventory.h"
#include "game/economy/TimedItems.h"
#include "game/features/fair/album/PhotoAlbum.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Schema.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelCompleted.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/LiveFeature.h"
#include "game/mergeboard/Content.h"
#include "game/ui/Names.h"

namespace features::merge_board {

using namespace liveops;
using namespace economy;

struct MergeEnergyPerLevelAttempt {
    KEY("LevelAttempt") int LevelAttempt = 1;
    KEY("MergeEnergy") int MergeEnergy = 0;
    KEY("Id") std::string Id;  // names the row for who edits the table
};
struct OfferPerShopProgress {
    KEY("ShopProgress") int ShopProgress = 1;
    KEY("CoinPrice") int CurrencyPrice = 0;
    KEY("EnergyAmount") int EnergyAmount = 0;
    KEY("Id") std::string Id;  // names the row for who edits the table
};
struct MergeEnergyShopConfig {
    KEY("OffersPerShopProgress") std::vector<OfferPerShopProgress> OffersPerShopProgress;  // by the day's purchases
};

enum class OfferType { IAP = 0, CoinPurchase = 1, Free = 2 };
enum class ItemCategory { MergeBoardPiece = 0, InventoryItem = 1 };
struct MergeShopOfferItem {
    KEY("ItemId") std::string PieceId;
    KEY("ItemCategory") ItemCategory Category = ItemCategory::MergeBoardPiece;
    KEY("Quantity") int Quantity = 1;
};
struct MergeShopOfferConfig {
    KEY("OfferId") std::string OfferId;
    KEY("OfferType") OfferType Type = OfferType::CoinPurchase;
    KEY("InGameName") std::string Name;
    KEY("IAPIdentifier") std::string IapId;
    KEY("CoinPrice") int Price = 0;
    KEY("BuyLimit") int BuyLimit = 1;
    KEY("OfferedItems") std::vector<MergeShopOfferItem> OfferedItems;
};
struct MergeShopConfig {
    KEY("RegularOffers") std::vector<MergeShopOfferConfig> RegularOffers;
    KEY("BundlesTop") std::vector<MergeShopOfferConfig> BundlesTopOffers;
    KEY("BundlesBottom") std::vector<MergeShopOfferConfig> BundlesBottomOffers;
    KEY("FreebieItems") std::vector<MergeShopOfferItem> FreebieItems;
    KEY("ShopRefreshTime") int RefreshTime = 0;  // Refresh time in minutes; 0: it stays as it is
    KEY("ManualRefreshCost") DESCRIPTION(
        "Cost in coins to manually refresh the regular offers. Set 0 to disable.") int RefreshCost = 0;
    KEY("ManualRefreshMinimumSecondsForNextAutoRefresh") DESCRIPTION(
        "How many seconds at minimum there should be to the next automatic refresh to have manual refresh "
        "available.") int ManualRefreshMinimumSecondsForNextAutoRefresh = 0;
};

struct EnergyPerAdsWatchedMapping {
    KEY("adsWatched") TITLE("Ads Watched") int AdsWatched = 0;  // today, for energy
    KEY("energy") TITLE("Energy") DESCRIPTION("Energy granted given ads watched this day") int Energy = 0;
};
struct AdsData {  // how often each is offered, and how far apart, stands in AdConfig.json
    DESCRIPTION("Use this toggle to enable/disable Ads")
    KEY("IsEnabled") TITLE("IsEnabled") bool IsEnabled = false;
    TITLE("Energy Per Ads Watched")
    KEY("EnergyPerAdsWatchedMappings") std::vector<EnergyPerAdsWatchedMapping> EnergyPerAdsWatchedMappings;
    TITLE("Spawner maximum seconds for ad")
    KEY("SpawnerMaximumSecondsForAd") float SpawnerMaximumSecondsForAd = 0;  // of the rest that is left
    KEY("BubbleMaximumCoinPriceForAd") TITLE("Bubble maximum coin price for ad") float BubbleMaximumCoinPriceForAd = 0;
};

struct CONFIG("MergeBoardConfig") MergeBoardConfig {
    KEY("Enabled") bool Enabled = false;
    DESCRIPTION("Minimum level to unlock the feature. Leave empty for no requirement.")
    KEY("LevelRequiredToUnlock") int LevelRequired = 0;
    KEY("MaxEnergy") int MaxEnergy = 0;
    KEY("EnergyRegenerationTime") int EnergyRegenerationTime = 0;  // seconds for one; 0: none comes back
    KEY("MergeEnergyShopConfig") MergeEnergyShopConfig MergeEnergyShopConfig;
    KEY("MergeEnergyPerLevelAttemptsForRegularLevels") std::vector<MergeEnergyPerLevelAttempt>
        MergeEnergyPerLevelAttemptsForRegularLevels;
    KEY("MergeEnergyPerLevelAttemptsForHardLevels") std::vector<MergeEnergyPerLevelAttempt>
        MergeEnergyPerLevelAttemptsForHardLevels;
    DESCRIPTION(
        "Conversion rate for merge energy to coins when feature ends. Ratio of 1 means that players will get 1 coin "
        "per 1 merge energy in inventory")
    KEY("MergeEnergyConversionRate") float MergeEnergyConversionRate = 0;
    DESCRIPTION(
        "Conversion rate for photo currency to coins when feature ends. Ratio of 1 means that players will get 1 coin "
        "per 1 film beyond the last step of the album that the player has reached")
    KEY("PhotoCurrencyConversionRate") float PhotoCurrencyConversionRate = 0;
    DESCRIPTION("List of tutorial guids required to enable bubbled pieces spawning")
    KEY("MergeBubbledPiecesTutorialRequirementList") std::vector<std::string> MergeBubbledPiecesTutorialRequirementList;
    KEY("MergeShopConfig") MergeShopConfig MergeShopConfig;
    DESCRIPTION("Ads data setup")
    KEY("AdsData") AdsData AdsData;
};

struct SCHEDULED("merge-board") MergeBoardMetaData : FeatureMetaData {
    KEY("Context") DESCRIPTION("Analytics context") REQUIRED std::string Context;
    KEY("album") album::PhotoAlbumFeatureMetaData Album;
};

// What the player has in the running event, beside his board.
struct MergeBoardInstanceCustomData : FeatureInstanceCustomData {
    KEY("sp") int ShopProgress = 0;  // purchases of energy today, from 1
    KEY("spd") engine::DateTime LastShopProgressDate;
    KEY("few") int FilmsForEnergyWatched = 0;  // today
    KEY("wfbg") bool WasFreeBubbleGranted = false;
    KEY("fcga") int FreeCooldownGrantedAmount = 0;
    KEY("fwuga") int FreeWindUpsGrantedAmount = 0;
    KEY("wg") bool WaitsForGreeting = false;                  // who closed the game in the middle of it hears it again
    KEY("rpq") std::vector<std::string> RewardedPiecesQueue;  // waiting in the chest on the board
    KEY("album") album::PhotoAlbumFairData Album;
    KEY("cfr") int CoinsForRest = 0;   // energy and film that were left at the end
    KEY("rpt") int RestPaidTwice = 0;  // coins, on two phones: to be taken back once
    KEY("bh") int BoardHash = 0;       // of his board, so that it is known which phone's holds; 0: he has none
    void MergeFromOther(const MergeBoardInstanceCustomData& newest, const MergeBoardInstanceCustomData*);
};
using Fair = LiveFeature<MergeBoardMetaData, MergeBoardInstanceCustomData>;

class EnergyTracker {
public:
    static constexpr const char* tag = "MergeBoardGameplay";
    EnergyTracker(InventoryService& inventory, RegenerationItemService& regeneration,
                  composition::ApplicationLifeCycleEvents& life, ConfigGetter<MergeBoardConfig> config);

    int CurrentEnergy() const { return inventory.GetAmount(InventoryItem::MergeBoardEnergy); }
    int MaxEnergy() const { return config->MaxEnergy; }
    int GetTimeLeftToRegeneration() const;  // seconds; 0 if none is coming
    int GetTimeLeftUntilFull() const;       // the same
    void AddEnergy(int amount);             // never beyond the maximum
    void AddExtraEnergy(int amount) { inventory.Add(InventoryItem::MergeBoardEnergy, amount, tag); }
    void UseEnergy(int amount) { inventory.Consume(InventoryItem::MergeBoardEnergy, amount, tag); }
    void EnsureHasEnoughEnergy() { AddEnergy(MaxEnergy()); }  // where an event begins

private:
    InventoryService& inventory;
    RegenerationItemService& regeneration;
    const ConfigGetter<MergeBoardConfig> config;
    bool regenerates = false;
    On boot;
};

// The fuller, the more of them show; nearly full, it breathes.
class COMPONENT() MergeEnergyGauge : public engine::Component {
public:
    FIELD() std::vector<Handle<Object>> bolts;
    FIELD() Handle<Object> picture;
    std::function<float()> Part;  // of the maximum

protected:
    void Update() override;
};

// "+8", under the coins of a won level.
class COMPONENT() MergeEnergyBanner : public engine::Component {
public:
    FIELD() Handle<ui::UILabel> amount;
};

// Each level that is won gives energy while an event is on; the more the fewer attempts it took.
class EnergyOfLevels {
public:
    struct Services {
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        levelplay::LevelCompletedSequenceFactory& wonLevels;
        const Fair& fair;
        const ConfigGetter<MergeBoardConfig> config;
    };
    explicit EnergyOfLevels(Services needs);
    static int GetMergeEnergy(const std::vector<MergeEnergyPerLevelAttempt>& table, int attempt);

private:
    int Give(const levelplay::LevelResult& level);

    const Services needs;
    int justWon = 0;
    On decided;
    levelplay::AroundLevel around;
};

}  // namespace features::merge_board
