#include "game/match3/LevelAnalytics.h"

#include "game/match3/Blockers.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/GoldNuggets.h"
#include "game/match3/Health.h"
#include "game/match3/LockAndKey.h"
#include "game/match3/Retractables.h"

namespace match3 {

std::string AnalyticsKey(const Entity& piece) {
    std::string key = piece.Id();
    auto* colorable = piece.GetComponent<Colorable>();
    auto color = colorable ? std::optional(colorable->Color()) : std::nullopt;
    if (auto* replacement = piece.GetComponent<ReplacementPiece>()) {
        key = replacement->ReplacedPieceId;
        color = replacement->ReplacedPieceColor;
    }
    if (color) key += TypeOf<ColorType>.NameOf(static_cast<int>(*color));
    return key;
}

namespace {

using Pieces = std::vector<const Entity*>;

// The cheapest ways to the pieces that are left to collect, and at least one step for each.
int CheapestSum(std::vector<int> costs, int left) {
    std::ranges::sort(costs);
    int sum = 0;
    for (int i = 0; i < std::min(left, static_cast<int>(costs.size())); ++i) sum += costs[i];
    return std::max(sum, left);
}

int CageHits(const Entity& piece) {
    auto* element = piece.GetComponent<CellElement>();
    return element && element->Cell() && element->Cell()->FindComponentInCell<Cage>() ? 1 : 0;
}

template <class F> int SumOver(const Pieces& pieces, int left, F cost) {
    std::vector<int> costs;
    for (const Entity* piece : pieces)
        if (const std::optional<int> own = cost(*piece)) costs.push_back(*own);
    return CheapestSum(std::move(costs), left);
}

// Blockers that go together cost as much as their group has members.
template <class Blocker> int SumOverGroups(const Pieces& pieces, int left) {
    std::map<int, int> sizes;
    for (const Entity* piece : pieces)
        if (auto* blocker = piece->GetComponent<Blocker>()) ++sizes[blocker->GroupId()];
    std::vector<int> costs;
    for (auto& [group, size] : sizes) costs.push_back(size);
    return CheapestSum(std::move(costs), left);
}

int Estimate(const std::string& id, const Pieces& pieces, int left, bool spawns) {
    auto isOneOf = [&](std::initializer_list<std::string_view> ids) { return std::ranges::find(ids, id) != ids.end(); };
    using Cost = std::optional<int>;
    if (isOneOf({"Rock", "BlockerWithGravity2Hp", "BlockerWithGravity4Hp", "BlockerWithGravityColorable",
                 "BubbleDispenser3x3", "LayerCake", "MegaHardBlocker", "ColoredBlockerWithGravity"})) {
        return SumOver(pieces, left, [](const Entity& piece) {
            auto* health = piece.GetComponent<Health>();
            return health ? Cost(health->Hitpoints() + CageHits(piece)) : Cost();
        });
    }
    if (isOneOf({"ConsecutiveBlockerWithGravity", "ConsecutiveBlocker"})) {
        if (pieces.empty()) return 2 * left;
        return SumOver(pieces, left, [](const Entity& piece) {
            auto* healable = piece.GetComponent<Healable>();
            return Cost(healable ? healable->MaxHealth + CageHits(piece) : 2);
        });
    }
    if (isOneOf({"Cookie", "PopCorn", "Bubble"})) {
        std::vector<int> costs;
        for (const Entity* piece : pieces) costs.push_back(!spawns && CageHits(*piece) ? 2 : 1);
        while (std::ssize(costs) < left) costs.push_back(spawns ? 1 : 2);
        return CheapestSum(std::move(costs), left);
    }
    if (id == "RetractableBlocker") return SumOverGroups<RetractableBlocker>(pieces, left);
    if (id == "ContiguousBlocker") return SumOverGroups<ContiguousBlocker>(pieces, left);
    if (id == "GoldNugget") {
        return SumOver(pieces, left, [](const Entity& piece) {
            auto* nugget = piece.GetComponent<GoldNugget>();
            auto* health = piece.GetComponent<Health>();
            return nugget && nugget->HasNugget() && health ? Cost(health->Hitpoints()) : Cost();
        });
    }
    if (id == "MultiColorBlocker") {
        return SumOver(pieces, left, [](const Entity& piece) {
            auto* colors = piece.GetComponent<MultiColorable>();
            return colors ? Cost(static_cast<int>(colors->GetColors().size()) + CageHits(piece)) : Cost();
        });
    }
    if (isOneOf({"Milk", "MegaDrop"})) return 1;
    return left;
}

}  // namespace

std::vector<RemainingGoal> GetRemainingGoals(const LevelSimulation& simulation) {
    std::map<std::string, Pieces> board;
    for (const Entity* piece : simulation.World().Entities())
        if (piece->HasComponent<Identifiable>() && !piece->HasComponent<CollectGoal>())
            board[AnalyticsKey(*piece)].push_back(piece);

    std::vector<RemainingGoal> remaining;
    for (CollectGoal* goal : simulation.System<CollectSlotAssignSystem>().Goals()) {
        const std::string key = AnalyticsKey(*goal->entity);
        const bool spawns =
            std::ranges::any_of(simulation.System<TopCellSpawnerSystem>().DefaultSpawnTypes, [&](auto& type) {
                return type.Type.id +
                           (type.HasColor ? std::string(TypeOf<ColorType>.NameOf(static_cast<int>(type.Color))) : "") ==
                       key;
            });
        const int left = goal->AmountLeft();
        remaining.push_back(
            {goal->GoalType,
             left == 0 ? 0.0f : static_cast<float>(Estimate(goal->entity->Id(), board[key], left, spawns))});
    }
    return remaining;
}

}  // namespace match3
