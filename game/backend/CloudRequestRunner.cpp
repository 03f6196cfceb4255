#include "game/backend/CloudRequestRunner.h"

#include "engine/base/Clock.h"
#include "engine/base/Digest.h"
#include "engine/base/Random.h"
#include "engine/base/Threads.h"
#include "engine/device/Phone.h"
#include "engine/device/WebRequest.h"
#include "game/backend/Signature.h"
#include "game/foundation/LocalStorage.h"
#include "game/foundation/Logging.h"
#include "game/platform/SystemInfo.h"

namespace backend {

using engine::Background;
using engine::Clock;
using engine::WebRequest;
using platform::SystemInfo;

static const Category category = "Corvane GWS Core";
constexpr int64_t mostBytesOfAnswer = 32 << 20;

static const char* NameOf(Priority priority) { return priority == Priority::Interactive ? "Interactive" : "Default"; }

static std::string GetErrorMessage(const ReplyStatus& status) {
    using enum ReturnCode;
    static const std::map<ReturnCode, const char*> messages = {
        {UnexpectedError, "Unexpected error received from server:\n"},
        {UnexpectedMongoDbError, "Unexpected mongodb related error received from server:\n"},
        {InvalidDeviceInContext, "An invalid device was specified in context - client logic error!\n"},
        {InvalidUserInContext, "An invalid user was specified in context - client logic error!\n"},
        {MissingDeviceInContext, "Device was missing from the context - client logic error!\n"},
        {MissingUserInContext, "User was missing from the context - client logic error!\n"},
        {InvalidOrMissingDataInBody, "Something was missing from the request body - client logic error!\n"},
        {NotLatestVersion, "Not latest version error received from server:\n"},
        {ValidationError, "Validation error received from server:\n"},
        {AuthenticatedDataNotAllowed,
         "Tried to access data not available for the authenticated user/device - client logic error!\n"},
        {InvalidFacebookAccessToken, "Facebook access token was invalid:\n"},
        {ExternalConnectionError, "The server was unable to reach an external source from the server:\n"},
        {TimedOut, "Task timed out on server:\n"},
        {NotAllowedOperation, "The current state of the object does not allow this operation:\n"},
        {ProfileMissing, "The player has no profile yet.\n"},
        {DevelopmentNotImplemented, "Something was not implemented on the server - client logic error!\n"},
        {ClientConnectionError, "Client side connection error. No response received.\n"},
    };
    const auto message = messages.find(status.code);
    if (status.code == AuthenticatedDataNotAllowed) return message->second;  // it says all
    if (message != messages.end()) return message->second + status.errorInfo;
    return fmt::format("An unknown error return code ({}) was received - client/server logic error!\n{}",
                       TypeOf<ReturnCode>.NameOf(static_cast<int>(status.code)), status.errorInfo);
}

// One request on its way, and what comes back. Threads hold it too, so the call may be given up at any time.
struct CloudRequestRunner::Exchange {
    std::string endpoint, signersSecret, gameSecret, nonce;
    bool isSigned = false;
    Json body;
    std::string text, signature;
    std::shared_ptr<WebRequest> web;
    std::function<void(const Json&)> read;
    Json answer;
    ReplyStatus status;

