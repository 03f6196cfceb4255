#pragma once

// One board in play: read this first.
//
//     LevelSimulation simulation(templates);
//     simulation.LoadLevel(level, seed);
//     auto result = simulation.Simulate(Point{3, 4});    // one tap, to its very end
//
// A tap reaches the pieces at its point; they merge, attack, lose hit points, count for goals and leave; others fall,
// new ones spawn, until nothing moves. All of that happens inside Simulate, as updates of a world of systems
// (Entity.h), whose order is the order of CreateGameSystems. Whoever shows the board listens to the pieces' events and
// plays them back in its own time.
//
// For the same level, seed and taps everything comes out the same, on every machine.

#include "game/match3/Level.h"
#include "game/match3/Merging.h"

namespace match3 {

class LevelSimulation;

// Told about every simulation of the process, by whoever holds it.
struct LevelSimulationEvents {
    Event<LevelSimulation&> SimulationInitialized;
    Event<LevelSimulation&> SimulationDestroyed;
    Event<const Level&> OnPostLevelSerialization;  // a level has been loaded
};

class IPostUpdateSystem {
public:
    virtual ~IPostUpdateSystem() = default;
    // After every action: did it count as a turn?
    virtual void Execute(bool increasedTurnCounter) = 0;
};

class LevelSimulation {
public:
    enum class SimulationResult { Running, GoalComplete, NoPossibleMatches };

    // A board that only shows a level, as in an editor, neither drops nor spawns pieces.
    enum class Mode { Play, Show };

    explicit LevelSimulation(const EntityTemplateDatabase& database, LevelSimulationEvents* events = nullptr,
                             Mode mode = Mode::Play);
    ~LevelSimulation();

    void LoadLevel(const Level& level, int seed, int maxMatchGroupSize = 0);
    void Step(float dt) { world.Update(dt); }
    // Steps until nothing moves any more. A level that has been loaded may have room below its pieces.
    void ComeToRest();
    // Runs one action until the board is at rest: a tap, or what a booster has prepared. The callback learns when the
    // tap sets off an attack, and so counts as a move.
    SimulationResult Simulate(std::optional<Point> hitLocation, std::function<void()> clickResultedInAnAttack = {});
    SimulationResult GetResult() const;

    // None when no template has this id. The piece is not in a cell yet.
    Entity* CreatePieceAt(const std::string& pieceId, Point location);
    Entity* SpawnerSystemCreatePiece(const std::string& pieceId, Point location);
    bool LastPieceCreatedBySpawner() const { return lastPieceCreatedBySpawner; }
    // From now on the replacement is created instead. Each id can be replaced once.
    void SetSpawnOverride(const std::string& id, const std::string& replacementId);
    const std::string& GetSpawnOverride(const std::string& id) const;

    // The board as text, piece by piece, without the goals. Restoring it leaves the goals as they are; the state of
    // Random and BlockerRandom is the caller's to keep.
    std::vector<EntityType> GetState() const;
    void SetState(std::span<const EntityType> pieces);
    // The same board, level, goals and chance as those of another one at rest: what is done here brings what it would there.
    void CopyFrom(const LevelSimulation& played);

    Cell* FindCellFromPosition(Point position) const;  // also while a level is being loaded
    match3::World& World() { return world; }
    const match3::World& World() const { return world; }
    template <class T> T& System() const { return world.Find<T>(); }
    const EntityTemplateDatabase& Database() const { return database; }
    const ClientSpecificGameBoardStats& LevelSimulationStats() const { return stats; }
    const match3::Level* Level() const { return level; }
    int TurnCounter() const { return turnCounter; }  // taps that set off an attack
    DefaultRandomColorProvider RandomColors() const;

    DirectionType RandomDirection();  // one draw

    match3::Random Random;
    match3::Random BlockerRandom;  // for blockers of several colours
    // Of the player's character; these are what everybody can do.
    std::vector<ClusterPower> ClusterPowers{{5, {}, {"Rocket", ""}}, {7, {}, {"Bomb", ""}}, {9, {}, {"Magic", ""}}};

    Event<> SimulationStarted;
    Event<Entity&> PieceCreated;
    Event<> CollectGoalCollected;

private:
    void CreateGameSystems();
    void OnAttackActivated();
    Entity* CreatePiece(const std::string& pieceId, Point location);
    void CreateElement(const std::string& id, std::string_view json);
    void LinkElementsToCells();
    void CreateCollectGoals();
    bool AreGameSystemsRunning() const;

    const EntityTemplateDatabase& database;
    LevelSimulationEvents* const events;
    const Mode mode;
    match3::World world;
    std::vector<IPostUpdateSystem*> postUpdateSystems;
    const match3::Level* level = nullptr;
    std::function<void()> clickResultedInAnAttack;
    std::map<std::string, std::string> spawnOverrides;
    int turnCounter = 0;
    bool lastPieceCreatedBySpawner = false;
    ClientSpecificGameBoardStats stats;
    On attackActivated, collected, merged;
};

}  // namespace match3
