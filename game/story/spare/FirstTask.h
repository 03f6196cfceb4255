#pragma once

// For a greeting that waits until a new player has his very first task before him. Today the first one is an intro, which is never
// in the list.

#include "game/story/Storylines.h"

namespace story {

inline bool IsFirstTaskActive(const StorylineProgression& story) {
    const auto active = story.GetActiveTasks();
    return story.CurrentChapter() < 2 && !active.empty() && active.front() == story.AllTasks().front();
}

}  // namespace story
