#pragma once

// What the player has bought outside of the game, in the shop on the web. The service keeps it until one of his phones
// claims it, and gives it to that one alone. A phone that has not heard the answer asks again before anything else.
// On the map it is shown as it comes, elsewhere where the store's late purchases are (ArrivedPurchases).

#include "game/backend/Backend.h"
#include "game/backend/BrokenLine.h"
#include "game/backend/DeviceRegistration.h"
#include "game/backend/Gifts.h"
#include "game/composition/ComponentLifecycle.h"
#include "game/composition/LifeCycle.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/FullScreenManager.h"
#include "game/persistence/PlayersList.h"
#include "game/ui/Label.h"

namespace home {
class MainMapState;
}

namespace features::web_shop {

using namespace economy;
using namespace liveops;
using backend::WebshopProduct;

struct Reward {
    KEY("id") std::string Id;  // Inventory|Coin
    KEY("amount") int Amount = 0;
};
struct ProductConfiguration {
    KEY("Name") std::string Name;
    KEY("Id") std::string Id;
    KEY("Rewards") std::vector<Reward> Rewards;
    std::vector<GameItem> Items() const;
};
// Asked for, with what it holds: the operator may take it off the list before the answer is here.
struct ClaimedProduct : WebshopProduct {
    KEY("items") std::vector<GameItem> Items;
};
struct CONFIG("Webshop") WebShopConfig {
    KEY("Products") std::vector<ProductConfiguration> Products;
};

// A web-shop product was bought and handed out.
struct EVENT("webShopRewardClaimedEvent") WebShopRewardClaimedEvent {
    REQUIRED std::string ProductId;
    REQUIRED std::string TransactionId;
    REQUIRED std::string Network;
};
// A web-shop product was bought but cannot be handed out because of incompatibility; Info says why.
struct EVENT("webShopInvalidProductEvent") WebShopInvalidProductEvent {
    REQUIRED std::string ProductId;
    REQUIRED std::string TransactionId;
    REQUIRED std::string Network;
    REQUIRED std::string Info;
};

// By this number the shop on the web knows who buys. A tap copies it.
class COMPONENT() REQUIRES(ui::UILabel) WebShopClaimSettingsLabel : public engine::Component {
public:
    std::string PlayerId;
    void Initialize(std::string playerId);
    HANDLER void OnClicked();

private:
    void ShowNumber();
    Routine<> SayCopied();
    Fiber saying;
};

struct WebShopClaimPlayerId : composition::SystemComposer {
    struct Needs {
        backend::DeviceRegistrator& device;
    } needs;
    composition::OnComponent<WebShopClaimSettingsLabel> labels{composition::Timing::Created, [this](auto& label) {
                                                                   auto* known = needs.device.GetDevice();
                                                                   label.Initialize(known ? known->PlayerId : "");
                                                               }};
};

struct WebShop : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        ConfigurationService& configuration;
        GameItemsDistributor& items;
        InventoryService& inventory;
        BoughtItems& bought;
        persistence::UserSettings& settings;
        ILocalStorage& storage;
        store::Store& store;
        Placements& placements;
        FlowStack& flows;
        FullScreenManager& screens;
        composition::ApplicationLifeCycleEvents& life;
        analytics::IAnalytics& analytics;
        views::IViewPresentation& views;
    } needs;
    const ConfigGetter<WebShopConfig> config = needs.configuration.GetConfiguration<WebShopConfig>();

    // What the service has not answered yet.
    const persistence::PlayersList<ClaimedProduct> claimed{needs.settings, needs.storage, "WebShop", "Claimed"};
    bool isWaiting = false;  // something was there when the service was asked last
    backend::BrokenLine line{};
    std::set<std::string> reported;  // products that could not be handed over when they came last
    Fiber asking{FiberBucket::Update};
    On boot{needs.life.BootCompleted, [this] { Ask("OnBootCompleted", 1); }};
    On foreground{needs.life.ApplicationWillEnterForeground, [this] {
                      Ask("OnApplicationWillEnterForeground", 3);  // he may have bought just now
                  }};
    On screen{needs.screens.PreChange.Register([this](ChangeInfo) { return AskAtChange(); })};
    NoBreakPopUp popUp{needs.placements, "WebShopClaim", Turn::Bought, [this](auto& views) { return Claim(views); }};

private:
    home::MainMapState* MapOnScreen() const;  // none while he is elsewhere
    void Ask(const char* when, int times);
    Routine<> AskAtChange();
    Routine<> AskRepeatedly(int times);
    Routine<> ClaimWhereHeIs();
    Routine<> Claim(views::IViewPresentation& views);
    Routine<bool> HandOver(ClaimedProduct claim);  // false: there is no line, or no place on the disk
    Routine<> Deliver(WebshopProduct product, std::vector<GameItem> items);
    std::optional<std::vector<GameItem>> ItemsOf(const std::string& product) const;
    std::string WhyNot(const std::string& product) const;  // empty: it can be handed over
    Routine<backend::Reply<backend::RedeemProductsResult>> Redeem(WebshopProduct product);
};

}  // namespace features::web_shop
