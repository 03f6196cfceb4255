#include "game/cloudsave/SettingsBackup.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/device/WebRequest.h"
#include "game/foundation/Constants.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace cloudsave {

using engine::WebRequest;

static const Category category = "UserSettingsBackup";
constexpr const char* retryTimer = "backupRetry";

UserSettingsBackupInitializationData UserSettingsBackupSystem::InitializationData(
    const backend::GwsCoreSetupData& service) {
    if (Constants::USER_SETTINGS_BACKUP_URL.empty())
        return {service.cloudUrl + "/backup", Constants::GAME_ID, service.sharedGameSecret};
    return {Constants::USER_SETTINGS_BACKUP_URL, Constants::GAME_ID, Constants::HMAC_SIGNATURE_SECRET};
}

UserSettingsBackup::UserSettingsBackup(UserSettingsBackupInitializationData data, persistence::UserSettings& settings,
                                       ConfigGetter<BackupConfiguration> config, persistence::TimeTracker& timers,
                                       composition::ILifeCycle& life, platform::InstallId& installId,
                                       levelplay::MainLevelsManager& levels)
    : data(std::move(data)),
      settings(settings),
      config(std::move(config)),
      timers(timers),
      installId(installId),
      levels(levels) {
    const auto send = [this] {
        if (upload.IsTerminated()) upload.Start(SynchronizeIfAllowed());
    };
    booted = On(life.BootCompleted, send);
    returned = On(life.ApplicationWillEnterForeground, send);
    checker.Start(Check());
}

bool UserSettingsBackup::IsDue() const {
    return config->Enabled && levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired &&
           (!latest || persistence::GetNow() - *latest >= config->BackupInterval);
}

Routine<> UserSettingsBackup::SynchronizeIfAllowed() {
    if (!IsDue()) co_return;
    if (auto timer = timers.GetTimer(retryTimer); timer && config->RetryInterval != -1)
        co_await Wait{static_cast<float>(timer->GetTimeLeftInSeconds())};
    latest = persistence::GetNow();
    needToUpload = false;

    const auto request = MakeRequest();
    request->Send();
    while (!request->IsDone()) co_await Frame{};
    const auto answer = JsonSerializer::ParseText(request->Body());
    if (request->Status() == 0) {
        Failed("Connection seems to be unstable");
    } else if (!request->Error().empty()) {
        Failed(request->Error());
    } else if (!answer || !answer->Has("returnCode") || std::as_const(*answer)["returnCode"].Int() != 0) {
        Failed(fmt::format("Invalid response body with status code {}", request->Status()));
    } else {
        Log::Info(category, "Uploading success");
    }
}

void UserSettingsBackup::Failed(const std::string& why) {
    if (config->RetryInterval != -1) {
        timers.AddTimer(retryTimer, config->RetryInterval);
        needToUpload = true;
    }
    Log::Warning(category, "Uploading failed : {}", why);
}

Routine<> UserSettingsBackup::Check() {
    for (;; co_await Wait{1})
        if (needToUpload && IsDue() && upload.IsTerminated()) upload.Start(SynchronizeIfAllowed());
}

std::shared_ptr<WebRequest> UserSettingsBackup::MakeRequest() const {
    Json privateSettings, publicSettings;
    settings.UserSettingsToHashTable(privateSettings, publicSettings);
    const std::string packed = engine::Gzip(JsonSerializer::WriteText(
        Json::Object{{"privateSettings", privateSettings}, {"publicSettings", publicSettings}}));
    const std::string install = installId.Get();
    const auto sender =
        install.empty() ? std::pair("deviceUid", platform::SystemInfo::GetDeviceId()) : std::pair("installId", install);

    auto request = std::make_shared<WebRequest>(data.UserSettingsBackupUrl + "/save", "POST");
    request->form = {
        {.name = sender.first, .content = sender.second},
        {.name = "game", .content = data.GameId},
        {.name = "userSettings", .content = packed, .fileName = "userSettings.gzip", .type = "application/gzip"}};
    const Json message =
        Json::Object{{sender.first, sender.second}, {"game", data.GameId}, {"userSettings", engine::ToBase64(packed)}};
    request->headers = {
        {"x-corvane-backup-signature", engine::ToHex(engine::HmacSha256(data.HmacSignatureSecret, message.Write()))}};
    return request;
}

}  // namespace cloudsave
