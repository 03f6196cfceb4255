#pragma once

// A level gives a star, and a task of the story costs some: as many levels are open as the released days can use. The
// configuration may name another number (LevelReleaseConfig). The other way round, a day may wait for newer levels: it learns
// here which ones have come.

#include "game/levelplay/Levels.h"
#include "game/levelplay/MainLevels.h"
#include "game/story/Story.h"

namespace levelplay {

// Of all tasks up to this chapter; in the last one up to the task that waits for the next day.
int CountStarsRequired(const story::TaskInfoDatabase& tasks, const std::string& storylineId, int lastChapter);

struct LevelLimiterSystemComposer : composition::SystemComposer {
    struct Needs {
        MainLevelsManager& levels;
        content::IVistelAssetLoader& assets;
        story::AvailableChapters& chapters;
    } needs;
    composition::Step limit{[this] {
        needs.levels.LevelsForStory = [this] {
            const auto tasks = needs.assets.LoadAsset<story::TaskInfoDatabase>();
            if (!tasks) return std::numeric_limits<int>::max();  // whoever lacks the story can play on
            return CountStarsRequired(*tasks, "Main", needs.chapters.GetMaxAvailableChapter("Main"));
        };
    }};
    composition::Step revision{[this] {
        needs.chapters.RevisionOfLevels = [] { return LevelDatabaseCollection::Get("Main").DatabaseRevision(); };
    }};
    // A new day may open while the player looks at the map.
    On released{needs.chapters.OnAvailableChaptersUpdated, [this] { needs.levels.ProgressChanged.Raise(); }};
};

}  // namespace levelplay
