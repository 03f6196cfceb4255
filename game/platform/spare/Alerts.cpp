#include "game/platform/spare/Alerts.h"

#include "engine/scene/Scene.h"
#include "game/foundation/LineEnds.h"
#include "game/platform/Activity.h"

namespace platform {

void AndroidAlertViewNativeBridge::AlertViewClosed(std::string response) {
    if (response == "accepted")
        ClosingResult = 1;
    else if (response == "cancelled")
        ClosingResult = 0;
    else if (response == "neutral")
        ClosingResult = 2;
}

Routine<int> PlatformAlertView::Show(std::string title, std::string message, std::string button0Text,
                                     std::string button1Text) {
    constexpr const char* objectName = "AlertView";  // answers find it by this name, so there is one at a time
    while (engine::Scene::Find(objectName)) co_await Frame{};
    auto& bridge = engine::Object::Create(objectName).Add<AndroidAlertViewNativeBridge>();
    Handle<AndroidAlertViewNativeBridge> open = bridge;
    OnExit destroy{[&] {
        if (open) open->GetObject().DestroyNow();
    }};

    for (auto* text : {&title, &message, &button0Text, &button1Text}) *text = WithoutLineEnds(std::move(*text));
    auto& plugin = *AndroidPluginManager::GetPlugin("org.corvane.platformalertview.AlertView");
    if (button1Text.empty()) {
        plugin.Call("showAlert", title, message, button0Text, objectName, "AlertViewClosed");
    } else {
        plugin.Call("showAlert", title, message, button1Text, button0Text, objectName, "AlertViewClosed");
    }
    while (open && open->ClosingResult < 0) co_await Frame{};
    co_return open ? open->ClosingResult : 2;
}

}  // namespace platform
