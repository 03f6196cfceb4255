#include "game/match3/Attacks.h"

#include "engine/base/Collections.h"
#include "engine/base/Json.h"
#include "game/match3/Blockers.h"
#include "game/match3/Explosives.h"
#include "game/match3/Spawning.h"
#include "game/match3/TargetEvaluation.h"

namespace match3 {

namespace {

Point PositionOf(const Entity& entity) { return entity.GetComponent<BoardPosition>()->Position(); }

Point StepOf(DirectionType direction) {
    static constexpr std::array<Point, 4> steps{{{-1, 0}, {0, 1}, {1, 0}, {0, -1}}};
    return steps[static_cast<int>(direction)];
}

// The cells from the start on, without it. Holes are passed over and take no time.
void AddRay(const AttackContext& context, Point start, Point step, std::vector<AttackTarget>& targets) {
    constexpr int length = 12;
    int reached = 0;
    for (int i = 1; i <= length; ++i) {
        Cell* cell = context.cells.TryGetCellInActiveRegion(start + step * i);
        if (!cell) continue;
        targets.push_back({cell, context.rays.GetRayHitTiming(++reached)});
        auto* stopper = cell->FindComponentInCell<AttackStopper>();
        if (stopper && stopper->ShouldStop(context.attacker) && !cell->FindComponentInCell<Cage>()) return;
    }
}

}  // namespace

float GetCurveTimeForValue(const Curve& curve, float value, int accuracy) {
    if (curve.KeyCount() == 0) return 0;
    float time = curve.Keys().front().time;
    float step = curve.Length() - time;
    for (int i = 0; i < accuracy; ++i) {
        float reached = curve.Evaluate(time);
        const float next = curve.Evaluate(time + step);
        if (std::abs(value - next) < std::abs(value - reached)) {
            time += step;
            reached = next;
        }
        step = std::abs(step * 0.5f);
        if (value < reached) step = -step;
    }
    return time;
}

void RayMovementTimings::AfterLoad() {
    const int cells = static_cast<int>(std::ceil(rayMovementDistance / 100));
    const float part = 1.0f / static_cast<float>(cells);
    RayTimings.assign(1, 0);
    for (int i = 1; i < cells; ++i)
        RayTimings.push_back(GetCurveTimeForValue(rayMovementCurve, part * static_cast<float>(i)));
}

float RayMovementTimings::GetRayHitTiming(int index) const {
    return RayTimings.empty() ? 0 : RayTimings[std::min(index, static_cast<int>(RayTimings.size()) - 1)];
}

std::vector<AttackTarget> AllCellsTargetGroup::GetTargets(const AttackContext& context) const {
    std::vector<AttackTarget> targets;
    const Point from = PositionOf(context.attacker);
    for (Entity* cell : context.cells.Entities()) {
        targets.push_back({cell->GetComponent<Cell>(), (PositionOf(*cell) - from).Length() * 0.1f + 0.1f});
    }
    return targets;
}

std::vector<AttackTarget> AllOfColorTargetGroup::GetTargets(const AttackContext& context) const {
    std::vector<AttackTarget> targets;
    auto* color = context.attacker.GetComponent<Colorable>();
    if (!color) return targets;
    for (Entity* entity : context.cells.Entities()) {
        auto* cell = entity->GetComponent<Cell>();
        auto* cage = cell->FindComponentInCell<Cage>();
        auto* own = cell->FindComponentInCell<Colorable>();
        if (!cell->IsInActiveRegion() || (cage && !cage->AllowAttackHit) || !own || own->Color() != color->Color())
            continue;
        const bool isNormal = std::ranges::any_of(cell->Elements(), [](CellElement* element) {
            const std::string& id = element->entity->Id();
            return id == normalPiece || id == "Cage";
        });
        if (isNormal) targets.push_back({cell});
    }
    return targets;
}

std::vector<AttackTarget> LineTargetGroup::GetTargets(const AttackContext& context) const {
    std::vector<AttackTarget> targets;
    auto* rotatable = context.attacker.GetComponent<Rotatable>();
    Point step = rotatable ? StepOf(rotatable->Direction()) : Point(1, 0);
    if (Vertical) step = step.Rotate();
    auto addLine = [&](Point offset) {
        const Point start = PositionOf(context.attacker) + offset;
        targets.push_back({context.cells.TryGetCellAtPosition(start)});
        AddRay(context, start, step, targets);
        AddRay(context, start, -step, targets);
    };
    addLine({});
    for (int i = 1; i <= ExtraLines; ++i) {
        addLine(step.Rotate() * i);
        addLine(-(step.Rotate() * i));
    }
    return targets;
}

std::vector<AttackTarget> ForwardRayTargetGroup::GetTargets(const AttackContext& context) const {
    const Point start = PositionOf(context.attacker);
    std::vector<AttackTarget> targets{{context.cells.TryGetCellAtPosition(start)}};
    AddRay(context, start, Direction, targets);
    return targets;
}

std::vector<AttackTarget> PointsTargetGroup::GetTargets(const AttackContext& context) const {
    std::vector<AttackTarget> targets;
    const Point from = PositionOf(context.attacker);
    const Cell* own = context.cells.TryGetCellAtPosition(from);
    for (Point offset : Points) {
        Cell* cell = context.cells.TryGetCellAtPosition(from + offset);
        const bool isBehindFence =
            HitType == Hittable::HitType::Neighbor && own && cell && EdgeBlocker::ExistsBetweenCells(*own, *cell);
        if (cell && !isBehindFence) targets.push_back({cell});
    }
    return targets;
}

std::vector<AttackTarget> EvaluatedTargetGroup::GetTargets(const AttackContext& context) const {
    return context.evaluated ? context.evaluated->GetTargets(context.attacker, *this) : std::vector<AttackTarget>();
}

const Attacker::GroupList& Attacker::Groups() const {
    static const GroupList none;
    return groups ? *groups : none;
}

void Attacker::PreSerialize() {
    GroupsSerialized.clear();
    for (auto& group : Groups()) {
        const Type& type = Type::Of(*group);
        if (auto* name = type.Find("JsonType")) {
            GroupsSerialized.push_back({std::string(name->Text()), ToJson(Type::Whole(*group), type).Write()});
        }
    }
    groups = nullptr;
}

static Json MembersIn(const std::string& text) {
    try {
        return text.empty() ? Json(Json::Object{}) : Json::Parse(text);
    } catch (const JsonError&) {
        return {};
    }
}

void Attacker::PostDeserialize() {
    GroupList read;
    for (const ObjectAsJson& stored : GroupsSerialized) {
        const Json members = MembersIn(stored.Json);
        if (!members.IsObject()) continue;
        for (const Type* type : Type::Implementing(TypeOf<AttackTargetGroup>)) {
            auto* name = type->Find("JsonType");
            if (!name || name->Text() != stored.Id) continue;
            void* group = type->New();
            read.emplace_back(static_cast<AttackTargetGroup*>(type->Cast(group, TypeOf<AttackTargetGroup>)));
            ReadJson(group, *type, members);
        }
    }
    SetGroups(std::move(read));
    GroupsSerialized.clear();
}

bool AttackStopper::ShouldStop(const Entity& attacker) const { return Contains(AttckersToStop, attacker.Id()); }

void AttackSystem::Initialize() { cells = &GetWorld().Find<CellLookupSystem>(); }

void AttackSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Attacker>()->Attacked,
           [this](Attacker& attacker, float time) { AddAttacker(attacker, false, time); });
}

