#pragma once

// What the player sees of a season, and which screen leads to which:
//
//     co_await screens.Visit(views);        // all that the season has to tell, such as a ticket that has come; then the season

#include "game/accounts/Profile.h"
#include "game/economy/Shop.h"
#include "game/feature/BoughtItems.h"
#include "game/feature/SkinnedBundle.h"
#include "game/features/season/pass/DoubleTokens.h"
#include "game/features/season/pass/SeasonReports.h"
#include "game/features/season/pass/SeasonViews.h"
#include "game/performance/DeviceTier.h"

namespace accounts {
class Account;
}
namespace features::profile {
struct Profile;
}
namespace features::store {
class Store;
}

namespace features::season {

// What he has seen of his progress, on this phone.
struct SeasonPassMainViewProgressData {
    KEY("lastSeenPoints") int LastSeenPoints = 0;
    KEY("hasSeenPremiumAnimation") bool HasSeenPremiumAnimation = false;
    KEY("seasonId") std::string SeasonId;
};
struct SeasonPassPendingPurchaseData {
    KEY("hasPendingSeasonPassTicket") bool HasPendingSeasonPassTicket = false;  // it has come, and he was not told
    KEY("livesBefore") int LivesBefore = 0;   // the most that he could have until then
    KEY("isForNext") bool IsForNext = false;  // it is for the next season, and he was not told
};

class SeasonScreens {
public:
    struct Services {
        SeasonPass& season;
        const DoubleTokens& doubleTokens;
        SkinnedBundle& assets;
        IShop& shop;
        store::Store& store;
        InventoryService& inventory;
        Prizes& prizes;
        const BoughtItems& bought;
        const LivesManager& lives;
        accounts::Account& account;
        profile::Profile& profile;
        views::IViewPresentation& views;
        foundation::ILocalStorage& storage;
        const SeasonReports& reports;
        performance::DeviceTier& tier;
    };
    explicit SeasonScreens(Services services);

    Routine<> Visit(views::IViewPresentation& views);
    // Until the ticket is there, or not wanted. Statistics tell where he was asked.
    Routine<> OfferTicket(views::IViewPresentation& views, std::string where = "Main", bool isReminder = false);
    Routine<> ShowIntro(views::IViewPresentation& views);
    Routine<> ShowDoubleTokens(views::IViewPresentation& views);
    Routine<> ShowTicket();  // has come
    Routine<> ShowEnded(views::IViewPresentation& views);
    Routine<> TellOfEnd(views::IViewPresentation& views);  // the same, and what a ticket is for that came too late

    std::string Price(const std::string& product) const;
    bool IsKnownToStore(const std::string& product) const { return Price(product) != "-"; }
    // Of a ticket, begun in this run, also if he has thought better of it.
    int CountPurchases() const { return purchases; }
    int SeenPoints() const { return Seen().LastSeenPoints; }
    // Whoever has got one and closed the game may be back in the next season, which has its own.
    bool HasNewTicket() const { return season.HasTicket() && ticket.Load().HasPendingSeasonPassTicket; }
    bool HasLocksToOpen() const { return season.HasTicket() && !Seen().HasSeenPremiumAnimation; }

private:
    Routine<> ShowSeason(views::IViewPresentation& views);
    Routine<> PlayOpening(Handle<SeasonPassMainView> view);
    Routine<> PlayTicket(Handle<SeasonPassMainView> view);
    Routine<> OpenLocks(Handle<SeasonPassMainView> view);
    Routine<> PlayProgress(Handle<SeasonPassMainView> view);
    Routine<> OpenStage(Handle<SeasonPassMainView> view, int stage);
    Routine<> TellWhatIsOver(Handle<SeasonPassMainView> view);  // gifts that he was too late for
    Routine<> Claim(Handle<SeasonPassMainView> view, Side side, int stage);
    Routine<> ClaimAll(Handle<SeasonPassMainView> view);
    Routine<> OpenChest(Handle<SeasonPassMainView> view, Side side, int stage);
    Routine<> Show(RewardGiver::Granted granted, Vec3 place, Handle<SeasonPassMainView> view = {},
                   std::function<Routine<>()> open = {});  // what it lies in
    void Explain(SeasonPassMainView& view, Side side, int stage);
    void ReportWords(Side side, int stage) const;
    Routine<> Buy(bool withStages, std::string where);
    using Filler = std::function<void(SeasonPassPopUp&)>;
    Routine<> Tell(views::IViewPresentation& views, std::string look, Filler fill = {});
    Routine<> ExplainTimer(Side side, int stage);
    Routine<> ShowInfo() { return Tell(services.views, "Screens/SeasonPassInfoView"); }

    void Fill(SeasonPassMainView& view) const;
    void FillPrize(SeasonPassMainView& view) const;
    void ShowWhatWaits(SeasonPassMainView& view) const;
    void ShowOwner(SeasonPassMainView& view) const;  // of the ticket
    void ShowTaken(SeasonPassMainView& view) const;
    void Fill(RewardGrid& grid, std::vector<ItemAmount> gifts) const;
    CardServices ForCards() const { return {services.inventory, services.prizes, IsWeak()}; }
    bool IsWeak() const { return services.tier.GetTier().CurrentTier == performance::TierType::Low; }
    PrizeMoves Moves() const { return IsWeak() ? PrizeMoves::Still : PrizeMoves::Idle; }
    void Fill(SeasonPassPopUp& view) const;
    void Fill(SeasonPassTickets& tickets) const;
    void FillContent(SeasonPassBuyPassView& view) const;
    CardState StateOf(Side side, int stage) const;
    SeasonPassMainViewProgressData Seen() const;  // of this season
    template <class Change> void See(Change change);

    const Services services;
    SeasonPass& season;
    const persistence::DeviceRecord<SeasonPassMainViewProgressData> seen;
    const persistence::DeviceRecord<SeasonPassPendingPurchaseData> ticket;
    Fiber purchase{FiberBucket::Update}, info{FiberBucket::Update};
    On ticketGiven, ticketKept, ticketBought;
    std::string askedAt = "Main";   // where he was when he bought the latest one
    std::weak_ptr<void> unpacking;  // who has the screen for several things that he has taken, or for an animal
    int purchases = 0;
};

}  // namespace features::season
