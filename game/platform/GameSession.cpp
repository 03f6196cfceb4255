#include "game/platform/GameSession.h"

#include "engine/base/DateTime.h"
#include "engine/scene/Application.h"
#include "game/foundation/Dates.h"
#include "game/platform/SystemInfo.h"

namespace platform {

using engine::Application;
using engine::DateTime;

constexpr auto written = "0:d/M/yyyy HH:mm:ss";  // earlier versions began it so

GameSessionManager::GameSessionManager(ConfigurationService& configuration, ILocalStorage& storage)
    : config(configuration.GetConfiguration<GameSessionConfig>()),
      lastMinimise(storage.Unsigned("", "DirectorLastMinimise")),
      lastVersion(storage.Unsigned("", "GameSessionManagerLastMinorVersion")),
      firstFrame(Application::FrameBegan,
                 [this] {
                     firstFrame.End();
                     CheckNewSession();
                 }),
      focus(Application::FocusChanged, [this](bool isBack) { isBack ? CheckNewSession() : KeepTime(); }),
      quitting(Application::Quitting, [this] {
          KeepTime();
          lastVersion->Save(SystemInfo::GetVersionName());
      }) {}

void GameSessionManager::KeepTime() const { lastMinimise->Save(DateTime::UtcNow().Format(written)); }

void GameSessionManager::CheckNewSession() {
    const auto left = ParseDateTimeCultureSafe(lastMinimise->Load(), written);
    const std::string before = lastVersion->Load(), now = SystemInfo::GetVersionName();
    const bool wasAway = !left || DateTime::UtcNow() - *left >= config->PlayPauseForNewSession + 1.0;
    const bool isUpdated = SystemInfo::ParseMinorVersion(before) != SystemInfo::ParseMinorVersion(now) ||
                           SystemInfo::ParsePatchVersion(before) != SystemInfo::ParsePatchVersion(now);
    KeepTime();
    lastVersion->Save(now);
    if (!wasAway && !isUpdated) return;
    hasGottenNewSessionAfterBoot = true;
    consumed.clear();
    NewSessionStarted.Raise();
}

}  // namespace platform
