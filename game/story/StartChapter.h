#pragma once

// A new player may begin the story on another day than the first: the service's setting StartChapter says on which. So that he
// does not feel that he has missed something, nobody is told the numbers of days then, and he gets the list of places later.

#include "engine/base/Event.h"
#include "game/foundation/Configuration.h"
#include "game/persistence/Saved.h"

namespace story {

class StorylineProgression;
class StorylineProgressionCollection;
class StoryProgressCheater;

struct CONFIG("StartChapter") StartChapterConfig {
    KEY("Chapter") int Chapter = 0;                             // 0: the first, and nothing is hidden
    KEY("HiddenPlaces") std::vector<std::string> HiddenPlaces;  // maps that who begins there never has in his list
};

struct RECORD("sc") StartChapterPersistableState {
    KEY("startThai") bool StartedElsewhere = false;
    KEY("chapter") int Chapter = 1;  // on which he has begun
    // The account that this device has just met knows him: he is no new player.
    bool wasOnHisWay = false;

    void MergeFromOther(const StartChapterPersistableState& newest, const StartChapterPersistableState* last) {
        wasOnHisWay = !last && StartedElsewhere && !newest.StartedElsewhere;
        StartedElsewhere &= newest.StartedElsewhere;
        Chapter = newest.Chapter;
    }
};

class StartChapter {
public:
    StartChapter(persistence::UserSettings& settings, ConfigurationService& configuration,
                 StorylineProgressionCollection& stories, StoryProgressCheater& cheater);
    void Activate();  // at each start, before the stories are there

    int First() const { return state->Chapter; }  // on which he has begun, also once the trial is over
    bool ShouldHideChapterNumber() const { return config->Chapter > 0; }
    bool ShouldHidePlaces() const;
    bool ShouldHidePlace(const std::string& mapId) const;                               // also once he has the others
    std::string WithoutDay(const std::string& english, const std::string& text) const;  // of a new day's title

private:
    const StorylineProgression& Main() const;
    bool IsOnTrial() const { return ShouldHideChapterNumber() && state->StartedElsewhere; }
    void GoOnAsBefore();  // and not on the farther day on which the trial has put him, nor in its garden
    persistence::UserSettings& settings;
    const persistence::Saved<StartChapterPersistableState> state;
    const foundation::ConfigGetter<StartChapterConfig> config;
    StorylineProgressionCollection& stories;
    StoryProgressCheater& cheater;
    On merged;
};

}  // namespace story
