#pragma once

// Events and their subscriptions.
//
//     Event<int> Changed;                                    // a member of whoever reports
//     On changed{wallet.Changed, [this](int amount) { … }};  // a member, or a local, of whoever listens
//     Changed.Raise(5);
//
// Handlers run at once, in the order of subscription, which game rules rely on. One that is added during a raise is
// called from the next raise on; one whose On has gone is not called any more, also when it went during the raise.
// An exception stops the raise. Event and On may go away in any order, also from inside a handler.

namespace engine {

namespace detail {
struct Subscription {
    bool live = true;
    int running = 0;
    virtual ~Subscription() = default;
    virtual void Drop() = 0;  // frees what the handler has captured
    void End() {
        live = false;
        if (running == 0) Drop();
    }
};
}  // namespace detail

template <class... Arguments> class Event {
public:
    using Handler = std::function<void(Arguments...)>;

    Event() = default;
    Event(Event&&) noexcept = default;
    Event& operator=(Event&&) noexcept = default;

    void Raise(Arguments... arguments) const {
        if (!list || list->empty()) return;
        auto held = list;  // a handler may destroy the event
        const size_t count = held->size();
        Walk walk{*held};
        for (size_t i = 0; i < count; ++i) {
            std::shared_ptr<Entry> entry = (*held)[i];
            if (!entry->live) continue;
            Run run{*entry};
            entry->handler(arguments...);
        }
    }

    bool HasHandlers() const {
        if (list) {
            for (auto& entry : *list)
                if (entry->live) return true;
        }
        return false;
    }

private:
    friend class On;

    struct Entry : detail::Subscription {
        Handler handler;
        void Drop() override { handler = nullptr; }
    };
    struct List : std::vector<std::shared_ptr<Entry>> {
        int walks = 0;
        void Tidy() {
            if (walks == 0) std::erase_if(*this, [](auto& entry) { return !entry->live; });
        }
    };
    struct Walk {
        List& list;
        explicit Walk(List& list) : list(list) { ++list.walks; }
        ~Walk() {
            --list.walks;
            list.Tidy();
        }
    };
    struct Run {
        Entry& entry;
        explicit Run(Entry& entry) : entry(entry) { ++entry.running; }
        ~Run() {
            if (--entry.running == 0 && !entry.live) entry.Drop();
        }
    };

    std::shared_ptr<detail::Subscription> Add(Handler handler) {
        if (!list) list = std::make_shared<List>();
        if (list->size() == list->capacity()) list->Tidy();
        auto entry = std::make_shared<Entry>();
        entry->handler = std::move(handler);
        list->push_back(entry);
        return entry;
    }

    std::shared_ptr<List> list;
};

// One subscription: it lasts as long as this object. The handler takes the event's arguments or none.
class [[nodiscard]] On {
public:
    On() = default;
    explicit On(std::shared_ptr<detail::Subscription> subscription) : subscription(std::move(subscription)) {}
    template <class... Arguments, class F> On(Event<Arguments...>& event, F handler) {
        if constexpr (std::is_invocable_v<F&, Arguments...>) {
            subscription = event.Add(std::move(handler));
        } else {
            subscription = event.Add([handler = std::move(handler)](Arguments...) mutable { handler(); });
        }
    }
    On(On&& other) noexcept : subscription(std::move(other.subscription)) {}
    On& operator=(On&& other) noexcept {
        if (this != &other) {
            End();
            subscription = std::move(other.subscription);
        }
        return *this;
    }
    ~On() { End(); }

    void End() {
        if (auto ended = std::move(subscription)) ended->End();
    }

private:
    std::shared_ptr<detail::Subscription> subscription;
};

}  // namespace engine
