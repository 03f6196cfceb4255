#include "game/features/shop/store/PurchaseRecords.h"

#include "engine/base/Clock.h"
#include "engine/base/Collections.h"
#include "engine/base/Durations.h"
#include "engine/scene/Application.h"
#include "game/economy/GameItems.h"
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

void PurchaseRecords::PaysLater(const std::string& session, bool isOrdered) {
    for (auto& one : pending.Change().IapPurchases) {
        if (one.SessionId != session) continue;
        one.PaidLaterSince = Now();
        one.IsOrdered |= isOrdered;
    }
}

bool PurchaseRecords::RefuseAllBut(const std::set<std::string>& products) {
    auto refused = pending.value.IapPurchases;
    std::erase_if(refused, [&](auto& one) { return !one.IsOrdered || products.contains(one.IapIdentifier); });
    for (auto& one : refused) {
        Fail(one.SessionId);
        one.IsRefused = true;
        one.GameItems.clear();
        AddCompleted(one);
    }
    return !refused.empty();
}

bool PurchaseRecords::IsOnItsWay(const std::vector<GameItem>& items) const {
    constexpr int64_t longestWait = oneDay;
    return std::ranges::any_of(pending.value.IapPurchases, [&](auto& one) {
        return std::abs(Now() - one.PaidLaterSince) < longestWait && !one.GameItems.empty() && !items.empty() &&
               one.GameItems.back() == items.back();
    });
}

void PurchaseRecords::Fail(const std::string& session) {
    auto& waits = pending.Change().IapPurchases;
    const auto found = std::ranges::find(waits, session, &SerializablePurchase::SessionId);
    if (found == waits.end()) return;
    auto& old = failed.Change().IapPurchases;
    std::erase_if(old, [&](auto& one) { return one.IapIdentifier == found->IapIdentifier; });
    old.push_back(std::move(*found));
    waits.erase(found);
}

std::optional<SerializablePurchase> PurchaseRecords::Find(const std::string& product,
                                                          const std::string& session) const {
    const SerializablePurchase* best = nullptr;
    for (auto* list : {&pending.value.IapPurchases, &failed.value.IapPurchases})
        for (auto& one : *list) {
            if (one.IapIdentifier != product) continue;
            if (!best || (!session.empty() && one.SessionId == session)) best = &one;
        }
    return best ? std::optional(*best) : std::nullopt;
}

void PurchaseRecords::Deliver(const SerializablePurchase& purchase, const std::string& order) {
    auto& ids = delivered.Change().Ids;
    ids.push_back(order);
    if (ids.size() > mostDelivered) ids.erase(ids.begin());
    for (auto* list : {&pending, &failed}) {
        auto& all = list->Change().IapPurchases;
        const auto found = std::ranges::find_if(all, [&](auto& one) {  // earlier versions wrote down no session
            return one.SessionId == purchase.SessionId && one.IapIdentifier == purchase.IapIdentifier;
        });
        if (found == all.end()) continue;
        all.erase(found);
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
