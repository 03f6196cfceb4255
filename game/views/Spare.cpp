#include "game/views/Spare.h"

#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/UIMath.h"

namespace views {

void ButtonColor::SetColor(ColorType value) {
    color = value;
    auto found = std::ranges::find(colorInfos, value, &ColorInfo::color);
    const ColorInfo* info = found != colorInfos.end() ? &*found : defaultState ? &*defaultState : nullptr;
    if (!info) return;
    if (sprite) sprite->SetSprite(info->spriteName);
    if (label && info->fontStyle) label->SetFontStyle(info->fontStyle);
}

Routine<> LabelFadeAnimator::Fade(float from, float to) {
    auto set = [target = label](float alpha) {
        if (target) target->SetAlpha(alpha);
    };
    if (duration > 0)
        co_await FiberAnimation::Animate(duration, [=, shape = alphaCurve](float t) {
            const float part = shape.KeyCount() > 0 ? shape.Evaluate(t) : t;
            set(part * to + (1 - part) * from);
        });
    set(to);
}

Routine<> ViewAnimatorSpinIn::AnimateIn() {
    if (!curve) co_return;
    Handle<Object> object = &Animated();
    object->transform.SetLocalScale(0);
    co_await BringButtonsIn();
    co_await FiberHelper::RunParallel(
        FiberAnimation::Animate(0, curve->In,
                                [object, turns = numberOfRotations](float t) {
                                    if (object)
                                        object->transform.SetLocalAngles(
                                            {0, 0, Clamp01(t) * 360 * static_cast<float>(turns)});
                                }),
        FiberAnimation::ScaleTransform(object, Vec3(0), Vec3(1), curve->InScale, 0));
}

void DialogFrameInset::SetInsetSize(float part) {
    if (!inset || !insetContainer) return;
    insetSize = part;
    const Vec2 whole = insetContainer->Size();
    inset->SetSizeAndDoLayout({whole.x, whole.y * part});
    inset->SetLocalPosition({inset->LocalPosition().x, whole.y * 0.5f * (1 - part)});
    if (!frameBackground) return;
    frameBackground->FillCenter = enableCenterOnSize < whole.y - inset->Size().y;
    frameBackground->MarkAsChanged();
}

}  // namespace views
