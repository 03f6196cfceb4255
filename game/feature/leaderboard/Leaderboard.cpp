/*
 * Orders and ranks the rows of a tournament, and works out what a rank or a group's total brings.
 * The With functions leave their board as it is and return a changed copy, in which the player's
 * row stands at an earlier place or a row with pending points is added. Rewards, tiers and group
 * goals build on the resulting rank or score. The tier and the highest claimed goal belong to the
 * caller and are written through references.
 */
#include "game/feature/leaderboard/Leaderboard.h"

#include "game/foundation/Texts.h"

namespace features {

namespace {

// Some come twice, as among people.
constexpr std::string_view RandomNameTable =
    "Sarah Jacob Jennifer Keith Sally Eric Connor Madeleine Sam Una Steven Lillian Claire Bram Heather "
    "Ruth Harry Austin Steven Joan Bram Diana Carl Adam Brian Richard Cameron Jane Christian Trevor "
    "Sebastian Frank Liam Diana Arya Sally Julian Natalie Molly Ruth Jason Grace Faith Max Fiona "
    "Vladimir Diana Stephen Colin Keith Emma David Sally Colin Warren Alexander Lucas Wendy Nathan "
    "Lillian Anne Neil Sally Brandon Caroline Amelia Ruth Ryan Wanda Leah Jason Alexandra Jasmine Bella "
    "Nathan Sam Anna Matt Brandon Warren Oliver Sue Karen Dharma Rebecca Rachel Sean Suzy Amelia Oliver "
    "Benjamin Elizabeth Diana Eleanor Madonna Lisa Dylan John Gordon Jason Dorothy Amanda Dorothy Bella "
    "Christian Wanda Sarah Wanda Pippa Karen Matt Angela Amelia Michelle Karen Pippa Penelope Max "
    "Benjamin Joseph Line Alexander Michael Heather Stewart Michael Boris Dorothy Sam Wen Faith Jennifer "
    "Henrik Sofie Tracey Lauren Yvonne Chloe Alison Lucas Chloe Stewart Nicola Jane John Thomas Cameron "
    "Claire Joan Claire Jan Hannah Connor Abigail Heather Owen Emma Joshua Wanda Rachel Amanda Alexander "
    "Eric Dylan Andrew Trevor Robert Eric Brian Jan Pippa Brandon Dan Amelia Tamsel Nathan Rebecca Sam "
    "Hannah Carol Bernadette Jake Jennifer Stephen Olivia Nathan David Jack Colin Dan Mary Sue Dan "
    "Michael Chloe Lillian Maria Leonard William";

}  // namespace

void TournamentLeaderboard::SortByScore() {
    // Among equal scores the player's own row comes first; other rows with the same score keep the
    // order they had.
    std::ranges::stable_sort(Entries, std::greater{},
                             [](auto& entry) { return std::pair(entry.Score, entry.IsLocalUser()); });
}

void TournamentLeaderboard::CalculateRanks() {
    SortByScore();
    for (size_t i = 0; i < Entries.size(); ++i) {
        const bool isTie = i > 0 && Entries[i].Score == Entries[i - 1].Score;
        // Ties share a rank and the next score skips on: 9, 7, 7, 4 get the ranks 1, 2, 2, 4.
        Entries[i].Rank = Entries[i].SortingRank = isTie ? Entries[i - 1].Rank : static_cast<int>(i) + 1;
    }
}

// Shows the player's row where it stood before, while the other rows keep the ranks they have now.
// Without a submitted row, or with a previous rank below 1, the copy comes back unchanged.
TournamentLeaderboard TournamentLeaderboard::WithUserAt(int previousRank) const {
    auto board = *this;
    const int now = GetUserIndex();
    if (now < 0 || previousRank < 1) return board;
    auto own = std::move(board.Entries[static_cast<size_t>(now)]);
    own.SortingRank = previousRank;
    board.Entries.erase(board.Entries.begin() + now);
    auto* pending = GetEntryForType(EntryType::LocalUserPending);  // takes a place, but no rank
    // A pending row at or above the old place pushes it down by one: previous rank 3 with a
    // pending row in place 2 gives index 3, the fourth row. The pending row is read from this
    // board, so the erase above doesn't touch it.
    const int index = previousRank - 1 + (pending && pending->SortingRank <= previousRank);
    // A rank beyond the end puts the row last, as the list may have become shorter.
    const auto before = std::min(board.Entries.size(), static_cast<size_t>(index));
    board.Entries.insert(board.Entries.begin() + static_cast<int>(before), std::move(own));
    return board;
}

TournamentLeaderboard TournamentLeaderboard::WithPending(int points, features::LeaderboardUser shownAs) const {
    auto* own = GetEntryForType(EntryType::LocalUserSubmitted);
    auto board = *this;
    // Relies on rows sorted from high to low. The pending row goes above those with equal points:
    // 30 points among 50, 30, 20 take place 2.
    const auto below = std::ranges::find_if(board.Entries, [=](auto& entry) { return entry.Score <= points; });
    board.Entries.insert(below, {.ProfileId = own ? own->ProfileId : "",
                                 .Score = points,
                                 .SortingRank = static_cast<int>(below - board.Entries.begin()) + 1,
                                 .Rank = RankFor(points),
                                 .Type = EntryType::LocalUserPending,
                                 .LeaderboardUser = std::move(shownAs)});
    // An own row without points gives way to the pending one. It lies below that row, because the
    // search stopped at it or earlier, so the SortingRank just noted stays right.
    if (own && own->Score < 1) board.Entries.erase(board.Entries.begin() + board.GetUserIndex());
    return board;
}

int TournamentLeaderboard::PendingPlace() const {
    auto* pending = GetEntryForType(EntryType::LocalUserPending);
    // Counts places from 1, so 0 is free to mean that no row is pending.
    return pending ? static_cast<int>(pending - Entries.data()) + 1 : 0;
}

TournamentLeaderboard TournamentLeaderboard::WithPendingAt(int previousPlace) const {
    auto board = *this;
    const int now = PendingPlace();
    if (now < 1 || previousPlace < 1) return board;
    auto row = std::move(board.Entries[static_cast<size_t>(now - 1)]);
    // Entries still counts the pending row, so its size is the last place: with 5 rows a previous
    // place of 9 becomes 5, which is the end of the 4 that remain after the erase.
    row.SortingRank = std::min(previousPlace, static_cast<int>(Entries.size()));
    board.Entries.erase(board.Entries.begin() + now - 1);
    board.Entries.insert(board.Entries.begin() + row.SortingRank - 1, std::move(row));
    return board;
}

int TournamentLeaderboard::RankFor(int points) const {
    // Only higher scores of others count, so a tie shares the better rank, as in CalculateRanks.
    // The player's own rows are left out, or he would be ranked behind himself.
    return 1 + static_cast<int>(std::ranges::count_if(
                   Entries, [=](auto& entry) { return !entry.IsLocalUser() && entry.Score > points; }));
}

const TournamentLeaderboardEntry* TournamentLeaderboard::GetEntryForType(EntryType type) const {
    const auto found = std::ranges::find(Entries, type, &TournamentLeaderboardEntry::Type);
    return found == Entries.end() ? nullptr : &*found;
}

int TournamentLeaderboard::GetUserIndex() const {
    auto* own = GetEntryForType(EntryType::LocalUserSubmitted);
    return own ? static_cast<int>(own - Entries.data()) : -1;
}

int TournamentLeaderboard::GetUserRank() const {
    auto* own = GetEntryForType(EntryType::LocalUserSubmitted);
    return own ? own->Rank : -1;
}

int TournamentLeaderboard::GetUserScore() const {
    auto* own = GetEntryForType(EntryType::LocalUserSubmitted);
    return own ? own->Score : -1;
}

int TournamentLeaderboard::GetTotalScore() const {
    // Summed in 64 bits and capped at the largest int, so that many high scores can't overflow.
    // The pending row is left out, so a player who also has a submitted row counts once.
    int64_t total = 0;
    for (auto& entry : Entries)
        if (entry.Type != EntryType::LocalUserPending) total += entry.Score;
    return static_cast<int>(std::min<int64_t>(total, INT32_MAX));
}

std::string RandomNames::GetRandomName(const std::string& id) {
    // The table is split into words once, at the first call.
    static const auto names = [] {
        std::istringstream table{std::string(RandomNameTable)};
        return std::vector<std::string>{std::istream_iterator<std::string>(table), {}};
    }();
    // The name follows from the id alone, so a player keeps it from one call to the next. Adding
    // or removing a word in the table changes the remainder and can rename players.
    return names[Fingerprint64(id) % names.size()];
}

TournamentLeaderboard BuildLeaderboard(std::vector<TournamentLeaderboardEntry> rows,
                                       const std::vector<accounts::Profile>& profiles, const std::string& ownProfileId,
                                       const accounts::Profile& own) {
    for (auto& row : rows) {
        // While the own id is unknown, a row with an empty id must not pass for the player's.
        const bool isOwn = !ownProfileId.empty() && row.ProfileId == ownProfileId;
        if (isOwn) row.Type = EntryType::LocalUserSubmitted;
        // A profile from the list comes first, also for the player himself; his local one only
        // fills in when his is absent from it. Anybody else gets a made-up name and an empty
        // avatar.
        const auto known = std::ranges::find(profiles, row.ProfileId, &accounts::Profile::Id);
        if (known != profiles.end()) {
            row.LeaderboardUser = {known->Avatar, known->Name};
        } else if (isOwn) {
            row.LeaderboardUser = {own.Avatar, own.Name};
        } else {
            row.LeaderboardUser = {{}, RandomNames::GetRandomName(row.ProfileId)};
        }
    }
    return TournamentLeaderboard(std::move(rows));
}

// ---- Rewards for a rank ----

TournamentRewards::TournamentRewards(std::vector<TournamentRankReward> rewards, std::vector<ItemAmount> defaults)
    : rankRewards(std::move(rewards)), defaultRewards(std::move(defaults)) {
    // Where ranges overlap, the one that begins first wins: with 1-3 and 3-10, rank 3 gets the
    // reward of 1-3. Indices refer to this sorted order.
    std::ranges::stable_sort(rankRewards, {}, &TournamentRankReward::MinimumRank);
}

int TournamentRewards::GetRankRewardIndex(int rank) const {
    const auto found = std::ranges::find_if(
        rankRewards, [&](auto& one) { return one.MinimumRank <= rank && rank <= one.MaximumRank; });
    return found == rankRewards.end() ? NoReward : static_cast<int>(found - rankRewards.begin());
}

const std::vector<ItemAmount>& TournamentRewards::GetRankRewards(int rank) const {
    const int index = GetRankRewardIndex(rank);
    // The result refers into this object and must not be kept longer than it.
    return index == NoReward ? defaultRewards : rankRewards[static_cast<size_t>(index)].Rewards;
}

int TournamentRewards::GetMaximumRankToGetReward() const {
    int last = 0;
    // The range that begins last need not reach furthest: 1-50 and 2-10 give 50. Without any
    // ranges the result is 0.
    for (auto& one : rankRewards) last = std::max(last, one.MaximumRank);
    return last;
}

// ---- Tiers ----

TournamentLeagueTiers::TournamentLeagueTiers(std::vector<TournamentLeagueTierConfig> tiers,
                                             std::vector<ItemAmount> defaultRewards, int& tier)
    : tiers(std::move(tiers)), defaultRewards(std::move(defaultRewards)), tier(tier) {
    // There has to be a tier to look up even if none are configured. The member needs this-> here,
    // since the parameter of the same name has been moved from.
    if (this->tiers.empty()) this->tiers.emplace_back();
}

LeagueSegment TournamentLeagueTiers::GetSegmentForRank(int rank) const {
    auto& config = GetCurrentTierConfig();
    if (rank < 1) return LeagueSegment::Remain;  // he is not on the list
    // Promotion is checked before demotion, and the last tier has nothing above it. With
    // thresholds 3 and 8 in a middle tier, ranks 1 to 3 rise, 4 to 7 remain, and 8 or worse fall.
    if (rank <= config.ThresholdForPromotion && CurrentTier() < NumberOfTiers() - 1) return LeagueSegment::Promoted;
    // A demotion threshold of 0 turns demotion off; otherwise each rank would meet it.
    const bool isLow = config.ThresholdForDemotion > 0 && rank >= config.ThresholdForDemotion;
    return isLow && CurrentTier() > 0 ? LeagueSegment::Demoted : LeagueSegment::Remain;
}

void TournamentLeagueTiers::ResolveTier(int rankAtTournamentEnd) {
    // Decided once, before the tier changes, so a single result moves him by one tier at most.
    // Each further call would move him again.
    const auto segment = GetSegmentForRank(rankAtTournamentEnd);
    if (segment == LeagueSegment::Promoted) tier = CurrentTier() + 1;
    if (segment == LeagueSegment::Demoted) tier = CurrentTier() - 1;
}

// ---- Goals of the whole group ----

std::vector<TournamentGroupGoalConfig> SortedGoals(std::vector<TournamentGroupGoalConfig> goals) {
    // GroupGoalTrack needs its goals in this order, since RewardTrack searches thresholds that
    // never fall.
    std::ranges::stable_sort(goals, {}, &TournamentGroupGoalConfig::Amount);
    return goals;
}

RewardTrack GroupGoalTrack(const std::vector<TournamentGroupGoalConfig>& goals, int totalScore, int& highestClaimed) {
    // Each Amount counts from the beginning, not from the goal before. highestClaimed is an index
    // into these goals, -1 before the first, and must outlive the track.
    return {StepsOf(goals, &TournamentGroupGoalConfig::Amount), totalScore, TakenUpTo(highestClaimed)};
}

}  // namespace features
