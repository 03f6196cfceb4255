#pragma once

// What the service for crashes hears of the game, so that a report says what led to it: the views that were open, the
// lines of some log categories, and, of an error that nobody has caught, what failed and what the player had saved. That last
// one is kept as a file until it has been sent, by the next run if need be.

#include "engine/base/Log.h"
#include "game/composition/SystemComposer.h"
#include "game/foundation/Configuration.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Routine.h"
#include "game/platform/Install.h"
#include "game/reports/TellOfCrashes.h"
#include "game/views/ViewManager.h"

namespace backend {
struct GwsCoreSetupData;
}
namespace home {
class MapTools;
}

namespace reports {

// An error that nobody has caught, or something that must never be so.
inline bool IsFatal(const engine::LogEntry& entry) {
    return entry.type == engine::LogType::Exception || entry.type == engine::LogType::Assert;
}

ENUMVALUES("LogLevels") std::vector<std::string> LogLevels();  // the least important first

struct AllowedLogDto {
    KEY("Category") std::string Category;  // Log category name to allow
    DESCRIPTION("Minimum Level to log")
    KEY("MinLevel") SCHEMAENUM("LogLevels") std::string MinLevel;  // Off, or none: nothing
};
struct CONFIG("CrashTelemetryLogTransport") CrashTelemetryTransportConfiguration {
    DESCRIPTION("Enable or disable any logging to CrashTelemetry through the transport")
    KEY("Enable") bool IsEnabled = true;
    DESCRIPTION("Allowed categories and levels to log to CrashTelemetry through the transport")
    KEY("AllowedLogs") std::vector<AllowedLogDto> AllowedLogs;
    bool ShouldLog(const std::string& category, Log::Level level) const;
};

// As a crash report has them.
COMMAND("GetPreferencesAsJson", "Gets preferences as json") std::string GetPreferencesAsJson();

class CrashTelemetryTransport : public ITransport {
public:
    explicit CrashTelemetryTransport(ConfigGetter<CrashTelemetryTransportConfiguration> config) : config(config) {}
    void Log(Log::Level level, const std::string& category, const std::string& message) override;

private:
    const ConfigGetter<CrashTelemetryTransportConfiguration> config;
};

struct LogsWhileThere {
    explicit LogsWhileThere(std::shared_ptr<ITransport> to) : to(std::move(to)) { Log::AddTransport(this->to); }
    LogsWhileThere(const LogsWhileThere&) = delete;
    ~LogsWhileThere() { Log::RemoveTransport(to); }
    const std::shared_ptr<ITransport> to;
};

// Each has a name, and a text that is asked for in the moment of the crash.
class CrashAttachments {
public:
    struct Upload {
        std::string url;  // none: they stay here
        std::string game, secret, installId;
    };
    CrashAttachments();

    void Register(const std::string& name, std::function<std::string()> describe);
    void Store();
    void SendTo(Upload to);  // also what earlier runs have left
    void Send();             // unless that is under way
    Routine<> SendStored();

private:
    Json Describe() const;
    void Keep(const std::string& name, const std::string& text) const;
    Routine<bool> Send(std::string name, std::string text) const;
    Upload to;
    const std::string folder;
    std::vector<std::pair<std::string, std::function<std::string()>>> providers;
    std::map<std::string, std::string> unwritten;  // there was no room for them
    Fiber sending;
};

struct CrashTelemetrySystem : composition::SystemComposer {
    struct Needs {
        ConfigurationService& configuration;
        views::UIViewManager& views;
    } needs;
    PROVIDES CrashAttachments attachments;
    LogsWhileThere log{std::make_shared<CrashTelemetryTransport>(
        needs.configuration.GetConfiguration<CrashTelemetryTransportConfiguration>())};
    std::string failure;  // what failed, and where
    On quitting{};
    composition::Step start{[this] { Start(); }};
    On crashed{engine::EngineLog::Written, [this](const engine::LogEntry& entry) {
                   if (IsFatal(entry)) KeepCrash(entry);
               }};
    On appears{needs.views.ViewWillAppear, [](views::UIView& view) { TellOfView("startView", view); }};
    On disappears{needs.views.ViewWillDisappear, [](views::UIView& view) { TellOfView("endView", view); }};

    void Start();
    void KeepCrash(const engine::LogEntry& entry);
    static void TellOfView(const std::string& what, const views::UIView& view);
};

// The game's own service takes them, unless the build names another address.
struct CrashUpload : composition::SystemComposer {
    struct Needs {
        CrashAttachments& attachments;
        platform::InstallId& installId;
        backend::GwsCoreSetupData& service;
    } needs;
    composition::Step start{[this] { Start(); }};
    On installed{needs.installId.ValueSet, [this] { Start(); }};  // in the middle of its first start
    void Start();
};

// Most memory goes to the places of the map: a report says which were there.
struct MapInCrashReports : composition::SystemComposer {
    struct Needs {
        CrashAttachments& attachments;
        home::MapTools& map;
    } needs;
    std::shared_ptr<const home::MapTools> map{&needs.map, [](auto*) {}};  // the attachments live longer
    composition::Step start{[this] { Start(); }};
    void Start();
};

}  // namespace reports
