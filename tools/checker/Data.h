#pragma once

// What the game would pass over in silence: a key that nobody reads, a language or an item that it doesn't have, a picture that
// no atlas has, a text without translations, two members that are saved under one key. Each is told as an error in the log.

#include "engine/base/Json.h"
#include "engine/scene/Object.h"

namespace checker {

// A text in another encoding, whose "ü" would be a question mark to players, and a tab that puts a view's parts below another one.
void CheckSigns(const std::string& file, std::string_view text);
void CheckRecords();        // of the classes themselves
void CheckConfiguration();  // Configuration/configuration.json, by the modules' records
void CheckSchedule();       // Schedule/schedule.json, by the records that read it
// A world's own, and what comes of both together. Throws where the service would refuse it.
void CheckSchedule(const std::string& file, const engine::Json& changes);
// Pictures and texts of a view; what it was made from tells the line.
void CheckView(const std::string& path, std::string_view source, const engine::Object& view);
void CheckTexts();    // that data has for players, such as an item's name
void CheckLessons();  // over views: they light what lies in one of those that CheckView has seen

}  // namespace checker
