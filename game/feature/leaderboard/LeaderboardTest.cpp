/*
 * Checks ranks, rewards, tiers and group goals on small lists whose results can be worked out by
 * hand, without a scene or a service. Most cases lie right at a border: equal scores, the first
 * and last rank of a range, a total just short of a goal. Tiers and goals write their result into
 * a number that the test owns, and it is read back from there.
 */
#include "game/feature/leaderboard/Leaderboard.h"

#include <gmock/gmock.h>

#include "game/feature/leaderboard/spare/IsSameRow.h"

namespace features {

using testing::ElementsAre;

TEST(LeaderboardTest, EqualScoresShareARank) {
    // Sorted, the scores are 50, 40, 40, 10. Both 40s are second, and 10 is fourth since three
    // rows stand above it.
    TournamentLeaderboard board({{.ProfileId = "a", .Score = 40}, {.Score = 10}, {.Score = 50}, {.Score = 40}});
    std::vector<int> ranks;
    for (auto& entry : board.Entries) ranks.push_back(entry.Rank);
    EXPECT_THAT(ranks, ElementsAre(1, 2, 2, 4));
    EXPECT_EQ(board.GetTotalScore(), 140);
    EXPECT_EQ(board.GetUserRank(), -1) << "the player is not on it";
}

TEST(LeaderboardTest, ARowStaysTheSameWhateverItsRank) {
    const TournamentLeaderboardEntry row{.ProfileId = "a", .Score = 40, .Rank = 2};
    auto other = row;
    other.Rank = 3;
    EXPECT_TRUE(IsSameRow(row, other));
    other.Score = 50;
    EXPECT_FALSE(IsSameRow(row, other));
}

TEST(LeaderboardTest, KnowsWhoIsWho) {
    accounts::Profile known, own;
    known.Id = "b";
    known.Name = "Belinda";
    own.Name = "Rose";
    // By score the order becomes b, c, me. Only b has a profile in the list; the player's name
    // comes from his own one, and c gets a name made from the id.
    const std::vector<TournamentLeaderboardEntry> rows{
        {.ProfileId = "me", .Score = 7}, {.ProfileId = "b", .Score = 9}, {.ProfileId = "c", .Score = 8}};
    auto board = BuildLeaderboard(rows, {known}, "me", own);
    EXPECT_EQ(board.GetUserRank(), 3);
    EXPECT_EQ(board.GetUserIndex(), 2);
    EXPECT_EQ(board.GetUserScore(), 7);
    EXPECT_EQ(board.Entries[0].LeaderboardUser.Name, "Belinda");
    EXPECT_EQ(board.Entries[1].LeaderboardUser.Name, RandomNames::GetRandomName("c"));
    EXPECT_EQ(board.Entries[2].LeaderboardUser.Name, "Rose");
    EXPECT_EQ(BuildLeaderboard({{.ProfileId = ""}}, {}, "", own).GetUserIndex(), -1) << "nobody has no id";
}

TEST(LeaderboardTest, ARankGivesRewardsAndMovesBetweenTiers) {
    // Given out of order on purpose: the index counts from the best range, so rank 5 falls into 4
    // to 10 and gives 2, although that range comes first here.
    const std::vector<TournamentRankReward> rewards{
        {4, 10, {{"Coin", 10}}}, {1, 1, {{"Coin", 100}}}, {2, 3, {{"Coin", 50}}}};
    const TournamentRewards ranked(rewards, {{"Coin", 1}});
    EXPECT_EQ(ranked.GetRankRewardIndex(1), 0);
    EXPECT_EQ(ranked.GetRankRewardIndex(5), 2);
    EXPECT_EQ(ranked.GetRankRewardIndex(11), TournamentRewards::NoReward);
    EXPECT_EQ(ranked.GetRankRewards(11)[0].Amount, 1) << "for taking part";
    EXPECT_EQ(ranked.GetMaximumRankToGetReward(), 10);

    const std::vector<TournamentLeagueTierConfig> tiers{
        {"Clay", 10, 41, {}}, {"Wood", 10, 41, rewards}, {"Gold", 10, 41, {}}};
    struct Case {
        int tier, rank, after;
    };
    // Both thresholds belong to their zone: 10 goes up and 41 goes down, while 11 and 40 stay. The
    // top and bottom tiers have nowhere further to go. A tier out of range is first brought into
    // it: 7 counts as 2 and falls to 1, -1 counts as 0 and rises to 1.
    for (auto& [tier, rank, after] : std::vector<Case>{{1, 10, 2},
                                                       {1, 11, 1},
                                                       {1, 40, 1},
                                                       {1, 41, 0},
                                                       {2, 1, 2},
                                                       {0, 50, 0},
                                                       {7, 50, 1},  // a tier that is gone
                                                       {-1, 1, 1},
                                                       {1, -1, 1}}) {  // not on the list
        int now = tier;
        TournamentLeagueTiers(tiers, {}, now).ResolveTier(rank);
        EXPECT_EQ(std::clamp(now, 0, 2), after) << tier << ", rank " << rank;
    }
    int still = 1;
    // Taken as a real threshold, -1 would demote everybody, as 50 is not above it in the list.
    TournamentLeagueTiers({{"A", -1, -1, {}}, {"B", -1, -1, {}}, {"C", -1, -1, {}}}, {}, still).ResolveTier(50);
    EXPECT_EQ(still, 1) << "no threshold moves nobody";
}

TEST(LeaderboardTest, GoalsOfTheGroupArePaidOnce) {
    const auto goals = SortedGoals({{5000, {}}, {1000, {}}, {2500, {}}});
    // No goal is claimed yet. The first track takes goals 0 and 1, as 2500 just reaches the
    // second, and notes that here; so the next track finds nothing new until 5000.
    int claimed = -1;
    EXPECT_THAT(GroupGoalTrack(goals, 2500, claimed).TakeAll(), ElementsAre(0, 1));
    EXPECT_THAT(GroupGoalTrack(goals, 4999, claimed).TakeAll(), ElementsAre());
    EXPECT_EQ(goals[2].Amount, 5000);
}

TEST(LeaderboardTest, PointsThatAreNotSavedMoveNobody) {
    const TournamentLeaderboard board(
        {{.Score = 50}, {.Score = 40, .Type = EntryType::LocalUserSubmitted}, {.Score = 30}, {.Score = 20}});
    struct Case {
        int pending, index, rank;
    };
    // His rank is counted among the others only: 35 stands below his own 40 at index 2, yet would
    // be second, after 50 alone. With equal points the pending row comes before his own.
    for (auto& [pending, index, rank] : {Case{60, 0, 1}, {40, 1, 2}, {35, 2, 2}, {10, 4, 4}}) {
        const auto shown = board.WithPending(pending, {.Name = "Not saved"});
        EXPECT_EQ(shown.Entries[index].Type, EntryType::LocalUserPending) << pending;
        EXPECT_EQ(shown.Entries[index].Rank, rank) << pending;
        EXPECT_EQ(shown.GetUserRank(), 2) << pending;
        EXPECT_EQ(shown.Entries.back().Rank, 4) << pending;
        EXPECT_EQ(shown.GetTotalScore(), 140);
    }
    // His row has no points that count, so the pending one takes its stead and the list stays at
    // three.
    const TournamentLeaderboard beginner(
        {{.Score = 50}, {.Score = 30}, {.Score = 0, .Type = EntryType::LocalUserSubmitted}});
    const auto once = beginner.WithPending(40, {.Name = "Not saved"});
    EXPECT_EQ(once.Entries.size(), 3u) << "he is there once";
    EXPECT_EQ(once.Entries[1].Type, EntryType::LocalUserPending);
    const TournamentLeaderboard others({{.Score = 50}, {.Score = 30}});
    EXPECT_EQ(others.WithPending(40, {.Name = "Not saved"}).PendingPlace(), 2) << "the service has no row of his yet";

    // The pending row takes index 0 but no rank, so rank 4 lies at index 4, after the row with 20
    // points that has the same rank.
    const auto climbing = board.WithPending(60, {.Name = "Not saved"}).WithUserAt(4);
    EXPECT_EQ(climbing.GetUserIndex(), 4) << "below all, and below that row";
}

}  // namespace features
