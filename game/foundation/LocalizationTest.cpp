#include "engine/base/Durations.h"
#include "game/foundation/Localization.h"

#include "engine/assets/Resources.h"
#include "engine/base/Clock.h"
#include "engine/base/Files.h"
#include "game/foundation/Dates.h"
#include "game/foundation/LocalStorageTestTypes.h"

using engine::oneDay;

using namespace foundation;

namespace {

// Texts of its own in place of the game's.
struct LocalizationTest : testing::Test {
    const std::string folder = testing::TempDir() + "localization";
    LocalizationTest() {
        Files::Write(folder + "/resources/Localization/One.json", R"({
            "Play": {"DE": "Spielen", "PT": "Jogar", "PT_BR": "Brincar", "JA": " \u3000"},
            "@menu": {"Play": {"DE": "Los!"}}, "d": {"DE": "T"}, "{0} {1}": {"DE": "{0}, {1}"},
            "Go": {"DE": "Weg", "RU": "да"}, "Later": {"DE": "Bald"},
            "Chapter {0}": {"EN": "Day {0}", "DE": "Tag {0}"}})");
        Files::Write(folder + "/resources/Localization/Broken.json", "{");
        Files::SetAssetFolder(folder);
        Resources::Reset();
    }
    ~LocalizationTest() override {
        Files::Delete(folder);
        Files::SetAssetFolder("");
        Resources::Reset();
    }
};

}  // namespace

TEST_F(LocalizationTest, LooksUpTheBestLanguage) {
    EXPECT_EQ(L::Get("Play"), "Play") << "without a runtime";
    EXPECT_EQ(L::CurrentLanguageCode(), LanguageCode::EN);
    struct Case {
        DeviceLanguage device;
        LanguageCode language;
        std::string text;
    };
    for (auto& [device, language, text] : std::vector<Case>{
             {{"Portuguese", "br"}, LanguageCode::PT_BR, "Brincar"},
             {{"Portuguese", "AO"}, LanguageCode::PT, "Jogar"},
             {{"German", "AT"}, LanguageCode::DE, "Spielen"},
             {{"Japanese", ""}, LanguageCode::EN, "Play"},  // has nothing but a blank text
             {{"Hindi", "IN"}, LanguageCode::EN, "Play"},
             {{"Russian", "RU"}, LanguageCode::RU, "Play"},
         }) {
        LocalizationRuntime runtime({}, device);
        EXPECT_EQ(L::CurrentLanguageCode(), language) << device.name;
        EXPECT_EQ(L::Get("Play"), text) << device.name;
        EXPECT_EQ(L::Format("Chapter {0}", 1), language == LanguageCode::DE ? "Tag 1" : "Day 1") << device.name;
    }
    LocalizationRuntime runtime({}, {"German"});
    EXPECT_EQ(L::Get("Play", "menu"), "Los!");
    EXPECT_EQ(L::Get("Play", "board"), "Play");
    EXPECT_EQ(L::Format("{1} of {0} {2}", 5, "x"), "x of 5 {2}");
    EXPECT_EQ(L::Format("{0} came", "\u05D3"), "\u200E\u05D3 came") << "a Hebrew name doesn't turn the sentence";
    SetDebugLanguage();
    EXPECT_EQ(L::Get("Play").size(), 7u) << "the longest";
    EXPECT_EQ(L::Get("Go") + L::Get("Later"), "WegLater") << "in characters, also if it is the English one";
    EXPECT_EQ(TranslationKey("OK"), "E0AA021E21DDDBD6D8CECEC71E9CF564");
    EXPECT_EQ(TranslationKey("Play", "menu"), "BD466688E97C002A9D09C3B3EC20706C");
    EXPECT_EQ(TranslationKey("caf\u00e9"), "07117FE4A1EBD544965DC19573183DA2");
}

TEST_F(LocalizationTest, NumbersOfLanguagesAreStored) {
    EXPECT_EQ(static_cast<int>(LanguageCode::EN), 25);
    EXPECT_EQ(static_cast<int>(LanguageCode::JA), 56);
    EXPECT_EQ(static_cast<int>(LanguageCode::ZH), 141);
    EXPECT_EQ(static_cast<int>(LanguageCode::DEBUG), 151);
}

TEST_F(LocalizationTest, ADeveloperChoosesTheLanguage) {
    MemoryString kept;
    {
        LocalizationRuntime runtime({}, {"Portuguese"}, &kept);
        SetLanguage(LanguageCode::DE);
        EXPECT_EQ(L::Get("Play"), "Spielen");
    }
    EXPECT_EQ(kept.Load(), R"({"uol":true,"olc":22})");
    LocalizationRuntime runtime({}, {"Portuguese"}, &kept);
    EXPECT_EQ(L::Get("Play"), "Spielen");
    ResetLanguage();
    EXPECT_EQ(L::Get("Play"), "Jogar");
}

TEST_F(LocalizationTest, ABundleReplacesTextsOrChangesNothing) {
    LocalizationRuntime runtime({}, {"German"});
    const std::string keys = R"([")" + TranslationKey("Play") + R"(", ")" + TranslationKey("New") + R"("])";
    const auto update = [&](std::string translations) {
        return runtime.UpdateTranslations([&](const std::string& name) -> std::optional<std::string> {
            if (name == "Keys.json") return keys;
            return name == "DE.json" ? std::optional(translations) : std::nullopt;
        });
    };
    for (auto bad : {"", "[\"A\"]", "[\"A\"", "[\"A\", 1]", "{}"}) {
        EXPECT_FALSE(update(bad)) << bad;
        EXPECT_EQ(L::Get("Play"), "Spielen") << bad;
    }
    EXPECT_TRUE(update(R"(["Spiel", "Neu"])"));
    EXPECT_EQ(L::Get("Play") + L::Get("New") + L::Get("Play", "menu"), "SpielNeuLos!");
    EXPECT_TRUE(update(R"(["", "Anders"])"));
    EXPECT_EQ(L::Get("Play") + L::Get("New"), "SpielAnders") << "what isn't translated replaces nothing";
}

