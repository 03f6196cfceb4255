#pragma once

// How the game asks its service for something. Read this first.
//
//     struct CreateTeamParameters { KEY("name") std::string Name; };       // the service reads the same records
//     struct CreateTeamResult { KEY("team") Team Team; };
//     inline constexpr Endpoint<CreateTeamParameters, CreateTeamResult> CreateTeam{"/team/v1/create", Auth::Device};
//
//     auto reply = co_await backend.Call(CreateTeam, {.Name = "Roses"}, Priority::Interactive);
//     if (reply.WasSuccessful()) Show(reply.result.Team);
//
// An endpoint stands beside the records of its feature. Nothing that service or network do makes a call throw: without
// an answer its code is negative. One call is under way at a time, the others wait for it; so nobody needs to care about
// the order in which answers come, and a call is made where its answer is needed, not in advance.
//
// Tests use a FakeBackend (BackendTestTypes.h).

#include "game/backend/Endpoint.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Routine.h"

namespace backend {

// A player waits for an interactive call: it goes before all others, and gives up earlier.
enum class RequestPriority { Default = 0, Interactive = 100 };
using Priority = RequestPriority;

struct ReplyStatus {
    ReturnCode code = ReturnCode::UnexpectedError;
    std::string errorInfo;
    bool WasSuccessful() const { return static_cast<int>(code) >= 0; }
    // Else the service may have acted or not: whoever gives something for it asks again, word for word.
    bool WasAnswered() const {
        return code != ReturnCode::ClientConnectionError && code != ReturnCode::TimedOut &&
               code != ReturnCode::UnexpectedError;
    }
};
template <class Result> struct Reply : ReplyStatus {
    Result result{};  // as it was made if no answer came; also errors may say something here
};

struct CloudRequest {
    std::string endpoint;
    Auth auth = Auth::Device;
    Json parameters;
    Priority priority = Priority::Default;
    std::function<void(const Json&)> read;  // takes the answer, on another thread
};

class Backend {
public:
    virtual ~Backend() = default;

    template <class Parameters, class Result>
    Routine<Reply<Result>> Call(Endpoint<Parameters, Result> endpoint, std::type_identity_t<Parameters> parameters = {},
                                Priority priority = Priority::Default) {
        return Call<Result>(endpoint.path, endpoint.auth, JsonSerializer::ToJson(parameters), priority);
    }
    // The same for who has no records: the result is the whole answer.
    template <class Result = Json>
    Routine<Reply<Result>> Call(std::string endpoint, Auth auth, Json parameters,
                                Priority priority = Priority::Default) {
        auto result = std::make_shared<Result>();  // the thread may still write to it when the call is given up
        CloudRequest request{std::move(endpoint), auth, std::move(parameters), priority,
                             [result](const Json& answer) { *result = JsonSerializer::FromJson<Result>(answer); }};
        const ReplyStatus status = co_await Execute(std::move(request));
        co_return Reply<Result>{status, std::move(*result)};
    }

    // ---- What answers bring for everybody ----
    Event<const ReplyStatus&, const std::string&> OnHeadersReceived;  // of this endpoint, also when the call goes on
    Event<int> ServerTimeUpdated;                                     // seconds since 1970, with each answer
    Event<int> TimeShiftedUpdated;                            // the service says that its time is not the true one
    Event<const Json&, const std::string&> MetaDataReceived;  // and the endpoint that it came from

    // ---- What modules add to requests; asked for each one ----

    // Part of "context"; left out while it is empty.
    void AddContext(std::string key, std::function<std::string()> value);
    // An entry of its own in requests to these endpoints, such as "/game/*/configuration/*": * is one part of a path.
    void AddMetaData(std::string key, std::vector<std::string> endpoints,
                     std::function<Json(const std::string& endpoint)> value);
    // The secret that signs in this mode; none while the mode is not available. Throws if the mode has one.
    void AddAuthentication(Auth mode, std::function<std::optional<std::string>()> secret);
    bool IsAvailable(Auth mode) const;  // throws for a mode that nobody has added

    // Runs before a call that can't do without the id of this installation.
    void SetDeviceRegistrator(std::function<Routine<>()> registrator) { registerDevice = std::move(registrator); }

    std::string deviceUid;  // this phone's; tests play several

protected:
    Backend();
    virtual Routine<ReplyStatus> Execute(CloudRequest request) = 0;
    void RaiseEvents(const Json& answer, const std::string& endpoint) const;

    struct Context {
        std::string key;
        std::function<std::string()> value;
    };
    struct MetaData {
        std::string key;
        std::vector<std::string> endpoints;
        std::function<Json(const std::string&)> value;
    };
    std::vector<Context> contexts;
    std::vector<MetaData> metaData;
    std::map<Auth, std::function<std::optional<std::string>()>> authentications;
    std::function<Routine<>()> registerDevice;
};

const char* NameOf(Auth mode);

// The code of an answer. A failure that is not listed is an UnexpectedError.
ReplyStatus ReadStatus(const Json& answer);

// * stands for exactly one part between slashes.
bool MatchesEndpoint(std::string_view endpoint, std::string_view pattern);

// What the service wants to know to choose what this player gets. Part of the parameters of those calls that ask for
// features, tests, configuration and bundles:
//
//     .TargetingParameters = targeting.GetTargetingParameters()
class TargetingParameters {
public:
    // A function that gives an object with keys that nobody else gives.
    void RegisterTargetingParametersProvider(std::function<Json()> provider);
    Json GetTargetingParameters() const;  // asks all of them; throws for a key that comes twice

private:
    std::vector<std::function<Json()>> providers;
};

}  // namespace backend
