#pragma once

// Components beside a widget that reshape or recolour what it has filled, each time it is filled: in the order in which
// they were enabled.

#include "engine/scene/Curve.h"
#include "game/ui/UIMath.h"
#include "game/ui/Widget.h"

namespace ui {

class UIWidgetModifier : public Component {
public:
    virtual void Modify(MeshData& mesh) = 0;
    void MarkAsChanged();
    void FieldsChanged() override { MarkAsChanged(); }

protected:
    void Enabled() override;
    void Disabled() override;

private:
    On filled;
};

// Shows the widget from the left, and from the bottom, up to a part of its size. For progress bars.
class COMPONENT() UIFillModifier : public UIWidgetModifier {
public:
    FIELD() float fillAmount = 1;
    FIELD() float fillAmountVertical = 1;
    void SetFillAmount(float amount);
    void SetFillAmountVertical(float amount);
    void Modify(MeshData& mesh) override;
};

class COMPONENT() UIDissolveModifier : public UIWidgetModifier {
public:
    FIELD() float progress = 0;
    FIELD() float dissolveWidth = 0.1f;
    void SetProgress(float value);
    void Modify(MeshData& mesh) override;
};

class COMPONENT() UICurveModifier : public UIWidgetModifier {  // lifts the middle
public:
    FIELD() float height = 0;
    FIELD() float width = 0;
    void Modify(MeshData& mesh) override;
};

class COMPONENT() UITaperModifier : public UIWidgetModifier {
public:
    FIELD() float height = 0;
    void Modify(MeshData& mesh) override;
};

class COMPONENT() UIShadowModifier : public UIWidgetModifier {
public:
    FIELD() Vec2 shadow{6, 6};
    FIELD() float stroke = 6;
    FIELD() Color strokeColor{0, 0, 0, 1};
    FIELD() Color shadowColor{0, 0, 0, 0.5f};
    void Modify(MeshData& mesh) override;
};

// Bends the widget around a circle of this radius.
class COMPONENT() UIBendModifier : public UIWidgetModifier {
public:
    FIELD() float bendAmount = 0;
    std::function<void(MeshData&)> OnFill;  // after the bend
    void Modify(MeshData& mesh) override;

protected:
    virtual float HeightOffset(const UIBounds& bounds) const { return bounds.Size().y / 2; }
};
class COMPONENT() UIBendModifierCentered : public UIBendModifier {
protected:
    float HeightOffset(const UIBounds&) const override { return 0; }
};

// Moves, scales and fades the quads of a bent widget in, one after the other.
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

class COMPONENT() UIGradient : public UIWidgetModifier {
public:
    enum class GradientDirection { Vertical = 0, Horizontal = 1 };
    FIELD() Color color1;  // at the top, or on the left
    FIELD() Color color2;
    FIELD() GradientDirection direction = GradientDirection::Vertical;
    void Modify(MeshData& mesh) override;
};

}  // namespace ui
