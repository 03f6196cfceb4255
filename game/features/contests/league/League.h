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
//     league.event.Always().Ended                     // the same, until a screen has shown it
//
// What is sent is the whole score of the contest, and the service keeps the highest: nothing counts twice, and what
// could not be sent goes along with the next win. How a level's points are counted is the contest's own (`counts`).

#include "game/accounts/Profile.h"
#include "game/backend/Backend.h"
#include "game/backend/BrokenLine.h"
#include "game/backend/Contests.h"
#include "game/composition/SystemComposer.h"
#include "game/feature/RewardGiver.h"
#include "game/feature/leaderboard/Leaderboard.h"
#include "game/foundation/Configuration.h"
#include "game/levelplay/MainLevels.h"
#include "game/liveops/LiveFeature.h"

namespace story {
class AvailableChapters;
}

namespace features::contests {

using namespace economy;
using namespace liveops;

// ---- Settings, and what the schedule says of one contest in their place ----

struct LeagueConfig {
    KEY("Enabled") REQUIRED bool FeatureEnabled = false;
    DESCRIPTION("Required level to have reached to unlock the feature")
    KEY("LevelRequired") int LevelRequired = 0;
    DESCRIPTION("Tournament will not activate if player has fewer than this many levels left to play")
    KEY("MinimumLevelsBeforeEndOfContent") int MinimumLevelsRemaining = 0;
    DESCRIPTION("Tournament will not activate if player has fewer than this many levels left to play")
    KEY("MinimumLevelsRemaining") int MinimumLevelsLeft = 0;  // the same, by its name in the leagues
    int LeastLevels() const { return std::max(MinimumLevelsRemaining, MinimumLevelsLeft); }
    KEY("RankRewards") std::vector<TournamentRankReward> RankRewards;  // of a contest without tiers
    DESCRIPTION("If no reward for the specific tier+rank is defined the player gets this (for participating).")
    KEY("DefaultRewards") std::vector<ItemAmount> DefaultRewards;
    DESCRIPTION("Goal to reach in order to qualify for tournament")
    KEY("QualifyingGoalAmount") int QualifyingGoalAmount = 0;  // of those whose schedule names none
    DESCRIPTION("Awarded upon reaching the qualifying goal.")
    KEY("QualificationRewards") std::vector<ItemAmount> QualificationRewards;
    KEY("Tiers") std::vector<TournamentLeagueTierConfig> Tiers;  // the lowest first
    DESCRIPTION("Rewards given when cumulative score of everyone participating reaches a threshold")
    KEY("GroupGoals") std::vector<TournamentGroupGoalConfig> GroupGoals;
    DESCRIPTION("For how many feature instances the info view should be shown.")
    KEY("TimesToShowInfoView") int TimesToShowInfoView = 0;
    DESCRIPTION(
        "Time in seconds before the leaderboard can be shown automatically. This field is ignored if the value entered "
        "is negative.")
    KEY("MinimumAutomaticLeaderboardInterval") int MinimumAutomaticLeaderboardInterval = 0;
};

struct LeagueMetaData : FeatureMetaData {
    KEY("ObjectiveType") std::string ObjectiveType = "PowerPieces";  // or other pieces, as in "Collect-Cookie-Red"
    DESCRIPTION("Goal to reach in order to qualify for tournament")
    KEY("QualifyingGoalAmount") int QualifyingGoalAmount = 0;
    KEY("EnableGroupGoals") bool EnableGroupGoals = false;
    KEY("MinimumHoursRemainingToActivate") int MinimumHoursRemainingToActivate = 0;
    DESCRIPTION(
        "Tournament will not activate if player has fewer than this many levels left to play. -1 means that the value "
        "set in the config is used.")
    KEY("MinimumLevelsBeforeEndOfContent") int MinimumLevelsRemaining = -1;
    DESCRIPTION(
        "Tournament will not activate if player has fewer than this many levels left to play. -1 means that the value "
        "set in the config is used.")
    KEY("MinimumLevelsRemaining") int MinimumLevelsLeft = -1;
    int LeastLevels() const { return std::max(MinimumLevelsRemaining, MinimumLevelsLeft); }
    KEY("GroupGoals") std::vector<TournamentGroupGoalConfig> GroupGoals;
    KEY("Tiers") std::vector<TournamentLeagueTierConfig> Tiers;
    DESCRIPTION("If no reward for the specific tier+rank is defined the player gets this (for participating).")
    KEY("DefaultRewards") std::vector<ItemAmount> DefaultRewards;
    KEY("RankRewards") std::vector<TournamentRankReward> RankRewards;
    // Below 1: all. For who has won all of its levels.
    DESCRIPTION(
        "The number of chapters in the release to target with the feature. This is needed when a version has several "
        "days so that the users at the correct day are targeted.")
    KEY("TargetChapter") int TargetChapter = -1;
};

// ---- What the player has ----

struct LeagueInstanceCustomData : FeatureInstanceCustomData {
    KEY("jii") std::string JoinedInstanceId;  // empty until he is in a list
    KEY("tbi") std::string TournamentBucketId;
    KEY("qgp") int QualifyingGoalProgress = 0;
    KEY("tl") int PointsTooLate = 0;  // of levels won after its end
    KEY("hcqr") bool HasClaimedQualifyingReward = false;
    KEY("s") int Score = 0;                    // adds up from level to level
    KEY("l") int LevelProgress = 0;            // levels won since he was let in
    KEY("tb") int TriesBefore = 0;             // that the next level had taken when it began
    KEY("plp") int PendingLeagueProgress = 0;  // the run that is not saved yet
    KEY("rp") int RiskedProgress = 0;          // so much of it he has chosen to climb on with
    KEY("re") int RunsEnded = 0;               // saved or lost
    KEY("lpsse") int LevelsPlayedSinceScoreEvent = 0;
    KEY("bp") int BestProgress = 0;    // of those that count the best run in place of that
    KEY("ss") int SubmittedScore = 0;  // what the service is known to have
    KEY("lgric") int HighestClaimedGroupRewardIndex = -1;
    // On two phones: to be taken back once.
    KEY("qpt") bool QualificationPaidTwice = false;
    KEY("gpt") std::vector<int> GroupGoalsPaidTwice;
    KEY("ivs") bool InfoViewShown = false;
    // Where the screens go on from.
    KEY("lslr") int LastShownLeaderboardRank = 0;
    KEY("lspp") int LastShownPendingPlace = 0;  // of the run that is not saved yet
    KEY("lsqp") int LastShownQualificationProgress = 0;
    KEY("lsggp") int LastShownGroupGoalProgress = 0;
    KEY("lst") int64_t LeaderboardShowTime = 0;  // by itself; seconds since 1970

