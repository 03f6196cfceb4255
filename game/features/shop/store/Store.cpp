/*
 * Sells products through the phone's store and hands out what was paid. Purchase opens the one
 * session, Pay writes down what is owed and asks the store, and the answers come back through
 * Hear, which feeds the session or the handling of orders. Paid goods are given in OrderArrived,
 * whether somebody waits for them or not. End closes a session with a status, which the waiting
 * routines watch for. What comes with nobody waiting goes to the completed records, from which
 * ArrivedPurchases shows it. An order is confirmed only once its delivery is saved.
 */
#include "game/features/shop/store/Store.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Digest.h"
#include "engine/base/Durations.h"
#include "engine/device/Plugin.h"
#include "engine/scene/Application.h"
#include "engine/types/Tables.h"
#include "game/cloudsave/SettingsSync.h"
#include "game/economy/Inventory.h"
#include "game/economy/VisualInventory.h"
#include "game/feature/BoughtItems.h"
#include "game/features/shop/store/StoreReports.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/levelplay/FirstSession.h"
#include "game/liveops/ComesUp.h"
#include "game/liveops/FeatureManager.h"
#include "game/persistence/TimeTracker.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/Activity.h"
#include "game/views/SharedViews.h"

namespace features::store {

using engine::Application;
using engine::Clock;

static const Category category = "IAP", flow = "IAPFlow";  // the store, and what the player buys there
static constexpr auto noConnection = "No internet connection", notSaved = "Nothing can be saved";

static constexpr int64_t keptFor = 30 * oneDay;

void PersistableState::Note(const std::string& order, const std::vector<GameItem>& items) {
    const int64_t now = persistence::GetNow();
    std::erase_if(Bought, [&](auto& one) { return one.Time < now - keptFor; });
    Bought.push_back({order, now, items});
}

void PersistableState::MergeFromOther(const PersistableState& newest, const PersistableState* last) {
    IsPayingUser |= newest.IsPayingUser || (last && last->IsPayingUser);
    for (auto& one : newest.Bought)
        if (!Contains(Bought, one.Order, &BoughtThings::Order)) Bought.push_back(one);
    // Sorted by time, then by order, so that two devices that merge the same entries end with the
    // same sequence.
    std::ranges::sort(Bought, {}, [](auto& one) { return std::pair(one.Time, one.Order); });
}

// What had gone from the other list when its latest entry came may have been there. Its clock may have been ahead.
std::map<std::string, int64_t> PersistableState::BoughtWithout(const PersistableState& other) const {
    // The other list's latest time, held to now if that clock ran ahead. Say that it is day 100:
    // an entry of ours from day 65 is skipped, as the other may have had it and forgotten it after
    // 30 days, while one from day 80 that is missing there counts. An empty list gives 0, and then
    // nothing is skipped for its age.
    int64_t latest = 0;
    for (auto& one : other.Bought) latest = std::max(latest, std::min(one.Time, persistence::GetNow()));
    std::map<std::string, int64_t> amounts;
    for (auto& one : Bought) {
        if (one.Time < latest - keptFor || Contains(other.Bought, one.Order, &BoughtThings::Order)) continue;
        for (auto& item : BoughtItems::InInventory(one.Items)) amounts[item.ItemId] += item.Amount;
    }
    return amounts;
}

// Works out what each side has bought that the other lacks, and gives both amounts to the
// inventory. It needs the two lists as they were before MergeFromOther: after that the account's
// orders are in ours too, and the difference would be lost.
void BringPaidTogether(persistence::UserSettings& settings, const persistence::CloudUserSettings& account,
                       const levelplay::FirstSessionConfig& gift) {
    const std::string there =
        Json(Json::Object{{"privateSettings", account.Private}, {"publicSettings", account.Public}}).Write();
    const auto bought = settings.GetSettingsFromRawData<PersistableState>(there);
    const auto& boughtHere = *settings.GetSettings<PersistableState>();
    settings.GetSettings<InventoryPersistableState>()->AddPaid(
        settings.GetSettingsFromRawData<InventoryPersistableState>(there), boughtHere.BoughtWithout(bought),
        bought.BoughtWithout(boughtHere), gift.Amounts());
}

Store::~Store() = default;

Store::Store(Services services)
    : records(services.settings, services.storage),
      user(services.settings),
      services(services),
      reports(std::make_unique<StoreReports>(services.analytics, products)),
      billing(*engine::Plugin::Find("Billing")),
      told(billing.Told, [this](const std::string& what, const Json& data) { Hear(what, data); }),
      configured(services.configuration.ConfigurationUpdated,
                 [this] {
                     products.UpdateFromConfig(*this->services.configuration.GetConfiguration<IAPConfig>());
                     // A Keep that still runs needs no restart, because Ask reads the configured
                     // products anew at each attempt. Before the boot nothing is started here, as
                     // the handler for BootCompleted does it.
                     if (hasBooted && updating.IsTerminated()) updating.Start(Keep());
                 }),
      booted(services.life.BootCompleted,
             [this] {
                 hasBooted = true;
                 updating.Start(Keep());
                 reconnecting.Start(FetchOnceReconnected());
             }),
      returned(services.life.ApplicationWillEnterForeground,
               [this] {
                   if (session) Log::Info(category, "App resumed with purchase in progress - {}", session->product);
                   FetchPurchases();
               }),
      meets(services.progress.MeetsFirst, [this](auto& account) {
          BringPaidTogether(this->services.settings, account,
                            *this->services.configuration.GetConfiguration<levelplay::FirstSessionConfig>());
      }) {
    products.UpdateFromConfig(*services.configuration.GetConfiguration<IAPConfig>());
}

// ---- Products ----

Routine<> Store::Keep() {
    Log::Info(category, "Updating store products.");
    // Tries until it succeeds, with three seconds between, and warns only the first time, so that
    // a long while offline doesn't fill the log.
    for (bool isFirst = true; !co_await UpdateStoreProducts(); isFirst = false) {
        if (isFirst) Log::Warning(category, "Store products update from configuration failed.");
        co_await Wait{3};
    }
    Log::Info(category, "Store products updated successfully from configuration.");
}

Routine<bool> Store::UpdateStoreProducts(float mostSeconds) {
    const double end = Clock::RealTime() + mostSeconds;
    while (!products.HasStoreReadyProducts() && IsReachable() && Clock::RealTime() < end) {
        Ask();
        co_await Frame{};
    }
    co_return products.HasStoreReadyProducts();
}

// Whoever waits for the store asks it in each frame; it hears of that every few seconds.
void Store::Ask() {
    constexpr double secondsBetweenAttempts = 3;
    // nextTry is shared by all who wait, so Keep and Pay waiting at the same time still cause only
    // one call in three seconds.
    if (Clock::RealTime() < nextTry) return;
    nextTry = Clock::RealTime() + secondsBetweenAttempts;
    Log::Debug(category, "Products not ready yet, waiting {} seconds before next attempt...", secondsBetweenAttempts);
    // Connecting takes a turn of its own. When Hear gets "connected" it sets nextTry to 0, so
    // whoever still waits asks for the products without a further pause.
    if (!isConnected) return billing.Call("connect");
    Json::Array wanted;
    for (auto& product : products.GetConfigDefinedProducts())
        wanted.push_back(Json::Object{{"id", product.Identifier()},
                                      {"type", product.CorvaneInfo.ProductType},
                                      {"title", product.CorvaneInfo.Title},
                                      {"price", product.CorvaneInfo.Price}});
    billing.Call("fetchProducts", Json(wanted));
}

void Store::FetchPurchases() {
    if (isConnected) billing.Call("fetchPurchases");
}

// Who has paid when the line broke, and was told that it is nearly his, may stay in the game until he has it.
Routine<> Store::FetchOnceReconnected() {
    // exchange gives the former state while wasReachable takes the new one, so the condition holds
    // just when the store becomes reachable again. Starting with true avoids a fetch in the first
    // round.
    for (bool wasReachable = true;; co_await Wait{1})
        if (!std::exchange(wasReachable, IsReachable()) && wasReachable) FetchPurchases();
}

// Null until the store has told a price. The cast to a reference throws for a purchase of another
// kind, so only an IAPPurchase may be passed.
const InAppProduct* Store::Find(const economy::Purchase& purchase) const {
    const auto& id = dynamic_cast<const IAPPurchase&>(purchase).IAPIdentifier;
    return products.GetProductFromIdentifier(InAppProductCorvaneInfo::FullIdentifier(id));
}

float Store::GetPrice(const economy::Purchase& purchase) const {
    auto* product = Find(purchase);
    return product ? static_cast<float>(product->StoreInfo->Price) : 0;
}

std::string Store::GetFormattedPrice(const economy::Purchase& purchase) const {
    auto* product = Find(purchase);
    return product ? product->StoreInfo->FormattedPrice : "-";
}

// Asks only whether the product is configured, not whether the store has a price for it, and so
// compares the short identifier.
bool Store::IsOffered(const economy::Purchase& purchase) const {
    const auto& id = dynamic_cast<const IAPPurchase&>(purchase).IAPIdentifier;
    return Contains(products.GetConfigDefinedProducts(), id,
                    [](auto& product) { return product.CorvaneInfo.Identifier; });
}

StoreProduct Store::GetProduct(const economy::Purchase& purchase) const {
    const auto& id = dynamic_cast<const IAPPurchase&>(purchase).IAPIdentifier;
    const auto& all = products.GetConfigDefinedProducts();
    const auto found = std::ranges::find(all, id, [](auto& product) { return product.CorvaneInfo.Identifier; });
    // In whole cents, from the configured price: 4.99 becomes 499. What isn't configured costs 0.
    return {InAppProductCorvaneInfo::FullIdentifier(id), found == all.end() ? 0 : found->CorvaneInfo.PriceInCents()};
}

// ---- What the store tells ----

// Of a receipt only the length: it proves the payment, and so is worth money.
static std::string Describe(const Json& told) {
    std::vector<std::string> facts;
    for (auto& [name, value] : told.Entries())
        facts.push_back(name == "receipt" ? fmt::format("receipt (length): {}", value.Text().size())
                                          : fmt::format("{}: {}", name, value.IsText() ? value.Text() : value.Write()));
    return fmt::format("{}", fmt::join(facts, ", "));
}

static void LogTold(const std::string& what, const Json& data) {
    if (what == "purchaseFailed") return Log::Warning(category, "{} - {}", what, Describe(data));
    if (data.IsObject()) return Log::Debug(category, "{} - {}", what, Describe(data));
    if (!data.IsArray()) return Log::Debug(category, "{}", what);
    Log::Debug(category, "{}: {}", what, data.Items().size());
    for (auto& one : data.Items()) Log::Debug(category, "-- {}", Describe(one));
}

// Connection, products and orders are handled whether or not there is a session. Other answers
// reach a session only after it has asked and while it has no status, so a late one can't change a
// purchase that has ended.
void Store::Hear(const std::string& what, const Json& data) {
    LogTold(what, data);
    if (what == "connected") {
        isConnected = true;
        nextTry = 0;
    } else if (what == "productsFetched") {
        std::vector<ProductStoreInfo> infos;
        for (auto& product : data.Items())
            infos.push_back({.ProductIdentifier = product["id"].Text(),
                             .Title = product["title"].Text(),
                             .CurrencyCode = product["currency"].Text(),
                             .FormattedPrice = product["formattedPrice"].Text(),
                             .Price = std::strtod(product["price"].Text().c_str(), nullptr)});
        products.UpdateFromStoreInfo(infos);
        FetchPurchases();  // what was paid and not delivered
    } else if (what == "purchasesFetched") {
        OrdersAreKnown(data);
    } else if (what == "purchasePending") {
        OrderArrived(data);
    } else if (session && session->isAsked && !session->status) {
        const std::string& product = data["productId"].Text();  // of a failure it may be missing
        // An answer about another product isn't for this session; one without a product is taken
        // as its own.
        if (!product.empty() && product != session->product) return;
        if (what == "purchaseFailed") {
            const std::string& reason = data["reason"].Text();
            // WaitForAnswer ends once failure isn't empty, so a missing reason must get a text.
            // The status stays open, because Recover may still find the payment.
            session->failure = reason.empty() ? "unknown" : reason;
        }
        if (what == "purchaseDeferred") {
            session->order = TransactionData::Read(data).Id;
            End(PurchaseStatus::Deferred);
        }
        if (what == "disconnected") {  // its answer may be lost
            Log::Info(category, "Attempting recovery via FetchPurchases - Product: {}", session->product);
            FetchPurchases();
        }
    } else if (what == "purchaseFailed") {
        FetchPurchases();  // it may be one that was to be paid later
    }
}

// Maybe not paid yet. The game may have been closed when he chose to pay later.
void Store::OrdersAreKnown(const Json& orders) {
    std::set<std::string> known;
    unclaimed.clear();
    for (auto& data : orders.Items()) {
        const auto order = TransactionData::Read(data);
        // Both identifiers go into one set, since AllBut looks for the order or, if a purchase has
        // none noted, for the product. Orders that are somebody else's or already delivered count
        // as known too.
        known.insert({order.Id, order.ProductId});
        if (records.IsAnothers(order.Id)) continue;
        // Delivered orders must not reach KeepOrder, which could tie them to a newer purchase of
        // the same product.
        if (!records.WasDelivered(order.Id) && !records.KeepOrder(order.ProductId, order.Id))
            unclaimed[order.Id] = order.ProductId;
    }
    auto gone = records.AllBut(known);
    if (!gone.empty() && records.AreOfWhoIsHere() && refusing.IsTerminated()) refusing.Start(Refuse(std::move(gone)));
}

// The store has no order for them any more. Maybe his other phone has got what he has paid: his account knows.
Routine<> Store::Refuse(std::vector<SerializablePurchase> purchases) {
    const bool hasMet = co_await services.progress.SynchronizeAnew();
    // Synchronizing takes time and may have brought somebody else's progress, so the player is
    // checked again.
    if (!records.AreOfWhoIsHere()) co_return;
    if (!hasMet && services.progress.HasAccount()) co_return;  // the next list of orders asks again
    for (auto& one : purchases) {
        // Fail is false if the purchase stopped waiting in the meantime, such as by being
        // delivered, and then nothing is told. An order that is in Bought has already been given,
        // so its purchase leaves the pending list without a word of refusal.
        if (!records.Fail(one.SessionId) || Contains(user->Bought, one.OrderId, &BoughtThings::Order)) continue;
        one.IsRefused = true;
        // Refused goods must not count in ArrivedPurchases::All, which adds up the items of all
        // that is completed.
        one.GameItems.clear();
        ShowLater(std::move(one));
    }
}

void Store::TellOfArrivals() {
    if (auto* features = FeatureManager::Instance()) features->NewsCame.Raise();  // he may be on the map already
    Arrived.Raise();
}

void Store::ShowLater(SerializablePurchase purchase) {
    // Recorded before anybody is told, because ArrivedPurchases reads the completed records when
    // Arrived is raised.
    records.AddCompleted(std::move(purchase));
    TellOfArrivals();
}

// The one place where something that was paid is given. An order that can't be delivered now stays unconfirmed, and so
// comes again.
void Store::OrderArrived(const Json& data) {
    const auto order = TransactionData::Read(data);
    if (order.Id.empty() || order.StoreId.empty())
        return Log::Error(category, "An order of {} is unreadable", order.ProductId);
    // The goods were given but the store still holds the order, such as when the game ended
    // between the save and the confirmation. Giving them again would count the payment twice.
    if (records.WasDelivered(order.Id)) return ConfirmOnceSaved(order.StoreId);
    if (!hasBooted || !records.AreOfWhoIsHere())  // those who take the goods may not be there
        return Log::Info(category, "Order {} of {} waits until the game has begun", order.StoreId, order.ProductId);
    if (records.IsAnothers(order.Id))
        return Log::Info(category, "Order {} of {} waits for who has made it", order.StoreId, order.ProductId);
    const bool isAsked = session && session->isAsked && !session->status;
    const auto purchase = records.Find(order.ProductId, order.Id, isAsked ? session->id : "");
    if (!purchase) {
        unclaimed[order.Id] = order.ProductId;
        // insert tells whether the order is new to this set, so it is reported once however often
        // it comes.
        if (!strange.insert(order.Id).second) return;  // the store brings it whenever it is asked
        Log::Error(category, "Nobody knows what the order {} of {} was for", order.StoreId, order.ProductId);
        return reports->LogDeferred(order, false);
    }
    // isAsked isn't required here: an order that FetchOrder brings before the store is asked can
    // take the record that Begin has just written. Then the purchase succeeds without a second
    // payment.
    const bool isAwaited = session && !session->status && session->id == purchase->SessionId;
    Log::Info(category, "Processing as {} - Product: {}, TxID: {}",
              isAwaited ? "active purchase" : "deferred/unconsumed", order.ProductId, order.StoreId);
    const PurchaseInfoDto info{purchase->AnalyticsTag, order.Id, purchase->SessionId};
    // The records and the goods change with no co_await between them, so they fall into the same
    // frame and the same save. If they were split, a game killed in between could give the goods
    // twice or not at all.
    records.Deliver(*purchase, order.Id);
    unclaimed.erase(order.Id);
    const int coinsBefore = services.inventory.Coins();
    services.items.GiveItems(purchase->GameItems, info);
    if (!std::exchange(user->IsPayingUser, true))
        Log::Info(flow, "First purchase detected - Product: {}, Session: {}", order.ProductId, purchase->SessionId);
    // What was in a piggy bank is noted as coins: that of an older progress holds something else.
    const GameItem coins{InventorySupportedGameItems::INVENTORY_GAME_ITEMS_TYPE, InventoryItem::Coin,
                         services.inventory.Coins() - coinsBefore};
    // What a bank held isn't among the items, so it is measured: with 100 coins before and 600
    // after, and nothing for the inventory among the items, 500 coins are noted.
    const bool wereInBank = coins.Amount > 0 && BoughtItems::InInventory(purchase->GameItems).empty();
    user->Note(order.Id, wereInBank ? std::vector{coins} : purchase->GameItems);
    services.settings.SaveLocalSettings();
    ConfirmOnceSaved(order.StoreId);
    reports->LogUnvalidated(order, purchase->SessionId);
    GoodsGiven.Raise(*purchase, isAwaited);
    if (isAwaited) {
        session->order = order.Id;
        return End(PurchaseStatus::Succeeded);
    }
    // Only the copy that is shown gets the bank's coins; the purchase that is logged below keeps
    // its items as they were.
    auto shown = *purchase;
    if (wereInBank) shown.GameItems.push_back(coins);
    ShowLater(std::move(shown));
    IAPPurchase bought;
    bought.Rewards = purchase->GameItems;
    services.shop.LogPurchaseCompleted(bought, info, true);
    reports->LogDeferred(order, true);
}

void Store::ConfirmOnceSaved(const std::string& order) {
    // If the game ends before the save, the call never happens. The store then brings the order
    // again, and by what the records say it is either given or just confirmed.
    records.WhenSaved([this, order] { billing.Call("confirm", order); });
}

// ---- A purchase ----

static Routine<> TellOfWait(views::IViewPresentation& views) {
    return views::Tell(views, L::Get("Nearly yours"), L::Get("It is yours as soon as the payment has gone through."));
}

Routine<CompletedPurchaseResult> Store::Purchase(std::shared_ptr<economy::Purchase> purchase, std::string tag) {
    const auto& wanted = dynamic_cast<const IAPPurchase&>(*purchase);
    const std::string product = InAppProductCorvaneInfo::FullIdentifier(wanted.IAPIdentifier);
    Log::Info(flow, "Purchase start attempt - Product: {}", product);
    // There is room for one session, which Hear and OrderArrived use too. A second purchase would
    // overwrite it and lose the answer to the first, so it is turned away.
    if (session) {
        Log::Info(flow, "Another purchase in progress - Session: {}, Product: {}", session->id, product);
        co_return CompletedPurchaseResult{};
    }
    // What is sold once should not be paid twice: while an earlier payment for it is under way,
    // the player is told to wait and no session begins.
    if (wanted.isSoldOnce && records.IsOnItsWay(wanted)) {
        co_await TellOfWait(services.views);
        co_return CompletedPurchaseResult{};
    }
    session = Session{.id = engine::NewUuid(), .product = product};
    Log::Trace(flow, "Session created - ID: {}, Product: {}", session->id, product);
    OnExit over{[this] { session.reset(); }};  // what he may have paid comes as an order that nobody awaits
    co_await Pay(purchase, tag);
    const Session ended = *session;
    // Each way out of Pay leaves a status, so it can be read here unchecked. A new way out must
    // call End as well.
    co_await Explain(*ended.status, ended.failure);
    // AreRewardsGiven is set whatever the outcome, as OrderArrived gives the goods and the caller
    // has none to add.
    co_return CompletedPurchaseResult{.Success = ended.status == PurchaseStatus::Succeeded,
                                      .TransactionDataId = ended.order,
                                      .SessionId = ended.id,
                                      .AreRewardsGiven = true};
}

template <class E> void Store::Report(E event) const {
    reports->Log(session->product, session->sold ? &*session->sold : nullptr, session->id, std::move(event));
}

Routine<> Store::Pay(std::shared_ptr<economy::Purchase> purchase, std::string tag) {
    constexpr float leastSecondsOfView = 0.5f;
    views::SpinnerViewController progress(services.views);
    progress.ShowView(L::Get("Please wait..."));
    co_await Wait{leastSecondsOfView};
    const std::string id = session->product;
    // A product without a price is taken too, so that the report of the start can describe it; the
    // priced one replaces it below.
    if (auto* product = products.Find(id)) session->sold = *product;
    Report(PurchaseStartedEvent{});
    if (!Find(*purchase)) {
        Log::Trace(flow, "Products fetching started - Session: {}", session->id);
        co_await UpdateStoreProducts();
    }
    // Asked before the other causes, since End treats noConnection as no failure and sends no
    // report for it.
    if (!IsReachable()) co_return End(PurchaseStatus::Failed, noConnection);
    if (!Find(*purchase))
        co_return End(PurchaseStatus::Failed,
                      !isConnected ? "Initialization timed out."
                      : !products.HasStoreReadyProducts()
                          ? "Timed out. Failed to request product data from In App Purchase provider."
                          : "The store does not know the product");
    session->sold = *Find(*purchase);

    // He pays only once it is on the disk what for.
    constexpr float mostSecondsToSave = 5;
    // From here on the purchase is pending. If it fails, End moves it to the failed ones, where
    // Find still sees it should an order come late.
    records.Begin({tag, id, purchase->Rewards, session->id});
    Log::Info(flow, "Product added to active purchases - Product: {}, Session: {}", id, session->id);
    // Shared with the callback, because the save may come after the five seconds, when this
    // routine and its variables are gone.
    auto isSaved = std::make_shared<bool>(false);
    records.WhenSaved([isSaved] { *isSaved = true; });
    for (float left = mostSecondsToSave; left > 0 && !*isSaved; left -= Clock::UnscaledFrameTime()) co_await Frame{};
    // He may have paid before, such as on the phone that he had then.
    if (*isSaved && Contains(std::views::values(unclaimed), id)) co_await FetchOrder();
    // FetchOrder may have brought an earlier payment for this product and so ended the session;
    // going on would ask him to pay again.
    if (session->status) co_return;
    if (!*isSaved) co_return End(PurchaseStatus::Failed, notSaved);

    platform::ActivityManager::PushIgnoreNextOnResumeEventIfNoNewIntent();
    OnExit back{[] { platform::ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent(); }};
    // Set before the call, since Hear passes no answer to a session that hasn't asked.
    session->isAsked = true;
    Log::Info(flow, "Executing store implementation purchase request - Session: {}, Product: {}", session->id, id);
    billing.Call("purchase", id);
    co_await WaitForAnswer();
    if (!session->status) co_await Recover();
}

// The store brings what was paid and not delivered, if there is something.
Routine<> Store::FetchOrder() {
    constexpr float mostSecondsToFetch = 5;
    FetchPurchases();
    for (float left = mostSecondsToFetch; left > 0 && !session->status; left -= Clock::UnscaledFrameTime())
        co_await Frame{};
}

// While the store's own screen covers the game the player takes his time. After that its answer may be lost.
Routine<> Store::WaitForAnswer() {
    // With the game in front and no answer, the orders are fetched after about 4, 8, 12 seconds
    // and so on. Past 30 the purchase ends as Deferred, so its record goes on waiting for the
    // order.
    constexpr double patience = 4, mostPatience = 30;
    bool isCovered = false;
    On focus{Application::FocusChanged, [&](bool focused) { isCovered = !focused; }};
    double silence = 0, asked = 0;
    while (!session->status && session->failure.empty()) {
        co_await Frame{};
        silence = isCovered ? 0 : silence + Clock::UnscaledFrameTime();
        // When the store's screen sets silence back to 0, asked must fall with it. Otherwise,
        // after a fetch at 28 seconds, the next would be due at 32, beyond the limit of 30.
        asked = std::min(asked, silence);
        if (silence > mostPatience) End(PurchaseStatus::Deferred);
        if (silence < asked + patience) continue;
        asked = silence;
        FetchPurchases();
    }
}

// It says that he has not paid; but it only guesses if the connection was lost, and if the same order came before.
Routine<> Store::Recover() {
    constexpr float mostSecondsOffline = 30;
    const std::string reason = session->failure;
    const bool isCancelled = reason == "cancelled" || reason == "userCancelled";
    // With a connection, "cancelled" is believed at once; without one, both it and "unknown" are
    // checked. "duplicateTransaction" is checked in either case.
    const bool mayBePaid = reason == "duplicateTransaction" ||
                           (!services.connection.IsConnected() && (isCancelled || reason == "unknown"));
    if (mayBePaid) {
        Log::Info(category, "Starting network recovery - Product: {}, Reason: {}", session->product, reason);
        Log::Debug(category, "Waiting for internet connection (timeout: {}s)", mostSecondsOffline);
        for (float left = mostSecondsOffline; left > 0 && !services.connection.IsConnected();
             left -= Clock::UnscaledFrameTime())
            co_await Frame{};
        const bool canAsk = services.connection.IsConnected();
        Log::Info(category, "{}",
                  canAsk ? "Connection restored, fetching purchases" : "Timeout waiting for connection");
        if (canAsk) co_await FetchOrder();
        Log::Info(category, "{} - Product: {}",
                  session->status ? "Network recovery succeeded" : "No pending purchase found", session->product);
    }
    // OrderArrived may have ended the session as Succeeded during the fetch, and then the reported
    // failure no longer counts.
    if (session->status) co_return;
    End(isCancelled                           ? PurchaseStatus::Cancelled
        : reason == "existingPurchasePending" ? PurchaseStatus::AnotherPurchaseInProgress
                                              : PurchaseStatus::Failed,
        reason);
}

void Store::End(PurchaseStatus status, std::string error) {
    // The status stops the loops that wait on it in their next round, and from now on Hear passes
    // no more answers to this session.
    session->status = status;
    session->failure = error;
    const std::string &product = session->product, &id = session->id;
    Log::Info(flow, "Purchase finished - Session: {0}, Product: {1}, Status: {2}{3}", id, product,
              engine::TypeOf<PurchaseStatus>.NameOf(static_cast<int64_t>(status)), error.empty() ? "" : ", " + error);
    if (status == PurchaseStatus::Deferred) {
        records.PaysLater(id, session->order);  // its record waits for the order
        return FetchPurchases();                // which the store may know
    }
    records.Fail(id);  // a no-op for what was delivered
    if (status == PurchaseStatus::AnotherPurchaseInProgress || error == noConnection) return;  // nothing has failed
    if (status == PurchaseStatus::Cancelled) return Report(PurchaseCancelledEvent{.Error = error});
    if (status != PurchaseStatus::Succeeded) return Report(PurchaseFailedEvent{.Error = error});
    Report(PurchaseSucceededEvent{.TransactionId = session->order});
    // Carries the configured price, not the one the store charged; 0 if no product was found for
    // the session.
    PurchaseSucceeded.Raise({product, session->sold ? static_cast<float>(session->sold->CorvaneInfo.Price) : 0, id});
}

static std::string RefusalText() { return L::Get("Your payment was declined. Please try another way to pay."); }

// Who has cancelled knows why nothing came.
Routine<> Store::Explain(PurchaseStatus status, std::string reason) {
    if (status == PurchaseStatus::Succeeded || status == PurchaseStatus::Cancelled) co_return;
    if (status == PurchaseStatus::Failed) {
        co_await views::Tell(services.views, L::Get("Oh no!"),
                             reason == "paymentDeclined" ? RefusalText()
                             : reason == notSaved        ? L::Get("Your progress can't be saved")
                                                  : L::Get("The shop can't be reached. Please try again later."));
    } else {
        // Deferred and AnotherPurchaseInProgress come here: in both a payment is still open.
        co_await TellOfWait(services.views);
    }
}

Routine<> StoreSystem::TellOtherPhones() const {
    while (needs.progress.IsUnderWay()) co_await Frame{};  // without what he has just bought
    co_await needs.progress.Synchronize();
}

// ---- What came later ----

ArrivedPurchases::ArrivedPurchases(Store& store, const BoughtItems& bought, VisualInventory& counters,
                                   const Placements& placements)
    : records(store.records),
      bought(bought),
      counters(counters),
      notSeen(counters.NotSeen,
              [this, &placements](const std::string& item, int& amount) {
                  // While Show runs, HoldBack has taken over these amounts, so they are not added
                  // here a second time.
                  if (!isShown && !records.Completed().empty() && ComesUpOnMap(placements, popUp))
                      amount += ItemAmount::GetAmount(All(), item);
              }),
      arrived(store.Arrived, [this] {
          for (auto& item : All()) this->counters.VisualInventoryChanged.Raise(item.ItemId);
      }) {}

std::vector<ItemAmount> ArrivedPurchases::All() const {
    std::vector<ItemAmount> all;
    for (auto& purchase : records.Completed())
        std::ranges::copy(BoughtItems::InInventory(purchase.GameItems), std::back_inserter(all));
    return ItemAmount::GetMergedItems(all);
}

Routine<> ArrivedPurchases::Show(views::IViewPresentation& views) {
    if (std::exchange(isShown, true)) co_return;  // such as in the shop, over the fair
    OnExit over{[this] { isShown = false; }};
    // Taken while the records are still complete, since each round below removes one, and kept
    // until the routine ends.
    const auto notShownYet = counters.HoldBack(All());
    while (!records.Completed().empty()) {
        // A copy, because the record is erased next. It is erased before it is shown, so a game
        // that ends during the message may not repeat it; the goods themselves were given when the
        // order arrived.
        const SerializablePurchase purchase = records.Completed().front();
        records.RemoveFirstCompleted();
        if (purchase.IsRefused) {
            co_await views::Tell(views, L::Get("Oh no!"), RefusalText());
            continue;
        }
        co_await views::Tell(views, L::Get("Thank you!"),
                             L::Get("Your purchase was resolved and has been added to your inventory."));
        co_await bought.Show(purchase.GameItems);
    }
}

}  // namespace features::store
