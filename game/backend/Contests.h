#pragma once

// Contests between players. A tournament is a feature of the schedule, named by the id of its instance: the player
// joins it, sends his whole score, and after its end is told once how it went out (service/Contests.h).

#include "engine/base/DateTime.h"
#include "game/backend/Accounts.h"
#include "game/backend/Endpoint.h"

namespace backend {

inline constexpr const char* tournamentPoints = "pieces";  // in each "score"

struct GenericTournamentIdParameters {
    KEY("featureId") std::string FeatureId;
};
struct GenericTournamentJoinParameters : GenericTournamentIdParameters {
    KEY("joinparams") Json Joinparams;  // the player's "tier" and "level"
    KEY("score") Json Score;
};
struct GenericTournamentSubmitParameters : GenericTournamentIdParameters {
    KEY("score") Json Score;
};
struct GenericTournamentGetPastUnclaimedParameters {
    KEY("kind") std::string Kind;  // the feature's type
};
struct GenericTournamentBaseEntryDTO {
    KEY("type") std::string Type;
    KEY("updatedAt") DateTime UpdatedAt;
    KEY("tournamentTier") int TournamentTier = 0;
    KEY("presented") bool Presented = false;
    KEY("createdAt") DateTime CreatedAt;
    KEY("featureId") std::string FeatureId;
    KEY("tournamentId") int64_t TournamentId = 0;  // of the list that he is in
};
struct GenericTournamentProfilePlayerEntryDTO : GenericTournamentBaseEntryDTO {
    KEY("_id") std::string Id;
    KEY("profile") std::string Profile;
    KEY("score") Json Score;
};
struct GenericTournamentProfileEntryDTO {
    KEY("_id") std::string Id;
    KEY("profile") std::string Profile;
    KEY("score") Json Score;
};
struct GenericTournamentProfileCompetitorsDTO {
    KEY("entries") std::vector<GenericTournamentProfileEntryDTO> Entries;  // with his own
    KEY("profiles") std::vector<ProfileDTO> Profiles;
};
struct GenericTournamentProfileBaseResponseDTO : GenericTournamentIdParameters {
    KEY("entry") std::optional<GenericTournamentProfilePlayerEntryDTO> Entry;
    KEY("competitors") std::optional<GenericTournamentProfileCompetitorsDTO> Competitors;
};
struct GenericTournamentProfileStatusResult : GenericTournamentProfileBaseResponseDTO {
    KEY("rawCompetitors") std::optional<GenericTournamentProfileCompetitorsDTO> RawCompetitors;
    KEY("endAt") int EndAt = 0;
};
enum class PresentResponseResult {
    Unknown = -2,
    NoValidEntry = -1,
    TournamentActive = 0,
    Presented = 1,
    PreviouslyPresented = 2,  // perhaps on another phone of his
};
struct GenericTournamentProfilePresentResult : GenericTournamentProfileBaseResponseDTO {
    KEY("presentResult") PresentResponseResult PresentResult = PresentResponseResult::TournamentActive;
};
inline constexpr Endpoint<GenericTournamentJoinParameters, GenericTournamentProfileStatusResult>
    GenericTournamentProfileJoin{"/game/v3/generic-tournament/join"};
inline constexpr Endpoint<GenericTournamentSubmitParameters> GenericTournamentProfileSubmit{
    "/game/v3/generic-tournament/submit"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentProfileStatusResult>
    GenericTournamentProfileStatus{"/game/v3/generic-tournament/status"};
inline constexpr Endpoint<GenericTournamentIdParameters, GenericTournamentProfilePresentResult>
    GenericTournamentProfilePresent{"/game/v3/generic-tournament/present"};
inline constexpr Endpoint<GenericTournamentGetPastUnclaimedParameters, GenericTournamentProfileStatusResult>
    GenericTournamentProfileGetPastUnclaimed{"/game/v3/generic-tournament/get-past-unclaimed"};

// Why the service refuses, in its own words: the game tells them apart.
namespace tournament_refusals {
inline constexpr const char* notRunning = "No tournament is currently running";
inline constexpr const char* hasEnded = "Tournament has ended";
inline constexpr const char* noEntry = "Could not find tournament entry for device/user";
}  // namespace tournament_refusals

}  // namespace backend
