#pragma once

// What a day of the story needs, fetched without a view, for who has something else to show meanwhile.

#include "game/story/ChapterDownloads.h"

namespace story {

class StoryPrerequisiteDownloader {
public:
    StoryPrerequisiteDownloader(const StoryPrerequisites& needed, composition::Prerequisites& prerequisites)
        : needed(needed), prerequisites(prerequisites) {}

    bool AreDownloadsRequired(const StorylineChapter& chapter) const {
        return !prerequisites.ArePrerequisitesResolved(needed.Get(chapter));
    }
    // Ends also when some of it could not be fetched.
    Routine<> Download(StorylineChapter chapter, std::function<void(float)> onProgress = {}) const {
        const auto all = needed.Get(chapter);
        Fiber work(prerequisites.ResolvePrerequisites(all), FiberBucket::Manual);
        do {
            if (onProgress) onProgress(prerequisites.GetProgressForPrerequisites(all));
            co_await Frame{};
        } while (work.Step());
    }

private:
    const StoryPrerequisites& needed;
    composition::Prerequisites& prerequisites;
};

}  // namespace story
