#pragma once

// What developers ask of a running game by the names that they know from elsewhere. Most is another way to a command that the
// console has anyway: item, level, story, popups, tutorials.

#include "engine/scene/Application.h"
#include "game/backend/Backend.h"
#include "game/economy/TimedItems.h"
#include "game/levelplay/BoosterUnlocks.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/Placements.h"
#include "game/persistence/Preferences.h"
#include "game/story/StoryJumps.h"
#include "game/views/Buttons.h"

namespace tutorials {
class Tutorials;
}
namespace views {
class UIViewManager;
}

namespace devtools {

using economy::InventoryService;
using economy::UnlimitedItemsService;

// What the console offers for their parameters.
ENUMVALUES("Amounts") std::vector<std::string> Amounts();
ENUMVALUES("UnlimitedBoosters") std::vector<std::string> UnlimitedBoosters();

COMMAND("Inventory.Give", "Give inventory items") std::string GiveItem(InventoryService& inventory,
                                                                       SCHEMAENUM("InventoryItems")
                                                                           const std::string& itemType,
                                                                       SCHEMAENUM("Amounts") int amount);
COMMAND("Inventory.Deplete", "removes all of specified inventory item") std::string DepleteItem(
    InventoryService& inventory, SCHEMAENUM("InventoryItems") const std::string& itemType);
COMMAND("Inventory.AddUnlimitedLives", "Add x amount of seconds of unlimited lives") std::string AddUnlimitedLives(
    UnlimitedItemsService& items, int seconds);
COMMAND("Inventory.AddUnlimitedBooster", "The same of a booster, such as BoosterBomb_Unlimited") std::string
AddUnlimitedBooster(UnlimitedItemsService& items, SCHEMAENUM("UnlimitedBoosters") const std::string& boosterType,
                    int seconds);
COMMAND("Inventory.ClearUnlimitedLives", "They count again") void ClearUnlimitedLives(persistence::TimeTracker& timers);
COMMAND("Inventory.ClearUnlimitedBooster", "It is used up again") void ClearUnlimitedBooster(
    persistence::TimeTracker& timers, SCHEMAENUM("UnlimitedBoosters") const std::string& boosterType);

COMMAND("Level", "Goto level number; its new boosters count as presented") void GoToLevelNumber(
    levelplay::MainLevelsManager& levels, levelplay::BoosterModel& boosters, levelplay::BoosterUnlockModel& unlocks,
    int levelNumber);
COMMAND("Day", "Goto day (Day 1, Day 3, etc) ") std::string GoToDay(story::StoryProgressCheater& story, int dayNumber);
COMMAND("SkipIntro", "Past the beginning: two levels are won, the story is open, and there are 100 stars") std::string
SkipIntro(levelplay::MainLevelsManager& levels, story::StorylineProgressionCollection& storylines,
          InventoryService& inventory, tutorials::Tutorials& tutorials);
COMMAND("EnablePlacements", "Set to false to prevent new placements from running") void EnablePlacements(
    liveops::Placements& placements, bool enable);
COMMAND("EnableTutorials", "Set to false to prevent new tutorials from running") void EnableTutorials(
    tutorials::Tutorials& tutorials, bool enable);

// Whether pop-ups, and lessons in levels, come by themselves: for who works on something else. Hints over screens remember their
// switch themselves; here it is only told.
struct CheatSettingsPrefs {
    KEY("ViewTutorialsEnabled") bool ViewTutorialsEnabled = true;
    KEY("GameboardTutorialsEnabled") bool GameboardTutorialsEnabled = true;
    KEY("PlacementsEnabled") bool PlacementsEnabled = true;
    KEY("RememberChoices") bool RememberChoices = false;
    bool operator==(const CheatSettingsPrefs&) const = default;
};
struct CheatSettings : composition::SystemComposer {
    struct Needs {
        persistence::ILocalStorage& storage;
        liveops::Placements& placements;
    } needs;
    const persistence::DeviceRecord<CheatSettingsPrefs> stored{needs.storage, "Devtools", "CheatSettings"};
    CheatSettingsPrefs latest = stored.Load();
    composition::Step atStart{[this] { Apply(); }};
    On changed{engine::Application::FrameEnded, [this] { Keep(); }};
    void Remember(bool remember);
    CheatSettingsPrefs Now() const;

private:
    void Apply() const;
    void Keep();
};
COMMAND("RememberChoices", "Keeps what popups and EnableGameboardTutorials are set to, also after a restart") void
RememberChoices(CheatSettings& settings, bool remember);

// The same switches on one screen, for who would rather tap. Each does what its command does.
class COMPONENT() DeveloperView : public views::UIView {
public:
    FIELD() Handle<views::AnimatedButton> startAfterIntroToggle, placementsToggle, viewTutorialsToggle,
        gameboardTutorialsToggle, rememberChoicesToggle;
    BUTTON(ResetPreferences) Event<> ResetClicked;
    BUTTON(CloseButton) Event<> CloseClicked;
    void Setup(const CheatSettingsPrefs& now);

private:
    std::vector<On> clicks;
};

COMMAND("developer", "Switches for pop-ups, hints and lessons, and a button that forgets all that is saved",
        "closes the console") void
ShowDeveloperView(views::UIViewManager& views, const CheatSettings& settings);

COMMAND("ResetPreferences", "Closes the game, and forgets all that it has saved on this phone") void ResetPreferences(
    persistence::Preferences& preferences);

COMMAND("levels", "Which levels there are, and how hard: levels [WORD]") std::string ListLevels(
    const std::string& word = {});

COMMAND("ExecuteMethod", "Executes a method with a mark such as COMMAND or HANDLER. Enter \"null\" for namespace if "
                         "class has none") std::string
ExecuteMethod(const std::string& nameSpace, const std::string& typeName, const std::string& methodName);

// How far the phone's clock is from the service's. More than a minute means that somebody has moved one of them: the log says
// so, and the overlay of `fps`.
struct TimeChecker : composition::SystemComposer {
    struct Needs {
        backend::Backend& backend;
    } needs;
    std::optional<int64_t> serverTime;
    double offset = 0;  // seconds; the phone is ahead if it is positive
    On told{needs.backend.ServerTimeUpdated, [this](int time) { Compare(time); }};
    bool isOff = false;  // by more than a minute
    void Compare(int64_t time);
};
std::string FormatTime(double seconds);  // -1 min(s)
COMMAND("time.offset", "How far the phone's clock is from the service's") std::string DescribeTimeOffset(
    TimeChecker& checker);

}  // namespace devtools
