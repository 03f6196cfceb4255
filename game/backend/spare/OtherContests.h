/*
 * Sets down the messages and endpoints for several families of contest, for posting player events
 * and for reading level ratings; it is data without logic. In a contest, a join or status call
 * brings the standing, a submit call sends progress, and a present or reward-status call brings a
 * result code. Many answers share members by inheritance, so a field added to a base turns up in
 * several messages at once. Version numbers belong to the paths, and calls of different versions
 * may use the same types.
 */
#pragma once

// Tournaments as other versions of the service have them, contests of all players, what the service would like to hear of a
// player's way, and how levels are liked. No screen asks for any of it yet, and the service has no answer.

#include "game/backend/Contests.h"
#include "game/backend/spare/OtherVersions.h"

namespace backend {

// ---- Tournaments in other versions of the service ----

struct GenericTournamentPlayerEntryDTO : GenericTournamentBaseEntryDTO {
    KEY("_id") std::string Id;
    KEY("user") std::string User;
    KEY("device") std::string Device;
    KEY("score") Json Score;
};
struct GenericTournamentEntryDTO {
    KEY("_id") std::string Id;
    KEY("user") std::string User;
    KEY("device") std::string Device;
    KEY("score") Json Score;
};
// Entries name their user by text, and the users come in a list beside them. Nothing here ties the
// two lists by position or length, so match them by id and be ready for an entry with no user.
struct GenericTournamentCompetitorsDTO {
    KEY("entries") std::vector<GenericTournamentEntryDTO> Entries;
    KEY("users") std::vector<BasicCloudUserDTO> Users;
};
// Inherits the parameter struct that the status and present calls take, so the answer carries the
// same members as the question.
struct GenericTournamentBaseResponseDTO : GenericTournamentIdParameters {
    KEY("entry") std::optional<GenericTournamentPlayerEntryDTO> Entry;
    KEY("competitors") std::optional<GenericTournamentCompetitorsDTO> Competitors;
};
struct GenericTournamentStatusResult : GenericTournamentBaseResponseDTO {
    KEY("rawCompetitors") std::optional<GenericTournamentCompetitorsDTO> RawCompetitors;
    KEY("endAt") int EndAt = 0;
};
struct GenericTournamentPresentResult : GenericTournamentBaseResponseDTO {
    // Starts as TournamentActive, so an object that has not been filled reads as a tournament
    // still running and not as a reward already presented.
    KEY("presentResult") PresentResponseResult PresentResult = PresentResponseResult::TournamentActive;
};
struct GenericTournamentV4EntryDTO : GenericTournamentBaseEntryDTO {
    KEY("_id") std::string Id;
    KEY("profile") std::string Profile;
    KEY("team") std::string Team;
    KEY("teamTournamentId") std::string TeamTournamentId;
    KEY("score") Json Score;
};
struct GenericTournamentV4TeamLeaderboardDTO {
    KEY("team") std::string Team;
    KEY("score") Json Score;
};
struct GenericTournamentV4CompetitorTeamDTO {
    KEY("_id") std::string Id;
    KEY("name") std::string Name;
    KEY("banner") std::string Banner;
    KEY("country") std::string Country;
    KEY("membersCount") int MembersCount = 0;
    KEY("baseScore") int BaseScore = 0;
    KEY("lastActiveAt") std::string LastActiveAt;
};
// Scores stand in Leaderboard, names and banners in Teams. A leaderboard line has no name of its
// own, so it has to find its team in the other list, and the search may come up empty.
struct GenericTournamentV4TeamCompetitors {
    KEY("leaderboard") std::vector<GenericTournamentV4TeamLeaderboardDTO> Leaderboard;
    KEY("teams") std::vector<GenericTournamentV4CompetitorTeamDTO> Teams;
};
struct GenericTournamentV4ProfileCompetitors {
    KEY("entries") std::vector<GenericTournamentV4EntryDTO> Entries;
    KEY("profiles") std::vector<ProfileDTO> Profiles;
};
// The common root of the version 4 answers below. One branch goes through the status result to the
// join result, another through the past unclaimed result to the present result, and the teams
// leaderboard hangs directly on the root. A member added here reaches the five of them.
struct GenericTournamentV4Answer : GenericTournamentIdParameters {
    KEY("entry") std::optional<GenericTournamentV4EntryDTO> Entry;
};
struct GenericTournamentV4StatusResult : GenericTournamentV4Answer {
    KEY("competitors") std::optional<GenericTournamentV4ProfileCompetitors> Competitors;
    KEY("endAt") int EndAt = 0;
};
// A join answer is a status answer with RawCompetitors added, so code that shows a status can take
// it by reference. In the version 1 family RawCompetitors stands in the status result itself.
struct GenericTournamentV4JoinResult : GenericTournamentV4StatusResult {
    KEY("rawCompetitors") std::optional<GenericTournamentV4ProfileCompetitors> RawCompetitors;
};
struct GenericTournamentV4GetPastUnclaimedResult : GenericTournamentV4Answer {
    KEY("competitors") std::optional<GenericTournamentV4ProfileCompetitors> Competitors;
    KEY("teamCompetitors") std::optional<GenericTournamentV4TeamCompetitors> TeamCompetitors;
};
struct GenericTournamentV4PresentResult : GenericTournamentV4GetPastUnclaimedResult {
    KEY("presentResult") PresentResponseResult PresentResult = PresentResponseResult::TournamentActive;
};
struct GenericTournamentV4TeamsLeaderboardResult : GenericTournamentV4Answer {
    KEY("teamCompetitors") std::optional<GenericTournamentV4TeamCompetitors> TeamCompetitors;
    KEY("endAt") int EndAt = 0;
};
inline constexpr Endpoint<GenericTournamentJoinParameters, GenericTournamentStatusResult> GenericTournamentJoin{
    "/game/v1/generic-tournament/join"};
inline constexpr Endpoint<GenericTournamentSubmitParameters> GenericTournamentSubmit{
    "/game/v1/generic-tournament/submit"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentStatusResult> GenericTournamentStatus{
    "/game/v1/generic-tournament/status"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentPresentResult> GenericTournamentPresent{
    "/game/v1/generic-tournament/present"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentPresentResult> GenericTournamentPresentV2{
    "/game/v2/generic-tournament/present"};
inline constexpr Endpoint<GenericTournamentGetPastUnclaimedParameters, GenericTournamentStatusResult>
    GenericTournamentGetPastUnclaimed{"/game/v1/generic-tournament/get-past-unclaimed"};
inline constexpr Endpoint<GenericTournamentJoinParameters, GenericTournamentV4JoinResult> GenericTournamentV4Join{
    "/game/v4/generic-tournament/join"};
// Shares its parameter type with version 1, so a change to GenericTournamentSubmitParameters
// changes both messages.
inline constexpr Endpoint<GenericTournamentSubmitParameters> GenericTournamentV4Submit{
    "/game/v4/generic-tournament/submit"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentV4StatusResult> GenericTournamentV4Status{
    "/game/v4/generic-tournament/status"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentV4PresentResult> GenericTournamentV4Present{
    "/game/v4/generic-tournament/present"};
inline constexpr Endpoint<GenericTournamentGetPastUnclaimedParameters, GenericTournamentV4GetPastUnclaimedResult>
    GenericTournamentV4GetPastUnclaimed{"/game/v4/generic-tournament/get-past-unclaimed"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentV4TeamsLeaderboardResult>
    GenericTournamentV4TeamsLeaderboard{"/game/v4/generic-tournament/teams-leaderboard"};

// ---- Contests of all players ----

enum class TournamentLeague { Unknown, Bronze, Silver, Gold };
struct TournamentJoinParameters {
    // Starts at Unknown, which is 0; Bronze, Silver and Gold follow as 1, 2 and 3 by their order
    // in the enum. A new league put between them would shift the numbers after it.
    KEY("tournamentType") TournamentLeague TournamentType = TournamentLeague::Unknown;
};
struct TournamentReferenceParameters {
    KEY("periodId") int PeriodId = 0;
    // Wider than PeriodId. A value such as 5000000000 does not fit in 32 bits, and cutting it down
    // to that size would leave 705032704, so keep it in int64_t on the way from an answer to the
    // next request.
    KEY("tournamentId") int64_t TournamentId = 0;
};
struct LeaderboardSubmitDTO {
    KEY("score") int Score = 0;
    KEY("leaderboard") int Leaderboard = 0;
};
struct TournamentSubmitParameters {
    KEY("periodId") int PeriodId = 0;
    KEY("tournamentId") int64_t TournamentId = 0;
    KEY("score") std::optional<LeaderboardSubmitDTO> Score;
};
struct TournamentEntryDTO {
    KEY("userId") std::string UserId;
    KEY("deviceId") std::string DeviceId;
    // The map sorts its keys as text, so 10 comes before 9. Do not take the order of walking
    // through it for a ranking.
    KEY("scores") std::map<std::string, int> Scores;
};
// Brings back PeriodId and TournamentId, the pair that the get, submit and present calls ask for.
// Join and status need no such pair, so they are where a caller can first obtain it.
struct TournamentResult {
    KEY("entries") std::vector<TournamentEntryDTO> Entries;
    KEY("users") std::vector<BasicCloudUserDTO> Users;
    KEY("periodId") int PeriodId = 0;
    KEY("tournamentId") int64_t TournamentId = 0;
    KEY("ends") int Ends = 0;
    KEY("closes") int Closes = 0;
};
struct TournamentPresentResult : TournamentResult {
    KEY("presentResult") PresentResponseResult PresentResult = PresentResponseResult::TournamentActive;
};
struct LeaderboardsGetParameters {
    KEY("leaderboard") int Leaderboard = 0;
};
struct LeaderboardScoreDTO {
    KEY("score") int Score = 0;
    KEY("userId") std::string UserId;
    KEY("leaderboard") int Leaderboard = 0;
};
struct LeaderboardsGetResult {
    // The request names a leaderboard by int, yet the answer is keyed by text. Looking up an
    // unknown key with operator[] would add an empty list; find leaves the map as it was.
    KEY("scores") std::map<std::string, std::vector<LeaderboardScoreDTO>> Scores;
};
struct LeaderboardSubmitParameters {
    // The key score appears twice, once for this member and once inside it: 120 points on
    // leaderboard 3 make a score that holds score 120 and leaderboard 3.
    KEY("score") std::optional<LeaderboardSubmitDTO> Score;
};
struct LeaderboardSubmitResult {
    KEY("score") std::optional<LeaderboardScoreDTO> Score;
};
struct LevelDashStatusParameters {
    KEY("featureId") std::string FeatureId;
};
struct LevelDashJoinParameters : LevelDashStatusParameters {
    KEY("level") int Level = 0;
};
struct LevelDashSubmitParameters : LevelDashStatusParameters {
    // Submitting sends levelId where joining sends level. Both are ints on top of the same
    // FeatureId, but the keys differ, so one struct cannot stand in for the other.
    KEY("levelId") int LevelId = 0;
};
struct LevelDashEntryDTO {
    KEY("userId") std::string UserId;
    KEY("deviceId") std::string DeviceId;
    KEY("maxLevel") int MaxLevel = 0;
    KEY("tournamentId") int64_t TournamentId = 0;
};
struct LevelDashCompetitorsDTO {
    KEY("entries") std::vector<LevelDashEntryDTO> Entries;
    KEY("users") std::vector<CloudUserDTO> Users;
};
enum class LevelDashReward {  // as PresentResponseResult, or that there is none
    Default = -100,
    Unknown = -2,
    NoValidEntry = -1,
    TournamentActive = 0,
    Presented = 1,
    PreviouslyPresented = 2,
};
struct LevelDashResult {
    // Starts at TournamentActive, which is 0 and also what a value-initialised LevelDashReward
    // gives. Default is -100 and has to be set explicitly, so do not test for it to find an
    // untouched result.
    KEY("rewardStatus") LevelDashReward RewardStatus = LevelDashReward::TournamentActive;
    KEY("entry") std::optional<LevelDashEntryDTO> Entry;
    KEY("featureId") std::string FeatureId;
    KEY("endAt") int64_t EndAt = 0;
    KEY("competitors") std::optional<LevelDashCompetitorsDTO> Competitors;
};
struct StarTournamentStatusParameters {
    KEY("featureId") std::string FeatureId;
};
struct StarTournamentJoinParameters : StarTournamentStatusParameters {
    KEY("level") int Level = 0;
};
struct StarTournamentSubmitParameters : StarTournamentStatusParameters {
    KEY("stars") int Stars = 0;
    KEY("levelId") int LevelId = 0;
};
struct StarTournamentEntryDTO {
    KEY("userId") std::string UserId;
    KEY("deviceId") std::string DeviceId;
    KEY("stars") int Stars = 0;
    KEY("maxLevel") int MaxLevel = 0;
};
// TournamentId is added for the player's own entry and is not there for competitors. Copying this
// entry into a list of StarTournamentEntryDTO compiles, but slices the id off.
struct StarTournamentPlayerEntryDTO : StarTournamentEntryDTO {
    KEY("tournamentId") int64_t TournamentId = 0;
};
struct StarTournamentCompetitorsDTO {
    KEY("entries") std::vector<StarTournamentEntryDTO> Entries;
    KEY("users") std::vector<BasicCloudUserDTO> Users;
};
struct StarTournamentStatusResult {
    KEY("entry") std::optional<StarTournamentPlayerEntryDTO> Entry;
    KEY("competitors") std::optional<StarTournamentCompetitorsDTO> Competitors;
    KEY("featureId") std::string FeatureId;
    KEY("endAt") int64_t EndAt = 0;
};
// Has neither the player's entry nor the end time, unlike the status answer. If they are still
// needed after presenting, keep them from an earlier status or join call.
struct StarTournamentPresentResult {
    KEY("presentResult") PresentResponseResult PresentResult = PresentResponseResult::TournamentActive;
    KEY("competitors") std::optional<StarTournamentCompetitorsDTO> Competitors;
};
// Auth::User is given here and for the submit call below; the other constants in this header leave
// it out and take the default of Endpoint.
inline constexpr Endpoint<LeaderboardsGetParameters, LeaderboardsGetResult> LeaderboardsGet{"/game/v1/leaderboards/get",
                                                                                            Auth::User};
inline constexpr Endpoint<LeaderboardSubmitParameters, LeaderboardSubmitResult> LeaderboardsSubmit{
    "/game/v1/leaderboards/submit", Auth::User};
inline constexpr Endpoint<LevelDashJoinParameters, LevelDashResult> LevelDashJoin{"/game/v1/level-dash/join"};
inline constexpr Endpoint<LevelDashStatusParameters, LevelDashResult> LevelDashRewardStatus{
    "/game/v1/level-dash/reward-status"};
inline constexpr Endpoint<LevelDashStatusParameters, LevelDashResult> LevelDashStatus{"/game/v1/level-dash/status"};
inline constexpr Endpoint<LevelDashSubmitParameters, LevelDashResult> LevelDashSubmitScore{
    "/game/v1/level-dash/submit-score"};
inline constexpr Endpoint<StarTournamentStatusParameters, StarTournamentPresentResult> StarTournamentPresent{
    "/game/v1/star-tournament/present"};
inline constexpr Endpoint<StarTournamentStatusParameters, StarTournamentStatusResult> StarTournamentStatus{
    "/game/v1/star-tournament/status"};
inline constexpr Endpoint<TournamentReferenceParameters, TournamentResult> TournamentGet{"/game/v1/tournament/get"};
inline constexpr Endpoint<TournamentJoinParameters, TournamentResult> TournamentJoin{"/game/v1/tournament/join"};
inline constexpr Endpoint<TournamentReferenceParameters, TournamentPresentResult> TournamentPresent{
    "/game/v1/tournament/present"};
inline constexpr Endpoint<NullParameters, TournamentResult> TournamentStatus{"/game/v1/tournament/status"};
inline constexpr Endpoint<TournamentSubmitParameters, TournamentResult> TournamentSubmit{"/game/v1/tournament/submit"};
// Joining and submitting lie under v2, status and presenting under v1. Do not build these paths
// from one common version prefix.
inline constexpr Endpoint<StarTournamentJoinParameters, StarTournamentStatusResult> StarTournamentJoin{
    "/game/v2/star-tournament/join"};
inline constexpr Endpoint<StarTournamentSubmitParameters> StarTournamentSubmitScore{
    "/game/v2/star-tournament/submit-score"};

// ---- A player's way, and what he thinks of it ----

struct PlayerJourneyEventDTO {
    KEY("id") std::string Id;
    KEY("name") std::string Name;
    KEY("time") int64_t Time = 0;
    KEY("sessionId") std::string SessionId;
    KEY("eventData") Json EventData;
    KEY("playerState") Json PlayerState;
    KEY("actionRespondersSettings") Json ActionRespondersSettings;
};
struct PlayerJourneyEventPostParameters {
    KEY("event") std::optional<PlayerJourneyEventDTO> Event;
    KEY("targetingParameters") Json TargetingParameters;
};
struct PlayerJourneySessionResultDTO {
    KEY("id") std::string Id;
    KEY("sessionStatus") std::string SessionStatus;
};
struct PlayerJourneyActionsDTO {
    KEY("type") std::string Type;
    KEY("data") Json Data;
    KEY("triggeredByCTAId") std::string TriggeredByCTAId;
};
struct PlayerJourneyRequiredEventsDTOConditions {
    KEY("fieldName") std::string FieldName;
    // Text, whatever the compared field holds. As text 10 is less than 9, so a comparison by size
    // needs both sides turned into numbers first.
    KEY("value") std::string Value;
    KEY("operator") std::string Operator;
};
struct PlayerJourneyRequiredEventsDTO {
    KEY("name") std::string Name;
    KEY("fields") std::vector<std::string> Fields;
    KEY("omitIfEmpty") std::optional<bool> OmitIfEmpty;
    KEY("conditions") std::vector<PlayerJourneyRequiredEventsDTOConditions> Conditions;
};
struct PlayerJourneyEventPostResult {
    KEY("processed") bool Processed = false;
    KEY("message") std::string Message;
    KEY("session") std::optional<PlayerJourneySessionResultDTO> Session;
    KEY("actions") std::vector<PlayerJourneyActionsDTO> Actions;
    // An empty RequiredEvents by itself could mean no news or nothing wanted any more, and this
    // flag can tell the two apart. It starts as false, so an unfilled result does not ask for a
    // replacement.
    KEY("replaceRequiredEvents") bool ReplaceRequiredEvents = false;
    KEY("requiredEvents") std::vector<PlayerJourneyRequiredEventsDTO> RequiredEvents;
    KEY("sendAllEvents") std::optional<bool> SendAllEvents;
    // MetaData is declared in OtherVersions.h, so that include has to stay even if the contests
    // above stop needing it.
    KEY("metaData") std::optional<backend::MetaData> MetaData;
};
struct LevelRatingGetParameters {
    KEY("levels") std::vector<std::string> Levels;
};
struct LevelRatingEmotionDTO {
    KEY("emotion") std::string Emotion;
    KEY("count") int Count = 0;
};
// A rating carries its own level, so match by LevelHash and not by position in the request. There
// is no total: counts of 3 and 5 have to be added to 8 before the first share comes out as 3/8,
// and an empty list gives a total of 0, which must not be divided by.
struct LevelRatingDTO {
    KEY("levelHash") std::string LevelHash;
    KEY("emotions") std::vector<LevelRatingEmotionDTO> Emotions;
};
struct LevelRatingGetResult {
    KEY("ratings") std::vector<LevelRatingDTO> Ratings;
};
inline constexpr Endpoint<PlayerJourneyEventPostParameters, PlayerJourneyEventPostResult> PlayerJourneyEventPost{
    "/game/v1/player-journey/event"};
inline constexpr Endpoint<LevelRatingGetParameters, LevelRatingGetResult> LevelRatingGet{"/game/v1/level-rating/get"};

}  // namespace backend
