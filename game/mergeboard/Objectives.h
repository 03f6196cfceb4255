#pragma once

// What the people of the garden ask for, in the order of assets/resources/MergeBoard/Objectives.json: one at a time, later
// two. Whose wish nobody could make yet, or who stands there already, waits for his turn. Nothing is collected for them:
// they look at what lies uncovered on the board.

#include "game/foundation/Random.h"
#include "game/mergeboard/Board.h"

namespace mergeboard {

struct GoalDefinition {
    KEY("id") std::string Piece;
    KEY("amount") int Amount = 1;
};
struct ObjectiveDefinition {
    KEY("person") std::string Person;                // who asks
    KEY("wants") std::vector<GoalDefinition> Goals;  // at most two; no two objectives want the same
    KEY("loop") bool CanBeLooped = false;            // comes again once all others are done
    KEY("currency") int CurrencyReward = 0;
    KEY("energy") int EnergyReward = 0;
    KEY("album") int PhotoAlbumReward = 0;  // film; the album's steps stand in the fair's schedule
    KEY("piece") std::string PieceReward;
    KEY("season") int SeasonReward = -1;  // points for the season's pass; -1: by its film

    // Made of what it asks and pays, without the season: saved boards know it by that.
    std::string Id() const;
};
struct ObjectivesDefinitions {
    KEY("twoAfter") int MinCompletedObjectivesToStartMultiObjectives = 10;
    KEY("objectives") std::vector<ObjectiveDefinition> Objectives;

    static constexpr int MaxObjectivesWhenMultiObjectives = 2;
    void Check(const PieceSet& pieces) const;  // throws what is wrong
};

class Objectives {
public:
    Objectives(const ObjectivesDefinitions& definitions, Board& board, MergeLevelBasicData& saved, int seed);

    Event<const ObjectiveDefinition&> ObjectiveCompleted;
    Event<> NewObjectivesAssigned;

    const std::vector<const ObjectiveDefinition*>& Current() const { return current; }
    int CompletedCount() const { return saved.CompletedObjectives.Total; }
    int CountToWin() const;  // all that do not come again
    bool AllCompleted() const { return CompletedCount() >= CountToWin(); }

    bool CanBeCompleted(const ObjectiveDefinition& objective) const;
    bool IsWanted(const std::string& piece) const;
    std::vector<PiecePtr> GetObjectivePieces(const ObjectiveDefinition& objective) const;  // those that it takes

    // Takes the pieces and notes it down; the rewards are the caller's. False: it can't be completed, or isn't current.
    bool Complete(const ObjectiveDefinition& objective);

private:
    void Populate();
    const ObjectiveDefinition* Next() const;
    bool WasServed(const ObjectiveDefinition& objective) const;
    bool HasMakers(const ObjectiveDefinition& objective) const;

    const ObjectivesDefinitions& definitions;
    Board& board;
    MergeLevelBasicData& saved;
    std::unique_ptr<IRandom> random;
    std::vector<const ObjectiveDefinition*> current;
};

}  // namespace mergeboard
