#pragma once
#include "game/match3/Board.h"
#include "game/match3/Pieces.h"
namespace match3 {
class COMPONENT(24) ColorChanger : public Component<ColorChanger> {
public:
    KEY("pieceToTarget") EntityType PieceToTarget;
    KEY("amountToColor") int AmountToColor = 0;
};
class HittableColorChangerRepeatableSystem : public System {
public:
    bool IsColorChangerAvailable(ColorType) const { return false; }
};
}  // namespace match3
