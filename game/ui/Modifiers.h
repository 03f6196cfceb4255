#pragma once

// Components beside a widget that reshape or recolour what it has filled, each time it is filled: in the order in which
// they were enabled.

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
    static UIBounds BoundsOfMesh(const MeshData& mesh);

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

// Lets the widget fade away from the left, over a width, as far as progress has come.
class COMPONENT() UIDissolveModifier : public UIWidgetModifier {
public:
    FIELD() float progress = 0;
    FIELD() float dissolveWidth = 0.1f;
    void SetProgress(float value);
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

}  // namespace ui
