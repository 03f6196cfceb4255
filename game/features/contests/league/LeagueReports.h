#pragma once

// What is told of a contest.

#include "game/analytics/Analytics.h"

namespace features::contests {

struct EVENT() TournamentBaseEvent : analytics::BasicEvent {
    std::string FeatureType;
    std::optional<std::string> TournamentId;  // of the list
    std::string FeatureInstanceId;
};
struct EVENT() TournamentBaseScoreEvent : TournamentBaseEvent {
    std::string FinalLevelSessionId;
    int LevelsPlayed = 0;  // since points were last saved or lost
};
struct EVENT("tournamentJoined", "Tournaments") TournamentJoinedEvent : TournamentBaseEvent {
    int StartingScore = 0;
    std::optional<int> League;  // 0 is the lowest
};
struct EVENT("tournamentEnded", "Tournaments") TournamentEndedEvent : TournamentBaseEvent {
    int FinalScore = 0, FinalRank = 0;
    std::optional<std::string> LeagueAdvancement;
    std::optional<int> HighestGroupGoalAchieved;  // how many
};
struct EVENT("tournamentScoreCommitted", "Tournaments") TournamentScoreCommittedEvent : TournamentBaseScoreEvent {
    int ScoreCommitted = 0;
};
struct EVENT("tournamentScoreLost", "Tournaments") TournamentScoreLostEvent : TournamentBaseScoreEvent {
    int ScoreLost = 0;
};
struct EVENT("tournamentRequestError", "Tournaments") TournamentRequestErrorEvent : TournamentBaseEvent {
    int ClientErrorCategory = 0, ServerErrorCode = 0;
    std::string RequestType, ServerErrorMessage, RequestId;
};
struct EVENT("tournamentGroupGoalObtained", "Tournaments") TournamentGroupGoalObtainedEvent : TournamentBaseEvent {
    std::optional<int> GroupGoalObtained;
};
struct EVENT("tournamentQualified", "Tournaments") TournamentQualifiedEvent : TournamentBaseEvent {
    int SurplusScore = 0;
};

}  // namespace features::contests
