#include "engine/base/Clock.h"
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
