#include "game/backend/Backend.h"

#include "engine/base/Collections.h"
#include "game/foundation/FeatureGuard.h"
#include "game/platform/SystemInfo.h"

namespace backend {

const char* NameOf(Auth mode) {
    constexpr const char* names[] = {"None", "DeviceRegistration", "Device", "User"};
    return names[static_cast<int>(mode)];
}

Backend::Backend() : deviceUid(platform::SystemInfo::GetDeviceId()) {}

void Backend::AddContext(std::string key, std::function<std::string()> value) {
    if (Contains(contexts, key, &Context::key))
        throw std::logic_error(fmt::format("The context has a value for {} already!", key));
    contexts.push_back({std::move(key), std::move(value)});
}

void Backend::AddMetaData(std::string key, std::vector<std::string> endpoints,
                          std::function<Json(const std::string&)> value) {
    metaData.push_back({std::move(key), std::move(endpoints), std::move(value)});
}

void Backend::AddAuthentication(Auth mode, std::function<std::optional<std::string>()> secret) {
    if (!authentications.emplace(mode, std::move(secret)).second)
        throw std::logic_error(fmt::format("Authentication provider for {} is already registered!", NameOf(mode)));
}

bool Backend::IsAvailable(Auth mode) const {
    if (mode == Auth::None) return true;
    const auto secret = authentications.find(mode);
    if (secret == authentications.end())
        throw std::logic_error(fmt::format("No authentication provider for {} is registered!", NameOf(mode)));
    return secret->second().has_value();
}

void Backend::RaiseEvents(const Json& answer, const std::string& endpoint) const {
    if (!answer["metaData"].Entries().empty()) MetaDataReceived.Raise(answer["metaData"], endpoint);
    const int time = static_cast<int>(answer["time"].Int());
    if (time == 0) return;
    if (answer["isTimeShifted"].Bool()) TimeShiftedUpdated.Raise(time);
    ServerTimeUpdated.Raise(time);
}

ReplyStatus ReadStatus(const Json& answer) {
    if (!answer.IsObject())
        return {ReturnCode::UnexpectedError, "No response data available - errorInfo not available"};
    const Json& given = answer["returnCode"];  // the number, or its name
    const int64_t code = given.IsText() ? TypeOf<ReturnCode>.ValueOf(given.Text()).value_or(-1) : given.Int();
    const bool isKnown =
        (code >= -15 && code <= 1) || (code >= -21 && code <= -18) || code == -404 || code == -1000 || code == -10000;
    const ReturnCode known = isKnown    ? static_cast<ReturnCode>(code)
                             : code < 0 ? ReturnCode::UnexpectedError
                                        : ReturnCode::NoError;
    return {known, answer["errorInfo"].Text()};
}

bool MatchesEndpoint(std::string_view endpoint, std::string_view pattern) {
    auto part = [](std::string_view& text) {
        const size_t end = std::min(text.find('/'), text.size());
        const std::string_view first = text.substr(0, end);
        text = end < text.size() ? text.substr(end + 1) : std::string_view();
        return first;
    };
    if (std::ranges::count(endpoint, '/') != std::ranges::count(pattern, '/')) return false;
    while (!pattern.empty() || !endpoint.empty()) {
        const std::string_view wanted = part(pattern), given = part(endpoint);
        if (wanted != "*" && wanted != given) return false;
    }
    return true;
}

void TargetingParameters::RegisterTargetingParametersProvider(std::function<Json()> provider) {
    providers.push_back(Guarded(std::move(provider)));
}

Json TargetingParameters::GetTargetingParameters() const {
    Json all = Json::Object{};
    for (auto& provider : providers) {
        for (auto& [key, value] : provider().Entries()) {
            if (all.Has(key)) throw std::invalid_argument("Key duplication when adding: " + key);
            all[key] = value;
        }
    }
    return all;
}

}  // namespace backend
