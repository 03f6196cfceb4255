#include "game/features/account/consent/PersonalData.h"

#include "game/accounts/Profile.h"
#include "game/analytics/Analytics.h"
#include "game/foundation/Texts.h"
#include "game/platform/SystemInfo.h"

namespace features::consent {

using platform::SystemInfo;

// Another order or version would make every phone tell it once more.
static std::string DigestOf(const PersonalDataEvent& data) {
    constexpr auto version = "v1";
    std::string all;
    for (auto* text :
         {&data.ExternalId, &data.Email, &data.ProfileName, &data.FirstName, &data.LastName, &data.DisplayName,
          &data.ProfileCountry, &data.AccountType, &data.PlayerId, &data.AdvertisingId, &data.AdvertisingIdType})
        all += text->value_or("");
    all += data.DeviceId;
    for (auto* text : {&data.IdentifierForVendor, &data.AppSetId, &data.AndroidId}) all += text->value_or("");
    return CreateMd5(all + version);
}

PersonalDataEvent PersonalData::Collect() const {
    const auto known = [](const std::string& text) { return text.empty() ? std::nullopt : std::optional(text); };
    const auto& profile = needs.account.Profiles().GetLocalProfile();
    const auto user = needs.account.GetExternalUser().value_or(accounts::ExternalUser{});
    const auto* device = needs.account.GetCloudDevice();
    return {.ProfileName = known(profile.Name),
            .FirstName = known(user.FirstName),
            .LastName = known(user.LastName),
            .DisplayName = known(user.DisplayName),
            .Email = known(user.Email),
            .ProfileCountry = known(profile.Country),
            .AdvertisingId = known(SystemInfo::GetAdvertisingId()),
            .AdvertisingIdType = known(SystemInfo::GetAdvertisingIdType()),
            .ExternalId = known(user.Id),
            .AccountType = known(user.AccountType),
            .PlayerId = known(device ? device->PlayerId : ""),
            .DeviceId = SystemInfo::GetDeviceId(),
            .IdentifierForVendor = known(SystemInfo::GetIfv()),
            .AppSetId = known(SystemInfo::GetAppSetId()),
            .AndroidId = known(SystemInfo::GetAndroidId())};
}

void PersonalData::Update() const {
    const PersonalDataEvent now = Collect();
    const std::string current = DigestOf(now);
    if (current == digest->Load()) return;
    digest->Save(current);
    needs.analytics.LogEvent(now);
}

}  // namespace features::consent
