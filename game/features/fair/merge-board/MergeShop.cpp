/*
 * Runs the stall of the merge board and its energy offers: picks the goods, counts purchases,
 * hands over pieces and draws the shelves. The choice isn't stored; GetOffers and GetBaskets
 * derive it from the config, the seed and the bought counts in the state, so repeated calls agree
 * until one of these changes. The counts belong to one seed and are dropped with it. Bought pieces
 * go into Waiting first and from there into the fair's chest. MergeShopView draws what the shop
 * lists, the single places first and then the baskets, and OfferAt numbers them in the same way.
 */
#include "game/features/fair/merge-board/MergeShop.h"

#include "engine/assets/Resources.h"
#include "engine/base/Durations.h"
#include "game/analytics/Analytics.h"
#include "game/economy/ItemDefinitions.h"
#include "game/foundation/Assets.h"
#include "game/foundation/Logging.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"

namespace features::merge_board {

// Purchases count wherever they were made, as long as the goods are the same.
void MergeShopPersistableState::MergeFromOther(const MergeShopPersistableState& newest,
                                               const MergeShopPersistableState* last) {
    for (auto& [piece, count] : newest.Waiting) {
        auto& own = Waiting[piece];
        // With a common ancestor the changes of both sides add up: own 3 and newest 4 over last 2
        // give 3 + 4 - 2 = 5, where the loop below subtracts. Without one the larger count stays,
        // so that the same piece isn't given twice.
        own = last ? own + count : std::max(own, count);
    }
    // Goes over last and not newest, so that pieces handed out elsewhere disappear here too: 2 in
    // last, 2 here and none in newest give 0. If both sides have handed them out, the floor keeps
    // the count from falling below 0.
    if (last)
        for (auto& [piece, count] : last->Waiting) Waiting[piece] = std::max(0, Waiting[piece] - count);
    // The order matters: newest comes first, so its TutorialOfferSeed wins over that of last. Once
    // the purchase is known here, the seed isn't touched again.
    for (auto* other : {&newest, last}) {
        if (!other) continue;
        IsTutorialOfferAllowed |= other->IsTutorialOfferAllowed;
        if (other->HasPurchasedTutorialOffer && !std::exchange(HasPurchasedTutorialOffer, true))
            TutorialOfferSeed = other->TutorialOfferSeed;
        // Seeds can be compared only under the same SeedOffset, where the higher one belongs to a
        // later turn. The own counts are for older goods and go.
        if (other->SeedOffset == SeedOffset && other->Seed > Seed) {  // the goods that this phone will have next
            Seed = other->Seed;
            BoughtDictionary.clear();
        }
        if (other->Seed != Seed) continue;
        for (auto& [id, bought] : other->BoughtDictionary) {
            auto& own = BoughtDictionary.try_emplace(id, BoughtState{id, 0}).first->second;
            // The larger and not the sum, as both sides may have counted the same purchase: 2 and
            // 3 give 3.
            own.Quantity = std::max(own.Quantity, bought.Quantity);
        }
    }
}

std::vector<GameItem> MergeShopOffer::Rewards() const {
    std::vector<GameItem> rewards;
    // What isn't a piece goes out as Inventory; CanBeGiven keeps offers with other categories off
    // the shelves.
    for (auto& item : Config.OfferedItems)
        rewards.push_back({item.Category == ItemCategory::MergeBoardPiece ? MergeShop::pieceType : "Inventory",
                           item.PieceId, item.Quantity});
    return rewards;
}

std::shared_ptr<Purchase> MergeShopOffer::MakePurchase() const {
    std::shared_ptr<Purchase> purchase;
    if (Config.Type == OfferType::Free) {
        purchase = std::make_shared<FreePurchase>();
    } else if (Config.Type == OfferType::IAP) {
        auto money = std::make_shared<IAPPurchase>();
        money->IAPIdentifier = Config.IapId;
        purchase = money;
    } else {
        // Whatever is neither free nor money costs coins, even at a price of 0.
        auto coins = std::make_shared<CoinPurchase>();
        coins->CoinPrice = Config.Price;
        purchase = coins;
    }
    purchase->Rewards = Rewards();
    return purchase;
}

MergeShop::MergeShop(Services given) : needs(std::move(given)) { needs.items.RegisterSupportedGameItems(*this); }

int64_t MergeShop::GetSecondsToNextRefresh() const {
    // RefreshTime is in minutes: 480 make a period of 28800 s. At second 100000 it is 100000 %
    // 28800 = 13600 s old, so 15200 are left. On the boundary itself the full period is given, so
    // 0 means that there is no automatic refresh.
    const int64_t period = int64_t{needs.config->MergeShopConfig.RefreshTime} * 60;
    return period < 1 ? 0 : period - engine::Clock::UtcMilliseconds() / 1000 % period;
}

int MergeShop::MakeSeed() const {
    const int64_t period = int64_t{needs.config->MergeShopConfig.RefreshTime} * 60;
    // In the same example the turn is 100000 / 28800 = 3, and a SeedOffset of 2 makes the seed 5.
    // Without a period the turn stays 0 and the seed follows SeedOffset alone.
    const int64_t turn = period < 1 ? 0 : engine::Clock::UtcMilliseconds() / 1000 / period;
    return state->SeedOffset + static_cast<int>(turn);
}

void MergeShop::RegenerateIfNeeded() {
    const int seed = MakeSeed();
    // Different, not greater: a clock that is set back a turn brings other goods and empty counts
    // as well.
    if (seed == state->Seed) return;
    state->Seed = seed;
    state->BoughtDictionary.clear();
    state.Save();
    NewSeed.Raise();
}
void MergeShop::ForceRegenerate() {
    // The offset stays raised, so that the next turn brings new goods too: at turn 3 the seed goes
    // from 5 to 6, and turn 4 then gives 7 and not 6 again.
    ++state->SeedOffset;
    state.Save();
    RegenerateIfNeeded();
}

std::optional<int> MergeShop::RefreshPrice() const {
    const int cost = needs.config->MergeShopConfig.RefreshCost;
    // None means that a refresh can't be bought, and ShowTime hides the button.
    return cost < 1 ? std::nullopt : std::optional(cost);
}
bool MergeShop::CanRefresh() const {
    const int64_t left = GetSecondsToNextRefresh();
    // Refused shortly before the goods change by themselves: with a minimum of 300, 301 seconds
    // left are enough and 300 are not. Below 1 there is no automatic refresh to wait for.
    return RefreshPrice() &&
           (left < 1 || left > needs.config->MergeShopConfig.ManualRefreshMinimumSecondsForNextAutoRefresh);
}

bool MergeShop::IsLastDay() const { return needs.fair.SecondsLeft() <= engine::oneDay; }

void MergeShop::AllowFreebies() {
    // Repeated calls end here, so that the state is saved the first time and not again.
    if (state->IsTutorialOfferAllowed) return;
    state->IsTutorialOfferAllowed = true;
    state.Save();
}

MergeShopOffer MergeShop::WithCount(MergeShopOfferConfig offer) const {
    // Looked up before the offer is moved from. No entry means that none was bought under this
    // seed.
    const auto bought = state->BoughtDictionary.find(offer.OfferId);
    return {std::move(offer), bought == state->BoughtDictionary.end() ? 0 : bought->second.Quantity};
}

// A way to pay that only later versions know is read as money, but names no product.
bool MergeShop::IsForSale(const MergeShopOfferConfig& offer) const {
    return offer.Type != OfferType::IAP || needs.isProduct(*MergeShopOffer{offer}.MakePurchase());
}

// Nobody pays for what he can't be given.
bool MergeShop::CanBeGiven(const MergeShopOfferConfig& offer) const {
    // The first fault that fits is named; a faulty item below replaces it, the last one if there
    // are several.
    std::string fault = offer.OfferedItems.empty() ? "nothing"
                        : offer.Price < 0          ? "coins for who takes it"
                        : !IsForSale(offer)        ? "what has no price"
                                                   : "";
    for (auto& item : offer.OfferedItems) {
        const auto* piece =
            item.Category == ItemCategory::MergeBoardPiece ? needs.pieces().Find(item.PieceId) : nullptr;
        // A piece that isn't found leaves the pointer null, and the category then fails the second
        // test, so it can't pass for an inventory item with the same id.
        const bool isKnown =
            piece ? !piece->IsCover() && piece->Role != mergeboard::PieceRole::Empty
                  : item.Category == ItemCategory::InventoryItem && needs.inventory.DoesItemExist(item.PieceId);
        if (!isKnown || item.Quantity < 1 || (piece && item.Quantity > mostOfOnePiece))
            fault = fmt::format("{} x '{}'", item.Quantity, item.PieceId);
    }
    if (fault.empty()) return true;
    // The goods are listed anew with each call, so leftOut remembers which ids were reported;
    // otherwise the same error would be logged again and again.
    if (leftOut.insert(offer.OfferId).second) {
        Log::Error("MergeBoard", "The stall can't sell '{}': it holds {}", offer.OfferId, fault);
        needs.analytics.LogEvent(
            analytics::ClientErrorEvent{.errorName = "MergeShop.OfferLeftOut", .data0 = offer.OfferId, .data1 = fault});
    }
    return false;
}

std::vector<MergeShopOffer> MergeShop::Shuffled(const std::vector<MergeShopOfferConfig>& list) const {
    std::vector<MergeShopOffer> offers;
    // Filtered after the shuffle, so that an offer which is left out doesn't change the order of
    // the others. The same seed and list give the same order, which lets OfferAt find what Show
    // has drawn.
    for (auto& offer : ShuffleWithSeed(list, state->Seed))
        if (CanBeGiven(offer)) offers.push_back(WithCount(offer));
    return offers;
}

static MergeShopOfferConfig FirstGift() {
    const auto& settings = foundation::SingletonAsset<MergeShopSettings>::Instance();
    return {.OfferId = MergeShop::tutorialOffer,
            .Type = OfferType::Free,
            .OfferedItems = {
                {.PieceId = settings.tutorialOfferPieceDefinition, .Quantity = settings.tutorialOfferPieceQuantity}}};
}

std::vector<MergeShopOffer> MergeShop::GetOffers() const {
    auto& shop = needs.config->MergeShopConfig;
    std::vector<MergeShopOffer> offers;
    if (state->IsTutorialOfferAllowed) {
        // The gift keeps its place for as long as the seed under which it was taken: bought at 5
        // it is still listed at 5, and at 6 one of the freebies follows.
        const bool isFirst = !state->HasPurchasedTutorialOffer || state->TutorialOfferSeed == state->Seed;
        std::vector<MergeShopOfferConfig> free;
        if (isFirst) {
            free = {FirstGift()};
        } else {
            for (auto& item : shop.FreebieItems)
                free.push_back({.OfferId = "Free" + item.PieceId, .Type = OfferType::Free, .OfferedItems = {item}});
        }
        // At most one free offer. If none can be given, the regular ones begin at the first place.
        if (auto first = Shuffled(free); !first.empty()) offers.push_back(std::move(first.front()));
    }
    for (auto& offer : Shuffled(shop.RegularOffers))
        if (offers.size() < places) offers.push_back(std::move(offer));
    return offers;
}

std::vector<MergeShopOffer> MergeShop::GetBaskets() const {
    auto& shop = needs.config->MergeShopConfig;
    std::vector<MergeShopOffer> baskets;
    for (auto* list : {&shop.BundlesTopOffers, &shop.BundlesBottomOffers}) {
        std::optional<MergeShopOffer> least;
        // The least bought wins, on a tie the later one. With 0, 0, 0 bought it is the third; when
        // that has 1 the second, then the first, and at 1, 1, 1 the third again.
        for (auto& offer : Shuffled(*list))
            if (!least || offer.Bought <= least->Bought) least = std::move(offer);
        if (least) baskets.push_back(std::move(*least));
    }
    return baskets;
}

std::optional<MergeShopOffer> MergeShop::OfferAt(int place) const {
    const bool isBasket = place >= static_cast<int>(places);
    // Worked out anew, and baskets go by the bought counts, so after a purchase the same place may
    // hold another basket.
    const auto offers = isBasket ? GetBaskets() : GetOffers();
    // Baskets are counted on from places, so a place equal to it is the first basket. A negative
    // place becomes a huge index and finds nothing.
    const auto index = static_cast<size_t>(isBasket ? place - static_cast<int>(places) : place);
    return index < offers.size() ? std::optional(offers[index]) : std::nullopt;
}

void MergeShop::RegisterBought(const std::string& offerId, int seed) {
    if (offerId == tutorialOffer) {
        state->HasPurchasedTutorialOffer = true;
        state->TutorialOfferSeed = seed;
    }
    // If the goods have changed since the given seed, the purchase isn't counted, or a new offer
    // with the same id would begin as partly bought.
    if (seed == state->Seed)
        ++state->BoughtDictionary.try_emplace(offerId, BoughtState{offerId, 0}).first->second.Quantity;
    state.Save();
}

void MergeShop::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto&) {
    for (auto& item : items) {
        if (!IsItemSupported(item)) continue;
        if (item.ItemId == refreshItem) {
            ForceRegenerate();
        } else {
            // Amounts below 0 add nothing, as GiveWaiting turns the count into an unsigned size.
            state->Waiting[item.ItemId] += std::max(item.Amount, 0);
        }
    }
    GiveWaiting();
}

