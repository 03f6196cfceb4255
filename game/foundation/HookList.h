#pragma once

// A place where others may join in: the owner runs all registered routines one after the other inside its own.
//
//     HookList<ChangeInfo> PreChange;                                             // a member of the owner
//     On music = screens.PreChange.Register([this](ChangeInfo info) { return FadeMusic(info); });
//     co_await PreChange.InvokeAll({previous, next});
//
// A run takes the list as it is when it begins: what is added meanwhile waits for the next one, and a hook whose On has
// gone is not called any more. A hook that gives an empty routine costs a frame.

#include "game/foundation/FeatureGuard.h"

namespace foundation {

template <class Result, class... Arguments> class BasicHookList {
public:
    using Hook = std::function<Routine<Result>(Arguments...)>;

    On Register(Hook hook) {
        std::erase_if(entries, [](auto& entry) { return !entry->live; });
        auto entry = std::make_shared<Entry>();
        entry->hook = Guarded(Hook([hook = std::move(hook)](Arguments... arguments) {
            auto routine = hook(std::forward<Arguments>(arguments)...);
            return routine ? std::move(routine) : OneFrame();
        }));
        entries.push_back(entry);
        return On(entry);
    }

protected:
    static Routine<Result> OneFrame() {
        co_await Frame{};
        co_return Result();
    }
    struct Entry : engine::detail::Subscription {
        Hook hook;
        void Drop() override { hook = nullptr; }
        Routine<Result> Call(Arguments... arguments) const {
            if (!live) return {};
            const Hook called = hook;  // it may end its own registration
            return called(std::forward<Arguments>(arguments)...);
        }
    };
    std::vector<std::shared_ptr<Entry>> entries;
};

template <class... Arguments> class HookList : public BasicHookList<void, Arguments...> {
public:
    Routine<> InvokeAll(Arguments... arguments) {
        const auto present = this->entries;
        for (auto& entry : present)
            if (entry->live) co_await entry->Call(arguments...);
    }
};

// A hook that answers true ends the run; so does the whole.
template <class... Arguments> class BreakableHookList : public BasicHookList<bool, Arguments...> {
public:
    Routine<bool> InvokeAll(Arguments... arguments) {
        const auto present = this->entries;
        for (auto& entry : present)
            if (entry->live && co_await entry->Call(arguments...)) co_return true;
        co_return false;
    }
};

}  // namespace foundation
