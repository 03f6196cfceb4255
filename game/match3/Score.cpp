#include "game/match3/Score.h"

#include "game/match3/Merging.h"

namespace match3 {

void ScoreSystem::Initialize() {
    attackActivated = On(GetWorld().Find<ClickableMatchAttackSystem>().AttackActivated,
                         [this](Matchable& tapped) { OnAttackActivated(tapped); });
}

void ScoreSystem::OnAttackActivated(Matchable& tapped) {
    const int size = tapped.GroupSize();
    TotalPointsThisTurn = 0;
    multiplier = size > 8 ? 4 : size > 6 ? 3 : size > 4 ? 2 : 1;
    if (tapped.entity->HasComponent<Power>() && size > 2) multiplier = size;
}

void ScoreSystem::EntityAdded(Entity& entity) {
    Listen(entity, entity.GetComponent<Health>()->Damaged, [this](Health& health, bool fromMerge) {
        if (health.Hitpoints() == 0) AddScoreFromEntity(*health.entity, fromMerge, 0);
    });
}

int ScoreSystem::CalculateScoreForEntity(const Entity& piece) {
    const std::string& id = piece.Id();
    return id == "Magic" ? 2500 : id == "Bomb" ? 1000 : id == "Rocket" ? 500 : 50;
}

void ScoreSystem::AddScoreFromEntity(Entity& piece, bool fromMerge, int pointsOverride) {
    const int points = pointsOverride < 1 ? CalculateScoreForEntity(piece) * multiplier : pointsOverride;
    if (pointsOverride >= 1) TotalPointsThisTurn += points;
    PointsScored.Raise(piece.GetComponent<BoardPosition>()->Position(), points, fromMerge);
}

}  // namespace match3
