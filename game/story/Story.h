#pragma once

// The story as a system of the game. Read this first.
//
//     Tasks.h, TaskText.h        what a task is made of, and how it is written
//     Storylines.h               which tasks there are, and how far the player is
//     Release.h, Gifts.h         which days are open, and what the player gets on his way through them
//     ActionLogic.h              plays a task's actions; Actions.h and Dialogs.h have their kinds
//     StoryController.h          from a bought task to its end on the map
//     StoryScreens.h, Choices.h  those that cover the screen, and those that ask the player
//     Speech.h                   what people call out on the map
//     StoryEvents.h              what all others hear of it
//     DayContent.h, DayNeeds.h   what a new day brings along, and whether an older game can read it
//     StoryMaps.h                on which map it is, and how that looks after a restart
//     WholeDay.h                 all that is left of a day, at once
//     StoryProps.h               what tasks leave behind, also where nobody has played them
//     StoryJumps.h               takes developers to any task
//     StartChapter.h             lets new players begin on another day, for a trial
//     TaskPanel.h                where the player buys tasks with stars; FlyingStars.h shows them

#include "game/content/AssetIdentifier.h"
#include "game/story/Choices.h"
#include "game/story/DayContent.h"
#include "game/story/Gifts.h"
#include "game/story/Release.h"
#include "game/story/Speech.h"
#include "game/story/StartChapter.h"
#include "game/story/StoryActions.h"
#include "game/story/StoryController.h"
#include "game/story/StoryJumps.h"
#include "game/story/StoryScreens.h"

namespace content {
class DownloadRequestFactory;
class ExistenceQuerier;
}  // namespace content

namespace story {

// Reads tasks from the bundle of their chapter, which has to be on the device.
class ChapterTaskLoader final : public ITaskLoader {
public:
    ChapterTaskLoader(content::IVistelAssetLoader& assets, content::DownloadRequestFactory& requests)
        : assets(assets), requests(requests) {}
    Routine<LoadedTask> LoadTask(const ITaskInfo* task) override;

private:
    content::IVistelAssetLoader& assets;
    content::DownloadRequestFactory& requests;
};

struct StorySystem : composition::SystemComposer {
    struct Needs {
        UserSettings& settings;
        content::IVistelAssetLoader& assets;
        content::DownloadRequestFactory& requests;
        content::ExistenceQuerier& existence;
        economy::InventoryService& inventory;
        map::PropsModel& props;
        map::MapAreasService& areas;
        views::UIViewManager& screen;
        views::IViewPresentation& views;
        AvailableChapters& chapters;
        ConfigurationService& configuration;
        ILocalStorage& storage;
        features::RewardGiver& rewards;
        audio::MusicTrackStack& music;
        map::PostProcessingProfileStack& profiles;
        video::VideoPlayer& videos;
    } needs;
    PROVIDES StoryEvents events;
    PROVIDES TaskRunEvents runEvents;
    PROVIDES StoryFadeEvents fades;
    PROVIDES MapActionLogicRegistry logics;
    PROVIDES SkipController skipping;
    PROVIDES DayContent days{needs.assets, needs.requests, needs.existence};
    PROVIDES DialogPlayer dialogs{needs.views, runEvents, needs.assets, days, needs.configuration};
    PROVIDES StorylineProgressionCollection storylines{
        {needs.settings, needs.assets, needs.props, events, needs.chapters}};
    PROVIDES StoryProps storyProps{needs.props, needs.assets, events};
    PROVIDES StoryRewards gifts{needs.configuration, needs.rewards, needs.inventory, needs.settings};
    PROVIDES ChapterTaskLoader loader{needs.assets, needs.requests};
    PROVIDES TaskRunner runner{storylines, loader, logics, skipping, events, runEvents};
    PROVIDES StoryProgressCheater cheater{storylines, storyProps, events, needs.settings, runner};
    PROVIDES StartChapter start{needs.settings, needs.configuration, storylines, cheater};
    PROVIDES TaskCompletion completion{events, runner, storylines, needs.inventory};
    StoryScreens screens{
        {logics, needs.screen, dialogs, runEvents, skipping, needs.settings, needs.storage, needs.videos, days}};
    StoryActions actions{{logics, needs.areas, needs.props, needs.assets, needs.screen, dialogs, screens, fades,
                          needs.music, needs.profiles, start, days}};
    StoryChoices choices{{logics, needs.areas, needs.views, dialogs, screens, storylines, runner, events, storyProps}};
    StorySpeech speech{logics, needs.areas, events};
    // Whoever is still there at the end, as after a skip, leaves as always; and so does a picture.
    On leaving{runEvents.TaskRunEnded.Register([this](TaskRunEndedInfo) { return ClearScreen(); })};
    Routine<> ClearScreen();
    On ended{events.TaskEnded, [this] {
                 dialogs.Destroy();
                 actions.End();
                 screens.End();
             }};
};

}  // namespace story
