#include "game/analytics/spare/EventsAfterStart.h"

#include "game/foundation/LocalStorageTestTypes.h"

using namespace analytics;

TEST(EventsAfterStartTest, WhatWasToldDuringTheStartComesAtItsEnd) {
    Analytics service;
    foundation::MemoryString session;
    Event<> resumed;
    composition::ApplicationLifeCycleEvents life(session, resumed);
    EventsAfterStart events(service, life);
    std::string heard;
    On logged{events.EventLogged, [&](const LoggedEvent& event) { heard += event.Parameters["errorName"].Text(); }};
    for (const char* name : {"a", "b", "c"}) service.LogEvent(ClientErrorEvent{.errorName = name});
    EXPECT_EQ(heard, "");
    life.BootWasCompleted();
    EXPECT_EQ(heard, "abc");
    service.LogEvent(ClientErrorEvent{.errorName = "d"});
    EXPECT_EQ(heard, "abcd");
}
