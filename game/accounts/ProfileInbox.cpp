/*
 * Holds the player's inbox items in a saved local state and brings it into line with the lists
 * that the service sends. Taking an item marks and saves it first, then tells the service; the
 * item leaves the state once the service answers that it is used. Synchronize repeats the untold
 * uses, asks for a new list and returns a delivery, and only that delivery, through Take, merges
 * the list. Requests overlap, so lists are numbered in the order they are asked for.
 */
#include "game/accounts/ProfileInbox.h"

#include "engine/base/Collections.h"
#include "game/backend/Backend.h"

namespace accounts {

using backend::ReturnCode;

namespace {

// Holds copies of the data, because the state's vector may move or erase its elements while this
// item is still shown. Consume goes by id for the same reason.
struct ProfileInboxItem final : IInboxItem {
    ProfileInboxItem(ProfileInbox& inbox, const InboxItemData& data)
        : inbox(inbox), data(data), sender{.Avatar = data.Avatar, .Name = data.Name} {}
    std::string ItemType() const override { return data.ItemType; }
    const InboxItemSender& Sender() const override { return sender; }
    std::string Id() const override { return data.ItemId; }
    void Consume() override { inbox.ConsumeItem(data.ItemId); }
    ProfileInbox& inbox;
    const InboxItemData data;
    const InboxItemSender sender;
};

// An item without a sender keeps an empty name and avatar. Owner stays empty here; Take fills it
// in.
InboxItemData Received(const backend::InboxGetResultProfileInbox& item) {
    InboxItemData data{.ItemType = item.Type, .ItemId = item.Id};
    if (!item.Sender) return data;
    data.Name = item.Sender->UserName;
    if (auto& avatar = item.Sender->Avatar) data.Avatar = {avatar->Value, avatar->Type, avatar->Features};
    return data;
}

}  // namespace

ProfileInbox::ProfileInbox(backend::Backend& backend, ILocalStorage& storage, const ProfileAccess& profiles,
                           cloud::CloudSynchronizer& synchronizer, Inbox& inbox)
    : backend(backend),
      profiles(profiles),
      inbox(inbox),
      stored(storage, "ProfileInbox", "PersistedState"),
      state(stored.Load()) {
    // The callbacks hold this object's address, so it must stay in place as long as they can be
    // called.
    inbox.Register([this] { return GetInboxItems(); });
    synchronizer.Register({.name = "ProfileInboxSynchronizer",
                           .auth = backend::Auth::Device,
                           .frequency = cloud::SynchronizationFrequency::Resume,
                           .synchronize = [this] { return Synchronize(); }});
}

// Without a local profile nothing is his, not even an item that has no owner.
bool ProfileInbox::IsHis(const InboxItemData& item) const {
    const std::string& id = profiles.GetLocalProfile().Id;
    return !id.empty() && (item.Owner == id || item.Owner.empty());
}

Inbox::Items ProfileInbox::GetInboxItems() {
    Inbox::Items items;
    for (auto& data : state.InboxItemDatas)
        if (!data.IsConsumedLocally && IsHis(data)) items.push_back(std::make_shared<ProfileInboxItem>(*this, data));
    return items;
}

void ProfileInbox::ConsumeItem(const std::string& itemId) {
    const auto item = std::ranges::find(state.InboxItemDatas, itemId, &InboxItemData::ItemId);
    if (item == state.InboxItemDatas.end() || !IsHis(*item)) return;
    item->IsConsumedLocally = true;
    // Saved before the request starts: if the app ends in between, the mark is still there and
    // Synchronize tells the service later.
    stored.Save(state);
    FiberCtrl::Pool.Run(TellOfUse(itemId), false);
}

int ProfileInbox::CountTaken(const std::string& itemType) const {
    return static_cast<int>(std::ranges::count_if(state.InboxItemDatas, [&](auto& item) {
        return item.IsConsumedLocally && item.ItemType == itemType && IsHis(item);
    }));
}

// Until the service has heard it, the item stays here with its mark.
Routine<> ProfileInbox::TellOfUse(std::string itemId) {
    const auto reply = co_await backend.Call(backend::UseProfileInboxItem, {.InboxItemId = itemId});
    // After other failures the item stays marked, hidden from the inbox but still counted by
    // CountTaken.
    if (!reply.WasSuccessful() && reply.code != ReturnCode::NotAllowedOperation) co_return;  // the latter: used before
    // If 3 lists have been asked for by now, lists up to 3 may still show the item, and Take
    // refuses it from them. List 4 ends this entry.
    usedAfter[itemId] = listsAsked;
    // Looked up only after the wait, since the vector may have changed meanwhile.
    const auto item = std::ranges::find(state.InboxItemDatas, itemId, &InboxItemData::ItemId);
    if (item == state.InboxItemDatas.end()) co_return;
    const InboxItemData used = *item;
    state.InboxItemDatas.erase(item);
    stored.Save(state);
    if (reply.WasSuccessful()) Used.Raise(used);
}

Routine<cloud::CloudDelivery> ProfileInbox::Synchronize() {
    // Loops over a copy, because TellOfUse erases from the state's own vector.
    for (auto& data : std::vector(state.InboxItemDatas))
        if (data.IsConsumedLocally && IsHis(data)) co_await TellOfUse(data.ItemId);
    if (!profiles.HasValidLocalProfile()) co_return nullptr;
    const int list = ++listsAsked;
    const auto reply = co_await backend.Call(backend::GetProfileInbox);
    if (!reply.WasSuccessful()) co_return nullptr;
    std::vector<InboxItemData> served;
    for (auto& item : reply.result.ProfileInbox) served.push_back(Received(item));
    co_return
        [this, served = std::move(served), owner = profiles.GetLocalProfile().Id, list] { Take(served, owner, list); };
}

Routine<> ProfileInbox::SynchronizeAndApply() {
    if (const auto deliver = co_await Synchronize()) deliver();
}

void ProfileInbox::Take(const std::vector<InboxItemData>& served, const std::string& owner, int list) {
    if (profiles.GetLocalProfile().Id != owner) return;  // somebody else plays by now
    // If lists 4 and 5 are under way and 5 is delivered first, 4 is dropped here.
    if (list < latestTaken) return;
    latestTaken = list;
    std::erase_if(usedAfter, [&](auto& used) { return used.second < list; });
    auto& items = state.InboxItemDatas;
    std::erase_if(items, [&](auto& one) {  // what he has taken stays until the service says whether he was the first
        return IsHis(one) && !one.IsConsumedLocally && !Contains(served, one.ItemId, &InboxItemData::ItemId);
    });
    // An item that is already here is not replaced, so its mark survives.
    for (auto& item : served)
        if (!usedAfter.contains(item.ItemId) && !Contains(items, item.ItemId, &InboxItemData::ItemId)) {
            items.push_back(item);
            items.back().Owner = owner;
        }
    stored.Save(state);
    inbox.Synchronize();
}

}  // namespace accounts
