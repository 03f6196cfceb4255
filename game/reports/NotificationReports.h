#pragma once

// Notifications that the phone shows by itself (platform/Notifications.h): which are planned, and which bring the player back.

#include "game/analytics/Analytics.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Schema.h"
#include "game/platform/Notifications.h"

namespace reports {

struct EVENT() LocalNotificationEvent {
    REQUIRED std::string NotificationId;
    std::optional<std::string> NotificationOrigin;  // the feature that it is about

    void Tell(const platform::Notification& about) {
        NotificationId = about.Id;
        if (const auto origin = about.CustomData.find("originId"); origin != about.CustomData.end())
            NotificationOrigin = origin->second;
    }
};
struct EVENT("localNotificationScheduled", "LocalNotifications") DESCRIPTION(
    "The event is sent when a local notification has been scheduled.") ScheduledEvent : LocalNotificationEvent {
    REQUIRED std::string Notification;  // The notification text to be shown.
    REQUIRED std::string Time;          // seconds since 1970
};
struct EVENT() LocalNotificationDeliveryEvent : LocalNotificationEvent {
    std::optional<std::string> Title;
    std::optional<std::string> Subtitle;  // this kind of phone has none
    std::optional<std::string> Body;
};
struct EVENT("localNotificationReceived", "LocalNotifications") DESCRIPTION(
    "Sent when a local notification is triggered while in game") LocalNotificationReceivedEvent
    : LocalNotificationDeliveryEvent {};
struct EVENT("localNotificationClicked", "LocalNotifications") DESCRIPTION(
    "Sent when a player enters the game through a local notification") LocalNotificationClickedEvent
    : LocalNotificationDeliveryEvent {};

struct NotificationReports : composition::SystemComposer {
    struct Needs {
        analytics::IAnalytics& analytics;
        platform::LocalNotifications& notifications;
    } needs;
    On scheduled{needs.notifications.NotificationScheduled, [this](const platform::Notification& one) {
                     ScheduledEvent event;
                     event.Tell(one);
                     event.Notification = one.Body;
                     event.Time = fmt::format("{}", one.UtcWhen.ToUnix());
                     needs.analytics.LogEvent(event);
                 }};
    On received{needs.notifications.NotificationReceived,
                [this](const platform::Notification& one, bool hasOpenedGame) {
                    hasOpenedGame ? TellDelivery<LocalNotificationClickedEvent>(one)
                                  : TellDelivery<LocalNotificationReceivedEvent>(one);
                }};

private:
    template <class T> void TellDelivery(const platform::Notification& one) const {
        T event;
        event.Tell(one);
        event.Title = one.Title;
        event.Body = one.Body;
        needs.analytics.LogEvent(event);
    }
};

}  // namespace reports
