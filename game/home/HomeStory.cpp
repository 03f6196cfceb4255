#include "game/home/HomeStory.h"

namespace home {

void HomeStory::Join(MainMapState& state) {
    needs.storylines.BuildStorylines();
    needs.storylines.InitializeStorylines();
    acquired = On(state.MainScreenAcquired, [this, &state] {
        controller.emplace(story::StoryController::Services{needs.events, needs.runner}, state,
                           needs.storylines.GetAllStorylines());
    });
    lost = On(state.MainScreenLost, [this] { controller.reset(); });
    stepped = On(state.Stepped, [this](float) {
        if (!controller) return;
        controller->TryPlayPendingIntro();
        controller->Step();
    });
}

}  // namespace home
