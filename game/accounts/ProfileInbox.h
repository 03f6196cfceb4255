#pragma once

// What the service keeps for this player from others, such as a life from his team: a copy on this device, offered to the
// general inbox (Inbox.h). Each item is used once: who takes it does not see it again, and the service is told until it
// has heard. What another player of this device has got waits here until he is back.

#include "game/accounts/Inbox.h"

namespace accounts {

struct InboxItemData {
    KEY("ItemType") std::string ItemType;
    KEY("Avatar") accounts::Avatar Avatar;  // of who has sent it
    KEY("ItemId") std::string ItemId;
    KEY("IsConsumedLocally") bool IsConsumedLocally = false;
    KEY("Name") std::string Name;
    KEY("Owner") std::string Owner;  // profile id; empty in what was kept by earlier versions
};

class ProfileInbox {
public:
    ProfileInbox(backend::Backend& backend, ILocalStorage& storage, const ProfileAccess& profiles,
                 cloud::CloudSynchronizer& synchronizer, Inbox& inbox);

    // The service has confirmed it: now he gets what the item is, and no other device of his does.
    Event<const InboxItemData&> Used;

    void ConsumeItem(const std::string& itemId);
    int CountTaken(const std::string& itemType) const;  // that the service has not confirmed yet: they are on their way
    Routine<> SynchronizeAndApply();

private:
    struct PersistableState {
        KEY("InboxItemDatas") std::vector<InboxItemData> InboxItemDatas;
    };
    Inbox::Items GetInboxItems();
    bool IsHis(const InboxItemData& item) const;
    Routine<> TellOfUse(std::string itemId);
    Routine<cloud::CloudDelivery> Synchronize();
    void Take(const std::vector<InboxItemData>& served, const std::string& owner, int list);

    backend::Backend& backend;
    const ProfileAccess& profiles;
    Inbox& inbox;
    const persistence::DeviceRecord<PersistableState> stored;
    PersistableState state;
    // Lists may come late, and after newer ones. Those that were asked for before an item was used may still have it.
    int listsAsked = 0, latestTaken = 0;
    std::map<std::string, int> usedAfter;  // by id: so many lists had been asked for then
};

struct ProfileInboxSystem : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
        ILocalStorage& storage;
        ProfileAccess& profiles;
        cloud::CloudSynchronizer& synchronizer;
        Inbox& inbox;
    } needs;
    PROVIDES ProfileInbox profileInbox{needs.backend, needs.storage, needs.profiles, needs.synchronizer, needs.inbox};
};

}  // namespace accounts
