#include "game/match3/spare/TestScenario.h"

#include "game/match3/Gravity.h"
#include "game/match3/Headless.h"

namespace match3 {

std::string LevelTestScenario::Play(const EntityTemplateDatabase& pieces) const {
    const auto level = Level::FromJson(fmt::format(R"({{"goals": [{{"piece": "Cookie", "count": 999}}],
        "colors": {{"Red": 0}}, "board": ["{}"]}})",
                                                   fmt::join(initialState, "\", \"")));
    LevelSimulation simulation(pieces);
    simulation.LoadLevel(*level, 1);
    if (!useGravity)
        for (Entity* piece : simulation.World().Entities())
            if (piece->HasComponent<Gravity>()) piece->RemoveComponent<Gravity>();
    for (auto [x, y] : inputs) simulation.Simulate(Point{x, y});
    const std::string wanted = fmt::format("{}\n", fmt::join(finalState, "\n")), came = ToText(simulation);
    return came == wanted ? "" : came;
}

}  // namespace match3
