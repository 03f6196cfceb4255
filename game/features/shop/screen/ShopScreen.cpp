/*
 * Runs a visit to the shop and sells what the configuration and other features put on its pages.
 * Push puts a flow on the stack, which waits for prices, rebuilds the configured items and shows a
 * page of ids that Find turns into items. A click starts the item's RunPurchase; configured slots
 * and the free gift then go through Buy, which leaves in `latest` what their animation shows
 * afterwards. Where the free gift stands is saved as an index into the configured list, and a
 * named timer holds back the next one.
 */
#include "game/features/shop/screen/ShopScreen.h"

#include "engine/base/Collections.h"
#include "game/analytics/Analytics.h"
#include "game/economy/Inventory.h"
#include "game/feature/RewardTrack.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/home/HomeScreen.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/views/SharedViews.h"

namespace features::shop {

constexpr auto freebieTimer = "FreebieCooldown";

// The subscription lasts as long as the screen, not just for a visit: settings that come from
// another phone may bring gifts to take back at any time.
ShopScreen::ShopScreen(Services services)
    : services(services),
      config(services.configuration.GetConfiguration<ShopViewConfig>()),
      freebie(services.settings),
      synced(services.settings.SettingsSynced, [this] { TakeBackWhatWasTakenTwice(); }) {}

// ---- A visit ----

// From the button to the last purchase that was begun there.
struct ShopScreen::ShopViewClientFlow : IFlow {
    ShopViewClientFlow(ShopScreen& shop, int coinsNeeded) : shop(shop), coinsNeeded(coinsNeeded) {}

    Routine<> Run() override {
        if (!shop.services.assets.AreAssetsReady()) {
            co_await views::Tell(shop.services.views, L::Get("Oh no!"),
                                 L::Get("The shop can't be reached. Please try again later."));
            co_return;
        }
        co_await WaitForPrices();
        // Has to come before the first Show, which finds items by id and would miss those of the
        // configuration.
        shop.AddConfigured();
        shop.BeginFreebiesAnewIfShorter();
        auto& made = shop.services.assets.Create<ShopView>("ShopView/HollowmereShopView");
        view = &made;
        shop.ViewCreated.Raise(made);
        // Clicks and arrived purchases share one fiber, so only one of them runs at a time. A
        // click during a purchase is dropped, not queued.
        On buys{made.BuyClicked, [this](const std::string& id) {
                    if (purchase.IsTerminated()) purchase.Start(Buy(id));
                }};
        On arrives{shop.services.store.Arrived, [this] {
                       if (purchase.IsTerminated()) purchase.Start(ShowArrived());
                   }};
        On closes{made.CloseClicked, [this] {
                      Close();
                      shop.services.analytics.LogEvent(ShopViewClosedEvent{});
                  }};
        On expands{made.ExpandClicked, [this] {
                       shop.services.analytics.LogEvent(ShopViewExpandButtonClickedEvent{});
                       Show(true);
                   }};
        On collapses{made.CollapseClicked, [this] { Show(false); }};
        // These events can still come after the page was closed, because the flow lives on until
        // its last purchase is done. Hence the look at the view first.
        const auto showAnew = [this] {
            if (view && !view->IsClosing()) Show(isComplete);
        };
        On priced{shop.services.store.products.StoreProductsUpdated, showAnew};
        On changes{shop.RewardsChanged, showAnew};
        Show(false);
        const auto state = shop.services.views.ShowView(made);
        purchase.Start(ShowArrived());  // during a level
        // The fiber belongs to this flow and uses its members, so the flow must not end with the
        // view while a purchase is still running.
        co_await state->WaitForClose();
        while (!purchase.IsTerminated()) co_await Frame{};
    }

