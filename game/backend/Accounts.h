#pragma once

// What the service knows a player by: the device he plays on, the user that he logs in as to play on several, and the
// profile that other players see.

#include "game/backend/Endpoint.h"

namespace backend {

// ---- Devices ----

struct LocalDeviceInfoDTO {
    KEY("uid") std::string Uid;
    KEY("type") std::string Type;
    KEY("store") std::string Store;
    KEY("systemLanguage") std::string SystemLanguage;  // "English"
    KEY("systemTimezone") std::string SystemTimezone;
    KEY("pushEnabled") bool PushEnabled = false;
    KEY("gameThriveId") std::optional<std::string> PushPlayerId;
    KEY("pushNotificationToken") std::optional<std::string> PushNotificationToken;
};
struct CloudDeviceDTO {
    KEY("_id") std::string Id;
    KEY("installId") std::string InstallId;
    KEY("playerId") std::string PlayerId;
    KEY("pushEnabled") bool PushEnabled = false;
    KEY("countryCode") std::string CountryCode;
};
struct CreateOrUpdateDeviceParameters {
    KEY("device") LocalDeviceInfoDTO Device;
};
struct CreateOrUpdateDeviceResult {
    KEY("device") CloudDeviceDTO Device;
};
inline constexpr Endpoint<CreateOrUpdateDeviceParameters, CreateOrUpdateDeviceResult> CreateOrUpdateDevice{
    "/devices/v1/create-or-update", Auth::DeviceRegistration};

// ---- Users ----

// The account elsewhere that a user logs in with.
struct UserInformationDTO {
    KEY("accessToken") std::string AccessToken;
    KEY("externalId") std::string ExternalId;
    KEY("migrateFromExternalId") std::optional<std::string> MigrateFromExternalId;  // whose user this login takes over
    KEY("friendIds") std::vector<std::string> FriendIds;
    KEY("displayName") std::string DisplayName;
    KEY("pushEnabled") std::optional<bool> PushEnabled;
    KEY("accountType") std::string AccountType;
};
struct BasicCloudUserDTO {
    KEY("externalId") std::string ExternalId;
    KEY("_id") std::string Id;
    KEY("displayName") std::string DisplayName;
    KEY("accountType") std::string AccountType;
};
struct CloudUserDTO : BasicCloudUserDTO {
    KEY("authSecret") std::string AuthSecret;  // signs what the user asks; never log it
    KEY("pushEnabled") bool PushEnabled = false;
};
struct CreateOrUpdateUserParameters {
    KEY("user") UserInformationDTO User;
    KEY("logoutOtherDevices") std::optional<bool> LogoutOtherDevices;
};
struct CreateOrUpdateUserResult {
    KEY("user") CloudUserDTO User;
};
struct UserDeleteParameters {
    KEY("userId") std::string UserId;
};
inline constexpr Endpoint<CreateOrUpdateUserParameters, CreateOrUpdateUserResult> CreateOrUpdateUser{
    "/users/v4/create-or-update"};
inline constexpr Endpoint<> LogoutFromDeviceUser{"/users/v1/logout-from-device", Auth::User};
inline constexpr Endpoint<UserDeleteParameters> UserDelete{"/users/v2/delete"};

// ---- Profiles ----

struct AvatarDTO {
    KEY("type") std::string Type;
    KEY("value") std::string Value;
    KEY("features") Json Features;
};
struct ProfileDTO {
    KEY("_id") std::string Id;
    KEY("userName") std::string UserName;
    KEY("country") std::string Country;
    KEY("publicData") Json PublicData;
    KEY("userId") std::optional<std::string> UserId;
    KEY("deviceId") std::string DeviceId;
    KEY("avatar") std::optional<AvatarDTO> Avatar;
    KEY("lastActiveAt") std::string LastActiveAt;
};
struct CreateOrUpdateProfileParameters {
    KEY("userName") std::string UserName;
    KEY("avatar") std::optional<AvatarDTO> Avatar;
    KEY("publicData") Json PublicData;
};
struct ProfileResult {
    KEY("profile") std::optional<ProfileDTO> Profile;
};
inline constexpr Endpoint<NullParameters, ProfileResult> GetProfile{"/profile/v1/get"};
inline constexpr Endpoint<CreateOrUpdateProfileParameters, ProfileResult> CreateProfile{"/profile/v1/create"};
inline constexpr Endpoint<CreateOrUpdateProfileParameters, ProfileResult> UpdateProfile{"/profile/v1/update"};

// What other players have sent to a profile.
struct InboxGetResultSender {
    KEY("avatar") std::optional<AvatarDTO> Avatar;
    KEY("userName") std::string UserName;
};
struct InboxGetResultProfileInbox {
    KEY("_id") std::string Id;
    KEY("type") std::string Type;
    KEY("sender") std::optional<InboxGetResultSender> Sender;
};
struct InboxGetResult {
    KEY("profileInbox") std::vector<InboxGetResultProfileInbox> ProfileInbox;
};
struct InboxUseItemParameters {
    KEY("inboxItemId") std::string InboxItemId;
};
inline constexpr Endpoint<NullParameters, InboxGetResult> GetProfileInbox{"/profile/v1/inbox/get"};
inline constexpr Endpoint<InboxUseItemParameters> UseProfileInboxItem{"/profile/v1/inbox/useItem"};

// ---- Progress of a user, kept for all his devices ----

struct UserSettingsDTO {
    KEY("_id") std::optional<std::string> Id;
    KEY("privateSettings") Json PrivateSettings;
    KEY("publicSettings") Json PublicSettings;  // other players may read these
    KEY("userId") std::optional<std::string> UserId;
    KEY("version") int Version = 0;
};
struct UserSettingsParameters {
    KEY("userSettings") UserSettingsDTO UserSettings;
};
struct UserSettingsResult {
    KEY("userSettings") std::optional<UserSettingsDTO> UserSettings;
    // With NotLatestVersion: this very patch came before, and is part of the copy.
    KEY("wasTaken") bool WasTaken = false;
    KEY("minCompatibleVersion") std::optional<std::string> MinCompatibleVersion;  // with ReturnCode::Incompatible
};
// What has changed since a version, by path: "privateSettings.inventory.Coin". To an older version than the latest the
// service answers NotLatestVersion with its own copy, and takes nothing.
struct UserSettingsPatchParameters {
    KEY("version") int Version = 0;
    KEY("set") Json Set;
    KEY("unset") Json Unset;   // paths, each with true
    KEY("id") std::string Id;  // tells it apart from another device's that says the same
};
inline constexpr Endpoint<NullParameters, UserSettingsResult> UserSettingsGet{"/game/v1/user-settings/get", Auth::User};
inline constexpr Endpoint<UserSettingsParameters, UserSettingsResult> UserSettingsCreate{
    "/game/v1/user-settings/create", Auth::User};
inline constexpr Endpoint<UserSettingsPatchParameters, UserSettingsResult> UserSettingsPatch{
    "/game/v2/user-settings/patch", Auth::User};

}  // namespace backend
