#pragma once

// Moves, scales and fades the quads of a bent widget in, one after the other.

#include "engine/scene/Curve.h"
#include "game/ui/Modifiers.h"

namespace ui {

class COMPONENT() UIQuadAnimatorModifier : public UIWidgetModifier {
public:
    FIELD() Handle<UIBendModifier> bendModifier;
    FIELD() Vec2 deltaMovement{0, 0};
    FIELD() engine::Curve movementCurve;
    FIELD() engine::Curve scaleCurve;
    FIELD() engine::Curve alphaCurve;
    FIELD() float progress = 0;
    FIELD() float progressXposMultiplier = 0;
    void SetProgress(float value);
    void Modify(MeshData& mesh) override;

private:
    void Animate(MeshData& mesh) const;
};

}  // namespace ui