    // A player's whole progress may be in there, hence not on the main thread.
    void Write() {
        text = JsonSerializer::WriteText(body);
        if (isSigned) signature = Sign(endpoint, text, signersSecret, gameSecret, nonce);
    }
    void Read() {
        if (web->Body().empty()) {
            status = {ReturnCode::UnexpectedError, "Unexpected error..."};
            return;
        }
        if (auto json = JsonSerializer::ParseText(web->Body())) answer = std::move(*json);
        status = ReadStatus(answer);
        try {
            if (answer.IsObject()) read(answer);
        } catch (const std::exception& error) {
            if (status.WasSuccessful()) status = {ReturnCode::UnexpectedError, error.what()};
        }
    }
};

// ---- Another address ----

PersistableCloudUrlCache::PersistableCloudUrlCache(ILocalStorage& storage)
    : stored(storage, "GameWebService", "ChangedCloudUrl"), record(stored.Load()) {
    if (!record.CloudUrl.empty()) Log::Warning(category, "Current cloud url: {}", record.CloudUrl);
}

void PersistableCloudUrlCache::SetCloudUrl(const std::string& url) {
    if (url == record.CloudUrl) return;
    record.CloudUrl = url;
    stored.Save(record);
}

std::string ServiceAddress(PersistableCloudUrlCache& addresses, const std::string& url) {
    const std::string address = url.substr(0, url.find_last_not_of('/') + 1);  // endpoints begin with one
    if (!url.empty()) addresses.SetCloudUrl(address == "own" ? "" : address);
    const std::string& chosen = addresses.GetCloudUrl();
    return (chosen.empty() ? "The build's own" : chosen) + (url.empty() ? "" : ", from the next start on");
}

// ---- Calls ----

CloudRequestRunner::CloudRequestRunner(GwsCoreSetupData setup, ILocalStorage& storage, platform::InstallId& installId)
    : setup(std::move(setup)),
      installId(installId),
      storage(storage),
      stored(storage, "CorvaneCloud", "PersistedStateKey"),
      state(stored.Load()) {
    GoOnWithThisService();
    if (!state.DeviceUid.empty()) deviceUid = state.DeviceUid;
    deviceSecret = engine::Phone::Get().Unseal(state.SealedDeviceSecret).value_or("");
}

// ---- Turns ----

void CloudRequestRunner::Enqueue(const Turn& turn) {
    auto behind = std::ranges::find_if(waiting, [&](auto* other) { return other->priority < turn.priority; });
    waiting.insert(behind, &turn);
}

void CloudRequestRunner::Release(const Turn& turn) {
    std::erase(waiting, &turn);
    if (running == &turn) running = nullptr;
}

bool CloudRequestRunner::MustRegisterFirst(std::string_view endpoint) const {
    return registerDevice && !installId.IsSet() && !MatchesEndpoint(endpoint, "/devices/*/create-or-update");
}

Routine<ReplyStatus> CloudRequestRunner::Execute(CloudRequest request) {
    if (MustRegisterFirst(request.endpoint)) co_await registerDevice();
    Log::Info(category, "Starting request for '{}' with priority '{}'", request.endpoint, NameOf(request.priority));
    if (!IsAvailable(request.auth)) {
        Log::Warning(category, "Authentication unavailable for endpoint '{}'. '{}' is required for this endpoint!",
                     request.endpoint, NameOf(request.auth));
        co_return ReplyStatus{ReturnCode::AuthenticationFailed, "Authentication unavailable, request aborted..."};
    }
    const Turn turn{request.priority};
    OnExit release{[&] { Release(turn); }};
    Enqueue(turn);
    Log::Info(category, "Request '{}' entering queue with priority '{}'", request.endpoint, NameOf(request.priority));
    while (running || waiting.front() != &turn) co_await Frame{};
    Log::Info(category, "Request '{}' completed queue with priority '{}'", request.endpoint, NameOf(request.priority));
    waiting.pop_front();
    running = &turn;
    ReplyStatus status = co_await Ask(request);
    // First without its secret, then with the one before, then as a new phone.
    for (int tries = 0; tries < 3 && status.code == ReturnCode::InvalidDeviceInContext; ++tries) {
        const bool isOther = BecomeKnownAnew();
        if (isOther && request.auth == Auth::DeviceRegistration) break;  // this speaks of the former one
        status = co_await Ask(request);
    }
    if (status.WasAnswered() && status.code != ReturnCode::InvalidDeviceInContext &&
        std::exchange(triesFormerSecret, false)) {
        std::swap(state.SealedDeviceSecret, state.SealedFormerSecret);
        stored.Save(state);
    }
    co_return status;
}

Routine<ReplyStatus> CloudRequestRunner::Ask(CloudRequest& request) {
    ReplyStatus status = co_await Attempt(request);
    if (status.code == ReturnCode::AuthenticationFailedInvalidNonce) {  // the answer has brought the right one
        Log::Info(category, "Retrying request {}", request.endpoint);
        status = co_await Attempt(request);
    }
    co_return status;
}

// ---- Who this phone is ----

// Whoever asks another service for a while is still known to the first one when he comes back. A service is known by its secret:
// its address may change.
void CloudRequestRunner::GoOnWithThisService() {
    const std::string service = engine::ToHex(engine::Sha256(setup.sharedGameSecret)).substr(0, 16);
    if (state.Service == service) return;
    const auto storedOf = [this](const std::string& one) {
        return persistence::DeviceRecord<PersistedState>(storage, "CorvaneCloud", "PersistedStateKey" + one);
    };
    if (!state.Service.empty()) storedOf(state.Service).Save(state);
    if (PersistedState known = storedOf(service).Load(); !known.Service.empty()) state = std::move(known);
    state.Service = service;
}

// A service that was set up anew has never heard of its secret: then the uid does, and brings the next one. If the service
// has given another secret to this uid, nobody can say whose that is, unless it is the one that the phone had before: then the
// service has gone back to a copy, and to a later one after that.
bool CloudRequestRunner::BecomeKnownAnew() {
    const bool hadSecret = !std::exchange(deviceSecret, {}).empty();
    if (hadSecret && !triesFormerSecret) return false;
    if (!std::exchange(triesFormerSecret, false) && !state.SealedFormerSecret.empty()) {
        triesFormerSecret = true;
        deviceSecret = engine::Phone::Get().Unseal(state.SealedFormerSecret).value_or("");
        return false;
    }
    Log::Warning(category, "The service knows this phone by a secret that it hasn't got: it becomes a new one");
    deviceUid = state.DeviceUid = engine::NewUuid();
    state.SealedDeviceSecret.clear();
    state.SealedFormerSecret.clear();
    stored.Save(state);
    return true;
}

// ---- One attempt ----

Json CloudRequestRunner::MakeBody(const CloudRequest& request) const {
    Json body = request.parameters.IsObject() ? request.parameters : Json(Json::Object{});
    if (state.NonceSession) body["nonceSession"] = *state.NonceSession;
    body["nonceValue"] = state.NonceValue;
    body["cnonce"] = engine::GlobalRandom::Int(0, std::numeric_limits<int>::max());

    Json& context = body["context"];  // a request may have one of its own
    context["packageName"] = SystemInfo::GetPackageName();
    context["versionCode"] = SystemInfo::GetVersionCode();
    context["versionName"] = SystemInfo::GetVersionName();
    context["deviceUid"] = deviceUid;
    context["utcOffset"] = engine::Clock::UtcOffsetSeconds();
    if (installId.IsSet()) context["installId"] = installId.Get();
    for (auto& [key, value] : contexts)
        if (std::string text = value(); !text.empty()) context[key] = std::move(text);

    for (auto& [key, endpoints, value] : metaData)
        if (std::ranges::any_of(endpoints, [&](auto& one) { return MatchesEndpoint(request.endpoint, one); }))
            body[key] = value(request.endpoint);
    return body;
}

Routine<ReplyStatus> CloudRequestRunner::Attempt(CloudRequest& request) {
    auto exchange = std::make_shared<Exchange>();
    exchange->endpoint = request.endpoint;
    exchange->read = request.read;
    exchange->body = MakeBody(request);
    exchange->nonce = state.NonceValue;
    exchange->gameSecret = setup.sharedGameSecret;
    exchange->isSigned = request.auth != Auth::None;
    const bool isByDevice = request.auth == Auth::Device || request.auth == Auth::DeviceRegistration;
    if (exchange->isSigned) exchange->signersSecret = authentications.at(request.auth)().value_or("");
    if (isByDevice && !deviceSecret.empty()) exchange->signersSecret = deviceSecret;

    OnRequestStarted.Raise(request.endpoint, exchange->body);
    co_await Transfer(request.priority, exchange);
    ReplyStatus& status = exchange->status;
    // It is not the player who was refused.
    if (status.code == ReturnCode::AuthenticationFailed && isByDevice && !deviceSecret.empty())
        status.code = ReturnCode::InvalidDeviceInContext;
    if (!installId.IsSet()) {
        if (std::string id = exchange->web->Header(installIdHeader); !id.empty()) installId.Set(id);
    }
    OnHeadersReceived.Raise(status, request.endpoint);
    const std::string_view code = TypeOf<ReturnCode>.NameOf(static_cast<int>(status.code));
    if (status.WasSuccessful())
        Log::Info(category, "Request '{}' completed with success, response return code: '{}'", request.endpoint, code);
    else
        Log::Info(category, "Request '{}' completed with failure, response return code: '{}', error: '{}'",
                  request.endpoint, code, status.errorInfo);
    if (status.code == ReturnCode::AuthenticationFailedInvalidNonce || status.code == ReturnCode::ProfileMissing) {
        Log::Info(category, "{} - {}", request.endpoint, GetErrorMessage(status));
    } else if (!status.WasSuccessful()) {
        // Never the answer itself: it may hold what signs the next request.
        Log::Error(category, "{} - {}", request.endpoint, GetErrorMessage(status));
    }
    TakeAnswer(exchange->answer, request.endpoint);
    co_return status;
}

Routine<> CloudRequestRunner::Transfer(Priority priority, std::shared_ptr<Exchange> exchange) {
    auto writing = Background::Run([exchange] { exchange->Write(); });
    while (!writing->IsDone()) co_await Frame{};
    writing->Check();

    auto& web = exchange->web = WebRequest::Post(setup.cloudUrl + exchange->endpoint, std::move(exchange->text));
    web->headers = {{"Content-Type", "application/json"}};
    if (exchange->isSigned) web->headers.emplace_back(signatureHeader, exchange->signature);
    web->mostBytes = mostBytesOfAnswer;
    double left = priority == Priority::Interactive ? setup.interactiveRequestTimeoutInSeconds
                                                    : setup.defaultRequestTimeoutInSeconds;
    web->Send();
    for (; !web->IsDone() && left > 0; left -= Clock::UnscaledFrameTime()) co_await Frame{};
    if (!web->IsDone()) {
        exchange->status = {ReturnCode::ClientConnectionError, "Client timeout. Request timed out..."};
    } else if (!web->Error().empty()) {
        exchange->status = {ReturnCode::ClientConnectionError, web->Error()};
    } else {
        auto reading = Background::Run([exchange] { exchange->Read(); });
        while (!reading->IsDone()) co_await Frame{};
        reading->Check();
    }
}

// ---- What every answer brings ----

void CloudRequestRunner::TakeAnswer(const Json& answer, const std::string& endpoint) {
    const Json& nonce = answer["nonce"];
    const bool hasNonce = !nonce["session"].Text().empty() && !nonce["value"].Text().empty();
    if (hasNonce) {
        state.NonceSession = nonce["session"].Text();
        state.NonceValue = nonce["value"].Text();
    }
    const int time = static_cast<int>(answer["time"].Int());
    if (time) {
        state.ServerTime = time;
        state.ServerTimeReceived = static_cast<int>(Clock::UtcMilliseconds() / 1000);
    }
    const std::string& secret = answer["deviceSecret"].Text();
    if (!secret.empty())
        state.SealedFormerSecret =
            std::exchange(state.SealedDeviceSecret, engine::Phone::Get().Seal(deviceSecret = secret));
    if (hasNonce || time) stored.Save(state);
    if (!secret.empty()) storage.Flush();  // once it has signed with this, nothing else will do
    RaiseEvents(answer, endpoint);
}

}  // namespace backend
