#pragma once

// Names each line of a task in which a writer asks for what isn't there: a person, a mood, a place, a look, a picture, a sound. The
// player would meet silence, a question without an answer, or a day that never opens.

#include "engine/base/Json.h"
#include "game/foundation/Names.h"

namespace engine {
class Bundle;
}
namespace map {
struct BakedMaps;
}

namespace story {

class DialogCharacterDatabase;
class MapTask;

// What all tasks may name.
struct StoryWorld {
    const map::BakedMaps& maps;
    DialogCharacterDatabase& people;
    std::set<std::pair<std::string, std::string>> residents{};   // map and id of who is there whatever areas are loaded
    std::map<std::string, std::map<std::string, bool>> clips{};  // what people and things play: map::Clips by their ids
};

// `written` is the task as ReadTask gives it, `day` the bundle in which it lies.
void CheckTask(const MapTask& task, const Json& written, const std::string& file, const StoryWorld& world,
               engine::Bundle& day);

std::shared_ptr<engine::Bundle> OpenPacked(const std::string& id);  // none if there is no such bundle

}  // namespace story
