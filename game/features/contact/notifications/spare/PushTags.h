#pragma once

// How far the player is, for a service that sends messages to some. The one that the game uses takes no such tags.

#include "game/levelplay/MainLevels.h"
#include "game/story/Storylines.h"

namespace features::notifications {

inline std::map<std::string, std::string> PushTags(const levelplay::MainLevelsManager& levels,
                                                   story::StorylineProgressionCollection& storylines) {
    return {{"progress", std::to_string(levels.CurrentLevel() + 1)},
            {"day", std::to_string(storylines.GetMainStorylineProgression().CurrentChapter())},
            {"current_theme_day", ""},
            {"current_theme", ""}};
}

}  // namespace features::notifications
