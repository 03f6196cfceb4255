#pragma once

// New days of the story reach a game that is already installed. As long as the player is in days that came with it, it keeps
// its own content; from then on the newest is used. It takes over on the way to the map, behind the covered screen; who has
// done everything and waits there is told that the story goes on.

#include "game/composition/LifeCycle.h"
#include "game/content/ContentManifest.h"
#include "game/home/HomeScreen.h"
#include "game/map/Locations.h"
#include "game/persistence/UserSettings.h"
#include "game/story/DayContent.h"
#include "game/story/Release.h"
#include "game/story/StoryEvents.h"

namespace home {

class COMPONENT() ContentManifestUpdateView : public views::UIView {};

struct ContentUpdate : composition::SystemComposer {
    struct Needs {
        content::BundleLocator& manifest;
        content::ContentManifestTransition& transition;
        content::ManualAssetBundlesHandler& bundles;
        MainMapStateFactory& maps;
        map::MainMapLocationSwitch& locations;
        map::IMapLoader& loader;
        story::StorylineProgressionCollection& storylines;
        story::AvailableChapters& chapters;
        story::DayContent& days;
        story::StoryEvents& events;
        FullScreenManager& screens;
        views::IViewPresentation& views;
        composition::IApplicationLifeCycleEvents& life;
        persistence::UserSettings& settings;
        composition::PrerequisiteResolvement& downloads;
    } needs;

    // ---- When ----
    On booted{needs.life.BootCompleted, [this] { ApplyChapterRules(); }};
    On nextDay{needs.events.ChapterCompleted, [this](auto&&...) { ApplyChapterRules(); }};
    On synced{needs.settings.SettingsSynced, [this] { ApplyChapterRules(); }};  // he was further on another phone
    composition::Step rule{
        [this] { needs.transition.CanApplyNewManifestOnTransition = [](auto& change) { return LeadsToMap(change); }; }};
    static bool LeadsToMap(const ChangeInfo& change);
    void ApplyChapterRules() const;

    // ---- What changes with it ----
    std::string shownMap{};
    On leaving{needs.transition.NewManifestWillLoad.Register([this] { return LeaveMap(); })};
    On arriving{needs.transition.NewManifestLoaded.Register([this] { return EnterMap(); })};
    Routine<> LeaveMap();
    Routine<> EnterMap();

    // ---- Who waits on the map ----
    Fiber telling{};
    On idle{};
    On created{needs.maps.StateCreated, [this](MainMapState& state) {
                   idle = state.MapIdleHook.Register([this](MainMapState&) { return TellIfNews(); });
               }};
    bool ShouldPromptToUpdateManifest() const;
    Routine<bool> TellIfNews();
    Routine<> Tell() const;

    // ---- What has failed to download is tried again on the way to the map, once a minute at most ----
    int64_t lastChecked = 0;  // milliseconds since 1970
    On returning{needs.screens.MidChange.Register([this](ChangeInfo change) { return CheckForDownloads(change); })};
    Routine<> CheckForDownloads(ChangeInfo change);
};

}  // namespace home
