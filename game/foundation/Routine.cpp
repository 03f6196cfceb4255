#include "game/foundation/Routine.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "engine/scene/Application.h"
#include "game/foundation/Shutdown.h"

// How it works. A routine's promise is its entry on the fiber's stack. Step resumes the top routine again and again,
// until one waits for a frame or the stack is empty. Taking a routine off the stack clears its `fiber`; whoever looks
// at a routine after calling foreign code (a body, a handler) asks that first. Frames that have been taken off are
// destroyed when the outermost call into the fiber returns, since one of them may still be executing.

namespace foundation {

class FiberCore {
public:
    explicit FiberCore(FiberBucket bucket) : bucket(bucket) {}
    ~FiberCore() { FreeGone(); }

    // Keeps the core, and all frames taken off meanwhile, until the outermost call returns.
    class Call {
    public:
        explicit Call(FiberCore& core) : core(core) {
            ++core.references;
            ++core.calls;
        }
        ~Call() {
            if (--core.calls == 0) core.FreeGone();
            core.Release();
        }

    private:
        FiberCore& core;
    };

    void Release() {
        if (--references == 0) delete this;
    }

    void Start(Routine<> main, std::weak_ptr<const void> newOwner, std::source_location place) {
        if (ending) return;           // the call that ends the fiber wins
        auto kept = newOwner.lock();  // longer than the frames, which may refer to it
        Call call(*this);
        Terminate();
        if (!main || isOrphan) return;
        ownerIsGiven =
            newOwner.owner_before(std::weak_ptr<const void>()) || std::weak_ptr<const void>().owner_before(newOwner);
        owner = std::move(newOwner);
        startPlace = place;
        stepped = false;
        Lay(std::move(main));
        if (bucket == FiberBucket::Update && Step()) AddToFrame();
    }

    void Push(Routine<> above) {
        Call call(*this);
        if (ending || !above) return;
        Running running{*this};
        runningStack = stackNumber;  // its handler can't step it
        if (top) top->CallHooks(Hook::Kind::Leave);
        if (runningStack == stackNumber) Lay(std::move(above));
    }

    bool Step() {
        if (!top) return false;
        if (ending || runningStack == stackNumber) {
            LogWarning("A fiber was stepped from inside its own step:\n{}", ToString());
            return true;
        }
        auto kept = owner.lock();  // longer than the frames, which may refer to it
        Call call(*this);
        if (ownerIsGiven && !kept) {
            Terminate();
            return false;
        }
        Running running{*this};
        try {
            return RunTop();
        } catch (...) {
            if (runningStack == stackNumber) Terminate();
            throw;
        }
    }

    void Terminate() {
        if (ending || !top) return;
        Call call(*this);
        ending = true;
        ++stackNumber;
        while (top) {
            RoutineState& gone = TakeOff();
            gone.CallHooks(Hook::Kind::Exit);
            gone.CallHooks(Hook::Kind::Terminate);
            if (top) top->CallHooks(Hook::Kind::Enter);
        }
        ending = false;
    }

    std::string ToString() const {
        std::vector<const RoutineState*> states;
        for (auto* state = top; state; state = state->below) states.push_back(state);
        std::string text = " - ";
        for (size_t i = states.size(); i-- > 0;) {
            const size_t depth = states.size() - 1 - i;
            const auto& place = states[i]->place;
            if (depth > 0) text += "   " + std::string(2 * depth, ' ');
            text += fmt::format("{}: {} ({}:{}) \n", depth + 1, place.function_name(), place.file_name(), place.line());
        }
        return text;
    }

    void Lay(RoutineState& state) {
        state.fiber = this;
        state.below = top;
        top = &state;
    }

    FiberBucket bucket;
    int references = 1;
    RoutineState* top = nullptr;
    bool isInFrame = false;  // the frame steps it
    bool isOrphan = false;   // its Fiber has gone, perhaps inside a handler of its own end
    std::source_location startPlace;
    std::exception_ptr failure;  // the latest, and the stack as it was when it was thrown
    std::string failureText;

private:
    void Lay(Routine<> routine) {
        RoutineState& state = std::exchange(routine.body, {}).promise();
        state.ownedByFiber = true;
        Lay(state);
    }

    RoutineState& TakeOff() {
        RoutineState& state = *top;
        top = state.below;
        state.fiber = nullptr;
        state.pause = nullptr;
        if (state.ownedByFiber) {
            state.nextGone = nullptr;
            *lastGone = &state;
            lastGone = &state.nextGone;
        }
        return state;
    }

