#include "game/composition/ComponentLifecycle.h"

#include "engine/scene/Scene.h"
#include "game/composition/ComponentLifecycleTestTypes.h"
#include "game/composition/spare/Controllers.h"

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

TEST(ComponentLifecycleTest, EachComponentHasOneController) {
    struct Dimmer {
        Lamp& lamp;
        std::string& log;
        ~Dimmer() { log += "gone "; }
    };
    std::string log;
    Object& room = Object::Create("Room");
    auto& old = room.Add<Lamp>();
    Controllers<Lamp, Dimmer> dimmers{Timing::Created, [&](Lamp& lamp) {
                                          log += "made ";
                                          return std::unique_ptr<Dimmer>(new Dimmer{lamp, log});
                                      }};
    EXPECT_THROW(dimmers.GetController(old), std::out_of_range);
    EXPECT_EQ(dimmers.LatestCreatedController(), nullptr);
    dimmers.Register(old);
    dimmers.Register(old);
    auto& bulb = room.Add<Bulb>();
    EXPECT_EQ(&dimmers.GetController(old).lamp, &old);
    EXPECT_EQ(dimmers.LatestCreatedController(), &dimmers.GetController(bulb));
    EXPECT_EQ(std::exchange(log, ""), "made made ");
    dimmers.Deregister(old);
    dimmers.Deregister(old);
    EXPECT_EQ(std::exchange(log, ""), "gone ");
    room.DestroyNow();
    EXPECT_EQ(log, "gone ");
}
