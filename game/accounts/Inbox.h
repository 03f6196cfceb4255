#pragma once

// What other players and the service have sent to this player, from all who know of such items. It fetches nothing: each
// provider answers from what it has.

#include "game/accounts/Account.h"
#include "game/accounts/Profile.h"
#include "game/composition/Container.h"
#include "game/composition/LifeCycle.h"
#include "game/home/HomeScreen.h"

namespace accounts {

struct InboxItemSender {
    std::string Id;
    accounts::Avatar Avatar;
    std::string Name;
};

class IInboxItem {
public:
    virtual ~IInboxItem() = default;
    virtual std::string ItemType() const = 0;  // such as "life"
    virtual const InboxItemSender& Sender() const = 0;
    virtual std::string Id() const = 0;
    virtual void Consume() = 0;
};

class Inbox {
public:
    using Items = std::vector<std::shared_ptr<IInboxItem>>;
    Event<> InboxUpdated;
    const Items& GetAll() const { return items; }
    bool IsEmpty() const { return items.empty(); }

    void Register(std::function<Items()> provider) { providers.push_back(std::move(provider)); }
    void Synchronize();  // everything anew

private:
    Items items;  // each once
    std::vector<std::function<Items()>> providers;
};

struct InboxSystem : composition::SystemComposer {
    PROVIDES Inbox inbox;
};

struct InboxSynchronizeTrigger : composition::SystemComposer {
    struct Needs {
        Inbox& inbox;
        Account& account;
        composition::ApplicationLifeCycleEvents& life;
        home::MainMapStateFactory& map;
    } needs;
    On loggedIn{needs.account.LoggedIn, [this] { needs.inbox.Synchronize(); }};
    On loggedOut{needs.account.LoggedOut, [this] { needs.inbox.Synchronize(); }};
    On booted{needs.life.BootCompleted, [this] { needs.inbox.Synchronize(); }};
    On returned{needs.life.ApplicationWillEnterForeground, [this] { needs.inbox.Synchronize(); }};
    On mapReady;
    On mapCreated{needs.map.StateCreated, [this](home::MainMapState& state) {
                      mapReady = On(state.FullScreenReady, [this] { needs.inbox.Synchronize(); });
                  }};
};

}  // namespace accounts
