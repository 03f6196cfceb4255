#pragma once
#include "game/match3/Board.h"
#include "game/match3/Pieces.h"
namespace match3 {
class COMPONENT(37) HittableSpawner : public Component<HittableSpawner> {
public:
    KEY("pieceToSpawn") EntityType PieceToSpawn;
    KEY("placeRandom") bool PlaceRandom = false;
};
class HittableSpawnerSystem : public System {
public:
    const HittableSpawner* GetSpawnerFromId(std::string_view) const { return nullptr; }
    std::optional<ColorType> GetSpawnPieceColor(std::string_view) const { return {}; }
};
}  // namespace match3
