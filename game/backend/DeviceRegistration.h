#pragma once

// Tells the service about this device, and keeps what the service says of it. Until that has happened once, the service
// accepts nothing else. It happens again when something of it has changed, and every 30 days.

#include "engine/base/DateTime.h"
#include "game/backend/Accounts.h"
#include "game/foundation/Routine.h"
#include "game/persistence/Saved.h"
#include "game/platform/Install.h"

namespace backend {

// Whoever brings messages to the phone while the game is closed.
class IPushNotification {
public:
    virtual ~IPushNotification() = default;
    virtual bool IsPushNotificationsEnabled() const = 0;
    virtual std::optional<std::string> GetPlayerId() const = 0;
    virtual std::optional<std::string> GetToken() const = 0;
};

struct CloudDevice {
    KEY("_id") std::string CloudId;
    KEY("playerId") std::string PlayerId;
    KEY("pushEnabled") bool PushEnabled = false;
    KEY("countryCode") std::string CountryCode;
};

class DeviceRegistrator {
public:
    DeviceRegistrator(Backend& backend, ILocalStorage& storage, platform::InstallId& installId,
                      IPushNotification* push);

    // If there is a reason to. Whoever comes while it is under way waits for the end of that.
    Routine<> CreateOrUpdateDevice();

    bool HasValidDevice() const { return state.Device.has_value(); }
    const CloudDevice* GetDevice() const { return state.Device ? &*state.Device : nullptr; }
    void ResetDevice();

    LocalDeviceInfoDTO BuildDeviceInfo() const;
    static std::string BuildHash(const LocalDeviceInfoDTO& device);

private:
    struct PersistedState {
        KEY("cloudDevice") std::optional<CloudDevice> Device;
        KEY("deviceHash") std::optional<std::string> DeviceHash;  // of what the service knows
        KEY("refreshedAt") engine::DateTime RefreshedAt;
    };
    bool ShouldRegister() const;

    Backend& backend;
    platform::InstallId& installId;
    IPushNotification* const push;
    persistence::DeviceRecord<PersistedState> stored;
    PersistedState state;
    bool isUnderWay = false;
};

}  // namespace backend
