#pragma once

// Messages that the service sends to the phone, also while the game is closed. The phone gives a token for them once the
// player has allowed it; the service learns that with the device (backend/DeviceRegistration.h).
//
//     push.RequestAuthorization();                               // the phone asks him; the token comes later
//     On opened{push.NotificationOpened, [](const PushNotification& by) { … }};
//
// A link in a message is followed, whether it has opened the game or comes while he plays.

#include "engine/device/Plugin.h"
#include "engine/scene/Component.h"
#include "game/analytics/Events.h"
#include "game/backend/DeviceRegistration.h"
#include "game/composition/SystemComposer.h"
#include "game/platform/DeepLinks.h"

namespace features::notifications {

using persistence::ILocalStorage;

enum class AuthorizationState { NotDetermined, Authorized, Denied };

struct PushNotification {
    KEY("notificationId") std::string Id;
    KEY("title") std::string Title;
    KEY("body") std::string Body;
    KEY("data") Json Data = Json::Object{};
    bool IsRemote() const { return Data["source"].Text() == "remote"; }  // others are the phone's own
    std::string DeeplinkUrl() const { return Data["deepLinkUrl"].Text(); }
};

struct EVENT() PushNotificationEvent {
    std::string NotificationId, Title, Message;
    std::optional<std::string> Metadata, DeeplinkUrl;
};
// Sent when a push notification has been received on foreground
struct EVENT("pushNotificationReceivedWhileGameRunning", "PushNotifications") NotificationReceivedAnalyticEvent
    : PushNotificationEvent {};
// Sent when the user has clicked on a push notification opening the game
struct EVENT("pushNotificationClicked", "PushNotifications") NotificationClickedAnalyticEvent : PushNotificationEvent {
};
// Sent when notification settings changed, and permission to send notifications is granted now.
struct EVENT("notificationsRegistered", "PushNotifications") NotificationsRegisteredEvent {
    std::string NewDeviceToken;
};
// Sent when notification settings changed, and permission to send notifications is not granted now.
struct EVENT("notificationsDeregistered", "PushNotifications") NotificationsDeregisteredEvent {};

// Hears the phone's answers on a scene object of its own name.
class COMPONENT() AndroidNativeListener : public engine::Component {
public:
    static constexpr auto objectName = "NotificationsListener";
    Event<const Json&> Answered, Received;
    HANDLER void AuthorizationResult(std::string response);
    HANDLER void NotificationReceived(std::string response);
};

class PushNotifications final : public backend::IPushNotification {
public:
    PushNotifications(ILocalStorage& storage, analytics::IAnalytics& analytics, platform::DeepLinksController& links,
                      composition::ApplicationLifeCycleEvents& life);

    Event<const PushNotification&> NotificationOpened, NotificationReceived;
    Event<bool> AuthorizationCompleted;  // whether he has allowed it
    // The one before, and the new one; empty while he wants no messages, though it is kept.
    Event<const std::string&, const std::string&> TokenChanged;

    AuthorizationState Authorization() const { return state.Authorization; }
    bool HasAuthorizationBeenRequested() const {  // also where there is nobody to ask
        return !service || state.Authorization != AuthorizationState::NotDetermined;
    }
    bool IsAuthorized() const { return state.Authorization == AuthorizationState::Authorized; }
    void RequestAuthorization();
    void Accept();  // he says yes, and may have switched them off earlier
    void OpenSettings() const;
    std::optional<PushNotification> GetLastOpenedNotification() const;
    void Enable(bool enabled);  // the player's own switch; the phone's stays as it is

    bool IsPushNotificationsEnabled() const override { return state.IsEnabled && !state.DeviceToken.empty(); }
    std::optional<std::string> GetPlayerId() const override { return {}; }
    std::optional<std::string> GetToken() const override { return state.DeviceToken; }

private:
    struct State {
        KEY("Notifications.DeviceToken") std::string DeviceToken;
        KEY("Notifications.PushEnabled") bool IsEnabled = true;
        KEY("Notifications.AuthorizationState") AuthorizationState Authorization = AuthorizationState::NotDetermined;
    };
    AuthorizationState AuthorizationOnPhone() const;  // it may have been granted without the game's asking
    void Answer(const Json& result);
    void Refresh();  // the player may have been in the phone's settings, or have opened the game by a message
    void CheckLastOpened();
    std::optional<PushNotification> OpenedOnPhone() const;
    template <class T> void Report(const PushNotification& notification) const;

    engine::Plugin* const service;  // none on a phone without it
    const persistence::DeviceRecord<State> stored;
    State state;
    bool isRefresh = false;  // the phone's next answer: nobody was asked, it only says how things stand
    analytics::IAnalytics& analytics;
    platform::DeepLinksController& links;
    std::optional<PushNotification> lastOpened;  // each is told once in a run
    Handle<AndroidNativeListener> listener;
    On answered, received, booted, returned;
    Fiber first;
};

struct PushNotificationsSystem : composition::SystemComposer {
    struct Needs {
        ILocalStorage& storage;
        analytics::IAnalytics& analytics;
        platform::DeepLinksController& links;
        composition::ApplicationLifeCycleEvents& life;
    } needs;
    PROVIDES PushNotifications push{needs.storage, needs.analytics, needs.links, needs.life};
};

}  // namespace features::notifications
