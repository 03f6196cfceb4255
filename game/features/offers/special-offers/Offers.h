#pragma once

// What all offers have in common that come for a while and go again: special offers, and chains of them. The service schedules
// them as features. A kind of offers says what one of them holds and how it looks; all else is done here:
//
//     begins       while the screen is covered, one each time, the most important first
//     comes up     by itself on the map, the one that has waited longest, and then none for some hours; who has closed one
//                  twice on a day is not shown it again that day
//     stays        as a button beside the map, until its time is up or all of it is sold
//     is paid for  a purchase brings all that was promised as plain items, and a note of which offer it was: so it comes
//                  also if the offer is gone by the time at which the store confirms it
//
// SpecialOffers.h is the shorter of the two kinds.

#include "game/backend/UrlCache.h"
#include "game/economy/Shop.h"
#include "game/feature/BoughtItems.h"
#include "game/feature/Day.h"
#include "game/feature/MapButton.h"
#include "game/features/offers/special-offers/OfferReports.h"
#include "game/foundation/Schema.h"
#include "game/home/MapIdle.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/LiveFeature.h"
#include "game/liveops/Placements.h"

namespace features::store {
class Store;
}

namespace features::offers {

// ---- What the service says ----

struct OfferOverviewBase {
    KEY("analyticsId") REQUIRED TITLE("Analytics Id") GRIDCOLUMNS(3) std::string AnalyticsId;
    TITLE("Display Name for Notifications")
    KEY("notificationDisplayName") REQUIRED GRIDCOLUMNS(3) std::string NotificationDisplayName;
    DESCRIPTION("Level required to show this offer. Set to 0 or lower to be ignore and use value in configuration")
    KEY("levelRequired") REQUIRED TITLE("LevelRequired") GRIDCOLUMNS(6) int LevelRequired = 0;
    DESCRIPTION("Priority of this offer over other active offers to be shown first")
    KEY("priority") REQUIRED TITLE("Priority") GRIDCOLUMNS(6) int Priority = 0;
};
struct CONFIG("SpecialOffersConfig") SpecialOffersConfig {
    // Seconds between two that come up by themselves, for each kind.
    DESCRIPTION("The cooldown amount of all other offers that uses the global cooldown system")
    KEY("GlobalCooldown") DEVELOPMENTSTATE(dev) DEVELOPMENTSTATE(prod) int GlobalCooldown = 0;
    DESCRIPTION("Minimum level to show offers.")
    KEY("MinimumLevel") DEVELOPMENTSTATE(dev) DEVELOPMENTSTATE(prod) int MinimumLevel = 0;
    KEY("FeatureNotificationSettings") std::optional<liveops::FeatureNotificationSettings> FeatureNotificationSettings;
};

enum class SpecialOfferTypeEnum { IAP, Coins, Stars, Free };
struct OfferPrice {
    SpecialOfferTypeEnum type = SpecialOfferTypeEnum::IAP;
    std::string product;                           // without the game's own prefix
    std::string coinsOrStars;                      // in digits; nothing is 0
    std::shared_ptr<Purchase> ToPurchase() const;  // none if that is no price
};

// ---- What the player has done ----

struct SpecialOfferInstanceCustomDataBase : FeatureInstanceCustomData {
    KEY("DidShowTimeStamp") int64_t DidShowTimeStamp = 0;  // by the service's clock
    KEY("cd") int ClosedOnDay = 0;                         // without buying
    KEY("ct") int TimesClosed = 0;                         // on that day
    void MergeShown(const SpecialOfferInstanceCustomDataBase& newest);
};
struct SpecialOfferCustomData : FeatureTypeCustomData {
    KEY("gct") int64_t GlobalCooldownTimestamp = 0;  // one of this kind was shown last
    void MergeFromOther(const SpecialOfferCustomData& newest, const SpecialOfferCustomData*) {
        GlobalCooldownTimestamp = std::max(GlobalCooldownTimestamp, newest.GlobalCooldownTimestamp);
    }
};

std::string Joined(std::vector<std::string> problems);           // those that there are, in one line for the log
std::string EndsSoon(const std::string& name, int secondsLeft);  // for a message to a player who is away
// For an upgrade: an entry that had another name before. Where the service has left it out, it stays so.
void CopyRenamed(Json& meta, const char* part, const char* now, const char* before);

// Several offers of a kind may be on. None ends because the schedule no longer has it, and each tells a player who is away
// that it ends soon.
template <class Live>
typename Live::Options SeveralOffers(const std::string& type, int metaVersion, ConfigGetter<SpecialOffersConfig> config,
                                     std::optional<Json> (*upgrade)(Json meta, int fromVersion)) {
    return {.type = type,
            .metaVersion = metaVersion,
            .many = true,
            .removed = Removed::Nothing,
            .moment = Moment::Own,
            .remindAt = [=] { return NotificationTimesOf(config->FeatureNotificationSettings, type); },
            .reminder = [](int left, auto& meta) { return EndsSoon(meta.Overview.NotificationDisplayName, left); },
            .upgrade = upgrade};
}

// ---- The game, as offers need it ----

struct OfferServices : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        levelplay::MainLevelsManager& levels;
        home::MapIdleHandler& map;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
        composition::Prerequisites& prerequisites;
        backend::UrlCachingService& caching;
        InventoryService& inventory;
        VisualInventory& visualInventory;
        GameItemsDistributor& items;
        Shop& shop;
        store::Store& store;
        BoughtItems& bought;
        analytics::IAnalytics& analytics;
        Day& day;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    const ConfigGetter<SpecialOffersConfig> config = needs.configuration.GetConfiguration<SpecialOffersConfig>();
    backend::UrlCacher cacher = needs.caching.Create("prerequisites");
    std::map<std::string, std::unique_ptr<engine::Texture>> pictures;  // by address

