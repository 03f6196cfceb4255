#include "game/levelplay/LevelSession.h"

#include "engine/base/Random.h"

namespace levelplay {

void LevelSession::Reset(int levelSeed) {
    const auto level = Level.GetLevelAsset();
    LevelSeed = levelSeed >= 0     ? levelSeed
                : level->Seed >= 0 ? level->Seed
                                   : engine::GlobalRandom::Int(0, std::numeric_limits<int>::max());
    MovesLeft = level->Moves;
    MovesUsed = Shuffles = Points = 0;
    extraMoves.clear();
}

void LevelSession::UseMove() {
    --MovesLeft;
    ++MovesUsed;
    MovesChanged.Raise();
}

void LevelSession::AddExtraMoves(int number, const std::string& source) {
    MovesLeft += number;
    extraMoves[source] += number;
    MovesChanged.Raise();
}

int LevelSession::GetExtraMovesAddedBySource(const std::string& source) const {
    auto found = extraMoves.find(source);
    return found == extraMoves.end() ? 0 : found->second;
}

}  // namespace levelplay
