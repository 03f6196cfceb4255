#pragma once

// The stall beside the board: pieces and boosters for coins, and one thing for nothing. Every few hours it has other
// goods; what it has follows from the hour and from what was paid for there, so that closing the game changes nothing.
// Its list comes from the service and may be newer than this game: what can't be given isn't for sale.

#include "game/economy/Shop.h"
#include "game/features/fair/merge-board/MergeEnergy.h"
#include "game/views/Buttons.h"

namespace features::merge_board {

struct BoughtState {
    KEY("id") std::string Id = "-1";
    KEY("qt") int Quantity = 0;
};
struct RECORD("mergeShop") MergeShopPersistableState {
    KEY("bst") std::map<std::string, BoughtState> BoughtDictionary;  // since the goods were changed
    KEY("s") int Seed = 0;
    KEY("so") int SeedOffset = 0;                    // times that the player has paid for other goods
    KEY("toa") bool IsTutorialOfferAllowed = false;  // from then on there is something for nothing
    KEY("pta") bool HasPurchasedTutorialOffer = false;
    KEY("tos") int TutorialOfferSeed = 0;
    KEY("w") std::map<std::string, int> Waiting;  // pieces that were paid for when the fair was over
    void MergeFromOther(const MergeShopPersistableState& newest, const MergeShopPersistableState* last);
};

// What the player gets at the stall first.
class ASSET("MergeBoard/MergeShopSettings") MergeShopSettings : public engine::DataAsset {
public:
    FIELD() std::string tutorialOfferPieceDefinition;
    FIELD() int tutorialOfferPieceQuantity = 1;
};

struct MergeShopOffer {
    MergeShopOfferConfig Config;
    int Bought = 0;
    bool IsSoldOut() const { return Bought >= Config.BuyLimit; }
    std::vector<GameItem> Rewards() const;
    std::shared_ptr<Purchase> MakePurchase() const;
};

class MergeShop final : public ISupportedGameItems {
public:
    static constexpr const char *pieceType = "MergeBoardPiece", *tutorialOffer = "TutorialOffer";
    static constexpr auto refreshItem = "Refresh";  // of that type as well: other goods in the stall
    static constexpr size_t places = 6;             // for single goods; two more for baskets
    static constexpr int mostOfOnePiece = 100;      // each has a place in the chest

    struct Services {
        persistence::UserSettings& settings;
        GameItemsDistributor& items;
        const InventoryService& inventory;
        analytics::IAnalytics& analytics;
        Fair& fair;
        const ConfigGetter<MergeBoardConfig> config;
        std::function<const mergeboard::PieceSet&()> pieces;
        std::function<bool(const Purchase&)> isProduct;  // that money buys
    };
    explicit MergeShop(Services given);

    Event<> NewSeed;
    void RegenerateIfNeeded();
    void ForceRegenerate();                   // it has been paid
    int64_t GetSecondsToNextRefresh() const;  // 0: never
    std::optional<int> RefreshPrice() const;  // none: it is not for sale
    bool CanRefresh() const;                  // not just before the goods change by themselves
    std::vector<MergeShopOffer> GetOffers() const;
    std::vector<MergeShopOffer> GetBaskets() const;  // of each list the one that was bought least
    std::optional<MergeShopOffer> OfferAt(int place) const;
    MergeShopOffer WithCount(MergeShopOfferConfig offer) const;  // as often as it has been bought by now
    int Seed() const { return state->Seed; }
    void AllowFreebies();
    bool IsLastDay() const;  // of the fair

    // Counted together with the goods, in the frame in which they are paid.
    static std::string TagOf(const MergeShopOffer& offer) { return "MergeShop_" + offer.Config.OfferId; }
    bool IsItemSupported(const GameItem& item) const override { return item.ItemType == pieceType; }
    void GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto& info) override;
    void GiveWaiting();                                         // where a fair begins
    void RegisterBought(const std::string& offerId, int seed);  // of the goods among which it was

private:
    int MakeSeed() const;
    std::vector<MergeShopOffer> Shuffled(const std::vector<MergeShopOfferConfig>& list) const;
    bool IsForSale(const MergeShopOfferConfig& offer) const;
    bool CanBeGiven(const MergeShopOfferConfig& offer) const;

    const Services needs;
    const persistence::Saved<MergeShopPersistableState> state{needs.settings};
    mutable std::set<std::string> leftOut;  // and told: once is enough
};

template <class T> std::vector<T> ShuffleWithSeed(std::vector<T> list, int seed) {
    mergeboard::BoardRandom random(seed);
    for (int n = static_cast<int>(list.size()); n > 1;) {
        const int k = random.Range(0, n--);
        std::swap(list[static_cast<size_t>(k)], list[static_cast<size_t>(n)]);
    }
    return list;
}

class COMPONENT() MergeShopView : public views::UIView {
public:
    FIELD() std::vector<Handle<Object>> places;
    FIELD() std::vector<Handle<Object>> baskets;
    FIELD() Handle<ui::UILabel> timer;
    FIELD() Handle<views::AnimatedButton> refresh;
    FIELD() Handle<Object> film;     // for the same
    FIELD() Handle<Object> lastDay;  // says what becomes of what he buys
    FIELD() std::string shopRefreshedSoundId = "Shuffle";
    FIELD() std::string itemOutOfStockSoundId = "Denied";
    Event<int> BuyClicked;  // the offer's place
    BUTTON(Refresh) Event<> RefreshClicked;
    HANDLER void Buy(ui::UIEvent event) { BuyClicked.Raise(event.id); }
    struct Wares {
        const MergeShop& shop;
        const mergeboard::PieceSet& pieces;
        const InventoryService& inventory;
        const IShop& store;  // knows what costs money
    };
    void Show(const Wares& wares);
    void ShowTime(const MergeShop& shop);
    Vec3 ItemPosition(int place, size_t item) const;

private:
    bool canRefresh = true;  // as its buttons say
    int shownSeed = 0;
};

// Energy for coins, for a film, or for playing.
class COMPONENT() MergeEnergyShopView : public views::UIView {
public:
    FIELD() Handle<views::AnimatedButton> film;
    FIELD() Handle<ui::UILabel> amountLabel;
    FIELD() Handle<views::AnimatedButton> buy;
    BUTTON(Purchase) Event<> OnPurchaseClicked;
    BUTTON(Play) Event<> OnPlayClicked;
};

// How often energy was bought today: it gets dearer.
class MergeEnergyShopProgress {
public:
    MergeEnergyShopProgress(Fair& fair, ConfigGetter<MergeBoardConfig> config) : fair(fair), config(config) {}
    std::optional<OfferPerShopProgress> GetOffer() const;  // none if nothing is for sale
    void IncrementProgress() const;
    int EnergyForFilm() const;
    void CountFilm() const;

private:
    int GetProgress() const;
    Fair& fair;
    const ConfigGetter<MergeBoardConfig> config;
};

}  // namespace features::merge_board
