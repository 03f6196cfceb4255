#pragma once

// What keeps a payment from being lost, and from counting twice. It is written down
//
//     before the player pays                what he will be given for it
//     in the frame in which he gets it      that this order was delivered, and that nothing is owed for it any more
//     once that frame is on the disk        the order is confirmed; until then the store brings it again at each start
//
// All of it goes to the disk with the player's coins, in one piece: a game that is killed has both or neither. What he is owed
// is his alone: if somebody else plays on this device when it is paid, the order waits in the store.

#include "engine/base/Event.h"
#include "game/persistence/PlayersRecord.h"

namespace economy {
struct GameItem;
class IAPPurchase;
}  // namespace economy

namespace features::store {

using namespace economy;

struct SerializablePurchase {
    KEY("tag") std::string AnalyticsTag;
    KEY("iapIdentifier") std::string IapIdentifier;  // as the store knows the product
    KEY("gameItems") std::vector<GameItem> GameItems;
    KEY("session") std::string SessionId;
    KEY("order") std::string OrderId;         // once the store has told it
    KEY("later") int64_t PaidLaterSince = 0;  // seconds since 1970; 0: the player waits for it
    KEY("ordered") bool IsOrdered = false;    // the store keeps an order for it until it is delivered or refused
    KEY("refused") bool IsRefused = false;
    friend bool operator==(const SerializablePurchase&, const SerializablePurchase&) = default;
};
struct SerializablePurchases {
    KEY("pendingIapPurchases") std::vector<SerializablePurchase> IapPurchases;
};
struct DeliveredOrders {
    KEY("ids") std::vector<std::string> Ids;  // the latest last
};
// Who has made those that wait: the store knows only the phone.
struct OrderingPlayers {
    KEY("players") std::map<std::string, std::string> ByOrder;
};

class PurchaseRecords {
public:
    PurchaseRecords(const persistence::UserSettings& settings, ILocalStorage& storage);

    // False once somebody else's progress has come; then the game begins anew.
    bool AreOfWhoIsHere() const { return player == PlayerHere(settings); }

    void Begin(SerializablePurchase purchase);
    void PaysLater(const std::string& session, const std::string& order);
    // The store has this one, paid or not. It belongs to a purchase from now on, the latest without one: those before may have
    // been left at the till. False if none waits for it.
    bool KeepOrder(const std::string& product, const std::string& order);
    bool IsAnothers(const std::string& order) const;  // of somebody else who plays on this phone
    // Those whose order is gone; of the others the store knows the order, or at least the product.
    std::vector<SerializablePurchase> AllBut(const std::set<std::string>& known) const;
    // A payment that has yet to be made will bring these. What is sold once is known by its last item: the others may have
    // changed, such as a prize that comes with it by now, and it may be sold as several products. Nobody waits for one longer
    // than a day.
    bool IsOnItsWay(const IAPPurchase& purchase) const;
    // It seems that he has not paid. The store may still know better: the latest of each product is kept. False if that
    // purchase doesn't wait any more.
    bool Fail(const std::string& session);
    // What was paid with this order: its own purchase, or that of the session. Else the latest without an order; else any
    // of the product, so that nobody pays for nothing.
    std::optional<SerializablePurchase> Find(const std::string& product, const std::string& order,
                                             const std::string& session) const;
    void Deliver(const SerializablePurchase& found, const std::string& order);
    bool WasDelivered(const std::string& order) const;

    // Calls back in a later frame, once all that was changed so far is on the disk; never if the game ends before.
    void WhenSaved(std::function<void()> call) { waiting.push_back(std::move(call)); }

    // Delivered or refused while the player was busy with something else, and not shown to him yet.
    const std::vector<SerializablePurchase>& Completed() const { return completed.value.IapPurchases; }
    void AddCompleted(SerializablePurchase purchase);
    void RemoveFirstCompleted();

private:
    template <class T> struct Kept {
        Kept(ILocalStorage& storage, const std::string& key)
            : stored(storage, "CorvaneModules.Purchasing", key), value(stored.Load()) {}
        persistence::DeviceRecord<T> stored;
        T value;
        bool isChanged = false;
        T& Change() {
            isChanged = true;
            return value;
        }
        void Save() {
            if (std::exchange(isChanged, false)) stored.Save(value);
        }
    };
    void Save();
    void CallBack();
    void Assign(SerializablePurchase& purchase, const std::string& order);

    const persistence::UserSettings& settings;
    ILocalStorage& storage;
    const std::string player;
    Kept<SerializablePurchases> pending, failed, completed;
    Kept<DeliveredOrders> delivered;
    Kept<OrderingPlayers> ordering;
    std::vector<std::function<void()>> waiting, written;
    On frameEnd, frameBegan;
};

}  // namespace features::store