// Money may have been paid later than the fair was on.
void MergeShop::GiveWaiting() {
    if (needs.fair.SecondsLeft() > 0) {  // nobody comes to its chest any more once its time is over
        auto& chest = needs.fair.Data()->RewardedPiecesQueue;
        // The exchange empties Waiting while its old content is read, so nothing is put in twice.
        // A count of 3 becomes three entries in the chest.
        for (auto& [piece, count] : std::exchange(state->Waiting, {}))
            chest.insert(chest.end(), static_cast<size_t>(count), piece);
    }
    needs.fair.Save();
}

// ---- Energy ----

int MergeEnergyShopProgress::GetProgress() const {
    auto* data = fair.Data();
    if (!data) return 1;
    const auto now = engine::DateTime::UtcNow();
    // This getter also writes: on another UTC day the progress goes back to 1 and the films to 0.
    // So it has to run before the films are read, as EnergyForFilm does.
    if (data->LastShopProgressDate.Date() != now.Date()) {
        data->LastShopProgressDate = now;
        data->ShopProgress = 1;
        data->FilmsForEnergyWatched = 0;
        fair.Save();
    }
    return data->ShopProgress;
}
void MergeEnergyShopProgress::IncrementProgress() const {
    if (auto* data = fair.Data()) {
        ++data->ShopProgress;
        fair.Save();
    }
}
int MergeEnergyShopProgress::EnergyForFilm() const {
    const auto& rows = config->AdsData.EnergyPerAdsWatchedMappings;
    if (rows.empty() || !config->AdsData.IsEnabled || !fair.Data()) return 0;
    GetProgress();  // it may be another day
    const auto found =
        std::ranges::find(rows, fair.Data()->FilmsForEnergyWatched, &EnergyPerAdsWatchedMapping::AdsWatched);
    // Rows are matched by the films watched so far. With rows for 0, 1 and 2, five films match
    // none and get the energy of the last row.
    return found == rows.end() ? rows.back().Energy : found->Energy;
}
void MergeEnergyShopProgress::CountFilm() const {
    if (auto* data = fair.Data()) {
        ++data->FilmsForEnergyWatched;
        fair.Save();
    }
}
std::optional<OfferPerShopProgress> MergeEnergyShopProgress::GetOffer() const {
    std::map<int, OfferPerShopProgress> offers;
    // Sorted by progress; of two rows for the same one the later stays. Rows without energy or
    // with a negative price are left out, so the fallback below can't land on them.
    for (auto& offer : config->MergeEnergyShopConfig.OffersPerShopProgress)
        if (offer.EnergyAmount > 0 && offer.CurrencyPrice >= 0) offers[offer.ShopProgress] = offer;
    if (offers.empty()) return std::nullopt;
    const auto found = offers.find(GetProgress());
    // With rows 1, 2 and 3 a progress of 7 gets row 3. A gap falls through to the highest as well:
    // with 1 and 3, progress 2 gets row 3.
    return found == offers.end() ? offers.rbegin()->second : found->second;
}

