/*
 * Plays the clip of the current state on the object's ClipPlayer and, at each update, follows the
 * first transition in the list that fits.
 */
#include "engine/scene/spare/StateAnimator.h"

#include "engine/base/Log.h"

namespace engine {

float StateAnimator::ClipLength(std::string_view clip) const {
    auto* state = Player().Find(clip);
    return state ? state->Length() : 0;
}

void StateAnimator::Enter(std::string_view name, float seconds) {
    auto state = std::ranges::find(states, name, &AnimatorState::name);
    if (state == states.end()) return LogWarning("'{}' has no state '{}'", GetObject().Path(), name);
    current = state->name;
    if (auto* clip = Player().Find(state->clip)) {
        // The state counts as entered even if its clip is not found.
        clip->speed = state->speed;
        Player().Stop(state->clip);  // entered again, it begins anew
        Player().CrossFade(state->clip, seconds);
    }
}

void StateAnimator::Started() {
    Player().playAutomatically = false;
    // A state chosen before the start is kept.
    if (current.empty() && !states.empty()) Play(states.front().name);
}

void StateAnimator::Reset() {
    triggers.clear();
    Player().Stop();
    if (states.empty()) return;
    Play(states.front().name);
    Player().Sample();
}

void StateAnimator::Update() {
    for (auto& transition : transitions) {
        if (!transition.from.empty() && transition.from != current) continue;
        // A trigger is used up by the transition it sets off; until then it stays set, even
        // through other states.
        if (transition.trigger.empty() ? Player().IsPlaying() : !triggers.erase(transition.trigger)) continue;
        return Enter(transition.to, transition.seconds);
    }
}

}  // namespace engine
