/*
 * Declares free functions marked as commands, each given the PushNotifications it acts on, so they
 * hold no state and need no set-up of their own.
 */
#pragma once

// The messages of the service, seen and driven from the console.

#include "engine/types/Marks.h"

namespace features::notifications {

// Named only, as references need no more; the source file includes the whole class.
class PushNotifications;

COMMAND("RequestAuthorization", "Request permission from the OS to send push notifications for this app") std::string
RequestAuthorization(PushNotifications& push);
COMMAND("GetToken", "Get the current device token for push notifications") std::string GetToken(
    PushNotifications& push);
COMMAND("GetLastOpenedNotification", "Get the last push notification that was opened") std::string
GetLastOpenedNotification(PushNotifications& push);
COMMAND("OpenNotificationsSettings", "Opens the system notifications settings.") void OpenNotificationsSettings(
    PushNotifications& push);
// Turns the game's own switch, not the phone's permission: after a refusal there, this alone
// brings no token.
COMMAND("EnablePushNotifications", "Re-enables push notifications after they have been disabled.") std::string
EnablePushNotifications(PushNotifications& push);
COMMAND("DisablePushNotifications", "Disables push notifications.") std::string DisablePushNotifications(
    PushNotifications& push);
COMMAND("LogState", "Log the current state of the notifications system.") std::string LogState(PushNotifications& push);

}  // namespace features::notifications
