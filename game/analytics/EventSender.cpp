#include "game/analytics/EventSender.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Files.h"
#include "engine/base/StableHash.h"
#include "engine/device/Phone.h"
#include "engine/device/WebRequest.h"
#include "game/foundation/Constants.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace analytics {

using platform::SystemInfo;

static const Category category = "CorvaneAnalytics";
constexpr float secondsToGather = 5;  // so that one request carries many events
constexpr float secondsBetweenCounts = 60;
constexpr double longestRequest = 60;
constexpr int collectorIsBusy = -1000;  // and all codes below: try later

EventSender::EventSender(ILocalStorage& storage, platform::InstallId& installId, Options given)
    : installId(installId),
      options(std::move(given)),
      store(fmt::format("{}/CorvaneAnalytics/{}/PersistedEvents", engine::Files::DataFolder(), options.environment)) {
    if (!options.collector || options.collector->countsEvents)
        counts.emplace(storage, store, "ECVS_CountsStore" + options.environment);
    ChooseAddress();
    Log::Info(category, "CorvaneAnalytics/EventStore/ctor - environment={}, appId={}, userId={}", options.environment,
              Constants::CORVANE_ANALYTICS_APP_ID, SystemInfo::GetDeviceId());
}

int64_t UserIdHash() {
    constexpr uint32_t seed = 5381;
    static_assert(engine::StableHash(std::string_view(), seed) == 371857150);
    return std::abs(int64_t{engine::StableHash(std::string_view(SystemInfo::GetDeviceId()), seed)});
}

// Spreads phones evenly, and each keeps its place.
void EventSender::ChooseAddress() {
    const size_t count = options.collector ? options.collector->addresses.size() : 0;
    address.fill(count ? static_cast<size_t>(UserIdHash()) % count : 0);
}

// While the phone has no network it could only fail again, after each event that is told.
bool EventSender::MayTell() const {
    const bool isInVain = hasLineBroken && engine::Phone::Get().Reachability() == 0;
    return options.collector && !isInVain && options.mayReport();
}

void EventSender::Add(const std::string& record, const std::string& name, const std::string& hash, double time) {
    if (counts) counts->Add(name, hash, time);
    store.Add(record);
}

void EventSender::Keep() {
    if (store.Flush() && counts) counts->Keep(store.End());
}

void EventSender::Begin() {
    if (upload.IsTerminated()) upload.Start(Upload());
    if (counts && countUpload.IsTerminated()) countUpload.Start(UploadCounts());
}

Routine<bool> EventSender::TellWithoutId(std::string events) {
    if (refused.contains(events)) co_return false;
    const int code = co_await SendEvents(Starts, events, "UNKNOWN");
    if (code != 0 && code > collectorIsBusy) refused.insert(std::move(events));
    co_return code == 0;
}

std::vector<std::string> EventSender::Unsent() {
    Keep();
    std::vector<std::string> pools = store.Pools();
    std::erase_if(pools, [this](auto& pool) { return refused.contains(pool); });
    return pools;
}

// What is told while others are on their way follows them, also if it is the last that the player does.
Routine<> EventSender::Upload() {
    do {
        co_await FiberHelper::WaitForRealtime(secondsToGather);
        if (!CanUpload()) co_return;
        for (auto& pool : Unsent()) {
            std::string events = store.TakeForUpload(pool);
            options.save();  // the counts of what is on its way
            int code = 0;
            if (!events.empty()) code = co_await SendEvents(Events, events, installId.Get());
            if (code <= collectorIsBusy) co_return;
            if (code == 0)
                store.Remove(pool);
            else
                refused.insert(pool);
        }
    } while (!Unsent().empty());
}

Routine<> EventSender::UploadCounts() {
    do {
        co_await FiberHelper::WaitForRealtime(secondsBetweenCounts);
        if (!CanUpload()) co_return;
        const std::vector<EventCountPackage> packages = counts->PackagesToSend();
        options.save();  // under their ids, so that they can't be sent under others
        for (auto& package : packages) {
            const int code = co_await Send(Counts, JsonSerializer::Encode(package), installId.Get());
            if (code <= collectorIsBusy) co_return;
            counts->Accepted(package.PackageId);
        }
    } while (!counts->IsEmpty());
}

Routine<int> EventSender::SendEvents(What what, const std::string& events, std::string sender) {
    Log::Info(
        category,
        "CorvaneAnalytics/EventStore/UploadEvents - environment={}, eventsToUpload.Length={}, number of events={}",
        options.environment, events.size() - 1,  // as in the pool: a comma behind each, and no brackets
        std::ranges::distance(std::views::split(events, std::string_view("},{"))));
    return Send(what, fmt::format(R"({{"eventList":{}}})", events), std::move(sender));
}

Routine<int> EventSender::Send(What what, std::string body, std::string sender) {
    constexpr int connectionFailed = -10000, noAnswer = -20000;
    auto request = engine::WebRequest::Post(
        fmt::format("{}{}{}", options.collector->addresses.at(address[what]),
                    what == Counts ? "/count/v1/" : "/collect/v6/", Constants::CORVANE_ANALYTICS_APP_ID),
        std::move(body));
    request->headers = {
        {"Content-Type", "application/json"},
        {"x-corvane-analytics-bundle-identifier", SystemInfo::GetPackageName()},
        {"x-corvane-analytics-app-version-name", SystemInfo::GetVersionName()},
        {"x-corvane-analytics-app-version-code", std::to_string(SystemInfo::GetVersionCode())},
        {"x-corvane-analytics-secret-id", options.collector->secretId},
        {"x-corvane-analytics-signature", engine::ToHex(engine::HmacSha256(options.collector->secret, request->body))},
        {"x-corvane-install-id", std::move(sender)}};
    request->mostBytes = 1 << 16;
    request->Send();
    const double start = engine::Clock::RealTime();
    while (!request->IsDone() && engine::Clock::RealTime() - start < longestRequest) co_await Frame{};
    int code = connectionFailed;
    hasLineBroken = !request->IsDone() || !request->Error().empty();
    if (!hasLineBroken) {
        constexpr size_t enough = 200;  // of somebody else's page
        Log::Info(category, "CorvaneAnalytics/EventStore/UploadEventsInternal - environment={}, Response={}",
                  options.environment, std::string_view(request->Body()).substr(0, enough));
        const auto answer = JsonSerializer::ParseText(request->Body());
        code = answer ? static_cast<int>((*answer)["rc"].Int(noAnswer)) : noAnswer;
    } else {
        Log::Warning(category,
                     "CorvaneAnalytics/EventStore/UploadEventsInternal - No response. environment={}, Error={}",
                     options.environment, request->IsDone() ? request->Error() : "it takes too long");
    }
    if (code <= collectorIsBusy) address[what] = (address[what] + 1) % options.collector->addresses.size();
    co_return code;
}

}  // namespace analytics
