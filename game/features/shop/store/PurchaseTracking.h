#pragma once

// What the player has bought for money, and how far he had come. The service gets it summed up with its requests, and
// the shop chooses by it what it offers him.

#include "engine/base/DateTime.h"
#include "game/backend/Backend.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/LocalStorage.h"
#include "game/levelplay/MainLevels.h"

namespace features::store {

struct TrackedPurchase {
    KEY("level") int Level = 0;  // the highest that he could play
    KEY("val") float Value = 0;  // the configured price
    KEY("ts") engine::DateTime Timestamp;
};
struct RECORD("purchaseTracking") PurchaseTrackingPersistableState {
    KEY("highestSpentValueOnAllUserDevices") float HighestSpentValueOnAllUserDevices = 0;
    KEY("transactionsTimestamps") std::vector<TrackedPurchase> Transactions;  // the oldest first

    // Earlier versions knew only the latest purchase, and not its price.
    KEY("latestTransactionTimeStamp") engine::DateTime LatestTransactionTimeStamp;
    KEY("levelProgressionAtLastTransaction") int LevelProgressionAtLastTransaction = 0;
    KEY("convertedToNewFormat") bool ConvertedToNewFormat = false;
    void Convert();

    void MergeFromOther(const PurchaseTrackingPersistableState& newest, const PurchaseTrackingPersistableState* last);
};

struct CONFIG("PurchaseTrackingConfig") PurchaseTrackingConfiguration {
    KEY("GameProgressionWindowToCalculateRevenueFor") std::vector<int> Windows;  // told: the revenue of so many levels
};

struct PurchaseTracking : composition::SystemComposer {
    struct Needs {
        Store& store;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        ConfigurationService& configuration;
        levelplay::MainLevelsManager& levels;
        backend::TargetingParameters& targeting;
    } needs;
    const ConfigGetter<PurchaseTrackingConfiguration> config =
        needs.configuration.GetConfiguration<PurchaseTrackingConfiguration>();
    const persistence::Saved<PurchaseTrackingPersistableState> state{needs.settings};
    const std::unique_ptr<ILocalStorageString> highestHere =
        needs.storage.Unsigned("", "HighestSpentValueOnCurrentDevice");
    composition::Step converts{[this] { state->Convert(); }};
    On bought{needs.store.PurchaseSucceeded, [this](auto& purchase) { Add(purchase.Price); }};
    composition::Step tells{[this] {
        needs.targeting.RegisterTargetingParametersProvider([this] { return GetAdditionalTargetingParameters(); });
    }};

    void Add(float price);
    float GetMaxTransactionInDays(int days) const;       // -1: he never bought anything; 0: not in that time
    int GetLevelsCompletedSinceLastTransaction() const;  // -1: never
    float GetTotalRevenueForLastNLevels(int levels) const;
    Json GetAdditionalTargetingParameters() const;
};

}  // namespace features::store
