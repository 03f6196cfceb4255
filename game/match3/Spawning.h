#pragma once

// Where new pieces come from, and their colours.
//
// TopCellSpawnerSystem puts a Spawner on every cell that nothing falls into; SpawnerSystem lets each free one create a
// piece per update, chosen by weight among the level's spawn types. Pieces that are placed with the colour Random get
// one of the colours that could have spawned above them.

#include "engine/base/Collections.h"
#include "game/match3/Gravity.h"
#include "game/match3/Pieces.h"
#include "game/match3/Random.h"

namespace match3 {

class GoalSystem;
class HittableSpawnerSystem;
class LevelSimulation;
class Spawner;

enum class SpawnBehaviour { Always, StopWhenGoalReached, StopWhenEnoughOnBoard, StopWhenSpawnersSpawnEnoughOnBoard };

struct SpawnType {
    KEY("type") EntityType Type;
    KEY("weight") float Weight = 1;
    KEY("boardMax") int BoardMax = 0;      // pieces of this type, and colour, on the board; below 1: no limit
    KEY("maxPerTurn") int MaxPerTurn = 0;  // pieces of this type created from one tap to the next
    KEY("behaviour") SpawnBehaviour Behaviour = SpawnBehaviour::Always;
    KEY("disabledLocations") std::vector<Point> disabledLocations;  // spawners there never create it

    // Read from the type's data by Prepare, which a type needs before it is used.
    std::shared_ptr<const Entity> DeserializedEntity;  // values for every new piece; none without data
    bool HasColor = false;
    ColorType Color = ColorType::Red;
    void Prepare();

    bool IsDisabledAt(Point point) const { return engine::Contains(disabledLocations, point); }
};

// By weight, for a marker from 0 to 1, among those that the predicate allows; none when their weights sum to 0.
template <class Predicate>
const SpawnType* ChooseSpawnType(std::span<const SpawnType> types, float normalizedMarker, Predicate allowed) {
    float sum = 0;
    for (const SpawnType& type : types)
        if (allowed(type)) sum += type.Weight;
    if (!(sum > 0)) return nullptr;
    const float target = std::clamp(sum * normalizedMarker, 0.0f, sum);
    float total = 0;
    for (const SpawnType& type : types)
        if (allowed(type) && target <= (total += type.Weight)) return &type;
    return &types.back();  // the marker is no number
}

// The ordinary coloured piece. Random colours are the colours that it spawns in.
inline constexpr std::string_view normalPiece = "Cookie";

class BOARDCOMPONENT(67) Spawner : public Component<Spawner> {
public:
    using SpawnType = match3::SpawnType;
    using SpawnBehaviour = match3::SpawnBehaviour;

    KEY("types") std::vector<SpawnType> SpawnTypes;
    int SpawnedInARow = 0;
    bool DidSpawnLastFrame = false;
    bool IsActive = false;

    void Clone(const Spawner& source) { SpawnTypes = source.SpawnTypes; }
};

// Tells when the piece has been killed, so that the spawners of its column are looked at again.
class BOARDCOMPONENT(51) UpdateSpawnersWhenKilled : public Component<UpdateSpawnersWhenKilled> {
public:
    KEY("keepSpawner") bool KeepSpawner = false;

    void InvokeWasKilled() { UpdateSpawners.Raise(*this); }
    void Clone(const UpdateSpawnersWhenKilled&) {}

    Event<UpdateSpawnersWhenKilled&> UpdateSpawners;
};

class SpawnerWasKilledSystem : public SystemOf<Health, UpdateSpawnersWhenKilled> {
protected:
    void EntityRemoved(Entity& entity) override;
};

// The piece keeps its colour, even if that is Random.
class BOARDCOMPONENT(71) IgnoreRandomColoring : public Component<IgnoreRandomColoring> {};

class TeleportLocationSystem : public SystemOf<BoardPosition, Teleport> {
public:
    bool IsPointATeleportTarget(Point point) const { return FindTeleportTo(point) != nullptr; }
    Entity* FindTeleportTo(Point target) const;  // or none
};

class TopCellSpawnerSystem : public SystemOf<Cell, BoardPosition> {
public:
    std::vector<SpawnType> DefaultSpawnTypes;  // of the level, prepared

