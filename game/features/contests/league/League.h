#pragma once

// A contest in a list of some fifty players: who takes part, how his points reach the service, and what the end gives.
// It knows no screen; LeagueScreens.h has those.
//
//     League league{needs.league, {.type = "collection-league", .name = "CollectionLeague",
//                                  .config = [this]() -> const LeagueConfig& { return *config; }}};
//
//     league.Won(24);                                 // by a level: first to be let in, then in the list
//     if (co_await league.Synchronize() == TournamentRequestError::NoError) Show(*league.Latest());
//     const auto end = co_await league.Finish();      // what it gives is the player's when this returns
//
// What is sent is the whole score of the contest, and the service keeps the highest: nothing counts twice, and what
// could not be sent goes along with the next win. How a level's points are counted is the contest's own (`counts`).

#include "game/accounts/Profile.h"
#include "game/backend/Backend.h"
#include "game/backend/Contests.h"
#include "game/composition/SystemComposer.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/leaderboard/Leaderboard.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/LiveFeature.h"

namespace features::contests {

using namespace economy;
using namespace liveops;

// ---- Settings, and what the schedule says of one contest in their place ----

struct LeagueConfig {
    KEY("Enabled") bool FeatureEnabled = false;
    KEY("LevelRequired") int LevelRequired = 0;                             // levels won until there is one
    KEY("MinimumLevelsBeforeEndOfContent") int MinimumLevelsRemaining = 0;  // for who has fewer left there is none
    KEY("RankRewards") std::vector<TournamentRankReward> RankRewards;       // of a contest without tiers
    KEY("DefaultRewards") std::vector<ItemAmount> DefaultRewards;           // for a rank that has none of its own
    KEY("QualificationRewards") std::vector<ItemAmount> QualificationRewards;
    KEY("Tiers") std::vector<TournamentLeagueTierConfig> Tiers;  // the lowest first
    KEY("GroupGoals") std::vector<TournamentGroupGoalConfig> GroupGoals;
    KEY("TimesToShowInfoView") int TimesToShowInfoView = 0;  // in so many contests it is explained
    KEY("MinimumAutomaticLeaderboardInterval") int MinimumAutomaticLeaderboardInterval = 0;  // seconds; -1: at any time
};

struct LeagueMetaData : FeatureMetaData {
    KEY("ObjectiveType") std::string ObjectiveType;  // what is collected; see LevelGoal.h
    KEY("QualifyingGoalAmount") int QualifyingGoalAmount = 0;
    KEY("EnableGroupGoals") bool EnableGroupGoals = false;
    KEY("MinimumHoursRemainingToActivate") int MinimumHoursRemainingToActivate = 0;
    KEY("MinimumLevelsBeforeEndOfContent") int MinimumLevelsRemaining = -1;  // below 0: what the settings say
    KEY("GroupGoals") std::vector<TournamentGroupGoalConfig> GroupGoals;
    KEY("Tiers") std::vector<TournamentLeagueTierConfig> Tiers;
    KEY("DefaultRewards") std::vector<ItemAmount> DefaultRewards;
    KEY("RankRewards") std::vector<TournamentRankReward> RankRewards;
};

// ---- What the player has ----

struct LeagueInstanceCustomData : FeatureInstanceCustomData {
    KEY("jii") std::string JoinedInstanceId;  // empty until he is in a list
    KEY("tbi") std::string TournamentBucketId;
    KEY("qgp") int QualifyingGoalProgress = 0;
    KEY("hcqr") bool HasClaimedQualifyingReward = false;
    KEY("s") int Score = 0;                    // adds up from level to level
    KEY("l") int LevelProgress = 0;            // levels won since it began
    KEY("plp") int PendingLeagueProgress = 0;  // the run that is not saved yet
    KEY("lpsse") int LevelsPlayedSinceScoreEvent = 0;
    KEY("bp") int BestProgress = 0;    // of those that count the best run in place of that
    KEY("ss") int SubmittedScore = 0;  // what the service is known to have
    KEY("lgric") int HighestClaimedGroupRewardIndex = -1;
    KEY("ivs") bool InfoViewShown = false;
    // Where the screens go on from.
    KEY("lslr") int LastShownLeaderboardRank = 0;
    KEY("lsqp") int LastShownQualificationProgress = 0;
    KEY("lsggp") int LastShownGroupGoalProgress = 0;
    KEY("lst") int64_t LeaderboardShowTime = 0;  // seconds since 1970