    // While a body or a handler of the present stack runs, the fiber can't be stepped.
    struct Running {
        FiberCore& core;
        int outerStack = core.runningStack;
        RoutineState* outerRoutine = RoutineState::running;
        ~Running() {
            core.runningStack = outerStack;
            RoutineState::running = outerRoutine;
        }
    };

    // Goes on until a routine waits for a later frame; true: something is left.
    bool RunTop() {
        while (top) {
            RoutineState& state = *top;
            stepped = true;
            runningStack = stackNumber;
            if (state.pause) {
                if (!state.pause->Over()) return true;
                state.pause = nullptr;
            }
            RoutineState::running = &state;
            state.body.resume();
            RoutineState::running = nullptr;
            if (state.fiber != this) {
                // Ended or restarted meanwhile. A restarted manual fiber whose old body is through begins at once.
                if (state.failure) std::rethrow_exception(std::exchange(state.failure, nullptr));
                if (state.body.done() && top && !stepped) continue;
                return top;
            }
            if (state.pause) return true;
            while (top && top->body.done() && runningStack == stackNumber) PopFinished();
            if (runningStack != stackNumber && stepped) return top;  // restarted by a handler
        }
        return false;
    }

    void PopFinished() {
        RoutineState& state = TakeOff();
        // What lies below a pushed routine does not wait for it and can't catch.
        if (state.ownedByFiber && state.failure) std::rethrow_exception(std::exchange(state.failure, nullptr));
        if (top) top->CallHooks(Hook::Kind::Enter);
    }

    void AddToFrame();

    void FreeGone() {
        while (gone) {
            RoutineState* first = std::exchange(gone, nullptr);
            lastGone = &gone;
            while (first) std::exchange(first, first->nextGone)->body.destroy();
        }
    }

    std::weak_ptr<const void> owner;
    bool ownerIsGiven = false;
    bool ending = false, stepped = false;
    int calls = 0;
    int stackNumber = 0, runningStack = -1;
    RoutineState* gone = nullptr;
    RoutineState** lastGone = &gone;
};

// ---- Handlers ----

Hook::Hook(Kind kind, std::function<void()> handler)
    : kind(kind), handler(std::move(handler)), state(RoutineState::running), exceptions(std::uncaught_exceptions()) {
    if (state) earlier = std::exchange(state->hooks, this);
}

Hook::~Hook() {
    if (state) {
        Hook** place = &state->hooks;
        while (*place && *place != this) place = &(*place)->earlier;
        if (*place) *place = earlier;
    }
    // A routine that was ended while it ran may have made this one afterwards; its frame is destroyed while it waits.
    const bool cut = std::uncaught_exceptions() > exceptions || (state && state != RoutineState::running);
    if (kind == Kind::Exit || (kind == Kind::Terminate && cut)) Run();
}

void Hook::Run() {
    if (!handler) return;
    try {
        if (kind == Kind::Exit || kind == Kind::Terminate) {
            std::exchange(handler, nullptr)();
        } else {
            handler();
        }
    } catch (...) {
        LogCurrentException("A handler of a routine failed");
    }
}

void RoutineState::CallHooks(Hook::Kind kind) {
    for (Hook* hook = hooks; hook; hook = hook->earlier)
        if (hook->kind == kind) hook->Run();
}

// ---- What routines wait for ----

void PromiseBase::unhandled_exception() {
    failure = std::current_exception();
    if (!fiber || fiber->failure == failure) return;  // it comes from a nested routine
    fiber->failure = failure;
    fiber->failureText = fiber->ToString();
}

RoutineState* detail::BeginNested(RoutineState& parent, RoutineState& child) {
    FiberCore* fiber = parent.fiber;
    if (!fiber) return nullptr;  // ended while it ran: it stays where it is
    parent.CallHooks(Hook::Kind::Leave);
    if (parent.fiber != fiber) return nullptr;
    fiber->Lay(child);
    return &child;
}

void detail::WaitOperation(RoutineState& state, Pause& pause) {
    if (state.fiber) state.pause = &pause;
}

bool AwaitedTime::Over() {
    if (wait.seconds <= 0) return true;
    wait.seconds -= Clock::FrameTime();
    return wait.clickToFinish &&
           (!Input::Touches().empty() || Input::MouseWentDown() || Input::KeyWentDown(Key::Space));
}

Routine<> RunRunnable(std::shared_ptr<IFiberRunnable> runnable) { co_await runnable->Run(); }

// ---- Fibers ----

Fiber::Fiber(FiberBucket bucket) : core(new FiberCore(bucket)) {}
Fiber::Fiber(Routine<> main, FiberBucket bucket, std::source_location place) : Fiber(bucket) {
    Start(std::move(main), {}, place);
}
Fiber::Fiber(Fiber&& other) noexcept : core(std::exchange(other.core, nullptr)) {}
Fiber& Fiber::operator=(Fiber&& other) noexcept {
    if (this != &other) {
        Fiber old(std::move(*this));
        core = std::exchange(other.core, nullptr);
    }
    return *this;
}
Fiber::~Fiber() {
    if (!core) return;
    core->isOrphan = true;
    core->Terminate();
    core->Release();
}

void Fiber::Start(Routine<> main, std::weak_ptr<const void> owner, std::source_location place) {
    core->Start(std::move(main), std::move(owner), place);
}
void Fiber::Push(Routine<> above) { core->Push(std::move(above)); }
bool Fiber::Step() { return core->Step(); }
void Fiber::Terminate() { core->Terminate(); }
bool Fiber::IsTerminated() const { return !core->top; }
std::string Fiber::ToString() const { return core->ToString(); }

void Fiber::StepUntilTerminated() {
    constexpr double patience = 10;
    const double started = Clock::MachineTime();
    bool told = false;
    while (core->Step()) {
        std::this_thread::yield();  // it may wait for another thread
        if (told || Clock::MachineTime() - started < patience) continue;
        told = true;
        LogError("A routine that must end within the call still runs:\n{}", ToString());
    }
}

// ---- The frame ----

namespace {

// Fibers in the order in which they are stepped. Entries are blanked during a walk and the gaps closed after it, so
// that fibers may come and go meanwhile.
class FiberList {
public:
    void Add(FiberCore& fiber) {
        ++fiber.references;
        fibers.push_back(&fiber);
    }
    void Step() {
        Walk walk{*this};
        for (size_t i = 0; i < fibers.size(); ++i)
            if (fibers[i] && !StepOne(*fibers[i]) && fibers[i] && !fibers[i]->top) Drop(i);
    }
    void TerminateAll() {
        Walk walk{*this};
        for (size_t i = 0; i < fibers.size(); ++i) {
            if (!fibers[i]) continue;
            fibers[i]->Terminate();
            Drop(i);
        }
    }
    std::string ToString() const {
        std::string text;
        for (auto* fiber : fibers)
            if (fiber) text += "\n" + fiber->ToString();
        return text;
    }

private:
    struct Walk {
        FiberList& list;
        explicit Walk(FiberList& list) : list(list) { ++list.walks; }
        ~Walk() {
            if (--list.walks == 0) std::erase(list.fibers, nullptr);
        }
    };

