#include "game/foundation/Translations.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"
#include "game/foundation/Mistakes.h"

namespace foundation {

static void ForEachIn(const std::string& path, const TakeTranslations& take) {
    const auto file = Resources::ReadFile(path, ".json");
    if (!file) return;
    const Json json = Json::Parse(*file, path + ".json");
    for (auto& [source, translations] : json.Entries()) {
        if (!source.starts_with('@')) {
            take(source, TranslationKey(source), translations.Entries());
            continue;
        }
        for (auto& [text, inContext] : translations.Entries())
            take(text, TranslationKey(text, source.substr(1)), inContext.Entries());
    }
}

void ForEachTranslation(const TakeTranslations& take) {
    for (auto& path : Resources::List("Localization")) {
        try {
            ForEachIn(path, take);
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

std::vector<std::string> CheckTranslations() {
    std::vector<std::string> faults;
    for (auto& path : Resources::List("Localization")) {
        const auto tell = [&](const std::string& what, const Json& at) {
            faults.push_back(fmt::format("{}.json:{}: {}", path, at.Line(), what));
        };
        const auto check = [&](const std::string& source, const std::string&, const Json::Object& translations) {
            auto known = PlacesIn(source);
            const auto english = std::ranges::find(translations, "EN", &Json::Entry::first);
            if (known.empty() && english != translations.end()) known = PlacesIn(english->second.Text());
            for (auto& [language, text] : translations) {
                if (!TypeOf<LanguageCode>.ValueOf(language))
                    tell(fmt::format("there is no language '{}'", language), text);
                if (!text.IsText())
                    tell(fmt::format("expected a text in {}, found {}", language, text.KindName()), text);
                if (std::ranges::count(text.Text(), '}') > std::ranges::count(text.Text(), '{'))
                    tell(fmt::format("a '{{' is missing before a '}}' in {}", language), text);
                for (auto& filled : PlacesIn(text.Text()))
                    if (!Contains(known, filled))
                        tell(fmt::format("nothing is filled in for '{}' in {}, but for: {}", filled, language,
                                         fmt::join(known, ", ")),
                             text);
            }
        };
        try {
            const Json json = Json::Parse(Resources::ReadFile(path, ".json").value_or("{}"), path + ".json");
            FindDoubles(json, tell);
            for (auto& [source, translations] : json.Entries())
                if (!translations.IsObject())
                    tell(fmt::format("'{}' needs its languages, such as {{\"DE\": …}}", source), translations);
            ForEachIn(path, check);
        } catch (const JsonError& error) {
            faults.emplace_back(error.what());
        }
    }
    return faults;
}

}  // namespace foundation
