#pragma once

// What the game would pass over in silence: a key that nobody reads, a language that it doesn't have, a picture that no
// atlas has, two members that are saved under one key. Each is told as an error in the log.

#include "engine/scene/Object.h"

namespace checker {

void CheckRecords();        // of the classes themselves
void CheckConfiguration();  // Configuration/configuration.json, by the modules' records
void CheckSchedule();       // Schedule/schedule.json, by the records that read it
void CheckTranslations();   // Localization
void CheckPictures(const std::string& path, const engine::Object& view);

}  // namespace checker
