#include "game/home/HomeStory.h"

namespace home {

void HomeStory::Join(MainMapState& state) {
    needs.storylines.BuildStorylines();
    needs.storylines.InitializeStorylines();
    needs.props.EnsureAllUnlockedPropsArePickable(needs.storylines.GetAllStorylines());
    state.IsStoryInProgress = [this] { return controller && controller->IsStoryInProgress(); };
    acquired = On(state.MainScreenAcquired, [this, &state] {
        controller.emplace(story::StoryController::Services{needs.events, needs.runner}, state,
                           needs.storylines.GetAllStorylines());
        controller->TryPlayPendingIntro();
        Step(state);
    });
    loaded = On(needs.loader.MapLoaded, [this, &state] {
        if (!state.IsStoryInProgress()) restoring.Start(needs.places.Restore(&state));
    });
    unlocked = On(needs.events.NewTasksUnlocked, [this] { hasNewTasks = true; });
    lost = On(state.MainScreenLost, [this] { controller.reset(); });
    stepped = On(state.Stepped, [this, &state](float) {
        if (controller) Step(state);
    });
}

void HomeStory::Step(MainMapState& state) {
    controller->Step();
    if (!controller->IsStoryInProgress() && hasNewTasks && state.IsMapIdle()) {
        hasNewTasks = false;
        controller->TryPlayPendingIntro();
    }
    const bool isPlaying = controller->IsStoryInProgress();
    auto& map = state.GetMap();
    // The whole place is seen again, with what is new in it.
    if (std::exchange(map.IsStoryPlaying, isPlaying) && !isPlaying) homecoming.Start(map.Camera.ZoomOut(1.2f, false));
}

}  // namespace home