bool AttackSystem::AddAttacker(Attacker& attacker, bool fromHit, float time) {
    if (isDelivering || &attacker == currentAttacker) return false;
    if (Contains(attackedThisFrame, &attacker)) return false;
    attackingObjects.push_back({&attacker, time, fromHit, currentAttacker});
    attackedThisFrame.push_back(&attacker);
    return true;
}

void AttackSystem::Update(float) {
    hitPointsLeft.clear();
    if (attackingObjects.empty()) return;
    attackQueue.clear();
    attackedThisFrame.clear();
    while (!attackingObjects.empty()) {
        for (const AttackingInfo& info : std::exchange(attackingObjects, {})) DoAttack(info);
        IterationCompletedWithAttacks.Raise();
    }
    DeliverHits();
    attackedThisFrame.clear();  // what was set off by a hit and is still there may be set off again
    alreadyHit.clear();
}

void AttackSystem::DoAttack(const AttackingInfo& info) {
    Entity& entity = *info.Attacker->entity;
    auto* element = entity.GetComponent<CellElement>();
    if (!element || !element->Cell()) return;
    currentAttacker = info.Attacker;
    const float start = info.Attacker->Delay + info.Time;
    const bool byMagic = info.SetOffBy && info.SetOffBy->entity->Id() == "Magic";
    for (auto& group : info.Attacker->Groups()) {
        const bool isPower = group->HitType == Hittable::HitType::Power;
        if (isPower && info.Attacker->PowerAttackDisabled) continue;
        const bool allowed =
            !info.FromHit || group->AttackOnHit || (byMagic && group->HitType == Hittable::HitType::Neighbor);
        if (!allowed) continue;
        float index = 0;
        for (const AttackTarget& target : group->GetTargets({entity, *cells, rays, Evaluated})) {
            CellAttack attack{.Attacker = info.Attacker,
                              .TargetCell = target.targetCell,
                              .HitType = group->HitType,
                              .AttackTime = start + target.attackTime + group->Delay + group->DelayPerTarget * index,
                              .FromTarget = group.get(),
                              .DamageType = target.damageType,
                              .Direction = target.direction,
                              .DamageMaxHitPoints = group->DamageMaxHitPoints};
            if (group->DelayAfterAttack > 0 && !entity.HasComponent<AutoAttacker>()) {
                attackQueue.push_back({.HitType = group->HitType,
                                       .AttackTime = start + target.attackTime + group->Delay +
                                                     group->DelayAfterAttack + group->DelayPerTarget * index,
                                       .FromTarget = group.get()});
            }
            QueueCellAttack(attack);
            ++index;
        }
    }
    currentAttacker = nullptr;
}

