/*
 * Prints log entries on the thread that writes them and raises Written for them on the main
 * thread. Entries of other threads go through MainThread::Post and wait until posted actions run.
 * While a handler runs, inHandler drops further reports, which could otherwise recurse without
 * end.
 */
#include "engine/base/Log.h"

#include "engine/base/ClassName.h"
#include "engine/base/Threads.h"

namespace engine {

Event<const LogEntry&> EngineLog::Written;

namespace {

std::atomic<bool> toTerminal = true;
bool inHandler = false;  // of the main thread

void Report(const LogEntry& entry) {
    if (inHandler) return;
    inHandler = true;
    // Clears the flag even when a handler throws; otherwise no later entry would be reported.
    struct Reset {
        ~Reset() { inHandler = false; }
    } reset;
    EngineLog::Written.Raise(entry);
}

}  // namespace

void EngineLog::SetTerminal(bool on) { toTerminal = on; }

void EngineLog::Write(LogType type, std::string text, std::string stack) {
    static constexpr const char* names[] = {"error: ", "assert: ", "warning: ", "", "exception: "};
    if (toTerminal) fmt::print(stderr, "{}{}{}\n", BeginLine ? BeginLine() : "", names[static_cast<int>(type)], text);
    LogEntry entry{type, std::move(text), std::move(stack)};
    if (MainThread::IsCurrent()) {
        Report(entry);
    } else {
        MainThread::Post([entry = std::move(entry)] { Report(entry); });
    }
}

std::string CurrentExceptionText() {
    try {
        // Throws again to learn the type, so an exception must be in handling; with none, this
        // ends the program.
        throw;
    } catch (const std::exception& error) {
        const std::string name = ClassName(typeid(error));
        return fmt::format("{}: {}", name.empty() ? "exception" : name, error.what());
    } catch (...) {
        return "an exception of unknown type";
    }
}

void LogCurrentException(std::string_view where) {
    EngineLog::Write(LogType::Exception, fmt::format("{}: {}", where, CurrentExceptionText()));
}

}  // namespace engine
