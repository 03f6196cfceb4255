#pragma once
#include "game/match3/Attacks.h"
namespace match3 {
class EvaluatedTargets {
public:
    std::vector<AttackTarget> GetTargets(Entity&, const EvaluatedTargetGroup&) { return {}; }
};
}  // namespace match3