void AttackSystem::QueueCellAttack(const CellAttack& attack) {
    if (!attack.TargetCell || !attack.TargetCell->IsInActiveRegion()) return;
    if (attack.HitType == Hittable::HitType::Neighbor) {
        auto* cage = attack.TargetCell->FindComponentInCell<Cage>();
        if (cage && !cage->AllowAttackHit) return;
    }
    for (CellElement* element : attack.TargetCell->Elements()) HitCellElement(attack, *element);
}

namespace {

bool ColorsAllowNeighborHit(const Entity& attacker, const Entity& piece) {
    auto* color = attacker.GetComponent<Colorable>();
    if (!color) return true;
    auto* own = piece.GetComponent<Colorable>();
    if (own && own->Color() != color->Color() && !piece.HasComponent<AllowAllNeighbourHits>()) return false;
    auto* colors = piece.GetComponent<MultiColorable>();
    return !colors || colors->HasColor(color->Color());
}

// A rocket that is hit by a ray along its own line turns across it before it goes off.
void TurnAcross(const Entity& attacker, Entity& piece, std::optional<Point> direction) {
    auto* rotatable = piece.GetComponent<Rotatable>();
    if (!rotatable || &piece == &attacker) return;
    const bool byRay = std::ranges::any_of(attacker.GetComponent<Attacker>()->Groups(), [](auto& group) {
        return dynamic_cast<const LineTargetGroup*>(group.get()) ||
               dynamic_cast<const ForwardRayTargetGroup*>(group.get());
    });
    const Point way = direction.value_or(PositionOf(piece) - PositionOf(attacker));
    // What was just made in the attacker's own cell keeps its direction, and so does what is hit diagonally.
    const int across = std::abs(way.x) - std::abs(way.y);
    if (byRay && across != 0 && (across > 0) == rotatable->IsHorizontal()) rotatable->Rotate90();
}

}  // namespace

void AttackSystem::HitCellElement(const CellAttack& attack, CellElement& element) {
    Entity& piece = *element.entity;
    auto* hittable = piece.GetComponent<Hittable>();
    if (!hittable || !piece.IsComponentEnabled<Hittable>()) return;
    const bool onlyOnce = piece.HasComponent<CellLayer>() && !hittable->HasMutipleHits(attack.HitType);
    if (onlyOnce && alreadyHit.contains(&element)) return;
    if (!hittable->CanBeHitByHitType(attack.HitType)) return;
    Entity& attacker = *attack.Attacker->entity;
    if (attack.HitType == Hittable::HitType::Neighbor && !ColorsAllowNeighborHit(attacker, piece)) return;
    TurnAcross(attacker, piece, attack.Direction);
    auto* own = piece.GetComponent<Attacker>();
    if (own && own != attack.Attacker && piece.HasComponent<AutoAttacker>()) return;

    CellAttack hit = attack;
    hit.Hittable = hittable;
    AddToAttackQueue(hit);
    if (own && !piece.HasComponent<DisallowAsFollowUpAttack>() && AddAttacker(*own, true, attack.AttackTime)) {
        CellAttack chain = attack;
        chain.Attacker = own;
        attackQueue.push_back(chain);
    }
    if (piece.HasComponent<CellLayer>()) alreadyHit.insert(&element);
}

void AttackSystem::AddToAttackQueue(const CellAttack& attack) {
    const Entity* piece = attack.Hittable->entity;
    if (auto* health = piece->GetComponent<Health>()) {
        int& left = hitPointsLeft.try_emplace(piece, health->Hitpoints()).first->second;
        left -= attack.DamageMaxHitPoints ? health->Hitpoints() : 1;
    }
    attackQueue.push_back(attack);
}

bool AttackSystem::WillEntityBeKilled(const Entity& entity) const {
    auto found = hitPointsLeft.find(&entity);
    return found != hitPointsLeft.end() && found->second < 1;
}

void AttackSystem::DeliverHits() {
    std::vector<std::pair<float, size_t>> order;  // hits at one time land in the order in which they were planned
    for (const CellAttack& attack : attackQueue) order.emplace_back(attack.AttackTime, order.size());
    std::ranges::sort(order);
    isDelivering = true;
    float before = 0;
    for (auto& [time, index] : order) {
        const CellAttack& attack = attackQueue[index];
        if (attack.AttackTime - before > 0.00001f) EntityHitTimeChanged.Raise(attack.AttackTime - before);
        if (attack.Hittable) {
            attack.Hittable->InvokeHit(attack.Attacker->entity, attack.HitType, attack.AttackTime, *attack.TargetCell,
                                       {}, attack.DamageMaxHitPoints);
            attack.Attacker->TargetAttacked.Raise(attack);
        } else if (attack.Attacker) {
            attack.Attacker->Attacked.Raise(*attack.Attacker, 0);  // for those who show it; here it is refused
        }
        before = attack.AttackTime;
    }
    isDelivering = false;
}

}  // namespace match3
