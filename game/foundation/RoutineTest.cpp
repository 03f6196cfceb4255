#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/FiberRunner.h"
#include "game/foundation/Shutdown.h"

using namespace foundation;

namespace {

// What happened, in order; every case writes to it and is compared with what must happen.
struct Trace {
    std::string text;
    void operator()(std::string_view word) {
        if (!text.empty()) text += ' ';
        text += word;
    }
} trace;

struct Operation {
    bool done = false;
    int asked = 0;
    bool IsDone() { return ++asked, done; }
};

Routine<> Nothing() { co_return; }
Routine<int> Seven() { co_return 7; }
Routine<> Frames(int count, std::string name) {
    for (int i = 0; i < count; ++i) {
        trace(name + std::to_string(i));
        co_await Frame{};
    }
    trace(name + "end");
}
Routine<> Throws(int afterFrames = 0) {
    for (int i = 0; i < afterFrames; ++i) co_await Frame{};
    throw std::runtime_error("broken");
}

// A stack of three routines that tell of all that is done to them.
Routine<> Layer(int depth) {
    const std::string name(1, static_cast<char>('A' + depth));
    OnTerminate terminate{[=] { trace(name + ".terminate"); }};
    OnExit exit{[=] { trace(name + ".exit"); }};
    OnLeave leave{[=] { trace(name + ".leave"); }};
    OnEnter enter{[=] { trace(name + ".enter"); }};
    if (depth < 2) co_await Layer(depth + 1);
    co_await Frame{};
}

struct Case {
    const char* name;
    std::function<void()> run;
    std::string expected;
};

void Manual(Fiber& fiber, Routine<> routine, int steps) {
    fiber = Fiber(FiberBucket::Manual);
    fiber.Start(std::move(routine));
    for (int i = 0; i < steps; ++i) trace(fiber.Step() ? "+" : "-");
}

const std::vector<Case> cases{
    {"a nested routine that ends without waiting costs no frame",
     [] {
         Fiber fiber;
         Manual(
             fiber,
             [](this auto) -> Routine<> {
                 for (int i = 0; i < 3; ++i) co_await Nothing();
                 const int seven = co_await Seven();
                 trace(std::to_string(seven));
             }(),
             1);
     },
     "7 -"},
    {"ending calls all handlers, the latest routine first",
     [] {
         Fiber fiber;
         Manual(fiber, Layer(0), 1);
         fiber.Terminate();
         trace(fiber.IsTerminated() ? "empty" : "busy");
     },
     "A.leave B.leave + C.exit C.terminate B.enter B.exit B.terminate A.enter A.exit A.terminate empty"},
    {"a routine that ends normally is not terminated",
     [] {
         Fiber fiber;
         Manual(fiber, Layer(2), 2);
     },
     "+ C.exit -"},
    {"a fiber ends itself through an event: the body goes on to its next wait, nothing else resumes",
     [] {
         Event<> stop;
         Fiber fiber(FiberBucket::Manual);
         On stopped{stop, [&] { fiber.Terminate(); }};
         auto inner = [](this auto, Event<>& stop) -> Routine<> {
             OnExit exit{[] { trace("inner.exit"); }};
             stop.Raise();
             trace("goes on");
             co_await Nothing();
             trace("never");
         };
         auto outer = [](this auto, Event<>& stop, decltype(inner) inner) -> Routine<> {
             OnExit exit{[] { trace("outer.exit"); }};
             co_await inner(stop);
             trace("never");
         };
         fiber.Start(outer(stop, inner));
         trace(fiber.Step() ? "+" : "-");
     },
     "inner.exit outer.exit goes on -"},
    {"a manual fiber restarted by a body that then ends begins the new routine in the same step",
     [] {
         Fiber fiber(FiberBucket::Manual);
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             OnExit exit{[] { trace("old.exit"); }};
             fiber.Start(Frames(1, "new"));
             trace("old.end");
             co_return;
         }(fiber));
         trace(fiber.Step() ? "+" : "-");
         trace(fiber.Step() ? "+" : "-");
     },
     "old.exit old.end new0 + newend -"},
    {"an update fiber restarted from inside steps its new routine at once",
     [] {
         Fiber fiber;
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             co_await Frame{};
             fiber.Start(Frames(1, "new"));
             trace("old.end");
         }(fiber));
         FiberCtrl::ForceUpdate();
         trace("frame");
         FiberCtrl::ForceUpdate();
     },
     "new0 old.end frame newend"},
    {"what an exit handler starts during an outer end is dropped",
     [] {
         Fiber fiber(FiberBucket::Manual);
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             OnExit exit{[&] {
                 trace("exit");
                 fiber.Start(Frames(1, "never"));
             }};
             co_await Frame{};
         }(fiber));
         fiber.Step();
         fiber.Start(Frames(1, "wins"));
         fiber.Step();
     },
     "exit wins0"},
    {"a step from inside the own step is refused",
     [] {
         EngineLog::SetTerminal(false);
         Fiber fiber(FiberBucket::Manual);
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             trace(fiber.Step() ? "refused" : "-");
             co_await Frame{};
         }(fiber));
         fiber.Step();
         EngineLog::SetTerminal(true);
     },
     "refused"},
    {"an operation that is already done costs one frame",
     [] {
         auto done = std::make_shared<Operation>(true);
         Fiber fiber;
         Manual(fiber, [](this auto, std::shared_ptr<Operation> done) -> Routine<> { co_await done; }(done), 2);
     },
     "+ -"},
    {"a wait of nothing ends at once, any other takes a frame",
     [] {
         Fiber fiber;
         Manual(
             fiber,
             [](this auto) -> Routine<> {
                 co_await Wait{0};
                 trace("0");
                 co_await Wait{0.001f};
                 trace("short");
                 co_await Wait{0.03f};
                 trace("two frames");
             }(),
             4);
     },
     "0 + short + + two frames -"},
    {"an exception reaches the parent, which may go on",
     [] {
         Fiber fiber;
         Manual(
             fiber,
             [](this auto) -> Routine<> {
                 bool failed = false;
                 try {
                     co_await Throws(1);
                 } catch (const std::runtime_error& error) {
                     trace(error.what());
                     failed = true;
                 }
                 if (failed) co_await Frame{};
                 trace("on");
             }(),
             3);
     },
     "+ broken + on -"},
    {"uncaught it leaves the step, all handlers have run, the fiber is empty",
     [] {
         Fiber fiber(FiberBucket::Manual);
         fiber.Start([](this auto) -> Routine<> {
             OnExit exit{[] { trace("exit"); }};
             OnTerminate cut{[] { trace("cut"); }};
             co_await Throws();
         }());
         try {
             fiber.Step();
         } catch (const std::runtime_error& error) {
             trace(error.what());
         }
         trace(fiber.IsTerminated() ? "empty" : "busy");
     },
     "cut exit broken empty"},
    {"after a failure the rest of the frame waits, and all goes on in the next",
     [] {
         Fiber first(Frames(2, "a")), second(Throws(1)), third(Frames(2, "c"));
         FiberCtrl::Pool.Run(Frames(1, "pool"), false);
         try {
             FiberCtrl::ForceUpdate();
         } catch (const FiberUnhandledException& error) {
             const std::string text = error.what();
             trace(text.contains("---FIBER INFO---") && text.contains("broken") && text.contains("Throws") ? "reported"
                                                                                                           : text);
         }
         FiberCtrl::ForceUpdate();
         FiberCtrl::ForceUpdate();
     },
     "a0 c0 a1 reported aend c1 pool0 cend poolend"},
    {"with the game all end, also those that nobody waits for",
     [] {
         Fiber mine(Frames(2, "mine"));
         FiberCtrl::Pool.Run(Layer(2), true);
         TerminateAllFibers();
         FiberCtrl::ForceUpdate();
     },
     "mine0 C.exit C.terminate"},
    {"a pushed routine lies above, and the one below waits",
     [] {
         Fiber fiber;
         Manual(fiber, Frames(2, "low"), 1);
         fiber.Push(Frames(1, "high"));
         for (int i = 0; i < 3; ++i) fiber.Step();
     },
     "low0 + high0 highend low1 lowend"},
    {"an owner that an event drops lives through the step",
     [] {
         struct Owner : std::enable_shared_from_this<Owner> {
             Fiber fiber{FiberBucket::Manual};
             std::string name = "owner";
             ~Owner() { trace("gone"); }
             Routine<> Run(std::shared_ptr<Owner>& last) {
                 last.reset();
                 trace(name);
                 co_await Frame{};
                 trace("never");
             }
         };
         auto owner = std::make_shared<Owner>();
         Fiber& fiber = owner->fiber;
         fiber.Start(owner->Run(owner), owner);
         fiber.Step();
         trace("after");
     },
     "owner gone after"},
    {"the owner is still there when the locals of its routine go",
     [] {
         struct Owner {
             std::vector<std::string> words{"unlocked"};
             Fiber fiber;
             Routine<> Run(std::shared_ptr<Owner>& last) {
                 struct Lock {
                     Owner& owner;
                     ~Lock() { trace(owner.words.at(0)); }
                 } lock{*this};
                 last.reset();
                 co_await Frame{};
             }
         };
         auto owner = std::make_shared<Owner>();
         owner->fiber.Start(owner->Run(owner), owner);
         trace("after");
     },
     "unlocked after"},
    {"a routine that was ended while it ran is cut at its next wait, and what it took meanwhile is released",
     [] {
         Fiber fiber(FiberBucket::Manual);
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             fiber.Terminate();
             OnExit exit{[] { trace("exit"); }};
             OnTerminate cut{[] { trace("cut"); }};
             {
                 OnTerminate normal{[] { trace("never"); }};
             }
             co_await Frame{};
         }(fiber));
         fiber.Step();
     },
     "cut exit"},
    {"an exception after the own restart is not lost, and the new routine lives on",
     [] {
         Fiber fiber(FiberBucket::Manual);
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             fiber.Start(Frames(1, "new"));
             co_await Throws();
             throw std::runtime_error("late");
         }(fiber));
         fiber.Step();
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             fiber.Start(Frames(1, "newer"));
             throw std::runtime_error("late");
             co_return;
         }(fiber));
         try {
             fiber.Step();
         } catch (const std::runtime_error& error) {
             trace(error.what());
         }
         fiber.Step();
     },
     "late newer0"},
    {"an update fiber that an enter handler restarts is stepped once",
     [] {
         Fiber fiber;
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             OnEnter enter{[&] { fiber.Start(Frames(3, "new")); }};
             co_await Nothing();
             trace("never");
         }(fiber));
     },
     "new0"},
    {"a fiber that goes away while it is restarted takes no new routine",
     [] {
         std::optional<Fiber> fiber(std::in_place, FiberBucket::Update);
         fiber->Start([](this auto, std::optional<Fiber>& fiber) -> Routine<> {
             OnExit exit{[&] {
                 trace("exit");
                 fiber.reset();
             }};
             co_await Frame{};
         }(fiber));
         fiber->Start(Frames(1, "never"));
         FiberCtrl::ForceUpdate();
     },
     "exit"},
    {"an update fiber restarted while its old frames are freed stays in the frame",
     [] {
         Fiber fiber;
         fiber.Start([](this auto, Fiber& fiber) -> Routine<> {
             co_await Frame{};
             fiber.Terminate();
             OnExit again{[&] { fiber.Start(Frames(2, "new")); }};
             co_await Frame{};
         }(fiber));
         for (int i = 0; i < 3; ++i) FiberCtrl::ForceUpdate();
     },
     "new0 new1 newend"},
    {"an operation that fails ends the fiber",
     [] {
         struct Failing {
             bool IsDone() { throw std::runtime_error("no answer"); }
         };
         Fiber fiber(FiberBucket::Manual);
         fiber.Start([](this auto) -> Routine<> {
             OnExit exit{[] { trace("exit"); }};
             co_await std::make_shared<Failing>();
         }());
         fiber.Step();
         try {
             fiber.Step();
         } catch (const std::runtime_error& error) {
             trace(error.what());
         }
         trace(fiber.IsTerminated() ? "empty" : "busy");
     },
     "exit no answer empty"},
    {"a fiber started by another in a frame takes its second step in that frame",
     [] {
         std::optional<Fiber> started;
         Fiber starter([](this auto, std::optional<Fiber>& started) -> Routine<> {
             co_await Frame{};
             started.emplace(Frames(3, "s"));
         }(started));
         FiberCtrl::ForceUpdate();
         trace("frame");
         started.reset();
         FiberCtrl::ForceUpdate();
     },
     "s0 s1 frame"},
    {"handlers see locals that were assigned later, and a failing one does not stop the others",
     [] {
         EngineLog::SetTerminal(false);
         Fiber fiber;
         Manual(
             fiber,
             [](this auto) -> Routine<> {
                 int value = 1;
                 OnExit last{[&] { trace(std::to_string(value)); }};
                 OnExit fails{[] { throw std::runtime_error("handler"); }};
                 value = 42;
                 co_await Frame{};
             }(),
             1);
         fiber.Terminate();
         EngineLog::SetTerminal(true);
     },
     "+ 42"},
};

