#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/input/Input.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/FiberRunner.h"
#include "game/foundation/FlowStack.h"
#include "game/foundation/FullScreenManager.h"

using namespace foundation;

// Helpers of routines, hook lists, the flow stack and the full-screen manager: what happens, in which order, and in
// which frame.

namespace {

std::string happened;
void Note(const std::string& word) { happened += (happened.empty() ? "" : " ") + word; }

Routine<> Frames(std::string name, int count) {
    OnTerminate cut{[=] { Note(name + "-cut"); }};
    for (int i = 0; i < count; ++i) co_await Frame{};
    Note(name);
}

// Runs it to its end, with "|" for each frame that it waits.
std::string Played(Routine<> routine, int most = 20) {
    happened.clear();
    Fiber fiber(FiberBucket::Manual);
    fiber.Start(std::move(routine));
    while (most-- > 0 && fiber.Step()) {
        Note("|");
        Clock::Advance(0.1f);
    }
    fiber.Terminate();
    return happened;
}

struct Flow : INotifiedFlow {
    std::string name;
    int frames;
    explicit Flow(std::string name, int frames = 0) : name(std::move(name)), frames(frames) {}
    static std::string NameOf(IFlow* flow) {
        auto* named = dynamic_cast<Flow*>(flow);
        return named ? named->name : flow ? "slow" : "none";
    }
    void Enter(IFlow* previous) override { Note(name + ".Enter(" + NameOf(previous) + ")"); }
    void Leave(IFlow* next) override { Note(name + ".Leave(" + NameOf(next) + ")"); }
    Routine<> Run() override {
        OnExit exit{[this] { Note(name + ".OnExit"); }};
        for (int i = 0; i < frames; ++i) co_await Frame{};
        Note(name);
    }
};

struct SlowFlow : IFlowWithTransitions {
    Routine<> Enter(IFlow*) override { return Frames("enter", 1); }
    Routine<> Leave(IFlow*) override { return Frames("leave", 1); }
    void LeaveInstantly() override { Note("instantly"); }
    Routine<> Run() override { return Frames("slow", 1000); }
};

struct Owner : IFullScreenOwner {
    std::string name;
    explicit Owner(std::string name) : name(std::move(name)) {}
    Routine<> ScreenAcquired() override {
        Note(name + ".acquired");
        co_return;
    }
    void ScreenLost() override { Note(name + ".lost"); }
    void ScreenReady() override { Note(name + ".ready"); }
};

struct Transition : IFullScreenTransition {
    Routine<> TransitionOut() override { return Frames("out", 0); }
    Routine<> TransitionIn() override { return Frames("in", 0); }
    void FullyOut() override { Note("covered"); }
};

}  // namespace

TEST(FlowTest, Steps) {
    Clock::MakeVirtual();
    Clock::Advance(0.1f);
    using namespace FiberHelper;
    const auto touch = [](bool down) {
        down ? Input::PointerDown(Input::Mouse, {}) : Input::PointerUp(Input::Mouse, {});
        Input::BeginFrame();
    };
    EXPECT_EQ(Played(RunParallel(Frames("a", 0), Frames("b", 0))), "a b |");
    EXPECT_EQ(Played(RunParallel(Frames("a", 1), Frames("b", 3))), "| a | | b |");
    EXPECT_EQ(Played(RunParallel(Frames("a", 1), Frames("b", 9)), 2), "| a | b-cut");
    EXPECT_EQ(Played(RunSerial(Frames("a", 2), Frames("b", 1), Frames("c", 0))), "| | a | b c");
    EXPECT_EQ(Played(RunSerial(Frames("a", 0), Frames("b", 0))), "a b");
    EXPECT_EQ(Played(RunWhile(Frames("a", 5), [] { return false; })), "");
    EXPECT_EQ(Played(RunWhile(Frames("a", 5), [] { return happened.size() < 3; })), "| | a-cut");
    EXPECT_EQ(Played(RunDelayed(0.2f, [] { Note("now"); })), "| | now");
    EXPECT_EQ(Played(RunDelayed(0, Frames("a", 1))), "| a");
    EXPECT_EQ(Played(FiberHelper::Wait(0)), "");
    EXPECT_EQ(Played(WaitForRealtime(0)), "");
    EXPECT_EQ(Played(WaitForRealtime(0.25f)), "| | |");
    EXPECT_EQ(Played(WaitForFrames(0)), "");
    EXPECT_EQ(Played(WaitForFrames(2)), "| |");
    Clock::SetTimeScale(0);
    EXPECT_EQ(Played(WaitForRealtime(0.25f)), "| | |") << "real time goes on while the game stands still";
    Clock::SetTimeScale(1);
    EXPECT_EQ(Played(RunInBackground([] { Note("work"); })), "work");
    EXPECT_THROW(Played(RunInBackground([] { throw std::runtime_error("failed"); })), std::runtime_error);
    touch(true);
    EXPECT_EQ(Played(FiberHelper::Wait(5, WaitFlag::StopOnMouseDown)), "");
    touch(false);
    EXPECT_EQ(Played(FiberHelper::Wait(0.1f, WaitFlag::StopOnMouseDown)), "|");
}

