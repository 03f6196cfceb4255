#include "game/story/ActionLogicTestTypes.h"

#include "engine/scene/Scene.h"
#include "engine/scene/Template.h"
#include "game/story/Tasks.h"

using namespace story;
using namespace story::test;

namespace {

// Actions write a line for each of their frames: "walk" "walk" "walk." and "(walk)" if they are cut off.
class ActionsRunnerTest : public testing::Test {
protected:
    std::vector<std::string> log;
    MapActionLogicRegistry logics;
    ActionsRunnerTest() {
        auto counts = [this](auto& action, auto& context) { return Count(action, context); };
        logics.Add<MapActionCount>(counts);
        logics.Add<MapActionBuild>(counts);
        logics.Add<MapActionAsk>(counts);
    }
    TaskRunEvents events;
    SkipController skipping;
    NoMap map;
    ITaskInfo info;
    std::unique_ptr<engine::Template> task = engine::Template::Make("Task");
    std::shared_ptr<TaskRunContext> context = std::make_shared<TaskRunContext>(task->Root().Add<MapTask>(), info, map);
    std::vector<MapAction*> actions;
    std::optional<bool> ended;  // whether it was skipped
    On end{events.TaskRunEnded.Register([this](TaskRunEndedInfo info) -> Routine<> {
        ended = info.Skipped;
        return {};
    })};

    Routine<> Count(MapActionCount& action, TaskRunContext& context) {
        OnTerminate cut{[&] { log.push_back("(" + action.name + ")"); }};
        const auto isSkipped = [&] { return context.IsSkipping && !action.dontWait; };  // those beside don't look at it
        for (int i = 1; i < action.frames && !isSkipped(); ++i) {
            log.push_back(action.name);
            co_await Frame{};
        }
        log.push_back(action.name + ".");
    }
    template <class T> T& Add(std::string name, int frames, bool dontWait = false) {
        auto& action = task->Root().Add<T>();
        action.name = std::move(name);
        action.frames = frames;
        action.dontWait = dontWait;
        actions.push_back(&action);
        return action;
    }
    // A text for each frame, until the task is over or `frames` have passed.
    std::string Run(int frames = 100, const std::function<void(int)>& before = {}) {
        log.clear();
        ActionsRunner runner(context, logics, events, skipping);
        Fiber fiber(FiberBucket::Manual);
        fiber.Start(runner.RunActions(actions));
        std::string text;
        for (int i = 0; i < frames; ++i) {
            if (before) before(i);
            const bool goesOn = fiber.Step();
            text += fmt::format("{}{}", i ? " | " : "", fmt::join(log, " "));
            log.clear();
            if (!goesOn) break;
        }
        fiber.Terminate();
        for (auto& line : log) text += " " + line;
        return text;
    }
};

}  // namespace

TEST_F(ActionsRunnerTest, ActionsFollowEachOtherAndOthersGoOnBesideThem) {
    Add<MapActionCount>("music", 9, true);
    Add<MapActionCount>("walk", 2);
    Add<MapActionCount>("talk", 2);
    EXPECT_EQ(Run(), "music music walk | music walk. music talk | music talk. (music) | ");
    EXPECT_EQ(ended, false);
}

TEST_F(ActionsRunnerTest, ASkipLeavesTheMapAsIfAllHadPlayedAndStopsWhereThePlayerDecides) {
    std::vector<std::string> told;
    On skipped{events.TaskSkippedToAction, [&](auto&, auto* action, bool isLast) {
                   told.push_back(static_cast<const MapActionCount*>(action)->name + (isLast ? "!" : ""));
               }};
    Add<MapActionCount>("talk", 9);
    Add<MapActionCount>("walk", 9);
    Add<MapActionBuild>("build", 9);
    Add<MapActionAsk>("choose", 2);
    Add<MapActionCount>("thanks", 9);
    auto skipAt = [this](int frame) {
        if (frame == 1 || frame == 4) {
            EXPECT_TRUE(skipping.CanSkip());
            events.SkipClicked.Raise();
        }
        if (frame == 2) EXPECT_FALSE(skipping.CanSkip());
    };
    EXPECT_EQ(Run(100, skipAt), "talk | talk. build. choose | choose. thanks | thanks | thanks. | ");
    EXPECT_EQ(told, (std::vector<std::string>{"choose", "thanks!"}));
    EXPECT_EQ(ended, true);
}