// Routines that do to themselves and to each other whatever chance says. Nothing may be lost, run twice or touched
// after it has gone; the sanitizers watch.
struct Chaos {
    std::mt19937 random;
    std::vector<Fiber> fibers;
    FiberRunner runner;
    int alive = 0, made = 0;

    explicit Chaos(unsigned seed) : random(seed) {
        for (int i = 0; i < 6; ++i) fibers.emplace_back(i % 2 ? FiberBucket::Update : FiberBucket::Manual);
    }
    int Pick(int n) { return static_cast<int>(random() % n); }
    Fiber& Any() { return fibers[Pick(static_cast<int>(fibers.size()))]; }

    Routine<> Run(int depth) {
        std::string guard(20, 'x');
        ++alive, ++made;
        OnExit exit{[&] {
            if (guard != std::string(20, 'x')) std::abort();
            --alive;
            if (made < 4000 && Pick(12) == 0) Act(depth + 1);
        }};
        const auto maybeAct = [this, depth] {
            if (made < 4000 && Pick(20) == 0) Act(depth + 1);
        };
        OnLeave leave{maybeAct};
        OnEnter enter{maybeAct};
        OnTerminate cut{maybeAct};
        for (int i = Pick(4); i-- > 0;) {
            const int choice = Pick(10);
            if (choice < 3) co_await Frame{};
            if (choice == 3) co_await Wait{0.02f};
            if (choice >= 4 && choice < 7 && depth < 6) {
                try {
                    co_await Run(depth + 1);
                } catch (const std::runtime_error&) {
                    if (Pick(2)) throw;
                }
            }
            if (choice >= 7) Act(depth);
        }
        if (Pick(25) == 0) throw std::runtime_error("chance");
    }

