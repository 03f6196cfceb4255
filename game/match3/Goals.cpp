/*
 * Hands the level's goals to slots and counts pieces towards them. The assign system gives a free
 * slot the first goal, by Order, that is open and in no other slot. The collect system listens for
 * pieces that run out of health and counts them only for goals that are in a slot at that moment.
 * The goal system matches kinds of pieces against all goals, in a slot or not.
 */
#include "game/match3/Goals.h"

#include "game/match3/ColorChangers.h"
#include "game/match3/Health.h"
#include "game/match3/HittableSpawners.h"

namespace match3 {

// Three questions about a piece. IsGoal: does the level want its kind at all, in whatever colour? DoesEntityContributeTowardsGoal:
// would it count now, for a goal that is still open? IsGoalPiece: would it, or what it makes or recolours?

void CollectGoal::SetGoal(int value) {
    if (std::exchange(goal, value) == value) return;
    GoalChanged.Raise(*this);
    // Set after the event, so a listener to the first change still reads an InitialGoal() of 0.
    // Once it is not 0 it stays, whatever later calls bring.
    if (initialGoal == 0) initialGoal = value;
}

void CollectGoal::SetAmount(int value) {
    // An infinite goal raises AmountChanged on each call although its amount stays 0. A finite one
    // is capped: 7 with a goal of 5 is stored as 5, and passing 7 again raises the event again,
    // since 7 is compared with the stored 5.
    if (!isInfiniteGoal && value == amount) return;
    amount = isInfiniteGoal ? 0 : std::min(value, goal);
    AmountChanged.Raise(*this);
}

void CollectSlotAssignSystem::Initialize() { goals = &GetWorld().AddSystem<GoalCollection>(); }

std::vector<CollectGoal*> CollectSlotAssignSystem::Goals() const {
    std::vector<CollectGoal*> found;
    if (goals)
        for (Entity* goal : goals->Entities()) found.push_back(goal->GetComponent<CollectGoal>());
    return found;
}

// Tells a level without goals from a finished one, as IsGoalComplete() is true for both.
bool CollectSlotAssignSystem::IsCollectGoalsReady() const { return goals && !goals->Entities().empty(); }

bool CollectSlotAssignSystem::IsGoalComplete() const {
    return !goals || std::ranges::all_of(goals->Entities(),
                                         [](Entity* e) { return e->GetComponent<CollectGoal>()->IsComplete(); });
}

int CollectSlotAssignSystem::GetTotalGoalProgress() const {
    int progress = 0;
    // Measured against the first goal. If that was 10, the goal is now 12 and 3 are collected, 9
    // are left and the progress is 1. A goal raised beyond what was collected would go negative,
    // hence the lower bound of 0.
    for (CollectGoal* goal : Goals()) progress += std::max(0, goal->InitialGoal() - goal->AmountLeft());
    return progress;
}

CollectGoal* CollectSlotAssignSystem::GetCollectGoal(const EntityType& goalType) const {
    const auto found = Goals();
    auto goal = std::ranges::find(found, goalType, [](CollectGoal* goal) { return goal->GoalType; });
    return goal == found.end() ? nullptr : *goal;
}

void CollectSlotAssignSystem::Update(float) {
    for (Entity* slot : entities) {
        auto& current = *slot->GetComponent<CollectSlot>();
        // A slot keeps its goal until that is complete, so an infinite goal stays for good. Slots
        // are served in turn, and a goal just given to one is held when the next one searches.
        // With none left over, the slot is set to null.
        if (current.CurrentGoal() && !current.CurrentGoal()->IsComplete()) continue;
        CollectGoal* next = nullptr;
        for (CollectGoal* goal : Goals()) {
            const bool isHeld = std::ranges::any_of(
                entities, [&](Entity* other) { return other->GetComponent<CollectSlot>()->CurrentGoal() == goal; });
            if (goal->IsComplete() || isHeld) continue;
            next = goal;
            break;
        }
        current.SetCurrentGoal(next);
    }
}

void CollectSlotCollectSystem::Initialize() {
    outOfHealth =
        On(GetWorld().Find<OutOfHealthSystem>().EntityOutOfHealth, [this](Entity& piece) { OnEntityCollected(piece); });
}

bool CollectSlotCollectSystem::Match(const Entity& goal, std::string_view id, std::optional<ColorType> color) {
    // A composite goal decides by its list alone; its own id and colour play no part.
    if (auto* composite = goal.GetComponent<CompositeGoal>()) return composite->Match(id);
    if (goal.Id() != id) return false;
    auto* wanted = goal.GetComponent<Colorable>();
    if (!wanted) return true;
    // A red goal takes red and Random pieces, a Random goal takes a piece of whatever colour. A
    // piece without a colour never matches a goal that has one.
    return color && (*color == ColorType::Random || wanted->Color() == ColorType::Random || wanted->Color() == *color);
}

namespace {

std::optional<ColorType> ColorOf(const Entity& piece) {
    auto* colorable = piece.GetComponent<Colorable>();
    return colorable ? std::optional(colorable->Color()) : std::nullopt;
}

bool Counts(const Entity& goal, const Entity& piece) {
    auto* condition = piece.GetComponent<CollectCondition>();
    return (!condition || condition->Match()) && piece.HasComponent<Identifiable>() &&
           CollectSlotCollectSystem::Match(goal, piece.Id(), ColorOf(piece));
}

}  // namespace

void CollectSlotCollectSystem::OnEntityCollected(Entity& piece) {
    // There is no break, as one piece may serve several slots, for instance a plain goal and a
    // composite one that both accept its id. A goal that is already complete stays in its slot
    // until the next assignment; its amount is capped, but its events are still raised.
    for (size_t i = 0; i < entities.size(); ++i) {
        CollectGoal* goal = entities[i]->GetComponent<CollectSlot>()->CurrentGoal();
        if (!goal || !Counts(*goal->entity, piece)) continue;
        if (!goal->IsInfiniteGoal()) goal->SetAmount(goal->Amount() + 1);
        goal->GoalCollected.Raise(*goal, piece);
        if (!goal->IsInfiniteGoal()) CollectGoalCollected.Raise();
    }
    EntityCollected.Raise(piece);
}

bool CollectSlotCollectSystem::DoesEntityContributeTowardsGoal(const Entity& piece) const {
    return std::ranges::any_of(entities, [&](Entity* slot) {
        CollectGoal* goal = slot->GetComponent<CollectSlot>()->CurrentGoal();
        return goal && Counts(*goal->entity, piece);
    });
}

bool CollectSlotCollectSystem::IsGoalPiece(const Entity& piece) const {
    if (DoesEntityContributeTowardsGoal(piece)) return true;
    // A spawner is judged by what it spawns and nothing else; the check for a colour changer is
    // not reached.
    if (auto* spawner = piece.GetComponent<HittableSpawner>()) {
        return DoesEntityContributeTowardsGoal(*spawner->PieceToSpawn.GetEntity());
    }
    auto* changer = piece.GetComponent<ColorChanger>();
    if (!changer) return false;
    auto target = changer->PieceToTarget.GetEntity();
    // The target takes the piece's colour before the test, or red if the piece has none, because a
    // goal with a colour would refuse a colourless one.
    target->AddComponent<Colorable>()->SetColor(ColorOf(piece).value_or(ColorType::Red));
    return DoesEntityContributeTowardsGoal(*target);
}

std::vector<CollectGoal*> GoalSystem::GetGoalFromSpawnType(const SpawnType& type) const {
    std::vector<CollectGoal*> goals;
    // A spawn type without a colour can match only composite goals and goals without a colour.
    const auto color = type.HasColor ? std::optional(type.Color) : std::nullopt;
    for (Entity* goal : entities)
        if (CollectSlotCollectSystem::Match(*goal, type.Type.id, color))
            goals.push_back(goal->GetComponent<CollectGoal>());
    return goals;
}

CollectGoal* GoalSystem::GetGoalFromSpawner(const HittableSpawner& spawner) const {
    const auto color = GetWorld().Find<HittableSpawnerSystem>().GetSpawnPieceColor(spawner.PieceToSpawn.id);
    for (Entity* goal : entities)
        if (CollectSlotCollectSystem::Match(*goal, spawner.PieceToSpawn.id, color))
            return goal->GetComponent<CollectGoal>();
    return nullptr;
}

bool GoalSystem::IsGoal(const Entity& piece) const {
    return piece.HasComponent<Identifiable>() && std::ranges::any_of(entities, [&](Entity* goal) {
               return goal->GetComponent<CollectGoal>()->GoalType.id == piece.Id();
           });
}

}  // namespace match3
