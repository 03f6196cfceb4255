#include "game/composition/LifeCycle.h"
#include "game/composition/Prerequisites.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace composition;

TEST(LifeCycleTest, BootAndReturn) {
    MemoryString record;
    Event<> resumed;
    auto run = [&](bool boots) {
        ApplicationLifeCycleEvents life(record, resumed);
        int booted = 0, returned = 0;
        On boot{life.BootCompleted, [&] { ++booted; }};
        On foreground{life.ApplicationWillEnterForeground, [&] { ++returned; }};
        resumed.Raise();
        EXPECT_EQ(returned, 0) << "not while it starts";
        if (boots) {
            life.BootWasCompleted();
            life.BootWasCompleted();
            resumed.Raise();
            EXPECT_EQ(booted, 1);
            EXPECT_EQ(returned, 1);
        }
        return life.DidCompleteBootstrappingPreviousSession();
    };
    EXPECT_FALSE(run(true)) << "the first run";
    EXPECT_TRUE(run(false));
    EXPECT_FALSE(run(true)) << "the run before was killed while it started";
    record.Save("{broken");
    EXPECT_FALSE(run(true));
}

namespace {

struct Bundle : Prerequisite {
    using Prerequisite::Prerequisite;
};
struct Area : Prerequisite {
    using Prerequisite::Prerequisite;
};

// Fetches in two frames; knows what is there.
struct Fetcher : IPrerequisiteResolver {
    std::set<std::string> present;
    std::string fetched;
    bool IsResolved(const Prerequisite& one) const override { return present.contains(one.identifier); }
    Routine<> Resolve(std::shared_ptr<Prerequisite> one, std::function<void(float)> onProgress) override {
        fetched += one->identifier + " ";
        onProgress(0.5f);
        co_await Frame{};
        if (one->identifier != "lost") present.insert(one->identifier);
    }
};

}  // namespace

TEST(PrerequisitesTest, FetchingWhatIsMissing) {
    Prerequisites prerequisites;
    Fetcher fetcher;
    auto bundle = [](std::string id) { return std::make_shared<Bundle>(id); };
    const PrerequisiteList needed{bundle("a"), bundle("b"), bundle("lost"), bundle("there")};
    EXPECT_THROW((void)prerequisites.ArePrerequisitesResolved(needed), std::logic_error);
    EXPECT_TRUE(prerequisites.ArePrerequisitesResolved({}));
    EXPECT_EQ(prerequisites.GetProgressForPrerequisites({}), 1);
    prerequisites.RegisterResolver<Bundle>(fetcher);
    EXPECT_THROW(prerequisites.RegisterResolver<Bundle>(fetcher), std::logic_error);
    fetcher.present = {"there"};

    Fiber first(FiberBucket::Manual), second(FiberBucket::Manual);
    first.Start(prerequisites.ResolvePrerequisites(needed));
    first.Step();
    EXPECT_FLOAT_EQ(prerequisites.GetProgressForPrerequisites(needed), 0.375f);
    second.Start(prerequisites.ResolvePrerequisites({needed[0]}));
    EXPECT_FALSE(second.Step()) << "another run is at it, and is not waited for";
    second.Start(prerequisites.ResolvePrerequisites({needed[1]}));
    EXPECT_TRUE(second.Step()) << "nobody is at it yet";
    EXPECT_TRUE(prerequisites.IsAnyBeingResolved({needed[1]}));
    second.StepUntilTerminated();
    EXPECT_FALSE(prerequisites.IsAnyBeingResolved({needed[1]}));
    first.StepUntilTerminated();
    EXPECT_EQ(fetcher.fetched, "a b lost ");
    EXPECT_EQ(prerequisites.GetUnresolvedPrerequisites(needed), PrerequisiteList{needed[2]});

    // A run that is given up leaves the rest to others.
    first.Start(prerequisites.ResolvePrerequisites({bundle("c")}));
    first.Step();
    first.Terminate();
    fetcher.fetched.clear();
    second.Start(prerequisites.ResolvePrerequisites({bundle("c")}));
    second.StepUntilTerminated();
    EXPECT_EQ(fetcher.fetched, "c ");
}

TEST(PrerequisitesTest, AllProvidersWhenTheApplicationBecomesActive) {
    MemoryString record;
    Event<> resumed;
    ApplicationLifeCycleEvents life(record, resumed);
    Prerequisites prerequisites;
    Fetcher bundles, areas;
    prerequisites.RegisterResolver<Bundle>(bundles);
    prerequisites.RegisterResolver<Area>(areas);
    prerequisites.RegisterProvider(
        [] { return PrerequisiteList{std::make_shared<Bundle>("x"), std::make_shared<Area>("x")}; });
    prerequisites.RegisterProvider([] { return PrerequisiteList{std::make_shared<Bundle>("x")}; });
    PrerequisiteResolvement resolvement(prerequisites, life);
    life.BootWasCompleted();
    resumed.Raise();
    for (int i = 0; i < 5; ++i) FiberCtrl::ForceUpdate();
    EXPECT_EQ(bundles.fetched + areas.fetched, "x x ") << "each once, in one run";
    bundles.present.clear();
    resumed.Raise();
    EXPECT_EQ(bundles.fetched, "x x ");
}
