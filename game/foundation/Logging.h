#pragma once

// The game's own log. A line has a level and a category, and goes to whoever has registered for it; without anybody,
// below the level or in a disabled category its text is not even made.
//
//     static const Category category = "LevelPlay";
//     Log::Warning(category, "Level {} has no goals", level.id);
//     Log::Debug(category, [&] { return board.Describe(); });        // for texts that cost something
//
// What also works without the game, such as game/ui and game/match3, writes to the engine's log below it.

#include "game/foundation/Names.h"

namespace foundation {

struct Category {
    std::string ID;
    Category(const char* id) : ID(id) {}
    Category(std::string id = {}) : ID(std::move(id)) {}
    friend bool operator==(const Category&, const Category&) = default;
};

class ITransport;

class Log {
public:
    enum class Level { Trace, Debug, Info, Warning, Error, Fatal, Off };
    static inline Level LogLevel = Level::Trace;

    template <Level level> struct Writer {
        template <class... A>
        void operator()(const Category& category, fmt::format_string<A...> text, A&&... values) const {
            if (Passes(level, category)) Write(level, category, fmt::format(text, std::forward<A>(values)...));
        }
        template <class F>
            requires std::is_invocable_r_v<std::string, F&>
        void operator()(const Category& category, F messageFunc) const {
            if (Passes(level, category)) Write(level, category, messageFunc());
        }
    };
    static constexpr Writer<Level::Trace> Trace{};
    static constexpr Writer<Level::Debug> Debug{};
    static constexpr Writer<Level::Info> Info{};
    static constexpr Writer<Level::Warning> Warning{};
    static constexpr Writer<Level::Error> Error{};
    static constexpr Writer<Level::Fatal> Fatal{};

    static void AddTransport(std::shared_ptr<ITransport> transport);  // the same one again changes nothing
    static void RemoveTransport(const std::shared_ptr<ITransport>& transport);
    template <class T> static bool TransportOfTypeExists() {
        return std::ranges::any_of(transports, [](auto& one) { return dynamic_cast<T*>(one.get()) != nullptr; });
    }

    static void EnableCategory(const Category& category);
    static void DisableCategory(const Category& category);
    static void SetDisabledCategories(const std::vector<Category>& categories);

private:
    static bool Passes(Level level, const Category& category);
    static void Write(Level level, const Category& category, const std::string& message);
    static std::vector<std::shared_ptr<ITransport>> transports;
};

class ITransport {
public:
    virtual ~ITransport() = default;
    virtual void Log(Log::Level level, const std::string& category, const std::string& message) = 0;
};

enum class CategoryFormat { Plain, SquareBrackets, Braces, Parentheses, AngleBrackets };
enum class CategoryTextStyle { Normal, Bold, Italic, BoldItalic };
struct LoggingStyle {
    CategoryFormat format = CategoryFormat::Plain;
    CategoryTextStyle textStyle = CategoryTextStyle::Normal;
    bool ColorizeCategory = false;  // the same colour for the same name
};
std::string ApplyStyle(const std::string& category, const LoggingStyle& style);

// Writes to the engine's log, and so to the terminal.
class EngineDebugTransport : public ITransport {
public:
    explicit EngineDebugTransport(LoggingStyle style = {}) : style(style) {}
    void Log(Log::Level level, const std::string& category, const std::string& message) override;

private:
    const LoggingStyle style;
};

}  // namespace foundation
