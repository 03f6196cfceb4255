#include "game/story/FlyingStars.h"

#include "engine/particles/ParticleSystem.h"
#include "engine/scene/Template.h"
#include "game/foundation/Assets.h"
#include "game/foundation/FiberAnimation.h"
#include "game/foundation/FiberHelper.h"
#include "game/foundation/Geometry.h"

namespace story {

Routine<> TaskFlyingStar::Animate(Vec3 from, Vec3 to, float delay, std::function<void()> started) {
    const Handle<TaskFlyingStar> self = this;
    OnExit gone{[=] {
        if (self) self->GetObject().Destroy();
    }};
    GetObject().SetActive(false);
    co_await foundation::Wait{delay};
    if (!self) co_return;
    started();
    GetObject().SetActive(true);
    trailEffect->Play();
    const Vec3 leaving = from + Vec3(startTangent, 0), arriving = to + Vec3(endTangent, 0);
    co_await FiberAnimation::Animate(flyDuration, [=](float part) {
        if (!self) return;
        const float way = self->movementCurve.Evaluate(part);
        auto& transform = self->GetTransform();
        transform.SetPosition(foundation::Bezier::CalculateBezierPoint(from, to, leaving, arriving, way));
        transform.SetLocalScale(Vec3(self->scaleCurve.Evaluate(part)));
        transform.SetLocalAngles({0, 0, self->rotationAngle * part});
    });
    if (!self) co_return;
    trailEffect->Stop();
    impactEffect->SetActive(true);
    co_await foundation::Wait{endDelay};
}

Routine<> TaskStarFlyingItemAnimator::AnimateFlyingItems(std::string, int layer, Vec3 source, Vec3 destination,
                                                         int visibleItems) {
    const int count = std::min(visibleItems, MAX_NUMBER_OF_FLYING_STARS);
    ItemProgress.assign(static_cast<size_t>(std::max(count, 0)), 0);
    std::vector<Routine<>> flights;
    for (int i = 0; i < count; ++i) {
        auto& star = Create<TaskFlyingStar>("Story/TaskFlyingStar");
        star.GetObject().SetLayerBelow(layer);
        flights.push_back(star.Animate(source, destination, star.delayBetweenStars * static_cast<float>(i), [=, this] {
            Progress = static_cast<float>(i + 1) / static_cast<float>(count);
            std::ranges::fill(ItemProgress, Progress);
        }));
    }
    co_await FiberHelper::RunParallel(std::move(flights));
}

}  // namespace story
