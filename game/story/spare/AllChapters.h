#pragma once

// For tools and trials. Every day of every story is open where no release is known:
//
//     NullAvailableChapters all;
//
// And who writes a version's MaxChaptersDatabase opens its days; a story without an entry has no limit:
//
//     SetMaxChapter(database, "Main", 4);

#include "game/story/Release.h"

namespace story {

class NullAvailableChapters final : public IAvailableChapters {
public:
    int GetMaxAvailableChapter(const std::string&) override { return std::numeric_limits<int>::max(); }
};

inline void SetMaxChapter(MaxChaptersDatabase& database, const std::string& storylineId, int maxAvailableChapter) {
    auto& all = database.maxChapters;
    const auto entry = std::ranges::find(all, storylineId, &MaxChapterForStory::StoryId);
    if (entry == all.end())
        all.push_back({storylineId, maxAvailableChapter});
    else
        entry->MaxAvailableChapter = maxAvailableChapter;
}
inline void RemoveMaxChapter(MaxChaptersDatabase& database, const std::string& storylineId) {
    auto& all = database.maxChapters;
    const auto entry = std::ranges::find(all, storylineId, &MaxChapterForStory::StoryId);
    if (entry != all.end()) all.erase(entry);
}

}  // namespace story
