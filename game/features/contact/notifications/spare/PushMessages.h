#pragma once

// What the service's messages could do besides: bring a picture, and leave the phone's list once the player has come.

#include "game/features/contact/notifications/PushNotifications.h"

namespace features::notifications {

inline std::string ImageUrl(const PushNotification& notification) { return notification.Data["imageUrl"].Text(); }

inline void ClearNotifications() {
    if (auto* service = engine::Plugin::Find("org.corvane.notifications.CorvaneNotificationsPlugin"))
        service->Call("clearAllNotifications");
}

}  // namespace features::notifications
