#include "game/platform/Activity.h"

#include "engine/base/Files.h"
#include "engine/scene/Scene.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Routine.h"

namespace platform {

static const Category category = "CorvaneAndroidPlayer";

engine::Plugin* AndroidPluginManager::GetPlugin(std::string_view className) {
    engine::Plugin* plugin = engine::Plugin::Find(className);
    if (!plugin) Log::Error(category, "Failed to get plugin named {}", className);
    return plugin;
}

engine::Plugin& ActivityAndroid::Get() {
    static engine::Plugin& plugin = *AndroidPluginManager::GetPlugin("org.corvane.activity.ActivityPlugin");
    return plugin;
}
bool ActivityAndroid::isPackageInstalled(const std::string& packageName) {
    return Get().Call<bool>("isPackageInstalled", packageName);
}
void ActivityAndroid::launchOtherApp(const std::string& packageName) { Get().Call("launchOtherApp", packageName); }
void ActivityAndroid::launchOtherApp(const std::string& packageName, const std::string& url) {
    Get().Call("launchOtherApp", packageName, url);
}
void ActivityAndroid::requestPermissions(const std::vector<std::string>& permissions, int requestCode) {
    Get().Call("requestPermissions", engine::Json::Array(permissions.begin(), permissions.end()), requestCode);
}
bool ActivityAndroid::checkSelfPermission(const std::string& permission) {
    return Get().Call<bool>("checkSelfPermission", permission);
}
bool ActivityAndroid::shouldShowRequestPermissionRationale(const std::string& permission) {
    return Get().Call<bool>("shouldShowRequestPermissionRationale", permission);
}

bool ActivityAndroid::externalStorageAvailable() { return Get().Call<bool>("externalStorageAvailable"); }

void ActivityManager::Initialize() {
    ActivityAndroid::Get();  // from now on it tells
    if (!engine::Scene::FindFirst<ActivityManager>()) engine::Object::Create("ActivityManager").Add<ActivityManager>();
}

void ActivityManager::PopIgnoreNextOnResumeEventIfNoNewIntent() {
    FiberCtrl::Pool.Run(
        [](this auto) -> Routine<> {
            co_await Frame{};
            ignored = std::max(0, ignored - 1);
        }(),
        false);
}

void ActivityManager::onResume() {
    if (ignored < 1) onResumeEvent.Raise();
    onResumeNeverIgnoredEvent.Raise();
    ignored = 0;
}

void ActivityManager::onNewIntent() {
    onNewIntentEvent.Raise();
    ignored = 0;
}

void ActivityManager::onRequestPermissionsResult(std::string granted) {
    const std::string answer = engine::ToLower(granted);
    if (answer != "true" && answer != "false") throw std::invalid_argument("No answer about permissions: " + granted);
    onRequestPermissionsResultEvent.Raise(answer == "true");
}

void ActivityManager::onTrimMemory(std::string level) {
    size_t end = 0;
    const int number = std::stoi(level, &end);
    if (end != level.size()) throw std::invalid_argument("No level of memory: " + level);
    onTrimMemoryEvent.Raise(number);
}

}  // namespace platform
