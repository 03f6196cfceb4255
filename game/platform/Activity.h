#pragma once

// The game's way to the phone's plug-ins, and what the phone tells of the game's activity.

#include "engine/device/Plugin.h"
#include "engine/scene/Component.h"
#include "game/composition/LifeCycle.h"

namespace platform {

struct AndroidPluginManager {
    static engine::Plugin* GetPlugin(std::string_view fullyQualifiedClassName);  // none if unknown, and logged
};

// Permissions, other applications, and the same facts that SystemInfo has.
struct ActivityAndroid {
    static engine::Plugin& Get();

    static bool isPackageInstalled(const std::string& packageName);
    static void launchOtherApp(const std::string& packageName);
    static void launchOtherApp(const std::string& packageName, const std::string& url);
    // The answer comes as ActivityManager::onRequestPermissionsResultEvent.
    static void requestPermissions(const std::vector<std::string>& permissions, int requestCode);
    static bool checkSelfPermission(const std::string& permission);
    static bool shouldShowRequestPermissionRationale(const std::string& permission);
    static bool externalStorageAvailable();
};

// Hears the phone's messages on a scene object of its own name.
//
// Whoever is about to cover the game with an activity of its own (a sign-in, an advertisement, the store) calls
// PushIgnoreNextOnResumeEventIfNoNewIntent: the return from it does not count as the player's return, unless a link
// brought him. Pop takes it back when that activity has ended, a frame later.
class COMPONENT() ActivityManager : public engine::Component {
public:
    static inline Event<> onResumeEvent;  // the player is back, not from an activity of ours
    static inline Event<> onResumeNeverIgnoredEvent;
    static inline Event<> onNewIntentEvent;  // opened from a link; before the resume
    static inline Event<const std::string&> onOpenUrlEvent;
    static inline Event<bool> onWindowFocusChangedEvent;
    static inline Event<bool> onRequestPermissionsResultEvent;
    static inline Event<int> onTrimMemoryEvent;

    static void Initialize();  // makes the object, unless it is there
    static void PushIgnoreNextOnResumeEventIfNoNewIntent() { ++ignored; }
    static void PopIgnoreNextOnResumeEventIfNoNewIntent();
    static bool IgnoreNextOnResumeEventIfNoNewIntent() { return ignored > 0; }

    HANDLER void onResume();
    HANDLER void onOpenUrl(std::string url) { onOpenUrlEvent.Raise(url); }
    HANDLER void onNewIntent();
    HANDLER void onWindowFocusChanged(std::string focus) { onWindowFocusChangedEvent.Raise(focus == "1"); }
    HANDLER void onRequestPermissionsResult(std::string granted);
    HANDLER void onTrimMemory(std::string level);

private:
    static inline int ignored = 0;
};

class ActivityEvents : public composition::IActivityEvents {
public:
    ActivityEvents() { ActivityManager::Initialize(); }
    Event<>& Resumed() override { return ActivityManager::onResumeEvent; }
};

}  // namespace platform
