/*
 * Keeps count of a player's films, days of play and film values, and turns the counts into two
 * Json objects for the service. The Count methods change the saved state and save it at once; the
 * About methods just read. Days go by the UTC date, so a change of time zone starts no new one.
 * Progress is worked out when asked, from the saved story and the current state of levels,
 * attempts and inventory.
 */
#include "game/features/ads/reports/AdTargeting.h"

#include "game/content/VistelAssetLoader.h"
#include "game/persistence/UserSettings.h"
#include "game/platform/SystemInfo.h"

namespace features::ads {

// Keeps a running average without storing the values. The count before the increase is the weight
// of the old average: the first value 10 gives (-1 * 0 + 10) / 1 = 10, so the starting -1 drops
// out, and then 30 gives (10 * 1 + 30) / 2 = 20.
void AdValueData::Add(float value) {
    const auto count = static_cast<float>(LifetimeAverageAdCount++);
    LifetimeAverageAdValue = (LifetimeAverageAdValue * count + value) / (count + 1);
    MaxAdValue = std::max(MaxAdValue, value);
}

// Finds the entry of that day or adds one. An eighth entry pushes out the one that was added
// first. The reference holds until the next call that adds a day, as the vector may move its
// entries.
AdsEntry& AdsTargetingParametersPersistableState::Today(DateTime today) {
    constexpr size_t daysThatCount = 7;
    const auto known = std::ranges::find(Entries, today, &AdsEntry::Day);  // the clock may have been ahead
    if (known != Entries.end()) return *known;
    Entries.push_back({today});
    if (Entries.size() > daysThatCount) Entries.erase(Entries.begin());
    return Entries.back();
}

void AdsTargetingParametersPersistableState::MergeFromOther(const AdsTargetingParametersPersistableState& newest,
                                                            const AdsTargetingParametersPersistableState*) {
    // Takes one list whole, the longer one or the newest if they are equal; adding up both would
    // count shared days twice.
    if (newest.Entries.size() >= Entries.size()) Entries = newest.Entries;
    LevelForLastAdWatched = std::max(LevelForLastAdWatched, newest.LevelForLastAdWatched);
    // Worked out before the assignment below, which would overwrite our own maximum. Average and
    // count are taken over together, since an average is worth nothing with the count of another.
    const float highest = std::max(AdValueData.MaxAdValue, newest.AdValueData.MaxAdValue);
    if (newest.AdValueData.LifetimeAverageAdCount >= AdValueData.LifetimeAverageAdCount)
        AdValueData = newest.AdValueData;
    AdValueData.MaxAdValue = highest;
}

void AdTargeting::CountFilm() {
    ++state->Today(needs.day.Utc().Date()).AdsWatchedThisDay;
    state->LevelForLastAdWatched = needs.levels.GetFarthestUnlockedHumanNumber();
    state.Save();
}

void AdTargeting::CountDay() {
    // Makes an entry with 0 films if there is none, so a day of play without films also takes one
    // of the seven places.
    state->Today(needs.day.Utc().Date());
    state.Save();
}

void AdTargeting::Count(float value) {
    state->AdValueData.Add(value);
    state.Save();
}

Json AdTargeting::AboutFilms() const {
    int watched = 0;
    for (auto& day : state->Entries) watched += day.AdsWatchedThisDay;
    // 0 means that no film was watched yet and is told as -1. Otherwise it is the difference:
    // watched at 1 and now at 5 gives 4, and never less than 0.
    const int latest = state->LevelForLastAdWatched;
    return Json::Object{
        {"adsWatchedLast7ActiveDays", watched},
        {"levelsCompletedSinceLastAdWatched",
         latest == 0 ? -1 : std::max(needs.levels.GetFarthestUnlockedHumanNumber() - latest, 0)},
        {"maxECPMValue", state->AdValueData.MaxAdValue},
        {"lifetimeAverageECPMValue", state->AdValueData.LifetimeAverageAdValue},
    };
}

// For the tasks that are left of a chapter.
int AdTargeting::StarsNeeded(const story::StorylinePersistableState& story, int chapter) const {
    const std::string storyline = story::StorylineDatabase::Main;
    const auto tasks = needs.assets.LoadAsset<story::TaskInfoDatabase>();
    // Without the list of tasks, or past the last available chapter, nothing is needed, and the
    // surplus is then simply the stars he has.
    if (!tasks || chapter > needs.chapters.GetMaxAvailableChapter(storyline)) return 0;
    int stars = 0;
    for (const auto* task : tasks->GetTasksInChapter({storyline, chapter}))
        if (story.GetTaskState(task->ID) != story::TaskState::Completed) stars += task->StarsRequired;
    return stars;
}

Json AdTargeting::AboutProgress() const {
    const std::string system = platform::SystemInfo::GetDeviceOperatingSystemVersion();
    // Cuts out the first run of digits: "Android 14.1" has it at 8 up to 10, which gives "14". If
    // the text ends in digits, substr stops at the end; with no digit at all the whole text is
    // told.
    const size_t digit = system.find_first_of("0123456789");
    // The service asks at the start, before the story is there: so it goes by what is saved.
    const auto& story = *needs.settings.GetSettings<story::MainStorylinePersistableState>();
    // A story that has not begun has no chapter yet in the save, and counts as the first.
    const int chapter = std::max(story.CurrentChapter, 1);
    // Levels count from 0, hence the - 1: of 100 levels, at number 99, none is left. The surplus
    // of stars falls below 0 when the open tasks need more than he has.
    return Json::Object{
        {"osMajorVersion",
         digit == system.npos ? system : system.substr(digit, system.find_first_not_of("0123456789", digit) - digit)},
        {"levelId", needs.levels.CurrentLevel()},
        {"chapterNo", chapter},
        {"levelAttempts", needs.attempts.GetAttempts()},
        {"levelsLeftInMainProgression", needs.levels.NumberOfAvailableLevels() - 1 - needs.levels.CurrentLevel()},
        {"starsAmountSurplus", needs.inventory.GetAmount(economy::InventoryItem::Star) - StarsNeeded(story, chapter)},
    };
}

}  // namespace features::ads
