#pragma once

// Everything that takes time in the game is a routine, and a fiber runs it, a step each frame.
//
//     Routine<int> AskForCoins(std::shared_ptr<ShopView> view) {
//         OnExit unlock{[&] { input.Unlock(); }};        // however the routine ends
//         On bought{view->Bought, [&](int n) { coins = n; }};
//         while (!coins) co_await Frame{};               // waits a frame
//         co_await Wait{0.5f};                           // some game time
//         co_return co_await Count(*coins);              // runs a nested routine and takes its result
//     }
//
//     class Shop { Fiber fiber; … void Open() { fiber.Start(Show(), weak_from_this()); } };    // stepped every frame
//     FiberCtrl::Pool.Run(Upload(), false);                                                    // nobody waits for it
//
// A nested routine that ends without waiting costs no frame. A fiber may be ended or restarted from inside its own
// step: all handlers run at once, the latest first, the running body goes on to its next wait, and no outer routine
// resumes.
//
// Handlers, locks and subscriptions are locals. Declare a Fiber after all that its routines use. Await into a local
// before calling a method on the result. A lambda that is a routine is written [=](this auto) -> Routine<> { … }.

#include "engine/base/Event.h"
#include "game/foundation/Names.h"

namespace foundation {

class FiberCore;
template <class T> class Promise;
template <class T = void> class Routine;

// What a waiting routine waits for; asked at each step.
class Pause {
public:
    virtual bool Over() = 0;

protected:
    ~Pause() = default;
};

// A handler that belongs to the routine in which it is a local variable.
class Hook {
public:
    Hook(const Hook&) = delete;
    Hook& operator=(const Hook&) = delete;

    enum class Kind { Exit, Terminate, Leave, Enter };

protected:
    Hook(Kind kind, std::function<void()> handler);
    ~Hook();

private:
    friend class FiberCore;
    friend struct RoutineState;
    void Run();

    const Kind kind;
    std::function<void()> handler;
    struct RoutineState* state;
    Hook* earlier = nullptr;
    int exceptions;
};

// Runs when the scope is left, or at once when the fiber is ended.
struct [[nodiscard]] OnExit : Hook {
    explicit OnExit(std::function<void()> handler) : Hook(Kind::Exit, std::move(handler)) {}
};
// Runs only if the fiber is ended, or an exception leaves the scope.
struct [[nodiscard]] OnTerminate : Hook {
    explicit OnTerminate(std::function<void()> handler) : Hook(Kind::Terminate, std::move(handler)) {}
};
// A routine comes to lie above this one; a wait does not count.
struct [[nodiscard]] OnLeave : Hook {
    explicit OnLeave(std::function<void()> handler) : Hook(Kind::Leave, std::move(handler)) {}
};
// The routine above has gone.
struct [[nodiscard]] OnEnter : Hook {
    explicit OnEnter(std::function<void()> handler) : Hook(Kind::Enter, std::move(handler)) {}
};

struct Frame {};

struct Wait {
    float seconds;
    bool clickToFinish = false;  // a touch, a click or the space key ends it early
};

// A flow or feature that is run as a routine. What it does at its end stands in an OnExit at the top of Run.
class IFiberRunnable {
public:
    virtual ~IFiberRunnable() = default;
    virtual Routine<> Run() = 0;
};

// One routine's place on the stack of its fiber; the base of every promise.
struct RoutineState {
    FiberCore* fiber = nullptr;  // none before it starts and once it has been taken off
    RoutineState* below = nullptr;
    RoutineState* nextGone = nullptr;
    Pause* pause = nullptr;
    Hook* hooks = nullptr;
    std::coroutine_handle<> body;
    std::exception_ptr failure;
    std::source_location place;
    bool ownedByFiber = false;  // else by the co_await expression of the routine below

    static inline RoutineState* running = nullptr;
    void CallHooks(Hook::Kind kind);
};

template <class T> class [[nodiscard]] Routine {
public:
    using promise_type = Promise<T>;

    Routine() = default;
    Routine(std::nullptr_t) {}
    explicit Routine(std::coroutine_handle<Promise<T>> body) : body(body) {}
    Routine(Routine&& other) noexcept : body(std::exchange(other.body, {})) {}
    Routine& operator=(Routine&& other) noexcept {
        std::swap(body, other.body);
        return *this;
    }
    ~Routine() {
        if (body) body.destroy();
    }
    explicit operator bool() const { return static_cast<bool>(body); }

private:
    friend class FiberCore;
    friend class Fiber;
    template <class> friend struct Nested;
    std::coroutine_handle<Promise<T>> body;
};

enum class FiberBucket { Manual, Update, Pool };

class [[nodiscard]] Fiber {
public:
    Fiber() : Fiber(FiberBucket::Update) {}
    explicit Fiber(FiberBucket bucket);
    explicit Fiber(Routine<> main, FiberBucket bucket = FiberBucket::Update,
                   std::source_location place = std::source_location::current());
    Fiber(Fiber&&) noexcept;
    Fiber& operator=(Fiber&&) noexcept;
    ~Fiber();  // ends its routine

