#pragma once

// A board, taps on it, and the board that they have to lead to, as an asset: for whoever tries out a new piece.

#include "engine/base/Asset.h"
#include "game/match3/LevelSimulation.h"

namespace match3 {

struct ScenarioTap {
    FIELD() int x = 0;
    FIELD() int y = 0;
};

class ASSET() LevelTestScenario : public engine::DataAsset {
public:
    FIELD() std::vector<std::string> initialState;  // rows from the top, as in a level
    FIELD() std::vector<std::string> finalState;
    FIELD() std::vector<ScenarioTap> inputs{{}};
    FIELD() bool useGravity = true;

    std::string Play(const EntityTemplateDatabase& pieces) const;  // the board that came of it, if it is another one
};

}  // namespace match3
