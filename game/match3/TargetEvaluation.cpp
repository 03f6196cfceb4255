#include "game/match3/TargetEvaluation.h"

#include "engine/base/Collections.h"
#include "engine/base/Json.h"
#include "game/match3/Collectables.h"
#include "game/match3/ColorChangers.h"
#include "game/match3/ContiguousBlockers.h"
#include "game/match3/Goals.h"
#include "game/match3/Health.h"
#include "game/match3/HittableSpawners.h"

namespace match3 {

namespace {

int Find(const std::vector<PieceValue>& values, const Entity& piece, int otherwise) {
    auto found = std::ranges::find(values, piece.Id(), &PieceValue::id);
    return found == values.end() || !piece.HasComponent<Identifiable>() ? otherwise : found->value;
}

int LayerOf(const CellElement& element) {
    auto* layer = element.entity->GetComponent<CellLayer>();
    return layer ? layer->Layer : 0;
}

}  // namespace

int PieceValueList::GetValueForPiece(const Entity& piece) const { return Find(values, piece, baseValue); }
int TargetEvaluator::GetPieceValueOrDefault(const Entity& piece, int otherwise) const {
    return Find(perPiece, piece, otherwise);
}

std::unique_ptr<TargetEvaluatorSetup> TargetEvaluatorSetup::FromJson(std::string_view text, std::string_view file) {
    const Json json = Json::Parse(text, file);
    auto setup = std::make_unique<TargetEvaluatorSetup>();
    ReadJson(setup.get(), TypeOf<TargetEvaluatorSetup>, json);
    for (const Json& evaluator : json["evaluators"].Items()) {
        const Type* type = Type::FindByName(fmt::format("match3::{}", evaluator["type"].Text()));
        if (!type || !type->Is(TypeOf<TargetEvaluator>) || !type->CanCreate()) {
            throw JsonError(
                fmt::format("{}:{}: there is no evaluator '{}'", file, evaluator.Line(), evaluator["type"].Text()));
        }
        void* made = type->New();
        setup->evaluators.emplace_back(static_cast<TargetEvaluator*>(type->Cast(made, TypeOf<TargetEvaluator>)));
        ReadJson(made, *type, evaluator);
    }
    return setup;
}

bool TargetEvaluationContext::IsBlocker(const Entity& piece) const {
    auto* damage = piece.GetComponent<DamageBlocker>();
    if (piece.HasComponent<Clickable>() || !piece.HasComponent<Health>() || (damage && damage->IsBlockingDamage))
        return false;
    return !Contains(setup.blockerExceptions, piece.Id());
}

// A bubble counts only if its cell will be free of it: a hit takes the bubble, and the piece under it must not stay.
static bool CanBubbleBeRemoved(const Cell& cell, const AttackSystem& attacks) {
    auto liveOn = [&](int layer) -> Entity* {
        for (CellElement* element : cell.Elements()) {
            if (LayerOf(*element) != layer) continue;
            const bool isLive =
                element->entity->HasComponent<Hittable>() && !attacks.WillEntityBeKilled(*element->entity);
            return isLive ? element->entity : nullptr;
        }
        return nullptr;
    };
    Entity* over = liveOn(1);
    if (!over || over->Id() != "Bubble") return true;
    Entity* under = liveOn(0);
    auto* health = under ? under->GetComponent<Health>() : nullptr;
    auto* attacker = under ? under->GetComponent<Attacker>() : nullptr;
    if (!health || health->Hitpoints() > 1 || !attacker) return false;
    return std::ranges::any_of(attacker->Groups(), [](auto& group) {
        return group->HitType == HitType::Piece && dynamic_cast<const PointsTargetGroup*>(group.get());
    });
}

bool TargetEvaluationContext::IsGoalPiece(const Entity& piece) const {
    if (piece.Id() == "Bubble") {
        auto* element = piece.GetComponent<CellElement>();
        if (element && element->Cell() && !CanBubbleBeRemoved(*element->Cell(), simulation.System<AttackSystem>()))
            return false;
    }
    return simulation.System<CollectSlotCollectSystem>().IsGoalPiece(piece);
}

void EvaluatedTargets::ClearCalculatedValues() {
    calculatedValues.clear();
    healthValues.clear();
    onlyTargetOnceCells.clear();
}

std::vector<AttackTarget> EvaluatedTargets::GetTargets(Entity& attacker, const EvaluatedTargetGroup& group) {
    std::vector<AttackTarget> targets;
    const TargetEvaluatorSetup* setup = simulation.Database().FindEvaluators(group.EvaluatorName);
    if (!setup) return targets;
    auto* merge = attacker.GetComponent<PieceMergeInfo>();
    const int count =
        merge && group.TargetsScaleWithClusterSize ? merge->CreatedFromClusterOfSize + 1 : group.TargetCount;
    auto [values, isNew] = calculatedValues.try_emplace(group.EvaluatorName);
    if (isNew) values->second = CalculateValues(attacker, *setup);

    auto add = [&](Cell& cell, AttackDamageType type) {
        targets.push_back({&cell, 0, type});
        for (CellElement* element : cell.Elements()) {
            auto left = healthValues.find(element);
            if (left != healthValues.end()) left->second = group.DamageMaxHitPoints ? 0 : left->second - 1;
        }
    };
    for (int i = 0; i < count; ++i) {
        Cell* chosen = PickCell(values->second, *setup);
        if (!chosen) continue;
        if (auto* weight = chosen->entity->GetComponent<CellTargetWeight>()) weight->HasUsedWeight = true;
        add(*chosen, AttackDamageType::Normal);
        for (Point offset : group.ImpactPoints) {
            Cell* beside = simulation.System<CellLookupSystem>().TryGetCellAtPosition(chosen->Position() + offset);
            if (beside && beside != chosen && CanCellBeHit(*beside, setup->megaPiecesGetsHitOnce)) {
                add(*beside, AttackDamageType::Impact);
            }
        }
        for (CellElement* element : chosen->Elements()) {
            const bool goesAtOnce =
                element->entity->HasComponent<Hittable>() && !element->entity->HasComponent<Health>();
            if (goesAtOnce) onlyTargetOnceCells.insert(chosen);
            if (!setup->megaPiecesGetsHitOnce || !element->IsMega()) continue;
            element->IterateCells([this](Cell& covered) { onlyTargetOnceCells.insert(&covered); });
        }
    }
    return targets;
}

std::vector<EvaluatedTargets::CellValue> EvaluatedTargets::CalculateValues(Entity& attacker,
                                                                           const TargetEvaluatorSetup& setup) {
    std::vector<CellValue> values;
    TargetEvaluationContext context{setup, simulation};
    auto& cells = simulation.System<CellLookupSystem>();
    for (Entity* entity : simulation.World().Entities())
        if (auto* goal = entity->GetComponent<CollectGoal>()) context.goals.push_back(goal);
    for (Entity* entity : cells.Entities()) {
        auto& elements = entity->GetComponent<Cell>()->Elements();
        auto* gatherer = elements.size() == 1 ? elements.front()->entity->GetComponent<Gatherer>() : nullptr;
        if (!gatherer) continue;
        auto& amounts = context.gathererAmounts[gatherer->GoalType.id];
        auto* own = gatherer->entity->GetComponent<Colorable>();
        for (int color = 0; color < static_cast<int>(ColorType::Random); ++color) {
            if (gatherer->GatherSameColorOnly && own && own->Color() != static_cast<ColorType>(color)) continue;
            const int left = gatherer->GoalAmountLeft();
            auto [amount, isNew] = amounts.emplace(static_cast<ColorType>(color), left);
            amount->second = std::min(amount->second, left);
        }
    }

    auto* attackerElement = attacker.GetComponent<CellElement>();
    for (Entity* entity : cells.Entities()) {
        auto& cell = *entity->GetComponent<Cell>();
        for (CellElement* element : cell.Elements()) {
            auto* health = element->entity->GetComponent<Health>();
            if (health && healthValues.try_emplace(element, health->Hitpoints()).second) break;
        }
        int value = 0;
        if (!attackerElement || &cell != attackerElement->Cell()) {
            value = CalculateWeight(cell, context);
            int beside = 0;
            for (Point side : {Point{-1, 0}, Point{1, 0}, Point{0, -1}, Point{0, 1}}) {
                Cell* neighbor =
                    setup.useWeightedNeighbors ? cells.TryGetCellAtPosition(cell.Position() + side) : nullptr;
                if (neighbor) beside += CalculateWeight(*neighbor, context);
            }
            value += static_cast<int>(static_cast<float>(beside) * setup.neighborContribution);
        }
        values.push_back({&cell, std::max(0, value), static_cast<int>(values.size())});
    }
    std::ranges::sort(values, {}, [](const CellValue& value) { return std::pair(-value.value, value.order); });
    return values;
}

int EvaluatedTargets::CalculateWeight(const Cell& cell, const TargetEvaluationContext& context) const {
    if (!cell.FindComponentInCell<Hittable>()) return 0;
    int weight = 0;
    for (auto& evaluator : context.setup.evaluators) {
        if (!evaluator->enabled) continue;
        weight += evaluator->CalculateForCell(cell, context);
        for (CellElement* element : cell.Elements())
            if (element->entity->HasComponent<Identifiable>())
                weight += evaluator->CalculateForElement(*element->entity, context);
    }
    return weight;
}

// One draw for every cell, whether it can be hit or not.
Cell* EvaluatedTargets::PickCell(const std::vector<CellValue>& values, const TargetEvaluatorSetup& setup) {
    Cell* best = nullptr;
    int bestValue = 0;
    for (auto& [cell, base, order] : values) {
        auto* weight = cell->entity->GetComponent<CellTargetWeight>();
        const int extra = weight && !weight->HasUsedWeight ? weight->WeightValue : 0;
        const int value = extra + simulation.Random.Range(-setup.randomValue, setup.randomValue) + base;
        if ((best && value <= bestValue) || !CanCellBeHit(*cell, setup.megaPiecesGetsHitOnce)) continue;
        best = cell;
        bestValue = value;
    }
    return best;
}

bool EvaluatedTargets::CanCellBeHit(const Cell& cell, bool megaOnce) const {
    if (onlyTargetOnceCells.contains(&cell)) return false;
    auto& attacks = simulation.System<AttackSystem>();
    return std::ranges::any_of(cell.Elements(), [&](CellElement* element) {
        auto left = healthValues.find(element);
        if (left != healthValues.end() && left->second >= 1 && !attacks.WillEntityBeKilled(*element->entity))
            return true;
        const bool goesAtOnce = element->entity->HasComponent<Hittable>() && !element->entity->HasComponent<Health>();
        return goesAtOnce || (megaOnce && element->IsMega());
    });
}

int TargetEvaluatorGoalPieces::CalculateForCell(const Cell& cell, const TargetEvaluationContext& context) const {
    if (cell.Elements().size() == 1 && LayerOf(*cell.Elements().front()) == 1) return 0;
    const bool onlyFirst = cell.FindComponentInCell<Container>() != nullptr;
    int sum = 0;
    for (CellElement* element : cell.Elements()) {
        if (!element->entity->HasComponent<Identifiable>() || !context.IsGoalPiece(*element->entity)) continue;
        sum += GetPieceValueOrDefault(*element->entity, value);
        if (onlyFirst) break;
    }
    return sum;
}

int TargetEvaluatorBlockers::CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const {
    if (!context.IsBlocker(piece)) return 0;
    int sum = GetPieceValueOrDefault(piece, value);
    const bool falls = piece.HasComponent<Gravity>();
    auto* element = piece.GetComponent<CellElement>();
    Cell* cell = element ? element->Cell() : nullptr;
    if (considerYPosition && !falls && !piece.HasComponent<AllowGravityDropThrough>() && cell) {
        sum += perYPosition.GetValueForPiece(piece) * (cell->Position().y + 4);
    }
    if (!falls && cell && !cell->GetGravityNeighbor(true)) sum += blockingNewPieces;
    return sum + perAddedHitPoint.GetValueForPiece(piece) * (piece.GetComponent<Health>()->Hitpoints() - 1);
}

int TargetEvaluationDropCollectibles::CalculateForCell(const Cell& cell, const TargetEvaluationContext&) const {
    Entity* above = cell.GetGravityNeighbor(true);
    if (!above || !above->GetComponent<Cell>()->FindComponentInCell<Collectable>() || cell.Elements().empty()) return 0;
    return GetPieceValueOrDefault(*cell.Elements().front()->entity, value);
}

int TargetEvaluatorContiguousBlocker::CalculateForElement(const Entity& piece, const TargetEvaluationContext&) const {
    auto* blocker = piece.GetComponent<ContiguousBlocker>();
    if (!blocker || blocker->Broken()) return 0;
    return baseWeight + weightPerBlockerInGroup * blocker->GroupSize() +
           weightPerBrokenBlockerInGroup * blocker->BrokenBlockersInGroup();
}

int TargetEvaluatorAvoidGatherer::CalculateForElement(const Entity& piece, const TargetEvaluationContext&) const {
    return piece.HasComponent<Gatherer>() ? penalty : 0;
}

int TargetEvaluatorGatherer::CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const {
    auto wanted = context.gathererAmounts.find(piece.Id());
    auto* color = piece.GetComponent<Colorable>();
    const bool isWanted =
        wanted != context.gathererAmounts.end() && (!color || wanted->second.contains(color->Color()));
    return isWanted ? GetPieceValueOrDefault(piece, weight) : 0;
}

int TargetEvaluatorSmartGatherer::CalculateForElement(const Entity& piece,
                                                      const TargetEvaluationContext& context) const {
    auto wanted = context.gathererAmounts.find(piece.Id());
    auto* color = piece.GetComponent<Colorable>();
    if (wanted == context.gathererAmounts.end() || !color) return 0;
    auto amount = wanted->second.find(color->Color());
    if (amount == wanted->second.end()) return 0;
    int lowest = amount->second;
    for (auto& [id, amounts] : context.gathererAmounts)
        for (auto& [other, left] : amounts) lowest = std::min(lowest, left);
    return GetPieceValueOrDefault(piece, weight + (amount->second == lowest ? bonusWeight : 0));
}

int TargetEvaluatorNormalSpawner::CalculateForElement(const Entity& piece,
                                                      const TargetEvaluationContext& context) const {
    auto* color = piece.GetComponent<Colorable>();
    auto* spawner = piece.GetComponent<HittableSpawner>();
    if (piece.Id() != "FlowerBed") return 0;
    auto helps = [&](const Entity& other, const EntityType& wanted) {
        if (!color) return spawner && spawner->PieceToSpawn.id == wanted.id;
        auto* own = other.GetComponent<Colorable>();
        return own && own->Color() == color->Color();
    };
    const bool forRocket = std::ranges::any_of(context.simulation.World().Entities(), [&](Entity* other) {
        auto* gatherer = other->GetComponent<Gatherer>();
        return gatherer && gatherer->GoalAmountLeft() > 0 && other->Id().contains("SpaceRocket") &&
               helps(*other, gatherer->GoalType);
    });
    std::vector<CollectGoal*> own;
    std::ranges::copy_if(context.goals, std::back_inserter(own),
                         [&](CollectGoal* goal) { return helps(*goal->entity, goal->GoalType); });
    const bool forGoal =
        !own.empty() && std::ranges::all_of(own, [](CollectGoal* goal) { return goal->AmountLeft() > 0; });
    if (!forRocket && !forGoal) return 0;
    auto* counter = piece.GetComponent<Counter>();
    if (!counter) return baseWeight;
    return baseWeight + counterContribution * std::clamp(counter->StartValue() - counter->CurrentCount(), 0,
                                                         std::max(0, counter->StartValue()));
}

}  // namespace match3
