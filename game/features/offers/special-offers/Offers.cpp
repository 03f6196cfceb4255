#include "game/features/offers/special-offers/Offers.h"

#include "engine/base/Collections.h"
#include "engine/device/Phone.h"
#include "game/analytics/Analytics.h"
#include "game/composition/LifeCycle.h"
#include "game/economy/Inventory.h"
#include "game/feature/RewardsText.h"
#include "game/feature/SkinnedBundle.h"
#include "game/features/shop/store/Store.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/liveops/FeatureManager.h"
#include "game/ui/SpriteVariants.h"

namespace features::offers {

// ---- Prices ----

template <class P> static std::shared_ptr<Purchase> Costing(int P::* price, const std::string& digits) {
    auto purchase = std::make_shared<P>();
    int& amount = purchase.get()->*price;
    const char* last = digits.data() + digits.size();
    const auto [end, problem] = std::from_chars(digits.data(), last, amount);
    const bool isNumber = digits.empty() || (end == last && problem == std::errc());  // and not too large for one
    return isNumber && amount >= 0 ? purchase : nullptr;
}

std::shared_ptr<Purchase> OfferPrice::ToPurchase() const {
    if (type == SpecialOfferTypeEnum::Free) return std::make_shared<FreePurchase>();
    if (type == SpecialOfferTypeEnum::Coins) return Costing(&CoinPurchase::CoinPrice, coinsOrStars);
    if (type == SpecialOfferTypeEnum::Stars) return Costing(&StarPurchase::StarPrice, coinsOrStars);
    auto money = std::make_shared<IAPPurchase>();
    money->IAPIdentifier = product;
    money->isSoldOnce = true;
    return money;
}

// ---- Records ----

void SpecialOfferInstanceCustomDataBase::MergeShown(const SpecialOfferInstanceCustomDataBase& newest) {
    const auto closed = [](auto& data) { return std::pair(data.ClosedOnDay, data.TimesClosed); };
    DidShowTimeStamp = std::max(DidShowTimeStamp, newest.DidShowTimeStamp);
    std::tie(ClosedOnDay, TimesClosed) = std::max(closed(*this), closed(newest));
}

void CopyRenamed(Json& meta, const char* part, const char* now, const char* before) {
    if (const Json old = std::as_const(meta)[part][before]; !old.IsNull()) meta[part][now] = old;
}

std::string Joined(std::vector<std::string> problems) {
    std::erase(problems, "");
    return fmt::format("{}", fmt::join(problems, " , "));
}

std::string EndsSoon(const std::string& name, int secondsLeft) {
    const int hours = secondsLeft / 3600, minutes = secondsLeft / 60;
    const std::string left = hours < 1 ? fmt::format("{} {}", minutes, L::Get(minutes == 1 ? "minute" : "minutes"))
                                       : fmt::format("{} {}", hours, L::Get(hours == 1 ? "hour" : "hours"));
    if (name.empty()) return L::Format("Your offer ends in {0}!", left);  // it may stand in its picture
    return L::Format("The {0} will expire in {1}!", L::Get(name), left);
}

// ---- Services ----

Handle<engine::Texture> OfferServices::Picture(const std::string& address) {
    constexpr int largestSide = 2048;
    auto& picture = pictures[address];
    if (!picture && cacher.IsCached(address)) picture = cacher.LoadTextureFromCache(address, largestSide);
    return picture.get();
}

std::string OfferServices::ProblemOf(const std::vector<ItemAmount>& rewards) const {
    std::set<std::string> seen;
    for (auto& reward : rewards) {
        if (!seen.insert(reward.ItemId).second) return "Only one entry pr reward type is allowed";
        if (reward.Amount < 1) return "Amount should be greater than zero";
        if (!needs.inventory.DoesItemExist(reward.ItemId))
            return fmt::format("Not supported reward itemType=({})", reward.ItemId);
    }
    return rewards.empty() ? "No rewards" : "";
}

std::string OfferServices::ProblemOf(const OfferPrice& price) const {
    using enum SpecialOfferTypeEnum;
    if (price.type == IAP && price.product.empty()) return "Price is null";
    const bool isNegative = price.coinsOrStars.starts_with('-');
    if (price.type == Coins && isNegative) return "Coin price should not be negative";
    if (price.type == Stars && isNegative) return "Star price should not be negative";
    const auto purchase = price.ToPurchase();
    if (!purchase) return fmt::format("({}) is no price", price.coinsOrStars);
    const bool isForSale = price.type != IAP || needs.shop.GetPrice(*purchase) > 0;
    return isForSale ? "" : "Invalid iapIdentifier";
}

Event<>& OfferServices::PricesTold() const { return needs.store.products.StoreProductsUpdated; }

std::string OfferServices::TextOf(const OfferPrice& price) const {
    if (price.type == SpecialOfferTypeEnum::Free) return L::Get("FREE");
    if (price.type == SpecialOfferTypeEnum::IAP && price.product.empty()) return "";
    const auto purchase = price.ToPurchase();
    return purchase ? needs.shop.GetPriceWithSign(*purchase) : "";
}

// ---- What is told ----

void Offers::FillIn(SpecialOfferBasicEvent& event, const std::string& id) const {
    event.FeatureInstanceId = id;
    event.SpecialOfferType = live.facts.type;
    event.AnalyticsId = AnalyticsIdOf(id);
    event.GlobalCooldownTimestamp = engine::DateTime::FromUnix(static_cast<double>(Type().GlobalCooldownTimestamp));
    event.Location = "MapIdle";
}

template <class E> E Offers::About(const Sale& sale) const {
    E event = About<E>(sale.offer);
    const auto price = sale.price.ToPurchase();
    event.OfferIndex = sale.index;
    event.Rewards = RewardsText(sale.rewards);
    event.PurchaseType = engine::TypeOf<SpecialOfferTypeEnum>.NameOf(static_cast<long long>(sale.price.type));
    if (!price) return event;
    event.IAPIdentifier = services.needs.shop.GetProduct(*price).Identifier;
    if (sale.price.type != SpecialOfferTypeEnum::IAP)
        event.CoinPrice = static_cast<int>(services.needs.shop.GetPrice(*price));
    return event;
}

// ---- Which are on ----

Offers::Offers(OfferServices& services, LiveFeatureBase& live, std::string placement, std::string logCategory)
    : services(services),
      live(live),
      logCategory(std::move(logCategory)),
      popUp(services.needs.placements, std::move(placement), Turn::Offer,
            [this](auto& views) { return PopUp(views); }) {
    auto& needs = services.needs;
    needs.items.RegisterSupportedGameItems(*this);
    needs.prerequisites.RegisterProvider([this] { return AllPicturesToFetch(); });
    atMap = On(needs.features.MomentCame, [this](Moment moment) {
        if (moment != Moment::Map) return;
        EndAndBegin();
        BeginToFetch();  // what has failed, or is needed since the last levels
    });
    // What has ended while he was away makes room for the next one, once the service has told the time.
    returned = On(needs.life.ApplicationWillEnterForeground, [this] { hasReturned = true; });
    listed = On(needs.features.OnFeatureListUpdated, [this] {
        if (std::exchange(hasReturned, false) && !IsSelling()) EndAndBegin();
        hasFetchedInVain = false;  // where it came from there may be pictures, too
        BeginToFetch();
    });
    begun = On(needs.features.OnFeatureActivated, [this](auto& running) {
        const std::string id = running.Id();
        if (running.Feature().Type != this->live.facts.type || !OverviewOf(id)) return;
        this->services.needs.analytics.LogEvent(About<SpecialOfferActivatedEvent>(id));
        Begun(id);
    });
    changed = On(live.Changed, [this] { AddButtons(); });  // one may have begun on his other phone
    live.missing = [this] {
        std::string all;
        for (auto& id : this->live.KnownIds())
            if (const auto problem = WhyNot(id); !problem.empty()) all += fmt::format("{}: {}  ", id, problem);
        return all;
    };
}

bool Offers::HasReachedLevel(const std::string& id, int ahead) const {
    const auto overview = OverviewOf(id);
    if (!overview) return false;
    if (IsOn(id)) return true;  // one that has begun goes on, whatever level is asked for since
    const int level = overview->LevelRequired > 0 ? overview->LevelRequired : services.config->MinimumLevel;
    return services.needs.levels.GetFarthestUnlockedHumanNumber() + ahead >= level;
}

composition::PrerequisiteList Offers::PicturesToFetch(const std::string& id) const {
    composition::PrerequisiteList all;
    const auto pictures = PicturesOf(id);
    for (auto& address : {pictures.view, pictures.button})
        if (!address.empty()) all.push_back(std::make_shared<backend::UrlCacherPrerequisite>(address));
    return all;
}

static constexpr int levelsAhead = 9;  // so early its pictures are fetched

composition::PrerequisiteList Offers::AllPicturesToFetch() const {
    static std::set<std::string> told;  // it is asked again and again
    composition::PrerequisiteList all;
    for (auto& id : OfferedIds(live)) {
        if (HasReachedLevel(id, levelsAhead))
            std::ranges::move(PicturesToFetch(id), std::back_inserter(all));
        else if (told.insert(id).second)
            Log::Info(logCategory, "Feature Data for {} '{}' is not ready for downloading prerequisites.",
                      live.facts.type, id);
    }
    return all;
}

void Offers::BeginToFetch() {
    // Without a network it could only fail again, and each failure is told.
    if (hasFetchedInVain && engine::Phone::Get().Reachability() == 0) return;
    mayNeedMore = true;
    if (fetching.IsTerminated()) fetching.Start(FetchPictures());
}

// Also for a list that comes while those of the one before it are still under way.
Routine<> Offers::FetchPictures() {
    while (std::exchange(mayNeedMore, false)) {
        const auto all = AllPicturesToFetch();
        co_await services.needs.prerequisites.ResolvePrerequisites(all);
        hasFetchedInVain = !services.needs.prerequisites.ArePrerequisitesResolved(all);
    }
}

std::string Offers::AnalyticsIdOf(const std::string& id) const {
    const auto overview = OverviewOf(id);
    return overview ? overview->AnalyticsId : "";
}

// All of it at once: who writes the schedule need not play up to an offer's level to read that its price is wrong.
std::string Offers::WhyNot(const std::string& id) const {
    if (!OverviewOf(id)) return "Its metadata can't be read";
    auto& needs = services.needs;
    const auto whyNotYet = [&]() -> std::string {
        if (!HasReachedLevel(id, levelsAhead))
            return "Meta data not ready for prerequisites to download: its level is far ahead";
        if (!HasReachedLevel(id)) return "The level is not reached";
        if (IsForPlayer && !IsForPlayer(AnalyticsIdOf(id))) return "It is not for this player";
        // One that the service has taken off its list goes on, also if its pictures can't be had any more.
        const bool isListed = Contains(needs.features.Schedule().available, id, &FeatureData::Id);
        const bool hasPictures = !isListed || needs.prerequisites.ArePrerequisitesResolved(PicturesToFetch(id));
        return hasPictures ? "" : "Prerequisites Not Resolved";
    };
    return Joined({ProblemOf(id), whyNotYet()});
}

std::vector<std::string> Offers::Shown() const {
    auto ids = live.IdsOn();
    std::erase_if(ids, [this](auto& id) { return live.SecondsLeft(id) <= 0 || !WhyNot(id).empty(); });
    return ids;
}

static bool IsMadeForHim(const std::string& id) { return id.starts_with("smartoffer_"); }

// The most important one.
std::string Offers::NextToBegin() const {
    auto& features = services.needs.features;
    const auto running = live.IdsOn();
    if (!live.facts.many && !running.empty()) return "";
    const bool hasOwn = std::ranges::any_of(running, IsMadeForHim);
    std::string next;
    for (auto& feature : features.GetAvailableFeatures(live)) {
        const std::string& id = feature.Id;
        if (!features.CanActivateFeature(live, feature) || (hasOwn && IsMadeForHim(id))) continue;
        if (const auto problem = WhyNot(id); !problem.empty()) {
            Log::Info(logCategory, "Offer={} is not valid. Info = {}", id, problem);
        } else if (next.empty() || OverviewOf(id)->Priority > OverviewOf(next)->Priority) {
            next = id;
        }
    }
    return next;
}

void Offers::EndAndBegin() {
    for (auto& id : live.IdsOver()) End(id, "Expiration");
    for (auto& id : live.IdsOn())
        if (const auto problem = WhyNot(id); !problem.empty())
            Log::Info(logCategory, "Offer={} is not valid. Info = {}", id, problem);
    if (const auto next = NextToBegin(); !next.empty()) live.Begin(next);
    RefreshButtons();
}

void Offers::End(const std::string& id, const char* reason) {
    auto event = About(id, SpecialOfferDeactivatedEvent{.DeactivationReason = reason});
    event.AnalyticsId = event.Location = "";  // it is shown nowhere any more, and known by its id
    services.needs.analytics.LogEvent(event);
    live.End(id);
}

// ---- Where the player sees them ----

void Offers::RefreshButtons() {
    std::erase_if(buttons, [this](auto& button) { return !IsOn(button.first); });
    AddButtons();
}

void Offers::AddButtons() {
    for (auto& id : live.IdsOn())
        if (auto& button = buttons[id]; !button)
            button = std::make_unique<MapButton>(services.needs.buttons, ButtonOf(id));
}

// The offer's own picture takes the place of the usual sign.
void Offers::Dress(const std::string& id, ButtonAreaButton& button) const {
    auto* picture = button.GetObject().FindBelow<ui::UITextureQuad>(engine::Inactive::Include);
    const auto texture = services.Picture(PicturesOf(id).button);
    if (!picture || !texture) return;
    picture->SetTexture(texture);
    picture->GetObject().SetActive(true);
    if (auto* sign = button.GetObject().FindChild("sign")) sign->SetActive(false);
}

MapButton::Options Offers::ButtonOf(const std::string& id) {
    MapButton::Options options{.area = ButtonAreaCategory::Features, .look = "SpecialOffers/SpecialOfferButton"};
    options.isThere = [this, id] { return Contains(Shown(), id); };
    options.clicked = [this, id] { return Open(id, services.needs.views, "UserClick"); };
    options.created = [this, id](ButtonAreaButton& button) { Dress(id, button); };
    options.secondsLeft = [this, id] { return live.SecondsLeft(id); };
    return options;
}

bool Offers::HasJustComeUp() const {
    // What lies ahead was written by a wrong clock.
    return std::abs(services.needs.features.ServerTime() - Type().GlobalCooldownTimestamp) <= Cooldown();
}

// Not one that he has closed twice today.
std::string Offers::DueToComeUp() const {
    constexpr int mostTimesClosed = 2;
    std::string due;
    int64_t shown = 0;
    if (HasJustComeUp()) return due;
    for (auto& id : Shown()) {
        const auto& data = *DataOf(id);
        if (data.ClosedOnDay == services.needs.day.Today() && data.TimesClosed >= mostTimesClosed) continue;
        if (due.empty() || data.DidShowTimeStamp < shown) std::tie(due, shown) = std::pair(id, data.DidShowTimeStamp);
    }
    return due;
}

Routine<> Offers::PopUp(PlacementViewMediator& views) {
    co_await ShowNews();
    if (const auto due = DueToComeUp(); !due.empty()) co_await Open(due, views, "Automatic");
}

Routine<> Offers::Open(std::string id, views::IViewPresentation& views, std::string reason) {
    auto& features = services.needs.features;
    if (!Contains(Shown(), id)) co_return;  // the service may just have spoilt it
    auto* data = DataOf(id);
    Type().GlobalCooldownTimestamp = data->DidShowTimeStamp = features.ServerTime();
    features.Save();
    services.needs.analytics.LogEvent(About(id, SpecialOfferFlowStartedEvent{.FlowStartedReason = reason}));

    const bool hasBought = co_await Show(id, views);
    data = DataOf(id);
    if (hasBought || !data) co_return;
    const int today = services.needs.day.Today();
    data->TimesClosed = data->ClosedOnDay == today ? data->TimesClosed + 1 : 1;
    data->ClosedOnDay = today;
    features.Save();
}

// ---- Selling ----

// A purchase brings a note of what it was for, since it may end long after the offer, or in another run of the game.
static constexpr std::string_view beforePart = " '-' ";

GameItem Offers::NoteFor(const Sale& sale) const {
    return {live.facts.type, sale.part.empty() ? sale.offer : fmt::format("{}{}{}", sale.offer, beforePart, sale.part),
            0};
}

void Offers::Sell(Sale sale) {
    if (!selling.IsTerminated() || !IsOn(sale.offer)) return;
    // Once he has them, another booster would be meant by "any", and coins by an animal.
    for (auto& reward : sale.rewards) reward = services.needs.inventory.WhatHeGets(reward);
    selling.Start(Pay(std::move(sale)));
}

Routine<> Offers::Pay(Sale wanted) {
    const auto purchase = wanted.price.ToPurchase();
    if (!purchase) co_return;
    underWay = wanted;
    OnExit over{[this] {
        underWay.reset();
        notShownYet.reset();
    }};
    services.needs.analytics.LogEvent(About<SpecialOfferBuyStartedEvent>(wanted));
    for (auto& reward : wanted.rewards)
        purchase->Rewards.push_back(
            {InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE, reward.ItemId, reward.Amount});
    if (!wanted.prize.empty())
        purchase->Rewards.push_back({InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE, wanted.prize, 1});
    purchase->Rewards.push_back(NoteFor(wanted));
    purchase->isStillOffered = [&] { return IsForSale(wanted); };
    const auto result = co_await services.needs.shop.Purchase(purchase, wanted.tag);
    if (result.Success) co_return Sold.Raise(wanted);
    services.needs.analytics.LogEvent(About<SpecialOfferBuyAbortedEvent>(wanted));
    underWay.reset();
    live.Changed.Raise();  // its view has not looked at what has come from his other phone meanwhile
}

void Offers::GiveItems(const std::vector<GameItem>& items, const PurchaseInfoDto&) {
    for (auto& item : items)
        if (IsItemSupported(item)) TakeNote(item.ItemId);
}

void Offers::TakeNote(const std::string& note) {
    const size_t end = note.find(beforePart);
    const std::string id = note.substr(0, end), part = end == note.npos ? "" : note.substr(end + beforePart.size());
    auto sale = IsOn(id) ? SaleOf(id, part) : std::nullopt;
    if (!sale) return;  // it is over: he has his goods all the same
    const bool isAwaited = underWay && underWay->offer == id && underWay->part == part;
    if (isAwaited) *sale = *underWay;  // the service may have changed it meanwhile
    auto event = About<SpecialOfferBuyPurchasedEvent>(*sale);
    event.DeferredPurchase = sale->isLate = !isAwaited;
    services.needs.analytics.LogEvent(event);
    if (!sale->isLate) notShownYet = services.needs.visualInventory.HoldBack(sale->rewards);
    const bool isSoldOut = CountSale(id, part);
    services.needs.features.Save();
    if (isSoldOut) End(id, "RewardGiven");
    if (sale->isLate) Sold.Raise(*sale);
}

}  // namespace features::offers