    void Drop(size_t i) {
        FiberCore* fiber = std::exchange(fibers[i], nullptr);
        if (!fiber) return;
        fiber->isInFrame = false;
        fiber->Release();
    }

    static bool StepOne(FiberCore& fiber) {
        try {
            return fiber.Step();
        } catch (...) {
            const auto& start = fiber.startPlace;
            std::string text = fmt::format("\n{}\nstarted by {} ({}:{})", CurrentExceptionText(), start.function_name(),
                                           start.file_name(), start.line());
            if (!fiber.failureText.empty()) text += "\n ---FIBER INFO--- \n " + fiber.failureText;
            throw FiberUnhandledException(text, std::current_exception());
        }
    }

    std::vector<FiberCore*> fibers;
    int walks = 0;
};

// Never destroyed: the process ends without ending its routines.
FiberList& updated = *new FiberList;
FiberList& pooled = *new FiberList;

const On frame{Application::Fibers, [] { FiberCtrl::ForceUpdate(); }};

}  // namespace

void FiberCore::AddToFrame() {
    if (std::exchange(isInFrame, true)) return;
    updated.Add(*this);
}

void FiberPool::Run(Routine<> routine, bool stepOneTime, std::source_location place) {
    Fiber fiber(std::move(routine), FiberBucket::Pool, place);
    FiberCore* core = std::exchange(fiber.core, nullptr);
    core->isInFrame = true;
    pooled.Add(*core);
    core->Release();
    if (stepOneTime) core->Step();
}

void FiberCtrl::ForceUpdate() {
    updated.Step();
    pooled.Step();
}
void FiberCtrl::TerminateAll() { updated.TerminateAll(); }
void TerminateAllFibers() {
    FiberCtrl::TerminateAll();
    pooled.TerminateAll();
}
std::string FiberCtrl::ToStringStatic() {
    return "FiberCtrl:\nFiberPool: " + pooled.ToString() + "\nUpdate Bucket: " + updated.ToString() + "\n";
}

}  // namespace foundation