    int WholeScore() const { return Score + BestProgress; }
    void EndRun() {
        ++RunsEnded;
        PendingLeagueProgress = RiskedProgress = LevelsPlayedSinceScoreEvent = LastShownPendingPlace = 0;
    }
    void MergeFromOther(const LeagueInstanceCustomData& newest, const LeagueInstanceCustomData* last);
};

// ---- How it ended ----

enum class LeagueEnd {
    TryLater,        // no answer: it has not ended yet
    Presented,       // with the final list
    TakenElsewhere,  // on his other phone
    NotFound,        // the list is gone, and there is a present for taking part
    NeverJoined      // the same, if he could have
};

// What has come out of a contest, and the gift that it lies in.
struct LeagueGift {
    KEY("t") GiftRewardTier Tier = GiftRewardTier::Regular;
    KEY("i") std::vector<ItemAmount> Items;  // his already
    RewardGiver::Granted granted;            // while the counters wait for its show; none once the game was closed
};

// All that the screens tell of an end. It is kept, since the game may be closed before he has seen it.
struct LeagueOutcome {
    KEY("e") LeagueEnd end = LeagueEnd::TryLater;
    KEY("id") std::string FeatureInstanceId;
    KEY("tb") std::string TournamentBucketId;
    KEY("o") std::string ObjectiveType;
    KEY("b") std::vector<TournamentLeaderboardEntry> Entries;  // the final list
    KEY("p") int PreviousRank = 0;                             // where he last saw himself
    KEY("rr") std::vector<TournamentRankReward> RankRewards;   // of the tier that he was in
    KEY("dr") std::vector<ItemAmount> DefaultRewards;
    KEY("gg") std::vector<TournamentGroupGoalConfig> GroupGoals;
    KEY("gp") int GroupProgress = 0;  // what all had when he last looked
    KEY("gc") int GroupClaimed = -1;  // and the last of their presents that he had then
    KEY("gs") std::vector<LeagueGift> groupGifts;
    KEY("t") int tier = 0;
    KEY("nt") int newTier = 0;
    KEY("ht") int highestTier = 4;  // of that league; earlier versions kept none, and all had five
    KEY("s") LeagueSegment segment = LeagueSegment::Remain;
    KEY("up") int lastToGoUp = 0;  // ranks; 0: nobody, and earlier versions kept none
    KEY("dn") int firstToGoDown = 0;
    KEY("r") std::vector<LeagueGift> rewards;
    KEY("l") int pointsTooLate = 0;  // that never reached the service

