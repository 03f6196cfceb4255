#pragma once

// A board without a screen: as text, and played by a simple strategy. Levels are measured with it, and tests compare
// the text after every tap.

#include "game/match3/LevelSimulation.h"

namespace match3 {

// The picture that a level's file shows, with '|', '-', 'o' and '*' for rockets, bombs and magic, and '?' for a piece
// that the level's legend does not name.
std::string ToText(const LevelSimulation& simulation);

// Where a tap would set something off, one place for each cluster.
std::vector<Point> PossibleTaps(const LevelSimulation& simulation);

// What a player does who looks one tap ahead: takes large clusters, those that count for goals or touch something that
// does, and sets off what has power. None when no tap does anything.
std::optional<Point> ChooseTap(const LevelSimulation& simulation, Random& random);
std::optional<Point> ChooseRandomTap(const LevelSimulation& simulation, Random& random);

struct GameResult {
    bool won = false;
    bool stuck = false;  // no match was left
    int movesLeft = 0;
    int taps = 0;
    int shuffles = 0;
};

// A whole attempt. The seed decides the board, unless the level has one of its own, and the strategy's choices. Power pieces
// are placed before the first move, as by boosters.
using Strategy = std::optional<Point> (*)(const LevelSimulation&, Random&);
GameResult PlayGame(LevelSimulation& simulation, const Level& level, int seed, Strategy strategy = ChooseTap,
                    std::span<const std::string> powerPieces = {});

// What Level::CheckAuthored finds, or else that the strategy never wins: a good level is won in one of the first games.
std::vector<std::string> CheckByPlaying(const Level& level, const EntityTemplateDatabase& pieces,
                                        std::span<const std::string> characters);

}  // namespace match3
