#include "game/analytics/CrashReports.h"

#include "engine/device/Plugin.h"

namespace analytics {

std::string WithoutFolders(std::string_view report) {
    std::string text;
    size_t word = 0;  // where it begins
    for (const char c : report) {
        if (c == '/') {
            text.resize(word);
            continue;
        }
        text += c;
        if (std::string_view(" \n\t'\"(:").contains(c)) word = text.size();
    }
    return text;
}

void CrashReports::TellOfLastRun() const {
    constexpr size_t longest = 4000;
    engine::Plugin* telemetry = engine::Plugin::Find("CrashTelemetry");
    if (!telemetry || !telemetry->Call<bool>("didLastRunCrash")) return;
    needs.analytics.LogEvent(GameCrashedLastSessionEvent{needs.reporter.PreviousSessionId()});
    const std::string report = WithoutFolders(telemetry->Call<std::string>("lastReport"));
    needs.analytics.LogEvent(ClientErrorEvent{.errorName = "crash", .stackTrace = report.substr(0, longest)});
}

// The console would catch an exception, and nothing would crash.
static void Crash(const std::string& how) noexcept {
    if (auto* plugin = engine::Plugin::Find("org.corvane.crashreporting.CrashReportingPlugin")) plugin->Call(how);
}
void ForceCrashNullPointer() { Crash("forceCrashNullPointer"); }
void ForceCrashThrowException() { Crash("forceCrashThrowException"); }
void ForceCrashRaiseException() { Crash("forceCrashRaiseException"); }
void ForceCrashNative() { Crash("forceCrashNative"); }

static Routine<> Fail() {
    co_await Frame{};
    throw std::runtime_error("This was asked for");
}
void ForceCrashInFlow() { FiberCtrl::Pool.Run(Fail(), false); }

}  // namespace analytics