    // Only for a moment: the day's gift needs none.
    Routine<> WaitForPrices() {
        constexpr float patience = 4;
        auto& store = shop.services.store;
        // With prices at hand or no store to ask, waiting would change nothing, so the page opens
        // at once and without a spinner.
        if (store.products.HasStoreReadyProducts() || !store.IsReachable()) co_return;
        views::SpinnerViewController spinner(shop.services.views);
        spinner.ShowView(L::Get("Please wait..."));
        // The page opens whatever comes of this. Prices that arrive later are drawn by the handler
        // of StoreProductsUpdated.
        co_await store.UpdateStoreProducts(patience);
        co_await Wait{1};  // nobody can read what flashes up
    }

    void Show(bool complete) {
        // Remembered so that new prices or rewards redraw the page he is looking at and don't fold
        // it up again.
        isComplete = complete;
        view->Show(shop.PageOf(complete), [this](const std::string& id) {
            auto* item = shop.Find(id);
            return item ? item->Create() : nullptr;
        });
    }

    Routine<> Buy(std::string id) {
        co_await BuyOne(std::move(id));
        co_await ShowArrived();
    }
    Routine<> BuyOne(std::string id) {
        shop.services.visualInventory.PauseUpdates();  // what he buys flies to its counter first
        // Runs on every way out, also after a failed purchase; otherwise the counters would stay
        // paused.
        OnExit resume{[this] { shop.services.visualInventory.UnpauseUpdates(); }};
        // A copy, because Find points into a vector, and that may move its items if a feature
        // registers another one while the purchase is awaited.
        const ShopItem item = *shop.Find(id);
        const auto result = co_await item.RunPurchase();
        // Asked before success is looked at, since shouldCloseShop counts for a failed purchase,
        // too. The page is told to close before the rewards fly.
        if (ShouldClose(result)) Close();
        if (!result.success) co_return;
        shop.ItemPurchased.Raise(result);
        co_await item.AnimateRewards();
    }
    // Paid later, but while he is still here.
    Routine<> ShowArrived() {
        auto& services = shop.services;
        if (services.store.records.Completed().empty() || !view || view->IsClosing()) co_return;
        co_await services.late.Show(services.views);
        // Only the coins decide here: there is no single result that the rules in `closing` could
        // be asked about.
        if (HasEnough()) Close();
    }
    // 0 means that nobody is short of anything, so coins never close such a visit. With 100 needed
    // and 80 owned, a pack of 50 makes 130 and closes it.
    bool HasEnough() const { return coinsNeeded > 0 && shop.services.inventory.Coins() >= coinsNeeded; }
    // The order matters: a wish to close wins over all, then a failure keeps the shop open. A
    // successful result must carry its purchase, since the rules in `closing` are given a
    // reference to it.
    bool ShouldClose(const ShopViewPurchaseResults& result) const {
        if (result.shouldCloseShop) return true;
        if (!result.success) return false;
        if (HasEnough()) return true;
        return std::ranges::any_of(shop.closing, [&](auto& should) { return should(*result.purchase); });
    }
    void Close() {
        // The button, a purchase and an arrived one may all end up here; whoever comes second does
        // nothing.
        if (view && !view->IsClosing()) view->Close();
    }

