#pragma once

// Parts of views that work, and that no view needs yet: colours by name, pictures that change, other ways to come and go.

#include "engine/scene/Curve.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/views/DialogFrame.h"
#include "game/views/UIController.h"
#include "game/views/ViewAnimators.h"
#include "game/views/ViewManager.h"

namespace views {

// A button's colour by its name.
class COMPONENT() ButtonColor : public Component {
public:
    enum class ColorType { Green = 0, Blue = 1, Yellow = 2, Orange = 3, Red = 4, Grey = 5, Pink = 6, White = 7 };
    struct ColorInfo {
        FIELD() ColorType color = ColorType::Green;
        FIELD() std::string spriteName;
        FIELD() Handle<UIFontStyle> fontStyle;
    };
    FIELD() Handle<UISprite> sprite;
    FIELD() Handle<UILabel> label;
    FIELD() std::vector<ColorInfo> colorInfos;
    FIELD() ColorType color = ColorType::Green;
    FIELD() std::optional<ColorInfo> defaultState;  // for a colour that the list lacks
    void SetColor(ColorType value);

protected:
    void Started() override { SetColor(color); }
};

// A present as a picture, where it doesn't move.
class COMPONENT() RewardPresent : public Component {
public:
    FIELD() Handle<UISprite> presentSprite;
    void SetSpriteName(std::string name) {
        if (presentSprite) presentSprite->SetSprite(std::move(name));
    }
};

class COMPONENT() LabelFadeAnimator : public Component {
public:
    FIELD() Handle<UILabel> label;
    FIELD() float duration = 0.25f;
    FIELD() engine::Curve alphaCurve;
    void StartFadeIn() { fiber.Start(Fade(0, 1)); }
    void StartFadeout() { fiber.Start(Fade(1, 0)); }

protected:
    void Disabled() override { fiber.Terminate(); }

private:
    Routine<> Fade(float from, float to);
    Fiber fiber;
};

class COMPONENT() ViewAnimatorSpinIn : public UIViewPartAnimator {
public:
    FIELD() int numberOfRotations = 1;
    Routine<> AnimateIn() override;
    Routine<> AnimateOut() override { co_return; }
};

class COMPONENT() ViewAnimatorToggleVisibility : public UIViewAnimator {
public:
    Routine<> AnimateIn() override {
        GetObject().SetActive(true);
        co_return;
    }
    Routine<> AnimateOut() override {
        GetObject().SetActive(false);
        co_return;
    }
};

// Through black; every view closes unseen.
class DipToBlackFullScreenTransition : public IFullScreenTransition {
public:
    explicit DipToBlackFullScreenTransition(UIViewManager& views) : views(views) {}
    Routine<> TransitionOut() override {
        views.SetFrontFill(0);
        return views.FadeCameraFrontFill(1);
    }
    Routine<> TransitionIn() override { return views.FadeCameraFrontFill(0); }
    void FullyOut() override { views.CloseAll(); }

private:
    UIViewManager& views;
};

// A panel that hangs from the upper edge of its container and covers a part of it.
class COMPONENT() DialogFrameInset : public Component {
public:
    FIELD() Handle<UIElement> insetContainer;
    FIELD() Handle<UIElement> inset;
    FIELD() Handle<UISprite> frameBackground;
    FIELD() float enableCenterOnSize = 40;  // the frame's middle is drawn if more than this is left uncovered

    FIELD() float InsetSize() const { return insetSize; }
    void SetInsetSize(float part);

private:
    float insetSize = 0;
};

}  // namespace views
