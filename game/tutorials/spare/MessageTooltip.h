#pragma once

// The bubble of a lesson, whose arrow is at one of its sides.

#include "game/tutorials/Elements.h"

namespace tutorials {

class COMPONENT() MessageTooltip : public engine::Component {
public:
    enum class TrunkPosition { Top = 0, Bottom = 1, Right = 2, Left = 3 };
    FIELD() TrunkPosition trunkPosition = TrunkPosition::Bottom;
    FIELD() Handle<Object> trunkTop, trunkBottom, trunkRight, trunkLeft;
    void FieldsChanged() override;

protected:
    void Started() override { FieldsChanged(); }
};

}  // namespace tutorials