TEST(FlowTest, RunnerMayChangeFromInside) {
    happened.clear();
    auto runner = std::make_unique<FiberRunner>();
    runner->Run(Frames("a", 1));
    runner->Run([](this auto, FiberRunner& runner) -> Routine<> {
        runner.Run(Frames("inner", 2));
        co_await Frame{};
        runner.Terminate();
        Note("goes on");
    }(*runner));
    EXPECT_FALSE(runner->IsDone());
    FiberCtrl::ForceUpdate();
    EXPECT_EQ(happened, "a inner-cut goes on");
    EXPECT_TRUE(runner->IsDone());

    happened.clear();
    runner->Run([](this auto, std::unique_ptr<FiberRunner>& runner) -> Routine<> {
        OnExit exit{[] { Note("exit"); }};
        runner.reset();
        co_await Frame{};
        Note("never");
    }(runner));
    EXPECT_EQ(happened, "exit");
}

TEST(FlowTest, Hooks) {
    HookList<int> hooks;
    std::optional<On> second, late;
    On first = hooks.Register([&](int n) -> Routine<> {
        Note("first" + std::to_string(n));
        second.reset();
        late = hooks.Register([](int) { return Frames("late", 0); });
        return {};  // costs a frame
    });
    second = hooks.Register([](int) { return Frames("second", 0); });
    On third = hooks.Register([](int) { return Frames("third", 1); });
    EXPECT_EQ(Played(hooks.InvokeAll(7)), "first7 | | third");
    first.End();
    EXPECT_EQ(Played(hooks.InvokeAll(8)), "| third late");
    EXPECT_EQ(Played(HookList<>().InvokeAll()), "");

    BreakableHookList<> breakable;
    auto answering = [&](std::string name, bool answer) {
        return breakable.Register([=]() {
            return [](this auto, std::string name, bool answer) -> Routine<bool> {
                co_await Frames(name, 0);
                co_return answer;
            }(name, answer);
        });
    };
    On silent = breakable.Register([] { return nullptr; });  // costs a frame, too
    On a = answering("a", false), b = answering("b", true), c = answering("c", false);
    Played([](this auto, BreakableHookList<>& list) -> Routine<> {
        Note(co_await list.InvokeAll() ? "broken" : "through");
    }(breakable));
    EXPECT_EQ(happened, "| a b broken");
}

