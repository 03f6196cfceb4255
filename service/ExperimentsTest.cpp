/*
 * Checks that a player's group is the same at each draw, that two groups share the players about
 * evenly, and that the beginning of a player's days goes with him through logins and logouts. The
 * first test calls DrawGroups directly. The others let phones talk to a service, move its clock
 * with Travel and compare what BeginningOf says of a device and its user.
 */
#include "service/Experiments.h"

#include "service/Players.h"
#include "service/ServiceTestTypes.h"

using namespace service;

TEST(ExperimentsTest, EveryPlayerKeepsHisGroup) {
    const std::map<std::string, Experiment> experiments = {
        {"Loading", {"AnimatedLoadingScreens", 1, "", {{.Control = true, .Name = "a"}, {.Name = "b"}}}},
        {"Unknown", {"NotInThisGame", 1, "", {{.Name = "a"}}}}};
    // Just this fingerprint is passed on below, so "Unknown" must drop out and one test of two
    // remain.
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
    // Of 1000 even draws the standard deviation is about 16, so 60 is nearly four of them. The
    // draws depend on no chance: the same number comes at each run.
    EXPECT_NEAR(second, 500, 60);
}

TEST_F(ServiceTest, WhoLogsInOrOutGoesOnWithHisDaysAndExperiments) {
    TestPhone first(*service, "one"), second(*service, "two");
    const auto beginningOf = [&](const TestPhone& phone) {
        const Beginning it = BeginningOf(service->records, {.device = phone.backend.deviceUid, .user = phone.user.Id});
        return std::pair(it.device, it.time);
    };
    first.Call(GetProfile);
    const auto before = beginningOf(first);
    // A day between the two makes their beginnings differ, so that the checks after the logins can
    // tell which one was kept.
    service->Travel(86'400);
    second.Call(GetProfile);
    EXPECT_GT(beginningOf(second), before);
    for (auto* phone : {&first, &second}) {
        phone->LogIn("ann");
        EXPECT_EQ(beginningOf(*phone), before);
    }
    second.Call(LogoutFromDeviceUser);
    second.user = {};
    EXPECT_EQ(beginningOf(second), before);
    first.Call(LogoutFromDeviceUser);
    first.user = {};
    first.LogIn("bob");
    EXPECT_EQ(beginningOf(first), before) << "also as somebody new";
}

// Her garden is younger than the phone to which it has come.
TEST_F(ServiceTest, ANewAccountGoesOnWithTheDaysOfTheGardenThatIsThere) {
    TestPhone old(*service, "old"), hers(*service, "hers");
    const auto days = [&] {
        const Beginning it = BeginningOf(service->records, {.device = "old", .user = old.user.Id});
        // Rounded, so that the moments which the test itself takes don't count.
        return std::lround((service->Now() - static_cast<double>(it.time)) / 86'400);
    };
    const auto logOut = [&] {
        old.Call(LogoutFromDeviceUser);
        old.user = {};
    };
    old.Call(GetProfile);
    service->Travel(100 * 86'400);
    hers.LogIn("ann");
    hers.Call(UserSettingsCreate);
    service->Travel(20 * 86'400);
    // 100 + 20 days for this phone, while the account has had its settings for 20.
    EXPECT_EQ(days(), 120);
    old.LogIn("ann");
    EXPECT_EQ(days(), 20);
    logOut();
    EXPECT_EQ(days(), 20);
    old.LogIn("bob");
    EXPECT_EQ(days(), 20);
    logOut();
    EXPECT_EQ(days(), 20);
}
