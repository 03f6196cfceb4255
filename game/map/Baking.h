#pragma once

// What the build finds out about the maps, so that the game need not open every bundle: which areas there are and where,
// which props and with which looks, and what stands in the way of those who walk.

#include "engine/base/Json.h"
#include "game/map/Stage.h"

namespace map {

using Clips = std::map<std::string, bool>;  // by name; true: whoever waits for its end waits for ever

struct BakedMaps {
    std::map<std::string, engine::Json> files;          // of the content manifest, by name
    std::map<std::string, Stage> stages;                // by map
    std::map<std::string, std::string> areas;           // by the ids of all that stands on any of them
    std::map<std::string, std::set<std::string>> maps;  // on which they are, by the same ids
    std::map<std::string, Clips> clips;                 // what those of them play that can, by the same ids
};
BakedMaps BakeMaps();  // from the packed bundles MAP_Area and MAP_Ground
Clips ClipsOf(const Object& object);
// The line on which the word first stands by itself; 1 if it never does.
int LineOf(std::string_view text, std::string_view word);
// Where a file of the bundle first says this word, such as "Main_Pond/Scenes/Pond.view:12".
std::string PlaceOf(engine::Bundle& bundle, const std::string& id, const std::string& file, std::string_view word);

}  // namespace map
