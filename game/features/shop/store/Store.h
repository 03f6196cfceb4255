#pragma once

// What is paid with money. Features buy with economy::IShop, as everything else; this takes the payment and gives what
// was bought, in one frame, whatever happens around it:
//
//     the player pays and the game is closed      the order comes again at the next start, and is given then
//     the reply is lost, or comes twice           the same; an order that was delivered is only confirmed once more
//     he pays later, or somebody has to agree     the purchase ends as "later"; the goods come when it is paid
//
// What comes without his waiting for it is shown to him on the map, or in the shop. PurchaseRecords.h says how a payment
// counts once.

#include "game/economy/Shop.h"
#include "game/features/shop/store/Products.h"
#include "game/features/shop/store/PurchaseRecords.h"
#include "game/liveops/Placements.h"
#include "game/platform/DeviceUtils.h"

namespace engine {
class Plugin;
}
namespace cloudsave {
class UserSettingsCloudSynchronizer;
}
namespace economy {
class VisualInventory;
}
namespace levelplay {
struct FirstSessionConfig;
}
namespace persistence {
struct CloudUserSettings;
}
namespace features {
class BoughtItems;
}

namespace features::store {

using namespace liveops;

class StoreReports;

struct BoughtThings {
    KEY("o") std::string Order;
    KEY("t") int64_t Time = 0;
    KEY("i") std::vector<GameItem> Items;
};
struct RECORD("iap") PersistableState {
    KEY("pu") bool IsPayingUser = false;        // Has the player ever made any purchases
    KEY("b") std::vector<BoughtThings> Bought;  // in the last 30 days: who gets an older progress back gets it again
    void Note(const std::string& order, const std::vector<GameItem>& items);
    std::map<std::string, int64_t> BoughtWithout(const PersistableState& other) const;  // what the other has not
    void MergeFromOther(const PersistableState& newest, const PersistableState* last);
};

// Before the two merge: whoever has paid on this phone, and only then signs in, has that on top of what his account has.
void BringPaidTogether(persistence::UserSettings& settings, const persistence::CloudUserSettings& account,
                       const levelplay::FirstSessionConfig& gift);

enum class PurchaseStatus { Succeeded, Failed, Cancelled, AnotherPurchaseInProgress, Deferred };

struct SucceededPurchase {
    std::string Identifier;
    float Price = 0;  // as configured
    std::string SessionId;
};

class Store final : public IPurchaseHandler {
public:
    struct Services {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        GameItemsDistributor& items;
        const InventoryService& inventory;
        Shop& shop;
        analytics::IAnalytics& analytics;
        const platform::InternetConnectionStatus& connection;
        views::IViewPresentation& views;
        composition::ApplicationLifeCycleEvents& life;
        cloudsave::UserSettingsCloudSynchronizer& progress;
    };
    explicit Store(Services services);
    ~Store();

    Event<const SucceededPurchase&> PurchaseSucceeded;    // while the player waited for it
    Event<const SerializablePurchase&, bool> GoodsGiven;  // and whether he did
    Event<> Arrived;  // or was refused, without his waiting for it: to be shown (ArrivedPurchases)
    Products products;
    PurchaseRecords records;
    const persistence::Saved<PersistableState> user;

    bool IsReachable() const { return services.connection.IsConnected(); }
    // What he has, or was refused, without his waiting for it.
    void ShowLater(SerializablePurchase purchase);
    // Until all prices are known, the connection is lost, or so many seconds have passed; true if they are.
    Routine<bool> UpdateStoreProducts(float mostSeconds = 15);

    Routine<CompletedPurchaseResult> Purchase(std::shared_ptr<economy::Purchase> purchase,
                                              std::string analyticsTag) override;
    float GetPrice(const economy::Purchase& purchase) const override;
    std::string GetFormattedPrice(const economy::Purchase& purchase) const override;  // "-" while it isn't known
    bool IsOffered(const economy::Purchase& purchase) const override;                 // its product is configured
    StoreProduct GetProduct(const economy::Purchase& purchase) const override;

private:
    struct Session {  // one purchase at a time
        std::string id, product;
        std::optional<InAppProduct> sold;      // as it was when he chose it
        bool isAsked = false;                  // the store was asked; until then earlier purchases come first
        std::optional<PurchaseStatus> status;  // once it has ended
        std::string failure;                   // what the store says, or what kept it from being asked
        std::string order;
    };
    Routine<> Keep();  // up to date
    void Hear(const std::string& what, const Json& data);
    void Ask();
    void FetchPurchases();
    Routine<> FetchOnceReconnected();
    void OrdersAreKnown(const Json& orders);
    Routine<> Refuse(std::vector<SerializablePurchase> purchases);
    void TellOfArrivals();
    void OrderArrived(const Json& order);
    void ConfirmOnceSaved(const std::string& order);

    Routine<> Pay(std::shared_ptr<economy::Purchase> purchase, std::string tag);
    Routine<> FetchOrder();
    Routine<> WaitForAnswer();
    Routine<> Recover();
    Routine<> Explain(PurchaseStatus status, std::string reason);
    void End(PurchaseStatus status, std::string error = {});
    template <class E> void Report(E event) const;  // of the present purchase

    const InAppProduct* Find(const economy::Purchase& purchase) const;

    const Services services;
    const std::unique_ptr<const StoreReports> reports;
    engine::Plugin& billing;
    std::optional<Session> session;
    std::map<std::string, std::string> unclaimed;  // orders of no known purchase, with their products
    std::set<std::string> strange;                 // those that were paid; each is told once
    bool hasBooted = false, isConnected = false;
    double nextTry = 0;
    On told, configured, booted, returned, meets;
    Fiber updating, reconnecting, refusing;
};

// Thanks for what came without his waiting for it, and says so if a payment was refused. What came flies to its counters, which
// are without it until then.
class ArrivedPurchases {
public:
    ArrivedPurchases(Store& store, const BoughtItems& bought, VisualInventory& counters, const Placements& placements);
    Routine<> Show(views::IViewPresentation& views);
    static constexpr auto popUp = "DeferredPurchasesPopup";

private:
    std::vector<ItemAmount> All() const;
    PurchaseRecords& records;
    const BoughtItems& bought;
    VisualInventory& counters;
    bool isShown = false;
    const On notSeen, arrived;
};

struct StoreSystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        GameItemsDistributor& items;
        InventoryService& inventory;
        Shop& shop;
        analytics::IAnalytics& analytics;
        platform::InternetConnectionStatus& connection;
        views::IViewPresentation& views;
        composition::ApplicationLifeCycleEvents& life;
        Placements& placements;
        BoughtItems& bought;
        VisualInventory& counters;
        cloudsave::UserSettingsCloudSynchronizer& progress;
    } needs;
    PROVIDES Store store{{needs.configuration, needs.settings, needs.storage, needs.items, needs.inventory, needs.shop,
                          needs.analytics, needs.connection, needs.views, needs.life, needs.progress}};
    composition::Step sells{[this] { needs.shop.RegisterPurchaseHandler<IAPPurchase>(store); }};
    // Else his other phone would sell him the same once more.
    Fiber telling;
    On given{store.GoodsGiven, [this](auto&, bool) { telling.Start(TellOtherPhones()); }};
    Routine<> TellOtherPhones() const;

    PROVIDES ArrivedPurchases late{store, needs.bought, needs.counters, needs.placements};
    NoBreakPopUp arrived{needs.placements, ArrivedPurchases::popUp, Turn::Bought,
                         [this](auto& views) { return late.Show(views); }};
};

}  // namespace features::store
