#include "service/Experiments.h"

#include "service/Players.h"
#include "service/ServiceTestTypes.h"

using namespace service;

TEST(ExperimentsTest, EveryPlayerKeepsHisGroup) {
    const std::map<std::string, Experiment> experiments = {
        {"Loading", {"AnimatedLoadingScreens", 1, "", {{.Control = true, .Name = "a"}, {.Name = "b"}}}},
        {"Unknown", {"NotInThisGame", 1, "", {{.Name = "a"}}}}};
    const std::string known = experiments.at("Loading").Fingerprint();
    EXPECT_EQ(known, "63bca7a20caad11e606bbb226553ea2e5b8bfc220019038f88140e71f151deff");
    int second = 0;
    for (int player = 0; player < 1000; ++player) {
        const auto tests = DrawGroups(experiments, {known}, std::to_string(player));
        ASSERT_EQ(tests.size(), 1u);
        EXPECT_EQ(tests[0].DefinitionHash, known);
        EXPECT_EQ(tests[0].Group->Id, DrawGroups(experiments, {known}, std::to_string(player))[0].Group->Id);
        second += tests[0].Group->Name == "b";
    }
    EXPECT_NEAR(second, 500, 60);
}

TEST_F(ServiceTest, WhoLogsInIsDrawnForExperimentsAsBefore) {
    TestPhone first(*service, "one"), second(*service, "two");
    const auto drawnAs = [&](const TestPhone& phone) {
        return DrawnAs(service->records, {.device = phone.backend.deviceUid, .user = phone.user.Id});
    };
    const std::string before = drawnAs(first);
    EXPECT_NE(drawnAs(second), before);
    for (auto* phone : {&first, &second}) {
        phone->LogIn("ann");
        EXPECT_EQ(drawnAs(*phone), before);
    }
}
