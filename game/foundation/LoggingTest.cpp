#include "game/foundation/Logging.h"

using namespace foundation;

TEST(LoggingTest, WhatPasses) {
    struct Transport : ITransport {
        std::string text;
        void Log(Log::Level level, const std::string& category, const std::string& message) override {
            text += fmt::format("{}:{}:{} ", static_cast<int>(level), category, message);
        }
    };
    int made = 0;
    auto message = [&] {
        ++made;
        return std::string("m");
    };
    Log::Fatal("Fibers", message);
    EXPECT_EQ(made, 0) << "nobody listens, no text is made";

    auto transport = std::make_shared<Transport>();
    Log::AddTransport(transport);
    Log::AddTransport(transport);
    Log::Trace("Fibers", message);
    Log::LogLevel = Log::Level::Warning;
    Log::Info("Fibers", message);
    Log::Warning("Fibers", "{} left", 3);
    Log::LogLevel = Log::Level::Off;
    Log::Fatal("Fibers", message);
    Log::LogLevel = Log::Level::Trace;
    Log::DisableCategory("Fibers");
    Log::Error("Fibers", message);
    Log::Error("Other", message);
    Log::SetDisabledCategories({});
    Log::Error("Fibers", message);
    EXPECT_EQ(transport->text, "0:Fibers:m 3:Fibers:3 left 4:Other:m 4:Fibers:m ");
    EXPECT_TRUE(Log::TransportOfTypeExists<Transport>());
    Log::RemoveTransport(transport);
    EXPECT_FALSE(Log::TransportOfTypeExists<Transport>());
}

TEST(LoggingTest, Style) {
    EXPECT_EQ(ApplyStyle("A", {CategoryFormat::Braces, CategoryTextStyle::BoldItalic}), "<b><i>{A}</i></b>");
    const std::string colored = ApplyStyle("A", {CategoryFormat::SquareBrackets, CategoryTextStyle::Bold, true});
    EXPECT_TRUE(colored.starts_with("<color=#") && colored.ends_with("><b>[A]</b></color>")) << colored;
}
