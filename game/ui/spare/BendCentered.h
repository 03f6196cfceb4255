#pragma once

// Bends a widget around its own middle line.

#include "game/ui/Modifiers.h"
#include "game/ui/UIMath.h"

namespace ui {

class COMPONENT() UIBendModifierCentered : public UIBendModifier {
protected:
    float HeightOffset(const UIBounds&) const override { return 0; }
};

}  // namespace ui
