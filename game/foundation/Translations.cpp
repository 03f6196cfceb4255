#include "game/foundation/Translations.h"

#include "engine/assets/Resources.h"
#include "engine/base/Collections.h"
#include "game/foundation/Localization.h"
#include "game/foundation/Logging.h"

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
        const auto check = [&](const std::string& source, const std::string&, const Json::Object& translations) {
            auto known = PlacesIn(source);
            const auto english = std::ranges::find(translations, "EN", &Json::Entry::first);
            if (known.empty() && english != translations.end()) known = PlacesIn(english->second.Text());
            for (auto& [language, text] : translations) {
                const std::string place = fmt::format("{}.json:{}", path, text.Line());
                if (!TypeOf<LanguageCode>.ValueOf(language))
                    faults.push_back(fmt::format("{}: there is no language '{}'", place, language));
                for (auto& filled : PlacesIn(text.Text()))
                    if (!Contains(known, filled))
                        faults.push_back(fmt::format("{}: nothing is filled in for '{}' in {}, but for: {}", place,
                                                     filled, language, fmt::join(known, ", ")));
            }
        };
        try {
            ForEachIn(path, check);
        } catch (const JsonError& error) {
            faults.emplace_back(error.what());
        }
    }
    return faults;
}

}  // namespace foundation
