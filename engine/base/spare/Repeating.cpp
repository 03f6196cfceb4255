#include "engine/base/spare/Repeating.h"

#include <condition_variable>

#include "engine/base/Log.h"

namespace engine {

struct Repeating::State {
    std::mutex guard;
    std::condition_variable_any woken;
    std::jthread thread;
};

Repeating::Repeating(double seconds, std::function<void()> action) : state(std::make_unique<State>()) {
    state->thread = std::jthread([&state = *state, seconds, action = std::move(action)](std::stop_token stop) {
        std::unique_lock lock(state.guard);
        for (;;) {
            state.woken.wait_for(lock, stop, std::chrono::duration<double>(seconds), [] { return false; });
            if (stop.stop_requested()) return;
            try {
                action();
            } catch (...) {
                LogCurrentException("A repeated action");
            }
        }
    });
}

Repeating::~Repeating() = default;

}  // namespace engine
