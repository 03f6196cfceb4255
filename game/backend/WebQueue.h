#pragma once

// Plain web requests, which are no calls of the game's service: a few at a time, none while a level is being played.
//
//     auto picture = co_await queue.Run(std::make_shared<engine::WebRequest>(url));
//     if (picture && picture->Error().empty()) Show(picture->Body());                // none: it took too long

#include "engine/device/WebRequest.h"
#include "game/analytics/Events.h"
#include "game/backend/Backend.h"
#include "game/composition/LifeCycle.h"
#include "game/foundation/Configuration.h"

namespace backend {

// Whether the player is in a level, and must not be disturbed by downloads. Calls of the service go on.
class CloudRequestBlocker {
public:
    bool ShouldRequestsBeBlocked() const { return isBlocked; }
    void SetBlocked(bool blocked) { isBlocked = blocked; }

private:
    bool isBlocked = false;
};

struct CorvaneRequestConfiguration {
    float requestTimeout = 30;
    float interactiveRequestTimeout = 10;
    int maxRequests = 2;  // interactive ones don't count
    std::function<bool()> pauseRequests;
};

class CorvaneRequest {
public:
    using Request = std::shared_ptr<engine::WebRequest>;
    explicit CorvaneRequest(CorvaneRequestConfiguration configuration);

    // With an id that is the same for all events of a request.
    Event<const std::string&> RequestEnteredQueue, RequestStarted;
    Event<const std::string&, const engine::WebRequest&> RequestCompleted, RequestTimedOut;

    // Sends it, and gives it back once it is done, with or without success.
    Routine<Request> Run(Request request, Priority priority = Priority::Default);

private:
    bool IsPaused() const { return configuration.pauseRequests && configuration.pauseRequests(); }
    Routine<> Dispose();
    const CorvaneRequestConfiguration configuration;
    int running = 0;
    std::vector<Request> requestsToDispose;  // the first to leave comes first
    Fiber disposing;
};

// ---- How long requests take, told by a sample of all devices ----

struct CONFIG("CorvaneRequestDiagnosticsConfig") RequestDiagnosticsConfig {
    DESCRIPTION(
        "Limits how many devices will log request diagnostics events to be every Nth. Example: A value of 20 will mean "
        "every 20th device will log events (5%). 0 Will disable it.")
    KEY("EnabledForEveryNthDevice") int LogEventsForEveryNthDevice = 10;
};

// Logged after each request execution completion, regardless if the request was completed or failed. This event should
// be used to collect statistics about request executions to measure performance of both our servers, but also the users
// connections. This event is only logged if a user is picked through the LogEventsForEveryNthDevice in configuration.
// This ratio is picked per game.
struct EVENT("requestExecution", "RequestDiagnostics") RequestExecutionEvent {
    double QueueTime = 0, RoundTripTime = 0;  // milliseconds
    std::string Endpoint;                     // the address without its query
    int ResponseSize = 0;
    std::string RequestId;           // as the server names it
    double ServerExecutionTime = 0;  // as the server says, or -1
};

class RequestStatisticsReporter {
public:
    RequestStatisticsReporter(CorvaneRequest& requests, analytics::IAnalytics& analytics,
                              ConfigGetter<RequestDiagnosticsConfig> config,
                              composition::ApplicationLifeCycleEvents& life, std::string deviceId);

private:
    struct Times {
        double entered = 0, started = 0;
    };
    bool ShouldLogEvent() const;
    void Report(const std::string& id, const engine::WebRequest& request, bool timedOut);

    analytics::IAnalytics& analytics;
    const ConfigGetter<RequestDiagnosticsConfig> config;
    const std::string deviceId;
    std::map<std::string, Times> runningRequests;
    On entered, started, completed, timedOut, returned;
};

}  // namespace backend
