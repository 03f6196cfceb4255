#pragma once

// When the board has settled and no tap can do anything, the coloured pieces change places so that two of one colour
// touch. Where even that can't be done, the level is lost. A booster may ask for a shuffle at any time.

#include "game/match3/Matching.h"
#include "game/match3/Random.h"

namespace match3 {

class ExplosiveSystem;
class HittableColorChangerRepeatableSystem;
class SpawnerSystem;
class TopCellSpawnerSystem;

class ShuffleSystem : public SystemOf<Matchable, Colorable, CellElement> {
public:
    explicit ShuffleSystem(Random& random) : random(random) {}

    void Shuffle() { shuffleOnNextUpdate = true; }
    bool NoPossibleMatches() const { return noPossibleMatches; }
    // A cluster of two, or any power piece.
    bool AnyPossibleMatches() const;

    Event<const std::vector<Entity*>&> ShuffleStarted, ShuffleComplete;

protected:
    void Initialize() override;
    void Update(float) override;
    void WorldCleared() override { shuffleOnNextUpdate = noPossibleMatches = false; }

private:
    struct Pair {
        size_t first, second;
    };
    void ShuffleNow();
    std::pair<Cell*, Cell*> FindTouchingCells() const;
    std::optional<Pair> FindSameColor() const;
    bool CanShuffleInPosition(Entity& piece, Point position) const;

    Random& random;
    GravitySystem* gravity = nullptr;
    SpawnerSystem* spawner = nullptr;
    TopCellSpawnerSystem* spawnTypes = nullptr;
    ExplosiveSystem* explosives = nullptr;
    HittableColorChangerRepeatableSystem* colorChangers = nullptr;
    PowerMatchSystem* powers = nullptr;
    ColorableMatchSystem* colors = nullptr;
    bool shuffleOnNextUpdate = false;
    bool noPossibleMatches = false;
};

}  // namespace match3
