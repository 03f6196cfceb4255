/*
 * Finds the player's language, loads its translations and turns English source texts into it.
 * LocalizationRuntime picks the first language with texts from a list of priorities, keeps those
 * texts by digest, and passes what it looks up through the line-end formatters that apply. The
 * static functions of L lead to the runtime constructed last, and fall back to English while there
 * is none. StringFormatter follows the loaded language for numbers and dates, but takes the words
 * of its timers from L.
 */
#include "game/foundation/Localization.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "engine/base/DateTime.h"
#include "engine/base/Digest.h"
#include "engine/base/Text.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/LineEnds.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"
#include "game/foundation/NewLanguage.h"
#include "game/foundation/RightToLeft.h"
#include "game/foundation/Texts.h"
#include "game/foundation/Translations.h"

namespace foundation {

namespace {

const Category logCategory = "Localization";
// The runtime that L and the commands use. It is not owned: the constructor sets it and the
// destructor clears it.
LocalizationRuntime* current = nullptr;
// Stays true after the runtime is gone, so that late lookups at shutdown cause no warning.
bool wereLoaded = false;

std::string NameOf(LanguageCode code) { return std::string(TypeOf<LanguageCode>.NameOf(static_cast<long long>(code))); }
std::optional<LanguageCode> CodeOf(std::string_view name) {
    auto value = TypeOf<LanguageCode>.ValueOf(name);
    return value ? std::optional(static_cast<LanguageCode>(*value)) : std::nullopt;
}
// PT_BR gives PT.
LanguageCode BaseOf(LanguageCode code) {
    // Without an underscore find gives npos and substr keeps the whole name, so DE is its own
    // base.
    const std::string name = NameOf(code);
    return CodeOf(name.substr(0, name.find('_'))).value_or(code);
}

bool IsBlank(std::string_view text) { return Trim(text).empty(); }

}  // namespace

// The context goes before the source text, with nothing between them, and the digest is in
// capitals. Lookups and the keys of a bundle must agree on exactly this form, or no text is found.
std::string TranslationKey(std::string_view sourceText, std::string_view context) {
    std::string key = ToHex(Md5(std::string(context) + std::string(sourceText)));
    for (char& c : key) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
    return key;
}

// ---- Numbers, dates and times ----

void StringFormatter::SetCulture(LanguageCode language) {
    struct Culture {
        const char *groupSeparator, *shortDate;
    };
    // Languages that are not listed, plain EN and JA among them, get the comma and M/d/yyyy below.
    static const std::map<LanguageCode, Culture> cultures{
        {LanguageCode::DA, {".", "dd.MM.yyyy"}},      {LanguageCode::DE, {".", "dd.MM.yyyy"}},
        {LanguageCode::EN_GB, {",", "dd/MM/yyyy"}},   {LanguageCode::ES, {".", "d/M/yyyy"}},
        {LanguageCode::FR, {"\u202F", "dd/MM/yyyy"}}, {LanguageCode::IT, {".", "dd/MM/yyyy"}},
        {LanguageCode::NL, {".", "dd-MM-yyyy"}},      {LanguageCode::NO, {"\u00A0", "dd.MM.yyyy"}},
        {LanguageCode::PL, {"\u00A0", "d.MM.yyyy"}},  {LanguageCode::PT_BR, {".", "dd/MM/yyyy"}},
        {LanguageCode::SV, {"\u00A0", "yyyy-MM-dd"}}, {LanguageCode::TR, {".", "d.MM.yyyy"}},
    };
    auto found = cultures.find(language);
    const Culture culture = found == cultures.end() ? Culture{",", "M/d/yyyy"} : found->second;
    groupSeparator = culture.groupSeparator;
    shortDate = culture.shortDate;
}

std::string StringFormatter::FormatNumber(int64_t number) const {
    const std::string digits = fmt::format("{}", number);
    // The override replaces the language's separator, and it alone is limited to a single byte;
    // those of the languages may be longer, such as the no-break spaces.
    const std::string separator =
        options.ThousandSeparatorOverride ? std::string(1, *options.ThousandSeparatorOverride) : groupSeparator;
    std::string text;
    for (size_t i = 0; i < digits.size(); ++i) {
        // A separator goes where a multiple of three digits is left: 1234567 gets one before the 2
        // and one before the 5. The test for the minus keeps -123 from becoming -,123.
        if (i > 0 && digits[i - 1] != '-' && (digits.size() - i) % 3 == 0) text += separator;
        text += digits[i];
    }
    return text;
}
std::string StringFormatter::FormatNumber(double number) const {
    // Halves round away from zero: 2.5 gives 3 and -2.5 gives -3.
    return FormatNumber(static_cast<int64_t>(std::llround(number)));
}

std::string StringFormatter::FormatDateTimeAsShortDate(const DateTime& date) const { return date.Format(shortDate); }

std::string StringFormatter::FormatSecondsAsColumnSeparated(int64_t totalSeconds, std::string_view timesUpString,
                                                            int flags) const {
    constexpr int64_t minuteLength = 60, hourLength = 3600, dayLength = 86400;
    // Zero and negative times count as over, whatever the flags.
    if (totalSeconds < 1) return std::string(timesUpString);
    // The hours are those of the whole time, not what the days leave: 90000 seconds are 1 day and
    // also 25 hours. Formats that show days take hours % 24.
    const int64_t days = totalSeconds / dayLength, hours = totalSeconds / hourLength;
    const int64_t minutes = totalSeconds % hourLength / minuteLength, seconds = totalSeconds % minuteLength;
    // The unit is looked up by itself, so " days" with its leading blank is a source text
    // different from "days".
    const auto unit = [](int64_t count, const char* word) { return fmt::format("{}{}", count, L::Get(word)); };
    const auto inDays = [&] {
        return hours % 24 == 0 ? unit(days, "d") : L::Format("{0} {1}", unit(days, "d"), unit(hours % 24, "h"));
    };

    // The flags are tried in this order and the first that fits decides, so a combination with
    // this one ignores the rest. 3661 seconds give 1h1m; below a minute both parts drop out and
    // the text is empty.
    if (flags & DetailedHoursFormatting)
        return (hours > 0 ? unit(hours, "h") : "") + (minutes > 0 ? unit(minutes, "m") : "");
    if (flags & FullHoursAndMinutesFromSeconds) {
        std::string text;
        if (hours > 0) text = fmt::format("{} {}", hours, L::Get(hours > 1 ? "hours" : "hour"));
        if (hours > 0 && minutes > 0) text += " " + L::Get("and") + " ";
        if (minutes > 0) text += fmt::format("{} {}", minutes, L::Get(minutes > 1 ? "minutes" : "minute"));
        return text;
    }
    if (flags & UnifiedTimerFormatting) {
        // From three days on the hours are dropped: 74 hours show as 3 days, but 71 hours as 2d
        // 23h.
        if (days >= 3) return unit(days, " days");
        if (days >= 1) return inDays();
        if (hours >= 1)
            return minutes < 1 ? unit(hours, "h") : L::Format("{0} {1}", unit(hours, "h"), unit(minutes, "m"));
        return fmt::format("{:02}:{:02}", minutes, seconds);
    }
    // With days disallowed, 90061 seconds fall through to the clock below and give 25:01:01.
    if (days >= 1 && !(flags & DisallowDaysFormatting)) {
        if (flags & DetailedDaysFormatting) return inDays();
        return days == 1 ? L::Get("1 day") : unit(days, " days");
    }
    if ((flags & HideHoursIfZero) && hours == 0) return fmt::format("{:02}:{:02}", minutes, seconds);
    return fmt::format("{:02}:{:02}:{:02}", hours, minutes, seconds);
}

// ---- Ends of lines ----

bool EastAsianWordWrapping::DoesApplyToLanguage(LanguageCode language) const {
    if (kind == Kind::Japanese) return language == LanguageCode::JA;
    return language == LanguageCode::ZH || language == LanguageCode::ZH_HANS || language == LanguageCode::ZH_HANT;
}

std::string EastAsianWordWrapping::ApplyFormatting(const std::string& text) const {
    const LineEndRules& rules = kind == Kind::Chinese ? chineseLineEnds : japaneseLineEnds;
    // Counted in UTF-16 units since the last place to break, so that marks don't stand closer than
    // this.
    constexpr int shortestLine = 4;
    constexpr std::u16string_view blanks =
        u" \t\r\n\u0085\u00A0\u1680\u2000\u2001\u2002\u2003\u2004\u2005\u2006\u2007\u2008"
        u"\u2009\u200A\u2028\u2029\u202F\u205F\u3000";

    const std::u16string units = ToUtf16(text);
    std::u16string wrapped;
    int count = 0;
    for (size_t i = 0; i < units.size(); ++i) {
        const char16_t unit = units[i];
        wrapped += unit;
        // A unit that can't end a line doesn't reset the count, so the mark comes at the first
        // fitting place from the fourth unit on: あいうえお gets it behind え. ASCII never gets one,
        // which keeps Latin words and numbers whole.
        if (++count < shortestLine || unit < 0x80 || rules.noLineEnd.contains(unit)) continue;
        // A mark here would tear a surrogate pair apart and spoil the character.
        if (unit >= 0xD800 && unit < 0xDC00) continue;  // the first half of a character
        if (i + 1 < units.size() && !rules.MayEndBetween(unit, units[i + 1])) continue;
        // A wide blank is a place to break already; it needs no mark but starts the count anew.
        if (!blanks.contains(unit)) wrapped += u'\r';
        count = 0;
    }
    return ToUtf8(wrapped);
}

// ---- The language ----

LanguageCode DeviceLanguage::Code() const {
    using enum LanguageCode;
    static const std::map<std::string_view, LanguageCode> names{
        {"Afrikaans", AF}, {"Arabic", AR},        {"Basque", EU},     {"Belarusian", BE},
        {"Bulgarian", BG}, {"Catalan", CA},       {"Chinese", ZH},    {"ChineseSimplified", ZH_HANS},
        {"Czech", CS},     {"Danish", DA},        {"Dutch", NL},      {"ChineseTraditional", ZH_HANT},
        {"English", EN},   {"Estonian", ET},      {"Faroese", FO},    {"Finnish", FI},
        {"French", FR},    {"German", DE},        {"Greek", EL},      {"Hebrew", HE},
        {"Hungarian", HU}, {"Icelandic", IS},     {"Indonesian", ID}, {"Italian", IT},
        {"Japanese", JA},  {"Korean", KO},        {"Latvian", LV},    {"Lithuanian", LT},
        {"Norwegian", NO}, {"Polish", PL},        {"Portuguese", PT}, {"Romanian", RO},
        {"Russian", RU},   {"SerboCroatian", SH}, {"Slovak", SK},     {"Slovenian", SL},
        {"Spanish", ES},   {"Swedish", SV},       {"Thai", TH},       {"Turkish", TR},
        {"Ukrainian", UK}, {"Vietnamese", VI},
    };
    // An unknown name gives N, for which the runtime goes on to English unless there are texts for
    // N.
    auto found = names.find(name);
    const LanguageCode code = found == names.end() ? N : found->second;
    if (country.empty()) return code;
    // Portuguese with the country br becomes PT_BR, which is a code. German with AT becomes DE_AT,
    // which is none, so DE remains.
    std::string local = NameOf(code) + "_" + country;
    for (char& c : local) c = static_cast<char>(std::toupper(static_cast<unsigned char>(c)));
    return CodeOf(local).value_or(code);
}

LocalizationRuntime::LocalizationRuntime(StringFormattingOptions options, DeviceLanguage device,
                                         ILocalStorageString* languageOverride)
    : stringFormatter(options), device(std::move(device)), languageOverride(languageOverride) {
    if (languageOverride) {
        // If nothing usable was saved, chosen stays empty and the device's language decides.
        const auto state = JsonSerializer::Decode<LanguageOverridePersistentState>(languageOverride->Load());
        if (state && state->UseOverrideLanguage) chosen = state->OverrideLanguageCode;
    }
    AddFormatter(std::make_unique<EastAsianWordWrapping>(EastAsianWordWrapping::Kind::Chinese));
    AddFormatter(std::make_unique<EastAsianWordWrapping>(EastAsianWordWrapping::Kind::Japanese));
    LoadBestFittingTranslations();
    // Only from here on does L reach this runtime. The load above raises TranslationsLoaded
    // earlier, while L still answers from the runtime before it, or in English.
    current = this;
    wereLoaded = true;
}
LocalizationRuntime::~LocalizationRuntime() {
    // A runtime constructed later may have taken the place, and must keep it.
    if (current == this) current = nullptr;
}

void LocalizationRuntime::AddFormatter(std::unique_ptr<ILanguageFormatter> formatter) {
    formatters.push_back(std::move(formatter));
}

void LocalizationRuntime::LoadBestFittingTranslations() {
    const LanguageCode wanted = chosen.value_or(device.Code());
    // PT_BR gives PT_BR, PT, EN. Duplicates are left out, so EN gives just EN and no language is
    // tried twice.
    std::vector<LanguageCode> priorities;
    for (LanguageCode code : {wanted, BaseOf(wanted), LanguageCode::EN})
        if (!Contains(priorities, code)) priorities.push_back(code);
    Log::Info(logCategory, "System Language = {}", device.name);
    Log::Info(logCategory, "Locale = {}", device.country);
    Log::Info(logCategory, "System LanguageCode {}", NameOf(wanted));
    Log::Info(logCategory, "Language priorities {}", fmt::join(priorities | std::views::transform(NameOf), ","));
    for (LanguageCode code : priorities) {
        auto loaded = TryLoadTranslations(code);
        if (!loaded) continue;
        // Replaces the whole map, so texts from a bundle are gone after a reload and must be
        // applied again. Texts, language and culture all change before the event, so that its
        // listeners see them in agreement.
        texts = std::move(*loaded);
        // The language that was found, not the one wanted: if PT_BR has no texts but PT has, this
        // is PT, and so is the culture.
        language = code;
        stringFormatter.SetCulture(code);
        Log::Info(logCategory, "Loaded language {}", NameOf(code));
        TranslationsLoaded().Raise();
        return;
    }
}

void LocalizationRuntime::Choose(std::optional<LanguageCode> code) {
    chosen = code;
    if (languageOverride) {
        // Going back to the device's language is saved too, as a cleared flag with N; otherwise
        // the old choice would return at the next start.
        const LanguageOverridePersistentState state{code.has_value(), code.value_or(LanguageCode::N)};
        languageOverride->Save(JsonSerializer::Encode(state));
    }
    LoadBestFittingTranslations();
}

bool LocalizationRuntime::TakeOver(DeviceLanguage now) {
    const LanguageCode before = language;
    // Codes are compared, not names or countries: a change from DE with AT to DE with CH has no
    // effect.
    if (now.Code() == device.Code()) return false;
    device = std::move(now);
    LoadBestFittingTranslations();
    // While a language is chosen by command, the reload finds that one again and the result is
    // false.
    return language != before;
}

Event<>& TranslationsLoaded() {
    // Created at the first call, so listeners can register before any runtime exists. All runtimes
    // share it.
    static Event<> event;
    return event;
}

// English needs no translations. The language DEBUG takes the longest text of all languages, English among them.
std::optional<LocalizationRuntime::Texts> LocalizationRuntime::TryLoadTranslations(LanguageCode code) {
    const std::string name = NameOf(code);
    const bool isDebug = code == LanguageCode::DEBUG;
    // Counts UTF-16 units instead of bytes, since あ takes three bytes in UTF-8 and would seem
    // longer than it is.
    const auto length = [](std::string_view text) { return ToUtf16(text).size(); };
    Texts found, english;
    ForEachTranslation([&](const std::string& source, const std::string& key, const Json::Object& translations) {
        for (auto& [language, translation] : translations) {
            if (IsBlank(translation.Text())) continue;
            if (language == "EN") english.emplace(key, translation.Text());
            if (language != name && !isDebug) continue;
            // For DEBUG the source text is the first candidate, and longer translations replace
            // it. Otherwise the empty start lets the first translation in, and if a key occurs
            // twice the longer text stays.
            auto& text = found.try_emplace(key, isDebug ? source : "").first->second;
            if (length(text) < length(translation.Text())) text = translation.Text();
        }
    });
    // No texts at all sends the caller to its next priority. EN succeeds even when empty, which
    // makes it a sure end of that list.
    if (found.empty() && code != LanguageCode::EN) return std::nullopt;
    // merge adds only keys that are missing, so a translation is never replaced by English.
    found.merge(english);  // what it lacks
    return found;
}

bool LocalizationRuntime::UpdateTranslations(const TextReader& bundle) {
    Log::Info(logCategory, "Received asset bundle");
    // Two parallel lists: the text at position i belongs to the key at position i. The keys must
    // have the form that TranslationKey gives, because Get searches by it.
    const auto keys = bundle("Keys.json"), translations = bundle(NameOf(language) + ".json");
    if (!keys || !translations || keys->empty() || translations->empty()) return false;
    try {
        const Json keyList = Json::Parse(*keys, "Keys.json"),
                   textList = Json::Parse(*translations, NameOf(language) + ".json");
        if (textList.Items().size() < keyList.Items().size()) throw JsonError("fewer texts than keys");
        // All entries are checked before the first is stored, so that a bad one in the middle
        // can't leave the texts half replaced. Surplus texts behind the last key are ignored.
        for (size_t i = 0; i < keyList.Items().size(); ++i) {
            if (!keyList.Items()[i].IsText() || !textList.Items()[i].IsText()) throw JsonError("not a text");
        }
        for (size_t i = 0; i < keyList.Items().size(); ++i)
            if (const auto& text = textList.Items()[i].Text(); !IsBlank(text)) texts[keyList.Items()[i].Text()] = text;
    } catch (const JsonError& error) {
        Log::Error(logCategory, "The translations bundle can't be used: {}", error.what());
        return false;
    }
    Log::Info(logCategory, "Loaded language from asset bundle: {}", NameOf(language));
    return true;
}

std::string LocalizationRuntime::Get(std::string_view sourceText, std::string_view context) const {
    // With no texts loaded the digest is spared, which every other lookup has to compute.
    auto found = texts.empty() ? texts.end() : texts.find(TranslationKey(sourceText, context));
    std::string text(found == texts.end() || IsBlank(found->second) ? sourceText : std::string_view(found->second));
    // Runs for untranslated source texts as well. Each formatter gets the result of the one before
    // it, in the order they were added.
    for (auto& formatter : formatters)
        if (formatter->DoesApplyToLanguage(language)) text = formatter->ApplyFormatting(text);
    return text;
}

// ---- The way to it ----

LocalizationRuntime* L::Runtime() { return current; }
std::string L::Get(std::string_view sourceText, std::string_view context) {
    if (current) return current->Get(sourceText, context);
    static bool isTold = false;
    // Told once per run, and only if no runtime has ever been constructed.
    if (!wereLoaded && !std::exchange(isTold, true))
        Log::Warning(logCategory, "'{}' is looked up before the languages are there, and stays English", sourceText);
    return std::string(sourceText);
}

std::string L::FillIn(std::string_view text, const std::vector<std::string>& values) {
    std::string filled;
    while (!text.empty()) {
        // A place is one digit in braces with a value for it; anything else is copied as it
        // stands. With two values, "{0} of {2}" keeps its {2}. The check against '0' comes first
        // because a smaller character would give a negative number, which turns huge as size_t.
        const bool isPlace = text.size() > 2 && text[0] == '{' && text[2] == '}' && text[1] >= '0' &&
                             static_cast<size_t>(text[1] - '0') < values.size();
        // Values go straight to the result and are not searched for places, so a player's name
        // that contains {1} stays as it is.
        const std::string_view next = isPlace ? std::string_view(values[text[1] - '0']) : text.substr(0, 1);
        text.remove_prefix(isPlace ? 3 : 1);
        // A name doesn't turn the sentence that begins with it.
        if (isPlace && filled.empty() && !text.empty() && ReadsFromTheRight(ToUtf16(next)))
            filled = ToUtf8(std::u16string(1, fromTheLeft));
        filled += next;
    }
    return filled;
}

LanguageCode L::CurrentLanguageCode() { return current ? current->CurrentLanguageCode() : LanguageCode::EN; }

namespace {
const StringFormatter& Formatter() {
    // Never given a culture, it keeps the defaults of its class: commas, and dates as MM/dd/yyyy.
    static const StringFormatter english;
    return current ? current->stringFormatter : english;
}
}  // namespace

std::string L::FormatNumber(int64_t number) { return Formatter().FormatNumber(number); }
std::string L::FormatDateTimeAsShortDate(const DateTime& date) { return Formatter().FormatDateTimeAsShortDate(date); }
std::string L::FormatSecondsAsColumnSeparated(int64_t totalSeconds, std::string_view timesUpString, int flags) {
    return Formatter().FormatSecondsAsColumnSeparated(totalSeconds, timesUpString, flags);
}

// ---- Commands ----

void SetLanguage(LanguageCode code) {
    // Without a runtime the command does nothing, and nothing is saved.
    if (current) current->Choose(code);
}
void ResetLanguage() {
    if (current) current->Choose(std::nullopt);
}
// Saved like any other choice, so where there is a place for it, it lasts until ResetLanguage or
// another SetLanguage.
void SetDebugLanguage() { SetLanguage(LanguageCode::DEBUG); }

}  // namespace foundation
