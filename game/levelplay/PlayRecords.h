#pragma once

// What the parts of a level's play tell each other.

#include "engine/types/Marks.h"
#include "game/foundation/Names.h"

namespace levelplay {

enum class LevelEndState { Undetermined, Completed, Failed, Abandoned };
enum class PostLevelPlayedAction { Exit, Retry, NextLevel };

// How a continue was paid.
namespace ContinueType {
inline constexpr auto Coins = "Coins", Purchase = "Purchase", Ads = "Ads";
}
// Where extra moves came from.
namespace ExtraMovesSource {
inline constexpr auto Continue = "Continue", GamePiece = "GamePiece", InGameBooster = "InGameBooster",
                      PreGameBooster = "PreGameBooster", PreGameAds = "PreGameAds", ContinueAds = "ContinueAds",
                      InGameAds = "InGameAds";
}

struct LevelEndResult {
    LevelEndState state = LevelEndState::Undetermined;
    bool unableToContinue = false;  // this failure admits no offer of more moves
};

struct KeepPlayingResult {
    int moves = 0;
    bool shouldContinue = false;
    std::string continueType;
};

struct BoosterInfo {
    std::string id;  // of the inventory item
    bool isFree = false, isUnlimited = false, isSelected = false, isPregame = false;
    int inventoryAmount = 0;
};
struct BoosterAmount {
    KEY("id") std::string Id;
    KEY("count") int Count = 0;
    std::string ToString() const { return fmt::format("{}x{}", Count, Id); }
};

// What the player chose before the level.
struct LevelStartInfo {
    std::vector<BoosterInfo> SelectedRegularPregameBoosters, SelectedUnlimitedPregameBoosters;
    std::vector<BoosterAmount> BoosterInventory;
    bool DidStart = false;
    bool RequestExtraMoves = false;
    int UnlimitedLivesTimeLeft = 0;  // seconds
};

// A goal of a level, for statistics.
struct CollectGoalData {
    KEY("type") std::string Type;        // of the pieces
    KEY("goal") int Goal = 0;            // how many; once the level is played, those that are left
    KEY("distance") float Distance = 0;  // the work that this still is, see GetRemainingGoals
};

// What an attempt has come to.
struct LevelPlayedInfo {
    LevelEndState EndState = LevelEndState::Undetermined;
    int LevelSeed = 0;
    int Score = 0, Stars = 0;
    int MovesUsed = 0, MovesLeftBeforeAftermath = 0;
    int Shuffles = 0, GoalPiecesCollected = 0, IngameBoostersUsed = 0;
    int TotalUselessMoves = 0, BiggestStreakOfUselessMoves = 0;
    std::vector<int> GoalsDistancePerMove;
    std::vector<CollectGoalData> GoalsLeft;
    std::map<std::string, int> extraMovesAdded;  // by source

    int GetMovesAddedBySource(const std::string& source) const {
        auto found = extraMovesAdded.find(source);
        return found == extraMovesAdded.end() ? 0 : found->second;
    }
};

}  // namespace levelplay
