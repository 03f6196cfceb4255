#pragma once

// Attacks: how a piece that is set off hits others, and sets off those that can attack in turn.
//
// An Attacker lists target groups. Each chooses cells in its own way and says what kind of hit they get, and when. All
// attackers set off since the last update choose their targets in the turn of AttackSystem; a piece that is hit and can
// attack joins the next pass, with the groups marked AttackOnHit only, until nothing new is set off. Then all hits
// land, in the order of their times. A whole chain thus happens within one update; the times are for those who play it
// back.

#include "engine/base/Asset.h"
#include "engine/scene/Curve.h"
#include "game/match3/EntityJson.h"
#include "game/match3/Gravity.h"
#include "game/match3/Pieces.h"

namespace match3 {

class Attacker;
class EvaluatedTargets;
struct CellAttack;

enum class AttackDamageType { Normal, Impact };

struct AttackTarget {
    Cell* targetCell = nullptr;
    float attackTime = 0;
    AttackDamageType damageType = AttackDamageType::Normal;  // Impact: beside the chosen cell
    std::optional<Point> direction;                          // in which it is hit; else away from the attacker
};

// How a ray moves, and so when it reaches the cells along its way. The rockets on the screen fly the same way.
class ASSET("RayMovementTimings") RayMovementTimings : public DataAsset {
public:
    FIELD() Curve rayMovementCurve = Curve::Linear(0, 0, 0.48f, 1);  // the part of its way, over seconds
    FIELD() float rayMovementDistance = 1200;                        // the whole way; a cell has 100

    std::vector<float> RayTimings;  // of the ray's n-th cell; the last one holds for all further ones
    float GetRayHitTiming(int index) const;
    void AfterLoad() override;
};

// When a rising curve reaches a value.
float GetCurveTimeForValue(const Curve& curve, float value, int accuracy = 10);

struct AttackContext {
    Entity& attacker;
    const CellLookupSystem& cells;
    const RayMovementTimings& rays;
    EvaluatedTargets* evaluated = nullptr;  // chooses where a hit helps most
};

class AttackTargetGroup {
public:
    virtual ~AttackTargetGroup() = default;
    // In the order in which they are hit. A target without a cell is dropped.
    virtual std::vector<AttackTarget> GetTargets(const AttackContext& context) const = 0;

    KEY("hittype") match3::HitType HitType = match3::HitType::Cluster;
    KEY("AttackOnHit") bool AttackOnHit = false;  // also when the attacker was set off by a hit
    KEY("bp") bool BlockPieceCreation = false;    // its hits never make AttackHitPieceCreator create a piece
    KEY("time") float Delay = 0;
    KEY("delayAfterAttack") float DelayAfterAttack = 0;  // a pause after each hit
    KEY("delayPerTarget") float DelayPerTarget = 0;      // grows with the target's place in the order
    KEY("DamageMaxHitPoints") bool DamageMaxHitPoints = false;
};

// Every cell, later the farther away it is.
class JSONTYPE("AllCells") AllCellsTargetGroup : public AttackTargetGroup {
public:
    std::vector<AttackTarget> GetTargets(const AttackContext& context) const override;
};

// The normal pieces of the attacker's colour.
class JSONTYPE("AllOfColor") AllOfColorTargetGroup : public AttackTargetGroup {
public:
    std::vector<AttackTarget> GetTargets(const AttackContext& context) const override;
};

// A line through the attacker in its own direction, or across it, and parallel ones at both sides.
class JSONTYPE("Line") LineTargetGroup : public AttackTargetGroup {
public:
    KEY("l") int ExtraLines = 0;
    KEY("v") bool Vertical = false;
    std::vector<AttackTarget> GetTargets(const AttackContext& context) const override;
};

// The attacker's cell and those in a fixed direction from it.
class JSONTYPE("ForwardRay") ForwardRayTargetGroup : public AttackTargetGroup {
public:
    KEY("d") Point Direction;
    std::vector<AttackTarget> GetTargets(const AttackContext& context) const override;
};

// Cells at fixed distances from the attacker.
class JSONTYPE("Points") PointsTargetGroup : public AttackTargetGroup {
public:
    KEY("p") std::vector<Point> Points{Point()};
    std::vector<AttackTarget> GetTargets(const AttackContext& context) const override;
};

// The cells where a hit helps the player most (TargetEvaluation.h), each with those around it.
class JSONTYPE("EvaluatedTarget") EvaluatedTargetGroup : public AttackTargetGroup {
public:
    KEY("tc") int TargetCount = 0;
    KEY("tsc") bool TargetsScaleWithClusterSize = false;
    KEY("en") std::string EvaluatorName;
    KEY("ip") std::vector<Point> ImpactPoints{Point()};
    std::vector<AttackTarget> GetTargets(const AttackContext& context) const override;
};

class BOARDCOMPONENT(9) Attacker : public Component<Attacker>, public IJsonSerializationCallback {
public:
    using GroupList = std::vector<std::unique_ptr<const AttackTargetGroup>>;

