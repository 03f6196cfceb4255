#pragma once

#include "game/foundation/Logging.h"

namespace foundation {

// What the log says as long as this lives, a line for each message: "Audio: There is no sound 'Moo'".
class LogLines {
public:
    LogLines() { Log::AddTransport(lines); }
    ~LogLines() { Log::RemoveTransport(lines); }
    LogLines(const LogLines&) = delete;

    const std::string& Text() const { return lines->text; }
    void Clear() { lines->text.clear(); }

private:
    struct Lines : ITransport {
        std::string text;
        void Log(Log::Level, const std::string& category, const std::string& message) override {
            text += fmt::format("{}: {}\n", category, message);
        }
    };
    const std::shared_ptr<Lines> lines = std::make_shared<Lines>();
};

}  // namespace foundation
