#include "game/platform/Notifications.h"

#include "engine/base/Clock.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/Dates.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LineEnds.h"
#include "game/foundation/Texts.h"
#include "game/platform/Activity.h"

namespace platform {

constexpr const char *important = "default", *unintrusive = "unintrusive";

LocalNotifications::LocalNotifications(ILocalStorage& storage, composition::ApplicationLifeCycleEvents& life)
    : service(engine::Plugin::Find("LocalNotifications")),
      stored(storage, "LocalNotifications", "Notifications"),
      state(stored.Load()) {
    if (!stored.Exists()) state.AreEnabled = true;  // until he says otherwise
    NoteShown();
    std::erase_if(state.Scheduled, [](auto& one) { return one.UtcWhen < DateTime::UtcNow(); });
    if (!service) return;
    // With the names that the phone's own settings show, and how much it makes of a message.
    service->Call("registerChannel", important, "Default", "Normal notifications", "high");
    service->Call("registerChannel", unintrusive, "Unintrusive", "Unintrusive notifications", "default");
    told = On(service->Told, [this](const std::string& what, const Json& delivered) {
        if (what != "delivered") return;
        const Json opened = service->Invoke("lastOpened", {});  // he may have come back by this very one
        Receive(delivered, !opened.IsNull() && opened["id"] == delivered["id"]);
    });
    booted = On(life.BootCompleted, [this] {
        if (const Json opened = service->Invoke("lastOpened", {}); !opened.IsNull()) Receive(opened, true);
    });
}

void LocalNotifications::Receive(const Json& delivered, bool hasOpenedGame) {
    if (!delivered["notification"].IsObject()) return;  // somebody else's
    auto notification = JsonSerializer::FromJson<Notification>(delivered["notification"]);
    if (notification.Id.empty()) return;
    // Not the one that was planned under the same id meanwhile.
    std::erase_if(state.Scheduled,
                  [&](auto& one) { return one.Id == notification.Id && one.UtcWhen == notification.UtcWhen; });
    stored.Save(state);
    NotificationReceived.Raise(notification, hasOpenedGame);
}

// ---- One a day ----

// None was shown yet: nothing is earlier than that, also not by a clock west of Greenwich.
static int DayOf(DateTime utc) {
    return utc == DateTime() ? 0 : GetDayIDFromDate(utc.AddSeconds(engine::Clock::UtcOffsetSeconds()));
}

// What was posted and has not come while he was playing. Asked before anything is forgotten.
void LocalNotifications::NoteShown() {
    for (auto& one : state.Scheduled)
        if (one.PlatformId && one.UtcWhen < DateTime::UtcNow())
            state.LatestShown = std::max(state.LatestShown, one.UtcWhen);
}

bool LocalNotifications::IsOfItsDay(const Notification& notification) const {
    const auto rank = [](auto& one) { return std::tuple(!one.IsImportant, one.IsSmall, one.UtcWhen, one.Id); };
    const int day = DayOf(notification.UtcWhen);
    return day != DayOf(state.LatestShown) && std::ranges::none_of(state.Scheduled, [&](auto& one) {
               return DayOf(one.UtcWhen) == day && one.UtcWhen >= DateTime::UtcNow() && rank(one) < rank(notification);
           });
}

void LocalNotifications::PostOneADay(const std::string& changed) {
    for (auto& one : state.Scheduled) {
        if (one.UtcWhen < DateTime::UtcNow()) continue;
        if (!IsOfItsDay(one))
            Withdraw(one);
        else if (!one.PlatformId || one.Id == changed)
            Post(one);
    }
    stored.Save(state);
}

void LocalNotifications::Withdraw(Notification& notification) {
    if (const int id = std::exchange(notification.PlatformId, 0); id && service) service->Invoke("cancel", {id});
}

void LocalNotifications::Post(Notification& notification) {
    if (!service || !state.AreEnabled) return;
    const Json data = Json::Object{{"fireTime", notification.UtcWhen.ToUnixMilliseconds()},
                                   {"channel", notification.IsImportant ? important : unintrusive},
                                   {"title", notification.Title},
                                   {"text", notification.Body},
                                   {"smallIcon", "notification_icon_small"},  // of the game's package
                                   {"largeIcon", "app_icon_corvane"},
                                   {"picture", notification.IconUrl},
                                   {"notification", JsonSerializer::ToJson(notification)}};
    if (notification.PlatformId) {
        service->Invoke("update", {notification.PlatformId, data});
    } else {
        notification.PlatformId = static_cast<int>(service->Invoke("post", {data}).Int());
    }
}

void LocalNotifications::ScheduleNotification(Notification notification) {
    if (Trim(notification.Id).empty()) return;
    for (auto* text : {&notification.Title, &notification.Body}) *text = WithoutLineEnds(std::move(*text));
    NoteShown();
    const auto old = std::ranges::find(state.Scheduled, notification.Id, &Notification::Id);
    if (old != state.Scheduled.end()) {
        // One that has come meanwhile is no longer there to be changed.
        notification.PlatformId = old->UtcWhen > DateTime::UtcNow() ? old->PlatformId : 0;
        state.Scheduled.erase(old);
    }
    if (notification.UtcWhen < DateTime::UtcNow()) Withdraw(notification);  // what the phone has is no longer true
    state.Scheduled.push_back(notification);
    PostOneADay(notification.Id);
    if (notification.UtcWhen >= DateTime::UtcNow()) NotificationScheduled.Raise(notification);
}

void LocalNotifications::Cancel(const std::function<bool(const Notification&)>& which) {
    NoteShown();
    const auto gone = std::erase_if(state.Scheduled, [&](auto& one) {
        if (!which(one)) return false;
        if (one.UtcWhen >= DateTime::UtcNow()) Withdraw(one);
        return true;
    });
    if (gone) PostOneADay();
}
void LocalNotifications::CancelNotification(const std::string& id) {
    Cancel([&](auto& one) { return one.Id == id; });
}
void LocalNotifications::CancelAllNotificationsWithGroupId(const std::string& groupId) {
    Cancel([&](auto& one) { return one.GroupId == groupId; });
}

bool LocalNotifications::Contains(const std::string& id) const {
    const auto found = std::ranges::find(state.Scheduled, id, &Notification::Id);
    return found != state.Scheduled.end() && found->UtcWhen >= DateTime::UtcNow();
}

void LocalNotifications::EnableNotifications() {
    if (std::exchange(state.AreEnabled, true)) return;
    std::erase_if(state.Scheduled, [](auto& one) { return one.UtcWhen < DateTime::UtcNow(); });
    PostOneADay();
}

void LocalNotifications::DisableNotifications() {
    if (!std::exchange(state.AreEnabled, false)) return;
    NoteShown();
    if (service) service->Invoke("cancelAll", {});
    for (auto& one : state.Scheduled) one.PlatformId = 0;
    stored.Save(state);
}

// ---- AskForNotifications ----

constexpr auto permission = "android.permission.POST_NOTIFICATIONS";

bool AskForNotifications::IsRegisteredForNotifications() const {
    return ActivityAndroid::checkSelfPermission(permission);
}

void AskForNotifications::UserNotificationAcceptance() {
    stored.Save({.Accepted = true});
    notifications.EnableNotifications();
    ActivityAndroid::requestPermissions({permission}, 0);
}

}  // namespace platform
