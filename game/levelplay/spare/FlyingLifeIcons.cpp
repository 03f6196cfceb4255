#include "game/levelplay/spare/FlyingLifeIcons.h"

#include "engine/base/Clock.h"
#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/ui/Label.h"

namespace levelplay {

Routine<> FlyingLifeIcon::Animate(Vec3 from, Vec3 to) {
    OnExit gone([icon = Handle<Object>(&GetObject())] {
        if (icon) icon->Destroy();
    });
    if (trailEffect) trailEffect->Play();
    const Vec3 first = from + Vec3(startTangent, 0), second = to + Vec3(endTangent, 0);
    co_await FiberAnimation::Animate(flyDuration, [=, this](float t) {
        const float a = FiberAnimation::Interpolate(t, movementCurve), b = 1 - a;
        const Vec3 place = b * b * b * from + 3 * b * b * a * first + 3 * b * a * a * second + a * a * a * to;
        GetTransform().SetPosition(place);
        if (scaleCurve.KeyCount()) GetTransform().SetLocalScale(scaleCurve.Evaluate(t));
        GetTransform().SetLocalAngles({0, 0, rotationAngle * t});
    });
    if (trailEffect) trailEffect->Stop();
    if (impactEffect) impactEffect->Play();
    co_await Wait{endDelay};
}

Routine<> LifeIconFlyingItemAnimator::AnimateFlyingItems(std::string, int layer, Vec3 from, Vec3 to, int visibleItems) {
    constexpr float nearer = 30;
    from.z = to.z = GetTransform().Position().z - nearer;
    std::vector<Routine<>> flights;
    float duration = 0;
    for (int i = 0; i < visibleItems; ++i) {
        auto& icon = flyingLifeIconTemplate->Create<FlyingLifeIcon>(&GetObject());
        icon.GetObject().SetLayerBelow(layer);
        if (icon.customText) icon.customText->SetText(customTextOnTemplate);
        duration = icon.flyDuration;
        flights.push_back(icon.Animate(from, to));
    }
    flights.push_back(FiberAnimation::Animate(
        duration, [this, visibleItems](float part) { ItemProgress.assign(visibleItems, Progress = part); }));
    co_await FiberHelper::RunParallel(std::move(flights));
}

}  // namespace levelplay
