#include "game/foundation/Translations.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Mistakes.h"

namespace foundation {

static Json Read(const std::string& path) {
    return Json::Parse(Resources::ReadFile(path, ".json").value_or("{}"), path + ".json");
}

static void ForEachIn(
    const Json& texts,
    const std::function<void(const std::string& source, const std::string& context, const Json& translations)>& take) {
    for (auto& [source, translations] : texts.Entries()) {
        if (source.starts_with('@') && translations.IsObject())
            for (auto& [text, inContext] : translations.Entries()) take(text, source.substr(1), inContext);
        else
            take(source, "", translations);
    }
}

void ForEachTranslation(const TakeTranslations& take) {
    for (auto& path : Resources::List("Localization")) {
        try {
            ForEachIn(Read(path), [&](auto& source, auto& context, auto& translations) {
                take(source, TranslationKey(source, context), translations.Entries());
            });
        } catch (const JsonError& error) {
            Log::Error("Localization", "Texts that can't be read: {}", error.what());
        }
    }
}

// "{0}" and "{Boat}". One that nobody has closed reaches to the end.
static std::vector<std::string_view> PlacesIn(std::string_view text) {
    std::vector<std::string_view> places;
    for (size_t start; (start = text.find('{')) != text.npos; text.remove_prefix(places.back().size())) {
        text.remove_prefix(start);
        places.push_back(text.substr(0, std::max(text.find('}'), text.find('}') + 1)));
    }
    return places;
}

static void CheckPlaces(const std::string& source, const Json& translations, const MistakeFound& tell) {
    auto known = PlacesIn(source);
    const auto english = PlacesIn(translations["EN"].Text());
    if (known.empty()) known = english;
    const auto& wanted = translations.Has("EN") ? english : known;
    for (auto& [language, text] : translations.Entries()) {
        const auto filled = PlacesIn(text.Text());
        bool isKnown = true;
        for (auto& place : filled)
            if (!Contains(known, place)) {
                tell(fmt::format("nothing is filled in for '{}' in {}, but for: {}", place, language,
                                 fmt::join(known, ", ")),
                     text);
                isKnown = false;
            }
        for (auto& place : wanted)
            if (isKnown && !text.Text().empty() && !Contains(filled, place))
                tell(fmt::format("'{}' is missing in {}", place, language), text);
    }
}

static void CheckText(const std::string& source, const Json& translations, const MistakeFound& tell) {
    if (!translations.IsObject())
        tell(fmt::format("'{}' needs its languages, such as {{\"DE\": …}}", source), translations);
    for (auto& [language, text] : translations.Entries()) {
        if (!TypeOf<LanguageCode>.ValueOf(language)) tell(fmt::format("there is no language '{}'", language), text);
        if (!text.IsText()) tell(fmt::format("expected a text in {}, found {}", language, text.KindName()), text);
        if (std::ranges::count(text.Text(), '}') > std::ranges::count(text.Text(), '{'))
            tell(fmt::format("a '{{' is missing before a '}}' in {}", language), text);
    }
    CheckPlaces(source, translations, tell);
}

using TextFiles = std::vector<std::pair<std::string, Json>>;  // by path

// Those that nine of ten texts have. Whoever begins a new one isn't asked for all of it at once.
static std::vector<std::string> LanguagesOf(const TextFiles& files) {
    std::map<std::string, int> counts;
    int all = 0;
    for (auto& [path, texts] : files)
        ForEachIn(texts, [&](auto&, auto&, const Json& translations) {
            ++all;
            for (auto& [language, text] : translations.Entries()) ++counts[language];
        });
    std::vector<std::string> languages;
    for (auto& [language, count] : counts)
        if (count * 10 >= all * 9) languages.push_back(language);
    return languages;
}

std::vector<std::string> CheckTranslations() {
    std::vector<std::string> faults;
    TextFiles files;
    for (auto& path : Resources::List("Localization")) try {
            files.emplace_back(path, Read(path));
        } catch (const JsonError& error) {
            faults.emplace_back(error.what());
        }
    const auto languages = LanguagesOf(files);
    for (auto& [path, texts] : files) {
        const auto tell = [&](const std::string& what, const Json& at) {
            faults.push_back(fmt::format("{}.json:{}: {}", path, at.Line(), what));
        };
        FindDoubles(texts, tell);
        ForEachIn(texts, [&](auto& source, auto&, const Json& translations) {
            CheckText(source, translations, tell);
            for (auto& language : languages)
                if (!translations.Has(language))
                    tell(fmt::format("'{}' is not translated into {}", source, language), translations);
        });
    }
    return faults;
}

}  // namespace foundation
