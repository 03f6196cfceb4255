#pragma once

#include "game/backend/Backend.h"

namespace backend {

// Answers as a test wants it, a frame later, and remembers what it was asked. All else fails as without a network.
//
//     FakeBackend backend;
//     backend.Answer(CreateTeam, {.Team = roses});
//     backend.answers["/team/v1/leave"] = [&](const Json& parameters) { return Json::Object{{"returnCode", -18}}; };
//     …
//     EXPECT_EQ(backend.asked.back().parameters["name"].Text(), "Roses");
class FakeBackend : public Backend {
public:
    std::map<std::string, std::function<Json(const Json& parameters)>> answers;          // by endpoint
    std::function<Json(const std::string& endpoint, const Json& parameters)> otherwise;  // answers all else
    std::vector<CloudRequest> asked;
    float secondsToAnswer = 0;  // the service acts at once, and the game hears of it so much later

    template <class Parameters, class Result>
    void Answer(Endpoint<Parameters, Result> endpoint, std::type_identity_t<Result> result) {
        answers[endpoint.path] = [answer = JsonSerializer::ToJson(result)](const Json&) { return answer; };
    }

protected:
    Routine<ReplyStatus> Execute(CloudRequest request) override {
        asked.push_back(request);
        co_await Frame{};
        const auto answer = answers.find(request.endpoint);
        if (answer == answers.end() && !otherwise)
            co_return ReplyStatus{ReturnCode::ClientConnectionError, "No network"};
        const Json result = answer == answers.end() ? otherwise(request.endpoint, request.parameters)
                                                    : answer->second(request.parameters);
        if (secondsToAnswer > 0) co_await Wait{secondsToAnswer};
        const ReplyStatus status = ReadStatus(result);
        request.read(result);
        OnHeadersReceived.Raise(status, request.endpoint);
        RaiseEvents(result, request.endpoint);
        co_return status;
    }
};

}  // namespace backend
