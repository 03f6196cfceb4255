#pragma once

// What the build makes of all days of the story, so that the game need not read their tasks to know them. It names each line in
// which a writer asks for what isn't there: a person, a mood, a place, a look, a film.

#include "engine/base/Json.h"
#include "game/foundation/Names.h"

namespace map {
struct BakedMaps;
}

namespace story {

struct FlowchartBox;

// Where a task's file stands in its chapter, by its name (TaskText.h); throws if that says nothing of it.
FlowchartBox BoxOf(const std::string& file);

// Files of the content manifest: TaskInfoDatabase.json, StorylineDatabase.json and others, from the chapters'
// bundles Story_STORYLINE_NN. What tasks name has to be on one of the maps, or a figure.
std::map<std::string, Json> BakeStories(const map::BakedMaps& maps);

}  // namespace story
