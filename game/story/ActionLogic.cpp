#include "game/story/ActionLogic.h"

#include "game/foundation/Logging.h"
#include "game/story/Tasks.h"

namespace story {

bool TaskRunContext::IsBlocked() {
    std::erase_if(blockers, [](auto& blocker) { return blocker.expired(); });
    return std::ranges::any_of(blockers, [](auto& blocker) { return (*blocker.lock())(); });
}

void MapActionLogicRegistry::Register(const Type& actionType, Logic logic) {
    if (!logics.emplace(&actionType, std::move(logic)).second)
        throw std::invalid_argument(fmt::format("Logic is already registered for action type {}.", actionType.Name()));
}

Routine<> MapActionLogicRegistry::Run(MapAction& action, TaskRunContext& context) const {
    const Type& type = Type::Of(action);
    auto found = logics.find(&type);
    if (found == logics.end())
        throw std::invalid_argument(fmt::format(
            "No logic is registered for action type {}. Did you forget to create it at boot?", type.Name()));
    return found->second(action, context);
}

// Looked up at the first step, so that an action without a logic fails when it is reached.
Routine<> ActionsRunner::Logic(MapAction& action) { co_await logics.Run(action, *context); }

Routine<> ActionsRunner::RunActions(std::vector<MapAction*> actions) {
    wasSkipped = isSkipOpen = context->IsSkipping = false;
    OnExit done{[this] { EndAll(); }};
    {
        skipping.Begin(*this);
        OnExit deaf{[this] { skipping.End(*this); }};  // whoever plays around it is heard again
        On skip{events.SkipClicked, [this] {
                    if (skipping.IsInnermost(*this)) Skip();
                }};
        for (auto* action : actions) {
            const auto custom = events.CheckForCustomSkipMapActionCriteria(*action);
            if (custom == CustomSkipMapActionOption::SkipIfPossible) Skip();
            if (custom == CustomSkipMapActionOption::ForceSkip) continue;
            if (context->IsSkipping && !action->IsAllowedWhenSkipping()) continue;

            if (action->dontWait) {
                others.push_back({action, Fiber(FiberBucket::Manual)});
                others.back().fiber.Start(Logic(*action));
            } else {
                present.Start(Logic(*action));
            }
            if (action->ResetsSkipping()) context->IsSkipping = false;
            auto* awaited = action->dontWait ? nullptr : action;
            UpdateSkippability(awaited);
            if (isSkipOpen && !context->IsSkipping) {
                isSkipOpen = false;
                events.TaskSkippedToAction.Raise(*context, action, false);
            }
            co_await Play(awaited);
        }
        if (context->IsSkipping) events.TaskSkippedToAction.Raise(*context, actions.back(), true);
    }
    EndAll();
    const TaskRunEndedInfo run{context, &context->Info, wasSkipped};
    events.ActionsEnded.Raise(run);
    co_await events.TaskRunEnded.InvokeAll(run);
}

void ActionsRunner::Skip() {
    wasSkipped = isSkipOpen = context->IsSkipping = true;
    events.TaskSkipped.Raise(*context);
}

Routine<> ActionsRunner::Play(MapAction* awaited) {
    while (context->IsBlocked()) co_await Frame{};
    if (context->IsSkipping) {
        StepOthers();
        present.Step();
        EndAll();
        co_return;
    }
    for (;; co_await Frame{}) {
        while (context->IsBlocked()) co_await Frame{};
        const size_t count = others.size();
        StepOthers();
        if (others.size() != count) UpdateSkippability(awaited);
        const bool goesOn = present.Step();
        if (context->IsSkipping) EndAll();  // also what went on beside it, or it would do so where the task plays again
        if (!goesOn || context->IsSkipping) co_return;
    }
}

void ActionsRunner::StepOthers() {
    for (size_t i = 0; i < others.size(); ++i) others[i].fiber.Step();
    std::erase_if(others, [](auto& one) { return one.fiber.IsTerminated(); });
}

void ActionsRunner::UpdateSkippability(const MapAction* awaited) {
    const bool isHeld = (awaited && awaited->ResetsSkipping()) ||
                        std::ranges::any_of(others, [](auto& one) { return one.action->ResetsSkipping(); });
    skipping.SetCanSkip(!context->IsSkipping && !isHeld);
}

void ActionsRunner::EndAll() {
    others.clear();
    present.Terminate();
}

void ActionsRunner::SimulateActions(const std::vector<MapAction*>& actions) {
    constexpr int mostSteps = 10'000;
    for (auto* action : actions) {
        present.Start(Logic(*action));
        context->IsSkipping = action->IsAllowedWhenSkipping();
        for (int i = 0; present.Step() && !context->IsSkipping; ++i)
            if (i == mostSteps) {
                Log::Warning("Story", "{} did not end", Type::Of(*action).Name());
                break;
            }
        context->IsSkipping = false;
        present.Terminate();
    }
}

}  // namespace story
