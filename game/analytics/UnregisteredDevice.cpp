#include "game/analytics/UnregisteredDevice.h"

#include "game/analytics/Analytics.h"
#include "game/analytics/Definitions.h"
#include "game/foundation/JsonSerializer.h"
#include "game/platform/SystemInfo.h"

namespace analytics {

using platform::SystemInfo;

UnregisteredDevice::UnregisteredDevice(ILocalStorage& storage)
    : stored(storage.Signed("corvane-analytics", "unregistered-device-session")) {
    try {
        session = JsonSerializer::Decode<Session>(stored->Load()).value_or(Session());
    } catch (const JsonException&) {  // then nothing is known of it
    }
}

std::string UnregisteredDevice::Begin(int64_t id, double now) {
    const GameStartedUnregisteredDevice event{.DeviceId = SystemInfo::GetDeviceId(),
                                              .LastSessionId = session.Id,
                                              .LastSessionDuration = session.Duration,
                                              .LastSessionTotalEvents = session.SummedCount};
    session = {.Id = id};
    since = now;
    const std::string name = "gameStartedUnregisteredDevice";
    Count(name, now);

    Json record = Definitions().at(name).Record(ParametersOf(TypeOf<GameStartedUnregisteredDevice>, &event), now);
    record["sessionId"] = id;
    record["userId"] = event.DeviceId;
    record["platform"] = SystemInfo::IsKindleFire() ? "FIREOS" : "ANDROID";
    record["versionName"] = SystemInfo::GetVersionName();
    record["versionCode"] = std::to_string(SystemInfo::GetVersionCode());
    return record.Write();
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
