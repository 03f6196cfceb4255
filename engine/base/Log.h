#pragma once

// The engine's log. The game's own logging, with categories, writes to it; so do the layer's expected failures, always
// as errors: the game takes every logged exception or assert for fatal.

#include "engine/base/Event.h"

namespace engine {

enum class LogType { Error = 0, Assert = 1, Warning = 2, Log = 3, Exception = 4 };

struct LogEntry {
    LogType type;
    std::string text;
    std::string stack;  // of exceptions, where it is known
};

class EngineLog {
public:
    // Raised on the main thread, for entries of other threads a little later. What a handler writes is not reported.
    static Event<const LogEntry&> Written;

    static void Write(LogType type, std::string text, std::string stack = {});

    // Also to the terminal; on at start. Tests that expect errors switch it off.
    static void SetTerminal(bool on);
    // What each line begins with there, such as the time. Called on any thread.
    static inline std::string (*BeginLine)() = nullptr;
};

template <class... A> void LogInfo(fmt::format_string<A...> text, A&&... values) {
    EngineLog::Write(LogType::Log, fmt::format(text, std::forward<A>(values)...));
}
template <class... A> void LogWarning(fmt::format_string<A...> text, A&&... values) {
    EngineLog::Write(LogType::Warning, fmt::format(text, std::forward<A>(values)...));
}
template <class... A> void LogError(fmt::format_string<A...> text, A&&... values) {
    EngineLog::Write(LogType::Error, fmt::format(text, std::forward<A>(values)...));
}
// What was thrown, and by whom: the exception that is being handled now.
void LogCurrentException(std::string_view where);
std::string CurrentExceptionText();

}  // namespace engine
