#pragma once

// How buttons live: they breathe, give way under the finger, spring back, and show what they are told.
//
//     {"class": "UIButton"}, {"class": "AnimatedButton", "title": "./label"}
//
//     auto& play = *view.play->Get<AnimatedButton>();
//     play.SetTitle(L::Get("Play"));
//     play.SetDisabled(!canPlay);
//
// One component for all of them: parts that a template does not name are left alone. Kinds `button`, `wood`, `price`,
// `round`, `toggle` and `tab` have it.

#include "game/views/View.h"

namespace ui {
class UIFontStyle;
}

namespace views {

class COMPONENT() REQUIRES(ui::UIButton) AnimatedButton : public Component {
public:
    FIELD() bool constantWobble = true;  // breathes while nobody touches it
    FIELD() Handle<UILabel> title;       // translated once, as the template gives it
    FIELD() Handle<UISprite> icon;
    FIELD() Handle<Object> badge;  // shown while its label has a text
    FIELD() Handle<UILabel> badgeLabel;
    FIELD() int price = 0;            // stands behind the title, with a coin; 0: none
    FIELD() std::string otherSprite;  // how it looks while it is disabled or grayed
    FIELD() Handle<UIFontStyle> otherStyle;

    // Of a switch: a press turns it on or off, and a disabled one shows that it is off.
    FIELD() Handle<Object> onPivot;
    FIELD() Handle<Object> offPivot;
    FIELD() bool isOn = false;
    FIELD() bool turnsOff = true;  // by a press; tabs don't

    // Of one that waits for an answer: its looks while enabled and disabled, and what turns.
    FIELD() Handle<Object> primaryButton;
    FIELD() Handle<Object> loadingButton;
    FIELD() Handle<Object> spinner;
    FIELD() bool isSpinning = false;

    Event<bool> Switched;  // by a press

    UIButton& Button() const;
    bool IsButtonDisabled() const;
    void SetDisabled(bool disabled);
    void SetGrayed(bool grayed);  // looks disabled, and still answers: to say why not
    std::string Title() const;
    void SetTitle(std::string text);
    void SetPrice(int coins);
    void SetIcon(std::string sprite);
    void SetBadgeText(std::string text);
    void SetIsOn(bool on);
    void SetSpinning(bool spinning);
    void SetConstantWobble(bool wobbles);

    // For views that bring their buttons in one after the other: nothing is seen until its turn has come.
    void PrepareAppearAnim();
    void PlayAppearAnim(float delay);

protected:
    void Enabled() override;
    void Started() override { ReflectState(); }
    void Disabled() override;
    void Update() override;

private:
    void ReflectState();

    std::optional<std::string> name;  // the title without its price
    float animationOffset = 0;
    bool isHeld = false, isGrayed = false, looksGray = false;
    On clicked, pressed, released;
    Fiber animation{FiberBucket::Manual};
};
// What templates and callers know them as, by what they show.
using ButtonWithTitle = AnimatedButton;

// The same life for what is no button.
class COMPONENT() WobbleAnimation : public Component {
public:
    FIELD() bool constantWobble = true;
    FIELD() float animationOffset = 0;
    void PrepareAppearAnim();
    void PlayAppearAnim(float delay);

protected:
    void Update() override;
    void Disabled() override { animation.Terminate(); }

private:
    Fiber animation{FiberBucket::Manual};
};

}  // namespace views
