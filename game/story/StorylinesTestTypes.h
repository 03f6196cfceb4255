#pragma once

#include "game/content/AuthoredAssets.h"
#include "game/foundation/LocalStorageTestTypes.h"
#include "game/persistence/UserSettings.h"
#include "game/story/Storylines.h"

namespace story::test {

// The main storyline of a new player, with whatever chapters a test releases.
struct NewStory {
    struct Released : IAvailableChapters {
        int chapters = 1;
        int GetMaxAvailableChapter(const std::string&) override { return chapters; }
    } released;
    persistence::MemoryStorage storage;
    UserSettings settings{storage};
    map::PropsModel props{settings};
    content::AuthoredAssets assets;
    StoryEvents events;
    StorylineProgression story{"Main", {settings, assets, props, events, released}};
};

}  // namespace story::test
