#include "game/backend/DeviceRegistration.h"

#include "engine/base/Digest.h"
#include "game/backend/Backend.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace backend {

using engine::DateTime;
using platform::SystemInfo;

constexpr int refreshDays = 30;

DeviceRegistrator::DeviceRegistrator(Backend& backend, ILocalStorage& storage, platform::InstallId& installId,
                                     IPushNotification* push)
    : backend(backend),
      installId(installId),
      push(push),
      stored(storage, "DeviceSynchronization", "CloudDeviceStorage"),
      state(stored.Load()) {
    backend.AddAuthentication(Auth::Device, [this]() -> std::optional<std::string> {
        if (!HasValidDevice()) return std::nullopt;
        return this->backend.deviceUid;
    });
    backend.AddAuthentication(Auth::DeviceRegistration, [this] { return this->backend.deviceUid; });
}

LocalDeviceInfoDTO DeviceRegistrator::BuildDeviceInfo() const {
    LocalDeviceInfoDTO device{
        .Uid = backend.deviceUid,
        .Type = SystemInfo::GetDeviceType(),
        .Store = SystemInfo::GetStore(),
        .SystemLanguage = SystemInfo::GetSystemLanguage(),
        .SystemTimezone = SystemInfo::GetTimeZoneId(),
    };
    if (push) {
        device.PushEnabled = push->IsPushNotificationsEnabled();
        device.PushPlayerId = push->GetPlayerId();
        device.PushNotificationToken = push->GetToken();
    }
    return device;
}

std::string DeviceRegistrator::BuildHash(const LocalDeviceInfoDTO& device) {
    constexpr char version = '2';
    return engine::ToHex(engine::Sha1(device.Uid + device.Type + device.Store + device.SystemLanguage +
                                      device.SystemTimezone + TrueOrFalse(device.PushEnabled) +
                                      device.PushPlayerId.value_or("") + device.PushNotificationToken.value_or("") +
                                      version));
}

bool DeviceRegistrator::ShouldRegister() const {
    if (!installId.IsSet() || !state.Device || state.Device->PlayerId.empty()) return true;
    if (DateTime::UtcNow() >= state.RefreshedAt.AddDays(refreshDays)) return true;
    return state.DeviceHash != BuildHash(BuildDeviceInfo());
}

Routine<> DeviceRegistrator::CreateOrUpdateDevice() {
    if (isUnderWay) {
        while (isUnderWay) co_await Frame{};
        co_return;
    }
    if (!ShouldRegister()) co_return;
    isUnderWay = true;
    OnExit ended{[this] { isUnderWay = false; }};
    LocalDeviceInfoDTO info = BuildDeviceInfo();
    auto reply = co_await backend.Call(::backend::CreateOrUpdateDevice, {info});
    if (backend.deviceUid != info.Uid) {  // the service has taken it for somebody else's, and it has become a new one
        info = BuildDeviceInfo();
        reply = co_await backend.Call(::backend::CreateOrUpdateDevice, {info});
    }
    if (!reply.WasSuccessful()) co_return;
    const CloudDeviceDTO& device = reply.result.Device;
    state = {CloudDevice{device.Id, device.PlayerId, device.PushEnabled, device.CountryCode}, BuildHash(info),
             DateTime::UtcNow()};
    stored.Save(state);
}

void DeviceRegistrator::ResetDevice() {
    state.Device.reset();
    state.DeviceHash.reset();
    stored.Save(state);
}

}  // namespace backend
