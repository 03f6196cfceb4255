#include "game/analytics/UnregisteredDevice.h"

#include "engine/base/Files.h"
#include "game/analytics/Analytics.h"
#include "game/analytics/Definitions.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace analytics {

using platform::SystemInfo;

int64_t SessionIdOf(std::string_view guid) { return static_cast<int64_t>(Fingerprint64(engine::ToLower(guid))); }

UnregisteredDevice::UnregisteredDevice(ILocalStorage& storage)
    : stored(storage.Signed("corvane-analytics", "unregistered-device-session")) {
    try {
        session = JsonSerializer::Decode<Session>(stored->Load()).value_or(Session());
    } catch (const JsonException&) {  // then nothing is known of it
    }
}

Json UnregisteredDevice::Begin(int64_t id, double now) {
    const bool isOld = session.Id == 0 && !session.OldId.empty();
    const GameStartedUnregisteredDevice event{.DeviceId = SystemInfo::GetDeviceId(),
                                              .LastSessionId = isOld ? SessionIdOf(session.OldId) : session.Id,
                                              .LastSessionDuration = session.Duration,
                                              .LastSessionTotalEvents = session.SummedCount,
                                              .userId = SystemInfo::GetDeviceId(),
                                              .platform = SystemInfo::IsKindleFire() ? "FIREOS" : "ANDROID",
                                              .versionName = SystemInfo::GetVersionName(),
                                              .versionCode = std::to_string(SystemInfo::GetVersionCode())};
    session = {.Id = id, .Starts = std::move(session.Starts), .StagingStarts = std::move(session.StagingStarts)};
    since = now;
    return ParametersOf(TypeOf<GameStartedUnregisteredDevice>, &event);
}

Json UnregisteredDevice::AddStart(const LoggedEvent& start, bool isForStaging) {
    Count(start.Name, start.Time);
    Json record = Definitions().at(start.Name).Record(start.Parameters, start.Time);
    record["sessionId"] = session.Id;
    const auto add = [text = record.Write()](std::vector<std::string>& starts) {
        constexpr size_t most = 50;  // of a phone that never has a line
        starts.push_back(text);
        if (starts.size() > most) starts.erase(starts.begin());
    };
    add(session.Starts);
    if (isForStaging) add(session.StagingStarts);
    return record;
}

void UnregisteredDevice::Told(To to, const std::string& start) {
    std::erase(to == To::Staging ? session.StagingStarts : session.Starts, start);
    isChanged = true;
}

void UnregisteredDevice::Count(const std::string& event, double now) {
    ++session.Events[event];
    ++session.SummedCount;
    session.Duration = now - since;
    isChanged = true;
}

void UnregisteredDevice::Keep() {
    if (std::exchange(isChanged, false)) stored->Save(JsonSerializer::Encode(session));
}

}  // namespace analytics
