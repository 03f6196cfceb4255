#pragma once

// A vault that fills with every won level, and whose whole content the player can buy once enough is in it. Read this
// first: what it holds and when it is open. PiggyBankViews.h has what he sees, PiggyBankSystem.h how all of it is joined.

#include "game/economy/GameItems.h"
#include "game/feature/FeatureBundle.h"
#include "game/levelplay/MainLevels.h"

namespace features::piggy_bank {

using namespace economy;

struct CONFIG("PiggyBankConfig") PiggyBankConfig {
    DESCRIPTION("Enable/disable feature")
    KEY("Enabled") bool Enabled = false;
    DESCRIPTION("Level required for Piggy Bank to start")
    KEY("LevelRequired") int LevelRequired = 0;
    DESCRIPTION("Coins multplier used in aftermath")
    KEY("CoinsMultiplier") int CoinsMultiplier = 0;
    DESCRIPTION("Coins required in the Piggy Bank for paid opening to become available")
    KEY("MinCoinsRequiredForPaidOpening") int MinCoinsRequiredForPaidOpening = 0;
    DESCRIPTION("Max capacity of Coins")
    KEY("MaxCoinCapacity") int MaxCoinCapacity = 0;
    DESCRIPTION("IAP Identifier")
    KEY("InAppPurchaseIdentifier") std::string InAppPurchaseIdentifier;
    // A full vault shows itself so many times, and then only after so many hours.
    DESCRIPTION(
        "Number of times to show the popup after the piggy bank is full before introducing additional delay between "
        "each popup show.")
    KEY("NumberOfTimesToShowPopupAfterFullNormallyBeforeIntroducingAdditionalDelay") int TimesToShowAfterFull = 0;
    DESCRIPTION(
        "Minimum time gap in hours between each popup show after it is full. Note that this comes into effect after "
        "NumberOfTimesToShowPopupAfterFullNormallyBeforeIntroducingAdditionalDelay criteria is fulfilled")
    KEY("AdditionalDelayInHoursBetweenPopupShowAfterFull") int HoursBetweenShowsAfterFull = 0;
};

struct RECORD("piggyBank") PiggyBankPersistableState {
    KEY("cc") int CollectedCoins = 0;
    KEY("ts") bool TutorialShown = false;
    KEY("vid") std::string CurrentVaultId;  // another one after each payment
    KEY("sc") int SoldCoins = 0;            // on this phone: what he has seen when he went to pay
    void MergeFromOther(const PiggyBankPersistableState& newest, const PiggyBankPersistableState* last);
};

enum class PiggyBankStatus { NotAvailable, Available, Full };

// How often a full vault shows itself, in place of what is configured.
struct PiggyBankPopupLimit {
    int TimesToShowAfterFull = -1, HoursBetweenShowsAfterFull = -1;  // below 0: as configured
};

class PiggyBank final : public ISupportedGameItems {
public:
    PiggyBank(ConfigGetter<PiggyBankConfig> config, persistence::UserSettings& settings, InventoryService& inventory,
              const levelplay::MainLevelsManager& levels, const FeatureBundle& assets);

    Event<int> CoinsUpdated;  // what it holds now
    Event<PiggyBankStatus> StatusUpdated;
    Event<int> CoinsAdded;                                        // what went in: nothing if it is full
    Event<const ItemAmount&, const std::string&> ContentClaimed;  // and by which purchase; the vault is still full
    Event<> TutorialCompleted;

    bool IsUnlocked() const;  // it takes coins
    bool IsKnown() const { return state->TutorialShown; }
    int LeastToOpen() const { return std::max(config->MinCoinsRequiredForPaidOpening, 1); }  // nobody buys an empty one
    bool IsReadyToOpen() const { return Coins() >= LeastToOpen(); }
    bool IsFull() const { return Coins() > 0 && Coins() >= config->MaxCoinCapacity; }
    int Coins() const { return state->CollectedCoins; }
    PiggyBankStatus Status() const { return status; }

    void AddCoins(int coins);
    // Pays it out: to who has bought it, or by the support. Whoever has paid gets so many at least.
    void Claim(const std::string& purchaseSessionId, int least = 0);
    void NoteSale();  // he goes to pay; that may take days, and the vault may be emptied meanwhile
    void MarkTutorialCompleted();
    void SetPiggyBankPopupLimit(PiggyBankPopupLimit limit);  // also tells its status anew
    int TimesToShowAfterFull() const;
    int HoursBetweenShowsAfterFull() const;

    // The shop has sold it.
    bool IsItemSupported(const GameItem& item) const override { return item.ItemType == "PiggyBank"; }
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) override {
        for (auto& item : items)
            if (IsItemSupported(item)) Claim(info.SessionId, std::exchange(state->SoldCoins, 0));
    }

    const ConfigGetter<PiggyBankConfig> config;
    const persistence::Saved<PiggyBankPersistableState> state;

    void UpdateStatus();  // also after a change past this model

private:
    void SetCoins(int coins);
    InventoryService& inventory;
    const levelplay::MainLevelsManager& levels;
    const FeatureBundle& assets;
    PiggyBankStatus status = PiggyBankStatus::NotAvailable;
    PiggyBankPopupLimit popupLimit;
};

}  // namespace features::piggy_bank
