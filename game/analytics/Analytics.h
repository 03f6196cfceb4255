#pragma once

// What happens in the game is told here, so that whoever runs it sees which level loses players and what is bought.
//
//     struct EVENT("vaultCoinsAdded", "PiggyBank") PiggyBankCoinsAddedEvent : BasicEvent {
//         int AmountAdded = 0, TotalAmount = 0;                            // its members are its parameters
//         std::optional<std::string> VaultId;                              // told if there is one
//     };
//     analytics.LogEvent(PiggyBankCoinsAddedEvent{.AmountAdded = 5, .TotalAmount = bank.Coins()});
//
// Parameters are int, int64_t, double, bool, std::string, DateTime, or an optional of these. Bases of events are marked
// EVENT() without a name. What many events have in common is filled by a decorator when they are logged:
//
//     analytics.RegisterDecorator<BasicEvent>([this](auto& event) { event.UserLives = inventory.GetAmount("Life"); });
//
// What holds at any moment, such as the player's lives or the phone's model, is a record too. Nobody logs it: it is told
// by itself, before the next event whenever it has changed, and once a day. All later events name the one that holds.
//
//     struct EVENT("PlayerGlobalState", "GlobalState") PlayerFacts : GlobalState { int UserLives = 0; };
//     analytics.RegisterState<PlayerFacts>([this](auto& facts) { facts.UserLives = inventory.GetAmount("Life"); });
//
// Reporting never fails for who reports. A test listens to EventLogged, or asks Analytics for the Last() event.

#include "engine/base/Event.h"
#include "engine/base/Json.h"
#include "engine/types/Marks.h"
#include "engine/types/Type.h"
#include "game/analytics/Events.h"
#include "game/foundation/Routine.h"

namespace analytics {

// What should not happen, though the game copes with it; looked into later.
struct EVENT("clientError", "Debug") ClientErrorEvent {
    std::string errorName;  // Why it was logged; each place that reports has a name of its own
    std::string stackTrace = FiberCtrl::ToStringStatic();  // Where the problem was met
    std::optional<std::string> exception;                  // All that a caught one says: type, message and stack
    std::optional<std::string> data0, data1, data2, data3, data4, data5;  // What does not belong in the name
};

struct LoggedEvent {
    std::string Name;
    Json Parameters;  // those that were set, by the names of their members
    double Time = 0;  // seconds since 1970
};

class IAnalytics {
public:
    virtual ~IAnalytics() = default;
    Event<const LoggedEvent&> EventLogged;

    // From any thread; of others, the event is told in the next frame.
    template <class E> void LogEvent(E event) {
        if (IsMainThread()) return Report(TypeOf<E>, &event);
        InNextFrame([this, event = std::move(event)]() mutable { Report(TypeOf<E>, &event); });
    }

    // For every event that is an E or derives from it.
    template <class E> void RegisterDecorator(std::function<void(E&)> decorate) {
        decorators.push_back({&TypeOf<E>, [=](void* event) { decorate(*static_cast<E*>(event)); }});
    }

    // Changes of the quiet members alone are no reason to tell; they go along with the next. Throws if S has been
    // registered before.
    template <std::derived_from<GlobalState> S>
    void RegisterState(std::function<void(S&)> fill, std::set<std::string> quiet = {}) {
        AddState({&TypeOf<S>, std::move(quiet)});
        RegisterDecorator<S>(fill);
    }

protected:
    struct State {
        const Type* type;
        std::set<std::string> quiet;
    };
    static bool IsMainThread();
    static void InNextFrame(std::function<void()> action);
    virtual void AddState(State) {}
    virtual void Report(const Type& type, void* event) = 0;
    struct Decorator {
        const Type* type;
        std::function<void(void* event)> decorate;
    };
    std::vector<Decorator> decorators;
};

class Analytics : public IAnalytics {
public:
    const std::deque<LoggedEvent>& Recent() const { return recent; }
    const Json* Last(std::string_view name) const;  // its parameters, or none

    // For who keeps what was told last.
    Event<> WillTell;  // an event; what has changed is told first
    const std::deque<State>& States() const { return states; }
    Json ParametersNow(const State& state) const;
    void Tell(std::string_view name, Json parameters);

protected:
    void AddState(State state) override;
    void Report(const Type& type, void* event) override;

private:
    void Decorate(const Type& type, void* event) const;
    std::deque<LoggedEvent> recent;
    std::deque<State> states;
    bool isTelling = false;
};

// The set parameters of an event by name, those of its bases first.
Json ParametersOf(const Type& type, const void* event);

}  // namespace analytics
