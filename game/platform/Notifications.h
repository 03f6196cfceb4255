#pragma once

// Tells the player of a moment at which he may not be playing: lives are back, a reward waits.
//
//     Notification full{.Id = "lives_regenerated", .UtcWhen = when, .Body = L::Get("Lives have re-generated")};
//     notifications.ScheduleNotification(full);              // the same id again replaces it
//     notifications.CancelNotification("lives_regenerated");
//
// His phone shows one a day at most: the most important one, or the first. The player may switch all of them off; what is
// scheduled meanwhile is posted once he wants them again.

#include "engine/base/DateTime.h"
#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "game/persistence/Saved.h"

namespace composition {
class ApplicationLifeCycleEvents;
}
namespace engine {
class Plugin;
}

namespace platform {

struct Notification {
    KEY("id") std::string Id;
    KEY("utcWhen") DateTime UtcWhen;
    KEY("title") std::string Title;
    KEY("subtitle") std::string Subtitle;  // this kind of phone shows none, and no number at the game's icon
    KEY("body") std::string Body;
    KEY("isImportant") bool IsImportant = false;  // with a sound
    KEY("isSmall") bool IsSmall = false;          // any other of the same day is shown in its place
    KEY("badgeCount") int BadgeCount = 1;
    KEY("groupId") std::string GroupId;
    KEY("iconUrl ") std::string IconUrl;  // a large picture; stored lists have the blank, too
    // Comes back with it; "originId" is for statistics.
    KEY("customData") std::map<std::string, std::string> CustomData;
    KEY("androidId") int PlatformId = 0;  // 0: not posted
};

class LocalNotifications {
public:
    LocalNotifications(ILocalStorage& storage, composition::ApplicationLifeCycleEvents& life);

    // True: the player has opened the game by it; false: it came while he was playing.
    Event<const Notification&, bool> NotificationReceived;
    Event<const Notification&> NotificationScheduled;

    void ScheduleNotification(Notification notification);  // without an id nothing happens
    void CancelNotification(const std::string& id);
    void CancelAllNotificationsWithGroupId(const std::string& groupId);
    bool Contains(const std::string& id) const;  // it is still to come

    bool AreNotificationsEnabled() const { return state.AreEnabled; }
    void EnableNotifications();
    void DisableNotifications();

private:
    struct State {
        KEY("notificationsAreEnabled") bool AreEnabled = false;  // also if nobody can read whether he wants them
        KEY("notifications") std::vector<Notification> Scheduled;
        KEY("shown") DateTime LatestShown;
    };
    void NoteShown();
    void PostOneADay(const std::string& changed = {});
    bool IsOfItsDay(const Notification& notification) const;
    void Post(Notification& notification);
    void Withdraw(Notification& notification);
    void Cancel(const std::function<bool(const Notification&)>& which);
    void Receive(const Json& delivered, bool hasOpenedGame);

    engine::Plugin* const service;
    const persistence::DeviceRecord<State> stored;
    State state;
    On told, booted;
};

// Whether the player has said that he wants to hear of the game while he is away. His phone then asks him once more.
class AskForNotifications {
public:
    AskForNotifications(ILocalStorage& storage, LocalNotifications& notifications)
        : notifications(notifications), stored(storage, "AskForNotifications", "Answer") {}

    bool HasUserAcceptedNotifications() const { return stored.Load().Accepted; }
    bool IsRegisteredForNotifications() const;  // the phone shows them
    void UserNotificationAcceptance();

private:
    struct Answer {
        KEY("accepted") bool Accepted = false;
    };
    LocalNotifications& notifications;
    const persistence::DeviceRecord<Answer> stored;
};

}  // namespace platform
