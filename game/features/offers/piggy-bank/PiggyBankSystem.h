#pragma once

// How the piggy bank meets the game: coins come in with each won level, a button and a pop-up open it, the shop sells it.

#include "game/economy/Shop.h"
#include "game/feature/BoughtItems.h"
#include "game/feature/MapButton.h"
#include "game/features/offers/piggy-bank/PiggyBankViews.h"
#include "game/features/shop/store/Store.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/Placements.h"
#include "game/persistence/PlayersRecord.h"

namespace features::piggy_bank {

struct EVENT() PiggyBankBasicEvent : analytics::BasicEvent {
    std::string VaultId;  // The current vault unique identifier.
    int Capacity = 0;     // The current capacity of the vault
    int ClaimUnlock = 0;  // The threshold of coins required to unlock the ability to claim the vault.
};
// Logged when coins are added to the vault.
struct EVENT("vaultCoinsAdded", "PiggyBank") PiggyBankCoinsAddedEvent : PiggyBankBasicEvent {
    int AmountAdded = 0;  // The amount of coins added to the vault.
    int TotalAmount = 0;  // The current amount of coins in the vault (after adding coins).
};
// Logged when the vault is claimed.
struct EVENT("vaultCoinsClaimed", "PiggyBank") PiggyBankCoinsClaimedEvent : PiggyBankBasicEvent {
    int AmountClaimed = 0;          // The number of coins claimed when claiming.
    std::string IAPIdentifier;      // The in app purchase identifier.
    std::string PurchaseSessionId;  // The purchase session id.
};

struct PiggyBankPlacementSeenData {  // on this device, since the latest payment
    KEY("numberOfTimesPlacementSeenAfterFull") int NumberOfTimesPlacementSeenAfterFull = 0;
    KEY("serverTimeAtLastPlacementSeen") int64_t ServerTimeAtLastPlacementSeen = 0;
};

// Whether the vault shows itself the next time the player comes to the map: once it can be opened, it tells its price at each
// start, until it is full.
class PiggyBankReminder {
public:
    PiggyBankReminder(PiggyBank& bank, FeatureManager& features, const persistence::UserSettings& settings,
                      ILocalStorage& storage);
    bool Take();  // true once

private:
    void StatusUpdated(PiggyBankStatus status);
    bool MayShowFull();
    PiggyBank& bank;
    FeatureManager& features;
    const persistence::PlayersRecord<PiggyBankPlacementSeenData> stored;
    bool showStatusReminder = false;
    On status, claimed;
};

struct PiggyBankSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        InventoryService& inventory;
        VisualInventory& visualInventory;
        BoughtItems& bought;
        levelplay::MainLevelsManager& levels;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        IShop& shop;
        store::Store& store;
        GameItemsDistributor& items;
        FeatureManager& features;
        analytics::IAnalytics& analytics;
    } needs;
    FeatureBundle assets{needs.bundles, needs.life, "PiggyBankAssets"};
    FeatureLook<PiggyBankView> vaultView{assets, "Views/PiggyBankView"};
    FeatureLook<PiggyBankTutorialView> tutorialView{assets, "Views/PiggyBankTutorialView"};
    PROVIDES PiggyBank piggyBank{needs.configuration.GetConfiguration<PiggyBankConfig>(), needs.settings,
                                 needs.inventory, needs.levels, assets};
    composition::Step sold{[this] { needs.items.RegisterSupportedGameItems(piggyBank); }};

    PiggyBankReminder reminder{piggyBank, needs.features, needs.settings, needs.storage};
    NoBreakPopUp popUp{needs.placements, "PiggyBankPopups", Turn::Offer, [this](auto& views) { return PopUp(views); }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::Features,
                      .look = "UI/PiggyBankMapButton",
                      .assets = &assets,
                      .isThere = [this] { return piggyBank.IsUnlocked() && piggyBank.IsKnown(); },
                      .clicked = [this] { return Open(needs.views); },
                      .created = [this](auto& live) { ShowCoinsOn(live); },
                      .hasNews = [this] { return std::exchange(hasMoreCoins, false); }}};
    On updated{piggyBank.CoinsUpdated, [this] { ShowCoins(); }};
    On merged{needs.features.OnFeaturesMerged, [this] {  // with those of his other phone
                  piggyBank.UpdateStatus();
                  ShowCoins();
              }};

    int justAdded = 0;  // by the level that was won last
    bool hasMoreCoins = false;
    On added{piggyBank.CoinsAdded, [this](int coins) { CoinsAdded(coins); }};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) {
                   justAdded = 0;
                   if (level.IsWon()) piggyBank.AddCoins(level.Coins * piggyBank.config->CoinsMultiplier);
               }};
    levelplay::AroundLevel around{
        needs.places,
        {.id = "PiggyBank",
         .assets = &assets,
         .result = {.look = "UI/PiggyBankAftermathBanner",
                    .fill = [this](Object& made) { ShowAdded(*made.Get<PiggyBankAftermathBanner>()); },
                    .isThere = [this] { return justAdded > 0; }}}};

    On claimed{piggyBank.ContentClaimed, [this](auto& content, auto& session) { ContentClaimed(content, session); }};
    Fiber purchase{FiberBucket::Update};

    Routine<> Open(views::IViewPresentation& views);

private:
    Routine<> PopUp(PlacementViewMediator& views);
    Routine<bool> ShowVault(views::IViewPresentation& views);
    Routine<> ShowClaimed(Handle<PiggyBankView> view, ItemAmount content, std::string session);
    Routine<> Buy();
    void ShowCoins() const {
        if (button.Live()) ShowCoinsOn(*button.Live());
    }
    void ShowCoinsOn(const ButtonAreaButton& live) const;
    std::shared_ptr<IAPPurchase> Content() const;  // what is bought
    std::string Price() const;

    template <class E> E Vault(E event) const;
    void CoinsAdded(int coins);
    void ShowAdded(const PiggyBankAftermathBanner& banner) const;
    void ContentClaimed(const ItemAmount& content, const std::string& session);
};

}  // namespace features::piggy_bank
