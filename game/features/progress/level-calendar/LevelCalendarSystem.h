#pragma once

// How the calendar meets the game: each won level counts for the day, and at the map the windows that are done open, one after
// the other. It comes by date, with a theme of its own each time.

#include "game/economy/Inventory.h"
#include "game/feature/GiftSales.h"
#include "game/feature/GiftsAtMap.h"
#include "game/feature/MapButton.h"
#include "game/feature/Prizes.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/RewardTrack.h"
#include "game/features/progress/level-calendar/LevelCalendarViews.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelFlows.h"
#include "game/levelplay/LevelResult.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/FeatureManager.h"
#include "game/liveops/Placements.h"
#include "game/performance/DeviceTier.h"

namespace features::level_calendar {

struct LevelCalendarSystem : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        ConfigurationService& configuration;
        Day& day;
        levelplay::MainLevelsManager& levels;
        levelplay::LevelFlows& levelFlows;
        levelplay::PlayFlowEvents& flows;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        InventoryService& inventory;
        GameItemsDistributor& items;
        IShop& shop;
        persistence::UserSettings& settings;
        RewardGiver& rewards;
        GiftsAtMap& gifts;
        Prizes& prizes;
        performance::DeviceTier& tier;
        content::DownloadRequestFactory& bundles;
        composition::ApplicationLifeCycleEvents& life;
        Placements& placements;
        ButtonAreaRegistration& buttons;
        views::IViewPresentation& views;
    } needs;
    const ConfigGetter<LevelCalendarConfig> config = needs.configuration.GetConfiguration<LevelCalendarConfig>();
    CalendarEvent event{
        needs.features,
        {.type = "level-calendar",
         .metaVersion = 3,
         .removed = Removed::RunsOut,
         .enabled = [this] { return config->Enabled; },
         .conditions = {{"HasDays", [](const LevelCalendarMetaData& meta) { return !meta.Days.empty(); }},
                        {"LevelReached",
                         [this](const LevelCalendarMetaData& meta) {
                             return needs.levels.GetFarthestUnlockedHumanNumber() >= meta.LevelRequired;
                         }}},
         .ended = [this](const CalendarEvent::Ended& over) { GiveWhatWaits(over); },
         .upgrade = [](Json meta, int from) { return Upgrade(std::move(meta), from); }}};
    PROVIDES LevelCalendar calendar{event, needs.day};
    GiftSales sales{needs.items, needs.shop};

    // Of the calendar that is on, or comes next; fetched from the level before it on.
    FeatureBundle assets{needs.bundles, needs.life,
                         [this] {
                             const auto all = event.AllMetaData();
                             return all.empty() ? std::string() : "LevelCalendar" + all.front()->Id;
                         },
                         [this] { return config->Enabled && (event.Data() || ComesWithNextLevel()); }};

    // Its animals may be newer than the game: they come before he wins one.
    On pictured{assets.AssetsDownloaded, [this] { FetchPrizes(); }};

    On synced = WhenMerged(needs.settings, [this] {
        if (!event.Data() || event.Data()->PaidTwice.empty()) return;
        TakeBackWhatWasPaidTwice(*event.Data(), *event.Meta());
        event.Save();
    });

    // What the latest win has done for its day.
    struct Progress {
        int completed = 0, required = 0;
    } latest;
    const levelplay::BegunWhile inTime{needs.flows, [this] { return event.IsOn(); }};
    On decided{needs.results.LevelDecided, [this](const levelplay::LevelResult& level) { Count(level); }};

    levelplay::AroundLevel around{
        needs.places,
        {.id = "LevelCalendar",
         .assets = &assets,
         .isThere = [this] { return event.Data(); },
         .result = {
             .look = "Widgets/LevelCalendarGain",
             .fill = [this](Object& made) { made.Get<LevelCalendarGain>()->Show(latest.completed, latest.required); },
             .isThere = [this] { return latest.completed > 0; }}}};

    CanBreakPopUp popUp{needs.placements, "LevelCalendar", Turn::Gift,
                        [this](auto& views, bool& breakFlow) { return AtMap(views, breakFlow); }};
    MapButton onMap{needs.buttons, ButtonIn(ButtonAreaCategory::MapLeft, "Widgets/LevelCalendarSideButton")};
    MapButton atLevelStart{needs.buttons,
                           ButtonIn(ButtonAreaCategory::LevelStartFeatures, "Widgets/LevelCalendarLevelStartBadge")};

    std::vector<On> taps;        // on the windows
    bool hasBegunLevel = false;  // by a button: nobody asks
    bool isPointedOut = false;   // its button jumps: he has only heard of it

private:
    bool IsReady() const { return event.IsOn() && assets.AreAssetsReady(); }
    bool ComesWithNextLevel() const {
        const auto all = event.AllMetaData();
        return !all.empty() && needs.levels.GetFarthestUnlockedHumanNumber() + 1 >= all.front()->LevelRequired;
    }
    MapButton::Options ButtonIn(const char* area, const char* look);
    static std::optional<Json> Upgrade(Json meta, int from);
    void Count(const levelplay::LevelResult& level);
    void FetchPrizes() const;
    void GiveWhatWaits(const CalendarEvent::Ended& over);
    void TakeBackWhatWasPaidTwice(LevelCalendarInstanceCustomData& data, const LevelCalendarMetaData& meta);

    void NoteAsSeen();
    Routine<> AtMap(PlacementViewMediator& views, bool& breakFlow);
    Routine<> Introduce(views::IViewPresentation& views, bool explains);  // each part once
    Routine<> Visit(views::IViewPresentation& views, bool& hasBegunLevel, bool explains);
    Routine<> ShowPromise(views::IViewPresentation& views);
    Routine<> ShowInfo() const;
    void Build(LevelCalendarView& view);
    void ShowLooks(const LevelCalendarView& view) const;
    void ShowTime(const LevelCalendarView& view) const;
    std::string Explain(int dayIndex, const VisualDay& visual) const;
    Routine<> OpenPresents(Handle<LevelCalendarView> view);
    Routine<> CrackIce(Handle<VisualDay> visual, int dayIndex, int levels);
    Routine<> Open(int dayIndex);
};

}  // namespace features::level_calendar
