#pragma once

// What counts in a league while a level is played, as its schedule says: "Collect-Cookie-Red" are the red pieces of
// that kind, "Collect-Cookie" those of any colour, and anything else power pieces, the stronger the more. A counter
// beside the board goes with it, "+3" where a tap has brought some, what a win has brought, and what would be lost by
// leaving.
//
//     LevelGoal goal{needs.goals, {.name = "CollectionLeague", .objective = [this] { return league.Objective(); }}};
//     On decided{needs.results.LevelDecided, [this](const LevelResult& level) {
//         if (level.IsWon()) league.Won(level.Counted("CollectionLeague"));
//     }};

#include "game/composition/SystemComposer.h"
#include "game/features/contests/league/LeagueViews.h"
#include "game/levelplay/Aftermath.h"
#include "game/levelplay/AroundLevel.h"
#include "game/levelplay/LevelResult.h"
#include "game/match3/Pieces.h"

namespace features::contests {

struct TournamentGoalData {
    explicit TournamentGoalData(const std::string& objective);

    bool collectsPieces = false;
    std::string EntityID;  // none: nothing counts
    std::string ColorVisualName;
    std::optional<match3::ColorType> ColorType;  // none: any

    int PointsFor(const match3::Entity& piece) const;
    int PointsFor(const levelplay::CoinAftermath::Plan& spareMoves) const;
    ObjectiveLook Look() const;
};

struct LevelGoalServices : composition::SystemComposer {
    struct Needs {
        levelplay::PlayLevelFactory& playLevels;
        levelplay::LevelResults& results;
        levelplay::LevelPlaces& places;
        levelplay::CoinAftermath& aftermath;
    } needs;
    int gainShownAt = -1;  // the frame: a tap may count in two leagues, and their numbers don't cover each other
};

class LevelGoal {
public:
    struct Options {
        std::string name;                                       // of what is counted, and of its places around a level
        std::string title;                                      // as the player knows it
        std::function<std::optional<std::string>()> objective;  // none while nothing counts
        std::function<int()> alsoAtStake = [] { return 0; };    // points of former levels that are lost with this one
        std::function<bool()> canSave = [] { return false; };   // what is at stake
        levelplay::LevelPart start = {};                        // how he stands, before a level
        std::function<std::string(int)> reportLoss = {};        // that many points, in words for statistics
    };
    LevelGoal(LevelGoalServices& services, Options options);

private:
    void Follow(levelplay::PlayLevelImplementation& game);
    void Count(int points);
    Routine<> ShowGain(levelplay::GameBoard& board, bool isWon);
    int SoFar() const { return needs.results.Counted(options.name); }
    levelplay::LevelPart Part(const char* look, std::function<std::string()> text, std::function<bool()> isThere = {});
    levelplay::LevelPart Loss();
    int AtStake() const { return SoFar() + options.alsoAtStake(); }

    LevelGoalServices& services;
    const LevelGoalServices::Needs& needs = services.needs;
    const Options options;
    std::optional<TournamentGoalData> goal;  // of the level that is being played
    Handle<levelplay::GameBoard> board;
    std::optional<match3::Point> tapped;
    int gained = 0;        // and not shown yet
    int bySpareMoves = 0;  // the same, until they have gone off
    int won = 0;           // by the latest level
    Fiber showing;
    levelplay::AroundLevel around;
    On newGame, started, begun, clicked, collected, planned, decided;
};

}  // namespace features::contests
