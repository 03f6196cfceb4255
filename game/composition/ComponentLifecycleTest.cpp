#include "game/composition/ComponentLifecycle.h"

#include "game/composition/ComponentLifecycleTestTypes.h"

using namespace composition;
using namespace testtypes;
using engine::Object;
using engine::Scene;

TEST(ComponentLifecycleTest, HandlersHearOfTheirComponents) {
    std::string log;
    auto note = [&](std::string what) { return [&log, what](auto&) { log += what + " "; }; };
    OnComponent<Lamp> created{Timing::Created, note("created"), note("gone")};
    OnComponent<Lamp> started{Timing::Start, note("started")};
    OnComponent<IBlinking> enabled{Timing::EnableDisable, note("on"), note("off")};
    auto happened = [&] { return std::exchange(log, ""); };

    Object& room = Object::Create("Room");
    room.Add<Switch>();
    EXPECT_EQ(happened(), "") << "none of theirs";
    room.Add<Lamp>();
    room.Add<Bulb>();  // a lamp too
    EXPECT_EQ(happened(), "created on created on ");
    Scene::StartPending();
    EXPECT_EQ(happened(), "started started ");
    room.SetActive(false);
    room.SetActive(true);
    Scene::StartPending();
    EXPECT_EQ(happened(), "off off on on ");
    room.DestroyNow();
    EXPECT_EQ(happened(), "off off gone gone ");
}

TEST(ComponentLifecycleTest, ControllersOfComponents) {
    struct Controller {
        Lamp& lamp;
    };
    struct Controllers : BaseControllerCreationHandler<Lamp, Controller> {
        std::shared_ptr<Controller> CreateController(Lamp& lamp) override { return std::make_shared<Controller>(lamp); }
    } controllers;
    int announced = 0;
    On listener{controllers.ControllerCreated, [&] { ++announced; }};
    Object& room = Object::Create("Room");
    room.Add<Lamp>();
    Lamp& second = room.Add<Lamp>();
    EXPECT_EQ(&controllers.LatestCreatedController->lamp, &second);
    controllers.enabled = false;
    room.Add<Lamp>();
    EXPECT_EQ(announced, 2);
    room.DestroyNow();
}

TEST(ComponentLifecycleTest, ComponentsThatRegisterThemselves) {
    struct Controller : IController {
        explicit Controller(Lamp& lamp) : lamp(lamp) {}
        void Setup() override { lamp.log += "set up "; }
        void TearDown() override { lamp.log += "torn down "; }
        Lamp& lamp;
    };
    using Access = StaticComponentRegistrator<Lamp>;
    Lamp lamp;
    Access::Register(lamp);  // nobody is there yet
    EXPECT_EQ(Access::GetController(lamp), nullptr);
    ComponentRegistry<Lamp> registry([](Lamp& one) { return std::make_shared<Controller>(one); });
    Access::SetRuntimeInstance(&registry);
    EXPECT_THROW(Access::GetController(lamp), std::out_of_range);
    Access::Register(lamp);
    Access::Register(lamp);
    EXPECT_NE(Access::GetController(lamp), nullptr);
    Access::Deregister(lamp);
    Access::Deregister(lamp);
    EXPECT_EQ(lamp.log, "set up torn down ");
    Access::SetRuntimeInstance(nullptr);
}
