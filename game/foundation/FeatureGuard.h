#pragma once

// A feature that fails is off until the game is started again, and the game goes on. Whatever a feature's pop-ups, buttons,
// hooks, event handlers and components throw counts; which feature it is says the folder of the system that was being built
// when they were registered.
//
// Off means: nothing new of it shows, its open views close, and its hooks are not called. What it was told of before, such as
// purchases, won levels and ends, it still hears.
//
// Whoever keeps functions of features to call them later guards them, and asks no further:
//
//     options.isThere = Guarded(std::move(options.isThere));          // false, or an empty routine, once it is off

#include "engine/base/Guard.h"
#include "game/foundation/Routine.h"

namespace foundation {

class FeatureGuard final : public engine::Guard {
public:
    static Event<const FeatureGuard&> SwitchedOff;
    static inline bool ThrowsOn = false;  // tests want to see what went wrong

    static FeatureGuard* Of(std::string_view module);  // none for what is no feature
    static FeatureGuard* Current() { return static_cast<FeatureGuard*>(engine::Guard::Current); }
    static void StartAnew();  // the game starts, with all of them on
    static std::vector<std::string> AllOff();

    // While it lives, what is registered belongs to this folder.
    class [[nodiscard]] Building {
    public:
        explicit Building(std::string_view module) : outer(std::exchange(engine::Guard::Current, Of(module))) {}
        Building(const Building&) = delete;
        ~Building() { engine::Guard::Current = outer; }

    private:
        engine::Guard* const outer;
    };

    const std::string folder;
    bool IsOff() const { return isOff; }
    bool Failed() override;

    template <class T> T Watch(T result) { return result; }
    template <class T> Routine<T> Watch(Routine<T> routine) {
        try {
            co_return co_await std::move(routine);
        } catch (...) {
            if (!Failed()) throw;
        }
        co_return T();
    }

private:
    explicit FeatureGuard(std::string_view folder) : folder(folder) {}
    bool isOff = false;
};

namespace detail {
template <class T> struct Nothing {
    static T Make() { return T(); }
};
template <class T> struct Nothing<Routine<T>> {
    static Routine<T> Make() { co_return T(); }
};
}  // namespace detail

template <class Result, class... Arguments>
std::function<Result(Arguments...)> Guarded(std::function<Result(Arguments...)> function) {
    FeatureGuard* guard = FeatureGuard::Current();
    if (!function || !guard) return function;
    return [guard, function = std::move(function)](Arguments... arguments) -> Result {
        try {
            if (guard->IsOff()) {
            } else if constexpr (std::is_void_v<Result>) {
                function(std::forward<Arguments>(arguments)...);
            } else {
                return guard->Watch(function(std::forward<Arguments>(arguments)...));
            }
        } catch (...) {
            if (!guard->Failed()) throw;
        }
        return detail::Nothing<Result>::Make();
    };
}

}  // namespace foundation
