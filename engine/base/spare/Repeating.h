#pragma once

// Calls an action again and again on a thread of its own, for as long as it lives. Going away waits for a call that is
// under way. Nothing in the game needs it yet.
//
//     Repeating heartbeat{0.5, [] { … }};

namespace engine {

class Repeating {
public:
    Repeating(double seconds, std::function<void()> action);
    ~Repeating();

private:
    struct State;
    std::unique_ptr<State> state;
};

}  // namespace engine
