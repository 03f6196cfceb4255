#include "game/analytics/UnregisteredDevice.h"

#include "game/analytics/Analytics.h"
#include "game/analytics/Definitions.h"
#include "game/foundation/JsonSerializer.h"
#include "game/foundation/Texts.h"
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

void UnregisteredDevice::Begin(int64_t id, double now) {
    const bool isOld = session.Id == 0 && !session.OldId.empty();
    const GameStartedUnregisteredDevice event{
        .DeviceId = SystemInfo::GetDeviceId(),
        .LastSessionId = isOld ? static_cast<int64_t>(Fingerprint64(session.OldId)) : session.Id,
        .LastSessionDuration = session.Duration,
        .LastSessionTotalEvents = session.SummedCount};
    session = {.Id = id, .Starts = std::move(session.Starts)};
    since = now;
    const std::string name = "gameStartedUnregisteredDevice";
    Count(name, now);

    Json record = Definitions().at(name).Record(ParametersOf(TypeOf<GameStartedUnregisteredDevice>, &event), now);
    record["sessionId"] = id;
    record["userId"] = event.DeviceId;
    record["platform"] = SystemInfo::IsKindleFire() ? "FIREOS" : "ANDROID";
    record["versionName"] = SystemInfo::GetVersionName();
    record["versionCode"] = std::to_string(SystemInfo::GetVersionCode());
    constexpr size_t most = 50;  // of a phone that never has a line
    session.Starts.push_back(record.Write());
    if (session.Starts.size() > most) session.Starts.erase(session.Starts.begin());
}

void UnregisteredDevice::Told(size_t count) {
    session.Starts.erase(session.Starts.begin(),
                         session.Starts.begin() + static_cast<ptrdiff_t>(std::min(count, session.Starts.size())));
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
