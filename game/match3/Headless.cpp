#include "game/match3/Headless.h"

#include "engine/base/Collections.h"
#include "game/match3/Boosters.h"
#include "game/match3/Collectables.h"
#include "game/match3/Goals.h"
#include "game/match3/HittableSpawners.h"
#include "game/match3/Shuffle.h"

namespace match3 {

namespace {

char SymbolOf(const Entity& piece, const Level* level) {
    const std::string& id = piece.Id();
    if (id == normalPiece) return "rgbypv."[static_cast<int>(piece.GetComponent<Colorable>()->Color())];
    if (id == "Bomb") return 'o';
    if (id == "Magic") return '*';
    if (id == "Rocket") return piece.GetComponent<Rotatable>()->IsHorizontal() ? '-' : '|';
    if (!level) return '?';
    auto found = level->symbols.find(id);
    return found == level->symbols.end() ? '?' : found->second;
}

// Does something that is gathered at the bottom lie above?
bool CarriesCollectable(const Cell& cell) {
    Entity* above = cell.GetGravityNeighbor(true);
    for (int steps = 0; above && steps < 64; ++steps, above = above->GetComponent<Cell>()->GetGravityNeighbor(true)) {
        if (above->GetComponent<Cell>()->FindComponentInCell<Collectable>()) return true;
    }
    return false;
}

}  // namespace

std::string ToText(const LevelSimulation& simulation) {
    std::map<int, std::string, std::greater<>> rows;
    for (Entity* entity : simulation.World().Entities()) {
        auto* cell = entity->GetComponent<Cell>();
        if (!cell) continue;
        const Entity* top = nullptr;
        int topLayer = 0;
        for (CellElement* element : cell->Elements()) {
            auto* layer = element->entity->GetComponent<CellLayer>();
            const int own = layer ? layer->Layer : 0;
            if (own < -1 || (top && own < topLayer)) continue;  // water and fences belong to the ground
            top = element->entity;
            topLayer = own;
        }
        const Point position = cell->Position();
        std::string& row = rows[position.y];
        if (std::ssize(row) <= position.x) row.resize(position.x + 1, ' ');
        row[position.x] = top ? SymbolOf(*top, simulation.Level()) : '_';
    }
    std::string text;
    for (auto& [y, row] : rows) text += row + "\n";
    return text;
}

std::vector<Point> PossibleTaps(const LevelSimulation& simulation) {
    auto& attacks = simulation.System<ClickableMatchAttackSystem>();
    std::vector<Point> taps;
    std::vector<int> seen;
    for (Entity* piece : attacks.Entities()) {
        const int group = piece->GetComponent<Matchable>()->MatchGroup();
        if (Contains(seen, group) || !piece->HasComponent<BoardPosition>()) continue;
        if (group != 0) seen.push_back(group);
        if (attacks.CanAttack(*piece)) taps.push_back(piece->GetComponent<BoardPosition>()->Position());
    }
    return taps;
}

std::optional<Point> ChooseRandomTap(const LevelSimulation& simulation, Random& random) {
    const auto taps = PossibleTaps(simulation);
    if (taps.empty()) return std::nullopt;
    return taps[random.Range(0, static_cast<int>(taps.size()))];
}

namespace {

// How a player sees the board: what he wants, and what a tap would bring.
class Judgement {
public:
    explicit Judgement(const LevelSimulation& simulation)
        : simulation(simulation), goals(simulation.System<CollectSlotCollectSystem>()) {
        int left = 0;
        for (CollectGoal* goal : simulation.System<CollectSlotAssignSystem>().Goals()) left += goal->AmountLeft();
        // The last ones get all attention.
        goalValue = 4 + 24.0f / static_cast<float>(left + 2);
        for (Entity* piece : simulation.World().Entities())
            if (auto* gatherer = piece->GetComponent<Gatherer>(); gatherer && goals.IsGoalPiece(*piece))
                gathered.insert(gatherer->GoalType.id);
        for (Entity* piece : simulation.World().Entities())
            if (!piece->HasComponent<Matchable>() && piece->HasComponent<CellElement>() && IsWanted(*piece))
                wanted.push_back(piece->GetComponent<BoardPosition>()->Position());
    }

