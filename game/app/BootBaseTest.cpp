#include "game/app/BootBaseTestTypes.h"

#include "engine/scene/Object.h"
#include "game/foundation/LocalStorageTestTypes.h"

using namespace apptest;

void SmallBoot::ConfigureInjection(AutomaticBootstrapper& bootstrapper) {
    // Not in the header: the container of the whole game would take it for the real one.
    struct Activity : IActivityEvents {
        Event<> resumed;
        Event<>& Resumed() override { return resumed; }
    };
    static MemoryStorage storage;
    static Activity activity;
    bootstrapper.AddBuildResult<ILocalStorage>(storage);
    bootstrapper.AddBuildResult<IActivityEvents>(activity);
    bootstrapper.AddBuildResult(greeter);
    bootstrapper.AddBuildResult<IBell>(bell);
}

Routine<> SmallBoot::RegisterManagers(ManagerRepository&, IApplicationLifeCycleEvents&) {
    RegisterInRepository<IGreeter>();
    RegisterInRepository<IManager>();
    RegisterInRepository<IBell>();
    EXPECT_THROW(RegisterInRepository<IGreeter>(), std::logic_error) << "twice";
    EXPECT_THROW(RegisterInRepository<IFlowStack>(), std::logic_error) << "nobody has built it";
    co_return;
}

TEST(BootBaseTest, ComposesRegistersAndReports) {
    for (const char* result : {"first", "again"}) {
        SmallBoot::log.clear();
        auto& boot = engine::Object::Create("Boot").Add<SmallBoot>();
        EXPECT_EQ(SmallBoot::log, "crashes properties ") << "the rest begins with the next frame";
        for (int i = 0; i < 3; ++i) FiberCtrl::ForceUpdate();
        EXPECT_EQ(SmallBoot::log, fmt::format("crashes properties before properties 0 {} done", result));
        EXPECT_EQ(&ManagerRepository::Get<IGreeter>(), &boot.greeter);
        EXPECT_EQ(&ManagerRepository::Get<Greeter>(), &boot.greeter);
        EXPECT_EQ(&ManagerRepository::Get<Bell>(), &boot.bell) << "which was built as IBell";
        EXPECT_EQ(boot.greeter.told, 1) << "though registered under three types";
        boot.GetObject().DestroyNow();
        EXPECT_FALSE(ManagerRepository::Contains<IGreeter>());
    }
}
