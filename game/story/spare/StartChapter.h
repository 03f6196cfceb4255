#pragma once

// A new player may begin the story in another chapter than the first. What would tell of it then stays hidden; screens have to
// ask. Nothing begins it yet:
//
//     StartChapter start(settings, stories, cheater, 81);      // 0: as usual
//     start.Activate();                                        // at each start of the game

#include "game/persistence/Saved.h"
#include "game/story/StoryJumps.h"
#include "game/story/Storylines.h"

namespace story {

struct RECORD("sc") StartChapterPersistableState {
    KEY("startThai") bool StartedElsewhere = false;
    void MergeFromOther(const StartChapterPersistableState& newest, const StartChapterPersistableState*) {
        StartedElsewhere &= newest.StartedElsewhere;
    }
};

class StartChapter {
public:
    StartChapter(UserSettings& settings, StorylineProgressionCollection& stories, StoryProgressCheater& cheater,
                 int first)
        : state(settings), stories(stories), cheater(cheater), first(first) {}

    void Activate() {
        constexpr float mostProgress = 0.3f;  // of the first day
        if (first < 1 || Main().CurrentChapter() > 1 || Main().GetChapterProgressionNormalized() >= mostProgress)
            return;
        cheater.CheatToTask({StorylineDatabase::Main, first});
        state->StartedElsewhere = true;
        state.Save();
    }

    bool ShouldHideChapterNumber() const { return first > 0; }
    bool ShouldHidePlaces() const {
        constexpr int chaptersThere = 30;
        return state->StartedElsewhere && Main().CurrentChapter() < first + chaptersThere;
    }
    bool ShouldHidePlace(const std::string& id) const {
        return state->StartedElsewhere && (id.empty() || id == "Hollowmere.LocationHub.StoryLocationButtonArch2NY");
    }

private:
    StorylineProgression& Main() const { return stories.GetMainStorylineProgression(); }
    const persistence::Saved<StartChapterPersistableState> state;
    StorylineProgressionCollection& stories;
    StoryProgressCheater& cheater;
    const int first;
};

}  // namespace story
