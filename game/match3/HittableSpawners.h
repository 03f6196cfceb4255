#pragma once

// Pieces that create others when they are hit.

#include "game/match3/Attacks.h"

namespace match3 {

class LevelSimulation;

class BOARDCOMPONENT(37) HittableSpawner : public Component<HittableSpawner> {
public:
    KEY("pieceToSpawn") EntityType PieceToSpawn;
    KEY("placeRandom") bool PlaceRandom = false;  // in place of a normal piece somewhere on the board
    KEY("Points") std::vector<Point> Points;      // or at these distances from the spawner

    void Clone(const HittableSpawner& source) {
        PieceToSpawn = source.PieceToSpawn;
        PlaceRandom = source.PlaceRandom;
        Points = source.Points;
    }

    Event<Entity&> EntitySpawned;
};

// A spawner with hit points creates its piece where it stands, in no cell: such a piece has no hit points in its
// template, so that it counts and goes at once.
class HittableSpawnerSystem : public SystemOf<Hittable, HittableSpawner, BoardPosition> {
public:
    explicit HittableSpawnerSystem(LevelSimulation& simulation) : simulation(simulation) {}

    std::optional<ColorType> GetSpawnPieceColor(std::string_view spawnPieceId) const;  // of its template
    const HittableSpawner* GetSpawnerFromId(std::string_view id) const;                // of its template

protected:
    void Initialize() override { attacks = &GetWorld().Find<AttackSystem>(); }
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override { waiting.clear(); }

private:
    void OnHitted(HittableSpawner& spawner);
    bool PlaceAtRandom(Entity& piece);
    void SpawnOnPoints(HittableSpawner& spawner);
    // Cells that can take a new piece on the layer: those with nothing but normal pieces on it.
    std::vector<Cell*> GetCandidateTargetCells(int layer, bool allowDying) const;
    bool CanCellBeOvertaken(const Cell& cell, int layer, bool allowDying) const;

    LevelSimulation& simulation;
    AttackSystem* attacks = nullptr;
    std::vector<HittableSpawner*> waiting;  // with points: they create their pieces at the next update
};

}  // namespace match3
