#include "engine/device/Kept.h"

#include "engine/base/Log.h"

namespace engine {

bool TryToWrite(const std::string& file, std::string_view text) {
    try {
        Files::Write(file, text);
        return true;
    } catch (const std::exception& error) {
        LogWarning("The phone forgets something with this run: {}", error.what());
        return false;
    }
}

Json ReadKept(const std::string& file) {
    try {
        if (auto text = Files::Read(file)) return Json::Parse(*text, file);
    } catch (const JsonError& error) {
        LogError("{}", error.what());
    }
    return {};
}

}  // namespace engine
