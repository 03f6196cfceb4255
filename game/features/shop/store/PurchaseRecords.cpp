/*
 * Moves each purchase between lists by its state: Begin adds it to pending, Fail moves it to
 * failed, and Deliver takes it from either and remembers the order. Changes happen in memory and
 * are only marked; Save hands the marked lists to storage late in the frame, and CallBack runs the
 * calls from WhenSaved once storage says it is saved. Pending, failed and completed have the
 * player in their key, while delivered and ordering are shared by all who play on the device.
 */
#include "game/features/shop/store/PurchaseRecords.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "engine/scene/Application.h"
#include "game/economy/Shop.h"
#include "game/features/shop/store/Products.h"
#include "game/foundation/LocalStorage.h"

namespace features::store {

using engine::Application;

constexpr size_t mostDelivered = 1000;  // a store forgets an order soon after it was confirmed

PurchaseRecords::PurchaseRecords(const persistence::UserSettings& settings, ILocalStorage& storage)
    : settings(settings),
      storage(storage),
      player(PlayerHere(settings)),
      pending(storage, "PendingIAPPurchases" + player),
      failed(storage, "FailedIAPPurchases" + player),
      completed(storage, "CompletedIAPPurchases" + player),
      delivered(storage, "DeliveredOrders"),
      ordering(storage, "OrderingPlayers"),
      frameEnd(Application::LateUpdates,
               [this](engine::Late group) {
                   if (group == engine::Late::Save) Save();
               }),
      frameBegan(Application::FrameBegan, [this] { CallBack(); }) {}

// Together with the player's records, so that nobody can bring one to the disk without the other.
void PurchaseRecords::Save() {
    pending.Save();
    failed.Save();
    completed.Save();
    delivered.Save();
    ordering.Save();
    // Only now do the calls move on, after everything they wait for was handed to storage. One
    // registered later stays in waiting until the next Save, so it can't run on the strength of an
    // earlier write.
    std::ranges::move(std::exchange(waiting, {}), std::back_inserter(written));
}

void PurchaseRecords::CallBack() {
    if (written.empty() || !storage.IsSaved()) return;
    for (auto& call : std::exchange(written, {})) call();
}

void PurchaseRecords::Begin(SerializablePurchase purchase) {
    pending.Change().IapPurchases.push_back(std::move(purchase));
}

static int64_t Now() { return engine::Clock::UtcMilliseconds() / 1000; }

// Notes the order in two places: the purchase is found again by OrderId, and ordering tells
// IsAnothers whose it is when somebody else plays here.
void PurchaseRecords::Assign(SerializablePurchase& purchase, const std::string& order) {
    purchase.OrderId = order;
    ordering.Change().ByOrder[order] = player;
}

bool PurchaseRecords::IsAnothers(const std::string& order) const {
    const auto found = ordering.value.ByOrder.find(order);
    return found != ordering.value.ByOrder.end() && found->second != player;
}

void PurchaseRecords::PaysLater(const std::string& session, const std::string& order) {
    for (auto& one : pending.Change().IapPurchases) {
        if (one.SessionId != session) continue;
        one.PaidLaterSince = Now();
        if (!order.empty()) Assign(one, order);
    }
}

// A purchase that already carries this order wins, so a second sighting doesn't claim another one.
// If two purchases of the product have no order yet, the newer gets it. PaidLaterSince is renewed
// at each sighting, and IsOnItsWay counts its day from there.
bool PurchaseRecords::KeepOrder(const std::string& product, const std::string& order) {
    auto latestFirst = pending.value.IapPurchases | std::views::reverse;
    const auto with = [&](const std::string& id) {
        return std::ranges::find_if(latestFirst,
                                    [&](auto& one) { return one.IapIdentifier == product && one.OrderId == id; });
    };
    auto found = with(order);
    if (found == latestFirst.end()) found = with("");
    if (found == latestFirst.end()) return false;
    pending.Change();
    found->PaidLaterSince = Now();
    Assign(*found, order);
    found->IsOrdered = true;
    return true;
}

std::vector<SerializablePurchase> PurchaseRecords::AllBut(const std::set<std::string>& known) const {
    auto gone = pending.value.IapPurchases;
    std::erase_if(gone, [&](auto& one) {
        // Only a purchase that KeepOrder has once matched to an order can be gone; one that was
        // merely begun is left out of the result.
        return !one.IsOrdered || known.contains(one.OrderId.empty() ? one.IapIdentifier : one.OrderId);
    });
    return gone;
}

// Some items are only named after the product that brings them.
static GameItem ThingIn(const std::vector<GameItem>& items, const std::string& product) {
    // The caller must make sure that items isn't empty, since back() needs an element.
    GameItem thing = items.back();
    if (thing.ItemId == product) thing.ItemId.clear();
    return thing;
}

bool PurchaseRecords::IsOnItsWay(const IAPPurchase& purchase) const {
    constexpr int64_t longestWait = oneDay;
    if (purchase.Rewards.empty()) return false;
    const GameItem wanted = ThingIn(purchase.Rewards, InAppProductCorvaneInfo::FullIdentifier(purchase.IAPIdentifier));
    return std::ranges::any_of(pending.value.IapPurchases, [&](auto& one) {
        // PaidLaterSince is 0 for a purchase that was only begun. That lies far more than a day
        // back, so it doesn't count as on its way.
        return std::abs(Now() - one.PaidLaterSince) < longestWait && !one.GameItems.empty() &&
               ThingIn(one.GameItems, one.IapIdentifier) == wanted;
    });
}

bool PurchaseRecords::Fail(const std::string& session) {
    auto& waits = pending.value.IapPurchases;
    const auto found = std::ranges::find(waits, session, &SerializablePurchase::SessionId);
    if (found == waits.end()) return false;
    auto& old = failed.Change().IapPurchases;
    // One entry for each product stays in failed, so the list doesn't grow with each attempt.
    std::erase_if(old, [&](auto& one) { return one.IapIdentifier == found->IapIdentifier; });
    old.push_back(std::move(*found));
    pending.Change().IapPurchases.erase(found);
    return true;
}

std::optional<SerializablePurchase> PurchaseRecords::Find(const std::string& product, const std::string& order,
                                                          const std::string& session) const {
    // Ranks the candidates: 3 for this order, 2 for this session, 1 for no order yet, 0 for a
    // purchase that carries another order. Only a higher rank replaces the best, so among equals
    // pending goes before failed and the latest before the older.
    const auto fit = [&](const SerializablePurchase& one) {
        return one.OrderId == order                           ? 3
               : !session.empty() && one.SessionId == session ? 2
               : one.OrderId.empty()                          ? 1
                                                              : 0;
    };
    const SerializablePurchase* best = nullptr;
    for (auto* list : {&pending.value.IapPurchases, &failed.value.IapPurchases})
        for (auto& one : *list | std::views::reverse)
            if (one.IapIdentifier == product && (!best || fit(one) > fit(*best))) best = &one;
    return best ? std::optional(*best) : std::nullopt;
}

void PurchaseRecords::Deliver(const SerializablePurchase& found, const std::string& order) {
    auto& ids = delivered.Change().Ids;
    ids.push_back(order);
    if (ids.size() > mostDelivered) ids.erase(ids.begin());
    ordering.Change().ByOrder.erase(order);
    // Stops at the first match, so of two equal entries only one is settled and the other is still
    // owed.
    for (auto* list : {&pending, &failed}) {
        auto& all = list->Change().IapPurchases;
        const auto owed = std::ranges::find(all, found);  // earlier versions wrote down no session
        if (owed == all.end()) continue;
        all.erase(owed);
        return;
    }
}

bool PurchaseRecords::WasDelivered(const std::string& order) const { return Contains(delivered.value.Ids, order); }

void PurchaseRecords::AddCompleted(SerializablePurchase purchase) {
    completed.Change().IapPurchases.push_back(std::move(purchase));
}

void PurchaseRecords::RemoveFirstCompleted() {
    auto& all = completed.Change().IapPurchases;
    if (!all.empty()) all.erase(all.begin());
}

}  // namespace features::store
