#pragma once

// The texts that come with the game, as their authors wrote them: assets/resources/Localization.

#include "game/foundation/JsonSerializer.h"

namespace foundation {

// An English text, the key by which the game finds it, and its translations by language.
using TakeTranslations =
    std::function<void(const std::string& source, const std::string& key, const Json::Object& translations)>;
void ForEachTranslation(const TakeTranslations& take);

// What players would stumble over, such as "{1}" where only "{0}" is filled in: each with its file, its line, and what would
// be right. A build with such texts is refused, and none are published.
std::vector<std::string> CheckTranslations();

}  // namespace foundation