    int WholeScore() const { return Score + BestProgress; }
    void MergeFromOther(const LeagueInstanceCustomData& newest, const LeagueInstanceCustomData* last);
};

struct LeagueTypeCustomData : FeatureTypeCustomData {
    KEY("tsiv") int TimesSeenInfoView = 0;
    KEY("tier") int CurrentTier = 0;
    KEY("time") int64_t ChangedTimestamp = 0;  // of the tier; seconds since 1970
    void MergeFromOther(const LeagueTypeCustomData& newest, const LeagueTypeCustomData* last);
};

using LeagueEvent = LiveFeature<LeagueMetaData, LeagueInstanceCustomData, LeagueTypeCustomData>;

// ---- The contest ----

// Why there is no list.
enum class TournamentRequestError { NoError, UnknownError, SubmitWindowEnded, JoinWindowEnded, TournamentNotFound };
TournamentRequestError ErrorOf(const backend::ReplyStatus& status);

// What all of them need of the game.
struct LeagueServices : composition::SystemComposer {
    struct Needs {
        FeatureManager& features;
        backend::Backend& backend;
        accounts::ProfileAccess& profiles;
        levelplay::MainLevelsManager& levels;
        RewardGiver& rewards;
        analytics::IAnalytics& analytics;
    } needs;
};

class League {
public:
    struct Options {
        std::string type;  // in the schedule
        std::string name;  // of its rewards, for statistics
        std::string nameIfLost = name + "TournamentNotFound";
        std::function<const LeagueConfig&()> config;
        std::vector<LeagueEvent::Condition> conditions = {};  // besides the level
        // A won level's points, once the player is let in; by default they add up.
        std::function<void(LeagueInstanceCustomData&, int points)> counts = [](auto& data, int points) {
            data.Score += points;
        };
        int metaVersion = 1, oldestMetaVersion = 1;  // what newer ones have besides has a default
    };
    League(const LeagueServices& services, Options options);

    const Options options;
    const LeagueServices::Needs& needs;
    LeagueEvent event;
    const LeagueConfig& Config() const { return options.config(); }

    // ---- Taking part ----
    int QualifyingGoal() const { return event.Data() ? event.Meta()->QualifyingGoalAmount : 0; }
    bool HasQualified() const;
    bool HasJoined() const { return event.Data() && !event.Data()->JoinedInstanceId.empty(); }
    void Won(int points);                              // to be saved in the frame in which the level is won
    RewardGiver::Granted ClaimQualificationRewards();  // none if there is nothing to claim

    // ---- The list ----
    const TournamentLeaderboard* Latest() const { return latest ? &*latest : nullptr; }  // since this start
    Routine<TournamentRequestError> Synchronize();  // joins, or sends what was not sent; then asks who is where
    void Send();                                    // in the background, if there is something to send
    int PointsSoFar() const;                        // also on the way into it
    // Since he last saw the list he has a reward to fetch there, or is about to move up or down.
    bool HasNews() const;
    void ListWasShown();

    // ---- What it gives ----
    int Tier() const;
    int HighestTier() const;
    TournamentLeagueTierConfig TierConfig() const;
    LeagueSegment SegmentOf(int rank) const;
    TournamentRewards Rewards() const;
    std::vector<TournamentGroupGoalConfig> GroupGoals() const;
    std::vector<RewardGiver::Granted> ClaimGroupGoals();  // that the whole list has reached

    enum class End {
        TryLater,        // no answer: it has not ended yet
        Presented,       // with the final list
        TakenElsewhere,  // on his other phone
        NotFound,        // the list is gone, and there is a present for taking part
        NeverJoined      // the same, if he could have
    };
    struct Outcome {
        End end = End::TryLater;
        std::shared_ptr<const LeagueMetaData> meta;  // what it was about
        TournamentLeaderboard board;
        TournamentRewards prizes;  // of the tier that he was in
        int tier = 0, newTier = 0;
        LeagueSegment segment = LeagueSegment::Remain;
        std::vector<RewardGiver::Granted> rewards;  // his already
        int pointsTooLate = 0;                      // that never reached the service
    };
    Routine<Outcome> Finish();  // once its time is over

    template <class Event> Event About(Event report) const {  // with what all reports have in common
        report.FeatureType = options.type;
        report.FeatureInstanceId = event.Id();
        if (HasJoined()) report.TournamentId = event.Data()->TournamentBucketId;
        return report;
    }

private:
    using Error = TournamentRequestError;
    LeagueEvent::Options EventOptions();
    TournamentLeagueTiers Tiers() const;
    std::vector<ItemAmount> DefaultRewards() const;
    bool HasUnsentPoints() const;
    Json Points() const;

    Routine<Error> Join();
    Routine<Error> Submit();
    Routine<Error> AskForStatus();
    Routine<> SendAll();
    template <class Result> Error Take(const backend::Reply<Result>& reply, const std::string& id, const char* request);

    Outcome Settle();
    Outcome ThankForTakingPart(End end, const std::string& tag);

    std::optional<TournamentLeaderboard> latest;
    Fiber sending;
    On changed;
};

}  // namespace features::contests
