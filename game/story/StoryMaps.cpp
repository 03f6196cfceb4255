/*
 * Puts light and people where the last completed task has left them, by simulating its actions
 * instead of playing them. While a task runs, Prepare gathers who takes part and which map is
 * needed; Go starts the change of map, at once or in the first dark fade, and End brings back whom
 * ChangeCast has put away. The change runs in its own fiber, and the task's run is held up by it.
 * The names in cast and actors tie these steps together and are cleared when the task ends.
 */
#include "game/story/StoryMaps.h"

#include "engine/base/Clock.h"
#include "game/foundation/Dates.h"
#include "game/map/Lighting.h"
#include "game/map/MapCamera.h"
#include "game/map/Props.h"
#include "game/map/Residents.h"

namespace story {

std::string MapOfLatestTask(const StorylineProgression& story) {
    auto* task = story.GetLastCompletedTask();
    if (!task && !story.AllTasks().empty()) task = story.AllTasks().front();
    return task ? task->MapId : map::MapsSetup::DefaultMapID;
}

// The next day may be long in coming, and nobody shall wait for it in the dark.
void StoryMaps::LetMorningCome() const {
    const auto* story = needs.storylines.GetLastPlayedStorylineProgression();
    if (!story) return;
    // The time is moved by the player's offset from UTC before the days are compared: with 7200
    // seconds, a task done at 23:00 UTC belongs to the next day, at 01:00.
    const DateTime played = story->GetLastCompletedTaskTime().AddSeconds(engine::Clock::UtcOffsetSeconds());
    if (foundation::GetDayIDFromDate(played) < foundation::GetDayID()) map::MapLighting::SetDarkness(0);
}

Routine<> StoryMaps::Restore(map::IMapController* shown) {
    auto* story = needs.storylines.GetLastPlayedStorylineProgression();
    auto* last = story ? story->GetLastCompletedTask() : nullptr;
    const auto light = last ? needs.props.LightAfter(*last, *story) : StoryProps::Light();
    map::MapLighting::SetDarkness(light.darkness);
    map::MapLightingSetup::Get().SetTheme(light.theme);
    // Has to follow SetDarkness above, which would otherwise bring the night back.
    LetMorningCome();
    // On another map only the light is restored, since the task's people and places are not here.
    if (last && last->MapId == needs.map.CurrentMap)
        co_await Replay(last, shown, [](auto& action) { return action.IsRestored(); });
}

Routine<> StoryMaps::Replay(const ITaskInfo* task, map::IMapController* shown, Chosen isPlayed) {
    const LoadedTask loaded = co_await needs.tasks.LoadTask(task);
    // If the task can't be loaded, everybody stays where he is.
    if (!loaded.task) co_return;
    auto actions = loaded.task->GetActions();
    std::erase_if(actions, [&](auto* action) { return !isPlayed(*action); });
    auto run = std::make_shared<TaskRunContext>(*loaded.task, *task, *shown);
    ActionsRunner(run, needs.logics, needs.runs, needs.skipping).SimulateActions(actions);
}

Routine<> StoryMaps::SetUp(const ITaskInfo* task, map::IMapController* shown, Chosen isPlayed) {
    if (task->MapId != needs.map.CurrentMap) co_await needs.locations.Load(task->MapId);
    co_await Replay(task, shown, std::move(isPlayed));
    constexpr float patience = 5;
    co_await needs.map.WaitForAreas(patience);
}

// It is off until then; what belongs to a prop is there with that.
static bool ComesOnlyWithATask(const map::MapMoveable& who) {
    const auto* own = who.GetObject().Get<map::MapDisablable>();
    return own && own->disableByDefault && !who.GetObject().FindAbove<map::MapProp>();
}

void StoryMaps::Prepare(TaskRunContext& run) {
    awaited = run.Info.MapId;
    // The condition asks the fiber each time, so one hold serves both for a change that Go starts
    // below and for one that starts later in a dark fade.
    holds.push_back(run.BlockWhile([this] { return !change.IsTerminated(); }));
    for (auto* action : run.Task.GetActions()) {
        if (auto* said = dynamic_cast<MapActionDialog*>(action)) cast.insert({said->speaker, said->listener});
        if (auto* search = dynamic_cast<MapActionMultiTap*>(action))
            for (auto& tap : search->taps) cast.insert({tap.speaker, tap.listener});
        if (auto* called = dynamic_cast<MapActionSpeak*>(action)) cast.insert(called->SpeakerId);
        actors.insert(action->MoveableId());
    }
    // Who acts belongs to the cast as well. ChangeCast relies on this: it would otherwise switch
    // an actor on and put him away again in the same round.
    cast.insert(actors.begin(), actors.end());
    // With "" left in, a task about nobody would have a cast that is not empty, and ClearStage
    // would take every person off the stage.
    for (auto* names : {&cast, &actors}) names->erase("");  // most actions are about nobody
    ClearStage();
    for (auto* who : needs.map.AreasService.IterateComponents<map::MapMoveable>())
        if (ComesOnlyWithATask(*who)) needs.map.Switch(map::IdOf(*who), false);  // an earlier one has left it there
    const auto fades = run.Task.GetActionsOfType<MapActionFade>();
    // A task with a dark fade waits for FadeCompleted. One that has only FadeToMap, for instance,
    // changes the map now, behind a fade of its own.
    if (std::ranges::none_of(fades, [](auto* fade) { return IsDark(fade->fadeBehaviour); })) Go(false);
}

void StoryMaps::ClearStage() {
    for (auto* who : needs.map.AreasService.IterateComponents<map::MapResident>()) {
        const bool isPerson = who->home == 0;
        // An empty cast puts everybody back on the stage, which is how End uses this.
        who->GetObject().Get<map::Map3DModel>()->isOffstage =
            isPerson && !cast.empty() && !cast.contains(map::IdOf(*who));
    }
}

void StoryMaps::ChangeCast() {
    // A dark fade outside a task must not empty the map.
    if (cast.empty()) return;
    for (auto* who : needs.map.AreasService.IterateComponents<map::MapMoveable>()) {
        auto& object = who->GetObject();
        const bool belongsToMap = object.Get<map::MapCamera>() || object.FindAbove<map::MapProp>();
        if (belongsToMap) continue;
        // Comes before the check below, so that an actor who was away counts as active. Somebody
        // who only speaks is not switched on.
        if (actors.contains(map::IdOf(*who)) && !ComesOnlyWithATask(*who)) object.SetActive(true);
        if (!object.IsActive() || cast.contains(map::IdOf(*who))) continue;
        object.SetActive(false);
        // Only those who were active get here, so End does not switch on anybody who was off
        // before. A handle is kept because the object may go with its map.
        away.emplace_back(object);
    }
}

void StoryMaps::End() {
    holds.clear();
    cast.clear();
    actors.clear();
    ClearStage();
    for (auto& who : std::exchange(away, {}))
        if (who) who->SetActive(true);
}

void StoryMaps::Go(bool isDark) {
    // Taking the name out lets only the first dark moment start a change; later ones in the same
    // task find it empty.
    const std::string mapId = std::exchange(awaited, {});
    if (!mapId.empty() && mapId != needs.map.CurrentMap) change.Start(Switch(mapId, isDark));
}

Routine<> StoryMaps::Switch(std::string mapId, bool isDark) {
    constexpr float fading = 0.5f;
    // Also runs if the fiber is stopped halfway through a fade, which would otherwise leave the
    // screen covered. In the dark the task's own fade covers it, and is left alone.
    OnExit visible{[=, this] {
        if (!isDark) needs.screen.SetFrontFill(0);
    }};
    if (!isDark) co_await needs.screen.FadeCameraFrontFill(1, fading);
    co_await needs.locations.Load(mapId);
    if (!isDark) co_await needs.screen.FadeCameraFrontFill(0, fading);
}

}  // namespace story
