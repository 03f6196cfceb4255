#include "game/foundation/Logging.h"

#include "engine/base/Collections.h"
#include "engine/base/Log.h"

namespace foundation {

std::vector<std::shared_ptr<ITransport>> Log::transports;

namespace {
std::set<std::string>& DisabledCategories() {
    static std::set<std::string> names;
    return names;
}
}  // namespace

void Log::AddTransport(std::shared_ptr<ITransport> transport) {
    if (!Contains(transports, transport)) transports.push_back(std::move(transport));
}
void Log::RemoveTransport(const std::shared_ptr<ITransport>& transport) { std::erase(transports, transport); }

void Log::EnableCategory(const Category& category) { DisabledCategories().erase(category.ID); }
void Log::DisableCategory(const Category& category) { DisabledCategories().insert(category.ID); }
void Log::SetDisabledCategories(const std::vector<Category>& categories) {
    DisabledCategories().clear();
    for (auto& category : categories) DisableCategory(category);
}

bool Log::Passes(Level level, const Category& category) {
    return !transports.empty() && level >= LogLevel && !DisabledCategories().contains(category.ID);
}

void Log::Write(Level level, const Category& category, const std::string& message) {
    const auto present = transports;
    for (auto& transport : present) transport->Log(level, category.ID, message);
}

std::string ApplyStyle(const std::string& category, const LoggingStyle& style) {
    static constexpr const char* formats[] = {"{}", "[{}]", "{{{}}}", "({})", "<{}>"};
    static constexpr const char* textStyles[] = {"{}", "<b>{}</b>", "<i>{}</i>", "<b><i>{}</i></b>"};
    static constexpr const char* palette[] = {"3399E5", "E54D4D", "4DCC66", "E5B233", "B266E5", "33CCCC", "E580B2",
                                              "99CC4D", "B24DE5", "4D80CC", "CC334D", "66B233", "804DB2", "CC9966"};
    if (category.empty()) return category;
    std::string text = fmt::format(fmt::runtime(formats[static_cast<int>(style.format)]), category);
    text = fmt::format(fmt::runtime(textStyles[static_cast<int>(style.textStyle)]), text);
    if (!style.ColorizeCategory) return text;
    return fmt::format("<color=#{}>{}</color>", palette[std::hash<std::string>()(text) % std::size(palette)], text);
}

void EngineDebugTransport::Log(Log::Level level, const std::string& category, const std::string& message) {
    using Level = foundation::Log::Level;
    const LogType type = level == Level::Warning                          ? LogType::Warning
                         : level == Level::Error || level == Level::Fatal ? LogType::Error
                                                                          : LogType::Log;
    EngineLog::Write(type, category.empty() ? message : fmt::format("{}: {}", ApplyStyle(category, style), message));
}

}  // namespace foundation
