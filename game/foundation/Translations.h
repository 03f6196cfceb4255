#pragma once

// The texts that come with the game, as their authors wrote them: assets/resources/Localization.

#include "game/foundation/JsonSerializer.h"

namespace foundation {

// The key by which the game finds a text, and its translations by language.
void ForEachTranslation(const std::function<void(const std::string& key, const Json::Object& translations)>& take);

}  // namespace foundation
