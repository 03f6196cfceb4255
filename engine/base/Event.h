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

// Those of one event, whatever its arguments: nearly every file raises events, and this is compiled once.
class Subscriptions {
public:
    bool IsEmpty() const { return !list; }
    bool AnyLive() const;
    std::shared_ptr<Subscription> Add(Subscription* added);
    void ForEach(void (*call)(void* context, Subscription& one), void* context) const;

private:
    struct List;
    std::shared_ptr<List> list;
};

}  // namespace detail

template <class... Arguments> class Event {
public:
    using Handler = std::function<void(Arguments...)>;

    void Raise(Arguments... arguments) const {
        if (subscriptions.IsEmpty()) return;
        auto call = [&](detail::Subscription& one) { static_cast<Entry&>(one).handler(arguments...); };
        subscriptions.ForEach(
            [](void* context, detail::Subscription& one) { (*static_cast<decltype(call)*>(context))(one); }, &call);
    }
    bool HasHandlers() const { return subscriptions.AnyLive(); }

private:
    friend class On;

    struct Entry : detail::Subscription {
        explicit Entry(Handler handler) : handler(std::move(handler)) {}
        void Drop() override { handler = nullptr; }
        Handler handler;
    };
    detail::Subscriptions subscriptions;
};

// One subscription: it lasts as long as this object. The handler takes the event's arguments or none.
class [[nodiscard]] On {
public:
    On() = default;
    explicit On(std::shared_ptr<detail::Subscription> subscription) : subscription(std::move(subscription)) {}
    template <class... Arguments, class F> On(Event<Arguments...>& event, F handler) {
        if constexpr (std::is_invocable_v<F&, Arguments...>) {
            subscription = event.subscriptions.Add(new typename Event<Arguments...>::Entry(std::move(handler)));
        } else {
            subscription = event.subscriptions.Add(new typename Event<Arguments...>::Entry(
                [handler = std::move(handler)](Arguments...) mutable { handler(); }));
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
