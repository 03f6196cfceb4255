/*
 * Works out what a tapped cluster turns into, puts the new piece in its place and sets off the
 * attacks of its members. WhatToSpawnIfMerging decides without changing anything, so it serves
 * both the tap in OnClicked and the forecast that UpdateCluster stores in ClusterMergeInfo when
 * the groups change. The stored direction flows back into the merge when a Rocket is made. The
 * attack system notes the tap in matched and fires in Update. Both sides use AreTogether, so they
 * share one idea of what belongs to a cluster.
 */
#include "game/match3/Merging.h"

#include "engine/base/Collections.h"
#include "engine/base/Log.h"
#include "game/match3/Attacks.h"
#include "game/match3/LevelSimulation.h"

namespace match3 {

int MergeTable::MinAmount() const {
    // The guard is needed because std::ranges::min is undefined on an empty range.
    return TypesToSpawn.empty() ? 0 : std::ranges::min(TypesToSpawn, {}, &PieceType::MinAmount).MinAmount;
}

int MergeTable::GetIndexSpawn(int amount, std::string_view matchId) const {
    // The amount is a lower bound: an entry for 2 pieces also fits a group of 5, so entries for
    // larger groups must stand earlier to be chosen.
    auto fits = [&](const PieceType& type) { return amount >= type.MinAmount && type.MatchId == matchId; };
    auto found = std::ranges::find_if(TypesToSpawn, fits);
    return found == TypesToSpawn.end() ? -1 : static_cast<int>(found - TypesToSpawn.begin());
}

namespace {

// A piece without a group is alone, and not together with all others that have none.
bool AreTogether(const Entity& piece, const Matchable& tapped) {
    // The component is read without a null check once the tapped piece has a group, so callers
    // must pass pieces that have a Matchable.
    auto* matchable = piece.GetComponent<Matchable>();
    return matchable == &tapped || (tapped.MatchGroup() != 0 && matchable->MatchGroup() == tapped.MatchGroup());
}

// The first power piece of the highest priority, or the first piece of all.
Entity& FindLeadingPiece(const std::vector<Entity*>& cluster) {
    Entity* leading = nullptr;
    for (Entity* piece : cluster) {
        auto* power = piece->GetComponent<Power>();
        // The strict comparison keeps the earlier piece on a tie: priorities 1, 3, 3 give the
        // second piece. The cluster must not be empty, since front() is the fallback.
        if (power && (!leading || power->Priority > leading->GetComponent<Power>()->Priority)) leading = piece;
    }
    return leading ? *leading : *cluster.front();
}

// The earliest entry of the leading piece's table that another piece of the group fits decides.
std::optional<MergeSpawnInfo> MergePowers(Entity& leading, const std::vector<Entity*>& cluster) {
    auto& merger = *leading.GetComponent<PieceMerger>();
    const int groupSize = leading.GetComponent<Matchable>()->GroupSize();
    // An empty table passes this check with a minimum of 0, but then no entry fits below and the
    // result is still nothing.
    if (!leading.HasComponent<Power>() || groupSize < merger.MinAmount()) return std::nullopt;

    MergeSpawnInfo info{.color = ColorType::Blue};
    int best = -1;
    Colorable* colorable = nullptr;
    Rotatable* rotatable = nullptr;
    for (Entity* piece : cluster) {
        // The leading piece is not matched against its own table, so an entry with its own id
        // needs a second piece of that kind.
        const int index = piece == &leading ? -1 : merger.GetIndexSpawn(groupSize, piece->Id());
        // A smaller index means a preferred entry: if the pieces yield 2, 0 and 1, entry 0 is
        // taken, whatever their order in the cluster.
        if (index >= 0 && (best < 0 || index < best)) best = index;
        // Colour and direction come from the first piece that has them, which need not be the
        // leading one. Without a coloured piece, Blue stays.
        if (!colorable) colorable = piece->GetComponent<Colorable>();
        if (!rotatable) rotatable = piece->GetComponent<Rotatable>();
    }
    if (best < 0) return std::nullopt;
    info.entityType = merger.TypesToSpawn[best].PieceToSpawn;
    if (colorable) info.color = colorable->Color();
    if (rotatable) info.rotation = rotatable->Direction();
    return info;
}

}  // namespace

// The power that asks for the largest cluster wins, the earlier one on a tie.
std::optional<MergeSpawnInfo> ClickPieceMergerSystem::MergeByCharacter(Entity& leading) const {
    auto* colorable = leading.GetComponent<Colorable>();
    // A piece without colour counts as Random, so it fits powers with no colour list or with
    // Random in it.
    const ColorType color = colorable ? colorable->Color() : ColorType::Random;
    const int size = leading.GetComponent<Matchable>()->GroupSize();
    const ClusterPower* best = nullptr;
    for (const ClusterPower& power : simulation.ClusterPowers) {
        const bool fits = size >= power.clusterSize && (power.colors.empty() || Contains(power.colors, color));
        // With a cluster of 9 and powers for 5, 7 and 10, the one for 7 wins: 10 is too large to
        // fit and 7 beats 5.
        if (fits && (!best || power.clusterSize > best->clusterSize)) best = &power;
    }
    if (!best) return std::nullopt;
    return MergeSpawnInfo{.entityType = best->typeToSpawn, .color = color};
}

std::optional<MergeSpawnInfo> ClickPieceMergerSystem::WhatToSpawnIfMerging(Entity& tapped) const {
    std::vector<Entity*> cluster;
    for (Entity* piece : entities)
        if (AreTogether(*piece, *tapped.GetComponent<Matchable>())) cluster.push_back(piece);
    // This happens when the tapped piece is not among this system's entities and shares no group
    // with one. FindLeadingPiece relies on at least one piece.
    if (cluster.empty()) return std::nullopt;

    Entity& leading = FindLeadingPiece(cluster);
    auto* colorable = leading.GetComponent<Colorable>();
    if (colorable && colorable->Color() == ColorType::Random) return std::nullopt;
    auto info = leading.HasComponent<Power>() ? MergePowers(leading, cluster) : MergeByCharacter(leading);
    if (!info) return std::nullopt;
    if (info->entityType.id == "Rocket") {
        // The direction stored for the cluster replaces the one MergePowers may have found, so the
        // rocket points where the forecast said.
        if (auto* merge = leading.GetComponent<ClusterMergeInfo>()) info->rotation = merge->directionType;
    }
    info->mergingEntities = std::move(cluster);
    return info;
}

EntityType ClickPieceMergerSystem::CalculateSpawnedTypeFromMerging(Entity& piece) const {
    // All pieces of an ordinary cluster answer alike.
    auto* colorable = piece.GetComponent<Colorable>();
    // An ordinary piece needs just its own colour and group size for the answer, which saves the
    // walk over the entities. Power pieces and those without a fixed colour need the whole
    // cluster.
    const bool isOrdinary = colorable && colorable->Color() != ColorType::Random && !piece.HasComponent<Power>();
    auto info = isOrdinary ? MergeByCharacter(piece) : WhatToSpawnIfMerging(piece);
    return info ? info->entityType : EntityType{};
}

void ClickPieceMergerSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Clickable>()->Clicked, [this, &entity] { OnClicked(entity); });
}

