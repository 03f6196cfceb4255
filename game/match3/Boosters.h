#pragma once

// How boosters and the aftermath of a win change a running board from outside. What they change ends with a run of the
// simulation without a tap, so that everything settles as it does after one.
//
//     LevelSimulationBoosterModifer board(simulation);
//     auto hammer = board.CreateBooster({3, 4});
//     hammer.AddLocation({3, 4}, 0.5f);        // a power hit, half a second into the run
//     hammer.Execute();

#include "engine/scene/Curve.h"
#include "game/match3/LevelSimulation.h"

namespace match3 {

class Attacker;

// On a cell: pieces there are replaced by boosters before others, the lowest number first.
class BOARDCOMPONENT(4) PreGameBoosterPriority : public Component<PreGameBoosterPriority> {
public:
    KEY("priorityNumber") int PriorityNumber = 0;
};

// An invisible attacker on the board. It fires as soon as it is executed.
class BoosterInfo {
public:
    void AddLocation(Point location, float time);
    // Hits them as a sweep from one point to another passes. The curve leads from 0 to 1 in a time of 1.
    void AddLocations(float startTime, std::span<const Point> locations, float duration, Point start, Point end,
                      const Curve& normalizedMovementCurve);
    LevelSimulation::SimulationResult Execute();

private:
    friend class LevelSimulationBoosterModifer;
    LevelSimulation* simulation;
    Attacker* attacker;
    Point position;
    std::vector<std::pair<Point, float>> hits;
};

class LevelSimulationBoosterModifer {
public:
    explicit LevelSimulationBoosterModifer(LevelSimulation& simulation) : simulation(simulation) {}

    std::vector<Point> FindSelectableLocations() const;   // of all open cells
    std::vector<Entity*> FindReplacableEntities() const;  // ordinary coloured pieces that nothing locks
    std::vector<Point> GetSortedLocations(const std::function<bool(Point)>& filter,
                                          const std::function<bool(Point, Point)>& comparison) const;

    // The new piece lies where the old one was, and the board has settled.
    Entity* ReplaceEntity(Entity& replaced, const std::string& pieceId);
    // In place of an ordinary piece by chance, first on cells that the level prefers. None where there is none.
    Entity* PlacePowerPiece(const std::string& pieceId);
    void ReplacePiecesWithId(std::string_view id, const std::string& replacementId);
    BoosterInfo CreateBooster(Point location);
    bool CanTargetPosition(Point location) const;  // would a single hit do anything there?

    // For tools. Without a filter, on the whole board; of what containers hold, one piece in each cell.
    std::vector<Hittable*> FindHittables(const std::function<bool(Point)>& filter = {}) const;
    std::vector<Attacker*> FindAttackers(const std::function<bool(Point)>& filter = {}) const;
    void Hit(std::span<Hittable* const> hittables, const std::function<float(Point)>& timeAt);
    void Attack(std::span<Attacker* const> attackers);
    void AttackLocation(Point origin);  // sets off what lies there
    Entity* SpawnAtPoint(Point origin, const std::string& pieceId);
    Entity* FindRandomEntityFromList(std::span<Entity* const> entities) const;  // none of an empty one
    // The first T that lies there. A large piece lies where its lower left corner is.
    template <class T> T* GetComponentAtLocation(Point location) const {
        const Cell* cell = simulation.FindCellFromPosition(location);
        if (!cell) return nullptr;
        for (const CellElement* element : cell->Elements()) {
            const Entity& piece = *element->entity;
            const auto* position = piece.GetComponent<BoardPosition>();
            T* found = piece.GetComponent<T>();
            if (found && piece.HasComponent<CellLayer>() && (!position || position->Position() == location))
                return found;
        }
        return nullptr;
    }
    void RemoveBoxesOnPowers();

private:
    template <class T> std::vector<T*> FindOnBoard(const std::function<bool(Point)>& filter) const;

    LevelSimulation& simulation;
};

}  // namespace match3
