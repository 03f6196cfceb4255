#pragma once

// What the player meets for the first time: one thing a day at most, and nothing before he is ready for it. One table says
// when, configuration.list/NewToday.json, from the player's first day to his thirty-first:
//
//     {"Feature": "wheel-of-fortune", "Day": 10, "Level": 11}
//
// Features of the schedule are held back by themselves, under the name of their type. Others ask when they are about to
// show themselves for the first time:
//
//     if (!news.Begins("win-streak")) co_return;            // not today; once he has met it, always true
//
// Their pop-ups come after the schedule's features have begun. So that these don't take one day after the other from what
// stands before them in the table, they say when they could show themselves:
//
//     news.Announce("win-streak", [this] { return IsLevelReached() && !state->HasSeenInfoView; });
//
// What is not in the table, such as a new day of the story, may come at any time, and takes the day for itself. `features`
// in the console says what is held back, and why.

#include "game/feature/Day.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"

namespace liveops {
class Placements;
}

namespace features {

struct NewThing {
    KEY("Feature") std::string Feature;
    KEY("Day") int Day = 1;               // of the player; his first start is on day 1
    KEY("Level") int Level = 1;           // that he has reached, by the number that he sees
    KEY("IsQuiet") bool IsQuiet = false;  // it has no pop-up, and takes no other's day
    KEY("ByDate") bool ByDate = false;    // new each time; what waits for a day of its own waits for the next one
};
struct CONFIG("NewToday") NewTodayConfig {
    KEY("Things") std::vector<NewThing> Things;
    const NewThing* Find(const std::string& feature) const;
};

struct RECORD("newToday") NewTodayState {
    KEY("f") int FirstDay = 0;   // as Day counts them; 0: not known yet
    KEY("n") int LatestNew = 0;  // the day on which he met something
    KEY("m") std::vector<std::string> Met;

    bool Knows(const NewThing& thing) const { return !thing.ByDate && std::ranges::count(Met, thing.Feature); }
    std::string WhyNot(const NewThing& thing, int today, int level) const;  // empty: he may meet it
    void Meet(const NewThing& thing, int today);
    void MergeFromOther(const NewTodayState& newest, const NewTodayState*);
};

class NewToday {
public:
    NewToday(liveops::FeatureManager& features, ConfigurationService& configuration,
             persistence::UserSettings& settings, const Day& day, const levelplay::MainLevelsManager& levels,
             const liveops::Placements& placements);

    std::string WhyNot(const std::string& feature) const;  // empty: it may begin
    bool Begins(const std::string& feature);
    void Announce(std::string feature, std::function<bool()> isReady) {
        announced.emplace_back(std::move(feature), std::move(isReady));
    }
    void NoteFirstDay();
    int PlayersDay() const { return state->FirstDay ? day.Today() - state->FirstDay + 1 : 1; }
    bool HasDayCome(const std::string& feature) const;  // its level may still be ahead

private:
    bool SomethingComesByDate() const;
    std::string WhyNotYet(const NewThing& thing) const;
    std::string ReadyBefore(const NewThing& thing) const;  // what he should meet first; empty: nothing
    void Meet(const std::string& feature);

    liveops::FeatureManager& features;
    const ConfigGetter<NewTodayConfig> config;
    const persistence::Saved<NewTodayState> state;
    const Day& day;
    const levelplay::MainLevelsManager& levels;
    const liveops::Placements& placements;
    std::vector<std::pair<std::string, std::function<bool()>>> announced;
    On begun;
};

}  // namespace features
