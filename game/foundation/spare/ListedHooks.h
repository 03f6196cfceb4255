#pragma once

// A hook list for who wants to see its hooks, in their order, before they run or in place of that:
//
//     Listed<HookList<ChangeInfo>> PreChange;
//     for (auto& hook : PreChange.Hooks()) co_await hook(info);

#include "game/foundation/HookList.h"

namespace foundation {

template <class List> struct Listed : List {
    std::vector<typename List::Hook> Hooks() const {
        std::vector<typename List::Hook> hooks;
        for (auto& entry : this->entries)
            if (entry->live) hooks.push_back(entry->hook);
        return hooks;
    }
};

}  // namespace foundation