    TournamentLeaderboard Board() const { return TournamentLeaderboard(Entries); }
    TournamentRewards Prizes() const { return {RankRewards, DefaultRewards}; }
    LeagueSegment SegmentOf(int rank) const;
    LeagueOutcome ForLater() const;  // without the counters that wait
};

struct LeagueTypeCustomData : FeatureTypeCustomData {
    KEY("tsiv") int TimesSeenInfoView = 0;
    KEY("tier") int CurrentTier = 0;
    KEY("time") int64_t ChangedTimestamp = 0;       // of the tier; seconds since 1970
    KEY("end") std::optional<LeagueOutcome> Ended;  // that he has not seen on this phone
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
        InventoryService& inventory;
        analytics::IAnalytics& analytics;
        story::AvailableChapters& chapters;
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
        std::function<void(LeagueInstanceCustomData&)> begun = {};
        // He is in a list, where the service may have points of his that this phone doesn't know.
        std::function<void(LeagueInstanceCustomData&, int points)> joined = {};
        bool thanksWhoNeverJoined = true;            // who was let in; else he only gets what he has earned on the way
        bool opensRegularly = false;                 // its list, by itself; else only when there is news
        int metaVersion = 1, oldestMetaVersion = 1;  // what newer ones have besides has a default
    };
    League(const LeagueServices& services, Options options);

    const Options options;
    const LeagueServices::Needs& needs;
    LeagueEvent event;
    const LeagueConfig& Config() const { return options.config(); }

    // ---- Taking part ----
    std::optional<std::string> Objective() const;  // what its levels count, as the schedule says; none while it is off
    int QualifyingGoal() const;
    bool HasQualified() const;
    bool HasJoined() const { return event.Data() && !event.Data()->JoinedInstanceId.empty(); }
    void Won(int points);                              // to be saved in the frame in which the level is won
    RewardGiver::Granted ClaimQualificationRewards();  // none if there is nothing to claim

