#pragma once

// The shop: bundles, coin packs and a free gift, and whatever else features sell there.
//
//     shop.RegisterItem({.Id = "SeasonPass", .Create = …, .RunPurchase = …});      // shown where the pages list the id
//     shop.RegisterModifier({.ShouldModifyRewards = …, .Modify = …});              // what purchases there give
//     On bought{shop.ItemPurchased, [this](auto& result) { … }};
//
// Whoever is short of coins comes here by himself (economy/Shop.h); a button opens it with IShopScreen.

#include "game/feature/BoughtItems.h"
#include "game/feature/FeatureBundle.h"
#include "game/feature/MapButton.h"
#include "game/features/shop/screen/ShopSlots.h"
#include "game/features/shop/screen/ShopView.h"
#include "game/features/shop/store/PurchaseTracking.h"
#include "game/foundation/Schema.h"

namespace features::shop {

struct ShopViewPurchaseResults {
    bool success = false;
    bool shouldCloseShop = false;  // whatever else decides
    std::shared_ptr<Purchase> purchase;
};

struct ShopItem {
    std::string Id;
    std::function<ShopViewItem*()> Create;
    std::function<bool()> ShouldBeVisible = [] { return true; };
    std::function<Routine<ShopViewPurchaseResults>()> RunPurchase;
    std::function<Routine<>()> AnimateRewards;
    bool isBig = false;  // takes a row; nothing shows it among the small ones
};

struct PurchaseRewardsModifier {
    std::function<bool(const std::vector<GameItem>& rewards)> ShouldModifyRewards;
    std::function<std::vector<GameItem>(std::vector<GameItem> rewards)> Modify;
};

struct RECORD("shopFreebie") ShopFreebiePersistableState {
    KEY("freebieIndex") int FreebieIndex = 0;  // of the next
    KEY("taken") int Taken = 0;                // ever
    KEY("twice") std::vector<int> TakenTwice;  // on two phones, by index: to be taken back once
    void MergeFromOther(const ShopFreebiePersistableState& newest, const ShopFreebiePersistableState* last) {
        if (last) {
            const int both = std::min(Taken, newest.Taken) - last->Taken;
            for (int i = 0; i < both; ++i) TakenTwice.push_back(last->FreebieIndex + i);
            if (newest.Taken >= Taken) FreebieIndex = newest.FreebieIndex;  // who has taken more is further on
        }
        Taken = std::max(Taken, newest.Taken);
    }
};

// Reported when the user clicks on the expand button in the Shop View
struct EVENT("shopViewExpandButtonClicked", "ShopView") ShopViewExpandButtonClickedEvent : analytics::BasicEvent {};
// Reported when the user closes the Shop View
struct EVENT("shopViewClosed", "ShopView") ShopViewClosedEvent : analytics::BasicEvent {};
// Logged when the user clicks the coins inventory button.
struct EVENT("coinsInventoryButtonClicked", "ShopView") CoinsInventoryButtonClickedEvent : analytics::BasicEvent {
    DESCRIPTION("How many coins does the user currently have?") int ItemAmount = 0;
};

class ShopScreen final : public IShopScreen {
public:
    struct Services {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        persistence::TimeTracker& timers;
        InventoryService& inventory;
        VisualInventory& visualInventory;
        BoughtItems& bought;
        Shop& shop;
        store::Store& store;
        store::ArrivedPurchases& late;
        const store::PurchaseTracking& purchases;
        const FeatureBundle& assets;
        FlowStack& flows;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
        const FullScreenManager& screens;
    };
    explicit ShopScreen(Services services);

    Event<ShopView&> ViewCreated;  // not filled yet
    Event<const ShopViewPurchaseResults&> ItemPurchased;
    // To be raised when a modifier gives something else from now on: the open page is shown anew.
    Event<> RewardsChanged;

