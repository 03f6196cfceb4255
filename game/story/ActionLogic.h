#pragma once

// What the actions of a task do. Each kind of action has one logic, whoever builds it:
//
//     logics.Add<MapActionWait>([](auto& action) { return ForSeconds(action.Delay); });
//     logics.Add<MapActionSound>([](auto& action) { Sounds::Play(action.sound); });
//
// The routine's end is the action's end. It may be cut off at any wait, by a skip, by the end of the task, by a player
// who leaves; what must hold afterwards stands in an OnExit. An action that is allowed while skipping then gets one
// single step, in which it brings the map where it would have ended: context.IsSkipping tells it.

#include "game/foundation/Routine.h"
#include "game/story/StoryEvents.h"
#include "game/story/Tasks.h"

namespace map {
class IMapController;
}

namespace story {

class ActionsRunner;

// One run of a task.
class TaskRunContext {
public:
    TaskRunContext(MapTask& task, const ITaskInfo& info, map::IMapController& map) : Task(task), Info(info), Map(map) {}

    MapTask& Task;
    const ITaskInfo& Info;
    map::IMapController& Map;
    bool IsSkipping = false;
    std::shared_ptr<const void> Content;  // holds what the task was loaded from

    // No action of the run goes on while this answers true, for as long as the result lives.
    [[nodiscard]] std::shared_ptr<void> BlockWhile(std::function<bool()> isBlocked) {
        auto blocker = std::make_shared<std::function<bool()>>(std::move(isBlocked));
        blockers.push_back(blocker);
        return blocker;
    }
    bool IsBlocked();

private:
    std::vector<std::weak_ptr<std::function<bool()>>> blockers;
};

class MapActionLogicRegistry {
public:
    using Logic = std::function<Routine<>(MapAction& action, TaskRunContext& context)>;

    void Register(const Type& actionType, Logic logic);               // throws if that kind has one
    Routine<> Run(MapAction& action, TaskRunContext& context) const;  // throws if its exact kind has none

    // The logic takes the action, and the run if it wants to know it. Without a routine it is over at once.
    template <class T> void Add(auto logic) {
        Register(TypeOf<T>, [logic](MapAction& any, TaskRunContext& run) -> Routine<> {
            auto act = [&] {
                auto& action = static_cast<T&>(any);
                if constexpr (std::is_invocable_v<decltype(logic), T&, TaskRunContext&>)
                    return logic(action, run);
                else
                    return logic(action);
            };
            if constexpr (std::is_void_v<decltype(act())>)
                return act(), Routine<>();
            else
                return act();
        });
    }
    bool Knows(const Type& actionType) const { return logics.contains(&actionType); }

private:
    std::unordered_map<const Type*, Logic> logics;
};

// Whether the player may skip now; the skip button listens. A scene that he has chosen is a run of its own within the task's:
// then he skips only that.
class SkipController {
public:
    Event<> SkippabilityChanged;
    bool CanSkip() const { return canSkip && !isHidden; }
    void SetCanSkip(bool can) {
        if (std::exchange(canSkip, can) != can) SkippabilityChanged.Raise();
    }
    void SetIsHidden(bool hidden) {  // by the task itself
        if (std::exchange(isHidden, hidden) != hidden) SkippabilityChanged.Raise();
    }
    void Begin(const ActionsRunner& run) { runs.push_back(&run); }
    void End(const ActionsRunner& run) { std::erase(runs, &run); }
    bool IsInnermost(const ActionsRunner& run) const { return runs.back() == &run; }

private:
    std::vector<const ActionsRunner*> runs;
    bool canSkip = true, isHidden = false;
};

// Plays the actions of a task, one after the other; those marked dontWait go on beside the following ones until the
// task ends. One object for each run.
class ActionsRunner {
public:
    ActionsRunner(std::shared_ptr<TaskRunContext> context, const MapActionLogicRegistry& logics, TaskRunEvents& events,
                  SkipController& skipping)
        : context(std::move(context)), logics(logics), events(events), skipping(skipping) {}

    Routine<> RunActions(std::vector<MapAction*> actions);
    // Sets the map up as if these had been played, all at once.
    void SimulateActions(const std::vector<MapAction*>& actions);

private:
    struct Running {
        MapAction* action;
        Fiber fiber;
    };
    Routine<> Play(MapAction* awaited);
    Routine<> Logic(MapAction& action);
    void Skip();
    void StepOthers();
    void UpdateSkippability(const MapAction* awaited);
    void EndAll();

    const std::shared_ptr<TaskRunContext> context;
    const MapActionLogicRegistry& logics;
    TaskRunEvents& events;
    SkipController& skipping;
    Fiber present{FiberBucket::Manual};
    std::vector<Running> others;  // actions nobody waits for
    bool wasSkipped = false;
    bool isSkipOpen = false;  // it has not been told yet where the skip led
};

}  // namespace story
