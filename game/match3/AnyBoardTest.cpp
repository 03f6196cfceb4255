// Boards of all kinds of pieces in any mixture, tapped anywhere: what must hold whatever the rules make of each other.

#include "game/match3/Headless.h"

using namespace match3;

namespace {

const EntityTemplateDatabase& Pieces() {
    static const auto pieces = EntityTemplateDatabase::FromFolder("assets/resources");
    return pieces;
}

// What is wrong with a board at rest; empty if nothing is.
std::string FaultOf(const LevelSimulation& simulation) {
    for (Entity* piece : simulation.World().Entities()) {
        auto* element = piece->GetComponent<CellElement>();
        if (!element) continue;
        const Point position = piece->GetComponent<BoardPosition>()->Position();
        const std::string name = fmt::format("{} at {} {}", piece->Id(), position.x, position.y);
        auto* health = piece->GetComponent<Health>();
        if (piece->IsRemoved() || (health && health->Hitpoints() < 1)) return name + " should be gone";
        if (!element->Cell() || element->Cell()->Position() != position) return name + " does not lie in its cell";
        auto* layer = piece->GetComponent<CellLayer>();
        for (CellElement* other : element->Cell()->Elements()) {
            auto* otherLayer = other->entity->GetComponent<CellLayer>();
            if (other != element && layer && otherLayer && layer->Layer == otherLayer->Layer && layer->Layer >= 0)
                return name + " shares its place with " + other->entity->Id();
        }
    }
    return "";
}

std::string StateOf(const LevelSimulation& simulation) {
    std::string text = ToText(simulation);
    for (const EntityType& piece : simulation.GetState()) text += piece.id + " " + piece.data + "\n";
    return text;
}

// Some kinds of pieces, strewn over a board with holes. None where large ones lie over others.
std::unique_ptr<Level> AnyLevel(Random& random) {
    static constexpr std::string_view kinds = "BRQLWCKFSMDENUPXmHctoanGfzYhijklAZJ]=w";
    static constexpr std::string_view legend = R"("B": "Box", "R": {"piece": "Rock", "Health": {"Hitpoints": 2}},
        "Q": ["Cookie", "Bubble"], "L": "Lantern", "W": "Weed", "C": "ConsecutiveBlocker", "F": "FlowerBed",
        "K": ["Cookie", {"piece": "Lock", "Gatherer": {"gathererGoal": 9}}],
        "z": ["Box", {"piece": "Lock", "LockAndKey": {"gid": 3}, "Gatherer": {"gathererGoal": 12}}],
        "S": {"piece": "SpaceRocket", "Gatherer": {"gathererGoalType": {"id": "Cookie"}, "gathererGoal": 5}},
        "M": {"piece": "MultiColorBlocker", "MultiColorable": {"colors": ["Red", "Green", "Blue"]},
              "Health": {"Hitpoints": 3}},
        "D": "ContiguousBlocker", "E": {"piece": "ContiguousBlocker", "ContiguousBlocker": {"gid": 1}},
        "N": "GoldNugget", "U": "Butterfly", "P": "PaintBucket", "X": "PaintMixer", "m": "Milk", "H": "HelperMissile",
        "c": "Cross", "t": "Rocket", "o": "Bomb", "a": "Magic", "n": "PopCorn",
        "G": {"piece": "Teleport", "Teleport": {"target": {"x": 1, "y": 1}}}, "f": ["Rocket", "Bubble"],
        "h": ["Apple", "Apple", "FruitBasket"], "i": "LayerCake", "j": "BlockerWithGravity4Hp", "k": "RetractableBlocker",
        "l": {"piece": "ColoredBlockerWithGravity", "color": "Red"}, "J": "Hedge",
        "A": [{"piece": "Cell", "Gravitation": {"Direction": "Right"}}, "Stream", "Cookie"],
        "Z": [{"piece": "Cell", "Gravitation": {"Direction": "Left"}}, "Stream", "Cookie"],
        "]": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 3}}, "Cookie"],
        "=": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 0}}, "Cookie"],
        "w": [{"piece": "Fence", "EdgeBlocker": {"OccupiedEdge": 0}}, "Box"],
        "Y": {"piece": "Rock", "CellElement": {"size": {"x": 2, "y": 2}}, "Gravity": {}})";
    std::string used;
    for (int i = random.Range(1, 6); i > 0; --i) used += kinds[random.Range(0, static_cast<int>(kinds.size()))];
    const int width = random.Range(3, 9), height = random.Range(3, 9), share = random.Range(2, 7);
    std::string board;
    for (int y = 0; y < height; ++y) {
        board += y ? "\", \"" : "\"";
        for (int x = 0; x < width; ++x) {
            const bool isSpecial = random.Range(0, 10) < share;
            const char kind = isSpecial ? used[random.Range(0, static_cast<int>(used.size()))] : '.';
            board += random.Range(0, 16) == 0 ? ' ' : kind;
        }
    }
    auto level = Level::FromJson(fmt::format(R"({{"goals": [{{"piece": "GoldNugget", "count": 3}}, {{"piece": "Weed",
        "count": 3}}, {{"piece": "Cookie", "count": 99}}], "colors": ["Red", "Green", "Blue"], "legend": {{{}}},
        "board": [{}"]}})",
                                             legend, board));
    auto isUnplayable = [](const std::string& fault) {
        return fault.contains("in the same place") || fault.contains("never rests");
    };
    return std::ranges::any_of(level->Check(Pieces()), isUnplayable) ? nullptr : std::move(level);
}

}  // namespace

TEST(AnyBoardTest, WhateverLiesThereTheBoardStaysInOrder) {
    LevelSimulation again(Pieces());  // plays all levels, one after the other
    for (int seed = 0; seed < 100; ++seed) {
        Random random(seed);
        const auto level = AnyLevel(random);
        if (!level) continue;
        LevelSimulation simulation(Pieces());
        simulation.LoadLevel(*level, seed);
        again.LoadLevel(*level, seed);
        for (int taps = 0; taps < 25; ++taps) {
            const auto tap = ChooseRandomTap(simulation, random);
            if (!tap) break;
            SCOPED_TRACE(fmt::format("seed {}, tap {} at {} {}:\n{}", seed, taps, tap->x, tap->y, ToText(simulation)));
            auto result = simulation.Simulate(tap);
            again.Simulate(tap);
            const std::string state = StateOf(simulation);
            ASSERT_EQ(FaultOf(simulation), "") << ToText(simulation);
            ASSERT_EQ(state, StateOf(again)) << "the same seed and taps";
            ASSERT_FALSE(simulation.System<GravitySystem>().AnyFalling());
            // A board without a match is shuffled again each time.
            if (result == LevelSimulation::SimulationResult::NoPossibleMatches) break;
            simulation.Simulate(std::nullopt);
            ASSERT_EQ(state, StateOf(simulation)) << "it was at rest";
            again.SetState(simulation.GetState());
            ASSERT_EQ(state, StateOf(again)) << "restored";
            simulation.SetState(simulation.GetState());
            again.Random = simulation.Random;
            again.BlockerRandom = simulation.BlockerRandom;
        }
    }
}