void ClickPieceMergerSystem::OnClicked(Entity& tapped) {
    // The result is taken before any damage and holds its own list of pieces, so the loops below
    // do not depend on groups that change meanwhile.
    const auto info = WhatToSpawnIfMerging(tapped);
    if (!info) return;
    for (Entity* piece : info->mergingEntities) {
        // From now on hits leave power pieces alone: the new piece acts in their place.
        if (piece->HasComponent<Power>()) piece->GetComponent<Matchable>()->IsMerging = true;
        tapped.GetComponent<PieceMerger>()->InvokeEntityMerged(*piece);
    }
    MergeStarted.Raise();
    for (Entity* piece : info->mergingEntities)
        if (auto* health = piece->GetComponent<Health>()) health->DoDamage(1, true);
    // The tapped piece is read again here for its position, group size and cell, so it must
    // outlive the damage dealt above.
    CreateMergedPiece(tapped, *info);
}

void ClickPieceMergerSystem::CreateMergedPiece(Entity& tapped, const MergeSpawnInfo& info) {
    Entity* created = simulation.CreatePieceAt(info.entityType.id, tapped.GetComponent<BoardPosition>()->Position());
    // When no piece is created, the cluster has already been damaged and EntityCreatedFromMerge is
    // not raised.
    if (!created) return;
    if (auto* merge = created->GetComponent<PieceMergeInfo>()) {
        merge->CreatedFromClusterOfSize = tapped.GetComponent<Matchable>()->GroupSize();
    }
    auto* element = created->GetComponent<CellElement>();
    if (!element) return LogError("Spawned elements need a CellElement component");
    element->SetCell(tapped.GetComponent<CellElement>()->Cell());
    if (auto* colorable = created->GetComponent<Colorable>(); colorable && info.color) colorable->SetColor(*info.color);
    if (auto* rotatable = created->GetComponent<Rotatable>()) {
        // Ordinary clusters that become something other than a Rocket carry no rotation and get a
        // random one.
        rotatable->SetDirection(info.rotation ? *info.rotation : simulation.RandomDirection());
    }
    // Raised last, so listeners see the piece with its cell, colour and direction set.
    EntityCreatedFromMerge.Raise(*created);
}

void ClientSpecificGameBoardStats::OnPieceMerged(const Entity& created) {
    using Stats = ClientSpecificGameBoardStats;
    // Maps piece ids to member pointers, built once on the first call. The keys are views of
    // string literals, so they stay valid.
    static const std::map<std::string_view, int Stats::*> counters{
        {"Rocket", &Stats::RocketsCreatedFromMerge},
        {"Bomb", &Stats::BombsCreatedFromMerge},
        {"Magic", &Stats::MagicsCreatedFromMerge},
        {"Rocket2Rocket", &Stats::Rocket2RocketsCreatedFromMerge},
        {"Rocket2Bomb", &Stats::Rocket2BombsCreatedFromMerge},
        {"Rocket2BombCross", &Stats::Rocket2BombCrossesCreatedFromMerge},
        {"Magic2Rocket", &Stats::Rockets2MagicsCreatedFromMerge},
        {"Bomb2Bomb", &Stats::Bomb2BombsCreatedFromMerge},
        {"Magic2Bomb", &Stats::Bomb2MagicsCreatedFromMerge},
        {"Magic2Magic", &Stats::Magic2MagicsCreatedFromMerge},
    };
    auto counter = counters.find(created.Id());
    // Ids outside the table are ignored.
    if (counter != counters.end()) ++(this->*counter->second);
}

