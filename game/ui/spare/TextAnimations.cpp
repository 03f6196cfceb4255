/*
 * Each ProcessFrame writes one moment of an effect into the per-character transformations. Values
 * are assigned, not accumulated, so when two effects write the same field, the later call wins.
 * Most effects blend by the base's Progress; the sine wave works out its own timing, and the shake
 * ignores time.
 */
#include "game/ui/spare/TextAnimations.h"

#include "engine/base/Random.h"
#include "engine/scene/Curve.h"

namespace ui {

void AddColorAnimationConfig::ProcessFrame(FontTransformation& characters, float time) const {
    for (size_t i = 0; i < characters.size(); ++i)
        characters[i].ColorAddition = engine::Mix({}, color, Progress(time, i, speed, animateCharactersIndividually));
}
void MultiplyColorAnimationConfig::ProcessFrame(FontTransformation& characters, float time) const {
    // At speed 0 the multiplier is left as it was.
    if (speed == 0) return;
    for (size_t i = 0; i < characters.size(); ++i)
        characters[i].ColorMultiplier = engine::Mix({}, color, Progress(time, i, speed, animateCharactersIndividually));
}
void ColorGradientAddAnimationConfig::ProcessFrame(FontTransformation& characters, float time) const {
    if (speed <= 0) return;
    for (size_t i = 0; i < characters.size(); ++i)
        characters[i].ColorAddition = gradient.Evaluate(Progress(time, i, speed, animateCharactersIndividually));
}
void ColorGradientMultiplyAnimationConfig::ProcessFrame(FontTransformation& characters, float time) const {
    if (speed <= 0) return;
    for (size_t i = 0; i < characters.size(); ++i)
        characters[i].ColorMultiplier = gradient.Evaluate(Progress(time, i, speed, animateCharactersIndividually));
}
void MultiplyTextScaleAnimationConfig::ProcessFrame(FontTransformation& characters, float time) const {
    if (speed == 0) return;
    for (size_t i = 0; i < characters.size(); ++i)
        characters[i].ScaleMultiplier =
            glm::mix(initialScale, finalScale, Progress(time, i, speed, animateCharactersIndividually));
}
void RandomShakeAnimationConfig::ProcessFrame(FontTransformation& characters, float) const {
    // A new random point for each character in every call, so the shake does not depend on earlier
    // frames.
    for (auto& character : characters) character.PositionShift = engine::GlobalRandom::InUnitCircle() * intensity;
}
void SineWaveAnimationConfig::ProcessFrame(FontTransformation& characters, float time) const {
    if (length == 0) return;
    // A negative duration stands for a practically endless run. The total is in the same unit as
    // distance, so speed 10 for 1.5 gives 15.
    const double total = std::ceil(speed * (duration < 0 ? 1e9 : duration));
    for (size_t i = 0; i < characters.size(); ++i) {
        // Each character trails the one before by 1: at time 0.3 and speed 10, characters 0 to 3
        // move and number 4, at -1, still waits.
        const float distance = time * speed - (animateCharactersIndividually ? i : 0);
        if (distance < 0 || distance > total) continue;
        // One full wave per length: with length 20, a distance of 5 is a quarter wave and the sine
        // is 1.
        const float sine = std::sin(6.2831853f * std::fmod(distance, length) / length);
        characters[i].PositionShift = direction * sine + offset;
        characters[i].ScaleMultiplier = Vec2(1) + scaleDelta * sine;
        characters[i].Rotation = rotationDelta * sine;
    }
}

}  // namespace ui
