#pragma once

// States with a clip each, and what leads from one to the next. Nothing in the game needs it yet.
//
//     {"class": "StateAnimator", "states": [{"name": "Idle", "clip": "Idle"}, {"name": "Wave", "clip": "Wave"}],
//      "transitions": [{"from": "Idle", "to": "Wave", "trigger": "wave"}, {"from": "Wave", "to": "Idle"}]}

#include "engine/scene/Clip.h"

namespace engine {

struct AnimatorState {
    FIELD() std::string name;
    FIELD() std::string clip;
    FIELD() float speed = 1;
};

struct AnimatorTransition {
    FIELD() std::string from;  // empty: from any
    FIELD() std::string to;
    FIELD() std::string trigger;  // empty: when the clip of `from` has ended
    FIELD() float seconds = 0.1f;
};

class COMPONENT() REQUIRES(engine::ClipPlayer) StateAnimator : public Component {
public:
    FIELD() std::vector<AnimatorState> states;  // the first is the initial one
    FIELD() std::vector<AnimatorTransition> transitions;

    void Play(std::string_view state) { Enter(state, 0); }
    void SetTrigger(const std::string& trigger) { triggers.insert(trigger); }
    void ResetTrigger(const std::string& trigger) { triggers.erase(trigger); }
    void Reset();  // to the initial state and pose
    const std::string& CurrentState() const { return current; }
    float ClipLength(std::string_view clip) const;

protected:
    void Started() override;
    void Update() override;

private:
    void Enter(std::string_view state, float seconds);
    ClipPlayer& Player() const { return *GetObject().Get<ClipPlayer>(); }
    std::string current;
    std::set<std::string> triggers;
};

}  // namespace engine