    void Act(int depth) {
        if (made > 4000) return;
        Fiber& fiber = Any();
        try {
            switch (Pick(8)) {
                case 0:
                    fiber.Terminate();
                    break;
                case 1:
                    fiber.Start(Run(depth + 1));
                    break;
                case 2:
                    fiber.Push(Run(depth + 1));
                    break;
                case 3:
                    fiber.Step();
                    break;
                case 4:
                    fiber = Fiber(Pick(2) ? FiberBucket::Update : FiberBucket::Manual);
                    break;
                case 5:
                    runner.Run(Run(depth + 1), Pick(2));
                    break;
                case 6:
                    Pick(4) ? runner.Step() : runner.Terminate();
                    break;
                default:
                    FiberCtrl::Pool.Run(Run(depth + 1), Pick(2));
            }
        } catch (const std::runtime_error&) {
        }
    }
};

}  // namespace

TEST(RoutineTest, Rules) {
    engine::Clock::MakeVirtual();
    engine::Clock::Advance(0.016f);
    for (auto& entry : cases) {
        trace.text.clear();
        entry.run();
        EXPECT_EQ(trace.text, entry.expected) << entry.name;
    }
}

TEST(RoutineTest, RandomPrograms) {
    engine::Clock::MakeVirtual();
    engine::Clock::Advance(0.016f);
    EngineLog::SetTerminal(false);
    for (unsigned seed = 0; seed < 300; ++seed) {
        Chaos chaos(seed);
        for (int frame = 0; frame < 60; ++frame) {
            chaos.Act(0);
            try {
                FiberCtrl::ForceUpdate();
            } catch (const FiberUnhandledException&) {
            }
        }
        chaos.made = 5000;
        for (int frame = 0; frame < 300 && chaos.alive > 0; ++frame) {
            for (auto& fiber : chaos.fibers) fiber.Terminate();
            chaos.runner.Terminate();
            try {
                FiberCtrl::ForceUpdate();
            } catch (const FiberUnhandledException&) {
            }
        }
        ASSERT_EQ(chaos.alive, 0) << "seed " << seed;
    }
    EngineLog::SetTerminal(true);
}