// ---- The stall ----

// "7:59:25", as the clocks on the board have it.
static std::string TimeLeft(int64_t seconds) {
    constexpr int64_t minute = 60, hour = 60 * minute, day = 24 * hour;
    // 28765 seconds: 28765 / 3600 = 7, 479 % 60 = 59 and 28765 % 60 = 25.
    return seconds < day ? fmt::format("{}:{:02}:{:02}", seconds / hour, seconds / minute % 60, seconds % minute)
                         : L::FormatSecondsAsColumnSeparated(seconds, "", DetailedDaysFormatting);
}

void MergeShopView::ShowTime(const MergeShop& shop) {
    const int64_t left = shop.GetSecondsToNextRefresh();
    const std::string text = left > 0 ? L::Format("Refreshes in: {0}", TimeLeft(left)) : "";
    if (timer->text != text) timer->SetText(text);
    lastDay->SetActive(shop.IsLastDay());
    const auto price = shop.RefreshPrice();
    refresh->GetObject().SetActive(price.has_value());
    if (price) refresh->SetPrice(*price);
    // canRefresh holds what was last set on both buttons, so they are touched on a change and
    // otherwise left alone.
    if (canRefresh == shop.CanRefresh()) return;  // a lesson may have switched them off meanwhile
    canRefresh = !canRefresh;
    refresh->SetDisabled(!canRefresh);
    film->Get<views::AnimatedButton>()->SetDisabled(!canRefresh);
}

