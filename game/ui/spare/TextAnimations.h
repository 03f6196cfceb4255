/*
 * Settings for text effects that share one entry point, ProcessFrame, which gets the characters
 * and the time. The multiplying colour variants inherit their fields from the adding ones and
 * override just that method, so a field added to the base class appears in both. Speeds and flags
 * are otherwise declared per class.
 */
#pragma once

// How characters move and change their colour, one after the other or together. A UIFontAnimationPreset lists those that stand
// beside it.

#include "game/ui/Text.h"

namespace ui {

class COMPONENT() AddColorAnimationConfig : public FontAnimationConfigBase {
public:
    FIELD() float speed = 0;
    FIELD() Color color{0, 0, 0, 0};
    FIELD() bool animateCharactersIndividually = true;
    void ProcessFrame(FontTransformation& characters, float time) const override;
};
// Blends towards the inherited color, but writes the multiplier and not the addition.
class COMPONENT() MultiplyColorAnimationConfig : public AddColorAnimationConfig {
public:
    void ProcessFrame(FontTransformation& characters, float time) const override;
};
class COMPONENT() ColorGradientAddAnimationConfig : public FontAnimationConfigBase {
public:
    FIELD() float speed = 0;
    FIELD() Gradient gradient;
    FIELD() bool animateCharactersIndividually = true;
    void ProcessFrame(FontTransformation& characters, float time) const override;
};
// Needs a speed above 0, like its base, or it writes nothing.
class COMPONENT() ColorGradientMultiplyAnimationConfig : public ColorGradientAddAnimationConfig {
public:
    void ProcessFrame(FontTransformation& characters, float time) const override;
};
class COMPONENT() MultiplyTextScaleAnimationConfig : public FontAnimationConfigBase {
public:
    FIELD() float speed = 0;
    FIELD() Vec2 initialScale{1, 1};
    // Equal to initialScale by default, so one of them must be changed to see an effect.
    FIELD() Vec2 finalScale{1, 1};
    FIELD() bool animateCharactersIndividually = true;
    void ProcessFrame(FontTransformation& characters, float time) const override;
};
class COMPONENT() RandomShakeAnimationConfig : public FontAnimationConfigBase {
public:
    // Radius of the circle from which the shifts are drawn.
    FIELD() float intensity = 0.1f;
    void ProcessFrame(FontTransformation& characters, float time) const override;
};
class COMPONENT() SineWaveAnimationConfig : public FontAnimationConfigBase {
public:
    // Distance of one full wave; at speed 10 a length of 20 takes 2 units of time. 0 turns the
    // effect off.
    FIELD() float length = 20;
    FIELD() float speed = 10;
    // Shift at the crest; the trough mirrors it.
    FIELD() Vec2 direction{0, 10};
    // Added unscaled by the sine, so it holds while the character's wave runs.
    FIELD() Vec2 offset{0, 0};
    // Added to a scale of 1 at the crest and taken from it at the trough.
    FIELD() Vec2 scaleDelta{0, 0};
    FIELD() float rotationDelta = 0;
    FIELD() bool animateCharactersIndividually = true;
    void ProcessFrame(FontTransformation& characters, float time) const override;
};

}  // namespace ui