    float ValueOf(const std::vector<Entity*>& cluster) const {
        const float size = static_cast<float>(cluster.size());
        const bool isPower = cluster.front()->HasComponent<Power>();
        if (isPower) return size > 1 ? 8 * size * size : 3 + ValueOfAttack(*cluster.front());
        float value = size + (size >= 9 ? 12 : size >= 7 ? 8 : size >= 5 ? 4 : 0);
        std::set<Entity*> touched;
        float nearness = 0;
        for (Entity* piece : cluster) {
            if (goals.IsGoalPiece(*piece)) value += 2;
            Cell* cell = piece->GetComponent<CellElement>()->Cell();
            if (!cell) continue;
            if (CarriesCollectable(*cell)) value += 3;
            nearness = std::max(nearness, Nearness(cell->Position()));
            for (Entity* neighbor : cell->Neighbors())
                for (CellElement* element : neighbor->GetComponent<Cell>()->Elements()) touched.insert(element->entity);
            for (CellElement* element : cell->Elements()) touched.insert(element->entity);
        }
        for (Entity* piece : touched) value += ValueOfHit(*piece);
        return value + nearness;
    }

private:
    // Hitting a rocket that waits for popcorn is no use: the popcorn is.
    bool IsWanted(const Entity& piece) const {
        if (gathered.empty()) return goals.IsGoalPiece(piece);
        auto* spawner = piece.GetComponent<HittableSpawner>();
        const std::string& id = spawner ? spawner->PieceToSpawn.id : piece.GetComponent<Identifiable>()->Id;
        return gathered.contains(id) || (goals.IsGoalPiece(piece) && !piece.HasComponent<Gatherer>());
    }

    float ValueOfHit(const Entity& piece) const {
        if (piece.HasComponent<Matchable>() || !piece.HasComponent<Hittable>()) return 0;
        return IsWanted(piece) ? goalValue : 1;
    }

    float ValueOfAttack(Entity& piece) const {
        float value = 0;
        for (auto& group : piece.GetComponent<Attacker>()->Groups()) {
            if (dynamic_cast<const EvaluatedTargetGroup*>(group.get())) return 2 * goalValue;
            for (auto& target :
                 group->GetTargets({piece, simulation.System<CellLookupSystem>(), simulation.Database().Rays()}))
                for (CellElement* element : target.targetCell->Elements())
                    value += element->entity->HasComponent<Matchable>()
                                 ? (goals.IsGoalPiece(*element->entity) ? 1 : 0.3f)
                                 : ValueOfHit(*element->entity);
        }
        return value;
    }

    // Whoever taps beside a piece out of reach brings others next to it.
    float Nearness(Point place) const {
        float best = 0;
        for (const Point goal : wanted) {
            const int columns = std::abs(goal.x - place.x), rows = std::abs(goal.y - place.y);
            if (columns <= 1 && rows <= 3) best = std::max(best, 0.4f * goalValue / static_cast<float>(1 + rows));
        }
        return best;
    }

    const LevelSimulation& simulation;
    const CollectSlotCollectSystem& goals;
    float goalValue = 0;
    std::set<std::string> gathered;  // by goals that wait for other pieces
    std::vector<Point> wanted;
};

}  // namespace

std::optional<Point> ChooseTap(const LevelSimulation& simulation, Random& random) {
    auto& attacks = simulation.System<ClickableMatchAttackSystem>();
    std::map<int, std::vector<Entity*>> groups;
    for (Entity* piece : attacks.Entities()) {
        const int group = piece->GetComponent<Matchable>()->MatchGroup();
        if (group != 0 && piece->GetComponent<CellElement>()) groups[group].push_back(piece);
    }
    const Judgement judgement(simulation);
    std::optional<Point> best;
    float bestValue = 0;
    for (auto& [group, pieces] : groups) {
        if (!attacks.CanAttack(*pieces.front())) continue;
        const float value = judgement.ValueOf(pieces) + random.Value();
        if (best && value <= bestValue) continue;
        bestValue = value;
        best = pieces.front()->GetComponent<BoardPosition>()->Position();
    }
    return best;
}

GameResult PlayGame(LevelSimulation& simulation, const Level& level, int seed, Strategy strategy,
                    std::span<const std::string> powerPieces) {
    using enum LevelSimulation::SimulationResult;
    simulation.LoadLevel(level, level.Seed >= 0 ? level.Seed : seed);
    simulation.ComeToRest();
    for (auto& piece : powerPieces) LevelSimulationBoosterModifer(simulation).PlacePowerPiece(piece);
    Random choice(seed);
    GameResult game{.movesLeft = level.Moves};
    On shuffled{simulation.System<ShuffleSystem>().ShuffleStarted, [&game] { ++game.shuffles; }};
    auto result = Running;
    while (game.movesLeft > 0 && result == Running) {
        const auto tap = strategy(simulation, choice);
        if (!tap) break;
        result = simulation.Simulate(tap, [&] { --game.movesLeft; });
        // A tap that is no move would be chosen for ever.
        if (++game.taps > 2 * level.Moves) break;
    }
    game.won = result == GoalComplete;
    game.stuck = !game.won && game.movesLeft > 0;
    return game;
}

std::vector<std::string> CheckByPlaying(const Level& level, const EntityTemplateDatabase& pieces,
                                        std::span<const std::string> characters) {
    constexpr int mostGames = 100;
    auto faults = level.CheckAuthored(pieces, characters);
    if (!faults.empty()) return faults;
    LevelSimulation simulation(pieces);
    for (int seed = 0; seed < mostGames; ++seed)
        if (PlayGame(simulation, level, seed).won) return {};
    return {fmt::format("of {} games none was won: give more moves, or ask for less", mostGames)};
}

}  // namespace match3
