#pragma once

// Where a hit helps the player most. Missiles and the like choose their cells with it.
//
// A setup, a file in TargetEvaluators, lists evaluators; each gives the pieces of a cell a value. A share of the
// neighbours' values and some chance are added, and the best cell that can still be hit is taken. All missiles of one
// tap share one look at the board, so that they spread out.

#include "game/match3/Attacks.h"
#include "game/match3/LevelSimulation.h"

namespace match3 {

// On a cell: raises its value until it has been chosen once.
class BOARDCOMPONENT(3) CellTargetWeight : public Component<CellTargetWeight> {
public:
    KEY("WeightValue") int WeightValue = 0;
    bool HasUsedWeight = false;

    void Clone(const CellTargetWeight& source) { WeightValue = source.WeightValue; }
};

struct PieceValue {
    KEY("id") std::string id;
    KEY("value") int value = 0;
};

struct PieceValueList {
    KEY("baseValue") int baseValue = 0;
    KEY("values") std::vector<PieceValue> values;
    int GetValueForPiece(const Entity& piece) const;
};

class TargetEvaluatorSetup;

// What evaluators may ask about the board.
struct TargetEvaluationContext {
    const TargetEvaluatorSetup& setup;
    LevelSimulation& simulation;

    bool IsGoalPiece(const Entity& piece) const;
    bool IsBlocker(const Entity& piece) const;

    std::vector<class CollectGoal*> goals;
    // What gatherers still want: the smallest amount for each piece and colour.
    std::map<std::string, std::map<ColorType, int>, std::less<>> gathererAmounts;
};

class TargetEvaluator {
public:
    virtual ~TargetEvaluator() = default;
    virtual int CalculateForCell(const Cell&, const TargetEvaluationContext&) const { return 0; }
    virtual int CalculateForElement(const Entity&, const TargetEvaluationContext&) const { return 0; }

    KEY("enabled") bool enabled = true;
    KEY("perPiece") std::vector<PieceValue> perPiece;  // instead of the evaluator's own value

protected:
    int GetPieceValueOrDefault(const Entity& piece, int otherwise) const;
};

class TargetEvaluatorSetup {
public:
    TargetEvaluatorSetup() = default;
    TargetEvaluatorSetup& operator=(const TargetEvaluatorSetup&) = delete;

    KEY("blockerExceptions") std::vector<std::string> blockerExceptions;
    KEY("useWeightedNeighbors") bool useWeightedNeighbors = true;
    KEY("neighborContribution") float neighborContribution = 0.25f;
    KEY("randomValue") int randomValue = 25;
    KEY("megaPiecesGetsHitOnce") bool megaPiecesGetsHitOnce = false;
    std::vector<std::unique_ptr<const TargetEvaluator>> evaluators;  // "evaluators": each with its class as "type"

    static std::unique_ptr<TargetEvaluatorSetup> FromJson(std::string_view text, std::string_view file = {});
};

class EvaluatedTargets {
public:
    explicit EvaluatedTargets(LevelSimulation& simulation) : simulation(simulation) {}

    std::vector<AttackTarget> GetTargets(Entity& attacker, const EvaluatedTargetGroup& group);
    void ClearCalculatedValues();

private:
    struct CellValue {
        Cell* cell;
        int value;
        int order;  // among cells of one value
    };
    std::vector<CellValue> CalculateValues(Entity& attacker, const TargetEvaluatorSetup& setup);
    int CalculateWeight(const Cell& cell, const TargetEvaluationContext& context) const;
    Cell* PickCell(const std::vector<CellValue>& values, const TargetEvaluatorSetup& setup);
    bool CanCellBeHit(const Cell& cell, bool megaOnce) const;

