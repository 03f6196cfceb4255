#include "game/backend/WebQueue.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/StableHash.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Logging.h"

namespace backend {

using engine::Clock;
using engine::WebRequest;

CorvaneRequest::CorvaneRequest(CorvaneRequestConfiguration settings) : configuration(std::move(settings)) {
    if (configuration.maxRequests < 1) throw std::invalid_argument("maxRequests has to be 1 or higher!");
    disposing.Start(Dispose());
}

// Where nobody waits for it any more, the server still may: what has begun arrives. A large one takes time to free, so one
// goes in a frame, and none during a level.
Routine<> CorvaneRequest::Dispose() {
    for (;; co_await Frame{}) {
        if (IsPaused()) continue;
        const auto done = std::ranges::find_if(requestsToDispose, &WebRequest::IsDone);
        if (done == requestsToDispose.end()) continue;
        const WebRequest& request = **done;
        Log::Info("CorvaneRequest", "Disposing request after natural completion. URL={}{}{}", request.url,
                  request.Error().empty() ? "" : ", error=", request.Error());
        requestsToDispose.erase(done);
    }
}

Routine<CorvaneRequest::Request> CorvaneRequest::Run(Request request, Priority priority) {
    const std::string id = engine::NewUuid();
    while (IsPaused()) co_await Frame{};
    RequestEnteredQueue.Raise(id);
    const bool takesSlot = priority != Priority::Interactive;
    while (takesSlot && running >= configuration.maxRequests) co_await Frame{};
    running += takesSlot;
    OnExit freeSlot{[&] { running -= takesSlot; }};

    RequestStarted.Raise(id);
    request->Send();
    OnExit finish{[&] { requestsToDispose.push_back(request); }};
    const double start = Clock::RealTime();
    const double timeout = takesSlot ? configuration.requestTimeout : configuration.interactiveRequestTimeout;
    while (!request->IsDone() && Clock::RealTime() - start < timeout) co_await Frame{};
    if (const double took = Clock::RealTime() - start; took >= timeout) {
        Log::Warning("CorvaneRequest", "Request timeout. requestTime={}, URL={}", took, request->url);
        RequestTimedOut.Raise(id, *request);
    } else {
        RequestCompleted.Raise(id, *request);
    }
    while (IsPaused()) co_await Frame{};
    co_return request->IsDone() ? request : nullptr;
}

// ---- Statistics ----

RequestStatisticsReporter::RequestStatisticsReporter(CorvaneRequest& requests, analytics::IAnalytics& analytics,
                                                     ConfigGetter<RequestDiagnosticsConfig> config,
                                                     composition::ApplicationLifeCycleEvents& life,
                                                     std::string deviceId)
    : analytics(analytics),
      config(config),
      deviceId(std::move(deviceId)),
      entered(requests.RequestEnteredQueue, [this](auto& id) { runningRequests[id].entered = Clock::RealTime(); }),
      started(requests.RequestStarted,
              [this](auto& id) {
                  if (auto found = runningRequests.find(id); found != runningRequests.end())
                      found->second.started = Clock::RealTime();
              }),
      completed(requests.RequestCompleted, [this](auto& id, auto& request) { Report(id, request, false); }),
      timedOut(requests.RequestTimedOut, [this](auto& id, auto& request) { Report(id, request, true); }),
      // What was under way while the game was away says nothing about the line.
      returned(life.ApplicationWillEnterForeground, [this] { runningRequests.clear(); }) {}

bool RequestStatisticsReporter::ShouldLogEvent() const {
    const int every = config->LogEventsForEveryNthDevice;
    return every > 0 && engine::StableHash(std::string_view(deviceId)) % every == 0;
}

void RequestStatisticsReporter::Report(const std::string& id, const WebRequest& request, bool timedOut) {
    const auto times = runningRequests.extract(id);
    if (times.empty() || !ShouldLogEvent()) return;
    const auto [entered, started] = times.mapped();
    const std::string requestId = timedOut ? "" : request.Header("requestId");
    const std::string responseTime = timedOut ? "" : request.Header("responseTime");
    analytics.LogEvent(RequestExecutionEvent{
        .QueueTime = (started - entered) * 1000,
        .RoundTripTime = (Clock::RealTime() - started) * 1000,
        .Endpoint = request.url.substr(0, request.url.find('?')),
        .ResponseSize = static_cast<int>(request.Body().size()),
        .RequestId = requestId.empty() ? "Unknown" : requestId,
        .ServerExecutionTime = responseTime.empty() ? -1 : std::strtod(responseTime.c_str(), nullptr),
    });
}

}  // namespace backend
