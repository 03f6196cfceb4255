/*
 * Checks what an event does when its handlers change it in the middle of a raise, destroy it,
 * raise it again or throw.
 */
#include "engine/base/Event.h"

using namespace engine;

TEST(EventTest, HandlersRunInOrderAndChangesDuringARaiseCountFromTheNext) {
    Event<int> event;
    std::string calls;
    std::optional<On> late, second;
    On first{event, [&](int n) {
                 calls += "a" + std::to_string(n);
                 second.reset();
                 if (!late) late.emplace(event, [&] { calls += "late"; });
             }};
    second.emplace(event, [&] { calls += "b"; });
    On third{event, [&] { calls += "c"; }};

    event.Raise(1);
    // The first handler ended b before its turn, and the late one was added after the walk had
    // counted its entries.
    EXPECT_EQ(calls, "a1c");
    event.Raise(2);
    EXPECT_EQ(calls, "a1ca2clate");
}

TEST(EventTest, EventAndSubscriptionMayGoAwayInsideAHandler) {
    auto event = std::make_unique<Event<>>();
    auto captured = std::make_shared<int>(7);
    std::optional<On> own;
    int seen = 0;
    own.emplace(*event, [&, captured] {
        own.reset();
        event.reset();
        seen = *captured;  // still there although both have gone
    });
    event->Raise();
    EXPECT_EQ(seen, 7);
    // The handler's own copy was freed as soon as its call returned, which leaves the local one.
    EXPECT_EQ(captured.use_count(), 1);
}

TEST(EventTest, NestedRaisesAndExceptionsLeaveTheEventUsable) {
    Event<int> event;
    int sum = 0;
    On handler{event, [&](int n) {
                   sum += n;
                   if (n > 1) event.Raise(n - 1);
                   if (n == 3) throw std::runtime_error("three");
               }};
    EXPECT_THROW(event.Raise(3), std::runtime_error);
    // The nested raises add 3, 2 and 1 before the outermost handler throws.
    EXPECT_EQ(sum, 6);
    event.Raise(1);
    EXPECT_EQ(sum, 7);
}