    LevelSimulation& simulation;
    // Of this tap.
    std::map<std::string, std::vector<CellValue>> calculatedValues;  // by setup, best first
    std::unordered_map<CellElement*, int> healthValues;              // less what has been planned
    std::unordered_set<const Cell*> onlyTargetOnceCells;
};

// Forgets what was calculated once the tap is over.
class EvaluatedTargetsSystem : public System, public IPostUpdateSystem {
public:
    explicit EvaluatedTargetsSystem(LevelSimulation& simulation) : targets(simulation) {}
    void Execute(bool) override { targets.ClearCalculatedValues(); }

protected:
    void Initialize() override { GetWorld().Find<AttackSystem>().Evaluated = &targets; }
    void WorldCleared() override { targets.ClearCalculatedValues(); }

private:
    EvaluatedTargets targets;
};

// Pieces that count for a goal.
class TargetEvaluatorGoalPieces : public TargetEvaluator {
public:
    KEY("value") int value = 500;
    int CalculateForCell(const Cell& cell, const TargetEvaluationContext& context) const override;
};

// What stands in the way: the more so the higher it stands, and most where new pieces come in.
class TargetEvaluatorBlockers : public TargetEvaluator {
public:
    KEY("value") int value = 500;
    KEY("blockingNewPieces") int blockingNewPieces = 10000;
    KEY("considerYPosition") bool considerYPosition = true;
    KEY("perAddedHitPoint") PieceValueList perAddedHitPoint;
    KEY("perYPosition") PieceValueList perYPosition;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const override;
};

class JSONTYPE("TargetEvaluatorPerPiece") TargetEvaluatorPerPiece : public TargetEvaluator {
public:
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext&) const override {
        return GetPieceValueOrDefault(piece, 0);
    }
};

// What lies under a collectable.
class TargetEvaluationDropCollectibles : public TargetEvaluator {
public:
    KEY("value") int value = 500;
    int CalculateForCell(const Cell& cell, const TargetEvaluationContext& context) const override;
};

// Linked blockers, the more so the more of them are broken.
class TargetEvaluatorContiguousBlocker : public TargetEvaluator {
public:
    KEY("baseWeight") int baseWeight = 0;
    KEY("weightPerBlockerInGroup") int weightPerBlockerInGroup = 0;
    KEY("weightPerBrokenBlockerInGroup") int weightPerBrokenBlockerInGroup = 0;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const override;
};

class TargetEvaluatorBubbles : public TargetEvaluator {
public:
    KEY("baseContribution") int baseContribution = 1;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext&) const override {
        return piece.Id() == "Bubble" ? baseContribution : 0;
    }
};

class TargetEvaluationAvoidPowers : public TargetEvaluator {
public:
    KEY("penalty") int penalty = -10000;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext&) const override {
        return piece.HasComponent<Power>() ? penalty : 0;
    }
};

class TargetEvaluatorAvoidGatherer : public TargetEvaluator {
public:
    KEY("penalty") int penalty = -10000;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const override;
};

class TargetEvaluatorRandomness : public TargetEvaluator {
public:
    KEY("value") int value = 25;
    int CalculateForCell(const Cell&, const TargetEvaluationContext& context) const override {
        return context.simulation.Random.Range(-value, value);
    }
};

// Pieces that a gatherer on the board wants.
class TargetEvaluatorGatherer : public TargetEvaluator {
public:
    KEY("weight") int weight = 0;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const override;
};

// The same, and more for those of the gatherer that needs the fewest.
class TargetEvaluatorSmartGatherer : public TargetEvaluator {
public:
    KEY("weight") int weight = 0;
    KEY("bonusWeight") int bonusWeight = 0;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const override;
};

// Flower beds whose colour is still wanted, by a goal or by a rocket; without a colour, those that give what is wanted.
// Those that have given less count more.
class TargetEvaluatorNormalSpawner : public TargetEvaluator {
public:
    KEY("baseWeight") int baseWeight = 1;
    KEY("counterContribution") int counterContribution = 1;
    int CalculateForElement(const Entity& piece, const TargetEvaluationContext& context) const override;
};

}  // namespace match3
