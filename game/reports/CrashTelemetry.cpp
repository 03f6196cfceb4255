#include "game/reports/CrashTelemetry.h"

#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/Threads.h"
#include "engine/device/Plugin.h"
#include "engine/device/WebRequest.h"
#include "engine/scene/Application.h"
#include "game/backend/CloudRequestRunner.h"
#include "game/foundation/Constants.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Texts.h"
#include "game/home/MapTools.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/SystemInfo.h"

namespace reports {

using engine::Files;
using engine::Plugin;
using platform::SystemInfo;

// For steps that are told if they fail; all else goes by TellOfCrashes.
template <class... Texts> static void TellOrThrow(const std::string& what, const Texts&... texts) {
    if (Plugin* telemetry = Plugin::Find("CrashTelemetry")) telemetry->Call(what, texts...);
}

// ---- Log lines ----

std::vector<std::string> LogLevels() { return {"Trace", "Debug", "Info", "Warning", "Error", "Fatal", "Off"}; }

bool CrashTelemetryTransportConfiguration::ShouldLog(const std::string& category, Log::Level level) const {
    return IsEnabled && !category.empty() && std::ranges::any_of(AllowedLogs, [&](const AllowedLogDto& allowed) {
               static const std::vector<std::string> levels = LogLevels();
               const auto least = std::ranges::find(levels, allowed.MinLevel);
               return allowed.Category == category && static_cast<int>(level) >= least - levels.begin();
           });
}

void CrashTelemetryTransport::Log(Log::Level level, const std::string& category, const std::string& message) {
    if (!config->ShouldLog(category, level)) return;
    const char* kind = level >= Log::Level::Error ? "Error" : level == Log::Level::Warning ? "Warning" : "Info";
    auto tell = [=, text = fmt::format("[{}] {}", category, message)] { TellOfCrashes("message", text, kind); };
    if (engine::MainThread::IsCurrent())
        tell();
    else
        engine::MainThread::Post(tell);
}

// ---- Attachments ----

std::string GetPreferencesAsJson() { return persistence::SettingsToString(); }

CrashAttachments::CrashAttachments() : folder(Files::DataFolder() + "/CrashAttachments") {}

void CrashAttachments::Register(const std::string& name, std::function<std::string()> describe) {
    if (std::ranges::any_of(providers, [&](auto& provider) { return provider.first == name; }))
        throw std::invalid_argument("Attachment with name " + name + " is already registered");
    providers.emplace_back(name, std::move(describe));
}

// Whatever has gone wrong may go wrong here too: one step that fails is told, and keeps nothing else from being tried.
template <class Step> static void Try(std::string_view what, Step step) {
    try {
        step();
    } catch (const std::exception& error) {
        TellOfCrashes("breadcrumb", fmt::format("CrashAttachmentsService/{}: {}", what, error.what()));
    }
}

Json CrashAttachments::Describe() const {
    Json all = Json::Object{};
    for (auto& [name, describe] : providers) {
        try {
            all[name] = describe();
        } catch (...) {
            all[name] = engine::CurrentExceptionText();
        }
    }
    return all;
}

void CrashAttachments::Store() {
    constexpr size_t longestProperty = 255;
    const std::string name = engine::NewUuid() + ".json";
    Json all;
    std::string text;
    Try("GetCrashAttachments failed to generate crash attachments", [&] {
        all = Describe();
        text = all.Write();
    });
    if (text.empty()) return;
    Try("TryAttachAttachmentsToSession failed", [&] {
        TellOrThrow(
            "sessionProperty", "CRASH_ATTACHMENT_URL",
            fmt::format("{}{}/crash-attachments/production/{}", Constants::LIVE_OPS_URL, Constants::GAME_ID, name));
        for (auto& [part, value] : all.Entries())
            if (value.Text().size() <= longestProperty) TellOrThrow("sessionProperty", part, value.Text());
    });
    Try("TryStoreCrashAttachment IOException occurred. Sending attachments without storing them on disk", [&] {
        unwritten[name] = text;
        Keep(name, text);
        unwritten.erase(name);
    });
}

void CrashAttachments::Keep(const std::string& name, const std::string& text) const {
    constexpr size_t most = 10;  // of a game that can't be sent anywhere; the oldest makes room
    auto known = Files::List(folder);
    std::ranges::sort(known, {}, [this](const std::string& file) { return Files::WrittenAt(folder + "/" + file); });
    for (size_t i = 0; i + most <= known.size(); ++i) Files::Delete(folder + "/" + known[i]);
    Files::Write(folder + "/" + name, Json(Json::Object{{"Data", text}}).Write());
}

void CrashAttachments::SendTo(Upload place) {
    to = std::move(place);
    Send();
}

void CrashAttachments::Send() {
    if (sending.IsTerminated()) sending.Start(SendStored());
}

Routine<> CrashAttachments::SendStored() {
    if (to.url.empty()) co_return;
    for (auto& [name, text] : std::exchange(unwritten, {})) co_await Send(name, text);
    for (const std::string& name : Files::List(folder, "*.json")) {
        const std::string path = folder + "/" + name;
        const auto stored = JsonSerializer::ParseText(Files::Read(path).value_or(""));
        const std::string text = stored ? (*stored)["Data"].Text() : "";
        if (text.empty() || co_await Send(name, text)) Files::Delete(path);  // else the next start tries again
    }
}

Routine<bool> CrashAttachments::Send(std::string name, std::string text) const {
    const Json context =
        Json::Object{{"packageName", SystemInfo::GetPackageName()}, {"versionCode", SystemInfo::GetVersionCode()},
                     {"versionName", SystemInfo::GetVersionName()}, {"deviceUid", SystemInfo::GetDeviceId()},
                     {"deviceType", SystemInfo::GetDeviceType()},   {"installId", to.installId}};
    const auto request = engine::WebRequest::Post(
        to.url,
        Json(Json::Object{{"game", to.game}, {"fileName", name}, {"content", text}, {"context", context}}).Write());
    request->headers = {
        {"Content-Type", "application/json"},
        {"x-corvane-crash-signature", engine::ToHex(engine::HmacSha256(to.secret, to.game + "_" + name))}};
    request->Send();
    while (!request->IsDone()) co_await Frame{};
    co_return request->Error().empty() && request->Status() < 300;  // or nobody has taken it
}

// ---- The system ----

// The service reads the engine's log, too. What is written while all comes to its end would only hide what led to it.
static void UnhookFromLog() { TellOfCrashes("unhookFromLog"); }

// Only the first error: what follows is its consequence.
void CrashTelemetrySystem::KeepCrash(const engine::LogEntry& entry) {
    failure = entry.stack.empty() ? entry.text : entry.text + "\n" + entry.stack;
    crashed.End();
    attachments.Store();
    Try("TryUploadAttachments failed", [this] { attachments.Send(); });
    UnhookFromLog();
}

void CrashUpload::Start() {
    const bool isElsewhere = !Constants::CRASH_ATTACHMENTS_URL.empty();
    needs.attachments.SendTo(
        {isElsewhere ? Constants::CRASH_ATTACHMENTS_URL : needs.service.cloudUrl + "/crash-attachments",
         Constants::GAME_ID, isElsewhere ? Constants::HMAC_SIGNATURE_SECRET : needs.service.sharedGameSecret,
         needs.installId.Get()});
}

void CrashTelemetrySystem::Start() {
    TellOfCrashes("userId", SystemInfo::GetDeviceId());
    attachments.Register("Exception", [this] { return failure; });
    attachments.Register("IsShuttingDown", [] { return std::string(TrueOrFalse(engine::Application::IsQuitting())); });
    attachments.Register("Preferences", GetPreferencesAsJson);
    quitting = On(engine::Application::Quitting, UnhookFromLog);
}

void MapInCrashReports::Start() {
    needs.attachments.Register("MapAreas", [known = std::weak_ptr(map)] {
        const auto tools = known.lock();
        return tools ? tools->DescribeAreas() : "";
    });
}

void CrashTelemetrySystem::TellOfView(const std::string& what, const views::UIView& view) {
    TellOfCrashes(what, view.GetObject().name);
}

}  // namespace reports