static void ShowPrice(views::AnimatedButton& buy, const MergeShopOffer& offer, const IShop& store) {
    const bool isMoney = offer.Config.Type == OfferType::IAP;
    // A coin offer at 0 is shown as free too.
    const bool isFree = offer.Config.Type == OfferType::Free || (!isMoney && offer.Config.Price == 0);
    buy.SetTitle(isFree ? L::Get("FREE") : isMoney ? store.GetFormattedPrice(*offer.MakePurchase()) : "");
    buy.SetPrice(isMoney || isFree ? 0 : offer.Config.Price);
}

static void ShowItem(Object& place, const MergeShopOfferItem& item, const MergeShopView::Wares& wares, bool isSoldOut) {
    auto& icon = *place.FindAnywhereBelow("icon")->Get<ui::UISprite>();
    const bool isPiece = item.Category == ItemCategory::MergeBoardPiece;
    icon.SetAtlas(isPiece ? engine::Resources::Load<ui::UIAtlas>("Atlases/Merge") : nullptr);
    if (isPiece) {
        const auto* piece = wares.pieces.Find(item.PieceId);
        icon.SetSprite(piece ? piece->Icon() : "");
    } else if (auto* data = wares.inventory.GetItemMetaData(item.PieceId)) {
        icon.SetSprite(data->IconSpriteName);
    }
    icon.SetAlpha(isSoldOut ? 0.35f : 1);
}

