#pragma once

// Players in the order of their points, and what that order gives: ranks, rewards, a tier, and goals of the whole group. All
// of it works on lists and on the feature's own record; LeaderboardList.h shows it.
//
// A contest makes the list anew from each answer of the service:
//
//     std::vector<TournamentLeaderboardEntry> rows;
//     for (auto& entry : answer.Entries) rows.push_back({.ProfileId = entry.Profile, .Score = entry.Score});
//     TournamentLeaderboard board = BuildLeaderboard(std::move(rows), answer.Profiles, answer.Own, profiles.GetLocalProfile());
//     text.SetText(fmt::format("{}.", board.GetUserRank()));
//
// A league moves up and down by the final rank. Its tier is a member of its record:
//
//     TournamentLeagueTiers tiers{config->Tiers, config->DefaultRewards, state->Tier};
//     auto granted = giver.Grant(tiers.GetRewardsForTierRank(rank), "League");      // by the tier that he was in
//     tiers.ResolveTier(rank);
//
// What all members have won together is a reward track (game/feature/RewardTrack.h) over the sum of their points:
//
//     auto goals = SortedGoals(config->GroupGoals);
//     auto track = GroupGoalTrack(goals, board.GetTotalScore(), data->HighestClaimedGoal);
//     while (auto goal = track.TakeNext()) Grant(goals[*goal].Rewards);

#include "game/accounts/Profile.h"
#include "game/economy/Items.h"
#include "game/feature/RewardTrack.h"

namespace features {

using economy::ItemAmount;

// ---- The list ----

enum class EntryType {
    OtherUser = 0,
    LocalUserSubmitted = 1,  // the player, as the service has him
    LocalUserPending = 2,    // the player with points that are still on their way
};

struct LeaderboardUser {
    KEY("a") accounts::Avatar Avatar;
    KEY("n") std::string Name;
};

struct TournamentLeaderboardEntry {
    KEY("i") std::string ProfileId;
    KEY("s") int Score = 0;
    int SortingRank = 0;  // where the list shows it; an older one lets the row climb from there
    int Rank = 0;
    KEY("t") EntryType Type = EntryType::OtherUser;
    KEY("u") features::LeaderboardUser LeaderboardUser;

    bool IsLocalUser() const { return Type != EntryType::OtherUser; }
};

class TournamentLeaderboard {
public:
    TournamentLeaderboard() = default;
    explicit TournamentLeaderboard(std::vector<TournamentLeaderboardEntry> entries) : Entries(std::move(entries)) {
        CalculateRanks();
    }

    std::vector<TournamentLeaderboardEntry> Entries;

    // And the order: equal scores share a rank, the player first among them; the next rank is as far down as it stands.
    void CalculateRanks();
    void SortByScore();  // ranks stay
    // The same with the player's row where it was before, so that the list can let it climb from there.
    TournamentLeaderboard WithUserAt(int previousRank) const;

    // With a further row of his where points that don't count yet would bring him; all others keep their ranks. Whoever
    // has nothing that counts has only that row.
    TournamentLeaderboard WithPending(int points, features::LeaderboardUser shownAs) const;
    // The same with that row where it was before.
    TournamentLeaderboard WithPendingAt(int previousPlace) const;
    int PendingPlace() const;       // of that row, from 1; 0 without one
    int RankFor(int points) const;  // that he would have

    // Of the player's own row; -1 without one.
    int GetUserIndex() const;
    int GetUserRank() const;
    int GetUserScore() const;
    const TournamentLeaderboardEntry* GetEntryForType(EntryType type) const;
    int GetTotalScore() const;
};

// Says who each row's player is. Whoever has no profile gets a name by chance, always the same.
TournamentLeaderboard BuildLeaderboard(std::vector<TournamentLeaderboardEntry> rows,
                                       const std::vector<accounts::Profile>& profiles, const std::string& ownProfileId,
                                       const accounts::Profile& own);
struct RandomNames {
    static std::string GetRandomName(const std::string& id);
};

// ---- Rewards for a rank ----

struct TournamentRankReward {
    KEY("MinimumRank") int MinimumRank = 0;  // both included
    KEY("MaximumRank") int MaximumRank = 0;
    KEY("Rewards") std::vector<ItemAmount> Rewards;
};

class TournamentRewards {
public:
    static constexpr int NoReward = INT32_MAX;

    TournamentRewards() = default;
    TournamentRewards(std::vector<TournamentRankReward> rankRewards, std::vector<ItemAmount> defaultRewards);

    const std::vector<ItemAmount>& GetRankRewards(int rank) const;  // the default for who has none
    int GetRankRewardIndex(int rank) const;                         // 0 is the best; NoReward
    int GetMaximumRankToGetReward() const;                          // 0: nobody gets any

private:
    std::vector<TournamentRankReward> rankRewards;
    std::vector<ItemAmount> defaultRewards;
};

// ---- Tiers of a league, the lowest first ----

struct TournamentLeagueTierConfig {
    KEY("Identifier") std::string Identifier;  // For organization only
    DESCRIPTION("Players at or above this rank are promoted to the next tier; e.g. if 10, players 1-10 are promoted")
    KEY("ThresholdForPromotion") int ThresholdForPromotion = 0;  // below 1: none
    DESCRIPTION("Players at or below this rank are demoted to the previous tier; e.g. if 41, players 41-50 are demoted")
    KEY("ThresholdForDemotion") int ThresholdForDemotion = 0;  // the same
    KEY("RankRewards") std::vector<TournamentRankReward> RankRewards;
};

enum class LeagueSegment { Remain = 0, Demoted = 1, Promoted = 2 };

class TournamentLeagueTiers {
public:
    TournamentLeagueTiers(std::vector<TournamentLeagueTierConfig> tiers, std::vector<ItemAmount> defaultRewards,
                          int& tier);  // the record's

    int CurrentTier() const { return std::clamp(tier, 0, NumberOfTiers() - 1); }
    int NumberOfTiers() const { return static_cast<int>(tiers.size()); }
    const TournamentLeagueTierConfig& GetCurrentTierConfig() const { return tiers[static_cast<size_t>(CurrentTier())]; }

    LeagueSegment GetSegmentForRank(int rank) const;
    void ResolveTier(int rankAtTournamentEnd);
    TournamentRewards Rewards() const { return {GetCurrentTierConfig().RankRewards, defaultRewards}; }
    std::vector<ItemAmount> GetRewardsForTierRank(int rankAtTournamentEnd) const {
        return Rewards().GetRankRewards(rankAtTournamentEnd);
    }

private:
    std::vector<TournamentLeagueTierConfig> tiers;
    std::vector<ItemAmount> defaultRewards;
    int& tier;
};

// ---- Goals of the whole group ----

struct TournamentGroupGoalConfig {
    KEY("GoalAmount") int Amount = 0;
    KEY("Rewards") std::vector<ItemAmount> Rewards;
};
std::vector<TournamentGroupGoalConfig> SortedGoals(std::vector<TournamentGroupGoalConfig> goals);
RewardTrack GroupGoalTrack(const std::vector<TournamentGroupGoalConfig>& goals, int totalScore, int& highestClaimed);

// What the schedule says of one contest, if it says anything, in place of what holds for all.
template <class T> const std::vector<T>& OwnOrCommon(const std::vector<T>& own, const std::vector<T>& common) {
    return own.empty() ? common : own;
}

}  // namespace features
