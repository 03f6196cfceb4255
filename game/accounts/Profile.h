#pragma once

// The player as others see him: a name, a picture, and how far he has come. The service keeps it; this device has a copy
// that all screens read.
//
//     if (profiles.HasValidLocalProfile()) label.SetText(profiles.GetLocalProfile().Name);
//     const bool isSaved = co_await profiles.SetProfileInformation("Rose", avatar);
//
// A record that is marked as public data, PUBLICDATA("userProgression"), goes with the profile and is kept current.

#include "engine/base/Asset.h"
#include "game/analytics/Events.h"
#include "game/backend/Accounts.h"
#include "game/cloud/CloudSynchronizer.h"
#include "game/foundation/JsonSerializer.h"
#include "game/persistence/UserSettings.h"

namespace accounts {

struct AvatarFeatures {
    std::string Frame;
};

struct Avatar {
    KEY("_id") std::string Id;
    KEY("type") std::string Type;  // "game", or an account's with a picture of its own
    KEY("features") Json Features = Json::Object{};

    // What does not fit counts as none: it may have come from anybody's game.
    AvatarFeatures GetAvatarFeatures() const { return {.Frame = Features["frame"].Text()}; }
};

struct ProfileData {
    KEY("_id") std::string Id;  // empty: there is no profile
    KEY("name") std::string Name;
    KEY("avatar") accounts::Avatar Avatar;
    KEY("country") std::string Country;
    KEY("userId") std::string UserId;
    KEY("deviceId") std::string DeviceId;
    KEY("publicData") Json PublicData = Json::Object{};
    KEY("lastActiveAt") std::string LastActiveAt;

    bool IsValid() const { return !Id.empty(); }
    template <class T> T GetPublicData() const {
        return JsonSerializer::FromJson<T>(std::as_const(PublicData)[PublicDataKey(engine::TypeOf<T>)]);
    }
    std::string ToString() const;

    static ProfileData From(const backend::ProfileDTO& profile);
    static std::string PublicDataKey(const engine::Type& type);  // of the class or a base; empty if nobody may see it
};
using Profile = ProfileData;

struct EVENT() ProfileEventBase {
    std::string ProfileId, ProfileAvatarType;
};
struct EVENT("profileCreated", "ProfileSynchronization") ProfileCreatedEvent : ProfileEventBase {};
struct EVENT("profileEdited", "ProfileSynchronization") ProfileEditedEvent : ProfileEventBase {};

// Whom a new player is, until he says otherwise.
class ASSET() DefaultProfileData : public engine::DataAsset {
public:
    FIELD() std::string defaultProfileAvatarType = "game";
    FIELD() std::vector<std::string> defaultProfileAvatarIds;
    FIELD() std::vector<std::string> defaultProfileNames;
};

class ProfileAccess {
public:
    ProfileAccess(backend::Backend& backend, ILocalStorage& storage, cloud::CloudSynchronizer& synchronizer,
                  persistence::UserSettings& settings, analytics::IAnalytics& analytics);

    Event<> ProfileUpdated, ProfileSynchronized;

    bool HasValidLocalProfile() const { return local.IsValid(); }
    const Profile& GetLocalProfile() const { return local; }

    // All of them need the service; what fails changes nothing, and the next pass tries again.
    Routine<> Synchronize();              // what the service has comes here
    Routine<bool> EnsureProfileExists();  // with a name and a picture by chance if there is none
    Routine<bool> SetProfileInformation(std::string name, Avatar avatar);

    void ClearCachedCloudProfile() { cloud.reset(); }
    void ClearCache();

    Json CreatePublicData() const;  // of this device

private:
    using Command = backend::Endpoint<backend::CreateOrUpdateProfileParameters, backend::ProfileResult>;
    Routine<> Refresh();  // `cloud`, and the service's public data
    Routine<> Renew();    // both, once the present frame is over
    bool IsAnothersPhone() const;
    void Apply();  // what the service has to this device
    Routine<bool> Run(Command command, std::string name, std::optional<Avatar> avatar);
    Routine<bool> CreateDefault();

    backend::Backend& backend;
    persistence::UserSettings& settings;
    analytics::IAnalytics& analytics;
    const persistence::DeviceRecord<ProfileData> stored;
    Profile local;
    std::optional<Profile> cloud;  // as the service has it, perhaps none; not set: not known in this run
    int playersBefore = 0;         // in this run: an answer to one of them is nobody's any more
    Fiber renewing;
    On missed, merged;
};

}  // namespace accounts
