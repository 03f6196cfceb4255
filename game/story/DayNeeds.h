#pragma once

// Each build gives its days to games that are installed already, and one of them may be too old for what it finds there: a kind of
// action, a field, or a picture that only the newer game has. So the build notes in the content's manifest what each day needs,
// and a new day that needs more than this game knows does not open here; who gets there is invited to update. A day that came
// with the game stays open, and plays without what the game doesn't know.

#include "engine/base/Asset.h"
#include "engine/base/Json.h"
#include "game/story/Tasks.h"

namespace story {

struct ChapterNeeds {
    FIELD() std::string storylineId;
    FIELD() int chapter = 0;
    FIELD() std::vector<std::string> words;   // "MapActionFade", "MapActionFade.to", "MapActionFade.to=FadeToBlack"
    FIELD() std::vector<std::string> assets;  // of the game's own resources
};

class ASSET() ChapterNeedsDatabase : public engine::DataAsset {
public:
    FIELD() std::vector<ChapterNeeds> chapters;
    bool AreKnown(const StorylineChapter& chapter) const;

private:
    mutable std::map<StorylineChapter, bool> answers;
};

// Of a task as ReadTask gives it: its words, and the assets that it names.
void AddNeeds(const Json& task, std::set<std::string>& words, std::set<std::string>& assets);

bool IsInGame(const std::string& asset);  // in its resources, of whatever kind

}  // namespace story
