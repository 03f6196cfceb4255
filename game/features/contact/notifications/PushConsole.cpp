#include "game/features/contact/notifications/PushConsole.h"

#include "engine/types/Tables.h"
#include "game/features/contact/notifications/PushNotifications.h"

namespace features::notifications {

static PushNotifications& Push() {
    if (auto* push = PushNotifications::Instance()) return *push;
    throw std::runtime_error("The game has not started yet");
}

std::string RequestAuthorization() {
    Push().RequestAuthorization();
    return "Requesting push notification permission from the OS...";
}

std::string GetToken() {
    const std::string token = Push().GetToken().value_or("");
    return token.empty() ? "No token yet" : "Token: " + token;
}

std::string GetLastOpenedNotification() {
    const auto last = Push().GetLastOpenedNotification();
    if (!last) return "No push opened yet";
    std::string text =
        fmt::format("---- Notification ----\nId: {}\nTitle: {}\nBody: {}\n", last->Id, last->Title, last->Body);
    if (!last->Data.Entries().empty()) text += "--- Data\n";
    for (auto& [key, value] : last->Data.Entries())
        text += fmt::format("{}: {}\n", key, value.IsText() ? value.Text() : value.Write());
    return text;
}

void OpenNotificationsSettings() { Push().OpenSettings(); }

std::string EnablePushNotifications() {
    Push().Enable(true);
    return "Push notifications enabled.";
}

std::string DisablePushNotifications() {
    Push().Enable(false);
    return "Push notifications disabled.";
}

std::string LogState() {
    const auto& push = Push();
    const auto word = [](bool yes) { return yes ? "True" : "False"; };
    return fmt::format(
        "---- Notifications State ----\nAuthorization State: {}\nIs Authorized?: {}\nPush Notifications Enabled?: {}\n"
        "Device Token: {}\nHas Permission Been Requested? {}\n--------------------------------",
        engine::TypeOf<AuthorizationState>.NameOf(static_cast<int>(push.Authorization())), word(push.IsAuthorized()),
        word(push.IsPushNotificationsEnabled()), push.GetToken().value_or(""),
        word(push.HasAuthorizationBeenRequested()));
}

}  // namespace features::notifications