    struct ObjectAsJson {
        KEY("id") std::string Id;   // the group's JSONTYPE
        KEY("d") std::string Json;  // its members
    };
    KEY("g") std::vector<ObjectAsJson> GroupsSerialized;  // filled only while the component is written or read

    const GroupList& Groups() const;
    void SetGroups(GroupList value) { groups = std::make_shared<const GroupList>(std::move(value)); }

    float Delay = 0;
    bool PowerAttackDisabled = false;  // it merges with others, and its own power stays unused

    // Sets it off.
    void Attack(float attackTime) { Attacked.Raise(*this, attackTime); }

    void PreSerialize() override;
    void PostDeserialize() override;
    void Clone(const Attacker& source) { groups = source.groups; }

    Event<Attacker&, float> Attacked;
    Event<const CellAttack&> TargetAttacked;  // for every hit that it lands
    Event<Attacker&> AttackFinished;          // for whoever shows its attack to the end; the rules never raise it

private:
    std::shared_ptr<const GroupList> groups;  // never changed, so all pieces of a kind share them
};

// One hit on its way. Without a hit element it stands for an attacker that was set off, or, without that too, for a
// pause.
struct CellAttack {
    match3::Attacker* Attacker = nullptr;
    Cell* TargetCell = nullptr;
    match3::HitType HitType = match3::HitType::Cluster;
    float AttackTime = 0;
    const AttackTargetGroup* FromTarget = nullptr;
    AttackDamageType DamageType = AttackDamageType::Normal;
    std::optional<Point> Direction;
    match3::Hittable* Hittable = nullptr;
    bool DamageMaxHitPoints = false;
};

// Rays of these pieces end at the cell that holds it.
class BOARDCOMPONENT(11) AttackStopper : public Component<AttackStopper> {
public:
    KEY("As2S") std::vector<std::string> AttckersToStop;
    bool ShouldStop(const Entity& attacker) const;
};

// A hit does not set the piece off.
class BOARDCOMPONENT(30) DisallowAsFollowUpAttack : public Component<DisallowAsFollowUpAttack> {};

// Hits from clusters of any colour beside it count.
class BOARDCOMPONENT(7) AllowAllNeighbourHits : public Component<AllowAllNeighbourHits> {};

// Marks explosions that are still being shown.
class BOARDCOMPONENT(2) OnGoingExplosion : public Component<OnGoingExplosion> {};

class AttackSystem : public SystemOf<CellElement, Attacker, BoardPosition> {
public:
    explicit AttackSystem(const RayMovementTimings& rays) : rays(rays) {}

    // Will the hits that are planned in this update take its last hit point?
    bool WillEntityBeKilled(const Entity& entity) const;

    EvaluatedTargets* Evaluated = nullptr;

    Event<float> EntityHitTimeChanged;  // the time from one hit to the next
    Event<> IterationCompletedWithAttacks;

protected:
    void Initialize() override;
    void EntityAdded(Entity& entity) override;
    void Update(float) override;
    void WorldCleared() override {
        attackingObjects.clear();
        attackedThisFrame.clear();
        hitPointsLeft.clear();
    }

private:
    struct AttackingInfo {
        match3::Attacker* Attacker;
        float Time;
        bool FromHit;
        match3::Attacker* SetOffBy;
    };
    bool AddAttacker(Attacker& attacker, bool fromHit, float time);
    void DoAttack(const AttackingInfo& info);
    void QueueCellAttack(const CellAttack& attack);
    void HitCellElement(const CellAttack& attack, CellElement& element);
    void AddToAttackQueue(const CellAttack& attack);
    void DeliverHits();

    const RayMovementTimings& rays;
    const CellLookupSystem* cells = nullptr;
    std::vector<AttackingInfo> attackingObjects;
    std::vector<Attacker*> attackedThisFrame;
    std::vector<CellAttack> attackQueue;
    std::unordered_map<const Entity*, int> hitPointsLeft;  // once the queue has been delivered
    std::unordered_set<const CellElement*> alreadyHit;
    Attacker* currentAttacker = nullptr;
    bool isDelivering = false;
};

}  // namespace match3
