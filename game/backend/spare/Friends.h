/*
 * Describes the messages for friends, parties and item trades as plain data, with no logic of its
 * own. An Endpoint constant ties a parameter struct, and a result struct where one is named, to
 * the path of the call. KEY gives a member its name in the message, which can differ from the C++
 * name, as with _id and Id. Ids link the calls: an invite is created or listed, then accepted or
 * rejected by id, and trades are listed and then claimed by id. Nothing here enforces that order.
 */
#pragma once

// What players can do with each other outside their teams: friends, parties, trades. No screen asks for any of it yet, and the
// service has no answer.

#include "game/backend/Endpoint.h"
#include "game/backend/Teams.h"

namespace backend {

// ---- Friends ----

struct Friend {
    KEY("profile") std::optional<ProfileDTO> Profile;
    KEY("referralBonusState") std::string ReferralBonusState;
};
struct GetFriendsResult {
    KEY("friends") std::vector<Friend> Friends;
};
struct CreateFriendEdgeParameters {
    KEY("friendProfileId") std::string FriendProfileId;
    // Empty means not given, which is a different state from a given false.
    KEY("hasReferralBonus") std::optional<bool> HasReferralBonus;
};
struct DeleteFriendParameters {
    KEY("friendProfileId") std::string FriendProfileId;
};
// Has the same single member as DeleteFriendParameters, yet is a type of its own. Neither struct
// converts to the other, so the parameters for ending a friendship cannot be passed by mistake
// where those for claiming its reward are wanted.
struct ClaimReferralRewardParameters {
    KEY("friendProfileId") std::string FriendProfileId;
};
struct FriendInvite {
    KEY("_id") std::string Id;
    KEY("fromProfile") std::string FromProfile;
    KEY("toProfile") std::string ToProfile;
    KEY("createdAt") std::string CreatedAt;
    KEY("updatedAt") std::string UpdatedAt;
    KEY("expiresAt") std::string ExpiresAt;
};
struct ProfileInvites {
    KEY("sent") std::vector<FriendInvite> Sent;
    KEY("received") std::vector<FriendInvite> Received;
};
struct GetFriendInvitesResult {
    // There are two ways of having no invites: the optional may be empty, or it may hold a
    // ProfileInvites whose two lists are empty. Check the optional first, then the lists.
    KEY("invites") std::optional<ProfileInvites> Invites;
};
struct CreateFriendInviteParameters {
    KEY("toProfile") std::string ToProfile;
};
struct CreateFriendInviteResult {
    // The accept and reject parameters carry this same key, inviteId. Their answers name it
    // acceptedInviteId and rejectedInviteId instead, so the three results are not interchangeable.
    KEY("inviteId") std::string InviteId;
};
struct AcceptFriendInviteParameters {
    KEY("inviteId") std::string InviteId;
};
struct AcceptFriendInviteResult {
    KEY("acceptedInviteId") std::string AcceptedInviteId;
};
struct RejectFriendInviteParameters {
    KEY("inviteId") std::string InviteId;
};
struct RejectFriendInviteResult {
    KEY("rejectedInviteId") std::string RejectedInviteId;
};
// With inline constexpr, the sources that include this header share one constant and need no
// definition elsewhere. NullParameters fills the first place because the result type comes second
// and cannot be named without it.
inline constexpr Endpoint<NullParameters, GetFriendsResult> GetFriends{"/friends/v1/get"};
inline constexpr Endpoint<CreateFriendEdgeParameters> CreateFriend{"/friends/v1/create"};
inline constexpr Endpoint<DeleteFriendParameters> DeleteFriendConnection{"/friends/v1/delete"};
inline constexpr Endpoint<ClaimReferralRewardParameters> ClaimFriendReferralReward{"/friends/v1/referral-reward/claim"};
inline constexpr Endpoint<NullParameters, GetFriendInvitesResult> GetFriendInvites{"/friends/v1/invites/get"};
inline constexpr Endpoint<CreateFriendInviteParameters, CreateFriendInviteResult> CreateFriendInvite{
    "/friends/v1/invites/create"};
inline constexpr Endpoint<AcceptFriendInviteParameters, AcceptFriendInviteResult> AcceptFriendInvite{
    "/friends/v1/invites/accept"};
inline constexpr Endpoint<RejectFriendInviteParameters, RejectFriendInviteResult> RejectFriendInvite{
    "/friends/v1/invites/reject"};

// ---- Parties: small groups that play an event together; and things that pass from one player to another ----

struct PartyMemberAvatar {
    KEY("type") std::string Type;
    KEY("value") std::string Value;
};
struct PartyMember {
    KEY("profileId") std::string ProfileId;
    KEY("userName") std::string UserName;
    // Kept as raw Json, since no type here fixes its shape. Whoever reads it has to check what it
    // holds before taking a value out.
    KEY("state") Json State;
    KEY("isBot") std::optional<bool> IsBot;
    KEY("avatar") std::optional<PartyMemberAvatar> Avatar;
};
struct Party {
    KEY("_id") std::string Id;
    KEY("featureId") std::string FeatureId;
    KEY("type") std::string Type;
    KEY("members") std::vector<PartyMember> Members;
    KEY("createdAt") std::string CreatedAt;
    KEY("updatedAt") std::string UpdatedAt;
};
// A bot as it is described when a party is created: a name and perhaps an avatar. Unlike
// PartyMember it has no profile id.
struct PartyBotMember {
    KEY("userName") std::string UserName;
    KEY("avatar") std::optional<PartyMemberAvatar> Avatar;
};
struct PartyInvite {
    KEY("_id") std::string Id;
    KEY("featureId") std::string FeatureId;
    KEY("fromProfileId") std::string FromProfileId;
    KEY("createdAt") std::string CreatedAt;
    KEY("expiresAt") std::string ExpiresAt;
};
// A sibling of TeamPartyInvite. AddressedTo stands in both and not in PartyInvite, so code holding
// a base reference cannot reach it, and copying either one into a PartyInvite slices it off.
struct ProfilePartyInvite : PartyInvite {
    KEY("addressedTo") Json AddressedTo;
};
struct TeamPartyInvite : PartyInvite {
    KEY("fromProfile") std::optional<ProfileDTO> FromProfile;
    KEY("addressedTo") Json AddressedTo;
};
struct CreatePartyParameters {
    KEY("featureId") std::string FeatureId;
    KEY("bots") std::vector<PartyBotMember> Bots;
};
struct CreatePartyResult {
    KEY("partyId") std::string PartyId;
};
struct CreatePartyInviteParameters {
    KEY("featureId") std::string FeatureId;
    KEY("toProfileId") std::string ToProfileId;
};
struct CreatePartyInviteResult {
    KEY("inviteId") std::string InviteId;
};
struct AcceptPartyInviteParameters {
    KEY("inviteId") std::string InviteId;
};
struct AcceptPartyInviteResult {
    KEY("acceptedInviteId") std::string AcceptedInviteId;
};
struct RejectPartyInviteParameters {
    KEY("inviteId") std::string InviteId;
};
struct RejectPartyInviteResult {
    KEY("rejectedInviteId") std::string RejectedInviteId;
};
struct GetPartiesParameters {
    KEY("featureId") std::string FeatureId;
};
struct GetPartiesResult {
    KEY("parties") std::vector<Party> Parties;
};
struct GetPartyInvitesParameters {
    KEY("featureId") std::string FeatureId;
};
struct GetPartyInvitesResult {
    KEY("invites") std::vector<ProfilePartyInvite> Invites;
};
struct UpdatePartyPointsParameters {
    KEY("partyId") std::string PartyId;
    // Party has no member for points, and the answer gives back just the party's id. A caller that
    // wants to show the new value has to keep it itself.
    KEY("points") int Points = 0;
};
struct UpdatePartyPointsResult {
    KEY("updatedPartyId") std::string UpdatedPartyId;
};
struct ItemRequest {
    KEY("_id") std::string Id;
    KEY("itemId") std::string ItemId;
    KEY("count") int Count = 0;
    KEY("fromProfileId") std::string FromProfileId;
    KEY("type") std::string Type;
    KEY("addressedTo") std::string AddressedTo;
    KEY("resourceId") std::string ResourceId;
    KEY("resourceType") std::string ResourceType;
    KEY("createdAt") std::string CreatedAt;
    KEY("updatedAt") std::string UpdatedAt;
};
// Adds the whole profile beside the inherited FromProfileId, so the id can still be used when the
// optional profile is empty.
struct ItemRequestWithProfile : ItemRequest {
    KEY("fromProfile") std::optional<ProfileDTO> FromProfile;
};
struct ItemTrade {
    KEY("_id") std::string Id;
    KEY("itemId") std::string ItemId;
    KEY("count") int Count = 0;
    KEY("fromProfileId") std::string FromProfileId;
    KEY("recipientProfileId") std::string RecipientProfileId;
    KEY("type") std::string Type;
    // Testing the optional alone tells whether a value is present, so a stored false would pass
    // for a claim. Claimed.value_or(false) gives false both for a stored false and for no value.
    KEY("claimed") std::optional<bool> Claimed;
    KEY("claimedAt") std::string ClaimedAt;
    KEY("resourceId") std::string ResourceId;
    KEY("resourceType") std::string ResourceType;
    KEY("createdAt") std::string CreatedAt;
    KEY("updatedAt") std::string UpdatedAt;
};
struct ItemTradeWithProfiles : ItemTrade {
    KEY("fromProfile") std::optional<ProfileDTO> FromProfile;
    KEY("recipientProfile") std::optional<ProfileDTO> RecipientProfile;
};
struct CreateItemTradeRequestParameters {
    KEY("itemId") std::string ItemId;
    // Optional, so a request can leave the number open, while an optional holding 0 is still a
    // given number. SendItemTradeParameters has a plain int instead, which stays 0 unless the
    // caller sets it.
    KEY("count") std::optional<int> Count;
    KEY("type") std::string Type;
    KEY("addressedTo") std::string AddressedTo;
    KEY("resourceId") std::string ResourceId;
    KEY("resourceType") std::string ResourceType;
};
struct CreateItemTradeRequestResult {
    KEY("returnCode") int ReturnCode = 0;
    KEY("itemRequest") std::optional<ItemRequest> ItemRequest;
};
struct FulfillItemTradeParameters {
    KEY("itemRequestId") std::string ItemRequestId;
    KEY("type") std::string Type;
};
struct FulfillItemTradeResult {
    KEY("itemTrade") std::optional<ItemTrade> ItemTrade;
};
struct SendItemTradeParameters {
    KEY("itemId") std::string ItemId;
    KEY("count") int Count = 0;
    KEY("recipientProfileId") std::string RecipientProfileId;
    KEY("type") std::string Type;
    KEY("resourceId") std::string ResourceId;
    KEY("resourceType") std::string ResourceType;
};
struct SendItemTradeResult {
    KEY("itemTrade") std::optional<ItemTrade> ItemTrade;
};
struct ClaimItemTradesParameters {
    KEY("itemTradeIds") std::vector<std::string> ItemTradeIds;
};
struct ClaimItemTradesResult {
    KEY("itemTrades") std::vector<ItemTrade> ItemTrades;
};
// Listing gives trades with profiles, claiming gives the plain ItemTrade. Keep the listed entries
// if the profiles are still needed after the claim, since copying one into an ItemTrade drops both
// of them.
struct GetUnclaimedItemTradesResult {
    KEY("itemTrades") std::vector<ItemTradeWithProfiles> ItemTrades;
};
inline constexpr Endpoint<CreatePartyParameters, CreatePartyResult> CreateParty{"/parties/v1/create"};
inline constexpr Endpoint<GetPartiesParameters, GetPartiesResult> GetParties{"/parties/v1/get"};
inline constexpr Endpoint<UpdatePartyPointsParameters, UpdatePartyPointsResult> UpdatePartyPoints{
    "/parties/v1/actions/update-points"};
inline constexpr Endpoint<CreatePartyInviteParameters, CreatePartyInviteResult> CreatePartyInvite{
    "/parties/v1/invites/create"};
inline constexpr Endpoint<GetPartyInvitesParameters, GetPartyInvitesResult> GetPartyInvites{"/parties/v1/invites/get"};
inline constexpr Endpoint<AcceptPartyInviteParameters, AcceptPartyInviteResult> AcceptPartyInvite{
    "/parties/v1/invites/accept"};
inline constexpr Endpoint<RejectPartyInviteParameters, RejectPartyInviteResult> RejectPartyInvite{
    "/parties/v1/invites/reject"};
// Here a player asks for an item, and FulfillItemTrade then names that request by its id.
// ItemTradeSend needs no request and names the recipient itself.
inline constexpr Endpoint<CreateItemTradeRequestParameters, CreateItemTradeRequestResult> CreateItemTradeRequest{
    "/item-trades/v1/request/create"};
inline constexpr Endpoint<FulfillItemTradeParameters, FulfillItemTradeResult> FulfillItemTrade{
    "/item-trades/v1/request/fulfill"};
inline constexpr Endpoint<SendItemTradeParameters, SendItemTradeResult> ItemTradeSend{"/item-trades/v1/send"};
inline constexpr Endpoint<NullParameters, GetUnclaimedItemTradesResult> GetUnclaimedItemTrades{
    "/item-trades/v1/get-unclaimed"};
inline constexpr Endpoint<ClaimItemTradesParameters, ClaimItemTradesResult> ClaimItemTrades{"/item-trades/v1/claim"};

}  // namespace backend
