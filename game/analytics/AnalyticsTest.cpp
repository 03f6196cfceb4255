#include "engine/base/Threads.h"
#include "game/analytics/Analytics.h"
#include "game/analytics/AnalyticsTestTypes.h"
#include "game/analytics/GlobalStates.h"
#include "game/foundation/LocalStorageTestTypes.h"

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

TEST(Analytics, WhatDescribesOneKindOfEventRunsTogether) {
    Analytics service;
    std::string ran;
    service.RegisterDecorator<BasicEvent>([&](auto&) { ran += "all "; });
    service.RegisterDecorator<CoinsFoundEvent>([&](auto&) { ran += "coins "; });
    service.RegisterDecorator<BasicEvent>([&](auto&) { ran += "all too "; });
    service.LogEvent(CoinsFoundEvent{});
    EXPECT_EQ(ran, "all all too coins ");
}

TEST(Analytics, NoTextSpoilsTheEventsBesideIt) {
    Analytics service;
    auto told = [&](std::string text) {
        service.LogEvent(CoinsFoundEvent{.Where = std::move(text)});
        return (*service.Last("coinsFound"))["Where"].Text();
    };
    EXPECT_EQ(told("caf\u00e9"), "caf\u00e9");
    EXPECT_EQ(told("caf\xc3"), "caf\ufffd") << "cut in the middle of a character";
    EXPECT_LT(told(std::string(20'000'000, 'x')).size(), 100'000u);
}

TEST(Analytics, OtherThreadsTellInTheNextFrame) {
    Analytics service;
    std::thread([&] {
        for (int i = 1; i <= 3; ++i) service.LogEvent(CoinsFoundEvent{.Amount = i});
    }).join();
    EXPECT_TRUE(service.Recent().empty());
    engine::MainThread::RunPosted();
    ASSERT_EQ(service.Recent().size(), 3u);
    EXPECT_EQ((*service.Last("coinsFound"))["Amount"].Int(), 3);
}

TEST(Analytics, AFactIsToldWhenItChangesAndAQuietOneWithTheNext) {
    Analytics service;
    foundation::MemoryStorage storage;
    const GlobalStates states(service, storage);
    WeatherFacts weather;
    service.RegisterState<WeatherFacts>([&](WeatherFacts& facts) { facts = weather; }, {"Wind"});
    auto told = [&](int rain, int wind) {
        weather.Rain = rain;
        weather.Wind = wind;
        const size_t before = service.Recent().size();
        service.LogEvent(CoinsFoundEvent{});
        return service.Recent().size() - before == 1 ? "" : service.Last("WeatherGlobalState")->Write();
    };
    EXPECT_EQ(told(0, 0), R"({"Rain":0,"Wind":0})") << "for the first time";
    EXPECT_EQ(told(0, 0), "");
    EXPECT_EQ(told(0, 3), "");
    EXPECT_EQ(told(1, 4), R"({"Rain":1,"Wind":4})");
    weather.Snow = 2;
    EXPECT_EQ(told(1, 4), R"({"Rain":1,"Wind":4,"Snow":2})");
    weather.Snow.reset();
    EXPECT_EQ(told(1, 4), R"({"Rain":1,"Wind":4})") << "what has melted no longer holds";
    EXPECT_THROW(service.RegisterState<WeatherFacts>([](WeatherFacts& facts) { facts.Rain = 9; }), std::logic_error);
    EXPECT_EQ(told(1, 4), "") << "the first one still says how it is";
}

TEST(Analytics, AFactThatWentWithAnUpdateIsNoChange) {
    foundation::MemoryStorage storage;
    const auto countTold = [&] {
        Analytics service;
        GlobalStates states(service, storage);
        service.RegisterState<WeatherFacts>([](WeatherFacts& facts) { facts.Rain = 1; });
        service.LogEvent(CoinsFoundEvent{});
        states.Keep();
        return service.Recent().size();
    };
    EXPECT_EQ(countTold(), 2u);
    const auto stored = storage.Signed("CorvaneAnalytics", "GlobalStateRepository");
    std::string text = stored->Load();
    const size_t facts = text.find("\"Rain\"");
    ASSERT_NE(facts, text.npos) << text;
    stored->Save(text.insert(facts, "\"Fog\":7,"));
    EXPECT_EQ(countTold(), 1u);
}
