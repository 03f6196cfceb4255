/*
 * Deals the nuggets once, in the first update after creation or after the world was cleared, and
 * records for each position whether its piece got one. A piece that the lock system brings back
 * later is given the recorded value of its position. The predicate registered for each piece reads
 * its current state, so it follows both steps.
 */
#include "game/match3/GoldNuggets.h"

#include "game/match3/LockAndKey.h"

namespace match3 {

void GoldNuggetSystem::Initialize() {
    respawned = On(GetWorld().Find<LockAndKeySystem>().PieceRespawned, [this](Entity& piece) {
        auto* nugget = piece.GetComponent<GoldNugget>();
        auto* position = piece.GetComponent<BoardPosition>();
        // A position that was not dealt to is added as false, so a piece returning there has no
        // nugget.
        if (nugget && position) nugget->SetHasNugget(dealt[position->Position()]);
    });
}

void GoldNuggetSystem::WorldCleared() {
    firstUpdate = true;
    dealt.clear();
}

void GoldNuggetSystem::EntityAdded(Entity& entity) {
    auto* nugget = entity.GetComponent<GoldNugget>();
    entity.GetComponent<CollectCondition>()->RegisterPredicate([nugget] { return nugget->HasNugget(); });
}

int GoldNuggetSystem::GoalAmount() const {
    for (Entity* entity : GetWorld().Entities()) {
        auto* goal = entity->GetComponent<CollectGoal>();
        if (goal && goal->GoalType.id == "GoldNugget") return goal->Goal();
    }
    return 0;
}

void GoldNuggetSystem::Update(float) {
    if (!std::exchange(firstUpdate, false)) return;
    std::vector<GoldNugget*> candidates;
    // Goes below 0 if more pieces want a nugget than the goal asks for; nothing is drawn then.
    int needed = GoalAmount();
    for (Entity* entity : entities) {
        auto& nugget = *entity->GetComponent<GoldNugget>();
        if (nugget.WantsNugget()) {
            nugget.SetHasNugget(true);
            --needed;
        } else {
            candidates.push_back(&nugget);
        }
    }
    for (; needed > 0 && !candidates.empty(); --needed) {
        const int chosen = random.Range(0, static_cast<int>(candidates.size()));
        candidates[chosen]->SetHasNugget(true);
        // Taken out of the list, so that no piece is drawn twice and uses up two nuggets.
        candidates.erase(candidates.begin() + chosen);
    }
    for (Entity* entity : entities) {
        if (auto* position = entity->GetComponent<BoardPosition>()) {
            dealt[position->Position()] = entity->GetComponent<GoldNugget>()->HasNugget();
        }
    }
}

}  // namespace match3
