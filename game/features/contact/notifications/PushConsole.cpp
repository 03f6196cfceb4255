/*
 * Turns each console command into a call on PushNotifications and, but for the one that opens the
 * settings, a text to show. Nothing is kept here: the state and its rules belong to the service,
 * and permission results come later through its events.
 */
#include "game/features/contact/notifications/PushConsole.h"

#include "engine/types/Tables.h"
#include "game/features/contact/notifications/PushNotifications.h"
#include "game/foundation/Texts.h"

namespace features::notifications {

std::string RequestAuthorization(PushNotifications& push) {
    // The text is returned before the phone has answered; LogState shows the outcome afterwards.
    push.RequestAuthorization();
    return "Requesting push notification permission from the OS...";
}

std::string GetToken(PushNotifications& push) {
    const std::string token = push.GetToken().value_or("");
    // The service hands out an empty string while it has no token, so emptiness is tested, not
    // just absence.
    return token.empty() ? "No token yet" : "Token: " + token;
}

std::string GetLastOpenedNotification(PushNotifications& push) {
    const auto last = push.GetLastOpenedNotification();
    if (!last) return "No push opened yet";
    std::string text =
        fmt::format("---- Notification ----\nId: {}\nTitle: {}\nBody: {}\n", last->Id, last->Title, last->Body);
    if (!last->Data.Entries().empty()) text += "--- Data\n";
    // Text is printed without quotes, anything else as Json.
    for (auto& [key, value] : last->Data.Entries())
        text += fmt::format("{}: {}\n", key, value.IsText() ? value.Text() : value.Write());
    return text;
}

void OpenNotificationsSettings(PushNotifications& push) { push.OpenSettings(); }

std::string EnablePushNotifications(PushNotifications& push) {
    push.Enable(true);
    return "Push notifications enabled.";
}

std::string DisablePushNotifications(PushNotifications& push) {
    push.Enable(false);
    return "Push notifications disabled.";
}

std::string LogState(PushNotifications& push) {
    // "Push Notifications Enabled?" is false without a token too, even if the player's switch is
    // on.
    return fmt::format(
        "---- Notifications State ----\nAuthorization State: {}\nIs Authorized?: {}\nPush Notifications Enabled?: {}\n"
        "Device Token: {}\nHas Permission Been Requested? {}\n--------------------------------",
        engine::TypeOf<AuthorizationState>.NameOf(static_cast<int>(push.Authorization())),
        TrueOrFalse(push.IsAuthorized()), TrueOrFalse(push.IsPushNotificationsEnabled()), push.GetToken().value_or(""),
        TrueOrFalse(push.HasAuthorizationBeenRequested()));
}

}  // namespace features::notifications
