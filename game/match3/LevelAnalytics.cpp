#include "game/match3/LevelAnalytics.h"

#include "engine/base/Collections.h"
#include "game/match3/Blockers.h"
#include "game/match3/Collectables.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/GoldNuggets.h"
#include "game/match3/Health.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/Retractables.h"

namespace match3 {

static std::string KeyOf(const std::string& id, std::optional<ColorType> color) {
    return color ? id + std::string(TypeOf<ColorType>.NameOf(static_cast<int>(*color))) : id;
}

std::string AnalyticsKey(const Entity& piece) {
    if (auto* replacement = piece.GetComponent<ReplacementPiece>())
        return KeyOf(replacement->ReplacedPieceId, replacement->ReplacedPieceColor);
    auto* colorable = piece.GetComponent<Colorable>();
    return KeyOf(piece.Id(), colorable ? std::optional(colorable->Color()) : std::nullopt);
}

namespace {

using Pieces = std::vector<const Entity*>;

bool IsCaged(const Entity& piece) {
    auto* element = piece.GetComponent<CellElement>();
    return element && element->Cell() && element->Cell()->FindComponentInCell<Cage>();
}

int HitsNeeded(const Entity& piece) {
    if (auto* colors = piece.GetComponent<MultiColorable>()) return static_cast<int>(colors->GetColors().size());
    if (auto* healable = piece.GetComponent<Healable>()) return healable->MaxHealth;
    auto* health = piece.GetComponent<Health>();
    return health ? health->Hitpoints() : 1;
}

// Blockers that go together cost as much as their group has members.
std::optional<int> GroupOf(const Entity& piece) {
    if (auto* blocker = piece.GetComponent<RetractableBlocker>()) return blocker->GroupId();
    if (auto* blocker = piece.GetComponent<ContiguousBlocker>()) return blocker->GroupId();
    return std::nullopt;
}

// A goal without a colour of its own takes all of them.
std::vector<std::string> KeysOf(const Entity& goal) {
    std::vector<std::string> keys{AnalyticsKey(goal)};
    auto* colorable = goal.GetComponent<Colorable>();
    if (colorable && colorable->Color() == ColorType::Random)
        for (int color = 0; color < static_cast<int>(ColorType::Random); ++color)
            keys.push_back(KeyOf(goal.Id(), static_cast<ColorType>(color)));
    return keys;
}

bool IsOneOf(const std::string& id, std::initializer_list<std::string_view> ids) { return Contains(ids, id); }

// The cheapest ways to the pieces that are left to collect, and at least one step for each.
int Estimate(const Entity& goal, const Pieces& pieces, int left, bool spawns) {
    const bool isOrdinary = IsOneOf(goal.Id(), {"Cookie", "PopCorn", "Bubble"});
    if (IsOneOf(goal.Id(), {"Milk", "MegaDrop"})) return 1;  // falls out by itself
    if (pieces.empty() && IsOneOf(goal.Id(), {"ConsecutiveBlocker", "ConsecutiveBlockerWithGravity"})) return 2 * left;
    std::vector<int> costs;
    std::map<int, int> groups;
    for (const Entity* piece : pieces) {
        if (piece->HasComponent<Collectable>()) return 1;
        auto* nugget = piece->GetComponent<GoldNugget>();
        if (nugget && !nugget->HasNugget()) continue;
        if (const auto group = GroupOf(*piece)) {
            ++groups[*group];
        } else {
            costs.push_back(HitsNeeded(*piece) + (IsCaged(*piece) && !nugget && !(isOrdinary && spawns)));
        }
    }
    for (auto& [group, size] : groups) costs.push_back(size);
    // Of these, others must still come from somewhere.
    if (isOrdinary)
        while (std::ssize(costs) < left) costs.push_back(spawns ? 1 : 2);
    std::ranges::sort(costs);
    const auto wanted = std::min<size_t>(static_cast<size_t>(left), costs.size());
    return std::max(std::accumulate(costs.begin(), costs.begin() + static_cast<int>(wanted), 0), left);
}

}  // namespace

std::vector<RemainingGoal> GetRemainingGoals(const LevelSimulation& simulation) {
    std::map<std::string, Pieces> board;
    std::vector<std::unique_ptr<const Entity>> hidden;  // by locks
    for (const Entity* piece : simulation.World().Entities()) {
        if (!piece->HasComponent<Identifiable>() || piece->HasComponent<CollectGoal>() || piece->IsRemoved()) continue;
        auto& sameKind = board[AnalyticsKey(*piece)];
        if (auto* placeholder = piece->GetComponent<ReplacementPiece>()) {
            hidden.push_back(EntityType{placeholder->ReplacedPieceId, placeholder->ReplacedPieceJson}.GetEntity());
            piece = hidden.back().get();
        }
        sameKind.push_back(piece);
    }

    std::vector<RemainingGoal> remaining;
    for (CollectGoal* goal : simulation.System<CollectSlotAssignSystem>().Goals()) {
        const auto keys = KeysOf(*goal->entity);
        Pieces wanted;
        for (auto& key : keys) std::ranges::copy(board[key], std::back_inserter(wanted));
        const bool spawns =
            std::ranges::any_of(simulation.System<TopCellSpawnerSystem>().DefaultSpawnTypes, [&](auto& type) {
                return Contains(keys, KeyOf(type.Type.id, type.HasColor ? std::optional(type.Color) : std::nullopt));
            });
        const int left = goal->AmountLeft();
        remaining.push_back(
            {goal->GoalType, left == 0 ? 0.0f : static_cast<float>(Estimate(*goal->entity, wanted, left, spawns))});
    }
    return remaining;
}

TurnsWorth::TurnsWorth(LevelSimulation& simulation)
    : simulation(simulation),
      started(simulation.SimulationStarted, [this] { before = Look(); }),  // boosters have changed the board since
      ended(simulation.System<LevelAnalyticsDataGatherSystem>().RemainingGoalsUpdated, [this](auto&) { Judge(); }) {}

TurnsWorth::Standing TurnsWorth::Look() const {
    Standing now{.piecesCollected = simulation.System<CollectSlotAssignSystem>().GetTotalGoalProgress(),
                 .powers = simulation.LevelSimulationStats()};
    for (auto& goal : GetRemainingGoals(simulation)) now.distance += static_cast<int>(goal.remaining);
    for (const Entity* piece : simulation.System<CollectableSystem>().Entities())
        now.collectables.push_back(piece->GetComponent<BoardPosition>()->Position());
    return now;
}

void TurnsWorth::Judge() {
    if (simulation.TurnCounter() == 0) return;  // the level has just been loaded
    const Standing now = Look();
    GoalsDistancePerMove.push_back(now.distance);
    const bool isUseful = now.distance < before.distance || now.piecesCollected > before.piecesCollected ||
                          now.collectables != before.collectables || now.powers != before.powers;
    streak = isUseful ? 0 : streak + 1;
    TotalUselessMoves += !isUseful;
    BiggestStreakOfUselessMoves = std::max(BiggestStreakOfUselessMoves, streak);
}

}  // namespace match3
