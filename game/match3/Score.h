#pragma once

// What destroyed pieces are worth: a price for each, times a factor that the tapped cluster sets for the whole turn.

#include "game/match3/Pieces.h"

namespace match3 {

class ScoreSystem : public SystemOf<Health, CellElement, BoardPosition> {
public:
    static int CalculateScoreForEntity(const Entity& piece);
    // An override of 1 or more is counted as it is.
    void AddScoreFromEntity(Entity& piece, bool fromMerge, int pointsOverride);

    int TotalPointsThisTurn = 0;
    Event<Point, int, bool> PointsScored;  // where, how many, by a merge?

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void WorldCleared() override { multiplier = 1; }

private:
    void OnAttackActivated(Matchable& tapped);

    int multiplier = 1;
    On attackActivated;
};

}  // namespace match3
