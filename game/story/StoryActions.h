#pragma once

// What the actions of Actions.h and Dialogs.h do. Those that cover the whole screen have a home of their own, StoryScreens.h.

#include "game/map/Areas.h"
#include "game/map/PropsModel.h"
#include "game/story/ActionLogic.h"
#include "game/story/Dialogs.h"

namespace audio {
class MusicTrack;
class MusicTrackStack;
}  // namespace audio
namespace map {
class MapPostProcessingProfile;
class PostProcessingProfileStack;
struct Location;
}  // namespace map
namespace views {
class UIViewManager;
}

namespace story {

class MapActionChangeProp;
class MapActionChoose;
class MapActionFade;
class MapActionMessage;
class MapActionMove;
class MapActionPlace;
class MapActionPlayAnimation;
class MapActionSound;
class MapActionSyncPropVariations;
class MapActionUpgradeProp;
class MapActionWithPlace;
class MapActionZoom;
class DayContent;
class StartChapter;
class StoryScreens;

class StoryActions {
public:
    struct Services {
        MapActionLogicRegistry& logics;
        map::MapAreasService& areas;
        map::PropsModel& props;
        content::IVistelAssetLoader& assets;
        views::UIViewManager& screen;
        DialogPlayer& dialogs;
        StoryScreens& screens;
        StoryFadeEvents& fades;
        audio::MusicTrackStack& music;
        map::PostProcessingProfileStack& profiles;
        const StartChapter& start;
        DayContent& days;
    };
    explicit StoryActions(const Services& services);
    void End();  // of a task: its music and its look of the map go with it

private:
    void StopMusic();
    void EndProfile();
    void AddLight();
    void AddCamera();
    void AddPeople();
    void AddThings();
    void AddSounds();

    // Does something to what has this id, if it is on the map.
    template <class T> void With(const std::string& id, auto does) const {
        if (auto* found = on.areas.GetMapComponent<T>(id)) does(*found);
    }
    // Of a thing or somebody; of things also before their place has arrived.
    struct Spot {
        Vec3 position;
        Rect seenAt;
    };
    std::optional<Spot> Find(const std::string& id) const;
    map::Location PlaceOf(const MapActionWithPlace& action, const TaskRunContext& run) const;

    Routine<> Fade(const MapActionFade* action) const;
    Routine<> Message(const MapActionMessage* action, TaskRunContext* run) const;
    Routine<> Zoom(const MapActionZoom* action, const TaskRunContext* run) const;
    Rect FrameWithPeople(const MapActionZoom& action, const Rect& thing, const TaskRunContext& run) const;
    Routine<> Move(const MapActionMove* action, const TaskRunContext* run) const;
    void Place(const MapActionPlace& action, const TaskRunContext& run) const;
    Routine<> Stay(std::string id) const;
    Routine<> Animate(const MapActionPlayAnimation* action, const TaskRunContext* run) const;
    Routine<> ChangeProp(const MapActionChangeProp* action, TaskRunContext* run) const;
    void ChooseAutomatically(const std::string& propId) const;
    Routine<> Choose(const MapActionChoose* action, TaskRunContext* run) const;
    Routine<> UpgradeProp(const MapActionUpgradeProp* action, TaskRunContext* run) const;
    void SyncProps(const MapActionSyncPropVariations& action, const TaskRunContext& run) const;
    Routine<> WaitForAreas(map::IMapController* map) const;
    void PlaySound(const MapActionSound& action, const TaskRunContext& run) const;

    const Services on;
    std::vector<std::shared_ptr<audio::MusicTrack>> tracks;       // of the task
    std::vector<Handle<map::MapPostProcessingProfile>> profiles;  // that it has put over the map
};

}  // namespace story
