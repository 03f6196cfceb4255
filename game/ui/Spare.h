#pragma once

// Widgets, lists and checks of what is typed that work, and that nothing on screen needs yet.
//
//     text title "SPRING" +UICurveModifier height=20 +UIGradient color1=FFE080 color2=E08020
//     On chosen{picker.IndexChanged, [&](int index) { … }};

#include "game/ui/InputFields.h"
#include "game/ui/Layouts.h"
#include "game/ui/ListPanels.h"
#include "game/ui/Modifiers.h"
#include "game/ui/SpriteVariants.h"

namespace ui {

// Repeats the inner part of the sprite.
class COMPONENT() UITiledSprite : public UISprite {
protected:
    void OnFill(MeshData& mesh) override;
};

class COMPONENT() UITaperedSprite : public UISprite {
public:
    FIELD() float taperAmount = 0;  // part of the width that the bottom edge lacks
    void SetTaperAmount(float amount);

protected:
    void OnFill(MeshData& mesh) override;
};

// Grows beyond its element by the corner size; bevelled with one segment, round with more.
class COMPONENT() UIRoundedRect : public UIWidget {
public:
    FIELD() Handle<Material> material;
    FIELD() float cornerSize = 0;
    FIELD() int cornerSegments = 1;
    Handle<Material> GetMaterial() override;

protected:
    void OnFill(MeshData& mesh) override;
};

// Names a sprite in configuration.
struct UISpriteAssetReference {
    FIELD() std::string uiAtlasGuid;
    FIELD() std::string spriteName;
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

// Wraps its element around the children, which stay where they are.
class COMPONENT() UIContentFitter : public UILayout {
public:
    void Layout() override;
};

// The same for cells that may keep their width.
class COMPONENT() UIVerticalListVariableHeightItems : public UIListPanelBase {
public:
    void AddToContent(UIElement& element) override { PlaceAfterOthers(element); }
    void AddToContent(UIElement& element, bool doLayout) { PlaceAfterOthers(element, doLayout); }
};

// Cells of one width, of which the one in the middle is selected.
class COMPONENT() UIPickerPanel : public UIListPanelBase {
public:
    FIELD() int snapSpeed = 20;  // rate of the glide onto a cell
    FIELD() float snapSize = 0;  // a cell's width

    Event<int> IndexChanged;  // while scrolling

    int SnapIndex() const { return currentSnapIndex; }
    void SetSnapIndex(int index, bool animation);
    void AddToContent(UIElement& element) override { PlaceAfterOthers(element); }
    void OnPress(bool pressed) override;

protected:
    Rect GetOffsetBoundaries() const override { return {snapSize / 2, 0, snapSize, 0}; }
    void ScrollLogic(Vec2& scrollOffset, Edge verticalEdge, Edge horizontalEdge) override;

private:
    int Clamped(float index) const;
    float IndexToOffset() const { return -snapSize * (static_cast<float>(currentSnapIndex) + 0.5f); }
    void UpdateSnapIndex();

    int currentSnapIndex = 0;
    float snapOffsetTarget = 0;
};

class COMPONENT() InputEmojiSanitizer : public InputFieldAccessorBase, public IInputSanitizer {
public:
    void Sanitize() override;
};

class COMPONENT() InputDefaultOrEmptyValidator : public InputFieldAccessorBase, public IInputValidator {
public:
    bool IsValid() const override;
    std::string GetErrorMessage() const override { return Field().DefaultValue() + " cannot be empty"; }
};

class COMPONENT() InputEmailValidator : public InputFieldAccessorBase, public IInputValidator {
public:
    bool IsValid() const override;
    std::string GetErrorMessage() const override { return "'" + Input() + "' Is not a valid email address"; }
};

// For an instantiator's parameters: the text of the label beside it.
class COMPONENT() REQUIRES(ui::UILabel) LabelText : public Component {
public:
    FIELD() std::string Text() const;
    void SetText(const std::string& text);
};

}  // namespace ui