    // ---- The list ----
    const TournamentLeaderboard* Latest() const { return latest ? &*latest : nullptr; }  // since this start
    bool IsListOld() const;                         // or has not come yet: his place may be another one by now
    Routine<TournamentRequestError> Synchronize();  // joins, or sends what was not sent; then asks who is where
    void Send();                                    // in the background, if there is something to send
    void Refresh();                                 // in the background, all of it
    bool IsRefreshing() const { return !sending.IsTerminated(); }
    Event<int> PointsAccepted;                                           // by the service: all that he has
    bool IsOutOfReach() const { return latestError != Error::NoError; }  // when the service was last asked
    bool AsksInVain() const { return line.IsStillBroken(); }
    int PointsSoFar() const;  // with those on the way, until he is let in
    // Since he last saw the list he has a reward to fetch there, or is about to move up or down; or it is time to see it.
    bool HasNews() const;
    void ListWasShown(bool cameByItself);
    int PreviousRank() const;  // from which his name climbs; his rank if it stays there

    // ---- What it gives ----
    int Tier() const;
    int HighestTier() const;
    bool HasTiers() const { return HighestTier() > 0; }  // else nobody moves up or down
    TournamentLeagueTierConfig TierConfig() const;
    LeagueSegment SegmentOf(int rank) const;
    TournamentRewards Rewards() const;
    std::vector<TournamentGroupGoalConfig> GroupGoals() const;
    std::vector<LeagueGift> ClaimGroupGoals();  // that the whole list has reached

    using End = LeagueEnd;
    using Outcome = LeagueOutcome;
    Routine<Outcome> Finish();  // once its time is over

    // ---- For who tries its screens ----
    std::vector<TournamentLeaderboardEntry> madeUp;  // players besides those of the service
    void MakeUpPlayers(const std::function<int(int place)>& points);
    bool climbsAgain = false;  // his name, from the last place, whenever the list opens
    bool givesAgain = false;   // its end comes, with all rewards, at each visit to the map

    template <class Event> Event About(Event report) const {  // with what all reports have in common
        report.FeatureType = options.type;
        report.FeatureInstanceId = event.Id();
        if constexpr (requires { report.TournamentId; })
            if (HasJoined()) report.TournamentId = event.Data()->TournamentBucketId;
        return report;
    }

private:
    using Error = TournamentRequestError;
    using Priority = backend::Priority;
    LeagueEvent::Options EventOptions();
    TournamentLeagueTiers Tiers() const;
    std::vector<ItemAmount> DefaultRewards() const;
    bool HasUnsentPoints() const;
    Json Points() const;

    struct Request {
        const char* type;  // "Join"
        std::string id;    // by which its sample and its error are known
        explicit Request(const char* type);
    };
    template <class Parameters, class Result>
    Routine<backend::Reply<Result>> Ask(Request request, backend::Endpoint<Parameters, Result> endpoint,
                                        Parameters parameters, Priority priority = Priority::Interactive);
    std::vector<TournamentGroupGoalConfig> GroupGoalsOf(const LeagueMetaData& meta) const;
    void TakeBackWhatCameTwice(LeagueInstanceCustomData& data, const LeagueMetaData& meta);
    Routine<Error> Exchange();
    Routine<Error> Join();
    Routine<Error> Submit(Priority forList = Priority::Interactive);
    Routine<Error> AskForStatus(Priority priority = Priority::Interactive);
    Routine<Error> JoinAnewIfLost(Error error);
    Routine<> SendAll();
    template <class Result>
    Error Take(const backend::Reply<Result>& reply, const std::string& id, const Request& request);

    LeagueGift Give(const std::vector<ItemAmount>& items, const std::string& tag, GiftRewardTier tier) const;
    Outcome Ended(Outcome outcome);
    TournamentLeaderboard WithMadeUp(TournamentLeaderboard board) const;
    Outcome Settle();
    Outcome ThankForTakingPart(End end, const std::string& tag);

    std::optional<TournamentLeaderboard> latest;
    std::string listed;    // the contest whose list that is
    int64_t listedAt = 0;  // by the service's clock
    TournamentRequestError latestError = TournamentRequestError::NoError;
    backend::BrokenLine line;
    int refusedScore = 0;  // by the service; he sends it again when he looks at the list
    Fiber sending;
    On changed;
};

}  // namespace features::contests