void RocketDirectionInClustersSystem::Initialize() {
    // Must be set before the subscription, because UpdateCluster uses it without a check.
    merger = &GetWorld().Find<ClickPieceMergerSystem>();
    groupsChanged =
        On(GetWorld().Find<ColorableMatchSystem>().GroupsChanged, [this](std::span<const MatchGroup> clusters) {
            for (const MatchGroup& cluster : clusters) UpdateCluster(cluster);
        });
}

void RocketDirectionInClustersSystem::EntityAdded(Entity& entity) {
    auto* merge = entity.GetComponent<ClusterMergeInfo>();
    if (!merge) merge = entity.AddComponent<ClusterMergeInfo>();
    // With an empty type the fresh random direction has no vote in UpdateCluster until the piece
    // has belonged to a rocket cluster.
    merge->groupMergeType = {};
    merge->directionType = RandomDirection();
}

void RocketDirectionInClustersSystem::EntityRemoved(Entity& entity) {
    if (auto* merge = entity.GetComponent<ClusterMergeInfo>()) merge->groupMergeType = {};
}

void RocketDirectionInClustersSystem::UpdateCluster(const MatchGroup& cluster) {
    // One member answers for the whole cluster, which must therefore not be empty.
    const EntityType made = merger->CalculateSpawnedTypeFromMerging(*cluster.members.front()->entity);
    // Stays in force when the cluster makes no Rocket or when no member votes.
    DirectionType direction = RandomDirection();
    auto infoOf = [](Matchable* member) { return member->entity->GetComponent<ClusterMergeInfo>(); };
    if (made.id == "Rocket") {
        int left = 0, down = 0;
        bool leftFirst = false;
        for (Matchable* member : cluster.members) {
            auto* info = infoOf(member);
            // Votes come from members whose previous cluster already promised a Rocket. Newcomers
            // follow the result.
            if (!info || info->groupMergeType.id != "Rocket") continue;
            const bool isLeft = info->directionType == DirectionType::Left;
            if (left + down == 0) leftFirst = isLeft;
            ++(isLeft ? left : down);
        }
        if (left + down > 0) {
            // Left, Down, Down gives Down by 2 to 1. On a tie the first voter decides, so Left,
            // Down gives Left and Down, Left gives Down.
            direction = left > down || (left == down && leftFirst) ? DirectionType::Left : DirectionType::Down;
        }
    }
    // Needs its own pass after the count, since it overwrites the types and directions that serve
    // as votes.
    for (Matchable* member : cluster.members) {
        auto* info = infoOf(member);
        if (!info) continue;
        info->groupMergeType = made;
        info->directionType = direction;
    }
}

void ClickableMatchAttackSystem::Initialize() { attackers = &GetWorld().AddSystem<MatchableAttackSystem>(); }

void ClickableMatchAttackSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Clickable>()->Clicked, [this, &entity] {
        // Just one tap is remembered: a second valid one before the next update replaces it.
        if (CanAttack(entity)) matched = entity.GetComponent<Matchable>();
    });
}

bool ClickableMatchAttackSystem::CanAttack(const Entity& tapped) const {
    auto& matchable = *tapped.GetComponent<Matchable>();
    const auto size = std::ranges::count_if(entities, [&](Entity* piece) { return AreTogether(*piece, matchable); });
    const bool largeEnough = size >= matchable.MinToTriggerAttack;
    // A maximum of 0 or less means no upper limit. With a minimum of 2 and a maximum of 4, a
    // cluster of 5 fails unless the power group rule below lets it through.
    const bool smallEnough = matchable.MaxToTriggerAttack <= 0 || size <= matchable.MaxToTriggerAttack;
    const bool powerGroup = tapped.HasComponent<Power>() && matchable.GroupSize() > 1;
    return (largeEnough && smallEnough) || powerGroup;
}

void ClickableMatchAttackSystem::Update(float) {
    // Cleared before the attacks, so a tap fires once and one that arrives during them is kept for
    // the next update.
    Matchable* tapped = std::exchange(matched, nullptr);
    if (!tapped) return;
    for (Entity* piece : attackers->Entities()) {
        if (!AreTogether(*piece, *tapped)) continue;
        auto& attacker = *piece->GetComponent<Attacker>();
        // Set before the attack starts. A power piece tapped alone has a group size of at most 1
        // and keeps its power attack.
        if (piece->HasComponent<Power>() && tapped->GroupSize() > 1) attacker.PowerAttackDisabled = true;
        attacker.Attack(0);
    }
    AttackActivated.Raise(*tapped);
}

}  // namespace match3
