#include "engine/base/Log.h"

#include <cxxabi.h>

namespace engine {

Event<const LogEntry&> EngineLog::Written;

namespace {
std::recursive_mutex writing;
bool toTerminal = true;
bool inHandler = false;
}  // namespace

void EngineLog::SetTerminal(bool on) { toTerminal = on; }

void EngineLog::Write(LogType type, std::string text, std::string stack) {
    static constexpr const char* names[] = {"error", "assert", "warning", "", "exception"};
    std::lock_guard lock(writing);
    if (toTerminal) {
        const char* name = names[static_cast<int>(type)];
        fmt::print(stderr, "{}{}{}\n", name, *name ? ": " : "", text);
    }
    if (inHandler) return;
    inHandler = true;
    struct Reset {
        ~Reset() { inHandler = false; }
    } reset;
    Written.Raise({type, std::move(text), std::move(stack)});
}

std::string CurrentExceptionText() {
    try {
        throw;
    } catch (const std::exception& error) {
        int status = 0;
        std::unique_ptr<char, void (*)(void*)> name(
            abi::__cxa_demangle(typeid(error).name(), nullptr, nullptr, &status), std::free);
        return fmt::format("{}: {}", name ? name.get() : "exception", error.what());
    } catch (...) {
        return "an exception of unknown type";
    }
}

void LogCurrentException(std::string_view where) {
    EngineLog::Write(LogType::Exception, fmt::format("{}: {}", where, CurrentExceptionText()));
}

}  // namespace engine
