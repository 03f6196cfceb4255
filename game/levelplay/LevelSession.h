#pragma once

// The counters of one attempt. The board writes them; its moves counter and the statistics read them.

#include "game/levelplay/Levels.h"
#include "game/levelplay/PlayRecords.h"

namespace levelplay {

class LevelSession {
public:
    explicit LevelSession(LevelProxy level) : Level(std::move(level)) {}

    const LevelProxy Level;
    int MovesLeft = 0, MovesUsed = 0, Shuffles = 0, Points = 0;
    int LevelSeed = 0;

    // -1: the level's own seed, or a random one.
    void Reset(int levelSeed);
    void UseMove();
    void AddExtraMoves(int number, const std::string& source);
    const std::map<std::string, int>& ExtraMoves() const { return extraMoves; }
    int GetExtraMovesAddedBySource(const std::string& source) const;

    Event<> MovesChanged;
    Event<> Ended;

private:
    std::map<std::string, int> extraMoves;
};

}  // namespace levelplay