static void ShowBasket(Object& basket, const MergeShopOffer& offer, const MergeShopView::Wares& wares) {
    const auto& items = offer.Config.OfferedItems;
    Object& shelf = *basket.FindChild("goods");  // has room for three; more of them are smaller
    // Has to be the live list of children: the loop ends because a copy made under the shelf turns
    // up in it.
    const auto& goods = shelf.Children();
    while (goods.size() < items.size()) goods.front()->Copy(&shelf);
    // Four items give 3 / 4 = 0.75, six give 0.5. CanBeGiven has turned away empty offers, so
    // nothing is divided by 0.
    const float size = std::min(1.0f, 3 / static_cast<float>(items.size()));
    const std::string& name = offer.Config.Name;  // if the service gives it one
    basket.FindChild("name")->Get<ui::UILabel>()->SetText(name.empty() ? "" : L::Get(name, "Merge Shop Bundle"));
    auto& row = shelf.transform;
    row.SetLocalScale(name.empty() ? size : 0.8f * size);
    row.SetLocalPosition({row.LocalPosition().x, name.empty() ? 42 : 26, row.LocalPosition().z});
    const float step = 70;
    // Goods left over from a fuller basket are switched off and not removed, so they can serve
    // again.
    for (size_t i = 0; i < goods.size(); ++i) {
        Object& good = *goods[i];
        good.SetActive(i < items.size());
        if (i >= items.size()) continue;
        // Centred around 0: three items stand at -70, 0 and 70, two at -35 and 35.
        good.transform.SetLocalPosition(
            {(static_cast<float>(i) - static_cast<float>(items.size() - 1) / 2) * step, 0, 0});
        ShowItem(good, items[i], wares, false);
        good.FindAnywhereBelow("amount")->Get<ui::UILabel>()->SetText(fmt::format("x{}", items[i].Quantity));
    }
    ShowPrice(*basket.FindBelow<views::AnimatedButton>(engine::Inactive::Include), offer, wares.store);
}