TEST_F(LocalizationTest, NumbersAndTimes) {
    StringFormatter formatter;
    EXPECT_EQ(formatter.FormatNumber(int64_t{-1234567}), "-1,234,567");
    formatter.SetCulture(LanguageCode::DE);
    EXPECT_EQ(formatter.FormatNumber(999.5), "1.000");
    EXPECT_EQ(formatter.FormatDateTimeAsShortDate(DateTime(2026, 5, 7)), "07.05.2026");
    formatter.ApplyFormatOptions({' '});
    EXPECT_EQ(formatter.FormatNumber(int64_t{1234567}), "1 234 567");

    for (auto& [seconds, flags, text] : std::vector<std::tuple<int, int, std::string>>{
             {0, DetailedDaysFormatting, "up"},
             {-5, 0, "up"},
             {59, HideHoursIfZero, "00:59"},
             {59, 0, "00:00:59"},
             {oneDay + 3661, 0, "1 day"},
             {oneDay + 3661, DetailedDaysFormatting, "1d 1h"},
             {oneDay + 3661, DisallowDaysFormatting, "25:01:01"},
             {2 * oneDay, 0, "2 days"},
             {2 * oneDay, DetailedDaysFormatting, "2d"},
             {3660, DetailedHoursFormatting, "1h1m"},
             {30, DetailedHoursFormatting, ""},
             {3660, FullHoursAndMinutesFromSeconds, "1 hour and 1 minute"},
             {7200, FullHoursAndMinutesFromSeconds, "2 hours"},
             {3 * oneDay - 1, UnifiedTimerFormatting, "2d 23h"},
             {3 * oneDay, UnifiedTimerFormatting, "3 days"},
             {3600, UnifiedTimerFormatting, "1h"},
             {3599, UnifiedTimerFormatting, "59:59"},
         }) {
        EXPECT_EQ(formatter.FormatSecondsAsColumnSeparated(seconds, "up", flags), text) << seconds << " " << flags;
    }
    LocalizationRuntime runtime({}, {"German"});
    EXPECT_EQ(L::FormatSecondsAsColumnSeparated(oneDay, "up", DetailedDaysFormatting), "1T");
    EXPECT_EQ(L::FormatSecondsAsColumnSeparated(oneDay + 3661, "up", DetailedDaysFormatting), "1T, 1h");
}

TEST_F(LocalizationTest, LinesMayEndInChineseAndJapanese) {
    const auto wrap = [](EastAsianWordWrapping::Kind kind, std::string text) {
        text = EastAsianWordWrapping(kind).ApplyFormatting(text);
        std::ranges::replace(text, '\r', '|');
        return text;
    };
    using enum EastAsianWordWrapping::Kind;
    EXPECT_EQ(wrap(Chinese, "一二三"), "一二三");
    EXPECT_EQ(wrap(Chinese, "一二三四"), "一二三四|");
    EXPECT_EQ(wrap(Chinese, "一二三四，五"), "一二三四，|五");
    EXPECT_EQ(wrap(Chinese, "一abcdef二三"), "一abcdef二|三");
    EXPECT_EQ(wrap(Japanese, "あいうえー"), "あいうえー|");
    EXPECT_EQ(wrap(Chinese, "一二三🍓四"), "一二三🍓|四") << "a character is never cut in two";
}

TEST_F(LocalizationTest, PrettyDates) {
    Clock::MakeVirtual();
    Clock::SetUtcOffsetSeconds(9 * 3600);  // what was just now is so everywhere
    for (auto& [seconds, text] : std::vector<std::pair<int, std::string>>{{59, "just now"},
                                                                          {119, "1 minute ago"},
                                                                          {3599, "59 minutes ago"},
                                                                          {7199, "1 hour ago"},
                                                                          {oneDay - 1, "23 hours ago"},
                                                                          {oneDay, "yesterday"},
                                                                          {6 * oneDay, "6 days ago"},
                                                                          {7 * oneDay, "1 week ago"},
                                                                          {30 * oneDay, "5 weeks ago"},
                                                                          {31 * oneDay, ""},
                                                                          {-oneDay / 2, "just now"},
                                                                          {-2 * oneDay, ""}}) {
        EXPECT_EQ(GetPrettyDate(DateTime::UtcNow().AddSeconds(-seconds)), text) << seconds;
    }
    Clock::SetUtcOffsetSeconds(0);
    EXPECT_EQ(ParseDateTimeCultureSafe("2023/05/07 13.04.09", "yyyy-MM-dd HH:mm:ss"), DateTime(2023, 5, 7, 13, 4, 9));
    EXPECT_EQ(ParseDateTimeCultureSafe("0:25/12/2024 18:05:09", "0:d/M/yyyy HH:mm:ss"),
              DateTime(2024, 12, 25, 18, 5, 9));
    EXPECT_EQ(ParseDateTimeCultureSafe("2023-5-7 13:04:09", "yyyy-MM-dd HH:mm:ss"), std::nullopt);
}