    Handle<engine::Texture> Picture(const std::string& address);  // none unless it has been fetched
    // What is wrong with them, for the log; empty: nothing.
    std::string ProblemOf(const std::vector<ItemAmount>& rewards) const;
    std::string ProblemOf(const OfferPrice& price) const;
    std::string TextOf(const OfferPrice& price) const;  // for a button; empty if there is no price
    Event<>& PricesTold() const;                        // by the store, maybe others than before
};

// ---- One kind of offers ----

class Offers : ISupportedGameItems {
public:
    void EndAndBegin();                      // for a moment at which nobody looks
    std::vector<std::string> Shown() const;  // ids of those that the player can see now, the oldest first
    Routine<> Open(std::string id, views::IViewPresentation& views, std::string reason);
    std::string AnalyticsIdOf(const std::string& id) const;
    std::function<bool(const std::string& analyticsId)> IsForPlayer;  // by default each of them is
    // What the player has bought besides the goods, if anything: he is told after he has got these.
    std::function<std::string(const std::string& analyticsId)> AlsoBrings;

protected:
    struct Pictures {
        std::string view, button;  // addresses
    };
    // What one press of a button buys: an offer, or a part of it.
    struct Sale {
        std::string offer, part;
        int index = 0;  // of the part
        OfferPrice price;
        std::vector<ItemAmount> rewards;
        std::string prize;    // that comes along, and is shown in its own way; or empty
        std::string tag;      // for statistics
        bool isLate = false;  // paid while he did something else: the store has shown him the goods
    };
    Offers(OfferServices& services, LiveFeatureBase& live, std::string placement,
           std::string logCategory = "SpecialOffers");

    // The service may say of an offer what can't be read: then there is no overview, and nothing else is asked.
    virtual std::optional<OfferOverviewBase> OverviewOf(const std::string& id) const = 0;
    virtual Pictures PicturesOf(const std::string& id) const = 0;
    virtual std::string ProblemOf(const std::string& id) const = 0;  // what keeps it from the player; empty: nothing
    virtual std::optional<Sale> SaleOf(const std::string& id, const std::string& part) const = 0;
    virtual SpecialOfferInstanceCustomDataBase* DataOf(const std::string& id) const = 0;  // none if it isn't on
    virtual SpecialOfferCustomData& Type() const = 0;
    virtual int Cooldown() const { return services.config->GlobalCooldown; }
    virtual Routine<bool> Show(std::string id, views::IViewPresentation& views) = 0;  // false: closed without buying
    virtual void Begun(const std::string& /*id*/) {}
    virtual bool IsForSale(const Sale& sale) const { return IsOn(sale.offer); }  // else his other phone has bought it
    virtual MapButton::Options ButtonOf(const std::string& id);
    // The goods have come in this frame. True: nothing is left of the offer.
    virtual bool CountSale(const std::string& id, const std::string& part) = 0;
    virtual Routine<> ShowNews() { co_return; }  // before an offer comes up by itself

    bool IsOn(const std::string& id) const { return DataOf(id); }
    void End(const std::string& id, const char* reason);
    // Goes on when its view is closed, since the player may have paid already. Nothing happens while one is under way; who
    // will pay for it later is told so, and does not buy it twice.
    void Sell(Sale sale);
    bool IsSelling() const { return underWay.has_value(); }
    Event<const Sale&> Sold;  // also if it is paid late, while its view is open again
    // He has the goods and will see them come: whoever shows them takes this, and until he lets go of it the counters wait.
    std::shared_ptr<void> notShownYet;

    template <class E> E About(const std::string& id, E event = {}) const {
        FillIn(event, id);
        return event;
    }

    OfferServices& services;
    LiveFeatureBase& live;

private:
    void FillIn(SpecialOfferBasicEvent& event, const std::string& id) const;
    bool IsItemSupported(const GameItem& item) const override { return item.ItemType == live.facts.type; }
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) override;
    GameItem NoteFor(const Sale& sale) const;
    void TakeNote(const std::string& note);
    Routine<> Pay(Sale wanted);

    bool HasReachedLevel(const std::string& id, int ahead = 0) const;
    composition::PrerequisiteList PicturesToFetch(const std::string& id) const;
    composition::PrerequisiteList AllPicturesToFetch() const;
    void BeginToFetch();
    Routine<> FetchPictures();
    std::string WhyNot(const std::string& id) const;
    std::string NextToBegin() const;
    void RefreshButtons();
    void AddButtons();
    void Dress(const std::string& id, ButtonAreaButton& button) const;
    bool HasJustComeUp() const;  // by itself, or since the player asked: none does so again for a while
    std::string DueToComeUp() const;
    Routine<> PopUp(PlacementViewMediator& views);
    template <class E> E About(const Sale& sale) const;

    const std::string logCategory;
    std::map<std::string, std::unique_ptr<MapButton>> buttons;
    std::optional<Sale> underWay;
    bool mayNeedMore = false, hasFetchedInVain = false, hasReturned = false;
    NoBreakPopUp popUp;
    On atMap, returned, listed, begun, changed;
    Fiber selling, fetching;
};

}  // namespace features::offers