    // Does the level spawn this kind of piece? A colour counts only where both have one.
    bool Contains(const EntityType& type) const;
    // Those not disabled in this column at the position's height or above it.
    std::vector<const SpawnType*> GetAllowedSpawnTypesInColumn(Point position) const;
    // For a cell that has become free otherwise than by a kill.
    void Recalculate(Point point);

protected:
    void Initialize() override;
    void EntityAdded(Entity& cell) override;
    void EntityRemoved(Entity& cell) override { std::erase(waiting, &cell); }
    void Update(float) override;
    void WorldCleared() override { markedColumns.clear(); }

private:
    void Examine(Entity& cell);
    void MarkColumn(int x);

    CellLookupSystem* lookup = nullptr;
    TeleportLocationSystem* teleports = nullptr;
    std::vector<Entity*> waiting;
    std::vector<int> markedColumns;
    On refreshed;
};

class SpawnerSystem : public SystemOf<Spawner, Cell, CellLayer, BoardPosition> {
public:
    explicit SpawnerSystem(LevelSimulation& simulation) : simulation(simulation) {}

    bool AnySpawning() const { return anySpawning; }    // in the last update
    void ResetTypeCounters() { typeCounters.clear(); }  // a new turn

    // Pieces on the board with this id, and this colour if one is given; Random stands for any.
    int CountEntitiesWithId(std::string_view id, std::optional<ColorType> color = {}) const;
    static int CountCellElementsWithLayer(const Cell& cell, int layer);
    static bool ContainsACage(const Cell& cell);

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override {
        typeCounters.clear();
        anySpawning = false;
    }

private:
    void TrySpawn(Entity& spawnerCell);
    bool IsAllowed(const SpawnType& type) const;
    bool IsWantedByGoals(const SpawnType& type) const;

    LevelSimulation& simulation;
    GoalSystem* goals = nullptr;
    HittableSpawnerSystem* hittableSpawners = nullptr;
    std::map<std::string, int, std::less<>> typeCounters;  // created this turn
    bool anySpawning = false;
};

// Gives a real colour to pieces that join with the colour Random.
class RandomPieceColorerSystem : public SystemOf<Colorable, Identifiable> {
public:
    explicit RandomPieceColorerSystem(Random& random) : random(random) {}

    // One that an ordinary piece could have spawned with above this point; Red when none could.
    ColorType GetRandomSpawnColor(Point point);

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override { std::erase(toBeColored, &entity); }
    void Update(float) override;

private:
    std::vector<const SpawnType*> GetAllowedSpawnTypes(Point point) const;

    Random& random;
    TopCellSpawnerSystem* spawners = nullptr;
    CellLookupSystem* lookup = nullptr;
    TeleportLocationSystem* teleports = nullptr;
    std::vector<Entity*> toBeColored;
};

// The colours that other pieces take when they need one: those in which the level spawns normal pieces.
class DefaultRandomColorProvider {
public:
    explicit DefaultRandomColorProvider(std::span<const SpawnType> types) : types(types) {}

    ColorType GetRandomColor(float normalizedMarker) const;
    std::vector<ColorType> GetPossibleColors() const;  // in the order of the level's spawn types

private:
    std::span<const SpawnType> types;
};

// A blocker of several colours loses one of them with every hit of that colour, or any with a hit by a power piece.
class MultiColorBlockerSystem : public SystemOf<MultiColorable, Hittable> {
public:
    explicit MultiColorBlockerSystem(LevelSimulation& simulation) : simulation(simulation) {}

protected:
    void EntityAdded(Entity& entity) override;

private:
    void OnHitted(MultiColorable& colors, const Hittable::HitInfo& hit);

    LevelSimulation& simulation;
};

}  // namespace match3