TEST_F(ActionsRunnerTest, ASkipAlsoEndsWhatGoesOnBesideBeforeThePlayerIsAsked) {
    Add<MapActionCount>("call", 99, true);
    Add<MapActionCount>("talk", 9);
    Add<MapActionAsk>("choose", 2);
    auto skip = [this](int frame) {
        if (frame == 1) events.SkipClicked.Raise();
    };
    EXPECT_EQ(Run(100, skip), "call call talk | call talk. (call) choose | choose. | ");
}

TEST_F(ActionsRunnerTest, NothingMovesWhileSomebodyHoldsTheTask) {
    Add<MapActionCount>("walk", 3);
    bool isHeld = true;
    auto hold = context->BlockWhile([&] { return isHeld; });
    EXPECT_EQ(Run(4, [&](int frame) { isHeld = frame < 2; }), " |  | walk | walk (walk)");
    hold = nullptr;
    isHeld = true;
    EXPECT_EQ(Run(1), "walk (walk)");
}

TEST_F(ActionsRunnerTest, AWriterStartsInTheMiddle) {
    Add<MapActionCount>("walk", 5);
    Add<MapActionBuild>("build", 5);
    ActionsRunner(context, logics, events, skipping).SimulateActions(actions);
    EXPECT_EQ(fmt::format("{}", fmt::join(log, " ")), "walk walk walk walk walk. build.");
    EXPECT_FALSE(context->IsSkipping);
}

TEST_F(ActionsRunnerTest, WhoSkipsASceneWithinATaskIsAskedWhatItAsksAndSeesTheRestOfTheTask) {
    auto scene = engine::Template::Make("Scene");
    std::vector<MapAction*> its;
    const auto add = [&]<class T>(T& action, const char* name) {
        action.name = name;
        action.frames = 3;
        its.push_back(&action);
    };
    add(scene->Root().Add<MapActionCount>(), "talk");
    add(scene->Root().Add<MapActionBuild>(), "build");
    add(scene->Root().Add<MapActionAsk>(), "which");
    const auto within = std::make_shared<TaskRunContext>(scene->Root().Add<MapTask>(), info, map);
    ActionsRunner inner(within, logics, events, skipping);
    MapActionLogicRegistry outer;
    outer.Add<MapActionAsk>([&](auto&) { return inner.RunActions(its); });
    outer.Add<MapActionCount>([this](auto& action, auto& run) { return Count(action, run); });
    Add<MapActionAsk>("scene", 1);
    Add<MapActionCount>("thanks", 2);
    ActionsRunner task(context, outer, events, skipping);
    Fiber playing{FiberBucket::Manual};
    playing.Start(task.RunActions(actions));
    playing.Step();
    events.SkipClicked.Raise();
    for (int i = 0; i < 20 && playing.Step(); ++i) continue;
    EXPECT_EQ(fmt::format("{}", fmt::join(log, " ")), "talk talk. build. which which which. thanks thanks.");
}

TEST_F(ActionsRunnerTest, ASkipIsHeardAsSoonAsTheSceneWithinHasEnded) {
    ActionsRunner inner(context, logics, events, skipping);
    const auto& talk = Add<MapActionCount>("talk", 1);
    bool isTidying = false;
    const On tidying{events.TaskRunEnded.Register([&isTidying](this auto, TaskRunEndedInfo) -> Routine<> {
        isTidying = true;
        for (int i = 0; i < 5; ++i) co_await Frame{};
    })};
    MapActionLogicRegistry outer;
    outer.Add<MapActionAsk>([&](auto&) { return inner.RunActions({const_cast<MapActionCount*>(&talk)}); });
    outer.Add<MapActionCount>([this](auto& action, auto& run) { return Count(action, run); });
    actions.clear();
    Add<MapActionAsk>("scene", 1);
    Add<MapActionCount>("thanks", 9);
    ActionsRunner task(context, outer, events, skipping);
    Fiber playing{FiberBucket::Manual};
    playing.Start(task.RunActions(actions));
    while (!isTidying) playing.Step();
    events.SkipClicked.Raise();
    for (int i = 0; i < 3 && playing.Step(); ++i) continue;
    EXPECT_EQ(fmt::format("{}", fmt::join(log, " ")), "talk.");
}