    // Ends what it runs and takes the new routine. In bucket Update that is stepped once inside the call. The owner
    // lives through each step, also when an event drops it meanwhile.
    void Start(Routine<> main, std::weak_ptr<const void> owner = {},
               std::source_location place = std::source_location::current());
    void Push(Routine<> above);  // the present routine waits until it has ended
    bool Step();                 // true: something is left
    void StepUntilTerminated();  // only for routines that need no frame
    void Terminate();
    bool IsTerminated() const;
    std::string ToString() const;

private:
    friend class FiberCtrl;
    friend class FiberPool;
    FiberCore* core;
};

class FiberUnhandledException : public std::runtime_error {
public:
    FiberUnhandledException(const std::string& message, std::exception_ptr inner)
        : std::runtime_error(message), inner(std::move(inner)) {}
    std::exception_ptr inner;
};

class FiberPool {
public:
    void Run(Routine<> routine, bool stepOneTime, std::source_location place = std::source_location::current());
};

// Steps the fibers of the buckets Update and Pool, once a frame, after the components' updates.
class FiberCtrl {
public:
    static inline FiberPool Pool;
    static void ForceUpdate();   // the frame's step
    static void TerminateAll();  // those of the bucket Update
    static std::string ToStringStatic();
};

// ---- How routines and fibers talk; nothing below is used by name. ----

namespace detail {
RoutineState* BeginNested(RoutineState& parent, RoutineState& child);  // lays the child above the parent
void WaitOperation(RoutineState& state, Pause& pause);
}  // namespace detail

template <class T> struct Nested {
    Routine<T> child;
    struct OneFrame final : Pause {
        bool Over() override { return true; }
    } frame;

    bool await_ready() const noexcept { return false; }
    template <class P> void await_suspend(std::coroutine_handle<P> parent) {
        if (child) {
            detail::BeginNested(parent.promise(), child.body.promise());
        } else {
            detail::WaitOperation(parent.promise(), frame);
        }
    }
    T await_resume() {
        if (!child) {
            if constexpr (std::is_void_v<T>) return;
            throw std::logic_error("an empty routine has no result");
        }
        auto& promise = child.body.promise();
        if (promise.failure) std::rethrow_exception(std::exchange(promise.failure, nullptr));
        if constexpr (!std::is_void_v<T>) return std::move(*promise.result);
    }
};

struct Awaited : Pause {
    bool await_ready() const noexcept { return false; }
    template <class P> void await_suspend(std::coroutine_handle<P> body) {
        detail::WaitOperation(body.promise(), *this);
    }
    void await_resume() const noexcept {}
};

struct AwaitedFrame final : Awaited {
    bool Over() override { return true; }
};

struct AwaitedTime final : Awaited {
    explicit AwaitedTime(Wait wait) : wait(wait) {}
    bool await_ready() { return Over(); }
    bool Over() override;
    Wait wait;
};

template <class Operation> struct AwaitedOperation final : Awaited {
    explicit AwaitedOperation(std::shared_ptr<Operation> operation) : operation(std::move(operation)) {}
    bool Over() override { return operation->IsDone(); }
    std::shared_ptr<Operation> operation;
};

Routine<> RunRunnable(std::shared_ptr<IFiberRunnable> runnable);

struct PromiseBase : RoutineState {
    std::suspend_always initial_suspend(std::source_location at = std::source_location::current()) noexcept {
        place = at;
        return {};
    }
    std::suspend_always final_suspend() noexcept { return {}; }
    void unhandled_exception();

    template <class T>
    Nested<T> await_transform(Routine<T>&& child, std::source_location at = std::source_location::current()) {
        place = at;
        return {std::move(child), {}};
    }
    AwaitedFrame await_transform(Frame, std::source_location at = std::source_location::current()) {
        place = at;
        return {};
    }
    AwaitedTime await_transform(Wait wait, std::source_location at = std::source_location::current()) {
        place = at;
        return AwaitedTime(wait);
    }
    // An operation that is already done still costs one frame.
    template <class O>
    auto await_transform(std::shared_ptr<O> awaited, std::source_location at = std::source_location::current()) {
        place = at;
        if constexpr (std::is_base_of_v<IFiberRunnable, O>) {
            return Nested<void>{RunRunnable(std::move(awaited)), {}};
        } else {
            return AwaitedOperation<O>(std::move(awaited));
        }
    }
};

template <class T> class Promise : public PromiseBase {
public:
    std::optional<T> result;
    Routine<T> get_return_object() {
        auto handle = std::coroutine_handle<Promise>::from_promise(*this);
        body = handle;
        return Routine<T>(handle);
    }
    template <class U> void return_value(U&& value) { result.emplace(std::forward<U>(value)); }
};

template <> class Promise<void> : public PromiseBase {
public:
    Routine<> get_return_object() {
        auto handle = std::coroutine_handle<Promise>::from_promise(*this);
        body = handle;
        return Routine<>(handle);
    }
    void return_void() {}
};

// A routine outlives the call that makes it, so its parameters must too.
template <class P>
constexpr bool mayDangle = std::is_rvalue_reference_v<P> || std::is_same_v<std::remove_cvref_t<P>, std::string_view> ||
                           (std::is_lvalue_reference_v<P> && std::is_const_v<std::remove_reference_t<P>>);

template <class T> constexpr bool IsNamed(std::string_view part) {
    return std::string_view(__PRETTY_FUNCTION__).find(part) != std::string_view::npos;
}

}  // namespace foundation

template <class T, class First, class... Rest> struct std::coroutine_traits<foundation::Routine<T>, First, Rest...> {
    static_assert(!(std::is_reference_v<First> && foundation::IsNamed<std::remove_cvref_t<First>>("(lambda at")),
                  "write [=](this auto) -> Routine<>, or [this](this auto) where it uses this");
    static_assert(!(foundation::mayDangle<Rest> || ...), "a routine takes values, shared_ptr or IThing&");
    static_assert(!(foundation::mayDangle<First> && foundation::IsNamed<std::remove_cvref_t<First>>("T = std::")),
                  "a routine takes values, shared_ptr or IThing&");
    using promise_type = foundation::Promise<T>;
};
