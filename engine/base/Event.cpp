/*
 * Keeps the subscriptions of one event and calls them in order, while handlers may add or end some
 * or destroy the event itself. An ended entry is only marked at first; Tidy takes it out when no
 * walk over the list is going on, so indices stay valid during a raise.
 */
#include "engine/base/Event.h"

#include "engine/base/Guard.h"

namespace engine::detail {

struct Subscriptions::List {
    struct Entry {
        std::shared_ptr<Subscription> subscription;
        Guard* guard;  // who answers for the handler, if anybody does
    };
    std::vector<Entry> entries;
    int walks = 0;

    void Tidy() {
        if (walks == 0) std::erase_if(entries, [](auto& entry) { return !entry.subscription->live; });
    }
};

bool Subscriptions::AnyLive() const {
    return list && std::ranges::any_of(list->entries, [](auto& entry) { return entry.subscription->live; });
}

std::shared_ptr<Subscription> Subscriptions::Add(Subscription* added) {
    std::shared_ptr<Subscription> entry(added);
    if (!list) list = std::make_shared<List>();
    // Ended entries of an event that is seldom raised are shed here, just before the vector would
    // grow.
    if (list->entries.size() == list->entries.capacity()) list->Tidy();
    list->entries.push_back({entry, Guard::Current});
    return entry;
}

void Subscriptions::ForEach(void (*call)(void* context, Subscription& one), void* context) const {
    struct Walk {
        std::shared_ptr<List> list;  // a handler may destroy the event
        explicit Walk(std::shared_ptr<List> walked) : list(std::move(walked)) { ++list->walks; }
        ~Walk() {
            --list->walks;
            list->Tidy();
        }
    };
    struct Run {
        std::shared_ptr<Subscription> entry;
        // A handler that ends its own subscription keeps its captures until its outermost call has
        // returned.
        explicit Run(std::shared_ptr<Subscription> running) : entry(std::move(running)) { ++entry->running; }
        ~Run() {
            if (--entry->running == 0 && !entry->live) entry->Drop();
        }
    };
    if (!list || list->entries.empty()) return;
    const Walk walk(list);
    // The count is taken once, so handlers added meanwhile wait for the next raise. Adding may
    // move the entries, hence the access by index and the copies of guard and subscription.
    for (size_t i = 0, count = walk.list->entries.size(); i < count; ++i) {
        if (!walk.list->entries[i].subscription->live) continue;
        Guard* const guard = walk.list->entries[i].guard;
        const Run run(walk.list->entries[i].subscription);
        try {
            call(context, *run.entry);
        } catch (...) {
            if (!guard || !guard->Failed()) throw;
        }
    }
}

}  // namespace engine::detail
