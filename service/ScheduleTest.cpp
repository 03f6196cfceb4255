#include "service/Schedule.h"

#include "engine/assets/Resources.h"

using namespace service;
using namespace backend;

namespace {

constexpr int64_t first = 1'700'000'000, day = 86400;

std::string Ids(const std::vector<FeatureDTO>& features) {
    std::string ids;
    for (auto& feature : features) ids += feature.Id + " ";
    return ids;
}

}  // namespace

TEST(ScheduleTest, TurnsComeAndGo) {
    const Schedule schedule(Json::Parse(R"({
        "Survey": {"type": "survey", "start": "2d", "end": "5d", "every": "14d", "minDuration": "1h", "meta": {"a": 1}},
        "Gift": {"type": "gift", "end": "1d", "metaVersion": 3},
        "New": {"type": "unknown", "end": "100d"}})"));
    FeaturesGetParametersV2 asked{.AcceptedVersions = {{"survey", 2}, {"gift", 2}}};
    struct Case {
        double day;
        std::vector<std::string> running, ended;
        const char *upcoming, *available, *unavailable, *hasEnded;
    };
    for (auto& [when, running, ended, upcoming, available, unavailable, hasEnded] : std::vector<Case>{
             {0, {}, {}, "Survey-0 ", "Gift-0 ", "", ""},
             {1, {}, {}, "Survey-0 ", "", "", ""},
             {2, {"Gift-0"}, {}, "Survey-1 ", "Survey-0 ", "Gift-0 ", ""},
             {3, {}, {"Gift-0", "Survey-0"}, "Survey-1 ", "", "", "Gift-0"},  // still to be remembered: Survey-0
             {5, {"Survey-0", "local-7"}, {}, "Survey-1 ", "", "Survey-0 ", ""},
             {31, {"Survey-0"}, {}, "Survey-3 ", "Survey-2 ", "Survey-0 ", ""},
         }) {
        asked.Running = running;
        asked.Ended = ended;
        const auto list = schedule.List(first, first + static_cast<int64_t>(when * day), asked);
        EXPECT_EQ(Ids(list.Upcoming), upcoming) << when;
        EXPECT_EQ(Ids(list.Available), available) << when;
        EXPECT_EQ(Ids(list.Unavailable), unavailable) << when;
        EXPECT_EQ(Ids(list.Unsupported), "New-0 ") << when;
        EXPECT_EQ(list.Ended, *hasEnded ? std::vector<std::string>{hasEnded} : std::vector<std::string>{}) << when;
    }
    const FeatureDTO survey = schedule.List(first, first + 17 * day, asked).Available.at(0);
    EXPECT_EQ(survey.StartAt, first + 16 * day);
    EXPECT_EQ(survey.EndAt, first + 19 * day);
    EXPECT_EQ(survey.MinDuration, 3600);
    EXPECT_EQ(survey.Meta.Write(), R"({"a":1})");
    EXPECT_EQ(survey.MetaVersion, 2) << "what the game wants";
    EXPECT_EQ(schedule.List(first, first, asked).Available.at(0).MetaVersion, 3);
}

TEST(ScheduleTest, WhatComesWithTheGameIsRight) {
    const auto files = engine::Resources::ReadFile("Schedule/schedule", ".json");
    if (files) EXPECT_NO_THROW(Schedule(Json::Parse(*files)));
}

TEST(ScheduleTest, RefusesWhatCantBe) {
    for (const char* wrong : {R"({"end": "1d"})", R"({"type": "a"})", R"({"type": "a", "start": "2d", "end": "1d"})",
                              R"({"type": "a", "end": "3d", "every": "2d"})", R"({"type": "a", "end": "soon"})"}) {
        EXPECT_THROW(Schedule(Json::Object{{"A", Json::Parse(wrong)}}), std::invalid_argument) << wrong;
    }
    EXPECT_EQ(ReadDuration("1d 2h30m"), 86400 + 9000);
    for (const char* wrong : {"", "5", "-1d", "d", "1y", "1d,2h"})
        EXPECT_THROW(ReadDuration(wrong), std::invalid_argument);
}
