#pragma once

// Sells one thing just where it is missing: out of moves, to a player who has too few coins to go on. Which one, says the
// configuration; whoever buys the refill plays on at once. The button that takes coins stays beside it, since it leads to
// the shop. Any other view can have a QuickShopWidget with a location of its own.

#include "game/economy/Inventory.h"
#include "game/economy/RewardGrid.h"
#include "game/economy/Shop.h"
#include "game/feature/BoughtItems.h"
#include "game/features/shop/store/Store.h"
#include "game/levelplay/LevelAttempts.h"
#include "game/levelplay/MainLevels.h"
#include "game/ui/Names.h"
#include "game/views/Buttons.h"
#include "game/views/ContentAreas.h"

namespace features::ads {
class PendingGifts;
}
namespace features::shop {
class ShopScreen;
}
namespace levelplay {
class LeaveLevelViews;
class OutOfMovesView;
}  // namespace levelplay

namespace features::quick_shop {

struct REQUIREALL QuickShopLocationConfig {
    DESCRIPTION("Location where is shown (e.g.: OutOfMoves)")
    KEY("Location") std::string Location;
    DESCRIPTION("Shop Item Identifier")
    KEY("ShopItemIdentifier") std::string ShopItemIdentifier;
    DESCRIPTION("Enable/disable location")
    KEY("Enabled") bool Enabled = false;
};
struct CONFIG("QuickShopConfig") REQUIREALL QuickShopConfig {
    DESCRIPTION("Locations in game where the quick shop is shown")
    KEY("QuickShopLocationConfigs") std::vector<QuickShopLocationConfig> QuickShopLocationConfigs;
};

struct EVENT() QuickShopBasicEvent : analytics::BasicEvent {
    std::string Location, ShopItemIdentifier;
    std::optional<std::string> IAPIdentifier;
    std::string Rewards;  // 500xCoin,3600xUnlimitedLives
};
struct EVENT("quickShopShown") QuickShopShownEvent : QuickShopBasicEvent {};
struct EVENT("quickShopBuyStarted") QuickShopBuyStartedEvent : QuickShopBasicEvent {};
struct EVENT("quickShopBuyPurchased") QuickShopBuyPurchasedEvent : QuickShopBasicEvent {};

class COMPONENT() QuickShopWidget : public engine::Component {
public:
    FIELD() std::string location = "OutOfMoves";  // one of the settings' places
    FIELD() Handle<RewardGrid> rewards;
    FIELD() Handle<views::AnimatedButton> buyButton;
    FIELD(0) Handle<ui::UILabel> words;  // what the thing says of itself
    FIELD(0) Handle<ui::UISprite> picture;
    BUTTON(OnBuyPressed) Event<> OnPurchaseButtonClicked;
    On clicked, priced, gained;  // for what it sells
};

struct QuickShop : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        Shop& shop;
        store::Store& store;
        store::ArrivedPurchases& late;
        shop::ShopScreen& screen;
        ShopCatalog& catalog;
        InventoryService& inventory;
        BoughtItems& bought;
        ads::PendingGifts& pending;
        levelplay::LeaveLevelViews& leaveViews;
        levelplay::MovesFromFails& moves;
        levelplay::MainLevelsManager& levels;
        views::ContentAreas& areas;
        views::IViewPresentation& views;
        analytics::IAnalytics& analytics;
    } needs;
    static constexpr auto OutOfMoves = "OutOfMoves", QuickRefill = "ShopItemQuickRefill";
    const ConfigGetter<QuickShopConfig> config = needs.configuration.GetConfiguration<QuickShopConfig>();

    composition::Step offers{[this] {
        needs.areas.Offer("OutOfMovesView",
                          {.id = "QuickShop", .look = "OutOfMoves/OutOfMovesQuickShopWidget", .isThere = [this] {
                               return !IsNewPlayer() && !HasEnoughCoins() && OfferAt(OutOfMoves);
                           }});
    }};
    composition::OnComponent<QuickShopWidget> created{composition::Timing::Created,
                                                      [this](auto& widget) { Fill(widget); }};
    struct Offer {
        std::string location;
        CatalogItem item;
        bool PlaysOn() const { return location == OutOfMoves && item.Identifier == QuickRefill; }
    };
    Fiber purchase{FiberBucket::Update};  // one at a time

    // What he has paid for may come while he is in the level. Nowhere else does he need it more, so he is told there.
    Handle<levelplay::OutOfMovesView> outOfMoves;
    composition::OnComponent<levelplay::OutOfMovesView> asked = WhenOutOfMoves();
    On arrived{needs.store.Arrived, [this] { TellOfArrived(); }};

    const CatalogItem* OfferAt(const std::string& location) const;  // none: nothing is sold there
    bool IsNewPlayer() const { return needs.levels.GetFarthestUnlockedHumanNumber() < 10; }  // who is to win first
    bool HasEnoughCoins() const;                                                             // to go on with the level

private:
    void Fill(QuickShopWidget& widget);
    void ShowPrice(QuickShopWidget& widget, const CatalogItem& item) const;
    Routine<> Buy(Offer offer);
    composition::OnComponent<levelplay::OutOfMovesView> WhenOutOfMoves();
    void TellOfArrived();
    Routine<> ShowArrived();
    bool IsAsked() const;
    void PlayOn();  // with the moves that he has paid, if he is still asked
    template <class E> void Tell(const Offer& offer, E event) const;
};

}  // namespace features::quick_shop