    void RegisterItem(ShopItem item);
    void RegisterModifier(PurchaseRewardsModifier modifier) { modifiers.push_back(std::move(modifier)); }
    // Asked after each purchase, in every visit.
    void CloseAfter(std::function<bool(const Purchase&)> shouldClose) { closing.push_back(std::move(shouldClose)); }

    bool IsOpen() const;
    bool IsMapOnScreen() const;  // else its button, which the fair has, too, promises nothing
    void Push(int coinsNeeded) override;
    Routine<> PushAndWait(int coinsNeeded) override;

    bool HasFreeReward() const;  // to be taken now
    std::vector<GameItem> Modify(std::vector<GameItem> rewards) const;
    // Modified when he chose it, maybe long before it was paid: it holds more coins than this product has by itself.
    bool HasExtraCoins(const store::SerializablePurchase& bought) const;

private:
    struct ShopViewClientFlow;
    friend struct ShopViewClientFlow;
    const ShopItem* Find(const std::string& id) const;
    void AddConfigured();
    ShopItem ItemOf(const PurchasableSlot& slot, std::function<ShopViewItem*()> create, bool isBig);
    ShopViewItem* CreateBundle(const BundlePurchasableSlot& slot) const;
    ShopViewItem* CreateCoinPack(const CoinPackPurchasableSlot& slot) const;
    PurchasableShopViewItem::Content ContentOf(const PurchasableSlot& slot) const;
    std::string BonusOf(const CoinPackPurchasableSlot& slot) const;
    ShopItem FreeReward();
    void BeginFreebiesAnewIfShorter();
    std::optional<int> PlaceOfNextFreebie() const;
    ItemAmount NextFreebie() const;
    void TakeBackWhatWasTakenTwice();
    int SecondsToFreebie() const;

    const ShopSegment* Segment() const;
    ShopView::Page PageOf(bool isComplete) const;
    Routine<ShopViewPurchaseResults> Buy(std::shared_ptr<Purchase> purchase);
    Routine<ShopViewPurchaseResults> BuyFreebie();

    const Services services;
    const ConfigGetter<ShopViewConfig> config;
    const persistence::Saved<ShopFreebiePersistableState> freebie;
    std::vector<ShopItem> configured, others;  // as of the present visit; of features
    std::vector<PurchaseRewardsModifier> modifiers;
    std::vector<std::function<bool(const Purchase&)>> closing;
    std::vector<GameItem> latest;  // that he has bought; what modified it may be over when it is shown
    const On synced;
};

struct ShopSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        persistence::TimeTracker& timers;
        InventoryService& inventory;
        VisualInventory& visualInventory;
        BoughtItems& bought;
        PurchasingSystem& purchasing;
        store::Store& store;
        store::ArrivedPurchases& late;
        store::PurchaseTracking& purchases;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        FlowStack& flows;
        views::IViewPresentation& views;
        ButtonAreaRegistration& buttons;
        analytics::IAnalytics& analytics;
        FullScreenManager& screens;
    } needs;
    FeatureBundle assets{needs.bundles, needs.life, "ShopViewAssets"};
    PROVIDES ShopScreen screen{{needs.configuration, needs.settings, needs.timers, needs.inventory,
                                needs.visualInventory, needs.bought, needs.purchasing.shop, needs.store, needs.late,
                                needs.purchases, assets, needs.flows, needs.views, needs.analytics, needs.screens}};
    composition::Step coins{
        [this] { needs.purchasing.coins.TryGetMore = [this](int price) { return screen.PushAndWait(price); }; }};
    MapButton button{needs.buttons,
                     {.area = ButtonAreaCategory::Coins,
                      .look = "ShopView/CoinButton",
                      .clicked = [this] { return OpenFromMap(); },
                      .badge = {.redSign = [this] { return screen.IsMapOnScreen() && screen.HasFreeReward(); }}}};
    Routine<> OpenFromMap();
};

}  // namespace features::shop
