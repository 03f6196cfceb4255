#include "game/story/StartChapter.h"

#include <regex>

#include "engine/base/Collections.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Logging.h"
#include "game/map/PropsModel.h"
#include "game/persistence/UserSettings.h"
#include "game/story/StoryJumps.h"
#include "game/story/Storylines.h"

namespace story {

StartChapter::StartChapter(persistence::UserSettings& settings, ConfigurationService& configuration,
                           StorylineProgressionCollection& stories, StoryProgressCheater& cheater)
    : settings(settings),
      state(settings),
      config(configuration.GetConfiguration<StartChapterConfig>()),
      stories(stories),
      cheater(cheater),
      merged(settings.SettingsMerged, [this] { GoOnAsBefore(); }) {}

const StorylineProgression& StartChapter::Main() const { return stories.GetMainStorylineProgression(); }

void StartChapter::Activate() {
    constexpr float mostProgress = 0.3f;  // of the first day
    const int first = config->Chapter;
    if (first < 2 || !stories.DoesStorylineExist(StorylineDatabase::Main) || Main().CurrentChapter() > 1 ||
        Main().GetChapterProgressionNormalized() >= mostProgress)
        return;
    if (!Main().IsReleased(first))  // as those are that a new game fetches only later
        return Log::Warning("Story", "A new player begins on day 1, since day {} can't be played yet", first);
    state->StartedElsewhere = true;
    state->Chapter = first;
    cheater.CheatToTask({StorylineDatabase::Main, first});  // it saves both
}

void StartChapter::GoOnAsBefore() {
    if (!std::exchange(state->wasOnHisWay, false)) return;
    const std::string account = JsonSerializer::Encode(*settings.CloudCopy());
    const auto story = settings.GetSettingsFromRawData<MainStorylinePersistableState>(account);
    if (story.CurrentChapter < 1) return;
    *settings.GetSettings<MainStorylinePersistableState>() = story;
    auto garden = settings.GetSettingsFromRawData<map::PropsPersistableState>(account);
    auto& here = *settings.GetSettings<map::PropsPersistableState>();
    here.PropSkins = std::move(garden.PropSkins);
    here.PropChangeTimestamps = std::move(garden.PropChangeTimestamps);
}

bool StartChapter::ShouldHidePlaces() const {
    constexpr int chaptersThere = 30;
    return IsOnTrial() && Main().CurrentChapter() < First() + chaptersThere;
}

bool StartChapter::ShouldHidePlace(const std::string& mapId) const {
    return IsOnTrial() && Contains(config->HiddenPlaces, mapId);
}

std::string StartChapter::WithoutDay(const std::string& english, const std::string& text) const {
    static const std::regex onlyDay(R"(Day \d+)"), beforeTitle("[^\\s\"]+ \\d+ (?=\")");  // its word has any letters
    if (!ShouldHideChapterNumber()) return text;
    return std::regex_match(english, onlyDay) ? "" : std::regex_replace(text, beforeTitle, "");
}

}  // namespace story
