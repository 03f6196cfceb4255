#include "game/features/offers/piggy-bank/PiggyBank.h"

#include "engine/base/Digest.h"
#include "game/economy/Inventory.h"
#include "game/foundation/Logging.h"

namespace features::piggy_bank {

void PiggyBankPersistableState::MergeFromOther(const PiggyBankPersistableState& newest,
                                               const PiggyBankPersistableState* last) {
    TutorialShown |= newest.TutorialShown;
    const auto wasPaid = [&](auto& one) { return last && one.CurrentVaultId != last->CurrentVaultId; };
    const bool isFuller = CollectedCoins < newest.CollectedCoins;
    const std::string vault = wasPaid(newest) || (isFuller && !wasPaid(*this)) ? newest.CurrentVaultId : CurrentVaultId;
    if (wasPaid(*this) || wasPaid(newest))  // what was in it then does not come back from the other phone
        persistence::AddUp(*this, newest, last, &PiggyBankPersistableState::CollectedCoins);
    else
        CollectedCoins = std::max(CollectedCoins, newest.CollectedCoins);
    CurrentVaultId = vault;
}

PiggyBank::PiggyBank(ConfigGetter<PiggyBankConfig> config, persistence::UserSettings& settings,
                     InventoryService& inventory, const levelplay::MainLevelsManager& levels,
                     const FeatureBundle& assets)
    : config(config), state(settings), inventory(inventory), levels(levels), assets(assets) {
    UpdateStatus();
}

bool PiggyBank::IsUnlocked() const {
    return config->Enabled && assets.AreAssetsReady() &&
           levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired;
}

void PiggyBank::UpdateStatus() {
    const auto now = IsFull()          ? PiggyBankStatus::Full
                     : IsReadyToOpen() ? PiggyBankStatus::Available
                                       : PiggyBankStatus::NotAvailable;
    if (std::exchange(status, now) != now) StatusUpdated.Raise(now);
}

void PiggyBank::SetPiggyBankPopupLimit(PiggyBankPopupLimit limit) {
    popupLimit = limit;
    status = PiggyBankStatus::NotAvailable;
    UpdateStatus();
}

int PiggyBank::TimesToShowAfterFull() const {
    return popupLimit.TimesToShowAfterFull < 0 ? config->TimesToShowAfterFull : popupLimit.TimesToShowAfterFull;
}

int PiggyBank::HoursBetweenShowsAfterFull() const {
    return popupLimit.HoursBetweenShowsAfterFull < 0 ? config->HoursBetweenShowsAfterFull
                                                     : popupLimit.HoursBetweenShowsAfterFull;
}

void PiggyBank::AddCoins(int coins) {
    if (!IsUnlocked() || coins < 1) return;
    const int added = std::min(coins, config->MaxCoinCapacity - Coins());  // negative once the capacity was lowered
    SetCoins(Coins() + added);
    Log::Debug("PiggyBank", "Coins added {}", added);
    CoinsAdded.Raise(added);
}

void PiggyBank::SetCoins(int coins) {
    coins = std::max(coins, 0);
    if (coins == Coins()) return;
    state->CollectedCoins = coins;
    if (coins == 0 || state->CurrentVaultId.empty()) state->CurrentVaultId = engine::NewUuid();
    state.Save();
    CoinsUpdated.Raise(coins);
    UpdateStatus();
}

void PiggyBank::NoteSale() {
    state->SoldCoins = Coins();
    state.Save();
}

void PiggyBank::Claim(const std::string& purchaseSessionId, int least) {
    const ItemAmount content{InventoryItem::Coin, std::max(Coins(), least)};
    if (content.Amount > Coins())
        Log::Info("PiggyBank", "It was emptied before it was paid for: {} coins are given all the same", least);
    inventory.Add(content.ItemId, content.Amount, "PiggyBank_" + state->CurrentVaultId);
    ContentClaimed.Raise(content, purchaseSessionId);
    SetCoins(0);
}

void PiggyBank::MarkTutorialCompleted() {
    state->TutorialShown = true;
    state.Save();
    TutorialCompleted.Raise();
}

}  // namespace features::piggy_bank
