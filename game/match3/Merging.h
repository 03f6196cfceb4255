#pragma once

// What a tap makes. A tapped cluster is set off when it is large enough (ClickableMatchAttackSystem), and where it
// qualifies it becomes a new piece first (ClickPieceMergerSystem): an ordinary cluster by the powers of the player's
// character, a group of power pieces by the table of its leading piece.
//
// Both listen to the tap. The merge happens inside it; the attacks start with the next update of the world.

#include "game/match3/Clicks.h"
#include "game/match3/Matching.h"
#include "game/match3/Random.h"

namespace match3 {

class Attacker;
class LevelSimulation;

// What a piece becomes together with others. Earlier entries are preferred.
struct MergeTable {
    struct PieceType {
        KEY("matchId") std::string MatchId;  // the piece to merge with
        KEY("minAmount") int MinAmount = 0;  // pieces in the group
        KEY("pieceToSpawn") EntityType PieceToSpawn;
    };
    KEY("Types") std::vector<PieceType> TypesToSpawn;

    int MinAmount() const;                                          // the smallest of all entries, 0 without any
    int GetIndexSpawn(int amount, std::string_view matchId) const;  // the first entry that fits, or -1
};

class BOARDCOMPONENT(43) PieceMerger : public Component<PieceMerger>, public MergeTable {
public:
    void InvokeEntityMerged(Entity& merged) { EntityMerged.Raise(*this, merged); }

    void Clone(const PieceMerger& source) { TypesToSpawn = source.TypesToSpawn; }

    Event<PieceMerger&, Entity&> EntityMerged;
};

// The same for other game modes. Nothing on this board reads it.
class BOARDCOMPONENT(26) ComboPieceMerger : public Component<ComboPieceMerger>, public MergeTable {
public:
    void InvokeEntityMerged(Entity& merged) { EntityMerged.Raise(*this, merged); }

    void Clone(const ComboPieceMerger& source) { TypesToSpawn = source.TypesToSpawn; }

    Event<ComboPieceMerger&, Entity&> EntityMerged;
};

class BOARDCOMPONENT(42) PieceMergeInfo : public Component<PieceMergeInfo> {
public:
    int CreatedFromClusterOfSize = 0;
    void Clone(const PieceMergeInfo&) {}
};

// What a tap on the piece's cluster would make, and where a rocket made of it would point.
class BOARDCOMPONENT(18) ClusterMergeInfo : public Component<ClusterMergeInfo> {
public:
    EntityType groupMergeType;
    DirectionType directionType = DirectionType::Left;
    void Clone(const ClusterMergeInfo&) {}
};

// How many kinds of pieces a group of switched collectables keeps active.
class BOARDCOMPONENT(6) ActiveQuantity : public Component<ActiveQuantity> {
public:
    KEY("amountOfPieceTypesActiveAtOnce") int AmountOfPieceTypesActiveAtOnce = 0;
};

// A character's power to turn a cluster into a piece.
struct ClusterPower {
    int clusterSize = 10;           // the smallest cluster
    std::vector<ColorType> colors;  // none: every colour
    EntityType typeToSpawn;
};

struct MergeSpawnInfo {
    EntityType entityType;
    std::optional<ColorType> color;
    std::optional<DirectionType> rotation;
    std::vector<Entity*> mergingEntities;
};

class ClickPieceMergerSystem
    : public SystemOf<Matchable, Clickable, CellElement, BoardPosition, PieceMerger, Identifiable> {
public:
    explicit ClickPieceMergerSystem(LevelSimulation& simulation) : simulation(simulation) {}

    // What a tap on the piece would make; not valid when nothing.
    EntityType CalculateSpawnedTypeFromMerging(Entity& piece) const;

    Event<> MergeStarted;
    Event<Entity&> EntityCreatedFromMerge;

protected:
    void EntityAdded(Entity& entity) override;

private:
    void OnClicked(Entity& tapped);
    void CreateMergedPiece(Entity& tapped, const MergeSpawnInfo& info);
    std::optional<MergeSpawnInfo> WhatToSpawnIfMerging(Entity& tapped) const;
    std::optional<MergeSpawnInfo> MergeByCharacter(Entity& leading) const;

    LevelSimulation& simulation;
};

// The power pieces that the player has made on one board.
struct ClientSpecificGameBoardStats {
    int RocketsCreatedFromMerge = 0;
    int BombsCreatedFromMerge = 0;
    int MagicsCreatedFromMerge = 0;
    int Rocket2RocketsCreatedFromMerge = 0;
    int Rocket2BombsCreatedFromMerge = 0;
    int Rocket2BombCrossesCreatedFromMerge = 0;
    int Rockets2MagicsCreatedFromMerge = 0;
    int Bomb2BombsCreatedFromMerge = 0;
    int Bomb2MagicsCreatedFromMerge = 0;
    int Magic2MagicsCreatedFromMerge = 0;

    bool operator==(const ClientSpecificGameBoardStats&) const = default;
    void OnPieceMerged(const Entity& created);
};

// Keeps for every cluster what a tap on it would make, and the direction of a rocket. A cluster that grows keeps the
// direction that most of its pieces had.
class RocketDirectionInClustersSystem : public SystemOf<Matchable> {
public:
    explicit RocketDirectionInClustersSystem(Random& random) : random(random) {}

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void EntityRemoved(Entity& entity) override;  // also one that is locked: a tap makes nothing of it

private:
    DirectionType RandomDirection() { return random.Value() > 0.5f ? DirectionType::Left : DirectionType::Down; }
    void UpdateCluster(const MatchGroup& cluster);

    Random& random;
    ClickPieceMergerSystem* merger = nullptr;
    On groupsChanged;
};

class ClickableMatchAttackSystem : public SystemOf<Clickable, Matchable, Attacker> {
public:
    // Would a tap on this piece set anything off?
    bool CanAttack(const Entity& tapped) const;

    Event<Matchable&> AttackActivated;  // a tap has set off a cluster and counts as a move

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;

private:
    // All pieces that go off with their cluster, whether they can be tapped or not.
    class MatchableAttackSystem : public SystemOf<Matchable, Attacker> {};

    MatchableAttackSystem* attackers = nullptr;
    Matchable* matched = nullptr;  // a piece of the cluster to set off at the next update
};

}  // namespace match3
