#include "engine/base/Clock.h"
#include "game/backend/Appearance.h"
#include "game/backend/BackendTestTypes.h"
#include "game/backend/CallTestTypes.h"

using namespace backend;

namespace {

template <class T> Routine<> Keep(Routine<T> routine, std::optional<T>& result) {
    result.emplace(co_await std::move(routine));
}
template <class T> T Await(Routine<T> routine) {
    std::optional<T> result;
    Fiber fiber(Keep(std::move(routine), result), FiberBucket::Manual);
    fiber.StepUntilTerminated();
    return std::move(*result);
}

}  // namespace

TEST(BackendTest, ACallSendsAndReadsRecords) {
    FakeBackend backend;
    backend.answers[Greet.path] = [](const Json& parameters) {
        if (parameters.Has("times")) return Json::Object{{"returnCode", -9}, {"errorInfo", "too often"}, {"count", 7}};
        return Json::Object{{"greeting", "Hello " + parameters["name"].Text()}, {"returnCode", 1}};
    };
    auto reply = Await(backend.Call(Greet, {.Name = "Rose"}));
    EXPECT_TRUE(reply.WasSuccessful());
    EXPECT_EQ(reply.result.Greeting, "Hello Rose");

    reply = Await(backend.Call(Greet, {.Name = "Rose", .Times = 3}));
    EXPECT_EQ(reply.code, ReturnCode::ValidationError);
    EXPECT_EQ(reply.errorInfo, "too often");
    EXPECT_EQ(reply.result.Count, 7) << "an error may bring what is right";

    EXPECT_EQ(Await(backend.Call("/nowhere", Auth::Device, {})).code, ReturnCode::ClientConnectionError);
}

TEST(BackendTest, ANameIsNeitherTheTeamsNorNothing) {
    for (const char* name : {"Official Support",
                             "Offi\u200Bcial",
                             "\u043Eff\u0456\u0441i\u0430l",
                             "ＡＤＭＩＮ",
                             "\u2060sup\u00ADport",
                             "m\u03BFderator",
                             "𝐒𝐮𝐩𝐩𝐨𝐫𝐭 𝐓𝐞𝐚𝐦",
                             "𝓞𝓯𝓯𝓲𝓬𝓲𝓪𝓵",
                             "𝙼𝚘𝚍𝚎𝚛𝚊𝚝𝚘𝚛",
                             "ᴀᴅᴍɪɴ",
                             "ꜱᴜᴘᴘᴏʀᴛ",
                             "ⓈⓊⓅⓅⓄⓇⓉ",
                             "OfficiaI",
                             "0fficia1",
                             "ADMlN",
                             "adm|n",
                             "Admın",
                             "Supp0rt",
                             "Mod3rator",
                             "4dmin",
                             "5upport",
                             "Badminton Admin",
                             "Supporters' Support"})
        EXPECT_TRUE(SeemsToBeTheTeam(name)) << name;
    for (const char* name : {"Badminton Girls", "Rose Supporters", "Vladimir", "Polina 10", "Chad Miner",
                             "Chad\u3164Miner", "Оля", "さくら", "👩‍🌾", "می‌خواهم", "."}) {
        EXPECT_FALSE(SeemsToBeTheTeam(name)) << name;
        EXPECT_FALSE(HasNothingToSee(name)) << name;
    }
    for (const char* name : {"", " ", "\u200B", "\u3164", "\u200D\uFE0F\u2800", "\u3000\U000E0041"})
        EXPECT_TRUE(HasNothingToSee(name)) << name;
}

TEST(BackendTest, AStarStandsForOnePartOfAnEndpoint) {
    const char* pattern = "/game/*/configuration/*";
    EXPECT_TRUE(MatchesEndpoint("/game/v4/configuration/get", pattern));
    EXPECT_TRUE(MatchesEndpoint("/game/v4/configuration/", pattern));
    EXPECT_FALSE(MatchesEndpoint("/game/v4/configuration", pattern));
    EXPECT_FALSE(MatchesEndpoint("/game/v4/configuration/get/all", pattern));
    EXPECT_FALSE(MatchesEndpoint("/game/v4/features/get", pattern));
    EXPECT_FALSE(MatchesEndpoint("/game/v4/get", "/game/v*/get")) << "a star within a part is none";
}

TEST(BackendTest, TargetingParametersAreJoinedAndNeverOverwritten) {
    TargetingParameters targeting;
    int level = 1;
    targeting.RegisterTargetingParametersProvider([&] { return Json::Object{{"level", level}}; });
    targeting.RegisterTargetingParametersProvider([] { return Json::Object{{"store", "google"}}; });
    level = 7;
    EXPECT_EQ(targeting.GetTargetingParameters().Write(), R"({"level":7,"store":"google"})");
    targeting.RegisterTargetingParametersProvider([] { return Json::Object{{"level", 8}}; });
    EXPECT_THROW(targeting.GetTargetingParameters(), std::invalid_argument);
}
