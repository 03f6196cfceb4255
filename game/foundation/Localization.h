#pragma once

// Texts for the player. The code and the templates hold the English text; looked up, it becomes that of the player's
// language, or stays English where nobody has translated it.
//
//     label.SetText(L::Get("Play"));                     // L::Get("Play", "menu") where one word means two things
//     label.SetText(L::FormatNumber(coins));             // 1 234 567
//     label.SetText(L::FormatSecondsAsColumnSeparated(left, L::Get("Ended"), DetailedDaysFormatting));    // 1d 3h
//
// The translations lie in assets/resources/Localization, a file for each area of the game. Entries with "@" before them
// hold the texts of a context.
//
//     {"Play": {"DE": "Spielen", "JA": "あそぶ"}, "@menu": {"Play": {"DE": "Los!"}}}
//
// A translations bundle may replace texts later; it names them by a digest of context and English text.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace engine {
class DateTime;
}

namespace foundation {

class ILocalStorageString;

// The numbers are stored.
enum class LanguageCode {
    // clang-format off
    N, AA, AB, AF, AM, AR, AS, AY, AZ, BA, BE, BG, BH, BI, BN, BO, BR, CA, CO, CS, CY, DA, DE, DZ, EL, EN, EO, ES, ET,
    EU, FA, FI, FJ, FO, FR, FY, GA, GD, GL, GN, GU, HA, HI, HE, HR, HU, HY, IA, ID, IE, IK, IN, IS, IT, IU, IW, JA, JI,
    JW, KA, KK, KL, KM, KN, KO, KS, KU, KY, LA, LN, LO, LT, LV, MG, MI, MK, ML, MN, MO, MR, MS, MT, MY, NA, NE, NL, NO,
    OC, OM, OR, PA, PL, PS, PT, QU, RM, RN, RO, RU, RW, SA, SD, SG, SH, SI, SK, SL, SM, SN, SO, SQ, SR, SS, ST, SU, SV,
    SW, TA, TE, TG, TH, TI, TK, TL, TN, TO, TR, TS, TT, TW, UG, UK, UR, UZ, VI, VO, WO, XH, YI, YO, ZA, ZH, ZU, PT_BR,
    PT_PT, EN_US, EN_GB, EN_AU, FR_CA, ZH_HANS, ZH_HANT, DEBUG
    // clang-format on
};

// For the texts of timers; they may be combined.
enum TimeFormatOptions {
    DisallowDaysFormatting = 1,           // 25:01:01
    HideHoursIfZero = 2,                  // 59:01
    DetailedDaysFormatting = 4,           // 1d 1h
    DetailedHoursFormatting = 8,          // 1h1m
    FullHoursAndMinutesFromSeconds = 16,  // 1 hour and 1 minute
    UnifiedTimerFormatting = 32,          // 3 days, 2d 23h, 1h 5m, 59:59
};

struct StringFormattingOptions {
    std::optional<char> ThousandSeparatorOverride;
};

// Numbers, dates and times as the language writes them.
class StringFormatter {
public:
    explicit StringFormatter(StringFormattingOptions options = {}) : options(options) {}
    void SetCulture(LanguageCode language);
    void ApplyFormatOptions(StringFormattingOptions to) { options = to; }

    std::string FormatNumber(int64_t number) const;
    std::string FormatNumber(double number) const;  // rounded
    std::string FormatDateTimeAsShortDate(const DateTime& date) const;
    std::string FormatSecondsAsColumnSeparated(int64_t totalSeconds, std::string_view timesUpString, int flags) const;

private:
    StringFormattingOptions options;
    std::string groupSeparator = ",", shortDate = "MM/dd/yyyy";
};

// Works on every text after it has been looked up.
class ILanguageFormatter {
public:
    virtual ~ILanguageFormatter() = default;
    virtual bool DoesApplyToLanguage(LanguageCode language) const = 0;
    virtual std::string ApplyFormatting(const std::string& text) const = 0;
};

// Chinese and Japanese have no blanks: marks where a line may end, by a carriage return.
class EastAsianWordWrapping : public ILanguageFormatter {
public:
    enum class Kind { Chinese, Japanese };
    explicit EastAsianWordWrapping(Kind kind) : kind(kind) {}
    bool DoesApplyToLanguage(LanguageCode language) const override;
    std::string ApplyFormatting(const std::string& text) const override;

private:
    const Kind kind;
};

// What the device says: the language by its English name, and the country's code, which may be empty.
struct DeviceLanguage {
    std::string name = "English", country;
    LanguageCode Code() const;
};

struct LanguageOverridePersistentState {
    KEY("uol") bool UseOverrideLanguage = false;
    KEY("olc") LanguageCode OverrideLanguageCode = LanguageCode::N;
};

class LocalizationRuntime {
public:
    // The language chosen by command stays where there is a place for it; without one there are no such commands.
    explicit LocalizationRuntime(StringFormattingOptions options = {}, DeviceLanguage device = {},
                                 ILocalStorageString* languageOverride = nullptr);
    ~LocalizationRuntime();

    LanguageCode CurrentLanguageCode() const { return language; }
    std::string Get(std::string_view sourceText, std::string_view context = {}) const;

    // The first that exists of: the chosen language (else the device's), its base language, English.
    void LoadBestFittingTranslations();
    void Choose(std::optional<LanguageCode> code);  // none: the device's again

    // The player may have changed it while he was away. True if texts are others from now on.
    bool TakeOver(DeviceLanguage now);

    void AddFormatter(std::unique_ptr<ILanguageFormatter> formatter);

    // Adds and replaces texts of the present language by those of a bundle, whose texts are read by name. False, and
    // nothing changed, if it lacks this language or can't be read.
    using TextReader = std::function<std::optional<std::string>(const std::string& name)>;
    bool UpdateTranslations(const TextReader& bundle);

    StringFormatter stringFormatter;

private:
    using Texts = std::unordered_map<std::string, std::string>;  // by key
    static std::optional<Texts> TryLoadTranslations(LanguageCode code);

    DeviceLanguage device;
    ILocalStorageString* const languageOverride;
    std::optional<LanguageCode> chosen;
    LanguageCode language = LanguageCode::N;
    Texts texts;
    std::vector<std::unique_ptr<ILanguageFormatter>> formatters;
};

// The way to all of it; English until a runtime exists.
class L {
public:
    static std::string Get(std::string_view sourceText, std::string_view context = {});
    // Looked up, then with the values in the places of {0}, {1} …
    template <class... Values> static std::string Format(std::string_view sourceText, const Values&... values) {
        return FillIn(Get(sourceText), {fmt::format("{}", values)...});
    }
    static std::string FillIn(std::string_view text, const std::vector<std::string>& values);

    static LanguageCode CurrentLanguageCode();
    static std::string FormatNumber(int64_t number);
    static std::string FormatDateTimeAsShortDate(const DateTime& date);
    static std::string FormatSecondsAsColumnSeparated(int64_t totalSeconds, std::string_view timesUpString,
                                                      int flags = 0);
    static LocalizationRuntime* Runtime();
};

COMMAND("SetLanguage", "Change the language") void SetLanguage(LanguageCode code);
COMMAND("ResetLanguage", "Revert to the system language") void ResetLanguage();
COMMAND("SetDebugLanguage", "Change the language to the debug language") void SetDebugLanguage();

std::string TranslationKey(std::string_view sourceText, std::string_view context = {});

}  // namespace foundation
