#pragma once

// The texts that come with the game, as their authors wrote them: assets/resources/Localization.

#include "game/foundation/JsonSerializer.h"

namespace foundation {

// An English text, the key by which the game finds it, and its translations by language.
using TakeTranslations =
    std::function<void(const std::string& source, const std::string& key, const Json::Object& translations)>;
void ForEachTranslation(const TakeTranslations& take);

}  // namespace foundation