TEST(FlowTest, FlowStack) {
    happened.clear();
    FlowStack flows;
    On changed{flows.Changed,
               [](IFlow* now, IFlow* old) { Note("Changed(" + Flow::NameOf(now) + "," + Flow::NameOf(old) + ")"); }};
    flows.Push(std::make_shared<Flow>("A", 4));
    EXPECT_EQ(std::exchange(happened, ""), "Changed(A,none) A.Enter(none)");
    flows.Push(std::make_shared<Flow>("B"));
    EXPECT_EQ(std::exchange(happened, ""),
              "A.Leave(B) Changed(B,A) B.Enter(A) B B.OnExit B.Leave(A) Changed(A,B) A.Enter(B)");

    // A caller that waits goes on when the flow below is entered again. A ends under C: nobody is told.
    Fiber caller([](this auto, FlowStack& flows) -> Routine<> {
        co_await flows.PushAndWait(std::make_shared<Flow>("B", 1));
        co_await flows.PushAndWait(std::make_shared<Flow>("C", 6));
        Note("caller");
    }(flows));
    EXPECT_EQ(std::exchange(happened, ""), "A.Leave(B) Changed(B,A) B.Enter(A)");
    EXPECT_TRUE(flows.IsFlowInStack<Flow>());
    EXPECT_EQ(flows.Find<Flow>()->name, "A");
    for (int i = 0; i < 5; ++i) FiberCtrl::ForceUpdate();
    EXPECT_EQ(std::exchange(happened, ""),
              "B B.OnExit B.Leave(A) Changed(A,B) A.Enter(B) A.Leave(C) Changed(C,A) C.Enter(A) A A.OnExit");
    for (int i = 0; i < 5; ++i) FiberCtrl::ForceUpdate();
    EXPECT_EQ(std::exchange(happened, ""), "C C.OnExit C.Leave(none) Changed(none,C) caller");
    EXPECT_EQ(flows.Top(), nullptr);
}

TEST(FlowTest, FlowsWithTransitionsAndClearing) {
    happened.clear();
    FlowStack flows;
    flows.Push(std::make_shared<SlowFlow>());
    FiberCtrl::ForceUpdate();
    flows.Push(std::make_shared<Flow>("B", 9));
    EXPECT_NE(dynamic_cast<SlowFlow*>(flows.Top()), nullptr) << "on top until it has left";
    FiberCtrl::ForceUpdate();
    EXPECT_EQ(Flow::NameOf(flows.Top()), "B");
    flows.Push(std::make_shared<SlowFlow>());
    FiberCtrl::ForceUpdate();
    happened.clear();
    flows.TerminateAll();
    EXPECT_EQ(happened, "instantly slow-cut B.OnExit slow-cut");
    EXPECT_EQ(flows.Top(), nullptr);
    EXPECT_TRUE(flows.FibersAreDone());
}

TEST(FlowTest, FullScreen) {
    Transition transition;
    FullScreenManager screens(transition);
    auto a = std::make_shared<Owner>("A"), b = std::make_shared<Owner>("B");
    auto hook = [](std::string name) {
        return [=](ChangeInfo info) {
            auto nameOf = [](auto& owner) { return owner ? std::static_pointer_cast<Owner>(owner)->name : "none"; };
            return Frames(name + "(" + nameOf(info.PreviousOwner) + "," + nameOf(info.NextOwner) + ")", 0);
        };
    };
    On pre = screens.PreChange.Register(hook("pre"));
    On mid = screens.MidChange.Register(hook("mid"));
    On post = screens.PostChange.Register(hook("post"));

    EXPECT_EQ(Played(screens.Pop()), "");
    EXPECT_EQ(Played(screens.Push(a)), "pre(none,A) out covered mid(none,A) A.acquired in post(none,A) A.ready");
    EXPECT_EQ(Played(screens.ChangeToSameScreen()),
              "pre(A,A) out A.lost | covered mid(A,A) A.acquired in post(A,A) A.ready");
    happened.clear();
    screens.PushInstantly(b);
    screens.PopInstantly();
    EXPECT_EQ(happened, "A.lost covered B.acquired B.ready B.lost covered A.acquired A.ready");
    EXPECT_EQ(Played(screens.Pop()), "pre(A,none) out A.lost covered mid(A,none) in post(A,none)");
    EXPECT_EQ(screens.Top(), nullptr);

    happened.clear();
    screens.PrepareStackWithoutNotifications({a, b});
    EXPECT_EQ(screens.Top(), b);
    EXPECT_EQ(happened, "");
    EXPECT_THROW(screens.PrepareStackImmediately({}), std::out_of_range);
    EXPECT_EQ(screens.Top(), b);
}