    ShopScreen& shop;
    const int coinsNeeded;
    Handle<ShopView> view;
    bool isComplete = false;  // what the page shows
    Fiber purchase;
};

bool ShopScreen::IsOpen() const { return services.flows.IsFlowInStack<ShopViewClientFlow>(); }

bool ShopScreen::IsMapOnScreen() const {
    return std::dynamic_pointer_cast<home::MainMapState>(services.screens.Top()) != nullptr;
}

void ShopScreen::Push(int coinsNeeded) {
    // While the shop is open a second request is dropped together with its coinsNeeded: the visit
    // keeps the sum it began with.
    if (!IsOpen()) services.flows.Push(std::make_shared<ShopViewClientFlow>(*this, coinsNeeded));
}

Routine<> ShopScreen::PushAndWait(int coinsNeeded) {
    // Returns at once if the shop is open already, without waiting for that visit to end.
    if (!IsOpen()) co_await services.flows.PushAndWait(std::make_shared<ShopViewClientFlow>(*this, coinsNeeded));
}

// ---- What is shown ----

const ShopSegment* ShopScreen::Segment() const {
    const int days = config->ShopSegmentationConfig.DaysThreshold;
    return config->SegmentOf(services.purchases.GetMaxTransactionInDays(days));
}

ShopView::Page ShopScreen::PageOf(bool isComplete) const {
    const auto choose = [this](const SlotsToShow& slots, bool areBig) {
        return Choose(slots, [&](const std::string& id) {
            auto* item = Find(id);
            // An id that nobody has registered, or whose item is of the other size, is passed over
            // like an invisible one, so the configuration may name items that this game doesn't
            // have.
            return item && item->isBig == areBig && item->ShouldBeVisible();
        });
    };
    const auto& page = config->Page(Segment(), isComplete);
    return {choose(page.BigSlotsToShow, true), choose(page.SmallSlotsToShow, false), !isComplete};
}

void ShopScreen::RegisterItem(ShopItem item) {
    // Two features with one id are a mistake in the program and stop it here, whereas a double id
    // from the configuration is only logged in AddConfigured.
    if (Contains(others, item.Id, &ShopItem::Id))
        throw std::invalid_argument(fmt::format("ShopItemProvider with id {} already registered", item.Id));
    others.push_back(std::move(item));
}

const ShopItem* ShopScreen::Find(const std::string& id) const {
    // Features come first, so their item wins over a configured one. The pointer holds only until
    // its list grows or is cleared.
    for (auto* list : {&others, &configured}) {
        const auto found = std::ranges::find(*list, id, &ShopItem::Id);
        if (found != list->end()) return &*found;
    }
    return nullptr;
}

// Else in a way that only later versions know.
static bool CanBePaid(const PurchasableSlot& slot) { return slot.Purchase != nullptr; }

// Built anew for each visit, so that it follows the present configuration. Items of features stay
// as they are.
void ShopScreen::AddConfigured() {
    configured.clear();
    const auto add = [this](ShopItem item) {
        // Find looks through both lists, so a slot that repeats an earlier id, even a feature's,
        // is left out and the rest is still sold.
        if (Find(item.Id)) return Log::Error("Shop", "ShopItemProvider with id {} already registered", item.Id);
        configured.push_back(std::move(item));
    };
    const auto& slots = config->ShopSlots;  // kept while anybody may read it
    for (auto& slot : slots.BigSlots.BundleSlots.Bundles)
        if (CanBePaid(slot)) add(ItemOf(slot, [this, &slot] { return CreateBundle(slot); }, true));
    for (auto& slot : slots.SmallSlots.CoinPackSlots)
        if (CanBePaid(slot)) add(ItemOf(slot, [this, &slot] { return CreateCoinPack(slot); }, false));
    add(FreeReward());
}

ShopItem ShopScreen::ItemOf(const PurchasableSlot& slot, std::function<ShopViewItem*()> create, bool isBig) {
    // What is paid for includes the slot's extras. The modifiers are applied only in RunPurchase,
    // so those that are active at the click count, not those from the beginning of the visit.
    auto bought = slot.Purchase->With(slot.AllRewards());
    return {.Id = slot.Id,
            .Create = std::move(create),
            .ShouldBeVisible = [this, bought] { return services.shop.IsOffered(*bought); },
            .RunPurchase = [this, bought] { return Buy(bought->With(Modify(bought->Rewards))); },
            .AnimateRewards = [this] { return services.bought.Show(latest); },
            .isBig = isBig};
}

// Only `items` goes through the modifiers; `usualCoins` stays as configured. If a modifier doubles
// 100 coins, the item gets 200 and, beside it, the usual 100.
PurchasableShopViewItem::Content ShopScreen::ContentOf(const PurchasableSlot& slot) const {
    return {.price = services.shop.GetPriceWithSign(*slot.Purchase),
            .items = Modify(slot.Purchase->Rewards),
            .extras = slot.ExtraRewards,
            .usualCoins = slot.Purchase->Amount(InventoryItem::Coin)};
}

ShopViewItem* ShopScreen::CreateBundle(const BundlePurchasableSlot& slot) const {
    // Both arrays are indexed by the number of an enum value: their order must follow the enums,
    // and a new value needs an entry here.
    static constexpr const char* titles[] = {"Special Pack", "Master Pack", "Super Pack",
                                             "Premium Pack", "Deluxe Pack", "Mega Pack"};
    static constexpr const char* looks[] = {"BundleShopViewItem", "GoldBundleShopViewItem", "PurpleBundleShopViewItem"};
    const auto look = config->LookOf(slot.Id, Segment());
    auto content = ContentOf(slot);
    content.image = static_cast<int>(slot.TopImage);
    content.title = L::Get(titles[static_cast<int>(slot.Title)]);
    content.isMostPopular = look.BadgeType == ItemTag::MostPopular;
    content.isBestValue = look.BadgeType == ItemTag::BestValue;
    auto& item = services.assets.Create<PurchasableShopViewItem>(
        fmt::format("ShopView/{}", looks[static_cast<int>(look.Frame)]));
    item.Initialize(services.inventory, content);
    return &item;
}

ShopViewItem* ShopScreen::CreateCoinPack(const CoinPackPurchasableSlot& slot) const {
    auto content = ContentOf(slot);
    content.image = static_cast<int>(slot.CoinStackImage);
    content.bonus = BonusOf(slot);
    auto& item = services.assets.Create<PurchasableShopViewItem>("ShopView/CoinPackShopViewItem");
    item.Initialize(services.inventory, content);
    return &item;
}

// How many more coins one gets for the same money than with the first pack.
std::string ShopScreen::BonusOf(const CoinPackPurchasableSlot& slot) const {
    // Coins for one unit of money, without extras or modifiers. A price of 0 gives 0 instead of a
    // division by zero, and if that is the first pack, no bonus is shown at all.
    const auto coinsFor = [this](const Purchase& purchase) {
        const float price = services.shop.GetPrice(purchase);
        return price > 0 ? static_cast<float>(purchase.Amount(InventoryItem::Coin)) / price : 0;
    };
    const auto& packs = config->ShopSlots.SmallSlots.CoinPackSlots;  // they may have changed since he came
    const auto first = std::ranges::find_if(packs, CanBePaid);
    const float usual = first == packs.end() ? 0 : coinsFor(*first->Purchase);
    constexpr float inexact = 0.01f;  // 30% comes out as 29.99999
    // If the first pack gives 100 coins for 1 and this one 650 for 5, that is 130 / 100 - 1, so
    // 30%. The cast cuts off decimals, hence the small addition before it.
    const int percent = usual > 0 ? static_cast<int>((coinsFor(*slot.Purchase) / usual - 1) * 100 + inexact) : 0;
    // Below 5% nothing is shown, which also covers the first pack itself (0%) and packs that give
    // less for the money.
    return percent >= 5 ? fmt::format("+{}%", percent) : "";
}

// ---- Buying ----

std::vector<GameItem> ShopScreen::Modify(std::vector<GameItem> rewards) const {
    // All are asked about the original rewards before any is applied, so none can switch another
    // on or off. They then work on each other's results in the order of registration: doubling and
    // then adding 10 makes 210 of 100, the other way round 220.
    std::vector<const PurchaseRewardsModifier*> active;
    for (auto& modifier : modifiers)
        if (modifier.ShouldModifyRewards(rewards)) active.push_back(&modifier);
    for (auto* modifier : active) rewards = modifier->Modify(std::move(rewards));
    return rewards;
}

static int CoinsIn(const std::vector<GameItem>& items) {
    return ItemAmount::GetAmount(BoughtItems::InInventory(items), InventoryItem::Coin);
}

bool ShopScreen::HasExtraCoins(const store::SerializablePurchase& bought) const {
    const auto hasFewer = [&](const PurchasableSlot& slot) {
        const auto* money = dynamic_cast<const IAPPurchase*>(slot.Purchase.get());
        // Any slot that sells the same product for fewer coins is enough. If it is configured with
        // 100, a purchase holding 200 has extra coins and one holding 100 has not; a product that
        // no slot sells any more gives false.
        return money && store::InAppProductCorvaneInfo::FullIdentifier(money->IAPIdentifier) == bought.IapIdentifier &&
               CoinsIn(slot.AllRewards()) < CoinsIn(bought.GameItems);
    };
    const auto& slots = config->ShopSlots;
    return std::ranges::any_of(slots.BigSlots.BundleSlots.Bundles, hasFewer) ||
           std::ranges::any_of(slots.SmallSlots.CoinPackSlots, hasFewer);
}

Routine<ShopViewPurchaseResults> ShopScreen::Buy(std::shared_ptr<Purchase> purchase) {
    // Settled before the purchase can change the inventory, and written to both places, so that
    // the animation shows just what the purchase holds.
    latest = purchase->Rewards = BoughtItems::GivenFor(purchase->Rewards, services.inventory);
    const auto result = co_await services.shop.Purchase(purchase, "Shop");
    co_return ShopViewPurchaseResults{.success = result.Success, .purchase = purchase};
}

// ---- The free gift ----

// After the last one, or where the list has become shorter, it begins again.
static int PlaceIn(const std::vector<ItemAmount>& all, int index) { return index < std::ssize(all) ? index : 0; }

// For good, also if the list grows again.
void ShopScreen::BeginFreebiesAnewIfShorter() {
    const auto& all = config->ShopSlots.SmallSlots.FreeRewards.Freebies;
    // An index of 4 in a list of three becomes 0. An empty list leaves the index alone, so he goes
    // on from there when gifts return.
    if (all.empty() || freebie->FreebieIndex < std::ssize(all)) return;
    freebie->FreebieIndex = 0;
    freebie.Save();
}

// None: there is nothing that this game can give.
std::optional<int> ShopScreen::PlaceOfNextFreebie() const {
    auto& slot = config->ShopSlots.SmallSlots.FreeRewards;
    if (slot.Id != FreeRewardsSlot::FixedId) return std::nullopt;
    int place = PlaceIn(slot.Freebies, freebie->FreebieIndex);
    // Goes round the list once at most and skips what the inventory can't give: from index 2 of
    // three it tries 2, 0, 1. An empty list ends at once without a place.
    for (size_t i = 0; i < slot.Freebies.size(); ++i, place = PlaceIn(slot.Freebies, place + 1)) {
        if (services.inventory.CanGive(slot.Freebies[static_cast<size_t>(place)])) return place;
    }
    return std::nullopt;
}

ItemAmount ShopScreen::NextFreebie() const {
    const auto place = PlaceOfNextFreebie();
    return place ? config->ShopSlots.SmallSlots.FreeRewards.Freebies[static_cast<size_t>(*place)] : ItemAmount();
}

void ShopScreen::TakeBackWhatWasTakenTwice() {
    const auto& all = config->ShopSlots.SmallSlots.FreeRewards.Freebies;
    if (all.empty() || freebie->TakenTwice.empty()) return;
    // The list is emptied as it is read, so each entry is taken back once. Merging counts indexes
    // upwards without regard to the end, so they are wrapped here: 3 in a list of three means the
    // first gift.
    for (const int index : std::exchange(freebie->TakenTwice, {}))
        TakeBack(services.inventory, {all[static_cast<size_t>(index) % all.size()]}, "Shop");
    freebie.Save();
}

int ShopScreen::SecondsToFreebie() const {
    const auto timer = services.timers.GetTimer(freebieTimer);
    // Without a timer nothing holds the gift back, as before the very first one.
    return timer ? timer->GetTimeLeftInSeconds() : 0;
}

// The map asks this without a visit, so it can't rely on the items of a page. The cooldown must be
// over, a gift must be there to give, and the short or the complete page must have a place for it.
bool ShopScreen::HasFreeReward() const {
    if (SecondsToFreebie() > 0 || !PlaceOfNextFreebie()) return false;
    const auto& packs = config->ShopSlots.SmallSlots.CoinPackSlots;
    // As PageOf chooses, but by the settings of now: `configured` is of the latest visit, if there was one.
    const auto takesPlace = [&](const std::string& id) {
        const auto pack = std::ranges::find(packs, id, &CoinPackPurchasableSlot::Id);
        if (pack != packs.end())
            return CanBePaid(*pack) && services.shop.IsOffered(*pack->Purchase->With(pack->AllRewards()));
        const auto other = std::ranges::find(others, id, &ShopItem::Id);
        // The gift counts as visible here because its place was checked above. Big items are
        // refused, as in PageOf.
        return id == FreeRewardsSlot::FixedId || (other != others.end() && !other->isBig && other->ShouldBeVisible());
    };
    return std::ranges::any_of(std::array{false, true}, [&](bool isComplete) {
        const auto& small = config->Page(Segment(), isComplete).SmallSlotsToShow;
        return Contains(Choose(small, takesPlace), FreeRewardsSlot::FixedId);
    });
}

ShopItem ShopScreen::FreeReward() {
    return {.Id = FreeRewardsSlot::FixedId,
            .Create = [this]() -> ShopViewItem* {
                auto& item = services.assets.Create<FreeRewardShopViewItem>("ShopView/FreeRewardShopViewItem");
                // Given as functions rather than values, so the item can ask again while it is on
                // screen. During the cooldown it stays visible, and BuyFreebie turns the click
                // down.
                item.Next = [this] { return NextFreebie(); };
                item.SecondsLeft = [this] { return SecondsToFreebie(); };
                item.Initialize(services.inventory);
                return &item;
            },
            .ShouldBeVisible = [this] { return PlaceOfNextFreebie().has_value(); },
            .RunPurchase = [this] { return BuyFreebie(); },
            .AnimateRewards = [this] { return services.bought.Show(latest); }};
}

Routine<ShopViewPurchaseResults> ShopScreen::BuyFreebie() {
    const auto& slot = config->ShopSlots.SmallSlots.FreeRewards;
    const auto place = PlaceOfNextFreebie();
    if (SecondsToFreebie() > 0 || !place) co_return ShopViewPurchaseResults{};
    // Must be read before the index moves on, or he would get the gift after the one he was shown.
    const ItemAmount gift = NextFreebie();
    // Written in the frame in which he gets it.
    freebie->FreebieIndex = PlaceIn(slot.Freebies, *place + 1);
    // Merging two phones relies on this count: if both went from 3 to 4 since the last sync,
    // min(4, 4) - 3 = 1 gift was taken twice.
    ++freebie->Taken;
    freebie.Save();
    // Started before Buy is awaited, so that another attempt in the meantime already finds the
    // cooldown.
    services.timers.AddTimer(freebieTimer, slot.CooldownSeconds);
    const FreePurchase free;
    co_return co_await Buy(
        free.With({{InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE, gift.ItemId, gift.Amount}}));
}

// ---- The button on the map ----

Routine<> ShopSystem::OpenFromMap() {
    // Logged before the shop opens, so the amount is what he had when he clicked.
    needs.analytics.LogEvent(
        CoinsInventoryButtonClickedEvent{.ItemAmount = needs.visualInventory.GetVisualAmount(InventoryItem::Coin)});
    // 0, as he came by himself and no sum of coins should close the shop.
    co_await screen.PushAndWait(0);
}

}  // namespace features::shop
