#include "game/home/HomeStory.h"

#include "engine/scene/Application.h"
#include "game/map/ChooseProp.h"
#include "game/map/MapCamera.h"
#include "game/story/StoryMaps.h"

namespace home {

void HomeStory::Join(MainMapState& state) {
    needs.storylines.BuildStorylines();
    needs.start.Activate();
    needs.storylines.InitializeStorylines();
    needs.props.EnsureAllUnlockedPropsArePickable(needs.storylines.GetAllStorylines());
    state.IsStoryInProgress = [this] { return controller && controller->IsStoryInProgress(); };
    acquired = On(state.MainScreenAcquired, [this, &state] {
        controller.emplace(needs.events, needs.runner, state, needs.storylines.GetAllStorylines());
        controller->TryPlayPendingIntro();
        Step(state);
        if (std::exchange(wasCutOff, false)) Restore(state);
        if (!controller->IsStoryInProgress()) needs.places.LetMorningCome();
    });
    returned = On(needs.life.ApplicationWillEnterForeground, [this] {
        if (controller && !controller->IsStoryInProgress()) needs.places.LetMorningCome();
    });
    loaded = On(needs.loader.MapLoaded, [this, &state] { Restore(state); });
    bought = On(needs.events.DayBought, [this, &state](auto shown) {
        if (controller) controller->Start(needs.day.Play(shown, &state));
    });
    unlocked = On(needs.events.NewTasksUnlocked, [this] { hasNewTasks = true; });
    lost = On(state.MainScreenLost, [this] {
        wasCutOff = controller && controller->IsStoryInProgress();
        controller.reset();
    });
    quitting = On(engine::Application::Quitting, [this] { controller.reset(); });  // while the map is still there
    stepped = On(state.Stepped, [this, &state](float) {
        if (controller) Step(state);
    });
}

void HomeStory::Restore(MainMapState& state) {
    if (!state.IsStoryInProgress()) restoring.Start(needs.places.Restore(&state));
}

void HomeStory::Step(MainMapState& state) {
    controller->Step();
    auto* choosing = state.GetChoosePropController();
    const bool isPlayerChoosing = choosing && choosing->IsPlayerChoosing();  // his other phone may be further
    if (!controller->IsStoryInProgress() && hasNewTasks && state.IsMapIdle() && !isPlayerChoosing) {
        hasNewTasks = false;
        controller->TryPlayPendingIntro();
    }
    const bool isPlaying = controller->IsStoryInProgress();
    if (isPlaying) restoring.Terminate();  // people are where the story puts them now
    auto& map = state.GetMap();
    if (std::exchange(map.IsStoryPlaying, isPlaying) && !isPlaying) {
        needs.places.LetMorningCome();  // the phone may have lain there overnight
        homecoming.Start(ComeHome(&map));
    }
}

// The whole place is seen again, with what is new in it, also if the task has ended in the dark.
Routine<> HomeStory::ComeHome(map::Map* map) const {
    if (needs.screen.FrontFill() > 0) co_await needs.screen.FadeCameraFrontFill(0, 0.5f);
    bool isTaken = false;  // who zooms himself goes on from there
    const On pinched{map->CameraController.MapTouched,
                     [&](auto status) { isTaken |= status == map::MapCameraStatus::Zooming; }},
        turned{map->InputArea.Scrolled, [&] { isTaken = true; }};
    Fiber out{FiberBucket::Manual};
    out.Start(map->Camera.ZoomOut(1.2f, false));
    while (!isTaken && out.Step()) co_await Frame{};
}

const story::ITaskInfo* HomeStory::FindTask(const std::string& storyline, const std::string& name) const {
    if (!needs.storylines.DoesStorylineExist(storyline)) return nullptr;
    auto& tasks = needs.storylines.GetStorylineByIdentifier(storyline).AllTasks();
    const auto task =
        std::ranges::find_if(tasks, [&](auto* one) { return one->TemplateFileName.ends_with("-" + name); });
    return task == tasks.end() ? nullptr : *task;
}

void HomeStory::SkipTask(const std::string& storyline, const std::string& name) {
    if (const auto* task = FindTask(storyline, name)) needs.props.ApplyPropStateForTask(*task);
}

// Also while a pop-up of the map has its turn, when the map itself takes no step.
Routine<> HomeStory::PlayTask(std::string storyline, std::string name) {
    const auto* task = controller ? FindTask(storyline, name) : nullptr;
    if (!task) co_return;
    controller->Start(task);
    hasNewTasks = true;  // an intro that could not be fetched before has its turn next, and the buttons wait for it
    while (controller && controller->IsStoryInProgress()) {
        if (auto state = needs.flows.Find<MainMapState>()) Step(*state);  // not held: this may be a part of its run
        co_await Frame{};
    }
}

}  // namespace home
