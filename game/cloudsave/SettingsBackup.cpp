#include "game/cloudsave/SettingsBackup.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/device/WebRequest.h"
#include "game/backend/Support.h"
#include "game/cloudsave/SettingsSync.h"
#include "game/foundation/Constants.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace cloudsave {

using engine::WebRequest;

static const Category category = "UserSettingsBackup", outcome = "Configuration";
constexpr const char* retryTimer = "backupRetry";

UserSettingsBackupInitializationData UserSettingsBackupSystem::InitializationData(backend::Backend& service) {
    const bool hasPlace = !Constants::USER_SETTINGS_BACKUP_URL.empty();
    return {Constants::USER_SETTINGS_BACKUP_URL, Constants::GAME_ID, Constants::HMAC_SIGNATURE_SECRET,
            hasPlace ? nullptr : &service};
}

UserSettingsBackup::UserSettingsBackup(UserSettingsBackupInitializationData data, persistence::UserSettings& settings,
                                       ConfigGetter<BackupConfiguration> config, persistence::TimeTracker& timers,
                                       composition::ILifeCycle& life, platform::InstallId& installId,
                                       levelplay::MainLevelsManager& levels,
                                       const UserSettingsCloudSynchronizer& progress)
    : data(std::move(data)),
      settings(settings),
      config(std::move(config)),
      timers(timers),
      installId(installId),
      levels(levels),
      progress(progress) {
    const auto send = [this] {
        if (upload.IsTerminated()) upload.Start(SynchronizeIfAllowed());
    };
    booted = On(life.BootCompleted, send);
    returned = On(life.ApplicationWillEnterForeground, send);
    checker.Start(Check());
}

bool UserSettingsBackup::IsDue() const {
    return config->Enabled && !progress.IsAnothers() &&
           levels.GetFarthestUnlockedHumanNumber() >= config->LevelRequired &&
           (!latest || persistence::GetNow() - *latest >= config->BackupInterval);
}

Routine<> UserSettingsBackup::SynchronizeIfAllowed() {
    if (!IsDue()) co_return;
    if (auto timer = timers.GetTimer(retryTimer); timer && config->RetryInterval != -1) {
        co_await Wait{static_cast<float>(timer->GetTimeLeftInSeconds())};
        if (!IsDue()) co_return;  // somebody else has logged in meanwhile
    }
    latest = persistence::GetNow();
    needToUpload = false;

    const Problem problem = co_await (data.Service ? SendToService() : SendToAddress());
    if (!problem) co_return;
    if (problem->empty())
        Log::Info(outcome, "Uploading success");
    else
        Failed(*problem);
}

Routine<UserSettingsBackup::Problem> UserSettingsBackup::SendToService() {
    const auto reply = co_await data.Service->Call(backend::SaveProgressCopy, {engine::ToBase64(Packed())});
    co_return reply.WasSuccessful() ? "" : "The service has refused it: " + reply.errorInfo;
}

Routine<UserSettingsBackup::Problem> UserSettingsBackup::SendToAddress() {
    const auto request = MakeRequest();
    Log::Info(category, "Sending Request: \nUrl: {}\nMethod: {}", request->url, request->method);
    request->Send();
    while (!request->IsDone()) co_await Frame{};
    // The server's own words, if it has any.
    if (request->Status() >= 400) co_return request->Body().empty() ? request->Error() : request->Body();
    if (!request->Error().empty()) co_return "Connection seems to be unstable";
    const auto answer = JsonSerializer::ParseText(request->Body());
    if (!answer || !answer->IsObject())
        co_return fmt::format("Invalid response body with status code {}", request->Status());
    constexpr int accepted = 0, badRequest = 10, unauthorized = -7;
    const int64_t code = (*answer)["returnCode"].Int();  // accepted, too, if it names none
    if (code == badRequest || code == unauthorized) co_return request->Body();
    if (code == accepted) co_return "";
    Log::Warning(outcome, "Backup returnCode {} is not being handled", code);
    co_return std::nullopt;
}

void UserSettingsBackup::Failed(const std::string& why) {
    if (config->RetryInterval != -1) {
        timers.AddTimer(retryTimer, config->RetryInterval);
        needToUpload = true;
    }
    Log::Warning(outcome, "Uploading failed : {}", why);
}

Routine<> UserSettingsBackup::Check() {
    for (;; co_await Wait{1})
        if (needToUpload && IsDue() && upload.IsTerminated()) upload.Start(SynchronizeIfAllowed());
}

std::string UserSettingsBackup::Packed() const {
    Json privateSettings, publicSettings;
    settings.UserSettingsToHashTable(privateSettings, publicSettings);
    return engine::Gzip(JsonSerializer::WriteText(
        Json::Object{{"privateSettings", privateSettings}, {"publicSettings", publicSettings}}));
}

std::shared_ptr<WebRequest> UserSettingsBackup::MakeRequest() const {
    const std::string packed = Packed();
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

bool BackupRestorer::TryRestore(const std::string& backupData) const { return settings.Restore(backupData); }

}  // namespace cloudsave
