/*
 * Holds calls that overlap with those of the main headers, such as user settings, configuration,
 * schedule, team chat and letters, under other paths or with other members. It uses types from
 * those headers directly or derives from them, so a change to such a base changes these messages
 * too. Friends.h supplies the party invites and item requests that stand in the team chat.
 * OtherContests.h includes this header and must not be included back, or its use of MetaData would
 * be read before MetaData is declared.
 */
#pragma once

// What other versions of the game ask, in older or newer words than this one. The service has no answer.

#include "game/backend/Accounts.h"
#include "game/backend/LiveContent.h"
#include "game/backend/Support.h"
#include "game/backend/Teams.h"
#include "game/backend/spare/Friends.h"

namespace backend {

// ---- The device, its user and his profile ----

struct UnlockUserLoginParameters {
    KEY("unlockTimeoutSec") std::optional<int> UnlockTimeoutSec;
};
struct SearchProfileParameters {  // by one of the two
    // Both start empty, and the type accepts none or both, so it is the caller who has to see that
    // just one is set.
    KEY("playerId") std::optional<std::string> PlayerId;
    KEY("profileId") std::optional<std::string> ProfileId;
};
struct SearchProfileResult {
    KEY("profile") std::optional<ProfileDTO> Profile;
};
inline constexpr Endpoint<> BackupSave{"/devices/v1/backup/save"};
inline constexpr Endpoint<> UserDeleteV1{"/users/v1/delete", Auth::User};
inline constexpr Endpoint<> LogoutFromCurrentDevice{"/users/v1/logout-from-current-device", Auth::User};
inline constexpr Endpoint<> LogoutFromDeviceUserV2{"/users/v2/logout-from-device", Auth::User};
inline constexpr Endpoint<UnlockUserLoginParameters> UnlockUserLogin{"/users/v1/unlock-login", Auth::User};
inline constexpr Endpoint<CreateOrUpdateUserParameters, CreateOrUpdateUserResult> CreateOrUpdateUserV5{
    "/users/v5/create-or-update"};
inline constexpr Endpoint<SearchProfileParameters, SearchProfileResult> SearchProfile{"/profile/v1/search"};

// ---- His progress, and what his friends show of theirs ----

struct FriendUserSettingsDTO {
    KEY("_id") std::string Id;
    // GetFriendsDataResult gives users and settings as two separate lists; use this id to bring
    // them together, not the position in the list.
    KEY("userId") std::string UserId;
    KEY("publicSettings") Json PublicSettings;
    KEY("version") int Version = 0;
};
struct GetFriendsDataResult {
    KEY("friends") std::vector<CloudUserDTO> Friends;
    KEY("settings") std::vector<FriendUserSettingsDTO> Settings;
};
inline constexpr Endpoint<NullParameters, GetFriendsDataResult> GetFriendsData{"/game/v1/user-settings/get-friends",
                                                                               Auth::User};
inline constexpr Endpoint<> UserSettingsDelete{"/game/v1/user-settings/delete", Auth::User};
inline constexpr Endpoint<UserSettingsParameters, UserSettingsResult> UserSettingsUpdate{
    "/game/v1/user-settings/update", Auth::User};
inline constexpr Endpoint<UserSettingsPatchParameters, UserSettingsResult> UserSettingsPatchV3{
    "/game/v3/user-settings/patch", Auth::User};

// ---- Configuration and schedule ----

// Which tests have changed an answer. This version is told so for all calls at once (Backend::MetaDataReceived).
struct MetaDataAbTests {
    KEY("publishId") std::string PublishId;
    KEY("testId") std::string TestId;
    KEY("groupId") std::string GroupId;
    KEY("resource") std::string Resource;  // what has changed
};
struct MetaData {
    // Having no tests can take two forms: this list is empty, or the optional MetaData of an
    // answer is not there at all. Handle both alike.
    KEY("abTests") std::vector<MetaDataAbTests> AbTests;
};

struct ConfigurationGetResult {
    KEY("configuration") Json Configuration;
    // The type is written with its namespace because the member has the same name. Unqualified,
    // MetaData would mean the type at first and the member afterwards within one class, which the
    // language does not allow.
    KEY("metaData") std::optional<backend::MetaData> MetaData;
};
struct FeaturesGetParameters {
    KEY("acceptedVersions") std::map<std::string, int> AcceptedVersions;
    KEY("targetingParameters") Json TargetingParameters;
    KEY("running") std::vector<std::string> Running;
};
struct FeaturesGetResult {
    // The four lists hold the same type, so the list a feature stands in is part of what the
    // answer says. Joining them into one loses the grouping.
    KEY("upcoming") std::vector<FeatureDTO> Upcoming;
    KEY("available") std::vector<FeatureDTO> Available;
    KEY("unavailable") std::vector<FeatureDTO> Unavailable;
    KEY("unsupported") std::vector<FeatureDTO> Unsupported;
    KEY("metaData") std::optional<backend::MetaData> MetaData;
};
inline constexpr Endpoint<ConfigurationGetParameters, ConfigurationGetResult> ConfigurationGetV3{
    "/game/v3/configuration/get"};
inline constexpr Endpoint<FeaturesGetParameters, FeaturesGetResult> FeaturesGetV1{"/game/v1/features/get"};
inline constexpr Endpoint<FeaturesGetParameters, FeaturesGetResult> ScheduledFeaturesGet{
    "/game/v3/scheduled-features/get"};

// ---- Teams: boosters by number, and what else may stand in their chat ----

struct BoostersRequestDTO {
    KEY("_id") std::string Id;
    KEY("profile") std::optional<ProfileDTO> Profile;
    KEY("amount") int Amount = 0;
    // Holds ReceivedItemsDTO, whereas InventoryItemDTO has DonorDTO under the same key
    // receivedItems, so a request in the chat and the answer to a claim need separate reading.
    KEY("receivedItems") std::vector<ReceivedItemsDTO> ReceivedItems;
    KEY("createdAt") std::string CreatedAt;
};
struct RequestBoostersInTeamParameters {
    KEY("amount") std::optional<int> Amount;
    KEY("cooldown") std::optional<int> Cooldown;
};
// Sending takes the inherited members plus Type, and claiming takes the base alone, so a change to
// BoostersRequestParameters reaches both calls.
struct SendBoosterInTeamParameters : BoostersRequestParameters {
    KEY("type") std::string Type;
};
struct DonorDTO {
    KEY("sender") std::optional<ProfileDTO> Sender;
    KEY("sendDate") std::string SendDate;
    KEY("type") std::string Type;
};
struct InventoryItemDTO {
    KEY("_id") std::string Id;
    KEY("amount") int Amount = 0;
    KEY("receivedItems") std::vector<DonorDTO> ReceivedItems;
};
struct ClaimBoostersInTeamResult {
    KEY("inventoryItemRequest") std::optional<InventoryItemDTO> InventoryItemRequest;
};
inline constexpr Endpoint<RequestBoostersInTeamParameters, RequestBoostersInTeamResult> RequestBoostersInTeam{
    "/team/v1/helps/request"};
inline constexpr Endpoint<SendBoosterInTeamParameters> SendBoosterInTeam{"/team/v1/helps/send"};
inline constexpr Endpoint<BoostersRequestParameters, ClaimBoostersInTeamResult> ClaimBoostersInTeam{
    "/team/v1/helps/claim"};

// Adds three lists to GetTeamChatResult, so code written for the plain chat can take it by
// reference. Copying it into the base type drops the three lists.
struct GetWholeTeamChatResult : GetTeamChatResult {
    KEY("helpRequests") std::vector<BoostersRequestDTO> HelpRequests;
    KEY("partyInvites") std::vector<TeamPartyInvite> PartyInvites;
    KEY("itemRequests") std::vector<ItemRequestWithProfile> ItemRequests;
};
struct TeamChatGetNewRequestsParameters {
    KEY("fromTimestamp") std::string FromTimestamp;
};
struct TeamChatGetNewRequestsResult {
    KEY("lifeRequests") int LifeRequests = 0;
    KEY("levelHelpRequests") int LevelHelpRequests = 0;
    KEY("inventoryItemsRequests") int InventoryItemsRequests = 0;
};
struct ChatInvitePartyCreateParameters {
    KEY("featureId") std::string FeatureId;
};
inline constexpr Endpoint<GetTeamChatParameters, GetWholeTeamChatResult> GetWholeTeamChat{"/team/v1/chat/get"};
inline constexpr Endpoint<TeamChatGetNewRequestsParameters, TeamChatGetNewRequestsResult> GetChatNewRequestsCount{
    "/team/v1/chat/get-new-requests-count"};
// The parameters name a feature but no receiver, unlike CreatePartyInviteParameters. The answer
// type is the same, so both calls give back an inviteId.
inline constexpr Endpoint<ChatInvitePartyCreateParameters, CreatePartyInviteResult> CreateTeamPartyInvite{
    "/team/v1/chat/invite/party/create"};

// ---- Letters ----

struct UserSupportMessage : Message {
    KEY("bodyLanguage") std::string BodyLanguage;
    KEY("conversationId") std::string ConversationId;
    KEY("device") std::string Device;
    // Key and member have different names here. The member can be renamed together with its uses
    // in C++, but the key is the name in the message and has to stay. An empty optional means not
    // said, which is not the same as false.
    KEY("bulkMessage") std::optional<bool> IsForMany;
};
struct UserSupportMessagesResult {
    KEY("messages") std::vector<UserSupportMessage> Messages;
    KEY("unread") int Unread = 0;  // where only those are asked for
};
struct UserSupportClaimAllResult {
    KEY("claimedAttachments") std::vector<Attachment> ClaimedAttachments;
    KEY("silentlyDeliveredAttachments") std::vector<Attachment> SilentlyDeliveredAttachments;  // from version 2 on
};
inline constexpr Endpoint<NullParameters, UserSupportMessagesResult> UserSupportCheckUnreadV1{
    "/game/v1/user-support-conversations/check-unread"};
inline constexpr Endpoint<NullParameters, UserSupportMessagesResult> UserSupportGetAllV1{
    "/game/v1/user-support-conversations/get-all"};
inline constexpr Endpoint<NullParameters, UserSupportClaimAllResult> UserSupportClaimAllV1{
    "/game/v1/user-support-conversations/claim-all-attachments"};
// Both versions share one result type, so after a version 1 call an empty
// SilentlyDeliveredAttachments tells nothing about such deliveries.
inline constexpr Endpoint<NullParameters, UserSupportClaimAllResult> UserSupportClaimAllV2{
    "/game/v2/user-support-conversations/claim-all-attachments"};

struct UserSupportConversationsSubmitResult {
    KEY("_id") std::string Id;
    KEY("conversationId") std::string ConversationId;
};
inline constexpr Endpoint<UserSupportConversationsSubmitParameters, UserSupportConversationsSubmitResult>
    UserSupportSubmitAndTell{"/game/v1/user-support-conversations/submit"};

struct DragonNestState {  // of a feature
    // Starts at 0, which looks the same as a real count of 0; an empty UpdatedAt is the better
    // sign that nothing has been filled in.
    KEY("points") int Points = 0;
    KEY("updatedAt") std::string UpdatedAt;
};

}  // namespace backend
