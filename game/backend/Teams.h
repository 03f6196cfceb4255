/*
 * Pairs each question about teams with its answer and its address, as typed constants that a call
 * takes. Ids tie the calls together: a list, an invitation or the chat brings an object with its
 * id, and a later call to join, answer, help or claim sends that id back. The chat's answer
 * gathers messages, open requests for help and gifts, so it is where most of these paths begin.
 * The types only carry data; limits and the once-only rules are not enforced by them.
 */
#pragma once

// What a team is asked for and told by the service, and the table of its endpoints. Read by the game and by the service.
//
//     const auto reply = co_await backend.Call(SendTeamChatMessage, {.Text = "Good morning!"}, Priority::Interactive);
//     if (!reply.WasSuccessful()) …                       // reply.errorInfo says why, in one of the texts below
//
// Whoever asks is known by his device and never named in a question: nobody can act for another. Whoever reads what others
// have written reads it as text. Levels count from 0 here and from 1 on screen. Times are texts such as 2026-01-01T12:00:00Z.

#include "game/backend/Accounts.h"

namespace backend {

// ---- Teams and their members ----

enum class TeamType { open, closed };  // closed: the owner lets people in

// Extends the profile from Accounts.h, so a member can be handled wherever a ProfileDTO is read.
struct TeamUserDTO : ProfileDTO {
    KEY("score") int Score = 0;
    KEY("helps") int Helps = 0;  // given by him
};
struct TeamDTO {
    // A fresh TeamDTO says open, but the field is optional all the same: check that it holds a
    // value before reading it.
    KEY("type") std::optional<TeamType> Type = TeamType::open;
    KEY("_id") std::string Id;
    KEY("name") std::string Name;
    KEY("description") std::string Description;
    KEY("banner") std::string Banner;
    // Counts from 0 like other levels: 20 here is level 21 on screen.
    KEY("requiredLevel") int RequiredLevel = 0;
    KEY("owner") std::string Owner;  // profile id
    KEY("members") std::vector<TeamUserDTO> Members;
    // Held apart from Members, since GetTeamParameters::Fields can ask for some fields without
    // others. An empty Members list therefore doesn't prove that the team is empty.
    KEY("membersCount") int MembersCount = 0;
    KEY("country") std::string Country;
    KEY("score") int Score = 0;
    KEY("helps") int Helps = 0;  // this week
    KEY("settings") Json Settings;
    KEY("lastActiveAt") std::string LastActiveAt;
};
// A row of the players' leaderboard. Both halves are optional, so test each before showing the
// row.
struct TeamUserWithTeamDTO {
    KEY("profile") std::optional<TeamUserDTO> Profile;
    KEY("team") std::optional<TeamDTO> Team;
};
// The highest number allowed, not the first one refused: a team of 29 still has one place.
constexpr int mostTeamMembers = 30;

// Left as it is made, it asks for one's own team with all fields. Name the fields if a few are
// enough, and then don't read the others from the answer, as they may just hold their defaults.
struct GetTeamParameters {
    KEY("teamId") std::optional<std::string> TeamId;  // none: one's own
    KEY("fields") std::vector<std::string> Fields;    // such as "_id"; none: all
};
struct GetTeamByMemberParameters {
    KEY("profileId") std::string ProfileId;
};
// Serves both the search by team id and the one by member. Team may be empty, so a successful call
// alone doesn't mean that there is a team to read.
struct GetTeamResult {
    KEY("team") std::optional<TeamDTO> Team;
};
// Unset differs from false or 0: Full = false asks for teams that aren't full, while an unset Full
// takes both. MaxRequiredLevel = 0 is a real filter, too, for teams open to the first level.
struct TeamSearchFilterDTO {  // what is left out does not count
    KEY("country") std::optional<std::string> Country;
    KEY("name") std::optional<std::string> Name;
    KEY("maxRequiredLevel") std::optional<int> MaxRequiredLevel;
    KEY("full") std::optional<bool> Full;
    // A text here, while TeamDTO has an enum: the compiler won't notice a misspelt value.
    KEY("type") std::optional<std::string> Type;
};
struct SearchTeamParameters {
    KEY("filters") TeamSearchFilterDTO Filters;
    KEY("sortField") std::optional<std::string> SortField;
    KEY("descending") std::optional<bool> Descending;
    KEY("maxResults") std::optional<int> MaxResults;
};
struct TeamsResult {
    KEY("teams") std::vector<TeamDTO> Teams;
};
struct TeamLeaderboardParameters {
    KEY("country") std::optional<std::string> Country;  // none: the whole world
    KEY("maxResults") std::optional<int> MaxResults;
};
struct GetTeamUserLeaderboardResult {
    KEY("profiles") std::vector<TeamUserWithTeamDTO> Profiles;
};
inline constexpr Endpoint<GetTeamParameters, GetTeamResult> GetTeam{"/team/v1/get"};
inline constexpr Endpoint<GetTeamByMemberParameters, GetTeamResult> GetTeamByMember{"/team/v1/get-by-member"};
inline constexpr Endpoint<SearchTeamParameters, TeamsResult> SearchTeam{"/team/v1/search"};
inline constexpr Endpoint<TeamLeaderboardParameters, TeamsResult> GetTeamLeaderboard{"/team/v1/leaderboard/get"};
// Takes the same question as GetTeamLeaderboard but ranks players: its rows are profiles, each
// with room for the team beside it.
inline constexpr Endpoint<TeamLeaderboardParameters, GetTeamUserLeaderboardResult> GetTeamUserLeaderboard{
    "/team/v1/profile-leaderboard/get"};

// ---- Founding and leading one ----

struct TeamSettingsDTO {
    KEY("name") std::string Name;
    KEY("description") std::string Description;
    KEY("type") std::string Type = "open";
    KEY("banner") std::string Banner;
    KEY("requiredLevel") int RequiredLevel = 0;
    // Compares all the fields, so one comparison tells whether an edited copy differs from the
    // settings it was made from. A field added above joins the comparison by itself.
    bool operator==(const TeamSettingsDTO&) const = default;
};
// Used for founding and for changing a team. None of the settings is optional, so for a change
// start from the present ones: an untouched field holds its default, such as RequiredLevel 0 or
// the type open.
struct CreateTeamParameters {
    KEY("team") TeamSettingsDTO Team;
};
// Just the id of something newly made, be it a team or a request for lives or boosters. The rest
// has to be fetched, for instance with GetTeam or GetTeamChat.
struct CreatedDTO {
    KEY("_id") std::string Id;
};
struct CreateTeamResult {
    KEY("team") std::optional<CreatedDTO> Team;
};
struct RemoveTeamMemberParameters {
    KEY("profileId") std::string ProfileId;
};
struct ChangeTeamOwnerParameters {
    KEY("newOwnerId") std::string NewOwnerId;
};
// Works on the free Json in TeamDTO::Settings, not on TeamSettingsDTO, which goes through
// UpdateTeam. Keys to write go into Set and keys to drop into Unset, so those in neither needn't
// be sent.
struct PatchTeamSettingsParameters {  // of the free settings
    KEY("set") Json Set;
    KEY("unset") Json Unset;
};
struct PatchTeamSettingsResult {
    KEY("settings") Json Settings;
};
inline constexpr Endpoint<CreateTeamParameters, CreateTeamResult> CreateTeam{"/team/v1/create"};
inline constexpr Endpoint<CreateTeamParameters> UpdateTeam{"/team/v1/update"};
// The id is that of the member who shall go. No team is named here or in the neighbouring calls,
// as it follows from who asks.
inline constexpr Endpoint<RemoveTeamMemberParameters> RemoveTeamMember{"/team/v1/remove-member"};
inline constexpr Endpoint<ChangeTeamOwnerParameters> ChangeTeamOwner{"/team/v1/change-owner"};
inline constexpr Endpoint<PatchTeamSettingsParameters, PatchTeamSettingsResult> PatchTeamSettings{
    "/team/v1/settings/patch"};

// ---- Coming and going ----

struct TeamIdParameters {
    KEY("teamId") std::string TeamId;
};
struct JoinRequestDTO {
    KEY("_id") std::string Id;
    KEY("createdAt") std::string CreatedAt;
    KEY("profile") std::optional<ProfileDTO> Profile;
};
struct GetJoinTeamRequestsResult {
    KEY("joinRequests") std::vector<JoinRequestDTO> JoinRequests;
};
// Takes JoinRequestDTO::Id, not the id of the profile that asks. Accepting and rejecting share
// this type, so the endpoint alone makes the difference.
struct RespondToTeamJoinRequestParameters {
    KEY("requestId") std::string RequestId;
};
struct CreateTeamInviteParameters {
    KEY("invitedProfileId") std::string InvitedProfileId;
};
struct TeamInviteDTO {
    KEY("_id") std::string Id;
    KEY("createdAt") std::string CreatedAt;
    KEY("inviter") std::optional<ProfileDTO> Inviter;
    KEY("team") std::optional<TeamDTO> Team;
};
struct GetTeamInvitesResult {
    KEY("invites") std::vector<TeamInviteDTO> Invites;
};
struct RespondToTeamInviteParameters {
    // This is TeamInviteDTO::Id, not the id of the team it leads to.
    KEY("inviteId") std::string InviteId;
};
// A successful call doesn't yet mean membership: look at Outcome before showing the player as a
// member.
struct AcceptTeamInviteResult {
    KEY("outcome") std::string Outcome;  // "joined", or the owner decides
};
struct TeamInboxGetNewCountParameters {
    KEY("lastReceivedInboxTimestamp") std::optional<std::string> LastReceivedInboxTimestamp;  // none: all count
};
// Two separate counts: with 2 invites and 3 join requests, a single badge for the inbox has to add
// them up to 5.
struct TeamInboxGetNewCountResult {
    KEY("invites") int Invites = 0;
    KEY("joinRequests") int JoinRequests = 0;
};
// For a team that takes people in directly. With a closed one the way is longer: AskToJoinTeam,
// then the owner finds the request through GetJoinTeamRequests and answers it with
// AcceptTeamJoinRequest or RejectTeamJoinRequest.
inline constexpr Endpoint<TeamIdParameters> JoinTeam{"/team/v1/join"};
inline constexpr Endpoint<> LeaveTeam{"/team/v1/leave"};
inline constexpr Endpoint<TeamIdParameters> AskToJoinTeam{"/team/v1/join/request"};
inline constexpr Endpoint<NullParameters, GetJoinTeamRequestsResult> GetJoinTeamRequests{"/team/v1/join/get"};
inline constexpr Endpoint<RespondToTeamJoinRequestParameters> AcceptTeamJoinRequest{"/team/v1/join/accept"};
inline constexpr Endpoint<RespondToTeamJoinRequestParameters> RejectTeamJoinRequest{"/team/v1/join/reject"};
inline constexpr Endpoint<CreateTeamInviteParameters> CreateInviteToTeam{"/team/v1/invite/create"};
inline constexpr Endpoint<NullParameters, GetTeamInvitesResult> GetInvitesToTeam{"/team/v1/invite/get"};
inline constexpr Endpoint<RespondToTeamInviteParameters, AcceptTeamInviteResult> AcceptInviteToTeam{
    "/team/v1/invite/accept"};
inline constexpr Endpoint<RespondToTeamInviteParameters> RejectInviteToTeam{"/team/v1/invite/reject"};
inline constexpr Endpoint<TeamInboxGetNewCountParameters, TeamInboxGetNewCountResult> GetInboxNewItemsCount{
    "/team/v1/inbox/get-new-count"};

// ---- Chat ----

struct ChatMessageDTO {
    KEY("_id") std::string Id;
    KEY("text") std::string Text;
    KEY("meta") Json Meta;  // of a system message: its "trigger", "profile-added" or "profile-removed"
    // May be empty, so check it before showing a name, whatever the type of the message.
    KEY("sender") std::optional<ProfileDTO> Sender;
    KEY("team") std::string Team;
    KEY("type") std::string Type;  // "system" or "text"
    KEY("createdAt") std::string CreatedAt;
};
struct SendTeamChatMessageParameters {
    KEY("text") std::string Text;
};
// SendTeamChatMessageParameters takes a text of any length, so whoever fills it in has to hold to
// this. Text.size() counts bytes, and in UTF-8 a letter such as ä takes two.
constexpr int mostChatCharacters = 300;

// ---- Help: asked for by one, given by others, once by each ----

struct ReceivedItemsDTO {
    KEY("sender") std::string Sender;  // profile id
    KEY("sendDate") std::string SendDate;
};
// ReceivedLives shows how far it has come and who has helped: with an Amount of 5 and two entries,
// three are still to come. A player whose profile id is among the senders has given already.
struct LivesRequestDTO {
    KEY("_id") std::string Id;
    KEY("profile") std::optional<ProfileDTO> Profile;
    KEY("amount") int Amount = 0;
    KEY("receivedLives") std::vector<ReceivedItemsDTO> ReceivedLives;
    KEY("createdAt") std::string CreatedAt;
};
// Helps is a threshold for the whole request, not a number to add to the tier before. With tiers
// at 2 and 5 helps, 4 helps have reached the first but not the second.
struct RequestTierBoosterDTO {
    KEY("helps") int Helps = 0;    // that reach this tier
    KEY("reward") int Reward = 0;  // minutes of unlimited boosters
};
struct TierBoostersRequestDTO {
    KEY("_id") std::string Id;
    KEY("profile") std::optional<ProfileDTO> Profile;
    KEY("amount") int Amount = 0;
    KEY("receivedItems") std::vector<ReceivedItemsDTO> ReceivedItems;
    KEY("createdAt") std::string CreatedAt;
    // Split it at the commas before looking up an id: "BoosterBomb,BoosterRocket" stands for two
    // boosters and matches neither by itself.
    KEY("type") std::string Type;                           // the boosters' ids, joined by commas
    KEY("tiers") std::vector<RequestTierBoosterDTO> Tiers;  // the lowest first
};

struct RequestLivesInTeamParameters {
    KEY("amount") std::optional<int> Amount;
    // Concerns the other kind of request, that for boosters; RequestTierBoostersInTeamParameters
    // has the counterpart for lives. Unset is not the same as false.
    KEY("keepInventoryItemRequests") std::optional<bool> KeepInventoryItemRequests;
    KEY("cooldown") std::optional<int> Cooldown;
};
struct RequestLivesInTeamResult {
    KEY("livesRequest") std::optional<CreatedDTO> LivesRequest;
};
struct SendLifeInTeamParameters {
    // LivesRequestDTO::Id, as the chat brings it. An id that doesn't fit and a second life to the
    // same request have refusals of their own, noLifeRequest and lifeSentBefore.
    KEY("lifeRequestId") std::string LifeRequestId;
};
struct RequestTierBoostersInTeamParameters {
    KEY("tiers") std::vector<RequestTierBoosterDTO> Tiers;
    KEY("type") std::string Type;
    KEY("keepProfileLivesRequests") std::optional<bool> KeepProfileLivesRequests;
    KEY("cooldown") std::optional<int> Cooldown;
};
struct RequestBoostersInTeamResult {
    KEY("inventoryItemRequest") std::optional<CreatedDTO> InventoryItemRequest;
};
// The helper sends with it and the asker claims with it; both put in TierBoostersRequestDTO::Id.
struct BoostersRequestParameters {
    KEY("inventoryItemRequestId") std::string InventoryItemRequestId;
};
struct InventoryTierItemDTO {
    KEY("_id") std::string Id;
    KEY("type") std::string Type;
    KEY("tiers") std::vector<RequestTierBoosterDTO> Tiers;
    // A plain number where the request in the chat has a list of senders. Compare it with Helps of
    // the tiers to find which have been reached.
    KEY("receivedHelps") int ReceivedHelps = 0;
};
// The key is the same as in RequestBoostersInTeamResult, but the object behind it is fuller: it
// has the tiers and the helps needed to work out the reward.
struct ClaimTierBoostersInTeamResult {
    KEY("inventoryItemRequest") std::optional<InventoryTierItemDTO> InventoryItemRequest;
};
inline constexpr Endpoint<RequestLivesInTeamParameters, RequestLivesInTeamResult> RequestLivesInTeam{
    "/team/v1/lives/request"};
inline constexpr Endpoint<SendLifeInTeamParameters> SendLifeInTeam{"/team/v1/lives/send"};
inline constexpr Endpoint<RequestTierBoostersInTeamParameters, RequestBoostersInTeamResult> RequestTierBoostersInTeam{
    "/team/v2/helps/request"};
inline constexpr Endpoint<BoostersRequestParameters, RequestBoostersInTeamResult> SendTierBoosterInTeam{
    "/team/v2/helps/send"};
inline constexpr Endpoint<BoostersRequestParameters, ClaimTierBoostersInTeamResult> ClaimTierBoostersInTeam{
    "/team/v2/helps/claim"};

// ---- Help with a level: others try it, so many times ----

struct LevelHelpAttemptDTO {
    KEY("profile") std::optional<ProfileDTO> Profile;
    KEY("attemptedAt") std::string AttemptedAt;
    KEY("passedLevel") bool PassedLevel = false;
};
struct LevelHelpRequestDTO {
    KEY("_id") std::string Id;
    KEY("attempts") int Attempts = 0;
    KEY("levelDatabaseId") std::string LevelDatabaseId;
    // Counts from 0: 41 here is level 42 on screen. LevelDatabaseId goes along with it, so fill in
    // both when asking.
    KEY("levelId") int LevelId = 0;
    KEY("team") std::string Team;
    KEY("claimed") bool Claimed = false;
    KEY("profile") std::optional<ProfileDTO> Profile;
    // Each entry has its own time and outcome. The request has no field for success, so look
    // through the list for one with PassedLevel.
    KEY("helpers") std::vector<LevelHelpAttemptDTO> Helpers;
    KEY("createdAt") std::string CreatedAt;
    KEY("updatedAt") std::string UpdatedAt;
};
struct CreateLevelHelpRequestParameters {
    KEY("levelDatabaseId") std::string LevelDatabaseId;
    KEY("levelId") int LevelId = 0;
    KEY("attempts") int Attempts = 0;
};
struct CreateLevelHelpRequestResult {
    KEY("levelHelpRequest") std::optional<LevelHelpRequestDTO> LevelHelpRequest;
};
// Reports a failed attempt as well: PassedLevel starts as false, so set it after a win.
struct UpdateLevelHelpRequestParameters {
    KEY("levelHelpRequestId") std::string LevelHelpRequestId;
    KEY("passedLevel") bool PassedLevel = false;
};
struct UpdateLevelHelpRequestResult {
    KEY("levelHelpRequest") std::optional<LevelHelpRequestDTO> LevelHelpRequest;
};
struct ClaimLevelHelpParameters {
    KEY("levelHelpRequestId") std::string LevelHelpRequestId;
};
// Nothing to read: whether the claim went through is told by the reply's success alone.
struct ClaimLevelHelpResult {};
struct GetLevelHelpRequestByProfileResult {
    KEY("levelHelpRequest") std::optional<LevelHelpRequestDTO> LevelHelpRequest;
};
inline constexpr Endpoint<CreateLevelHelpRequestParameters, CreateLevelHelpRequestResult> CreateLevelHelpRequest{
    "/team/v1/level-help/request"};
inline constexpr Endpoint<UpdateLevelHelpRequestParameters, UpdateLevelHelpRequestResult> UpdateLevelHelpRequestAttempt{
    "/team/v1/level-help/attempt-update"};
inline constexpr Endpoint<ClaimLevelHelpParameters, ClaimLevelHelpResult> ClaimLevelHelpReward{
    "/team/v1/level-help/claim"};
// Takes no profile, in spite of its name: the question is empty, and the asker is known by his
// device.
inline constexpr Endpoint<NullParameters, GetLevelHelpRequestByProfileResult> GetLevelHelpRequestByProfile{
    "/team/v1/level-help/get-by-profile"};

// ---- Gifts: what one does brings all others something, once each ----

struct TeamGiftDTO {
    KEY("_id") std::string Id;
    // Don't show a name or banner from it, as those fields hold just their defaults.
    KEY("team") std::optional<TeamDTO> Team;  // only its id
    KEY("profile") std::optional<ProfileDTO> Profile;
    KEY("triggerEventId") std::string TriggerEventId;  // what he has done, such as "SeasonPassBought"
    KEY("alreadyClaimedIds") std::vector<std::string> AlreadyClaimedIds;
    KEY("createdAt") std::string CreatedAt;
};
// Says what has happened and nothing more; giver and team follow from who asks.
struct ShareTeamGiftRequestParameters {
    KEY("triggerEventId") std::string TriggerEventId;
};
struct ShareTeamGiftRequestResult {
    KEY("gift") std::optional<TeamGiftDTO> Gift;
};
// Takes TeamGiftDTO::Id, as found in GetTeamChatResult::ClaimableGifts. Refusals are noGift and
// giftTakenBefore.
struct ClaimGiftRequestParameters {
    KEY("giftId") std::string GiftId;
};
struct ClaimGiftRequestResult {
    KEY("gift") std::optional<TeamGiftDTO> Gift;
};
inline constexpr Endpoint<ShareTeamGiftRequestParameters, ShareTeamGiftRequestResult> TeamGiftShareRequest{
    "/team/v1/gift/share"};
inline constexpr Endpoint<ClaimGiftRequestParameters, ClaimGiftRequestResult> GiftClaimRequest{"/team/v1/gift/claim"};

// ---- All that the chat shows, in one answer ----

struct GetTeamChatParameters {  // none of the messages: everything
    // Leave this and the timestamp empty at first; afterwards send Id and CreatedAt of the newest
    // message at hand, both from the same message.
    KEY("lastReceivedMessageId") std::optional<std::string> LastReceivedMessageId;
    KEY("lastReceivedMessageTimestamp") std::optional<std::string> LastReceivedMessageTimestamp;
    KEY("limit") std::optional<int> Limit;
};
// Look at FullRefresh before merging. If the game has 40 messages and 3 arrive, true leaves those
// 3, while false makes 43.
struct GetTeamChatResult {
    KEY("messages") std::vector<ChatMessageDTO> Messages;
    KEY("lifeRequests") std::vector<LivesRequestDTO> LifeRequests;
    KEY("tierHelpRequests") std::vector<TierBoostersRequestDTO> TierHelpRequests;
    KEY("levelHelpRequests") std::vector<LevelHelpRequestDTO> LevelHelpRequests;
    KEY("claimableGifts") std::vector<TeamGiftDTO> ClaimableGifts;
    KEY("fullRefresh") bool FullRefresh = false;  // it replaces what the game has; else it follows
    KEY("onlineMembersCount") int OnlineMembersCount = 0;
};
inline constexpr Endpoint<GetTeamChatParameters, GetTeamChatResult> GetTeamChat{"/team/v1/chat/get"};
inline constexpr Endpoint<SendTeamChatMessageParameters> SendTeamChatMessage{"/team/v1/chat/send"};

// ---- Why something is refused, in the service's own words ----

namespace team_refusals {
// Compare these by content, through std::string or std::string_view: == between two const char*
// compares addresses. The wording is what a reply is matched against, so changing a single letter
// here breaks the match.
inline constexpr const char* inTeam = "Profile is already part of a team";
inline constexpr const char* full = "Team is full";
inline constexpr const char* levelTooLow = "Team level requirement not met";
inline constexpr const char* askedBefore = "A request to join this team was already made";
inline constexpr const char* tooManyTeams = "Profile joined too many teams";
inline constexpr const char* removedBefore = "Profile was removed from this team";
inline constexpr const char* invitedMany = "Many whom he has invited haven't answered yet";
inline constexpr const char* noLifeRequest = "Invalid lifeRequestId";
inline constexpr const char* lifeSentBefore = "Life already send to this request";
inline constexpr const char* noBoosterRequest = "Invalid inventoryItemRequestId";
inline constexpr const char* boosterSentBefore = "Item already send to this request";
inline constexpr const char* claimedBefore = "Inventory item request already claimed";
inline constexpr const char* noGift = "This gift is not there for him";
inline constexpr const char* giftTakenBefore = "Gift already claimed";
}  // namespace team_refusals

}  // namespace backend
