#pragma once

// Whether a row has stayed as it was. Its rank does not matter, since that follows from what others have won.

#include "game/feature/leaderboard/Leaderboard.h"

namespace features {

inline bool IsSameRow(const TournamentLeaderboardEntry& one, const TournamentLeaderboardEntry& other) {
    const auto facts = [](const TournamentLeaderboardEntry& row) {
        return std::tie(row.ProfileId, row.Score, row.SortingRank, row.Type, row.LeaderboardUser.Name,
                        row.LeaderboardUser.Avatar.Id);
    };
    return facts(one) == facts(other);
}

}  // namespace features
