#pragma once

// Told when the texts of a language have been loaded, as they came with the game. Whoever has newer ones adds them again:
//
//     On otherLanguage{TranslationsLoaded(), [this] { TakeOver(); }};

#include "engine/base/Event.h"

namespace foundation {

engine::Event<>& TranslationsLoaded();

}  // namespace foundation
