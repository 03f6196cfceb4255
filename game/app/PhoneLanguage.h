#pragma once

// Whoever gives his phone another language finds it in the game as he comes back: on the map at once, or as soon as the story
// has been told, elsewhere from the next screen on. The same holds for a language chosen by command.

#include "engine/scene/Application.h"
#include "game/foundation/Localization.h"
#include "game/home/HomeScreen.h"
#include "game/platform/SystemInfo.h"

namespace app {

inline foundation::DeviceLanguage LanguageOfPhone() {
    return {platform::SystemInfo::GetSystemLanguage(), platform::SystemInfo::GetLocaleCountryCode()};
}

struct PhoneLanguageSystem : composition::SystemComposer {
    struct Needs {
        foundation::LocalizationRuntime& localization;
        foundation::FullScreenManager& screens;
    } needs;
    foundation::Fiber change;
    foundation::LanguageCode shown = needs.localization.CurrentLanguageCode();
    foundation::On returned{engine::Application::FocusChanged, [this](bool isBack) {
                                if (isBack) needs.localization.TakeOver(LanguageOfPhone());
                            }};
    foundation::On frame{engine::Application::FrameBegan, [this] {
                             const auto now = needs.localization.CurrentLanguageCode();
                             if (std::exchange(shown, now) == now) return;
                             change.Start(ShowMapAnew(needs.screens));
                         }};

    static foundation::Routine<> ShowMapAnew(foundation::FullScreenManager& screens) {
        co_await screens.WaitForChange();  // it may lead to a level
        while (auto map = std::dynamic_pointer_cast<home::MainMapState>(screens.Top())) {
            if (!map->IsStoryInProgress()) co_return co_await screens.ChangeToSameScreen();
            co_await foundation::Frame{};
        }
    }
};

}  // namespace app
