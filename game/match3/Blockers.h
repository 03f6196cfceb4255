#pragma once
#include "game/match3/Board.h"
namespace match3 {
class COMPONENT(14) Cage : public Component<Cage> {
public:
    KEY("AllowMatch") bool AllowMatch = false;
    KEY("AllowAttackHit") bool AllowAttackHit = false;
};
class COMPONENT(41) LayerBlocker : public Component<LayerBlocker> {};
}  // namespace match3
