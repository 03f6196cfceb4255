#pragma once

// A lock covers a rectangle of cells, a lock piece in each, and waits for a number of pieces of one kind to be
// destroyed anywhere. While it stands, placeholders lie in the place of what it covers; when it opens, the hidden
// pieces come back as they were.

#include "game/match3/Collectables.h"
#include "game/match3/Spawning.h"

namespace match3 {

class LockAndKeyGroup;

class BOARDCOMPONENT(73) LockAndKey : public Component<LockAndKey> {
public:
    KEY("gid") int GroupId = 0;
    KEY("pts") EntityType ReplacementPiece;  // the placeholder

    const match3::LockAndKeyGroup* LockAndKeyGroup = nullptr;

    void Clone(const LockAndKey& source) {
        GroupId = source.GroupId;
        ReplacementPiece = source.ReplacementPiece;
    }

    Event<const match3::LockAndKeyGroup&> GroupUpdated;
    Event<LockAndKey&> IsStartPosition;
    Event<> LockAndKeyUpdated;
    Event<> IsBeingRemoved;
};

class LockAndKeyGroup {
public:
    int GroupId = 0;
    std::vector<LockAndKey*> Members;
    LockAndKey* StartPosition = nullptr;  // its lower left cell; its gatherer speaks for the group
    Point Size;                           // in cells

    int GoalAmountLeft() const;
    bool VerifyGroupShapeAndSize() const {  // a rectangle of 2 x 2 cells at least
        return Size.x > 1 && Size.y > 1 && std::ssize(Members) == Size.x * Size.y;
    }
    bool MatchesGoal(const Entity& piece) const;  // does it wait for such a piece, in the lock's colour if it has one?
    void CalculateGroup();

    void Collect() const { GoalChanged.Raise(GoalAmountLeft()); }  // for whoever shows a piece arriving
    Event<int> GoalChanged;
};

// A piece that came back from under a lock.
class BOARDCOMPONENT(75) SpawnedFromLockAndKey : public Component<SpawnedFromLockAndKey> {};

// Lies in the place of a hidden piece and remembers it.
class BOARDCOMPONENT(53) ReplacementPiece : public Component<ReplacementPiece> {
public:
    KEY("id") std::string ReplacedPieceId;  // none in place of a large piece that is anchored elsewhere
    KEY("color") std::optional<ColorType> ReplacedPieceColor;
    KEY("json") std::string ReplacedPieceJson;
    KEY("gid") int GroupId = 0;  // of the lock
};

class LockAndKeySystem : public SystemOf<LockAndKey, Gatherer, CellLayer, BoardPosition> {
public:
    // On a board that is only shown, locks are grouped, but hide nothing.
    LockAndKeySystem(LevelSimulation& simulation, bool hidesPieces)
        : simulation(simulation), hidesPieces(hidesPieces) {}

    const std::vector<std::unique_ptr<LockAndKeyGroup>>& Groups() const { return groups; }

    Event<Entity&> PieceRespawned;

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override;

private:
    void CalculateGroups();
    void HidePieces(Entity& lock);
    void CreatePlaceholder(Entity& lock, Cell& cell, const Entity* replaced);
    void BringBackPieces(int group);
    void BringBack(const ReplacementPiece& replacement, Point position);

    LevelSimulation& simulation;
    const bool hidesPieces;
    GravitySystem* gravity = nullptr;
    SpawnerSystem* spawner = nullptr;
    TopCellSpawnerSystem* topCells = nullptr;
    CellNeighborSystem* neighbors = nullptr;
    CellLookupSystem* lookup = nullptr;
    std::vector<std::unique_ptr<LockAndKeyGroup>> groups;
    std::set<int> opened;  // groups whose pieces come back as soon as the board is at rest
    bool dirty = false;
};

}  // namespace match3
