#include "game/accounts/Profile.h"

#include "engine/assets/Resources.h"
#include "engine/base/Random.h"
#include "game/analytics/Analytics.h"
#include "game/backend/Backend.h"
#include "game/foundation/JsonDifference.h"
#include "game/foundation/Logging.h"

namespace accounts {

using backend::ReturnCode;
using engine::Type;

static const Category category = "ProfileSynchronization";

// ---- Profiles ----

ProfileData ProfileData::From(const backend::ProfileDTO& profile) {
    ProfileData data{.Id = profile.Id,
                     .Name = profile.UserName,
                     .Country = profile.Country,
                     .UserId = profile.UserId.value_or(""),
                     .DeviceId = profile.DeviceId,
                     .LastActiveAt = profile.LastActiveAt};
    if (profile.Avatar) data.Avatar = {profile.Avatar->Value, profile.Avatar->Type, profile.Avatar->Features};
    if (!data.Avatar.Features.IsObject()) data.Avatar.Features = Json::Object{};
    if (profile.PublicData.IsObject()) data.PublicData = profile.PublicData;
    return data;
}

std::string ProfileData::ToString() const {
    return Id.empty() || Name.empty() ? "Invalid profile" : fmt::format("'{} (ID: {})'", Name, Id);
}

static const Type* PublicClassOf(const Type& type) {
    if (type.Find("PublicData")) return &type;
    for (auto* base : type.Bases())
        if (base->Find("PublicData")) return base;
    return nullptr;
}

std::string ProfileData::PublicDataKey(const Type& type) {
    const Type* shown = PublicClassOf(type);
    if (!shown) Log::Error(category, "Class '{}' is missing 'PublicData' attribute!", type.Name());
    return shown ? std::string(shown->Find("PublicData")->Text()) : "";
}

// ---- The player's own ----

ProfileAccess::ProfileAccess(backend::Backend& backend, ILocalStorage& storage, cloud::CloudSynchronizer& synchronizer,
                             persistence::UserSettings& settings, analytics::IAnalytics& analytics)
    : backend(backend),
      settings(settings),
      analytics(analytics),
      stored(storage, "ProfileSynchronization", "localProfileStorage"),
      local(stored.Load()) {
    auto synchronize = [](this auto, ProfileAccess& self) -> Routine<cloud::CloudDelivery> {
        if (!self.HasValidLocalProfile()) {
            if (!self.settings.CloudCopy()) co_return nullptr;
            // He may have one from his other phone. The start does not wait for it.
            co_return [&self] { self.renewing.Start(self.Renew()); };
        }
        self.cloud.reset();  // he may have another name since, from his other phone
        co_await self.Refresh();
        co_return [&self] { self.Apply(); };
    };
    synchronizer.Register({.name = "ProfileSynchronizer", .auth = backend::Auth::Device, .synchronize = [=, this] {
                               return synchronize(*this);
                           }});
    // The service has gone back to a time before he came. Else all that needs a profile would fail until the next start.
    missed = On(backend.OnHeadersReceived, [this](const backend::ReplyStatus& status, const std::string&) {
        if (status.code != ReturnCode::ProfileMissing || !cloud || !cloud->IsValid()) return;
        cloud.reset();
        renewing.Start(Renew());
    });
    // What he has done on another phone comes to this one after his profile.
    merged = On(settings.SettingsMerged, [this] {
        if (local.IsValid()) renewing.Start(Renew());
    });
}

Routine<> ProfileAccess::Renew() {
    co_await Frame{};
    co_await Synchronize();
}

Json ProfileAccess::CreatePublicData() const {
    Json all = Json::Object{};
    for (auto* type : Type::Marked("Record"))
        if (const Type* shown = PublicClassOf(*type))
            all[shown->Find("PublicData")->Text()] =
                JsonSerializer::EncodeValue(*shown, type->Cast(const_cast<void*>(settings.GetSettings(*type)), *shown));
    return all;
}

// He has logged in where somebody else's progress is.
bool ProfileAccess::IsAnothersPhone() const {
    const auto& progress = settings.CloudCopy();
    return progress && !cloud->UserId.empty() && progress->UserId != cloud->UserId;
}

Routine<> ProfileAccess::Refresh() {
    if (!cloud || !cloud->IsValid()) {
        const int before = playersBefore;
        auto reply = co_await backend.Call(backend::GetProfile, {}, backend::Priority::Interactive);
        if (playersBefore != before) co_return;
        const bool isMissing = reply.code == ReturnCode::ProfileMissing ||
                               (reply.WasSuccessful() && (!reply.result.Profile || reply.result.Profile->Id.empty()));
        if (isMissing) {
            cloud = Profile{};
        } else if (reply.WasSuccessful()) {
            cloud = Profile::From(*reply.result.Profile);
        }
    }
    if (!cloud) co_return;  // without an answer nobody knows whether there is one
    if (!cloud->IsValid()) {
        if (local.IsValid()) co_await Run(backend::CreateProfile, local.Name, local.Avatar);
    } else if (!IsAnothersPhone() && HashtableDifference::AnyDifference(cloud->PublicData, CreatePublicData())) {
        co_await Run(backend::UpdateProfile, "", std::nullopt);
    }
}

void ProfileAccess::Apply() {
    if (cloud && cloud->IsValid()) local = *cloud;
    if (!local.IsValid()) return;
    local.PublicData = CreatePublicData();
    stored.Save(local);
}

Routine<> ProfileAccess::Synchronize() {
    co_await Refresh();
    Apply();
    ProfileSynchronized.Raise();
}

// An empty name, or no avatar, leaves what there is.
Routine<bool> ProfileAccess::Run(Command command, std::string name, std::optional<Avatar> avatar) {
    backend::CreateOrUpdateProfileParameters profile{.UserName = name, .PublicData = CreatePublicData()};
    if (avatar) profile.Avatar = backend::AvatarDTO{avatar->Type, avatar->Id, avatar->Features};
    Json wanted = JsonSerializer::ToJson(profile);
    if (name.empty()) wanted.Erase("userName");
    const int before = playersBefore;
    auto reply = co_await backend.Call<backend::ProfileResult>(command.path, command.auth, std::move(wanted),
                                                               backend::Priority::Interactive);
    if (playersBefore != before) co_return false;
    if (!reply.WasSuccessful() || !reply.result.Profile || reply.result.Profile->Id.empty()) {
        Log::Warning(category, "The profile can't be saved: {}", reply.errorInfo);
        co_return false;
    }
    cloud = Profile::From(*reply.result.Profile);
    Apply();
    const ProfileEventBase about{.ProfileId = local.Id, .ProfileAvatarType = local.Avatar.Type};
    if (command.path == backend::CreateProfile.path) {
        analytics.LogEvent(ProfileCreatedEvent{about});
    } else {
        analytics.LogEvent(ProfileEditedEvent{about});
        ProfileUpdated.Raise();
    }
    co_return true;
}

Routine<bool> ProfileAccess::SetProfileInformation(std::string name, Avatar avatar) {
    return Run(local.IsValid() ? backend::UpdateProfile : backend::CreateProfile, std::move(name), std::move(avatar));
}

Routine<bool> ProfileAccess::EnsureProfileExists() {
    if (local.IsValid()) co_return true;
    co_await Synchronize();
    if (local.IsValid()) co_return true;
    if (!cloud) co_return false;  // it may well exist
    co_return co_await CreateDefault();
}

Routine<bool> ProfileAccess::CreateDefault() {
    const auto defaults = engine::Resources::Load<DefaultProfileData>("DefaultProfileData");
    if (!defaults || defaults->defaultProfileNames.empty() || defaults->defaultProfileAvatarIds.empty())
        throw std::runtime_error("DefaultProfileData needs at least one name and one avatar");
    auto any = [](const std::vector<std::string>& texts) {
        return texts[engine::GlobalRandom::Int(0, static_cast<int>(texts.size()))];
    };
    return Run(backend::CreateProfile, any(defaults->defaultProfileNames),
               Avatar{.Id = any(defaults->defaultProfileAvatarIds), .Type = defaults->defaultProfileAvatarType});
}

void ProfileAccess::ClearCache() {
    ++playersBefore;
    local = {};
    stored.Save(local);
    cloud.reset();
}

}  // namespace accounts
