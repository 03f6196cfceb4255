#include "game/composition/ComponentLifecycle.h"

#include "engine/scene/Scene.h"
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