void MergeShopView::Show(const Wares& wares) {
    const auto offers = wares.shop.GetOffers(), packed = wares.shop.GetBaskets();
    for (size_t i = 0; i < places.size(); ++i) {
        Object& place = *places[i];
        place.SetActive(i < offers.size());
        if (i >= offers.size()) continue;
        const MergeShopOffer& offer = offers[i];
        // Just the first item is drawn; there is one, as CanBeGiven refuses empty offers.
        const MergeShopOfferItem& item = offer.Config.OfferedItems.front();
        ShowItem(place, item, wares, offer.IsSoldOut());
        place.FindAnywhereBelow("amount")->Get<ui::UILabel>()->SetText(
            item.Quantity > 1 ? fmt::format("x{}", item.Quantity) : "");
        place.FindAnywhereBelow("left")->Get<ui::UILabel>()->SetText(
            L::Format("Remaining: {0}", std::max(offer.Config.BuyLimit - offer.Bought, 0)));
        auto& buy = *place.FindBelow<views::AnimatedButton>(engine::Inactive::Include);
        buy.SetGrayed(offer.IsSoldOut());
        ShowPrice(buy, offer, wares.store);
        if (!offer.IsSoldOut()) continue;
        // Has to come after ShowPrice, which sets the title and the price itself.
        buy.SetTitle(L::Get("Sold out"));
        buy.SetPrice(0);
    }
    for (size_t i = 0; i < baskets.size(); ++i) {
        baskets[i]->SetActive(i < packed.size());
        if (i < packed.size()) ShowBasket(*baskets[i], packed[i], wares);
    }
    ShowTime(wares.shop);
    // The exchange gives the seed shown before, so the buttons are read anew when the goods have
    // changed and not at each Show.
    if (std::exchange(shownSeed, wares.shop.Seed()) == wares.shop.Seed()) return;
    for (auto* goods : {&places, &baskets})  // others may cost the same
        for (auto& place : *goods) place->FindBelow<ui::UIButton>(engine::Inactive::Include)->ReadAnew();
}

Vec3 MergeShopView::ItemPosition(int place, size_t item) const {
    // Counted as in OfferAt. A single place has one icon, so item matters just for baskets, where
    // it is the index in OfferedItems. The place has to exist, since nothing is checked here.
    const auto index = static_cast<size_t>(place);
    if (index < places.size()) return places[index]->FindAnywhereBelow("icon")->transform.Position();
    return baskets[index - places.size()]->FindChild("goods")->Children()[item]->transform.Position();
}

}  // namespace features::merge_board
