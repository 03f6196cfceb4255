#pragma once
#include "game/match3/Attacks.h"
namespace match3 {
class COMPONENT(12) AutoAttacker : public Component<AutoAttacker> {};
class ExplosiveSystem : public System {
public:
    bool IsRunning() const { return false; }
};
}  // namespace match3
