#pragma once

// The way to notifications on phones that have an older plug-in. Notifications.h is the one that the game uses.

#include "engine/device/Plugin.h"

namespace platform {

class AndroidNotifications {
public:
    static constexpr auto className = "org.corvane.notifications.AndroidNotificationsPlugin";

    static void CreateNotificationChannel() { Call("createNotificationChannel"); }
    // Its id; -1 where there is no such plug-in.
    static int ScheduleNotification(int64_t secondsFromNow, const std::string& subtitle,
                                    const std::string& tickerText) {
        auto* plugin = engine::Plugin::Find(className);
        return plugin ? plugin->Call<int>("scheduleNotification", secondsFromNow, subtitle, tickerText) : -1;
    }
    static void CancelNotification(int id) { Call("cancelNotification", id); }
    static void UpdateNotification(int id, int64_t secondsFromNow, const std::string& subtitle,
                                   const std::string& tickerText) {
        Call("updateNotification", id, secondsFromNow, subtitle, tickerText);
    }

private:
    template <class... A> static void Call(const char* method, const A&... arguments) {
        if (auto* plugin = engine::Plugin::Find(className)) plugin->Call(method, arguments...);
    }
};

}  // namespace platform
