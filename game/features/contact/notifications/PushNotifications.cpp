/*
 * Keeps the permission, the device token and the player's switch in step with the phone's plugin.
 * Requests go out through the plugin, and results come back later as text to the listener, which
 * parses them and raises events that the service hears. Answer is where a new token is taken over,
 * saved and announced. At boot and on each return to the foreground, Refresh asks how things stand
 * and looks for a message that has opened the game.
 */
#include "game/features/contact/notifications/PushNotifications.h"

#include "engine/scene/Object.h"
#include "game/analytics/Analytics.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Texts.h"

namespace features::notifications {

static const Category category = "CorvanePushNotifications";

// What can't be read is not told either: a token or the player's name may be in it.
static std::optional<Json> Read(const std::string& told, std::string_view what) {
    auto read = JsonSerializer::ParseText(told);
    // Empty text gives no error line; only text that has content and still fails to parse does.
    if (!read && !told.empty()) Log::Error(category, "The phone's {} can't be read", what);
    return read;
}

void AndroidNativeListener::AuthorizationResult(std::string response) {
    Answered.Raise(Read(response, "answer").value_or(Json()));  // whoever has asked hears that it is over
}
void AndroidNativeListener::NotificationReceived(std::string response) {
    // An unreadable message is dropped, unlike an unreadable answer, since nobody is waiting for
    // it.
    if (auto told = Read(response, "message")) Received.Raise(*told);
}

static std::string NameOf(AuthorizationState state) {
    return std::string(engine::TypeOf<AuthorizationState>.NameOf(static_cast<int>(state)));
}

// The token itself is nobody's business.
static std::string Describe(const Json& answer) {
    using enum AuthorizationState;
    const bool isGranted = answer["granted"].Bool();
    return fmt::format("AuthorizationResult: {}, DeviceToken: {}, Error: {}",
                       NameOf(!answer.IsObject() ? NotDetermined
                              : isGranted        ? Authorized
                                                 : Denied),
                       isGranted && !answer["deviceToken"].Text().empty() ? "(not shown)" : "",
                       answer.IsObject() ? "" : "Dto is null");
}

// None for what is no message, or none of the service.
static std::optional<PushNotification> ReadRemote(const Json& told) {
    // OpenedOnPhone passes a null Json when the phone has told nothing, and it ends here.
    if (!told.IsObject()) return std::nullopt;
    auto notification = JsonSerializer::FromJson<PushNotification>(told);
    return notification.IsRemote() ? std::optional(std::move(notification)) : std::nullopt;
}

PushNotifications::PushNotifications(ILocalStorage& storage, analytics::IAnalytics& analytics,
                                     platform::DeepLinksController& links,
                                     composition::ApplicationLifeCycleEvents& life)
    : service(engine::Plugin::Find("org.corvane.notifications.CorvaneNotificationsPlugin")),
      stored(storage, "PushNotifications", "State"),
      state(stored.Load()),
      analytics(analytics),
      links(links) {
    // Without the plugin nothing is subscribed, so no answer, message or refresh ever comes, and
    // requests do nothing.
    if (!service) {
        analytics.LogEvent(analytics::ClientErrorEvent{.errorName = "push-notifications"});
        return;
    }
    listener = &engine::Object::Create(AndroidNativeListener::objectName).Add<AndroidNativeListener>();
    answered = On(listener->Answered, [this](const Json& result) { Answer(result); });
    received = On(listener->Received, [this](const Json& told) {
        Log::Debug(category, "OnNotificationReceived: {}", told["notificationId"].Text());
        const auto notification = ReadRemote(told);
        // The phone's own notifications stop here: no link, no event, no analytics.
        if (!notification) return;
        if (!notification->DeeplinkUrl().empty()) this->links.NotifyDeepLinkHandlers(notification->DeeplinkUrl());
        NotificationReceived.Raise(*notification);
        Report<NotificationReceivedAnalyticEvent>(*notification);
    });
    booted = On(life.BootCompleted, [this] {
        service->Call("initialize");
        // Only the copy in memory changes here; it is saved with the next answer or turn of the
        // switch. If the phone already allows messages, the state is Authorized at once, and the
        // token follows with the answer to Refresh.
        if (!HasAuthorizationBeenRequested()) state.Authorization = AuthorizationOnPhone();  // some phones never ask
        Log::Debug(category,
                   "CorvanePushNotificationsService.Initialize: HasAuthorizationBeenRequested: {}, IsAuthorized: {}, "
                   "AuthorizationState: {}",
                   TrueOrFalse(HasAuthorizationBeenRequested()), TrueOrFalse(IsAuthorized()), NameOf(Authorization()));
        // The service is passed as a parameter, which the coroutine keeps across the wait, instead
        // of being captured by a lambda that is gone by then.
        first.Start([](this auto, PushNotifications* self) -> Routine<> {
            co_await FiberHelper::WaitForFrames(10);
            self->Refresh();
        }(this));
    });
    returned = On(life.ApplicationWillEnterForeground, [this] { Refresh(); });
}

void PushNotifications::RequestAuthorization() {
    // The flag only chooses the label in Answer's log line. It is cleared here, so whoever means a
    // refresh must set it after this call.
    isRefresh = false;
    if (service) service->Call("requestAuthorization");
}
void PushNotifications::Accept() {
    Enable(true);
    RequestAuthorization();
}
void PushNotifications::OpenSettings() const {
    if (service) service->Call("openNotificationSettings");
}

void PushNotifications::Enable(bool enabled) {
    // Setting the same value again neither saves nor raises anything.
    if (std::exchange(state.IsEnabled, enabled) == enabled) return;
    stored.Save(state);
    // Copies, so that listeners get steady values even if one of them changes the state. With the
    // token "abc", switching off raises ("abc", "") and switching on raises ("", "abc"); the
    // stored token stays in both cases.
    const std::string token = state.DeviceToken, none;
    enabled ? TokenChanged.Raise(none, token) : TokenChanged.Raise(token, none);
}

void PushNotifications::Refresh() {
    // A player who was never asked must not meet the phone's question merely by coming back to the
    // game. A refusal counts as known too. Without the plugin the first test is already true, so
    // the phone is not read.
    const bool isKnown = HasAuthorizationBeenRequested() || AuthorizationOnPhone() != AuthorizationState::NotDetermined;
    if (isKnown) {
        RequestAuthorization();
        // Must follow RequestAuthorization, which clears it.
        isRefresh = true;
    }
    CheckLastOpened();
}

// Needs the plugin: it is called without a check, so callers have to make sure that there is one.
AuthorizationState PushNotifications::AuthorizationOnPhone() const {
    const Json settings = Read(service->Call<std::string>("getNotificationSettings"), "settings").value_or(Json());
    // The number is forced into the enum's range before the cast: 5 becomes 2, Denied, and -1
    // becomes 0, NotDetermined.
    const auto current =
        static_cast<AuthorizationState>(std::clamp<int64_t>(settings["authorizationState"].Int(), 0, 2));
    Log::Debug(category, "setting: {}", settings.IsNull() ? "null" : NameOf(current));
    return current;
}

// The token comes from the answer, but the authorization is read anew from the phone's settings.
// The state is saved before any event is raised, so listeners find the new one. Going from
// Authorized with "abc" to Denied without a token logs the deregistration, raises
// TokenChanged("abc", "") and then AuthorizationCompleted(false).
void PushNotifications::Answer(const Json& result) {
    const State before = state;
    state.DeviceToken = result["granted"].Bool() ? result["deviceToken"].Text() : "";
    state.Authorization = AuthorizationOnPhone();
    Log::Debug(category, "{}: {}",
               isRefresh ? "RefreshAuthorizationStatus.OnCompleted" : "RequestAuthorization.OnAuthorizationCompleted",
               Describe(result));
    if (!result.IsObject()) Log::Error(category, "Authorization Failed: Dto is null");
    stored.Save(state);
    if (state.DeviceToken != before.DeviceToken || state.Authorization != before.Authorization) {
        // Says only whether there is a token, to keep the token itself out of the log.
        const auto describe = [](const State& one) {
            return fmt::format("{} - {}", NameOf(one.Authorization), one.DeviceToken.empty() ? "no token" : "a token");
        };
        Log::Debug(category, "Previous Settings: {}", describe(before));
        Log::Debug(category, "New Settings: {}", describe(state));
        // A new token under an unchanged permission is registered as well. Permission without a
        // token logs neither event.
        if (IsAuthorized() && !state.DeviceToken.empty()) {
            NotificationsRegisteredEvent event;
            event.NewDeviceToken = state.DeviceToken;
            analytics.LogEvent(event);
        } else if (!IsAuthorized() && before.Authorization == AuthorizationState::Authorized) {
            analytics.LogEvent(NotificationsDeregisteredEvent());
        }
    }
    if (state.DeviceToken != before.DeviceToken) TokenChanged.Raise(before.DeviceToken, state.DeviceToken);
    // Raised even if nothing has changed, for those who wait for an end to their request.
    AuthorizationCompleted.Raise(IsAuthorized());
}

std::optional<PushNotification> PushNotifications::OpenedOnPhone() const {
    const auto told =
        service ? Read(service->Call<std::string>("getLastNotificationOpened"), "latest message") : std::nullopt;
    Log::Debug(category, "GetLastOpenedNotification: {}", told ? (*told)["notificationId"].Text() : "none");
    return ReadRemote(told.value_or(Json()));
}

std::optional<PushNotification> PushNotifications::GetLastOpenedNotification() const {
    auto opened = OpenedOnPhone();
    // The phone's word goes first; the remembered message serves when the phone has none to tell.
    return opened ? opened : lastOpened;
}

void PushNotifications::CheckLastOpened() {
    const auto opened = OpenedOnPhone();
    // The phone may name the same message at every return to the game; its Id keeps the link from
    // being followed twice.
    if (!opened || (lastOpened && lastOpened->Id == opened->Id)) return;
    // Remembered before anyone is told, so a listener that leads back here finds it already
    // handled.
    lastOpened = opened;
    if (!opened->DeeplinkUrl().empty()) links.NotifyDeepLinkHandlers(opened->DeeplinkUrl());
    NotificationOpened.Raise(*opened);
    Report<NotificationClickedAnalyticEvent>(*opened);
}

// T needs the fields of PushNotificationEvent. The link stays unset, not empty, when the message
// has none.
template <class T> void PushNotifications::Report(const PushNotification& notification) const {
    T event;
    event.NotificationId = notification.Id;
    event.Title = notification.Title;
    event.Message = notification.Body;
    event.Metadata = notification.Data.Write();
    if (!notification.DeeplinkUrl().empty()) event.DeeplinkUrl = notification.DeeplinkUrl();
    analytics.LogEvent(event);
}

}  // namespace features::notifications
