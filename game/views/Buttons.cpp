#include "game/views/Buttons.h"

#include "engine/base/Clock.h"
#include "game/foundation/Assets.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/Localization.h"
#include "game/ui/Button.h"
#include "game/ui/Label.h"
#include "game/ui/Sprite.h"
#include "game/ui/UIMath.h"
#include "game/views/UISetup.h"

namespace views {

namespace {

constexpr Vec3 rest{1, 1, 1};

void Breathe(Object& object, float offset) {
    const Vec3 place = object.transform.Position();
    const double angle = (offset + 4) * engine::Clock::Time() * (1 + 0.1f * offset) + 0.1f * (place.x + place.y);
    object.transform.SetLocalScale(rest + 0.01f * Vec3(std::sin(angle), std::cos(angle), 0));
}

// Grows from nothing, its height ahead of its width.
Routine<> PopIn(Handle<Object> object, float delay) {
    OnExit settle{[object] {
        if (!object) return;
        object->transform.SetLocalScale(rest);
        object->transform.SetLocalAngles({0, 0, 0});
    }};
    if (object) object->transform.SetLocalScale(0);
    co_await Wait{delay};
    co_await FiberAnimation::Animate(0, SingletonAsset<UISetup>::Instance().buttonWobblyScaleIn, [object](float t) {
        const float a = Clamp01(2 * t);
        const Vec3 ahead = Vec3(0.5f, 1.5f, 1) * a;
        if (object) object->transform.SetLocalScale(ahead + (rest - ahead) * t);
    });
}

// From nothing at once: without the step it would be seen at full size until the next frame.
void Play(Fiber& animation, Object& object, float delay) {
    animation.Start(PopIn(&object, delay));
    animation.Step();
}

void Show(const Handle<Object>& part, bool shown) {
    if (part) part->SetActive(shown);
}

}  // namespace

UIButton& AnimatedButton::Button() const { return *GetObject().Get<UIButton>(); }
bool AnimatedButton::IsButtonDisabled() const { return !Button().IsEnabled(); }
std::string AnimatedButton::Title() const { return name ? *name : title ? title->text : ""; }

void AnimatedButton::Enabled() {
    // Neighbours breathe apart.
    const Vec3 place = GetTransform().Position();
    animationOffset = std::abs(std::fmod(place.x * 0.37f + place.y * 0.73f, 1.f));
    clicked = On(Button().Clicked, [this] {
        if ((onPivot || offPivot) && (turnsOff || !isOn)) {
            SetIsOn(!isOn);
            Switched.Raise(isOn);
        }
    });
    auto scaleTo = [this](float from, float to, engine::Curve curve, float seconds) {
        animation.Start(
            FiberAnimation::ScaleTransform(&GetObject(), rest * from, rest * to, std::move(curve), seconds));
    };
    pressed = On(Button().PressedDown, [this, scaleTo] {
        isHeld = true;
        scaleTo(1, 0.92f, {}, 0.06f);
    });
    released = On(Button().ButtonReleased, [this, scaleTo] {
        isHeld = false;
        scaleTo(0.92f, 1, SingletonAsset<UISetup>::Instance().buttonWobblyPress, 0);
    });
}

void AnimatedButton::Disabled() {
    clicked.End();
    pressed.End();
    released.End();
    animation.Terminate();
    isHeld = false;
    GetTransform().SetLocalScale(rest);
}

void AnimatedButton::Update() {
    if (looksGray && !isGrayed && !IsButtonDisabled()) ReflectState();  // a lesson that had switched it off is over
    if (!animation.IsTerminated()) {
        animation.Step();
    } else if (constantWobble && !isHeld && !IsButtonDisabled()) {
        Breathe(GetObject(), animationOffset);
    }
}

void AnimatedButton::SetDisabled(bool disabled) {
    Button().SetEnabled(!disabled);
    if (animation.IsTerminated()) GetTransform().SetLocalScale(rest);  // else it may not have come yet
    ReflectState();
}
void AnimatedButton::SetGrayed(bool grayed) {
    isGrayed = grayed;
    ReflectState();
}
void AnimatedButton::SetTitle(std::string text) {
    name = std::move(text);
    ReflectState();
}
void AnimatedButton::SetPrice(int coins) {
    Button().mustBeRead = coins > 0;
    if (std::exchange(price, coins) < coins) Button().ReadAnew();  // others fall by the clock, while he reaches for it
    ReflectState();
}
void AnimatedButton::SetIcon(std::string sprite) {
    if (icon) icon->SetSprite(std::move(sprite));
}
void AnimatedButton::SetBadgeText(std::string text) {
    Show(badge, !text.empty());
    if (badgeLabel) badgeLabel->SetText(std::move(text));
}
void AnimatedButton::SetIsOn(bool on) {
    isOn = on;
    ReflectState();
}
void AnimatedButton::SetSpinning(bool spinning) {
    isSpinning = spinning;
    ReflectState();
}
void AnimatedButton::SetConstantWobble(bool wobbles) {
    constantWobble = wobbles;
    if (!wobbles && animation.IsTerminated()) GetTransform().SetLocalScale(rest);
}

void AnimatedButton::ReflectState() {
    const bool isDisabled = IsButtonDisabled();
    if (title && (name || price > 0)) {
        if (!name) name = title->text;
        title->SetText(price > 0 ? fmt::format("{}   {} [C]", *name, L::FormatNumber(price)) : *name);
    }
    if (const bool isGray = isDisabled || isGrayed; std::exchange(looksGray, isGray) != isGray) {
        auto* sprite = GetObject().Get<UISprite>();
        if (sprite && !otherSprite.empty()) {
            const std::string shown = sprite->SpriteName;
            sprite->SetSprite(std::exchange(otherSprite, shown));
        }
        if (title && otherStyle) {
            const Handle<UIFontStyle> shown = title->fontStyle;
            for (auto* label : GetObject().FindAllBelow<UILabel>(Inactive::Include))  // also what it costs
                if (label->fontStyle == shown) label->SetFontStyle(otherStyle);
            otherStyle = shown;
        }
    }
    Show(onPivot, isOn && !isDisabled);
    Show(offPivot, !isOn || isDisabled);
    Show(primaryButton, !isDisabled);
    Show(loadingButton, isDisabled);
    Show(spinner, isSpinning);
}

void AnimatedButton::PrepareAppearAnim() { PlayAppearAnim(std::numeric_limits<float>::infinity()); }
void AnimatedButton::PlayAppearAnim(float delay) { Play(animation, GetObject(), delay); }

void WobbleAnimation::PrepareAppearAnim() { PlayAppearAnim(std::numeric_limits<float>::infinity()); }
void WobbleAnimation::PlayAppearAnim(float delay) { Play(animation, GetObject(), delay); }
void WobbleAnimation::Update() {
    if (!animation.IsTerminated()) {
        animation.Step();
    } else if (constantWobble) {
        Breathe(GetObject(), animationOffset);
    }
}

}  // namespace views
