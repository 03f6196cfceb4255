#pragma once

// The messages of the service, seen and driven from the console.

#include "engine/types/Marks.h"

namespace features::notifications {

COMMAND("RequestAuthorization", "Request permission from the OS to send push notifications for this app") std::string
RequestAuthorization();
COMMAND("GetToken", "Get the current device token for push notifications") std::string GetToken();
COMMAND("GetLastOpenedNotification", "Get the last push notification that was opened") std::string
GetLastOpenedNotification();
COMMAND("OpenNotificationsSettings", "Opens the system notifications settings.") void OpenNotificationsSettings();
COMMAND("EnablePushNotifications", "Re-enables push notifications after they have been disabled.") std::string
EnablePushNotifications();
COMMAND("DisablePushNotifications", "Disables push notifications.") std::string DisablePushNotifications();
COMMAND("LogState", "Log the current state of the notifications system.") std::string LogState();

}  // namespace features::notifications
