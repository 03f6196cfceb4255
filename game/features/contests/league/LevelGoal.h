#pragma once

// What counts in a league while a level is played, as its schedule says: "Collect-Cookie-Red" are the red pieces of that kind,
// "Collect-Cookie" those of any colour, and anything else power pieces, the stronger the more.
//
//     LevelGoal goal{needs.goals, "CollectionLeague", [this] { return Objective(); }};
//     On decided{needs.results.LevelDecided, [this](const LevelResult& level) {
//         if (level.IsWon()) league.Won(level.Counted("CollectionLeague"));
//     }};

#include "game/composition/SystemComposer.h"
#include "game/features/contests/league/LeagueViews.h"
#include "game/levelplay/Aftermath.h"
#include "game/match3/Pieces.h"

namespace features::contests {

struct TournamentGoalData {
    explicit TournamentGoalData(const std::string& objective);

    bool collectsPieces = false;
    std::string EntityID;  // none: nothing counts
    std::string ColorVisualName;
    std::optional<match3::ColorType> ColorType;  // none: any

    int PointsFor(const match3::Entity& piece) const;
    ObjectiveLook Look() const;
};

struct LevelGoalServices : composition::SystemComposer {
    struct Needs {
        levelplay::PlayLevelFactory& playLevels;
        levelplay::LevelResults& results;
        levelplay::CoinAftermath& aftermath;
    } needs;
};

class LevelGoal {
public:
    using Objective = std::function<std::string()>;  // empty while nothing counts
    LevelGoal(const LevelGoalServices& services, std::string name, Objective objective);
    Event<> Counted;

private:
    void Follow(levelplay::PlayLevelImplementation& game);
    void Count(const match3::Entity& piece);

    const LevelGoalServices::Needs& needs;
    const std::string name;
    const Objective objective;
    std::optional<TournamentGoalData> goal;  // of the level that is being played
    On newGame, started, collected, replaced;
};

}  // namespace features::contests
