#include "game/analytics/AnalyticsTestTypes.h"

using namespace analytics;

TEST(Analytics, AnEventTellsWhatWasSetAndWhatAllEventsHaveInCommon) {
    Analytics service;
    service.RegisterDecorator<BasicEvent>([](auto& event) { event.UserLives = 3; });
    service.RegisterDecorator<CoinsFoundEvent>([](auto& event) { event.Amount *= 2; });
    std::vector<std::string> heard;
    On logged{service.EventLogged, [&](auto& event) { heard.push_back(event.Name); }};

    service.LogEvent(CoinsFoundEvent{.Amount = 5, .Id = 1ll << 40});
    EXPECT_EQ(service.Last("coinsFound")->Write(), R"({"UserLives":3,"Amount":10,"Id":1099511627776,"When":1.5})");
    EXPECT_EQ(heard, std::vector<std::string>{"coinsFound"});

    service.RegisterDecorator<CoinsFoundEvent>([](auto&) { throw std::runtime_error("no inventory"); });
    service.LogEvent(CoinsFoundEvent{});  // told in the log, and nowhere else
    EXPECT_EQ(service.Recent().size(), 1u);
}
