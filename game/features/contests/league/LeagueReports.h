#pragma once

// What is told of a contest.

#include "game/analytics/Analytics.h"

namespace features::contests {

struct EVENT() TournamentBaseEvent : analytics::BasicEvent {
    std::string FeatureType;                  // The scheduled feature type of the tournament, e.g. 'collection-league'.
    std::optional<std::string> TournamentId;  // The list that the player is in. Not set before he has joined one.
    std::string FeatureInstanceId;            // The scheduled feature instance id.
};
struct EVENT() TournamentBaseScoreEvent : TournamentBaseEvent {
    std::string FinalLevelSessionId;  // The level session after which the points were earned or lost.
    int LevelsPlayed = 0;             // Levels played since points were last earned or lost.
};
// Sent when the user joins a tournament. Joining a tournament requires successfully communicating with the game
// webservice at which point the user is assigned to a tournament bucket with available space.
struct EVENT("tournamentJoined", "Tournaments") TournamentJoinedEvent : TournamentBaseEvent {
    int StartingScore = 0;
    std::optional<int> League;  // The tier at the start, 0 is the lowest. Not set for tournaments without leagues.
};
// Sent when the user views their final ranking in a tournament. Ending a tournament requires successfully communicating
// with the game webservice to retrieve the final rankings.
struct EVENT("tournamentEnded", "Tournaments") TournamentEndedEvent : TournamentBaseEvent {
    int FinalScore = 0, FinalRank = 0;
    std::optional<std::string> LeagueAdvancement;  // Remain, Demoted or Promoted
    std::optional<int> HighestGroupGoalAchieved;   // How many group goals were reached.
};
// Sent when the user decides to commit their accumulated tournament points after winning a level, in tournaments with
// the commit mechanic such as one-life-league and endgame-tournament.
struct EVENT("tournamentScoreCommitted", "Tournaments") TournamentScoreCommittedEvent : TournamentBaseScoreEvent {
    int ScoreCommitted = 0;
};
// Sent when the user loses their accumulated tournament points after losing a level, in tournaments with the commit
// mechanic such as one-life-league and endgame-tournament.
struct EVENT("tournamentScoreLost", "Tournaments") TournamentScoreLostEvent : TournamentBaseScoreEvent {
    int ScoreLost = 0;
};
// Sent when there is any error making a tournament-related request to the game webservice.
struct EVENT("tournamentRequestError", "Tournaments") TournamentRequestErrorEvent : TournamentBaseEvent {
    int ClientErrorCategory = 0;  // 1: unknown, 2: too late for points, 3: too late to join, 4: no such tournament
    int ServerErrorCode = 0;
    std::string RequestType;  // Join, Submit, Status or Present
    std::string ServerErrorMessage, RequestId;
};
// Sent when the user obtains a group goal.
struct EVENT("tournamentGroupGoalObtained", "Tournaments") TournamentGroupGoalObtainedEvent : TournamentBaseEvent {
    std::optional<int> GroupGoalObtained;  // Its index, 0 is the first.
};
// Sent when the user qualifies for a tournament, in features with a qualification requirement. This happens
// automatically after winning a level when the feature is active and the qualification progress reaches the goal.
struct EVENT("tournamentQualified", "Tournaments") TournamentQualifiedEvent : analytics::BasicEvent {
    std::string FeatureType;        // The scheduled feature type of the tournament, e.g. 'collection-league'.
    std::string FeatureInstanceId;  // The scheduled feature instance id.
    int SurplusScore = 0;           // Points above the qualification goal.
};

}  // namespace features::contests
